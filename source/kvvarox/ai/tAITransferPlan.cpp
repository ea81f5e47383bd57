/*
 * Decides how samples get from the board to the reader and refuses combinations that cannot work.
 * It works in two steps: chooseMechanism settles mechanism, buffer and wait mode, and
 * chooseDetails, which needs the size of a scan, settles the transfer condition and overwriting on
 * that basis. Decisions gather in values, while requested_ remembers what the application set
 * itself, so that defaults replace only what was left open. Conflicts are raised in status, and
 * chosen defaults are written back to the attributes as coerced values.
 */
#include "kvvarox/ai/tAITransferPlan.h"

#include <algorithm>
#include <limits>

#include "kvbufp/dmaExperts.h"
#include "kvtaskp/scaling.h"
#include "kvvarox/tStreamPaths.h"

namespace nSylX100 {

// The values are copied whether the application set them or not; the isSet marks in requested_
// tell the difference later. Only memoryOnly is forced to 0 when it is not set.
tAITransferPlan::tAITransferPlan(const tAIBoard& device, tAIDeviceAttributes& attributes,
                                 const tAITiming& timing, const tAIDigitizerResult& channels)
    : device(device),
      attributes(attributes),
      timing(timing),
      channelCount(channels.channelCount),
      values{.mechanism = channels.shared.mechanism.value,
             .memoryOnly = channels.shared.memoryOnly.isSet ? channels.shared.memoryOnly.value : 0,
             .condition = channels.shared.condition.value,
             .threshold = channels.shared.threshold.value},
      requested_(channels.shared) {}

// ---- Mechanism, buffer and waiting

void tAITransferPlan::chooseMechanism(tStatus2& status) {
    // The FIFO gives samples in pairs: the last of an odd scan would wait for the next one.
    if (timing.isSinglePoint && channelCount % 2 != 0)
        raise(status, kStatusSinglePointNeedsEvenChannels, tReport().add(kItemChannelCount, channelCount));
    // The order counts from here on: the threshold check and the buffer decision need the
    // mechanism, and the wait mode needs to know whether there is a buffer.
    if (!requested_.mechanism.isSet)
        values.mechanism = defaultTransferMechanism();
    if (device.getInput().hasProgrammableThreshold)
        checkThreshold(status);
    decideOnBuffer(status);
    chooseWaitMode(status);
}

i32 tAITransferPlan::defaultTransferMechanism() const {
    // An explicit buffer size of 0 is a request to go without a buffer, so it leads to programmed
    // I/O just as on-demand timing does.
    if (!timing.usesSampleClock() ||
        (attributes.bufferSize.getState() == kStateUserSet && getBufferSize() == 0))
        return kProgrammedIO;
    if (timing.isSinglePoint)
        return device.getInput().allowsSinglePointDMA ? kDMA : kProgrammedIO;
    // A board whose bus record lists no DMA channel falls back to interrupts.
    return device.board->busRecord->dmaChannelCount != 0 ? kDMA : kInterrupts;
}

// The branches exclude each other, so at most one problem is reported. The last relies on
// values.mechanism, which must be settled by then.
void tAITransferPlan::checkThreshold(tStatus2& status) const {
    const bool hasThreshold = requested_.threshold.isSet,
               needsThreshold = values.condition == kCustomThreshold;
    if (hasThreshold && !requested_.condition.isSet)
        raise(status, kStatusThresholdWithoutCondition,
              tReport().addID(kItemMissingAttribute, kAITransferCondition));
    else if (needsThreshold && !hasThreshold)
        raise(status, kStatusThresholdMissing, tReport().addID(kItemMissingAttribute, kAITransferThreshold));
    else if (hasThreshold && !isByDMA())
        raise(status, kStatusThresholdNeedsDMA, tReport().attribute(kAITransferMechanism));
}

void tAITransferPlan::decideOnBuffer(tStatus2& status) {
    if (attributes.bufferSize.isSet(status)) {
        // A size that was set decides alone: 0 means no buffer, and anything else must pass
        // checkGivenBuffer.
        isBuffered = getBufferSize() != 0;
        return isBuffered ? checkGivenBuffer(status) : checkUnbuffered(status);
    }
    isBuffered = timing.usesSampleClock() && values.mechanism != kProgrammedIO && !timing.isSinglePoint;
    attributes.bufferSize.setCoercedValue(isBuffered ? getAutomaticBufferSize() : 0, status);
    if (isBuffered && values.memoryOnly != 0)
        raise(status, kStatusMemoryOnlyWithAutomaticBuffer,
              tConflicts()
                  .addConflict(kAIMemoryOnly, values.memoryOnly)
                  .addConflict(kAITransferMechanism, values.mechanism)
                  .addConflict(kSampleTimingType, timing.timingType)
                  .addConflict(kInputBufferSize, nTerminal::kNoValue));
    // The default for on-demand timing is programmed I/O, so only a mechanism that the application
    // asked for gets here.
    if (!timing.usesSampleClock() && values.mechanism != kProgrammedIO)
        raise(status, kStatusMechanismWithOnDemand,
              tConflicts()
                  .addConflict(kSampleTimingType, timing.timingType)
                  .addConflict(kAITransferMechanism, values.mechanism));
    if (!isBuffered)
        checkUnbuffered(status);
}

void tAITransferPlan::checkGivenBuffer(tStatus2& status) const {
    const auto refuse = [&](i32 code, i32 other, auto value) {
        raise(status, code, tConflicts().addConflict(attributes.bufferSize).addConflict(other, value));
    };
    // Only the first conflict is reported, each together with the buffer size that it contradicts.
    if (values.memoryOnly != 0)
        refuse(kStatusMemoryOnlyWithBuffer, kAIMemoryOnly, values.memoryOnly);
    else if (!timing.usesSampleClock())
        refuse(kStatusBufferWithOnDemand, kSampleTimingType, timing.timingType);
    else if (values.mechanism == kProgrammedIO)
        refuse(kStatusBufferWithProgrammedIO, kAITransferMechanism, values.mechanism);
    else if (timing.isSinglePoint)
        refuse(kStatusBufferWithSinglePoint, kSampleMode, i32{kHardwareTimedSinglePoint});
}

void tAITransferPlan::checkUnbuffered(tStatus2& status) const {
    // Programmed I/O passes without a buffer. Interrupts never do, and DMA does only on a board
    // that allows it and with a sample clock.
    if (values.mechanism == kInterrupts)
        raise(status, kStatusInterruptsNeedBuffer,
              tConflicts()
                  .addConflict(kAITransferMechanism, values.mechanism)
                  .addConflict(attributes.bufferSize));
    else if (isByDMA() && !device.getInput().allowsUnbufferedDMA)
        raise(status, kStatusDMANeedsBuffer, tReport().device(device.guid));
    else if (isByDMA() && !timing.usesSampleClock())
        raise(status, kStatusDMANeedsBuffer);
}

// A record that is too long for a buffer gets the largest one, which the buffer library refuses.
u32 tAITransferPlan::getAutomaticBufferSize() const {
    // A finite task gets room for its whole record. A continuous one gets the larger of
    // samplesPerChannel and the default for its rate: 1,000 against a default of 10,000 gives
    // 10,000. If the rate is unknown, a fixed size takes the place of that default.
    u64 size = timing.samplesPerChannel;
    if (!timing.isFinite)
        size =
            std::max<u64>(size, timing.rate.isSet() ? nKvScale200::getDefaultContinuousBufferSize(getRate())
                                                    : nKvBufX100::kBufferWithoutRate);
    // The limits apply while the size still has 64 bits; narrowing first would turn 4,294,967,296
    // into 0 instead of 4,294,967,295.
    return static_cast<u32>(
        std::clamp<u64>(size, nKvBufX100::kSmallestAutomaticBuffer, std::numeric_limits<u32>::max()));
}

// A read can wait for an interrupt only without a buffer, and can sleep only with one.
void tAITransferPlan::chooseWaitMode(tStatus2& status) {
    tAttribute<i32>& mode = attributes.waitMode;
    // In a single-point task a blocking read relies on the clock wait blocking too, so the same
    // test gives the default and finds a disagreement between the two modes below.
    const bool hasClockInterrupt = timing.isSinglePoint && timing.clockWaitMode == kWaitBlocking;
    if (mode.isDefault(status))
        mode.setCoercedValue(isBuffered ? kWaitSleep : hasClockInterrupt ? kWaitBlocking : kWaitPoll, status);

    const auto refuse = [&](i32 code, tConflicts& report) {
        raise(status, code,
              report.addConflict(kSampleTimingType, timing.timingType)
                  .addConflict(kAITransferMechanism, values.mechanism)
                  .addConflict(attributes.bufferSize));
    };
    // The modes offered in the report; sleeping is left out because it needs a buffer.
    static constexpr i32 kUnbufferedModes[]{kWaitBlocking, kWaitPoll, kWaitYield};
    const i32 chosen = mode.getCoercedValue();
    if (chosen == kWaitBlocking && isBuffered) {
        // The temporary report lives until the call ends, which is enough because refuse raises it
        // at once.
        refuse(kStatusWaitForInterruptWithBuffer, tConflicts().addConflict(mode));
    } else if (chosen == kWaitSleep && !isBuffered) {
        tConflicts report;
        report.notInList(kReadWaitMode, chosen, std::span<const i32>(kUnbufferedModes)).newLine();
        refuse(kStatusSleepNeedsBuffer, report);
    } else if (chosen == kWaitBlocking && timing.isSinglePoint && !hasClockInterrupt)
        raise(status, kStatusWaitModesDisagree,
              tReport().property(kNextSampleClockWaitMode, timing.clockWaitMode).property(mode));
}

// ---- When the board asks for a transfer

void tAITransferPlan::chooseDetails(u32 bytesPerScan, tStatus2& status) {
    scanSize = bytesPerScan;
    // A scan without bytes means that no channel delivers data directly. The return below keeps
    // the choices from being made on that basis.
    if (scanSize == 0)
        raise(status, kStatusNoDirectChannel);
    if (status.code < 0)
        return;
    if (!isBuffered)
        return chooseUnbufferedDetails(status);
    if (values.mechanism == kInterrupts)
        chooseInterruptCondition(status);
    else
        chooseDMACondition(status);

    // Before a reference trigger the newest samples count, unless the board keeps them itself.
    const bool overwrites =
        !timing.isFinite || (timing.preTriggerSamples != 0 && values.condition != kAfterAcquisition);
    // This comes after the condition is chosen, since kAfterAcquisition changes the answer. By
    // default a continuous task overwrites and a finite one without pretrigger samples does not; a
    // mode set by the application stays.
    if (attributes.overwriteMode.isDefault(status))
        attributes.overwriteMode.setCoercedValue(overwrites ? kOverwrite : kDoNotOverwrite, status);
}

// An interrupt comes for each half of the FIFO, unless the buffer is smaller than that or the application
// waits for transfer granules at a slow rate.
void tAITransferPlan::chooseInterruptCondition(tStatus2& status) {
    constexpr f64 kSlowRate = 1000;
    // A condition that the application chose is kept as it is, but a board with large memory does
    // not accept one for interrupts.
    if (requested_.condition.isSet) {
        if (device.hasLargeMemory())
            raise(status, kStatusUnknownAttribute,
                  tReport().device(device.guid).attribute(kAITransferCondition));
        return;
    }
    const nSylRLP100::tAIFIFORecord& fifo = device.getFIFO();
    // The buffer size counts scans, so it is multiplied by the channels, in 64 bits to avoid an
    // overflow. 1,000 scans of 4 channels are 4,000 samples; against a half memory of 8,192 bytes
    // with 2-byte samples, which is 4,096, the buffer is small. Waiting for half the FIFO would
    // then ask for more than the buffer holds.
    const u64 samples = u64{getBufferSize()} * channelCount;
    const bool isSmall =
        samples < device.getHalfMemory() / fifo.sampleSizeInBytes ||
        (device.hasLargeMemory() && samples < fifo.inputWindow->halfLevelInBytes / fifo.sampleSizeInBytes);
    values.condition =
        isSmall || (timing.transferGranule != 0 && getRate() <= kSlowRate) ? kFIFONotEmpty : kFIFOHalfFull;
}

void tAITransferPlan::chooseDMACondition(tStatus2& status) {
    // Pretrigger samples that fit into the board's memory are by default fetched after the
    // acquisition, so the host need not keep up with them.
    if (!requested_.condition.isSet && device.hasLargeMemory() && timing.preTriggerSamples != 0 &&
        isByDMA() && fitsOnboardMemory())
        values.condition = kAfterAcquisition;

    const bool isHalfFull = values.condition == kFIFOHalfFull || values.condition == kInputCondition10238;
    if (values.condition != kAfterAcquisition) {
        // A custom threshold stays, and half full stays where the threshold is programmable. Every
        // other condition becomes kFIFONotEmpty without an error, even one that the application
        // set.
        if (values.condition != kCustomThreshold &&
            !(isHalfFull && device.getInput().hasProgrammableThreshold))
            values.condition = kFIFONotEmpty;
    } else if (timing.preTriggerSamples == 0) {
        raise(status, kStatusConditionNeedsReferenceTrigger,
              tReport()
                  .device(device.guid)
                  .attribute(kAITransferCondition, values.condition)
                  .attribute(kReferenceTriggerType, i32{kNoTrigger}));
    } else if (!fitsOnboardMemory()) {
        raise(status, kStatusRecordExceedsOnboardMemory,
              tReport()
                  .device(device.guid)
                  .attribute(kSamplesPerChannel, timing.samplesPerChannel)
                  .add(kItemChannelCount, channelCount)
                  .add(kItemOnboardSamples, countOnboardScans())
                  .attribute(kAITransferCondition, values.condition));
    }
    checkBufferForGranule(getBufferSize(), kInputTransferGranule, timing.transferGranule, status);

    // The FIFO counts words, so its threshold must be a whole number of them.
    const u32 samplesPerWord = device.getSamplesPerWord();
    values.threshold = (values.threshold + 1) / samplesPerWord * samplesPerWord;
}

void tAITransferPlan::chooseUnbufferedDetails(tStatus2& status) {
    // The board's preference for memory only applies just where the application left the choice
    // open and DMA is not used.
    if (!requested_.memoryOnly.isSet && device.getInput().isMemoryOnlyByDefault && !isByDMA())
        values.memoryOnly = 1;
    // Samples from before the trigger need a buffer to be kept in until it comes, so a reference
    // trigger with such samples is refused here.
    if (timing.preTriggerSamples != 0)
        raise(status, kStatusValueOutOfRange,
              tConflicts()
                  .addConflict(kReferenceTriggerType, timing.referenceTriggerType)
                  .addConflict(kAITransferMechanism, values.mechanism));
}

}  // namespace nSylX100
