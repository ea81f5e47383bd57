/*
 * Carries the settings blocks of the analog-input supervisors over to the primitives that do the
 * work. The applySettings methods translate a whole block, while controlOwn of the front end
 * changes a single channel between two commits. The subsystem's settings reach no primitive here
 * and only alter what its state tracker allows.
 */
#include "kvvaror/ai/aiSupervisors.h"

#include <algorithm>

#include "kvrtkit/tParameterBlockValidateHelper.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;
using nKvRtkit100::tParameterBlockValidateHelper;

// ---- The converter

// Accepts one control code, at which the converters of both generations do nothing.
bool tBaseAIADCSupervisor::controlOwn(u32 code, iControlParameterBlock*, iControlParameterBlock*, tStatus2&) {
    return code == kControlSetFlag;
}

// ---- The FIFO

void tBaseAIDeviceFIFOSupervisor::applySettings(tBaseAIDeviceFIFO& fifo, tStatus2& status) {
    // Only the real width of the FIFO's samples is accepted, because its readers move whole samples.
    const u32 width =
        settings_.sampleWidth == 0 ? tBaseAIDeviceFIFO::kSampleSizeOfDevice : settings_.sampleWidth;
    // A width of 0 has become kSampleSizeOfDevice by now, and the only other width that passes is
    // 2 bytes. A refused width leaves the FIFO's settings as they were.
    if (width != tBaseAIDeviceFIFO::kSampleSizeOfDevice && width != sizeof(u16))
        return raise(status, kStatusInconsistent, {kAIDeviceFIFOTraits.unit});
    fifo.settings.customDataLevel = settings_.customLevel;
    fifo.settings.usesDualLevels = settings_.dualLevel != 0;
    fifo.settings.mode = settings_.fifoMode;
    fifo.setDataInterruptCondition(settings_.requestCondition, status, tBaseAIDeviceFIFO::kFlushesLater);
    fifo.setWaitThresholdKind(settings_.thresholdSelect, status, tBaseAIDeviceFIFO::kFlushesLater);
    // Counted in samples of two bytes: with a FIFO of 8192 bytes, 0 becomes 1 and 10000 becomes
    // 4096. std::clamp needs an upper bound not below the lower one, so the FIFO must hold at
    // least one sample.
    fifo.settings.transferBlock =
        std::clamp<u32>(settings_.transferBlockSize, 1, fifo.getSize() / sizeof(u16));
    fifo.settings.sampleSize = width;
}

// ---- The subsystem

void tBaseAISubsystemSupervisor::acceptSettings() {
    // Starts from the full set each time, so settings that accept a start bring back the
    // capability that earlier ones took away.
    u32 capabilities = kAISubsystemTraits.capabilities;
    if (settings_.acceptsStart == 0)
        capabilities &= ~nKvRtkit100::kSupCanStart;
    tracker_.setCapabilities(capabilities);
}

// ---- The front end

void tBaseAIScanningFrontEndSupervisor::applySettings(tBaseAIScanningFrontEndPrimitive& frontEnd,
                                                      tStatus2& status) {
    // Compares with the channels that the primitive has now, not with the previous settings. A
    // change made by controlOwn therefore counts as a difference, and the settings replace it.
    frontEnd.isChanged = frontEnd.getChannels() != settings_.channels;
    if (!frontEnd.isChanged)
        return;
    frontEnd.clearChannels(status);
    for (const nSylP100::tAIChannelEntry& channel : settings_.channels)
        frontEnd.addChannel(channel, status);
}

// Changes one channel; the hardware takes the change at the next commit.
bool tBaseAIScanningFrontEndSupervisor::controlOwn(u32 code, iControlParameterBlock* in,
                                                   iControlParameterBlock*, tStatus2& status) {
    // The answer tells only whether the code belongs here. A recognised code that fails still
    // gives true, with the error in the status.
    if (code != settings_.kSetRange && code != settings_.kSetInputs)
        return false;
    tParameterBlockValidateHelper::checkPresent(in, status);
    if (status.code < 0)
        return true;

    // Collects the result of all reads, which is checked once before a channel is touched. A block
    // that is too short thus changes nothing.
    i32 readCode = 0;
    // The block starts with the channel's index. For a range, minimum and maximum follow, each as
    // mantissa, power and unit, which makes 4 + 2 * 8 = 20 bytes of values; for inputs two numbers
    // follow, which makes 12.
    const u32 index = in->readU32(&readCode);
    nSylRLP100::tScaledRange range;
    i32 positiveInput = 0, negativeInput = 0;
    if (code == settings_.kSetRange) {
        for (nSylRLP100::tScaledNumber* limit : {&range.minimum, &range.maximum}) {
            limit->mantissa = in->readI32(&readCode);
            limit->power = in->readI16(&readCode);
            limit->unit = in->readI16(&readCode);
        }
    } else {
        positiveInput = in->readI32(&readCode);
        negativeInput = in->readI32(&readCode);
    }
    tParameterBlockValidateHelper::checkReadStatus(readCode, status);
    if (status.code < 0)
        return true;

    nSylP100::tAIChannelEntry* const channel = getPrimitive()->changeChannel(index);
    // No channel has this index.
    if (channel == nullptr) {
        raise(status, kStatusInconsistent, {kAIScanningFrontEndTraits.unit});
    } else if (code == settings_.kSetRange) {
        channel->range = range;
    } else {
        channel->positiveInput = positiveInput;
        channel->negativeInput = negativeInput;
    }
    return true;
}

// ---- The timing engine

void tBaseAITimingControllerSupervisor::applySettings(tBaseAITimingControllerPrimitive& engine,
                                                      tStatus2& status) {
    const tAITimingControllerSettings& from = settings_;
    // The block holds these choices as signed numbers and the engine takes unsigned ones. The cast
    // keeps the bits, so -1 would arrive as 0xFFFFFFFF.
    const auto code = [](i32 value) { return static_cast<u32>(value); };

    engine.setTimingMode(from.timingMode, status);
    engine.setEarlyStopExpected(from.earlyStopExpected);
    engine.setRetriggerable(from.retriggerable, status);
    engine.setConvertOption(code(from.convertOption), status);
    engine.setTimedLoopAttachKind(from.timedLoopAttachKind);
    engine.setSI2LoadA(from.si2LoadA, status);
    engine.setSI2LoadB(from.si2LoadB, status);
    engine.setSampleEndPeriod(from.sampleEndPeriod, status);
    engine.setInternalConvert(from.internalConvert, status);
    engine.setSILoadA(from.siLoadA, status);
    engine.setSILoadB(from.siLoadB, status);
    engine.setSIOption(code(from.siOption), status);
    engine.setDivisor(from.divisor, status);
    engine.setAuxiliaryCount(from.auxiliaryCount, status);
    engine.setSampleStartPeriod(from.sampleStartPeriod, status);
    engine.setAcquisitionKind(from.acquisitionKind, status);
    engine.setPostTriggerCount(from.preTriggerScans, status);
    engine.setScanCount(from.scanCount, status);
    // What the block calls recordStart is the engine's sample clock. Its options are set here in
    // any case, its source only at the end.
    engine.setSampleClockOption1(from.recordStartOption1, status);
    engine.setSampleClockOption2(from.recordStartOption2, status);
    // Timing and counts are in place by now; without this flag the engine keeps the sources and
    // triggers that it had.
    if (from.sourcesEnabled == 0)
        return;

    using tEngine = tBaseAITimingControllerPrimitive;
    // The two helpers differ in the setter's signature: a source has a polarity, a trigger also an
    // edge and a synchronous flag. Pairing a setter with the wrong kind of group does not compile.
    const auto applySource = [&](void (tEngine::*set)(u32, u32, tStatus2&), const tSourceSetting& group) {
        (engine.*set)(code(group.source), code(group.polarity), status);
    };
    const auto applyTrigger = [&](void (tEngine::*set)(u32, u32, u32, u32, tStatus2&),
                                  const tTriggerSetting& group) {
        (engine.*set)(code(group.source), code(group.polarity), code(group.edge), code(group.synchronous),
                      status);
    };
    applySource(&tEngine::setConvertSource, from.convertSource);
    engine.setSIClockOverride(code(from.siClockOverride), status);
    applyTrigger(&tEngine::setStartTrigger, from.scanStart);
    applyTrigger(&tEngine::setReferenceTrigger, from.scanStop);
    applySource(&tEngine::setSITimebase, from.siTimebase);
    applySource(&tEngine::setPauseTrigger, from.pauseTrigger);
    applyTrigger(&tEngine::setSampleClock, from.recordStart);
    applyTrigger(&tEngine::setStopSource, from.recordReference);
}

}  // namespace nSylR100
