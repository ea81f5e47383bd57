/*
 * Drives a tStreamBuffer as an output, with writeRamp() as the application and generate() as the
 * board. generate() calls the buffer's transfer(), which calls back into write(), and that
 * collects the bytes in taken until the room is used up. prepare() must come first, since it gives
 * the buffer its run; writes and transfers may then come even before begin().
 */
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "kvbufp/tStreamBuffer.h"
#include "kvhostp/iSync.h"
#include "support/tWorker.h"

namespace nKvBufR100 {
namespace {

using nKvDiag100::tStatus2;
using tBytes = std::vector<u8>;

// The application writes a ramp of bytes; the board takes as many as it has room for.
class OutputBuffer : public testing::Test, public nKvSerial100::iWriteable<u8> {
  protected:
    void prepare(u32 aggregateSize, u32 bufferSize, bool isRegenerating) {
        run = {.aggregateSize = aggregateSize,
               .bufferSize = bufferSize,
               .isOutput = true,
               .isRegenerating = isRegenerating};
        buffer.prepare(run, status);
    }
    u32 writeRamp(u32 aggregates, u32 timeout = 0) {
        tBytes data(aggregates * run.aggregateSize);
        std::iota(data.begin(), data.end(), next);
        // A status of its own, because this also runs on a worker thread while generate() uses the
        // shared one.
        tStatus2 own;
        const u32 count = buffer.write(aggregates, timeout, data.data(), own);
        // Accepted bytes alone move the ramp on, so refused ones are offered again by the next
        // call.
        next += count * run.aggregateSize;
        writeCode = own.code;
        return count;
    }
    tBytes generate(u32 bytes, u32 boardRoom = ~0u) {
        room = boardRoom;
        status.clear();
        const u32 moved = buffer.transfer(this, bytes, status);
        EXPECT_EQ(moved, taken.size());
        EXPECT_EQ(status.code, moved < bytes ? kWarningShortTransfer : 0);
        return std::exchange(taken, {});
    }
    void stop() {
        buffer.stop();
        buffer.rewind();
    }

    u32 write(const u8* source, u32 count, tStatus2&) override {
        count = std::min(count, room);
        room -= count;
        taken.insert(taken.end(), source, source + count);
        return count;
    }

    tStreamBuffer buffer;
    tStreamRun run;
    tStatus2 status;
    tBytes taken;
    u32 room = 0;
    u8 next = 0;
    i32 writeCode = 0;
};

TEST_F(OutputBuffer, TheRestOfAWriteDoesNotBeginTheNextRun) {
    prepare(1, 4, true);
    const u8 more = 7;
    EXPECT_EQ(writeRamp(2), 2u);
    EXPECT_EQ(buffer.continueWrite(1, 0, &more, status), 1u);
    buffer.begin(run, status);
    stop();
    // The write belonged to the run that was stopped and can't be continued in another, but its 0,
    // 1, 7 stay and are repeated by the next run.
    EXPECT_EQ(buffer.continueWrite(1, 0, &more, status), 0u);
    EXPECT_EQ(std::exchange(status, {}).code, kStatusGenerationHasEnded);
    buffer.begin(run, status);
    EXPECT_EQ(generate(4), (tBytes{0, 1, 7, 0}));
}

TEST_F(OutputBuffer, RegeneratesItsContentAndBeginsAnewAfterAStop) {
    prepare(1, 4, true);
    EXPECT_EQ(writeRamp(3), 3u);
    EXPECT_EQ(generate(2), (tBytes{0, 1}));  // before the run
    buffer.begin(run, status);
    EXPECT_EQ(generate(6), (tBytes{2, 0, 1, 2, 0, 1}));
    // 2 is still to be generated and stays; 3, 4 and 5 go in and 6 is refused, so the buffer now
    // repeats 2, 3, 4, 5.
    EXPECT_EQ(writeRamp(4), 3u);  // one was free, two have been generated
    EXPECT_EQ(writeCode, kStatusTimeout);
    EXPECT_EQ(generate(7), (tBytes{2, 3, 4, 5, 2, 3, 4}));
    stop();
    buffer.begin(run, status);
    EXPECT_EQ(generate(5), (tBytes{2, 3, 4, 5, 2}));
    stop();
    EXPECT_EQ(buffer.getWriteableAggregates(), 4u);
    // The first write after a stop replaces all the old content, and the one after it appends, so
    // 6 and 7 remain.
    writeRamp(1);
    stop();  // a second one changes nothing
    writeRamp(1);
    EXPECT_EQ(generate(3), (tBytes{6, 7, 6}));
}

TEST_F(OutputBuffer, EveryByteGoesOnceAndInOrderWhateverTheBoardRefuses) {
    std::mt19937 random(1);
    prepare(6, 200, false);
    buffer.begin(run, status);
    constexpr u32 kAggregates = 30'000;
    const tWorker application([&] { EXPECT_EQ(writeRamp(kAggregates, kWaitForever), kAggregates); });
    u32 wrong = 0;
    // Requests of up to 1499 bytes can exceed the 1200 of the buffer, and the room may end in the
    // middle of an aggregate of 6. count is compared modulo 256, like the ramp.
    for (u32 count = 0; count < kAggregates * 6; tThreadUtility::yield())
        for (const u8 byte : generate(random() % 1500, random() % 1500))
            wrong += byte != static_cast<u8>(count++);
    EXPECT_EQ(wrong, 0u);
    EXPECT_EQ(generate(1), tBytes{});
}

TEST_F(OutputBuffer, AWriteHearsHowTheRunEnded) {
    for (const auto& [end, heard] :
         {std::pair{0, kStatusGenerationHasEnded}, {kStatusFIFOUnderflow, kStatusFIFOUnderflow}}) {
        prepare(2, 10, false);
        buffer.begin(run, status);
        {
            const tWorker application([&] { EXPECT_EQ(writeRamp(11, kWaitForever), 10u); });
            // Once nothing is writeable, 10 aggregates are in and the 11th is still open, so the
            // end reported next is what the write returns with.
            while (buffer.getWriteableAggregates() != 0)
                tThreadUtility::yield();
            tStatus2 finalStatus;
            finalStatus.code = end;
            buffer.reportEnd(finalStatus, status);
            stop();
        }
        EXPECT_EQ(writeCode, heard);
        // The cancel holds until the prepare() of the next case, whose write gets its 10
        // aggregates in again.
        buffer.cancel();
        EXPECT_EQ(writeRamp(1), 0u);
        EXPECT_EQ(writeCode, kStatusCancelled);
    }
}

}  // namespace
}  // namespace nKvBufR100
