/*
 * Holds what the tests of clocked digital input and output share: the lists of transfer ways, the
 * events expected of a failed run, and a fixture that joins an output to an input by wires. The
 * fixture's main check plays a pattern through the output, reads it back through the input, and
 * then looks at events, refusals and stops. Tests also call it after a failed run, to show that
 * the same two tasks still work.
 */
#pragma once

#include "kvhostp/iDeviceTree.h"
#include "support/tDigitalBoard.h"

namespace nSylR100 {

using tWay = tCorrelatedTask::tWay;
using enum tCorrelatedTask::tWay;
using nSimulation::tFault;

// These ways take samples before the start. On demand does not, which is why the lists are
// separate.
inline constexpr tWay kBufferedWays[] = {kByDMA, kByInterruptAtHalf, kByInterruptAtEach};
inline constexpr tWay kAllWays[] = {kByDMA, kByInterruptAtHalf, kByInterruptAtEach, kOnDemand};

// A failed run tells its code first and then still ends with a done event that carries 0.
inline tEvents failedWith(i32 code) {
    return {{nKvRt110::kActionStatus, code}, {nKvRt110::kActionDone, 0}};
}

// A count beyond the end gives the bytes there are.
inline tBytes firstOf(const tBytes& bytes, std::size_t count) {
    return {bytes.begin(), bytes.begin() + std::min(count, bytes.size())};
}

// Lines 0 to 3 are wired to lines 4 to 7, and PFI1 is a clock in the test's hand.
class Correlated : public testing::Test, protected tDigitalBoard {
  protected:
    Correlated() {
        wireLowLinesToHigh(*board);
        iDevice* const node = iDeviceTree::getDeviceTree()->findNode(tDriverRig::kID, nullptr);
        iBus* const bus = node->getBus(nullptr);
        nKvHostSim::setInterruptRoundLimit(*bus, 100'000);
        node->releaseBus(bus, nullptr);
    }

    void tick(u32 edges) { tickByHand(*board, edges); }

    // Both are committed. The output's last sample goes out with the last edge, and no edge follows it.
    void expectEcho(tCorrelatedTask& output, tCorrelatedTask& input, u32 seed) {
        const u32 total = output.plan.total;
        const tBytes pattern = makePattern(total, seed);
        // Read before the start, because the run changes these lines and the echo needs the levels
        // from before it.
        const u8 before = getLevels(tLines::kPort) & 0x0F;
        // Empties the record, so that the comparison below sees this run alone.
        board->takeDigitalOutput();
        if (output.plan.way != kOnDemand) {
            ASSERT_EQ(output.write(pattern), (tWriting{total, 0}));
        }
        ASSERT_EQ(input.start(), 0);
        ASSERT_EQ(output.start(), 0);
        // A start would drop samples written earlier on demand, so they follow it here.
        if (output.plan.way == kOnDemand) {
            ASSERT_EQ(output.write(pattern), (tWriting{total, 0}));
        }
        tick(total - 1);
        EXPECT_EQ(output.takeEvents(25), tEvents()) << "its last sample is not out";
        tick(1);
        EXPECT_EQ(input.read(total), (tReading{echoOf(pattern, before), 0}));
        EXPECT_EQ(input.takeEvents(), kDone);
        EXPECT_EQ(output.takeEvents(), kDone);
        EXPECT_EQ(board->takeDigitalOutput(), pattern);
        // Behind the total both directions refuse with their own code, and the stops return 0
        // because nothing was cut short.
        EXPECT_EQ(input.read(1), (tReading{{}, kStatusRunHasEnded}));
        EXPECT_EQ(output.write(pattern), (tWriting{0, kStatusGenerationHasEnded}));
        EXPECT_EQ(output.stop(), 0);
        EXPECT_EQ(input.stop(), 0);
        EXPECT_EQ(output.takeEvents(1), tEvents());
        EXPECT_EQ(input.takeEvents(1), tEvents());
    }
};

}  // namespace nSylR100
