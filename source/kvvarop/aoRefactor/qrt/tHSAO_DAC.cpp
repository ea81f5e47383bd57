/*
 * Turns a stored channel record into register writes for one output of the high-speed block.
 * setSettings only copies the record; commit then checks the counter's DMA line, programs the
 * channel and applies the calibration, and an error on the way ends in uncommit. Access to the
 * block runs under a guard for its port group or its setup group, because the DACs of a board
 * share those registers.
 */
#include "kvvarop/aoRefactor/qrt/tHSAO_DAC.h"

#include "kvvarop/eeprom/eepromItems.h"
#include "kvvarop/enumTranslators.h"
#include "kvvarorlp/deviceStatus.h"

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using nKvChip100::tGroupGuard;
using nKvDiag100::tStatus2;

void tHSAO_DAC::setSettings(const tAODACChannelRecord& record, tStatus2& status) {
    if (status.code >= 0)
        settings_ = record;
}

void tHSAO_DAC::commit(tStatus2& status) {
    constexpr nSylRLP100::tScaledRange kUnipolar{{0}, {10}};
    // This check ends the commit before any register is written. The one after programChannel
    // reports the same condition under a warning code, for a request line that has been taken in
    // the meantime.
    reportCounterDMA(kStatusCounter1UsesDMA, status);
    if (status.code < 0)
        return;
    programChannel(status);
    reportCounterDMA(kWarningCounter1UsesDMA, status);
    trims_.applyCalibration(kSelfCalibrationArea, channel_,
                            settings_.polarity == kDACBipolar ? &nSylRLP100::k10V : &kUnipolar, 0, 0, status);
    undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

// Takes the output out of the timed ones. Otherwise the first update of another task would show the code that
// waits in this DAC.
void tHSAO_DAC::uncommit(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) {
        tMemMappedHSAO& block = *maps_.highSpeedAO;
        const tGroupGuard ports(block, kHSAOPortGroup, &own);
        block.writeField(atChannel(kHSAOImmediate, channel_), 1, &own, nKvChip100::kForced);
        block.synchronize(&own);
    });
}

u32 tHSAO_DAC::writeValue(const u16* code, tStatus2& status) {
    tMemMappedHSAO& block = *maps_.highSpeedAO;
    const tGroupGuard ports(block, kHSAOPortGroup, &status);
    block.writeRegister(kHSAOCode + channel_, *code, &status, nKvChip100::kForced);
    block.synchronize(&status);
    return status.code >= 0 ? 1 : 0;
}

void tHSAO_DAC::setGlobalControl(bool on, tStatus2& status) {
    tMemMappedHSAO& block = *maps_.highSpeedAO;
    const tGroupGuard setup(block, kHSAOSetupGroup, &status);
    // What goes to the hardware is the answer of groundRequests_, not the flag itself: when this
    // DAC takes its request back while another still has one, the outputs stay at 0 V.
    block.writeField(kHSAOAllZero, groundRequests_.set(channel_, on), &status);
    block.synchronize(&status);
}

// Translates the whole record before it sets anything, so that a refused record leaves the voltage at the pin
// alone.
void tHSAO_DAC::programChannel(tStatus2& status) {
    const u32 polarity = nTranslators::kDACPolarity(settings_.polarity, status);
    const u32 option = nTranslators::kHSDACOption(settings_.reserved, status);
    const u32 reference = nTranslators::kHSDACReference(settings_.referenceSource, status);
    // Takes and releases the port group before the setup group is held, so this method does not
    // hold both at once.
    setUpdateMode(status);

    tMemMappedHSAO& block = *maps_.highSpeedAO;
    const tGroupGuard setup(block, kHSAOSetupGroup, &status);
    // Selects the output that the next three fields are for. The guard spans all four, so that
    // another DAC cannot move the selection in between.
    block.setField(kHSAOSetupChannel, channel_, &status);
    block.setField(kHSAOIsBipolar, polarity, &status);
    block.setField(kHSAOOption, option, &status);
    block.writeField(kHSAOExternalReference, reference, &status, nKvChip100::kForced);
    block.synchronize(&status);
}

// Sets kHSAOImmediate, kHSAOTimed and kHSAOMode2 from the mode: at once gives 1, 0, 0, from the
// FIFO 0, 1, 0, and by clock 0, 1, 1.
void tHSAO_DAC::setUpdateMode(tStatus2& status) {
    constexpr u32 kChannelsOfChip = 2;
    const tDACUpdateMode mode = settings_.updateMode;
    // Here the timing chip needs the mode too. It has one flag for channel 0 and one for all the
    // others; with two channels at most, the second flag belongs to channel 1 alone, so writing it
    // disturbs no other output.
    if (!outputs_.isUpdateModeInBlock && outputs_.channelCount <= kChannelsOfChip) {
        const nKvQrt200::tField isTimed =
            channel_ == 0 ? nKvQrt200::kIsAO0Timed : nKvQrt200::kAreOtherAOsTimed;
        nKvChip100::runAtomically(maps_.chip->getBus(), status, [&] {
            maps_.chip->writeField(isTimed, mode != kDACUpdateAtOnce, &status, nKvChip100::kForced);
        });
    }
    tMemMappedHSAO& block = *maps_.highSpeedAO;
    const tGroupGuard ports(block, kHSAOPortGroup, &status);
    block.writeField(atChannel(kHSAOImmediate, channel_), mode == kDACUpdateAtOnce, &status);
    block.writeField(atChannel(kHSAOTimed, channel_), mode == kDACUpdateFromFIFO || mode == kDACUpdateByClock,
                     &status);
    block.writeField(atChannel(kHSAOMode2, channel_), mode == kDACUpdateByClock, &status);
    block.synchronize(&status);
}

void tHSAO_DAC::reportCounterDMA(i32 code, tStatus2& status) const {
    if (counterDMA_.hasOutputRequestLine())
        nSylRLP100::raiseWithDevice(status, code, maps_.deviceGUID);
}

}  // namespace nSylP100
