#pragma once

#include "kvvarox/ao/tAORefactorChannelExpert.h"
#include "kvvarox/ao/tAORefactorTimingExpert.h"

namespace nSylX100 {

// What the user can say about an output device as a whole.
struct tAODeviceAttributes {
    tAttribute<u32> bufferSize{kOutputBufferSize};
    tAttribute<u32> onboardBufferSize{kOutputOnboardBufferSize};
    tAttributeEnum<tRegenerationMode> regenerationMode{kRegenerationMode};
    tAttributeEnum<tWaitMode> waitMode{kWriteWaitMode};
    tAttribute<f64> sleepTime{kWriteSleepTime};

    bool allowsRegeneration() const { return regenerationMode.getCoercedValue() == kRegenerate; }
};

// How the samples of a task reach the board. It fills in what the user has left open, in its members and in
// the coerced values of the attributes, and refuses what does not go together; it files no block.
class tAOTransferPlan {
  public:
    tAOTransferPlan(const tAOBoard& device, tAODeviceAttributes& attributes, const tAOTiming& timing,
                    const tAOSharedValues& channels, u32 channelCount);

    // To be called in this order, with the timing analysis between the first two.
    void sizeBuffers(tStatus2& status);
    void chooseMechanism(tStatus2& status);
    void completeTimingRecord(nSylP100::tAOTimingRecord& record) const;  // all but its channels

    u32 getBufferSize() const { return attributes.bufferSize.getCoercedValue(); }
    bool isBuffered() const { return getBufferSize() != 0 && !timing.isSinglePoint(); }
    bool isByInterrupts() const { return mechanism == kInterrupts; }
    bool isRepeatedByBoard() const {
        return isOnlyOnboard && (timing.isContinuous() || timing.samplesPerChannel > getBufferSize());
    }
    // DMA keeps the FIFO full whatever was asked for.
    i32 getConditionInUse() const {
        return isBuffered() && !isByInterrupts() ? kRequestWholeFIFO : condition;
    }

    u32 getBufferBytes() const { return getBufferSize() * updateSize; }
    u32 getOnboardBytes() const { return attributes.onboardBufferSize.getCoercedValue() * updateSize; }
    u32 getConditionBytes() const;  // the level of the FIFO that the condition stands for
    u64 getTotalBytes() const;      // of a finite task

    const tAOBoard& device;
    tAODeviceAttributes& attributes;
    const tAOTiming& timing;
    const u32 channelCount;
    const u32 updateSize;  // bytes
    const bool isOnlyOnboard;
    i32 mechanism, condition;
    u32 samplesPerRefill = 0;  // by interrupts

  private:
    void sizeOnboardBuffer(tStatus2& status);
    void chooseMemoryWindow(tStatus2& status);
    void refuseOnboardSize(const nKvExpert200::tReportValue& allowed, tStatus2& status) const;
    u32 getHalfWindow() const;
    u32 getHalfBuffer() const;

    void configureWaitMode(tStatus2& status);
    void checkUnbuffered(tStatus2& status) const;
    void resolveRequestCondition(tStatus2& status);
    void sizeRefill(tStatus2& status);
    void checkGranularity(tStatus2& status) const;
    void checkTransferGranule(tStatus2& status) const;

    const tAOSharedValues& requested_;
    u32 memoryWindow_;  // bytes of the board's memory that the task uses
    // Whether the window and its half hold whole updates.
    bool isWindowWhole_ = true, isHalfWindowWhole_ = true;
};

}  // namespace nSylX100
