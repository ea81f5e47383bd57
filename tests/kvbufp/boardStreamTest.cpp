/*
 * Runs finite acquisitions on a simulated analog input and checks that the whole ramp reaches the
 * reader, by DMA through the task's transfer coordinator and by interrupts straight into its
 * stream buffer. The fixture stands in for the device FIFO in both ways; for interrupts it also
 * hands a request to the buffer, which calls back into read(). A case files the task, connects it
 * to the tap and runs the record twice.
 */
#include "interruptAllocations.h"
#include "kvvarop/ai/tSimulatedAI.h"
#include "tStreamTask.h"

namespace nSylP100 {
namespace {

constexpr u32 k10kHz = 2000;

// The analog input of a simulated board, whose taps fill the buffer of a stream.
class BoardStream : public testing::Test,
                    public tSimulatedAI,
                    protected nKvSerial100::iReadable<u8>,
                    protected tBaseAIInterruptTap::iDestination {
  protected:
    BoardStream() { task.rampMask = 0x7FFF; }

    void file(u32 channels, u32 scans, u32 bufferSize) {
        setScan(channels);
        setTiming(k10kHz, scans);
        task.file(channels * 2, bufferSize, scans);
        task.commit();
    }
    // The stream is started before the board is armed, so that it is ready for the first sample.
    // The second pass shows that stop() and disarm() leave the task fit for another start. A pass
    // must end with exactly one done event, of code 0.
    void runTwice() {
        const u32 scans = static_cast<u32>(task.stream.getTotalSampleAggregatesToAcquire());
        for (u32 run = 0; run < 2; ++run) {
            task.next = 0;
            task.start();
            arm();
            EXPECT_EQ(task.readRamp(scans), scans);
            task.stop();
            disarm();
            EXPECT_EQ(task.takeCode(), 0);
            EXPECT_EQ(task.takeDoneEvents(), std::vector<i32>{0});
        }
        EXPECT_EQ(status.code, 0);
    }

    u32 read(u8* target, u32 count, tStatus2& own) override {
        // The buffer counts bytes and the FIFO 16-bit samples, hence the halving and doubling.
        return ai.fifo->read(reinterpret_cast<u16*>(target), count / 2, own) * 2;
    }
    u32 getTotalCount(tStatus2&) override { return 0; }
    u32 getReadableCount(tStatus2& own) override { return ai.fifo->isEmpty(own, true) ? 0 : 2; }
    void close(tStatus2&) override {}

    u32 transfer(u32 bytes, tStatus2& own) override { return buffer_->transfer(this, bytes, own); }
    void reportEnd(const tStatus2& result, tStatus2& own) override { buffer_->reportEnd(result, own); }

    nKvBufR100::iBufferWriteable* buffer_ = nullptr;
    tStreamTask task{tDevice::kID};
};

TEST_F(BoardStream, RecordsComeWholeByDMA) {
    ai.dmaTap->reserve(status);
    ai.dmaTap->setDMAChannel(0);
    // The cases give channels, scans and buffer size in scans. The last one sends 1001 * 6 = 6006
    // bytes through a buffer filed for 1200.
    for (const auto& [channels, scans, bufferSize] :
         {std::array<u32, 3>{4, 1000, 1000}, {1, 1001, 1001}, {3, 1001, 200}}) {
        SCOPED_TRACE(testing::Message() << channels << " x " << scans);
        file(channels, scans, bufferSize);
        ai.dmaTap->setDestination(&task.getCoordinator());
        task.getCoordinator().setDeviceFIFOReadable(this, task.status);
        runTwice();
    }
    ai.uncommitAll(status);
    ai.dmaTap->release(status);
}

TEST_F(BoardStream, RecordsComeWholeByInterruptsWithoutAnAllocation) {
    ai.interruptTap->reserve(status);
    ai.interruptTap->setDestination(this);
    for (const u32 channels : {4, 1}) {
        file(channels, 1001, 1001);
        // transfer() and reportEnd() go through buffer_, so it must be set before runTwice() arms
        // the board.
        buffer_ = &task.getBuffer();
        interruptAllocations = 0;
        runTwice();
        EXPECT_EQ(interruptAllocations, 0u);
    }
    ai.uncommitAll(status);
    ai.interruptTap->release(status);
}

}  // namespace
}  // namespace nSylP100
