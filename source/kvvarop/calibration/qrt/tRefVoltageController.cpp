/*
 * Moves trims from the EEPROM into the caldacs of one section, inputs or outputs, and remembers
 * for each channel the range and mode it was loaded for, so that a repeated request costs nothing.
 * setLoadingState clears that memory and advances the epoch. writeCaldac leaves the memory alone,
 * so a repeated applyCalibration does not replace a value set by hand.
 */
#include "kvvarop/calibration/qrt/tRefVoltageController.h"

#include <algorithm>

#include "kvhostp/hostMemory.h"
#include "kvvarop/calibration/qrt/tCaldac.h"

namespace nSylP100 {

using namespace nSylRLP100;

tRefVoltageController::tRefVoltageController(const tBoardDescriptor& descriptor, tBaseSerialCommand& line,
                                             tEEPROM& eeprom, u32 section, tStatus2& status)
    : line_(line), eeprom_(eeprom), section_(section) {
    if (section != kInputSection && section != kOutputSection)
        raise(status, kStatusInconsistent);
    const bool isInput = section == kInputSection;
    if (const tCaldacMap* const map =
            isInput ? descriptor.calRecord->aiCaldacs : descriptor.calRecord->aoCaldacs)
        caldacs_ = *map;
    const u32 outputCount = descriptor.aoRecord != nullptr ? descriptor.aoRecord->channelCount : 0;
    // For outputs on a board without an aoRecord this has no entries, and each channel number is
    // then refused with kStatusNoSuchItem.
    tryAllocate(&status.code,
                [&] { loaded_.resize(isInput ? descriptor.aiRecord->channelCount : outputCount); });
}

void tRefVoltageController::applyCalibration(u32 area, u32 channel, const tScaledRange* range, u32 qualifier,
                                             u32 mode, tStatus2& status) {
    // These checks do not return. The status test under the lock stops a bad call before range is
    // dereferenced or loaded_ is indexed.
    if (range == nullptr)
        raise(status, kStatusObjectMissing);
    if (channel >= loaded_.size())
        raise(status, kStatusNoSuchItem);
    if (section_ == kOutputSection && mode != 0)
        raise(status, kStatusNotSupported);
    const tRecursiveLockGuard guard(lock_);
    if (status.code < 0 || isLoadingDisabled_)
        return;
    std::optional<tLoaded>& loaded = loaded_[channel];
    if (loaded && loaded->mode == mode && equalRange(loaded->range, *range, status))
        return;

    // Forgotten before the first write: if a step fails halfway, the channel counts as not loaded
    // and the next call writes all its trims again.
    loaded.reset();
    for (u32 kind = 0; kind < caldacs_.size(); ++kind) {
        // The kinds may cover different numbers of channels, so a later kind can still have this
        // one.
        if (channel >= caldacs_[kind].size())
            continue;
        const tCaldac caldac(line_, caldacs_[kind][channel]);
        const tCalibrationItem item{kind, section_, channel, *range, qualifier};
        u16 value = 0;
        // Only as many bytes as the caldac's value has are filled; for an 8-bit one the upper byte
        // stays 0.
        eeprom_.readCalibrationItemOfArea(area, item, bytesOf(value).first(caldac.getItemSize()), status);
        if (kind == kOffsetTrim && mode != 0)
            bytesOf(value)[0] += readModeShift(area, item, mode, status);
        caldac.write(value, status);
    }
    if (status.code >= 0)
        loaded = {*range, mode};
}

// What a filter does to the offset was measured at +-10 V, and counts for every range, modulo 256.
u8 tRefVoltageController::readModeShift(u32 area, tCalibrationItem item, u32 mode, tStatus2& status) {
    u8 plain = 0, filtered = 0;
    // item is a copy, so the caller's range and kind stay as they were.
    item.range = k10V;
    eeprom_.readCalibrationItemOfArea(area, item, bytesOf(plain), status);
    item.kind = mode == 1 ? kMode1OffsetTrim : kMode2OffsetTrim;
    eeprom_.readCalibrationItemOfArea(area, item, bytesOf(filtered), status);
    // A plain trim of 10 and a filtered one of 5 give 251. Added to a stored byte of 20 that makes
    // 271, which wraps to 15: lower by 5, as intended.
    return static_cast<u8>(filtered - plain);
}

void tRefVoltageController::setLoadingState(u32 state, tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    if (status.code < 0)
        return;
    isLoadingDisabled_ = state == kLoadingDisabled;
    std::ranges::fill(loaded_, std::nullopt);
    // Atomic because getLoadingEpoch reads it without the lock. It advances even if the state is
    // the same as before, since the memory was cleared all the same.
    ++epoch_;
}

void tRefVoltageController::writeCaldac(u32 kind, u32 channel, u32 value, tStatus2& status) {
    // Both limits count: with caldacs for 4 channels on a board that has 2, channel 2 is refused.
    if (kind >= caldacs_.size() || channel >= std::min(caldacs_[kind].size(), loaded_.size()))
        return raise(status, kStatusNoSuchItem);
    tCaldac(line_, caldacs_[kind][channel]).write(value, status);
}

}  // namespace nSylP100
