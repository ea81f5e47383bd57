// Programs with nothing but the threads and waits of C++, on the bench as it comes.
#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>
#include <queue>
#include <thread>

#include "acquisition/tBench.h"
#include "kvtaskp_task/task.h"

namespace nAcquisition {
namespace {

using namespace nKvAttributes;

// A continuous input with a channel that counts its samples.
struct OrdinaryThreads : testing::Test {
    static constexpr u32 kLongEnough = 60'000;  // milliseconds, for whatever surely comes
    static constexpr u32 kBlock = 100;
    using tCodes = std::array<i16, kBlock>;

    OrdinaryThreads() {
        input.createChannel(u"", u"Dev1/ai0", status);
        input.setAttribute(kSampleTimingType, kSampleClock, status);
        input.setAttribute(kSampleClockRate, 10'000, status);
        // At 10,000 Hz this has room for 100 seconds.
        input.setAttribute(kInputBufferSize, 1'000'000, status);  // for a thread that is held up for long
    }
    // Each test must leave status without an error, so one that expects an error has to clear it.
    ~OrdinaryThreads() override { EXPECT_EQ(toExitStatus(status), 0); }

    nKvDiag100::tStatus2 status;
    tBench bench{"PXIe-R754", status};
    nKvExpert200::tTask input{u"", status};
};

// The producer reads into a status of its own and hands over whole blocks through the queue. The
// main thread takes four of the five while the producer is at work, and the last after it has
// ended.
TEST_F(OrdinaryThreads, OneReadsForAnotherThatWaitsForIt) {
    constexpr u32 kBlocks = 5;
    std::mutex lock;
    std::condition_variable hasCome;
    std::queue<tCodes> blocks;
    std::thread producer([&] {
        nKvDiag100::tStatus2 own;
        for (u32 block = 0; block < kBlocks; ++block) {
            tCodes codes{};
            EXPECT_EQ(input.readRaw(codes.data(), kBlock, kLongEnough, own), kBlock);
            const std::lock_guard guard(lock);
            blocks.push(codes);
            hasCome.notify_one();
        }
    });
    // Counts on across the blocks, so a lost, repeated or swapped block shows.
    i16 next = 0;
    const auto takeBlock = [&] {
        std::unique_lock guard(lock);
        // The condition also covers a block that was pushed before this wait began; its
        // notification is already gone.
        hasCome.wait(guard, [&] { return !blocks.empty(); });
        for (const i16 code : blocks.front())
            EXPECT_EQ(code, next++);
        blocks.pop();
    };
    for (u32 block = 1; block < kBlocks; ++block)
        takeBlock();
    producer.join();  // it still reads the last one
    takeBlock();
}

TEST_F(OrdinaryThreads, OneGivesTheTriggerForWhichAnotherWaits) {
    input.setAttribute(kStartTriggerType, kDigitalEdge, status);
    input.start(status);
    std::thread trigger([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        bench.getBoard().setLine(nSimulation::tLines::kPFI, 0, true);
    });
    tCodes codes{};
    EXPECT_EQ(input.readRaw(codes.data(), kBlock, kLongEnough, status), kBlock);
    // The first sample after the trigger is 0, so the hundredth is 99: nothing was counted while
    // the task waited.
    EXPECT_EQ(codes.back(), kBlock - 1);
    trigger.join();
}

TEST_F(OrdinaryThreads, OneShowsTheNewestThatAnotherHasRead) {
    std::atomic<f64> newest = 0;
    std::atomic<bool> isOver = false;
    std::thread reader([&] {
        nKvDiag100::tStatus2 own;
        // isOver is looked at only between reads, so the reader finishes the one it is in before
        // it can be joined.
        for (f64 volts[10]; !isOver;) {
            EXPECT_EQ(input.read(volts, 10, kLongEnough, own), 10u);
            newest = volts[9];
        }
    });
    for (const f64 volts : {1, 2, 3}) {
        bench.getBoard().setInput(0, volts);
        // Samples of the old voltage may still be in the buffer, so the new one appears only after
        // these have been read.
        while (std::abs(newest - volts) > 0.001)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    isOver = true;
    reader.join();
}

TEST_F(OrdinaryThreads, OneAbortsTheRunWhoseEndAnotherAwaits) {
    input.setAttribute(kStartTriggerType, kDigitalEdge, status);  // which never comes
    input.start(status);
    std::thread other([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        nKvDiag100::tStatus2 own;
        input.abort(own);
    });
    EXPECT_EQ(input.waitUntilDone(kLongEnough, status), 1u);
    // The wait itself succeeds, because the run is over; that it was aborted is told by the code
    // alone.
    EXPECT_EQ(status.code, kStatusCancelled);
    status = {};
    other.join();
}

TEST_F(OrdinaryThreads, SamplesGatherWhileTheProgramSleeps) {
    bench.getBoard().setInput(0, 1);
    input.start(status);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    bench.getBoard().setInput(0, 2);
    f64 volts[200];  // 100 of them came in the first 10 ms
    EXPECT_EQ(input.read(volts, 200, kLongEnough, status), 200u);
    // Sample 99 was taken about 10 ms after the start, before the input changed at 20 ms. Had
    // sampling begun only with the read, it would be 2.
    EXPECT_NEAR(volts[99], 1, 0.001);
    input.stop(status);
}

}  // namespace
}  // namespace nAcquisition
