/*
 * Drives a tStreamBuffer as an input: put() plays the board, read() the application, and both draw
 * on getByte(), so that the fixture knows which byte has to come next. given and got count the
 * bytes of the current run, and begin() resets them together with the buffer. Errors gather in the
 * status until takeCode() fetches them. The tests cover order, overwriting, the ways a run can
 * end, blocked reads, time stamps and refused runs.
 */
#include <gtest/gtest.h>

#include <random>

#include "kvbufp/tStreamBuffer.h"
#include "kvhostp/hostMemory.h"
#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"
#include "support/tStatusHolder.h"
#include "support/tWorker.h"
#include "support/times.h"

namespace nKvBufR100 {
namespace {

using nKvBuf100::tBehavior;
using nKvDiag100::tStatus2;

// Byte n of a run is the n-th of this row, so that a lost, doubled or misplaced byte shows.
u8 getByte(u64 n) {
    // A plain ramp would repeat after 256 bytes and hide a loss of just that many. The product may
    // wrap at 64 bits, as the arithmetic is unsigned.
    return static_cast<u8>(n * 0x9E3779B97F4A7C15 >> 56);
}

class StreamBuffer : public testing::Test, public tStatusHolder {
  protected:
    void put(u32 bytes) {
        std::vector<u8> data(bytes);
        for (u8& byte : data)
            byte = getByte(given++);
        const u32 taken = buffer.put(data.data(), bytes);
        // The buffer may refuse the end of a put. Taking those bytes off given makes the next put
        // bring them again.
        given -= bytes - taken;
    }
    // Reads and answers whether it was what comes next; `skipped` aggregates earlier were lost.
    u32 read(u32 aggregates, u32 timeout = 0) {
        std::vector<u8> data(std::size_t{aggregates} * run.aggregateSize);
        const u32 count = buffer.read(aggregates, timeout, data.data(), nullptr, nullptr, status);
        for (u32 i = 0; i < count * run.aggregateSize; ++i)
            if (data[i] != getByte(got++)) {
                ADD_FAILURE() << "byte " << got - 1;
                break;
            }
        return count;
    }
    void begin(const tStreamRun& newRun) {
        run = newRun;
        given = got = 0;
        buffer.begin(run, status);
    }

    tStreamBuffer buffer;
    tStreamRun run;
    u64 given = 0, got = 0;
};

TEST_F(StreamBuffer, EveryByteComesOnceAndInOrderWhateverTheSizes) {
    std::mt19937 random(1);
    for (const auto& [aggregateSize, bufferSize] :
         {std::pair<u32, u32>{1, 1}, {2, 100}, {6, 11}, {6, 1000}, {66, 1}, {200, 2}, {32, 50}}) {
        SCOPED_TRACE(aggregateSize);
        begin({.aggregateSize = aggregateSize, .bufferSize = bufferSize});
        for (u32 round = 0; round < 3000; ++round) {
            put(random() % 300);
            read(random() % 40);
            // A read takes the whole aggregates that are there before it times out, so after a
            // time-out less than one is left.
            EXPECT_TRUE(takeCode() == 0 || given - got < aggregateSize);  // a time-out only without data
        }
        buffer.stop();
        read(10'000);
        EXPECT_EQ(takeCode(), kStatusRunHasEnded);
        // A broken aggregate at the end is not handed out: at 6 bytes each, 20 given bytes allow
        // 18.
        EXPECT_EQ(got, given / aggregateSize * aggregateSize);
        // This is 18'000 bytes, to be sure that data did flow. For {1, 1} a buffer of exactly one
        // byte could pass no more than 3000 in 3000 rounds, so the ring has to hold more than was
        // asked for.
        EXPECT_GT(got, 60 * 3000u / 10);
    }
}

// The whole process stands still for 295 ms, and the reader is the first to go on.
TEST_F(StreamBuffer, AReaderThatWasHeldUpLeavesTheBoardItsTime) {
    nKvHostSim::tVirtualTime time;
    begin({.bufferSize = 100});
    const tWorker board([&] {
        time.advance(5 * kMillisecond);
        // The read began at 0 with 10 ms to wait. The clock jumps from 5 to 300 ms, far beyond
        // that, but the time-out must not count the standstill, and the data put at 301 ms still
        // arrive.
        time.set(300 * kMillisecond);
        time.advance(kMillisecond);
        put(2);
    });
    EXPECT_EQ(read(2, 10), 2u);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(read(1, 10), 0u);
    EXPECT_EQ(takeCode(), kStatusTimeout);
    // The second read starts at 301 ms, and without a jump its 10 ms run out exactly at 311.
    EXPECT_EQ(tPlatformClock::now(), 311 * kMillisecond);
}

TEST_F(StreamBuffer, AReaderThatIsOvertakenLearnsItOnce) {
    begin({.aggregateSize = 6, .bufferSize = 100, .isOverwritingAllowed = true});
    put(300);
    EXPECT_EQ(read(10), 10u);
    put(410);  // 650 bytes unread, 710 in all: aggregates 10 to 18 go
    EXPECT_EQ(read(50), 0u);
    EXPECT_EQ(takeCode(), kStatusBufferOverwritten);
    // The oldest byte left is 710 - 600 = 110, inside aggregate 18, so reading goes on at 19 * 6 =
    // 114. Up to the end of the last whole aggregate at 708 that makes 99.
    got = 114;
    EXPECT_EQ(read(99), 99u);
    EXPECT_EQ(read(1), 0u);
    EXPECT_EQ(takeCode(), kStatusTimeout);

    put(100'001);  // more than the ring at once
    EXPECT_EQ(buffer.getReadableAggregates(), 99u);
    read(1);
    EXPECT_EQ(takeCode(), kStatusBufferOverwritten);
    // Adding 5 before the division rounds up to the start of a whole aggregate: 100'711 - 600 =
    // 100'111 becomes 100'116.
    got = (given - 600 + 5) / 6 * 6;
    EXPECT_EQ(read(99), 99u);
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(StreamBuffer, ARecordAroundATriggerShowsItsLastAggregatesAfterTheEnd) {
    // The total of 1000 exceeds the buffer size of 10, and the record must be kept whole all the
    // same. Until the end is reported nobody can tell which aggregates are the last, so nothing is
    // readable.
    begin({.aggregateSize = 4, .bufferSize = 10, .total = 1000, .isRecordAtEnd = true});
    for (u32 i = 0; i < 100; ++i)
        put(404);
    EXPECT_EQ(read(1), 0u);
    EXPECT_EQ(takeCode(), kStatusTimeout);
    buffer.reportEnd(tStatus2(), status);
    // The record is the last 1000 * 4 bytes of the 40'400 put.
    got = given - 4000;
    EXPECT_EQ(read(1000), 1000u);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(read(1), 0u);
    EXPECT_EQ(takeCode(), kStatusRunHasEnded);

    for (const i32 code :
         {kWarningStoppedEarly, kStatusFIFOOverflow}) {  // only a clean report makes it whole
        begin(run);
        put(4400);
        // Errors are below 0. The warning is not reported here, because a stop() without a report
        // leads to it by itself.
        if (code < 0) {
            tStatus2 loss;
            loss.setStatusCode(code, "", "", 0);
            buffer.reportEnd(loss, status);
        }
        buffer.stop();
        EXPECT_EQ(read(1000), 0u);
        EXPECT_EQ(takeCode(), code);
    }
}

TEST_F(StreamBuffer, DataComeFirstAndThenTheEndThatCameFirst) {
    // The first report decides, and later ones change nothing. With a clean report or none, the
    // end is kStatusRunHasEnded if all 100 came and kWarningStoppedEarly if fewer did; a reported
    // warning such as 200000 is passed on as it is. Of 130 aggregates the 30 beyond the total are
    // cut off.
    const struct {
        u32 given;  // aggregates, of 100
        std::vector<i32> reported;
        i32 code;
    } cases[] = {
        {100, {0, kStatusFIFOOverflow}, kStatusRunHasEnded},
        {40, {0}, kWarningStoppedEarly},
        {40, {kStatusFIFOOverflow, 0, kStatusConverterOverrun}, kStatusFIFOOverflow},
        {0, {kStatusConverterOverrun}, kStatusConverterOverrun},
        {100, {kStatusFIFOOverflow}, kStatusFIFOOverflow},
        {130, {}, kStatusRunHasEnded},
        {40, {}, kWarningStoppedEarly},
        {40, {200000, 0}, 200000},
    };
    for (const auto& c : cases) {
        begin({.aggregateSize = 2, .bufferSize = 100, .total = 100});
        put(c.given * 2);
        const u32 kept = std::min(c.given, 100u);
        EXPECT_EQ(buffer.getReadableAggregates(), std::min(kept, 99u));  // the last one waits for the end
        for (const i32 code : c.reported) {
            tStatus2 end;
            end.setStatusCode(code, "", "", 0);
            buffer.reportEnd(end, status);
        }
        buffer.stop();
        // What comes after the stop must not be added to the run.
        put(2);
        EXPECT_EQ(read(kept), kept);
        // A read that gets all it wanted reports no end; the next one, which finds nothing, does.
        EXPECT_EQ(takeCode(), 0);
        EXPECT_EQ(read(10), 0u);
        EXPECT_EQ(takeCode(), c.code);
    }
}

TEST_F(StreamBuffer, AReadNeverJoinsTwoRuns) {
    const nKvHostSim::tVirtualTime time(1000);
    for (u32 round = 0; round < 20; ++round) {  // mostly the next run is there before the reader wakes
        begin({.aggregateSize = 1, .bufferSize = 100});
        put(10);
        tWorker restarter([&] {
            tThreadUtility::sleep(1);
            tStatus2 own;
            buffer.stop();
            buffer.begin(run, own);
            put(10);
        });
        // The reader has 10 and waits for 10 more. The next run offers just that many, and may do
        // so before the reader wakes, yet the read has to end with the 10 of its own run.
        EXPECT_EQ(read(20, 5000), 10u);
        EXPECT_EQ(takeCode(), kStatusRunHasEnded);
        restarter.waitForEnd();
        buffer.stop();
    }
}

TEST_F(StreamBuffer, ABlockedReadEndsWithDataTimeErrorAndCancel) {
    const nKvHostSim::tVirtualTime time(1000);
    for (const auto& [behavior, sleepTime] : {std::pair{tBehavior::wait, 3u},
                                              {tBehavior::sleep, 3},
                                              {tBehavior::sleep, 0},
                                              {tBehavior::yield, 3},
                                              {tBehavior::poll, 3}}) {
        begin({.aggregateSize = 2, .bufferSize = 100, .behavior = behavior, .sleepTime = sleepTime});
        const u64 start = tPlatformClock::now();
        const auto getMilliseconds = [&] { return (tPlatformClock::now() - start) / 1'000'000; };
        {
            tWorker board([&] {
                // 10 aggregates come each millisecond for 30 ms. So the 250 are complete at about
                // 25 ms, the next read gets the remaining 50 and times out some 15 ms later, and
                // the cancel 20 ms after the last put ends the third read at about 50 ms.
                for (u32 i = 0; i < 30; ++i) {
                    tThreadUtility::sleep(1);
                    put(20);
                }
                tThreadUtility::sleep(20);
                buffer.cancel();
            });
            EXPECT_EQ(read(250, 5000), 250u);  // more than the buffer holds
            EXPECT_EQ(takeCode(), 0);
            EXPECT_NEAR(getMilliseconds(), 25, 3);
            EXPECT_EQ(read(100, 15), 50u);
            EXPECT_EQ(takeCode(), kStatusTimeout);
            EXPECT_NEAR(getMilliseconds(), 41, 3);
            EXPECT_EQ(read(1, kWaitForever), 0u);
            EXPECT_EQ(takeCode(), kStatusCancelled);
            EXPECT_NEAR(getMilliseconds(), 50, 3);
        }
        EXPECT_EQ(read(1, kWaitForever), 0u);  // refused until the next control
        EXPECT_EQ(takeCode(), kStatusCancelled);
        buffer.begin(run, status);
        tWorker board([&] {
            tStatus2 end;
            end.setStatusCode(kStatusFIFOOverflow, "", "", 0);
            tThreadUtility::sleep(1);
            buffer.reportEnd(end, end);
        });
        // An error reported by the board must also end a read that waits without limit.
        EXPECT_EQ(read(1, kWaitForever), 0u);
        EXPECT_EQ(takeCode(), kStatusFIFOOverflow);
    }
}

TEST_F(StreamBuffer, SamplesAreStampedWithTheTimeAtWhichTheyCame) {
    nKvHostSim::tVirtualTime time;
    const i64 start = tHostSysInfo::getTime().toCount(kTimeMicroseconds, nullptr);
    begin({.aggregateSize = 2, .bufferSize = 1000, .aggregatesPerSecond = 3000});
    time.advance(5'000'000);
    put(400);
    std::array<u16, 100> target;
    // All 200 aggregates come at once after 5 ms. The first read is stamped 5000 microseconds; the
    // second begins 100 samples later, which at 3000 per second is 33'333 microseconds more.
    for (const i64 expected : {5000, 5000 + 100'000 / 3}) {
        tSampleTimes times;
        buffer.read(100, 0, reinterpret_cast<u8*>(target.data()), nullptr, &times, status);
        EXPECT_EQ(times.first.toCount(kTimeMicroseconds, nullptr) - start, expected);
        EXPECT_EQ(times.period.toCount(kTimeNanoseconds, nullptr), 333'333);
    }
}

TEST_F(StreamBuffer, MillionsOfSamplesPassBetweenTwoThreads) {
    constexpr u32 kAggregates = 4'000'000;
    for (const tBehavior behavior : {tBehavior::wait, tBehavior::yield}) {
        begin({.aggregateSize = 4, .bufferSize = 3000, .total = kAggregates, .behavior = behavior});
        tWorker board([&] {
            // The two threads have a generator each and separate counts: the board moves given on
            // and the reader got.
            std::mt19937 random(2);
            // Refused bytes are taken off given again, so the loop goes on until all 16 million
            // have been accepted.
            while (given < kAggregates * 4)
                put(std::min<u32>(random() % 9000, kAggregates * 4 - given));
            buffer.reportEnd(tStatus2(), status);
        });
        std::mt19937 random(3);
        for (u32 left = kAggregates; left > 0;) {
            const u32 wanted = std::min(left, static_cast<u32>(random() % 10'000));
            ASSERT_EQ(read(wanted, kWaitForever), wanted);
            left -= wanted;
        }
        EXPECT_EQ(takeCode(), 0);
    }
}

TEST_F(StreamBuffer, RunsThatCannotBeAreRefused) {
    begin({.aggregateSize = 0, .bufferSize = 10});
    EXPECT_EQ(takeCode(), kStatusInconsistent);
    begin({.aggregateSize = 0xFFFFFFFF, .bufferSize = 0xFFFFFFFF});  // a 32-bit size would keep 1 of it
    EXPECT_EQ(takeCode(), kStatusNoMemory);
    {
        // The limit ends with this block, so that the vectors used by put() and read() can be
        // allocated again.
        const nKvHostSim::tAllocationLimit none(0);
        begin({.aggregateSize = 2, .bufferSize = 1000});
    }
    EXPECT_EQ(takeCode(), kStatusNoMemory);
    // After a failed begin the buffer takes no bytes, and a read simply times out.
    put(10);
    EXPECT_EQ(given, 0u);
    EXPECT_EQ(read(1), 0u);
    EXPECT_EQ(takeCode(), kStatusTimeout);
    buffer.free();
    // stop() and the count must still work after free(), when there is no data left.
    buffer.stop();
    EXPECT_EQ(buffer.getReadableAggregates(), 0u);
}

}  // namespace
}  // namespace nKvBufR100
