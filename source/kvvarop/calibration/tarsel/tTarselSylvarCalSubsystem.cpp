/*
 * Brings up a board's calibration parts in the order in which they need each other. Unless the
 * board is simulated, the constructor first waits for its input side to fall idle. It then makes
 * the chip, reads the header and layout block from the chip's cached image, and copies the
 * calibration constants from there into the board's registers. The content map, the EEPROM, the
 * reference and the thermometer follow, with errors carried along in one shared status.
 */
#include "kvvarop/calibration/tarsel/tTarselSylvarCalSubsystem.h"

#include <algorithm>

#include "kvvarop/calibration/tarsel/tarselSources.h"
#include "kvvarop/eeprom/tarsel/tTarselEEPROM.h"
#include "kvvarop/eeprom/tarsel/tTarselSylvarEEPROMContentMap.h"
#include "kvvarop/pollUntil.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;

namespace {

using tContentMap = tTarselSylvarEEPROMContentMap;

void waitUntilIdle(tTarselSylvar& boardMap, tStatus2& status) {
    constexpr u64 kIdleMilliseconds = 250;
    const auto isIdle = [&] { return boardMap.readField(kIsInputModeBusy, &status) == 0; };
    if (!pollUntil(isIdle, kIdleMilliseconds, kMilliseconds, status))
        raise(status, kStatusHardwareNotReady, {"tTarselSylvarCalSubsystem", tReportID{68}});
}

// These two read the chip's image, which is fresh and needs no open window.
tContentMap readContentMap(tTarselEEPROM& chip, tStatus2& status) {
    std::array<u8, tEEPROMHeader::kSize> stored{};
    chip.readCached(0, stored, status);
    const tEEPROMHeader header(stored);
    tContentMap::tLayoutBlock layout;
    // The size and address come from the chip itself and may be nonsense, so both are checked
    // before the block is read. A failed check returns an empty map without raising an error.
    if (header.layoutBlock.size < sizeof layout || !header.layoutBlock.liesWithin(chip.getSize()))
        return {};
    // Reads just the bytes of the layout struct, even when the stored block is longer.
    chip.readCached(header.layoutBlock.address, bytesOf(layout), status);
    return {header, layout};
}

void loadCalibrationRegisters(const tContentMap& contentMap, tTarselEEPROM& chip, tTarselSylvar& boardMap,
                              tStatus2& status) {
    static_assert(tContentMap::kHeaderWordCount == kCalibrationConstantCount);
    // With no header words the registers keep what they hold. Checking the last word covers the
    // ones before it, as long as the words lie at ascending addresses.
    if (!contentMap.hasHeaderWords() ||
        !contentMap.getHeaderWordItem(kCalibrationConstantCount - 1).liesWithin(chip.getSize()))
        return;
    for (u32 index = 0; index < kCalibrationConstantCount; ++index) {
        u32 word = 0;
        chip.readCached(contentMap.getHeaderWordItem(index).address, bytesOf(word), status);
        // The chip holds the high byte first. Bytes 12 34 56 78 load as 0x78563412 on a
        // little-endian host, and the reversal makes 0x12345678 of them.
        std::ranges::reverse(bytesOf(word));
        boardMap.writeRegister(kCalibrationConstant + index, word, &status);
    }
}

}  // namespace

tTarselSylvarCalSubsystem::tTarselSylvarCalSubsystem(const nSylRLP100::tBoardDescriptor& descriptor,
                                                     tTarselSylvarBus& bus, bool isSimulated,
                                                     tStatus2& status) {
    if (!isSimulated)
        waitUntilIdle(*bus.getBoardMap(), status);
    auto ownChip = tryMake<tTarselEEPROM>(&status.code, *bus.getMap(), isSimulated, status);
    if (status.code < 0)
        return;
    const tContentMap described = readContentMap(*ownChip, status);
    loadCalibrationRegisters(described, *ownChip, *bus.getBoardMap(), status);
    // An error while reading or loading does not return at once: the chip is still kept, and the
    // check after the next step ends the construction.
    chip = std::move(ownChip);
    contentMap = tryMake<tContentMap>(&status.code, described);
    if (status.code < 0)
        return;
    eeprom = tryMake<tEEPROM>(&status.code, *contentMap, *chip);
    reference = tryMake<tTarselCalibrationPWM>(&status.code, *bus.getMap());
    if (descriptor.calRecord->temperatureSensor == nSylRLP100::tTemperatureSensorKind::kAD7814)
        temperatureSensor = tryMake<tAD7814TemperatureSensor>(&status.code, *bus.getBoardMap(), status);
}

}  // namespace nSylP100
