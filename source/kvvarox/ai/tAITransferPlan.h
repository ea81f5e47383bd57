#pragma once

#include "kvvarox/ai/tAITimingExpert.h"

namespace nSylX100 {

// What the user can say about an input device as a whole.
struct tAIDeviceAttributes {
    tAttribute<u32> bufferSize{kInputBufferSize};
    tAttribute<u32> onboardBufferSize{kInputOnboardBufferSize};
    tAttributeEnum<tOverwriteMode> overwriteMode{kOverwriteMode};
    tAttributeEnum<tWaitMode> waitMode{kReadWaitMode};
    tAttribute<f64> sleepTime{kReadSleepTime};
    tAttribute<u32> attribute8903{kAIDeviceAttribute8903};
    tAttribute<u32> checksLateness{kAIChecksLateness};
};

struct tAIBoard {
    const tBoardDescriptor* board = nullptr;
    tGUID guid;
    u32 usableMemory = 0;  // bytes that can wait on the board
    bool isSimulated = false;

    const nSylRLP100::tAIRecord& getInput() const { return *board->aiRecord; }
    const nSylRLP100::tAIFIFORecord& getFIFO() const { return *getInput().fifo; }
    bool hasLargeMemory() const { return getFIFO().inputWindow != nullptr; }
    u32 getHalfMemory() const { return (usableMemory + getFIFO().sampleSizeInBytes) / 2; }
    u32 getSamplesPerWord() const { return getFIFO().wordSizeInBytes / getFIFO().sampleSizeInBytes; }
};

// How the samples of a task leave the board. It fills in what the user has left open, in its members and in
// the coerced values of the attributes, and refuses what does not go together; it knows no settings block.
class tAITransferPlan {
  public:
    tAITransferPlan(const tAIBoard& device, tAIDeviceAttributes& attributes, const tAITiming& timing,
                    const tAIDigitizerResult& channels);

    // To be called in this order, because the size of a scan depends on the mechanism.
    void chooseMechanism(tStatus2& status);
    void chooseDetails(u32 bytesPerScan, tStatus2& status);

    bool isByDMA() const { return values.mechanism == kDMA; }
    u32 getBufferSize() const { return attributes.bufferSize.getCoercedValue(); }
    bool allowsOverwriting() const { return attributes.overwriteMode.getCoercedValue() == kOverwrite; }
    f64 getRate() const { return timing.rate.getOr(timing.maximumRate); }
    u32 countOnboardScans() const { return device.usableMemory / scanSize; }

    const tAIBoard& device;
    tAIDeviceAttributes& attributes;
    const tAITiming& timing;
    const u32 channelCount;
    tAITransferValues values;
    bool isBuffered = false;
    u32 scanSize = 0;

  private:
    i32 defaultTransferMechanism() const;
    void checkThreshold(tStatus2& status) const;
    void decideOnBuffer(tStatus2& status);
    void checkGivenBuffer(tStatus2& status) const;
    void checkUnbuffered(tStatus2& status) const;
    u32 getAutomaticBufferSize() const;
    void chooseWaitMode(tStatus2& status);

    void chooseInterruptCondition(tStatus2& status);
    void chooseDMACondition(tStatus2& status);
    void chooseUnbufferedDetails(tStatus2& status);
    bool fitsOnboardMemory() const { return timing.samplesPerChannel <= countOnboardScans(); }

    const tAISharedValues& requested_;
};

}  // namespace nSylX100
