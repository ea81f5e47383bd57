/*
 * Checks what a read hands out when an iLossWatcher reports a loss: the data that surely came
 * before the gap, and no more. The buffer asks the watcher through lookForLoss(), also from the
 * library's thread, and what an earlier look has covered stays readable. Virtual time fixes the
 * order of puts and looks.
 */
#include <gtest/gtest.h>

#include "kvbufp/tStreamBuffer.h"
#include "kvdiagp/statusHelpers.h"
#include "kvhostp/iThread.h"
#include "kvhostp/tPlatformClock.h"

namespace nKvBufR100::nLossTest {
namespace {

// While it is looked at, the board brings more and overflows.
struct tOverflowingBoard : iLossWatcher {
    u32 lookForLoss(nKvDiag100::tStatus2& loss) override {
        // exchange() lets just the first look bring the 50 bytes, whichever thread makes it.
        if (!hasOverflowed.exchange(true))
            buffer.put(bytes.data(), 50);
        raise(loss, kStatusFIFOOverflow);
        return 30;
    }
    std::array<u8, 100> bytes{};
    std::atomic<bool> hasOverflowed = false;
    tStreamBuffer buffer;
};

TEST(LossWatcher, ARunKeepsAllThatSurelyCameBeforeTheGap) {
    const nKvHostSim::tVirtualTime time;
    nKvDiag100::tStatus2 status;
    tOverflowingBoard board;
    board.buffer.begin({.bufferSize = 100}, status);
    board.buffer.setLossWatcher(&board, status);
    board.buffer.put(board.bytes.data(), 10);
    std::array<u8, 100> target;
    // 10 bytes came before the look and 50 during it, but the watcher vouches for 30, so the read
    // ends there with the overflow.
    EXPECT_EQ(board.buffer.read(100, 1000, target.data(), nullptr, nullptr, status), 30u);
    EXPECT_EQ(status.code, kStatusFIFOOverflow);
}

// The first come while the library's thread is busy, the last shortly after its look.
TEST(LossWatcher, TheLastSamplesOfARowAreLookedAtToo) {
    struct tBoard : iLossWatcher {
        u32 lookForLoss(nKvDiag100::tStatus2& loss) override {
            if (isLost)
                raise(loss, kStatusConverterOverrun);
            return 0;
        }
        std::atomic<bool> isLost = false;
    };
    struct tBusy : tNotice {
        using tNotice::close, tNotice::open, tNotice::post;
        void tell() override { tThreadUtility::sleep(1); }
    };
    nKvHostSim::tVirtualTime time;
    nKvDiag100::tStatus2 status;
    std::array<u8, 100> bytes{};
    tBoard board;
    tStreamBuffer buffer;
    tBusy busy;
    buffer.begin({.bufferSize = 100}, status);
    buffer.setLossWatcher(&board, status);
    busy.open(status);
    time.advance(1'000'000);
    busy.post();
    // The puts fall 1, 901, 902 and 1052 microseconds after the post. tell() sleeps for 1 ms, so
    // three come while the thread is busy and the last one just after.
    for (const u64 microseconds : {1, 900, 1, 150}) {
        time.advance(microseconds * 1000);
        buffer.put(bytes.data(), 10);
    }
    time.advance(5'000'000);
    // From here on a look vouches for nothing, so all 40 can come only if earlier looks covered
    // the last 10 too.
    board.isLost = true;
    EXPECT_EQ(buffer.read(100, 1, bytes.data(), nullptr, nullptr, status), 40u);
    buffer.setLossWatcher(nullptr, status);
    busy.close();
}

}  // namespace
}  // namespace nKvBufR100::nLossTest
