/*
 * Works out how a task's samples reach the board: the sizes of the host and onboard buffers, the
 * mechanism, the condition on which the board asks for more, and the size of a refill. Each stage
 * reads what the one before has settled, so sizeBuffers must come before chooseMechanism, and
 * completeTimingRecord hands on the outcome of both. Chosen defaults go into the coerced values of
 * the attributes or into the plan's members, and combinations that cannot work are raised in the
 * status.
 */
#include "kvvarox/ao/tAOTransferPlan.h"

#include <algorithm>
#include <limits>

#include "kvvarox/rangeDescriptions.h"
#include "kvvarox/tStreamPaths.h"

namespace nSylX100 {

namespace {

// The request conditions of a FIFO, in the order in which the timing record counts them.
constexpr i32 kFIFOConditions[]{kRequestOneSample, kRequestHalfFIFO,  // by tAORequestCondition
                                kRequestWholeFIFO};

}  // namespace

// The plan keeps references to the device, the attributes, the timing and the shared channel
// values, so all of them must outlive it. Timing values that are filled in after construction are
// seen by the later steps. The channel count must be at least 1, because the sizes below are
// divided by it and by updateSize. Four channels of 2-byte samples give an updateSize of 8. The
// memory window starts as the whole memory in bytes.
tAOTransferPlan::tAOTransferPlan(const tAOBoard& device, tAODeviceAttributes& attributes,
                                 const tAOTiming& timing, const tAOSharedValues& channels, u32 channelCount)
    : device(device),
      attributes(attributes),
      timing(timing),
      channelCount(channelCount),
      updateSize(channelCount * device.getOutput().sampleSizeInBytes),
      isOnlyOnboard(channels.onlyOnboard.value != 0),
      mechanism(channels.mechanism.value),
      condition(channels.condition.value),
      requested_(channels),
      memoryWindow_(device.memory * device.getOutput().sampleSizeInBytes) {}

// ---- The buffers on the host and on the board

void tAOTransferPlan::sizeBuffers(tStatus2& status) {
    constexpr u32 kUsualBufferSize = 1000;
    // The mechanism is still the one from the channels here, as chooseMechanism has not run yet. A
    // size of 0 that the user has set is kept and makes the task unbuffered.
    if (!attributes.bufferSize.isUserSet(status) && mechanism != kProgrammedIO)
        attributes.bufferSize.setCoercedValue(kUsualBufferSize, status);
    // Multiplied in 64 bits, because getBufferBytes later does it in 32. For example, 600,000,000
    // updates of 8 bytes make 4,800,000,000 bytes, which a u32 cannot hold.
    if (u64{getBufferSize()} * updateSize > std::numeric_limits<u32>::max())
        raise(status, kStatusNoMemory, tReport().attribute(attributes.bufferSize));

    // Must come before the check below, which reads the coerced onboard size that this call sets.
    sizeOnboardBuffer(status);
    const u32 onboardSize = attributes.onboardBufferSize.getCoercedValue();
    if (isOnlyOnboard && isBuffered() && getBufferSize() > onboardSize)
        raise(status, kStatusOnboardMemoryTooSmall,
              tReport()
                  .add(kItemOnboardSamples, onboardSize * channelCount)
                  .add(kItemBufferSize, getBufferSize() * channelCount));
}

// The size of a FIFO is fixed; of a large memory a task may use less.
void tAOTransferPlan::sizeOnboardBuffer(tStatus2& status) {
    tAttribute<u32>& size = attributes.onboardBufferSize;
    // In whole updates; a remainder stays unused. A memory of 8191 samples gives three channels
    // 2730 updates and leaves one sample over.
    const u32 largest = device.memory / channelCount;
    if (!size.isUserSet(status)) {
        size.setCoercedValue(largest, status);
        // With 8192 samples and three channels, two samples are left over in the whole memory and
        // one in its half, so both flags become false. resolveRequestCondition then allows for the
        // split update.
        isWindowWhole_ = device.memory % channelCount == 0;
        isHalfWindowWhole_ = device.memory / 2 % channelCount == 0;
    } else if (device.hasLargeMemory()) {
        chooseMemoryWindow(status);
    } else if (size.getUserValue() != largest) {
        // For a fixed FIFO a size from the user passes only if it is exactly the one derived
        // above.
        refuseOnboardSize(largest, status);
    }
    if (device.hasLargeMemory()) {
        // A window chosen for the user is a power of two, so it may hold part of an update. With 6
        // bytes per update, 128 bytes hold 21 updates or 126 bytes, and the window is not whole.
        isWindowWhole_ = isWindowWhole_ && memoryWindow_ == getOnboardBytes();
        isHalfWindowWhole_ = isHalfWindowWhole_ && getHalfWindow() % updateSize == 0;
    }
}

// The smallest power of two that holds the user's size.
void tAOTransferPlan::chooseMemoryWindow(tStatus2& status) {
    constexpr u64 kSmallestWindow = 64;
    tAttribute<u32>& size = attributes.onboardBufferSize;
    std::vector<u32> allowed;
    // Suppose 100 updates of 6 bytes are asked for. Windows of 64, 128, 256 and 512 bytes hold 10,
    // 21, 42 and 85 updates; 1024 bytes hold 170, so the size is coerced to 170. The 64-bit
    // counter keeps the doubling from wrapping round.
    for (u64 bytes = kSmallestWindow; bytes <= memoryWindow_; bytes *= 2) {
        const u32 updates = static_cast<u32>(bytes / updateSize);
        if (updates >= size.getUserValue()) {
            size.setCoercedValue(updates, status);
            memoryWindow_ = static_cast<u32>(bytes);
            return;
        }
        // Sizes that were too small are collected, so that the error can list what the board
        // offers if no window is large enough.
        tryAllocate(&status.code, [&] { allowed.push_back(updates); });
    }
    refuseOnboardSize(allowed, status);
}

// Shared by the fixed FIFO, which passes the one size allowed, and the large memory, which passes
// a list.
void tAOTransferPlan::refuseOnboardSize(const nKvExpert200::tReportValue& allowed, tStatus2& status) const {
    raise(status, kStatusValueOutOfRange,
          tReport()
              .device(device.guid)
              .newLine()
              .attribute(kOutputOnboardBufferSize)
              .add(kItemRequestedValue, attributes.onboardBufferSize.getUserValue())
              .newLine()
              .add(kItemAllowedValues, allowed));
}

// Half the window in bytes. Only for a board with a large memory.
u32 tAOTransferPlan::getHalfWindow() const {
    // Each caller asks hasLargeMemory first, as outputWindow is followed here without a test.
    return std::min(memoryWindow_ / 2, device.getOutput().outputWindow->halfLevelInBytes);
}

// Half the buffer on the board, in updates.
u32 tAOTransferPlan::getHalfBuffer() const {
    // The board's half level may lie below half the window. With a window of 1024 bytes, a level
    // of 256 and 6 bytes per update, this gives 42 updates and not 85. The result is at least 1,
    // even for an onboard buffer of a single update.
    u32 half = attributes.onboardBufferSize.getCoercedValue() / 2;
    if (device.hasLargeMemory())
        half = std::min(half, getHalfWindow() / updateSize);
    return std::max(half, 1u);
}

u32 tAOTransferPlan::getConditionBytes() const {
    // The condition of one sample gives 0 here, which the line below raises to the size of one
    // sample.
    const u32 bytes = condition == kRequestHalfFIFO    ? getHalfBuffer() * updateSize
                      : condition == kRequestWholeFIFO ? getOnboardBytes()
                                                       : 0;
    return std::max(bytes, device.getOutput().sampleSizeInBytes);
}

// A total that does not fit into 64 bits becomes the largest one that does. So many bytes will never go out.
u64 tAOTransferPlan::getTotalBytes() const {
    // The count is limited before it is multiplied, so the product cannot wrap round and remains a
    // whole number of updates.
    return std::min(timing.samplesPerChannel, std::numeric_limits<u64>::max() / updateSize) * updateSize;
}

// ---- Mechanism and waiting

void tAOTransferPlan::chooseMechanism(tStatus2& status) {
    // Indexed by defaultMechanism of the capability record, so the order must match that field's
    // values.
    constexpr i32 kDefaultMechanisms[]{kDMA, kInterrupts, kTransferMechanism12590};
    if (status.code < 0)
        return;
    // No default mechanism is filled in on this path; checkUnbuffered judges the one that came
    // with the channels. Refills and conditions have no meaning without a buffer.
    if (!isBuffered()) {
        configureWaitMode(status);
        return checkUnbuffered(status);
    }
    // A buffer is refused with software updates too: their engine is never started, so nothing would leave
    // the buffer.
    if (timing.timingType != kSampleClock)
        return raise(status, kStatusBufferWithOnDemand,
                     tConflicts()
                         .addConflict(attributes.bufferSize)
                         .addConflict(kSampleTimingType, timing.timingType));
    // Runs before the checks below, so a default mechanism has to pass them just as a requested
    // one does.
    if (!requested_.mechanism.isSet)
        mechanism = kDefaultMechanisms[device.getOutput().defaultMechanism];
    configureWaitMode(status);
    if (mechanism == kProgrammedIO)
        raise(status, kStatusOutputBufferWithProgrammedIO,
              tConflicts().addConflict(attributes.bufferSize).addConflict(kAOTransferMechanism, mechanism));
    if (requested_.option6287.value != 0)
        raise(status, kStatusOutputOptionNeedsProgrammedIO,
              tConflicts()
                  .addConflict(kAOChannelAttribute6287, requested_.option6287.value)
                  .addConflict(kAOTransferMechanism, mechanism));

    // Must come before sizeRefill, which takes its size from the condition chosen here.
    resolveRequestCondition(status);
    if (isByInterrupts())
        sizeRefill(status);
    checkGranularity(status);
    // The granule concerns transfers by DMA, so interrupts skip this check.
    if (!isByInterrupts())
        checkTransferGranule(status);
}

// Only a write into a buffer can wait.
void tAOTransferPlan::configureWaitMode(tStatus2& status) {
    // A mode that the user has set for a buffered task is left alone; the default becomes
    // yielding. Without a buffer even setting a mode is an error, and the report lists the
    // settings that can make a task unbuffered.
    tAttribute<i32>& mode = attributes.waitMode;
    if (isBuffered() && mode.isDefault(status))
        mode.setCoercedValue(kWaitYield, status);
    else if (!isBuffered() && mode.isSet(status))
        raise(status, kStatusWaitModeNotAllowed,
              tConflicts()
                  .addConflict(mode)
                  .addConflict(kSampleTimingType, timing.timingType)
                  .addConflict(kSampleMode, timing.sampleMode)
                  .addConflict(attributes.bufferSize)
                  .addConflict(kAITransferMechanism, mechanism));
}

void tAOTransferPlan::checkUnbuffered(tStatus2& status) const {
    // The first conflict that applies is the one raised. Where the buffer size is tested further
    // down, a size other than 0 can only mean a single-point task, since any other task would
    // count as buffered and not come here.
    if (mechanism != kProgrammedIO && timing.isSinglePoint())
        raise(status, kStatusOutputMechanismWithSinglePoint,
              tConflicts().addConflict(kAOTransferMechanism, mechanism));
    else if (mechanism != kProgrammedIO)
        raise(status, kStatusOutputMechanismNeedsBuffer,
              tConflicts().addConflict(attributes.bufferSize).addConflict(kAOTransferMechanism, mechanism));
    else if (getBufferSize() != 0)
        raise(status, kStatusBufferWithSinglePoint,
              tConflicts().addConflict(attributes.bufferSize).addConflict(kSampleMode, timing.sampleMode));
    else if (requested_.option6287.value != 0 && timing.isSoftwareUpdate)
        raise(status, kStatusOutputOptionWithSoftwareUpdate);
    else if (requested_.option6287.value != 0 && timing.isSinglePoint())
        raise(status, kStatusOutputOptionWithSinglePoint);
}

// ---- When the board asks for samples, and how many it gets

// A buffer that is not repeated must be able to answer a whole request.
void tAOTransferPlan::resolveRequestCondition(tStatus2& status) {
    // A condition from the user is checked but not replaced. For DMA the condition in use is
    // always the whole FIFO, so the second test concerns interrupts.
    if (requested_.condition.isSet) {
        if (device.hasLargeMemory() && isByInterrupts())
            raise(status, kStatusUnknownAttribute,
                  tReport().device(device.guid).attribute(kAOTransferCondition));
        else if (std::ranges::count(kFIFOConditions, getConditionInUse()) == 0)
            raise(status, kStatusValueOutOfRange,
                  tDiscreteRangeErrorDescription(condition, kAOTransferCondition, kFIFOConditions));
        return;
    }
    // DMA moves parts of updates too, so where the memory does not hold whole updates it asks for one more.
    const u32 whole = attributes.onboardBufferSize.getCoercedValue() + (!isByInterrupts() && !isWindowWhole_);
    const u32 half = getHalfBuffer() + (!isByInterrupts() && !isHalfWindowWhole_);
    // Take DMA with 8192 samples of memory and three channels: `whole` is 2731 and `half` is 1366.
    // Without regeneration, a buffer of 2000 updates gets the half-FIFO condition and one of 1000
    // the one-sample condition. A buffer of 5000, or any that is regenerated, gets the whole FIFO.
    if (getBufferSize() < whole && !attributes.allowsRegeneration())
        condition = half < getBufferSize() ? kRequestHalfFIFO : kRequestOneSample;
    else
        condition = isByInterrupts() ? kRequestHalfFIFO : kRequestWholeFIFO;
}

void tAOTransferPlan::sizeRefill(tStatus2& status) {
    const bool isOneUpdate = condition == kRequestOneSample;
    u32 samples = channelCount * (isOneUpdate ? 1 : getHalfBuffer());
    // Samples go out in pairs here, so the number must be even. One update of three channels is
    // rounded up to 4, as rounding down would cut it short. A half buffer of 4095 samples is
    // rounded down to 4094 and stays within the half.
    if (device.getOutput().transferGranularity > 1 && samples % 2 != 0)
        samples = isOneUpdate ? samples + 1 : samples - 1;
    // Rounding a single sample down gives 0, and a refill of nothing would never move the output
    // on.
    samplesPerRefill = std::max(samples, 1u);
    if (getBufferSize() * channelCount < samplesPerRefill && !attributes.allowsRegeneration())
        raise(status, kStatusBufferTooSmall);
}

// The board fills up the last word of the samples. When it repeats them from its own memory, it would play
// the filling too.
void tAOTransferPlan::checkGranularity(tStatus2& status) const {
    const u32 granularity = device.getOutput().transferGranularity;
    // A continuous task fed from the host has no last word, so there is nothing to fill up.
    if (granularity <= 1 || (timing.isContinuous() && !isOnlyOnboard))
        return;
    // The remainder is taken before the multiplication to keep the product small. With a
    // granularity of 2 and three channels, 101 updates leave 1 and are refused, while 100 pass. A
    // finite task that passes must still have a buffer that is a multiple.
    if (!timing.isContinuous() && timing.samplesPerChannel % granularity * channelCount % granularity != 0)
        raise(status, kStatusSampleCountNotAMultiple,
              tReport()
                  .attribute(kSamplesPerChannel, timing.samplesPerChannel)
                  .attribute(kChannelCount, channelCount));
    else if (getBufferSize() * channelCount % granularity != 0)
        raise(status, kStatusBufferSizeNotAMultiple,
              tReport().attribute(attributes.bufferSize).attribute(kChannelCount, channelCount));
}

void tAOTransferPlan::checkTransferGranule(tStatus2& status) const {
    constexpr u32 kBytesPerWord = 4, kNarrowSampleBits = 16;
    const u32 granule = timing.transferGranule;
    const u64 sampleSize = device.getOutput().resolution > kNarrowSampleBits ? sizeof(u32) : sizeof(u16);
    // Each granule must fill whole 4-byte words. One channel of 2-byte samples fails with a
    // granule of 1 and passes with 2. Samples wider than 16 bits take 4 bytes and always pass.
    if (sampleSize * channelCount * granule % kBytesPerWord != 0)
        raise(status, kStatusIntervalNotAMultipleOfTransfer,
              tReport().addID(kItemProperty, kOutputTransferGranule).add(kItemRequestedValue, granule));
    else
        checkBufferForGranule(getBufferSize(), kOutputTransferGranule, granule, status);
}

// ---- What the timing engine must know of it

void tAOTransferPlan::completeTimingRecord(nSylP100::tAOTimingRecord& record) const {
    record.takesSamplesFromFIFO = isBuffered();
    if (isBuffered()) {
        // The position in kFIFOConditions is the value that the record expects, so half a FIFO
        // gives 1. The search needs a condition from that list, which is what
        // resolveRequestCondition sees to.
        record.requestCondition = static_cast<nSylP100::tAORequestCondition>(
            std::ranges::find(kFIFOConditions, getConditionInUse()) - kFIFOConditions);
        record.regeneratesFromFIFO = isOnlyOnboard;
    }
    if (device.hasLargeMemory()) {
        record.hasOwnMemoryWindow = 1;
        record.memoryWindow = memoryWindow_;
        record.halfWindow = getHalfWindow();
        // Played from the board's memory, the total is one pass of the buffer; fed from the host,
        // it is the whole task, or 0 if the task has no end.
        record.totalBytes = isOnlyOnboard ? getBufferBytes() : timing.isContinuous() ? 0 : getTotalBytes();
    }
}

}  // namespace nSylX100
