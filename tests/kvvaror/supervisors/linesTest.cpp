/*
 * Checks the frequency output and the line filters, both driven as block tasks through reserve,
 * commit, start and release. Output tests route the signal to a PFI line and count pulses over
 * simulated time, or let it clock an analog input task. Filter tests send pulses of chosen lengths
 * to a counter and compare the filter registers, where a line takes two bits at twice its number.
 * Tasks share a filtered line as long as they want the same width, and a conflict shows when a
 * task is reserved or its settings are applied.
 */
#include "kvdiagp/description.h"
#include "kvvaror/settings/tarselSettings.h"
#include "support/tWorker.h"
#include "tHeldCounter.h"

namespace nSylR100 {
namespace {

using namespace nSylP100;

struct tFrequencyTask : tBlockTask<tTarselFREQOUTPrimitiveSettings> {
    tFrequencyTask(u16 divider, tFrequencyTimebase timebase)
        : tBlockTask("FREQ OUT", "nSylR100::tTarselFREQOUTPrimitiveSupervisor") {
        settings.divider = divider;
        settings.clockSelectFlag = timebase;
    }
    // Empties the event stream without waiting, so a second call counts only what came in between.
    // Other kinds of event are dropped.
    u32 countDoneEvents() {
        u32 count = 0;
        for (nKvRt110::tSoftwareEvent event;
             runtime->getSoftwareActionStream().waitForEvent(event, 0, status) != 0;)
            count += event.kind == nKvRt110::kActionDone;
        return count;
    }
};

struct tFilterTask : tBlockTask<tTarselLineFilterSettings> {
    tFilterTask(std::initializer_list<lineFilterEntry> lines)
        : tBlockTask("tTarselLineFilterPrimitive", "nSylR100::tTarselLineFilterSupervisor") {
        settings.lineFilters = lines;
    }
};

TEST(FrequencyOutput, PulsesFromStartToStopAtEveryCommit) {
    // Dividers 0 and 16 store the same value and both divide by 16: 6250 pulses in 10 ms are 625
    // kHz, from 10 MHz. The slow timebase of 100 kHz divided by 10 gives 10 kHz, hence 100 pulses.
    const struct {
        tModel model;
        u32 pin;
        u16 divider;
        tFrequencyTimebase timebase;
        u32 stored, pulses;
    } kCases[] = {{tModel::kR754, 4, 0, kFastFrequencyTimebase, 0x9800, 6250},
                  {tModel::kR784, 6, 16, kFastFrequencyTimebase, 0x9800, 6250},
                  {tModel::kR754, 4, 10, kSlowFrequencyTimebase, 0xD80A, 100}};
    for (const auto& each : kCases) {
        tSignalRig rig(each.model);
        rig.route({{"FrequencyOutput", "PFI" + std::to_string(each.pin)}});
        const auto countPulses = [&] {
            rig.time.advance(10 * kMillisecond);
            return rig.board->takePulses(tLines::kPFI, each.pin);
        };
        tFrequencyTask task(each.divider, each.timebase);
        ASSERT_EQ(task.reserve(), 0);
        // The second round commits the same reserved task again, so the stop and uncommit of the
        // first must leave it usable. It ends by cancelling instead.
        for (const bool isCancelled : {false, true}) {
            ASSERT_EQ(task.control({kControlCommit}), 0);
            EXPECT_EQ(countPulses(), 0u);
            ASSERT_EQ(task.control({kControlStart}), 0);
            EXPECT_EQ(rig.getStored(0x170), each.stored);
            EXPECT_EQ(countPulses(), each.pulses);
            if (isCancelled) {
                task.runtime->requestCancel(task.status);
                task.runtime->commitCancel(task.status);
            } else {
                EXPECT_EQ(task.control({kControlStop, kControlUncommit}), 0);
                EXPECT_EQ(task.countDoneEvents(), 1u);
            }
            EXPECT_EQ(countPulses(), 0u);
            EXPECT_EQ(rig.getStored(0x170), 0x1801);
        }
    }
}

TEST(FrequencyOutput, EndsWithItsTaskOrItsBoard) {
    for (const bool isRemoved : {false, true}) {
        tSignalRig rig;
        rig.route({{"FrequencyOutput", "PFI4"}});
        tFrequencyTask task(10, kSlowFrequencyTimebase);
        ASSERT_EQ(task.run({kControlCommit, kControlStart}), 0);
        if (isRemoved)
            rig.driver.stop();
        else
            task.release();
        // Throws away the pulses made before the end, so that the next count covers only the
        // millisecond after it.
        rig.board->takePulses(tLines::kPFI, 4);
        rig.time.advance(kMillisecond);
        EXPECT_EQ(rig.board->takePulses(tLines::kPFI, 4), 0u);
    }
}

TEST(FrequencyOutput, ClocksAnAcquisition) {
    tSignalRig rig;
    rig.board->setRamp(true);
    // Loops the output back to PFI0, which the input task takes as its scan clock.
    rig.board->connect(tLines::kPFI, 4, tLines::kPFI, 0);
    rig.route({{"FrequencyOutput", "PFI4"}});
    tFrequencyTask clock(10, kSlowFrequencyTimebase);
    tAITask input(tAITask::kByInterrupt, 2, 100);
    input.engine.scanStart = {kAIFromPFI0, kAINotInverted};
    // The input starts before the clock, so that it misses no pulse: 100 scans at 10 kHz then take
    // 10 ms.
    ASSERT_EQ(input.bringUp() | input.commit() | input.start(), 0);
    const u64 start = tPlatformClock::now();
    ASSERT_EQ(clock.run({kControlCommit, kControlStart}), 0);
    EXPECT_EQ(input.readRamp(100), 100u);
    EXPECT_NEAR(tPlatformClock::now() - start, 10 * kMillisecond, 50 * kMicrosecond);
}

TEST(LineFilter, LetsPassWhatLastsLongEnough) {
    const struct {
        lineFilterEntry entry;
        u32 source, offset, stored;
        u64 tooShort, longEnough;
    } kCases[] = {{{3, kMediumFilter}, 4, 0x0B0, 0x80, 1000, 10'000},
                  {{3, kSmallFilter}, 4, 0x0B0, 0x40, 100, 125},
                  {{7, kLargeFilter, kFilteredTriggers}, 27, 0x0B4, 0xC000, 2'550'000, 2'560'000}};
    for (const auto& each : kCases) {
        tSignalRig rig;
        tHeldCounter held(0);
        held.start({.source = each.source, .countUp = 1});
        const auto countBoth = [&] {
            for (const u64 duration : {each.tooShort, each.longEnough})
                rig.pulse(each.entry.lineGroup == kFilteredPFI ? tLines::kPFI : tLines::kTrigger,
                          each.entry.line, duration);
            return held.counter->read(held.status);
        };
        // The count runs on over both calls: unfiltered, the short and the long pulse make 2, and
        // with the filter only the long one is added, which makes 3.
        EXPECT_EQ(countBoth(), 2u);
        tFilterTask task{each.entry};
        ASSERT_EQ(task.run({kControlCommit, kControlStart}), 0);
        EXPECT_EQ(rig.getStored(each.offset), each.stored);
        EXPECT_EQ(countBoth(), 3u);
    }
}

TEST(LineFilter, IsSharedByTasksThatAgree) {
    tSignalRig rig;
    tFilterTask first{{3, kSmallFilter}}, second{{3, kLargeFilter}, {3, kSmallFilter}},
        third{{1, kMediumFilter}, {3, kLargeFilter}}, other{{1, kSmallFilter}};
    ASSERT_EQ(first.run({kControlCommit}) | second.run({kControlCommit}), 0);
    ASSERT_EQ(third.reserve(), kStatusFilterWidthInUse);
    const std::u16string report = third.status.toString(nKvDiag100::tPlainReportableTranslator());
    for (const auto* text : {u"PFI3", u"Large Filter", u"Small Filter"})
        EXPECT_NE(report.find(text), report.npos);
    EXPECT_EQ(other.run({kControlCommit}), 0);
    other.release();
    first.release();
    EXPECT_EQ(third.reserve(), kStatusFilterWidthInUse);

    // New settings of a reserved task move its hold.
    second.settings.lineFilters = {{5, kSmallFilter}};
    EXPECT_EQ(second.run({kControlCommit}), 0);
    EXPECT_EQ(third.run({kControlCommit}), 0);
    EXPECT_EQ(rig.getStored(0x0B0), 1 << 10 | 3 << 6 | 2 << 2);
    second.settings.lineFilters = {{3, kSmallFilter}};
    EXPECT_EQ(second.apply(), kStatusFilterWidthInUse);
}

TEST(LineFilter, RefusesWhatTheBoardLacksAndStaysUsable) {
    tSignalRig rig(tModel::kR784);
    for (const lineFilterEntry& entry : {lineFilterEntry{6, kSmallFilter},
                                         {16, kSmallFilter},
                                         {8, kSmallFilter, kFilteredTriggers},
                                         {0, tLineFilter{5}}})
        EXPECT_EQ((tFilterTask{{1, kLargeFilter}, entry}.run({kControlCommit})), kStatusInconsistent);
    EXPECT_EQ((tFilterTask{{5, kLargeFilter}}.run({kControlCommit})), 0);
    EXPECT_EQ(rig.getStored(0x0B0), 3 << 10) << "nothing of the refused tasks";
}

TEST(LineFilter, TasksOnDifferentThreadsKeepEachOthersBits) {
    tSignalRig rig;
    const auto filter = [](u32 line) {
        for (u32 round = 0; round < 40; ++round)
            EXPECT_EQ((tFilterTask{{line, tLineFilter{round % 4}}}.run({kControlCommit})), 0);
    };
    tWorker worker([&] { filter(0); });
    filter(1);
    worker.waitForEnd();
    EXPECT_EQ(rig.getStored(0x0B0), 0xF);
}

// Runs each block through its controls on a driver made without a board of the test's own.
TEST(SimulatedDevice, HasTheTriggerTheCountersTheOutputAndTheFilters) {
    nKvHostSim::tVirtualTime time;
    tDriverRig driver;
    ASSERT_EQ(driver.start(), 0);
    EXPECT_EQ(tFrequencyTask(2, kFastFrequencyTimebase)
                  .run({kControlCommit, kControlStart, kControlStop, kControlUncommit}),
              0);
    EXPECT_EQ(
        (tFilterTask{{0, kSmallFilter}}.run({kControlCommit, kControlStart, kControlStop, kControlUncommit})),
        0);
    EXPECT_EQ(tBlockTask<tAnalogTriggerSettings>("AnalogTrigger", "nSylR100::tBaseAnalogTriggerSupervisor")
                  .run({kControlCommit, kControlArm, kControlUncommit}),
              0);
    tHeldCounter(1).start({.loadA = 5});
}

}  // namespace
}  // namespace nSylR100
