#include <gtest/gtest.h>

#include "kvbufp/tStreamBuffer.h"
#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tPlatformClock.h"

namespace nKvBufR100::nLossTest {
namespace {

// While it is looked at, the board brings more and overflows.
struct tOverflowingBoard : iLossWatcher {
    u32 lookForLoss(nKvDiag100::tStatus2& loss) override {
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
    EXPECT_EQ(board.buffer.read(100, 1000, target.data(), nullptr, nullptr, status), 30u);
    EXPECT_EQ(status.code, kStatusFIFOOverflow);
}

}  // namespace
}  // namespace nKvBufR100::nLossTest
