#include "kvvaror/eeprom/layoutUpgrade.h"

#include <ctime>

#include "kvrtkit/driverParameters.h"
#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"
#include "kvvarorlp/values/textConversion.h"

namespace nSylR100 {

using namespace nSylP100;
using nKvDiag100::tStatus2;
using nSylRLP100::tBoardDescriptor;

namespace {

constexpr u32 kLayoutAddress = 503;
constexpr u8 kCurrentLayout = 11;

// Where the old layouts have the external calibration's date and temperature.
constexpr u32 kDayAddress = 506, kMonthAddress = 507, kYearAddress = 508, kDegreesAddress = 379;

// clang-format off
// The passwords that an upgraded board begins with, by their keys in the driver's parameters.
constexpr struct { tStringItem item; std::string_view key, usual; } kPasswords[] = {
    {kPasswordItem,       "UpgradePassword",       "KV"},
    {kSecondPasswordItem, "UpgradeSecondPassword", "KVRX"},
};

// The other bytes that are wrong in an R745 with a wrong identification byte, and their right values.
constexpr struct { u32 address; u8 value; } kR745Repairs[] = {{494, 12}, {489, 8}, {486, 88}, {482, 9}};
// clang-format on

template <class T>
T readNumber(tVaroEEPROMRuntimeManager& eeprom, u32 address, tStatus2& status) {
    T value = 0;
    eeprom.readValue(tEEPROMPath::kDirect, address, bytesOf(value), status);
    return value;
}

// A bit that is misread once must not change stored data for good.
template <class Finding>
bool isConfirmed(Finding&& finding) {
    return finding() && finding();
}

// What the old layouts have of the external calibration.
struct tOldCalibration {
    u8 day, month;
    u16 year;
    u8 degrees;
    bool operator==(const tOldCalibration&) const = default;
};

tOldCalibration readOldCalibration(tVaroEEPROMRuntimeManager& eeprom, tStatus2& status) {
    return {.day = readNumber<u8>(eeprom, kDayAddress, status),
            .month = readNumber<u8>(eeprom, kMonthAddress, status),
            .year = readNumber<u16>(eeprom, kYearAddress, status),
            .degrees = readNumber<u8>(eeprom, kDegreesAddress, status)};
}

// Local midnight of the stored date, in seconds since 1904.
i64 getCalibrationTime(const tOldCalibration& old) {
    constexpr i64 kFrom1904To1970 = 2'082'844'800;
    constexpr i32 kYearZero = 1900;
    std::tm date{};
    date.tm_mday = old.day;
    date.tm_mon = old.month - 1;
    date.tm_year = old.year - kYearZero;
    return std::mktime(&date) + kFrom1904To1970;
}

// Where two readings differ, the upgrade is left to the next start. The byte that says that the job is done
// is written last, here and below.
void upgradeLayout(tVaroEEPROMRuntimeManager& eeprom, tStatus2& status) {
    constexpr u32 kTimeSize = 6;
    const tOldCalibration old = readOldCalibration(eeprom, status);
    if (old != readOldCalibration(eeprom, status))
        return;
    const i64 time = getCalibrationTime(old);
    const u32 halfDegrees = 2 * old.degrees;
    eeprom.close(status);

    eeprom.setArea(kExternalCalibrationArea, status);
    eeprom.openForWrite(status);
    eeprom.writeFixedItem(tEEPROMPath::kDirect, kCalibrationTimeItem, bytesOf(time).first(kTimeSize), status);
    eeprom.writeFixedItem(tEEPROMPath::kDirect, kCalibrationTemperatureItem, bytesOf(halfDegrees), status);
    runMerged(status, [&](tStatus2& own) { eeprom.setArea(kSelfCalibrationArea, own); });
    for (const auto& [item, key, usual] : kPasswords) {
        const std::string password = nKvRtkit100::getDriverText(key, usual, status);
        eeprom.writeStringItem(item, nSylRLP100::bytesToWideString(password, status), status);
    }
    eeprom.writeBytesDirect(kLayoutAddress, kCurrentLayout, status);
}

void repairIdentification(tVaroEEPROMRuntimeManager& eeprom, u8 identification, tStatus2& status) {
    eeprom.openForWrite(status);
    for (const auto& [address, value] : kR745Repairs)
        eeprom.writeBytesDirect(address, value, status);
    eeprom.writeBytesDirect(kIdentificationAddress, identification, status);
}

}  // namespace

bool hasFixedEEPROMLayout(const tBoardDescriptor& descriptor) {
    return descriptor.variantTag == nSylRLP100::tVariantTag::kLeg ||
           descriptor.variantTag == nSylRLP100::tVariantTag::kLpl;
}

u8 getIdentificationByte(const tBoardDescriptor& descriptor) {
    return static_cast<u8>(descriptor.aiRecord->converter->parameters->resolution);
}

void upgradeEEPROMLayout(nKvRt120::tDriverProxy& proxy, const tBoardDescriptor& descriptor,
                         tStatus2& status) {
    if (!hasFixedEEPROMLayout(descriptor))
        return;
    withEEPROMWhenFree(proxy, descriptor, status, [&](tVaroEEPROMRuntimeManager& eeprom) {
        eeprom.openForRead(status);
        const auto isOld = [&] { return readNumber<u8>(eeprom, kLayoutAddress, status) < kCurrentLayout; };
        if (isConfirmed(isOld))
            upgradeLayout(eeprom, status);
        const u8 identification = getIdentificationByte(descriptor);
        const auto isWrong = [&] {
            return readNumber<u8>(eeprom, kIdentificationAddress, status) != identification;
        };
        if (descriptor.eepromRecord->contentMap == nSylRLP100::tContentMapKind::kR745 && isConfirmed(isWrong))
            repairIdentification(eeprom, identification, status);
        eeprom.close(status);
    });
}

}  // namespace nSylR100
