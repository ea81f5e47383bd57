#include "stressDigitalLines.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tWorker.h"
#include "kvvarorlp/boards/productIDs.h"
#include "support/digitalTasks.h"

namespace nAcquisition {

namespace {

using namespace nTest;
using nSimulation::tLines;

// The order counts: runEcho and its caller test for the mishaps that end the series with >=
// kCancel.
enum class tMishap { kNone, kStop, kInputOverrun, kOutputOverrun, kCancel, kRemoval };

// The clock is PFI1. A reader waits all the time, while the run meets its mishap after some of the edges.
void runEcho(tSimulatedDevice& device, tCorrelatedTask& output, tCorrelatedTask& input, tMishap mishap,
             tRandom& random) {
    nSimulation::tBoard& board = device.getBoard();
    // A full run may get one edge more than it has samples, which must not change the result.
    // Otherwise there are fewer edges than samples, so the reader is still waiting when the mishap
    // comes.
    const u32 total = output.plan.total, edges = mishap == tMishap::kNone
                                                     ? total + random.oneIn(2)
                                                     : static_cast<u32>(random.below(total));
    const tBytes pattern = makePattern(total, static_cast<u32>(random.below(1000)));
    u8 before = 0;
    for (u32 line = 0; line < 4; ++line)
        before |= board.getLine(tLines::kPort, line) << line;
    const tBytes echo = echoOf(pattern, before);
    ASSERT_EQ(output.write(pattern).code, 0);
    ASSERT_EQ(output.start(), 0);
    ASSERT_EQ(input.start(), 0);

    tDigitalTask::tReading reading;
    i32 expected = 0;
    {
        const tWorker reader([&] { reading = input.read(total, 60'000); });
        tThreadUtility::sleep(1);
        // No faster than two interrupt taps can follow, sample by sample, on the slowest bus.
        for (u32 edge = 1, burst = random.spreadCount(20, 60); edge <= edges; ++edge) {
            board.setLine(tLines::kPFI, 1, true);
            board.setLine(tLines::kPFI, 1, false);
            if (edge % burst == 0)
                tThreadUtility::sleep(1);
        }
        switch (mishap) {
            case tMishap::kNone: break;
            case tMishap::kOutputOverrun:
                // The input has no fault of its own and would wait on, so the case falls through
                // to stop it. Taking the events here also empties the list, hence none are
                // expected of the output at the end.
                board.force(nSimulation::tFault::kDOOverrun);
                EXPECT_EQ(output.takeEvents().at(0).second, -200716);
                [[fallthrough]];
            case tMishap::kStop: EXPECT_EQ(input.stop(), expected = 200010); break;
            // No stop here: the fault itself has to end the waiting read. The stop further down
            // then answers 200010.
            case tMishap::kInputOverrun:
                expected = -200715;
                board.force(nSimulation::tFault::kDIOverrun);
                break;
            case tMishap::kCancel:
                expected = -88709;
                EXPECT_EQ(input.cancel(), 200010);
                break;
            case tMishap::kRemoval:
                expected = -88709;
                EXPECT_EQ(device.remove(), 0u);
                break;
        }
    }
    EXPECT_EQ(reading.code, expected);
    ASSERT_LE(reading.bytes.size(), edges);
    EXPECT_TRUE(std::equal(reading.bytes.begin(), reading.bytes.end(), echo.begin()));
    if (mishap >= tMishap::kCancel)
        return;
    EXPECT_EQ(output.stop(), mishap == tMishap::kNone ? 0 : 200010);
    // After kStop and kOutputOverrun the input has been stopped already, and a second stop answers
    // 0.
    EXPECT_EQ(input.stop(), mishap == tMishap::kInputOverrun ? 200010 : 0);
    const tDigitalTask::tEvents done{{nKvRt110::kActionDone, 0}},
        overrun{{nKvRt110::kActionStatus, -200715}, done[0]};
    EXPECT_EQ(input.takeEvents(), mishap == tMishap::kInputOverrun ? overrun : done);
    EXPECT_EQ(output.takeEvents(20), mishap == tMishap::kOutputOverrun ? tDigitalTask::tEvents() : done);
}

}  // namespace

void stressDigitalLines(tRandom random, tJournal& journal) {
    using enum tCorrelatedTask::tWay;
    using enum tMishap;
    tStatus2 status;
    tSimulatedDevice device(*nSylRLP100::findBoardDescriptor(nSylRLP100::nProductID::kPXIe_R754, status),
                            status);
    ASSERT_EQ(status.code, 0);
    for (u32 line = 0; line < 4; ++line)
        device.getBoard().connect(tLines::kPort, line, tLines::kPort, line + 4);
    const u32 total = random.spreadCount(2, 6000);
    tCorrelatedTask output(device.getGUID(),
                           {.isOutput = true,
                            .way = random.choose({kByDMA, kByInterruptAtHalf, kByInterruptAtEach}),
                            .total = total});
    tCorrelatedTask input(
        device.getGUID(),
        {.way = random.choose({kByDMA, kByInterruptAtHalf, kByInterruptAtEach}), .total = total});
    tStaticTask bystander(device.getGUID(), "nSylR100::tTarselPFIDigSupervisor", 1, 0xFF00,
                          nKvDigP100::kLineModeOutput);
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(bystander.commit(), 0);
    // An ASSERT in runEcho leaves only runEcho, so the loop has to look for failures itself.
    for (u32 runs = random.spreadCount(1, 4); runs > 0 && !testing::Test::HasFailure(); --runs) {
        const tMishap mishap =
            random.choose({kNone, kNone, kStop, kInputOverrun, kOutputOverrun, kCancel, kRemoval});
        // Eight bits moved up into the bystander's mask 0xFF00: 0xA5 becomes 0xA500.
        const u32 levels = static_cast<u32>(random.below(256)) << 8;
        journal.note("digital: ", total, " samples, ways ", output.plan.way, " and ", input.plan.way,
                     ", mishap ", static_cast<u32>(mishap));
        EXPECT_EQ(bystander.write(levels), 0);
        runEcho(device, output, input, mishap, random);
        if (mishap >= kCancel)
            break;
        EXPECT_EQ(bystander.read(), levels);
    }
    EXPECT_EQ(device.remove(), 0u);
}

}  // namespace nAcquisition
