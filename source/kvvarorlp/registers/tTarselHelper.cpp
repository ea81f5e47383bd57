/*
 * Drives the analog-input timing through ordered register stores: reset, counter loads, arming,
 * software strobes and stop. Setters stage fields in the map and one flush stores them, so fields
 * of one register change together. The usual order is to load the counters, arm them, then start.
 * The SI, SI2 and DIV loads, resetAI, arm and hammerStop open their own tConfiguration, while
 * setOutputControl and loadSC leave it to the caller.
 */
#include "kvvarorlp/registers/tTarselHelper.h"

namespace nSylRLP100 {

using namespace nTarsel;

void tTarselHelper::resetAI(tStatus2& status) {
    map_.writeDirect(kJointStrobe, kResetAI, &status);
    // Opened only after the reset strobe; its destructor ends the frame when the method returns,
    // so every store below lies inside it.
    const tConfiguration configuration(map_, status);
    runAtomically(map_.getBus(), status, [&] {  // counter 0 has enables in the same register
        map_.setField(kEnableAITimingInterrupts, 0, &status);
        map_.setField(kEnableAIFIFOData, 0, &status);
        map_.flush(kGroupAEnable, &status, nKvChip100::kForced);
    });
    // One bit per store, from bit 7 (0x80) to bit 13 (0x2000).
    for (u32 acknowledge : {0x80, 0x100, 0x200, 0x400, 0x800, 0x1000, 0x2000})
        map_.writeDirect(kGroupAAcknowledge, acknowledge, &status);
    map_.writeRegister(kAICommand, 0, &status, nKvChip100::kForced);
    map_.writeDirect(kAIStart, 0, &status);
    map_.setRegister(kAIClockSelect, 0, &status);
    map_.setField(kInternalSampling, 1, &status);
    map_.setField(kInternalConvert, 1, &status);
    map_.flush(kAIClockSelect, &status, nKvChip100::kForced);
    for (tRegisterID id : {kAICounterMode, kAIPauseSelect, kAIOutputControl, kAIConvertMode, kAITriggerSelect,
                           kAISampleSelect})
        map_.writeRegister(id, 0, &status, nKvChip100::kForced);
}

void tTarselHelper::setOutputControl(u32 mode, u32 select, tStatus2& status) {
    map_.setField(kAIOutputMode, mode, &status);
    map_.setField(kAIOutputSelect, select, &status);
    map_.flush(kAIOutputControl, &status);
}

void tTarselHelper::loadSI(u32 loadA, u32 loadB, u32 reloadMode, tStatus2& status) {
    load({kSILoadA, kSILoadB, kSIInitialLoad, kLoadSI, kSIReloadMode}, loadA, loadB, reloadMode, status);
}

void tTarselHelper::loadSI2(u32 loadA, u32 loadB, u32 reloadMode, tStatus2& status) {
    load({kSI2LoadA, kSI2LoadB, kSI2InitialLoad, kLoadSI2, kSI2ReloadMode}, loadA, loadB, reloadMode, status);
}

void tTarselHelper::load(const tCounter& counter, u32 loadA, u32 loadB, u32 reloadMode, tStatus2& status) {
    const tConfiguration configuration(map_, status);
    map_.writeRegister(counter.loadA, loadA, &status);
    map_.writeRegister(counter.loadB, loadB, &status);
    // 0 selects load register A for the command below, so it has to be stored at once and not
    // merely staged.
    map_.writeField(counter.initialLoad, 0, &status);
    command(counter.load, status);
    map_.setField(counter.reloadMode, reloadMode, &status);
    // Selects B for later reloads, after A is in the counter. With loadA 99 and loadB 199 the
    // counter begins at 99 and reloads from 199.
    map_.setField(counter.initialLoad, 1, &status);
    map_.flush(kAICounterMode, &status, nKvChip100::kForced);
}

void tTarselHelper::loadDIV(u16 value, tStatus2& status) {
    const tConfiguration configuration(map_, status);
    map_.writeRegister(kDIVLoad, value, &status);
    command(kLoadDIV, status);
}

// Only sends and loads what the caller has already staged in both SC load registers.
void tTarselHelper::loadSC(tStatus2& status) {
    map_.flush(kSCLoadA, &status);
    map_.flush(kSCLoadB, &status);
    command(kLoadSC, status);
}

void tTarselHelper::arm(bool countsConversions, tStatus2& status) {
    runAtomically(map_.getBus(), status, [&] {
        {
            // The inner braces end this frame before the arm bits are staged, so the counters arm
            // on a finished configuration.
            const tConfiguration configuration(map_, status);
            map_.flush(kAISampleSelect, &status);
            map_.flush(kAICounterMode, &status);
        }
        map_.setField(kArmSC, 1, &status);
        map_.setField(kArmSI, 1, &status);
        // When false, SI2 and DIV stay out of the arm command and only SC and SI are armed.
        map_.setField(kArmSI2, countsConversions, &status);
        map_.setField(kArmDIV, countsConversions, &status);
        map_.flush(kAICommand, &status);
    });
    map_.synchronize(&status);
}

void tTarselHelper::strobeConvert(tStatus2& status) {
    runAtomically(map_.getBus(), status, [&] { map_.writeField(kConvertNow, 1, &status); });
}

void tTarselHelper::startScan(tStatus2& status) {
    map_.writeField(kStartScan, 1, &status);
}

void tTarselHelper::startRecord(tStatus2& status) {
    map_.writeField(kStartRecord, 1, &status);
}

void tTarselHelper::hammerStop(tStatus2& status) {
    runAtomically(map_.getBus(), status, [&] {
        const tConfiguration configuration(map_, status);
        map_.writeField(kStopAI, 1, &status);
    });
    map_.synchronize(&status);
}

// The loads before the command have reached the chip when it acts, and it has acted when this returns.
void tTarselHelper::command(tField field, tStatus2& status) {
    map_.synchronize(&status);
    map_.writeField(field, 1, &status);
    map_.synchronize(&status);
}

}  // namespace nSylRLP100
