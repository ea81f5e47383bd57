#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"

#include <algorithm>

#include "kvhostp/iThread.h"
#include "kvvaror/access/driverQueries.h"
#include "kvvaror/settings/calibrationSettings.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::tFixedSizeControlParameterBlock;
using nSylP100::bytesOf;
using nSylP100::tCalibrationItem;
using nSylP100::tEEPROMPath;
using tManager = tVaroEEPROMRuntimeManager;

namespace {

// The EEPROM's addresses have 16 bits. A larger count is cut to this one before memory is allocated for the
// answer, and the EEPROM refuses it just the same.
constexpr u32 kMoreThanAnyChipHolds = 0x10001;

u32 sizeOf(std::span<const u8> value) {
    return static_cast<u32>(value.size());
}

tEEPROMCode byPath(tEEPROMPath path, tEEPROMCode direct, tEEPROMCode cached) {
    return path == tEEPROMPath::kDirect ? direct : cached;
}

}  // namespace

// ---- Life cycle

void tManager::initialize(nKvRt120::tDriverProxy* proxy, tStatus2& status) {
    if (proxy == nullptr)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;
    deviceGUID_ = proxy->getDeviceGUID();
    descriptor_ = askBoardDescriptor(*proxy, status);
    tryAllocate(&status.code, [&] { runtime_.setHostName(proxy->getHostName()); });
}

void tManager::reserveRuntime(tStatus2& status) {
    if (descriptor_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return;
    if (runtime_.exists()) {
        const u32 area = getArea(status);
        tryAllocate(&status.code, [&] { outerAreas_.push_back(area); });
        return;
    }
    awaitStart(status);
    primitiveID_ = runtime_.addPooled<tEEPROMSettings>(deviceGUID_, "tEEPROM",
                                                       descriptor_->eepromRecord->supervisorName, status);
    runtime_.reserve(status);
    runtime_.commit(primitiveID_, status);
    undoOnError(status, [this](tStatus2& own) { runtime_.release(own); });
}

// The start of a board keeps everybody else away from the driver, and reads the EEPROM. Whoever took the
// EEPROM meanwhile, and then needed the driver, would wait for the start as the start waits for them. So
// nobody takes it before the driver answers.
void tManager::awaitStart(tStatus2& status) const {
    tStatus2 answer;
    nKvRt120::tDriverProxy proxy(deviceGUID_, answer);
    askDriver(proxy, kDriverIsSimulated, answer);
    if (answer.code == kStatusObjectMissing)
        raise(status, kStatusResourceGone);
    status.mergeStatus(answer);
}

void tManager::releaseRuntime(tStatus2& status) {
    if (outerAreas_.empty())
        return runtime_.release(status);
    runMerged(status, [this](tStatus2& own) { setArea(outerAreas_.back(), own); });
    outerAreas_.pop_back();
}

namespace {

void holdEEPROM(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                u32 millisecondsToWait, tStatus2& status, tJob<tManager&> job) {
    if (descriptor.eepromRecord == nullptr)
        return raise(status, kStatusBoardMemoryFault);
    const auto manager =
        nKvBroker100::createByName<tManager>(descriptor.eepromRecord->runtimeManagerName, &status.code);
    if (manager == nullptr)
        return;
    manager->initialize(&proxy, status);
    manager->reserveRuntime(status);
    while (status.code == kStatusHeldByOther && millisecondsToWait-- > 0) {
        tThreadUtility::sleep(1);
        status.clear();
        manager->reserveRuntime(status);
    }
    if (status.code >= 0)
        job(*manager);
    manager->releaseRuntime(status);
}

}  // namespace

void withEEPROM(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                tStatus2& status, tJob<tManager&> job) {
    holdEEPROM(proxy, descriptor, 0, status, job);
}

void withEEPROMWhenFree(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                        tStatus2& status, tJob<tManager&> job) {
    constexpr u32 kPatience = 5000;
    holdEEPROM(proxy, descriptor, kPatience, status, job);
}

// ---- Sending

void tManager::control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                       tStatus2& status) {
    runtime_.control(primitiveID_, code, in, out, status);
}

void tManager::send(tEEPROMCode code, const tEEPROMRequest& request, void* answer, tStatus2& status) {
    if (status.code < 0)
        return;
    const tEEPROMControl& row = *tEEPROMControl::find(code, status);
    tFixedSizeControlParameterBlock in(row.getRequestSize(request), status);
    tFixedSizeControlParameterBlock out(static_cast<u32>(row.getAnswerSize(request)), status);
    row.writeRequest(request, in, status);
    control(code, row.takesBlock() ? &in : nullptr, row.answersBlock() ? &out : nullptr, status);
    out.readBytes(answer, out.getSize(), &status.code);
}

// ---- Areas

void tManager::setArea(u32 area, tStatus2& status) {
    send(kEEPROMSetArea, {.target = area}, nullptr, status);
}

u32 tManager::getArea(tStatus2& status) {
    u32 area = nSylP100::kSelfCalibrationArea;
    send(kEEPROMGetArea, {}, &area, status);
    return area;
}

nSylP100::tEEPROMPlace tManager::getAreaBounds(u32 area, tStatus2& status) {
    struct {
        u32 size = 0, start = 0;
    } bounds;
    send(kEEPROMGetAreaBounds, {.target = area}, &bounds, status);
    return {bounds.start, bounds.size};
}

u32 tManager::getLayoutDescriptorSize(tStatus2& status) {
    u32 size = 0;
    send(kEEPROMGetLayoutDescriptorSize, {}, &size, status);
    return size;
}

void tManager::readLayoutDescriptor(std::span<u8> descriptor, tStatus2& status) {
    send(kEEPROMReadLayoutDescriptor, {.size = sizeOf(descriptor)}, descriptor.data(), status);
}

u32 tManager::queryExtension(tStatus2& status) {
    u32 value = 0xFFFFFFFF;
    send(kEEPROMQueryExtension, {}, &value, status);
    return value;
}

// ---- The chip

void tManager::openForRead(tStatus2& status) {
    send(kEEPROMOpenForRead, {}, nullptr, status);
}

void tManager::openForWrite(tStatus2& status) {
    send(kEEPROMOpenForWrite, {}, nullptr, status);
}

void tManager::close(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) { send(kEEPROMClose, {}, nullptr, own); });
}

void tManager::commit(tStatus2& status) {
    send(kEEPROMCommit, {}, nullptr, status);
}

void tManager::invalidateCache(tStatus2& status) {
    send(kEEPROMInvalidateCache, {}, nullptr, status);
}

void tManager::copyArea(tStatus2& status) {
    send(kEEPROMCopyArea, {}, nullptr, status);
}

// ---- By address

void tManager::writeBytesDirect(u32 address, u8 value, tStatus2& status) {
    writeValue(tPath::kDirect, address, bytesOf(value), status);
}

void tManager::writeByteCached(u32 address, u8 value, tStatus2& status) {
    writeValue(tPath::kCached, address, bytesOf(value), status);
}

void tManager::readBytes(u8* buffer, u32 address, u32 count, tStatus2& status) {
    send(kEEPROMReadRecords, {.target = address, .size = 1, .count = std::min(count, kMoreThanAnyChipHolds)},
         buffer, status);
}

void tManager::readFloats(void* values, u32 address, u32 count, tStatus2& status) {
    send(kEEPROMReadRecords,
         {.target = address, .size = sizeof(f32), .count = std::min(count, kMoreThanAnyChipHolds)}, values,
         status);
}

void tManager::readValue(tPath path, u32 address, std::span<u8> value, tStatus2& status) {
    send(byPath(path, kEEPROMReadBytes, kEEPROMReadBytesCached), {.target = address, .size = sizeOf(value)},
         value.data(), status);
}

void tManager::writeValue(tPath path, u32 address, std::span<const u8> value, tStatus2& status) {
    send(byPath(path, kEEPROMWriteBytes, kEEPROMWriteBytesCached),
         {.target = address, .size = sizeOf(value), .value = value}, nullptr, status);
}

// ---- By name

void tManager::readCoefficient(tPath path, const tCalibrationItem& item, std::span<u8> value,
                               tStatus2& status) {
    send(byPath(path, kEEPROMReadCoefficient, kEEPROMReadCoefficientCached),
         {.item = item, .size = sizeOf(value)}, value.data(), status);
}

void tManager::writeCoefficient(tPath path, const tCalibrationItem& item, std::span<const u8> value,
                                tStatus2& status) {
    send(byPath(path, kEEPROMWriteCoefficient, kEEPROMWriteCoefficientCached),
         {.item = item, .size = sizeOf(value), .value = value}, nullptr, status);
}

void tManager::readFixedItem(tPath path, u32 item, std::span<u8> value, tStatus2& status) {
    send(byPath(path, kEEPROMReadFixedItem, kEEPROMReadFixedItemCached),
         {.target = item, .size = sizeOf(value)}, value.data(), status);
}

void tManager::writeFixedItem(tPath path, u32 item, std::span<const u8> value, tStatus2& status) {
    send(byPath(path, kEEPROMWriteFixedItem, kEEPROMWriteFixedItemCached),
         {.target = item, .size = sizeOf(value), .value = value}, nullptr, status);
}

void tManager::writeStringItem(u32 item, std::u16string_view text, tStatus2& status) {
    writeText(kEEPROMWriteStringItem, item, text, status);
}

void tManager::writeStringItemCached(u32 item, std::u16string_view text, tStatus2& status) {
    writeText(kEEPROMWriteStringItemCached, item, text, status);
}

std::u16string tManager::readStringItem(u32 item, u32 units, tStatus2& status) {
    return readText(kEEPROMReadStringItem, item, units, status);
}

std::u16string tManager::readStringItemCached(u32 item, u32 units, tStatus2& status) {
    return readText(kEEPROMReadStringItemCached, item, units, status);
}

// Sends the terminating zero too, if there is room for it.
void tManager::writeText(tEEPROMCode code, u32 item, std::u16string_view text, tStatus2& status) {
    std::array<char16_t, nSylP100::kStringItemUnits> units{};
    const std::size_t count = std::min(text.copy(units.data(), units.size()) + 1, units.size());
    const std::span<const u8> value = bytesOf(units).first(count * sizeof(char16_t));
    send(code, {.target = item, .size = sizeOf(value), .value = value}, nullptr, status);
}

std::u16string tManager::readText(tEEPROMCode code, u32 item, u32 units, tStatus2& status) {
    units = std::min(units, kMoreThanAnyChipHolds);
    std::u16string text;
    tryAllocate(&status.code, [&] { text.resize(units); });
    send(code, {.target = item, .size = units * u32{sizeof(char16_t)}}, text.data(), status);
    text.resize(std::char_traits<char16_t>::length(text.c_str()));
    return text;
}

}  // namespace nSylR100
