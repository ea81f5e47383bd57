/*
 * Resets the chip's analog input, wires it to a board, loads its counters and fires its strobes.
 * Each public method names fields or registers and leaves the stores to the map. The two SI
 * loaders share one private sequence, and the strobes share another. The personality and the
 * loaders expect to run between the begin and end strobes of configure, while aiReset opens that
 * frame itself. Reset and strobes end with a synchronize, so they do not return with stores still
 * on their way.
 */
#include "kvqrt2p/tQRTHelper.h"

namespace nKvQrt200 {

void tQRTHelper::aiReset(tInterruptDispatcher& dispatcher, tStatus2& status) {
    // Status and acknowledge register share one address. Over plain memory, without a board, the last value
    // stays there and reads as the status of an empty FIFO.
    constexpr u32 kAcknowledges[] = {0x80, 0x100, 0x200, 0x400, 0x800, 0x2000, 0x1000};
    // Runs inside configure, after the reset strobe. The sources are disabled before their flags
    // are acknowledged, so that a flag that comes up in between can't interrupt.
    const auto clear = [&] {
        for (const u32 source : {kAIOverflow, kAIOverrun, kAIFIFO, kAISCTC, kAIScanStart, kAIScanStop})
            dispatcher.disableSource(source, status);
        // The last entry of the table has to stay last, although it breaks the ascending order,
        // because it is the value that plain memory keeps.
        for (const u32 acknowledge : kAcknowledges)
            map_.writeDirect(kAIAcknowledge, acknowledge, &status);
        map_.writeRegister(kAIMode1, kInternalSampling.mask() | kInternalConvert.mask(), &status,
                           nKvChip100::kForced);
        for (const tRegisterID id :
             {kAIMode2, kAIMode3, kAIOutputControl, kAIPersonality, kAIScanSelect, kAIRecordSelect})
            map_.writeRegister(id, 0, &status, nKvChip100::kForced);
    };
    // The outer sequence joins the reset strobe to the configuration. configure opens an atomic
    // sequence of its own inside this one, so the two nest.
    nKvChip100::runAtomically(map_.getBus(), status, [&] {
        map_.writeDirect(kJointStrobe, kResetAI, &status);
        configure(status, clear);
    });
    map_.synchronize(&status);
}

void tQRTHelper::aiWritePersonality(const tAIPersonality& personality, tStatus2& status) {
    // Every field is set before the two flushes, so that neither register goes out with only part
    // of the new wiring.
    for (std::size_t n = 0; n < personality.options.size(); ++n)
        map_.setField(kAIOptions[n], personality.options[n], &status);
    map_.setField(kAIFrequencyPolarity, personality.aiFreqPolarity, &status);
    map_.setField(kConvertPulseTimebase, personality.convertPulseTimebase, &status);
    map_.setField(kConvertPulseWidth, personality.convertPulseWidth, &status);
    map_.setField(kConvertOutput, personality.convertOutputSelect, &status);
    map_.setField(kLocalMuxClockOutput, personality.localMuxClockOutputSelect, &status);
    map_.setField(kScanInProgressOutput, personality.scanInProgressOutputSelect, &status);
    map_.setField(kSCTerminalCountOutput, personality.scTerminalCountOutputSelect, &status);
    map_.flush(kAIPersonality, &status, nKvChip100::kForced);
    map_.flush(kAIOutputControl, &status, nKvChip100::kForced);
}

void tQRTHelper::aiLoadSI(u32 loadA, u32 loadB, u32 initialLoadSource, u32 reloadMode, tStatus2& status) {
    load({kAISILoadA, kAISILoadB, kSIInitialLoad, kLoadSI, kSIReloadMode}, loadA, loadB, initialLoadSource,
         reloadMode, status);
}

void tQRTHelper::aiLoadSI2(u16 loadA, u16 loadB, u32 initialLoadSource, u32 reloadMode, tStatus2& status) {
    load({kAISI2LoadA, kAISI2LoadB, kSI2InitialLoad, kLoadSI2, kSI2ReloadMode}, loadA, loadB,
         initialLoadSource, reloadMode, status);
}

void tQRTHelper::load(const tCounter& counter, u32 loadA, u32 loadB, u32 initialLoadSource, u32 reloadMode,
                      tStatus2& status) {
    map_.writeRegister(counter.loadA, loadA, &status);
    map_.writeRegister(counter.loadB, loadB, &status);
    // The load strobe takes its value from the register selected here, so both load registers and
    // this selection must be written first.
    map_.writeField(counter.initialLoad, initialLoadSource, &status);
    map_.writeField(counter.load, 1, &status);
    map_.setField(counter.reloadMode, reloadMode, &status);
    // Turns the selection round for the next load. With source 0 the strobe above loads A, then 0
    // == 0 writes 1 and the counter goes on from B; with source 1 it is B first and then A.
    map_.writeField(counter.initialLoad, initialLoadSource == 0, &status, nKvChip100::kForced);
}

void tQRTHelper::aiLoadDIV(u16 value, tStatus2& status) {
    map_.writeRegister(kAIDIVLoad, value, &status);
    map_.writeField(kLoadDIV, 1, &status);
}

void tQRTHelper::aiStrobeConvertSync(tStatus2& status) {
    strobe(kConvertNow, status);
}

void tQRTHelper::strobeSync(u32 which, tStatus2& status) {
    // The strobes are numbered 0 and 1, so 2 is the first value refused, and nothing is written
    // for it.
    if (which > kEmptyAIFIFO)
        return raise(status, kStatusInconsistent);
    strobe(which == kEmptyScanList ? kClearScanList : kClearAIFIFO, status);
}

void tQRTHelper::strobe(tField field, tStatus2& status) {
    nKvChip100::runAtomically(map_.getBus(), status, [&] { map_.writeField(field, 1, &status); });
    map_.synchronize(&status);
}

}  // namespace nKvQrt200
