/*
 * Takes a wired pair of digital tasks through alternating runs, set up by attributes alone. An
 * on-demand write and read comes first and leaves known levels on the lines; the timed run after
 * it expects these as its first sample, then the pattern. A worker reads while the test makes the
 * clock edges and, in some runs, stops, aborts or removes the device. The same two tasks serve all
 * runs, so each run has to set or reset the attributes that the one before has left.
 */
#include "kvhostp/tWorker.h"
#include "stressDigitalLines.h"
#include "support/digitalTasks.h"
#include "support/tTaskRig.h"

namespace nAcquisition {

namespace {

// An output on lines 0 to 3 and an input on lines 4 to 7 that is wired to it, both clocked by PFI1.
class tWiredTasks {
  public:
    enum class tEnd { kComplete, kStop, kAbort, kRemoval };

    tWiredTasks(std::string_view model, tRandom& random)
        : random_(random), device_(nTest::findSimulatedBoard(model), status_) {
        using namespace nKvAttributes;
        const std::u16string name(device_.getName().begin(), device_.getName().end());
        output_.createChannel({}, name + u"/port0/line0:3", status_);
        output_.setAttribute(kChannelType, kDigitalOutput, status_);
        input_.createChannel({}, name + u"/port0/line4:7", status_);
        input_.setAttribute(kChannelType, kDigitalInput, status_);
        for (u32 line = 0; line < 4; ++line)
            device_.getBoard().connect(nSimulation::tLines::kPort, line, nSimulation::tLines::kPort,
                                       line + 4);
    }
    // The body runs before the members are destroyed, so the device is removed while both tasks
    // still exist.
    ~tWiredTasks() { EXPECT_EQ(device_.remove(), 0u); }

    // Answers the levels that it leaves on the lines, which runTimed needs for its first expected
    // sample.
    f64 runOnDemand() {
        for (nKvExpert200::tTask* task : {&output_, &input_})
            task->setAttribute(nKvAttributes::kSampleTimingType, nKvAttributes::kOnDemand, status_);
        output_.resetAttribute(nKvAttributes::kDOTransferMechanism, {}, status_);
        input_.resetAttribute(nKvAttributes::kDITransferMechanism, {}, status_);
        const f64 written = static_cast<f64>(random_.below(16));
        // No level from 0 to 15 equals -1, so a read that delivers nothing cannot pass for a good
        // one.
        f64 found = -1;
        output_.write(&written, 1, 0, status_);
        input_.read(&found, 1, 0, status_);
        input_.stop(status_);
        EXPECT_EQ(status_.code, 0);
        EXPECT_EQ(found, written);
        return written;
    }

    // A reader waits all the time. Whatever ends the run, it has a beginning of the pattern, one clock late.
    void runTimed(f64 firstLevels, tEnd end, tJournal& journal) {
        const u32 total = random_.spreadCount(2, 6000);
        const u32 edges = end == tEnd::kComplete ? total : static_cast<u32>(random_.below(total));
        chooseTiming(total, journal);
        journal.note("digital tasks: end ", static_cast<u32>(end), " after ", edges, " edges");
        const nTest::tBytes pattern = nTest::makePattern(total, static_cast<u32>(random_.below(1000)));
        // One entry longer than the pattern. With first levels 9 and a pattern of 3, 7, 12 the
        // output is given 3, 7, 12 from the second entry on, and the input has to find 9, 3, 7.
        std::vector<f64> echo{firstLevels}, found(total);
        echo.insert(echo.end(), pattern.begin(), pattern.end());
        output_.write(echo.data() + 1, total, 0, status_);
        output_.start(status_);
        input_.start(status_);
        ASSERT_EQ(status_.code, 0);

        // The worker writes to the one while this thread writes to the other, so they must stay
        // apart.
        tStatus2 reading, ending;
        {
            const tWorker reader([&] { found.resize(input_.read(found.data(), total, 60'000, reading)); });
            tick(edges);
            if (end == tEnd::kStop)
                input_.stop(ending);
            else if (end == tEnd::kAbort)
                input_.abort(ending);
            else if (end == tEnd::kRemoval)
                removeAndInsert();
        }
        EXPECT_EQ(reading.code, end == tEnd::kComplete ? 0 : end == tEnd::kStop ? 200010 : -88709);
        // Bounds the comparison below too: edges never exceed total, and echo has total + 1
        // entries.
        ASSERT_LE(found.size(), edges);
        EXPECT_TRUE(std::equal(found.begin(), found.end(), echo.begin()));
        EXPECT_TRUE(end != tEnd::kComplete || found.size() == total);
        output_.stop(ending);
        input_.stop(ending);
        // An input that was stopped or aborted leaves the output unfinished, so its stop reports
        // 200010. After a removal the stops still report -88709, though the device is back in by
        // then.
        EXPECT_EQ(ending.code, end == tEnd::kComplete ? 0 : end == tEnd::kRemoval ? -88709 : 200010);
    }

  private:
    void chooseTiming(u32 total, tJournal& journal) {
        using namespace nKvAttributes;
        for (nKvExpert200::tTask* task : {&output_, &input_}) {
            task->setAttribute(kSampleTimingType, kSampleClock, status_);
            task->setAttribute(kSampleClockSource, u"PFI1", status_);
            task->setAttribute(kSampleMode, kFinite, status_);
            task->setAttribute(kSamplesPerChannel, total, status_);
            // Drawn for each task, so that one may run by DMA while the other runs by interrupts.
            const i32 mechanism = random_.choose({kDMA, kInterrupts});
            task->setAttribute(task == &input_ ? kDITransferMechanism : kDOTransferMechanism, mechanism,
                               status_);
            journal.note("digital tasks: ", total, " samples by ", mechanism);
        }
        // Room for the whole pattern, which is written in one call, without waiting, before the
        // start.
        output_.setAttribute(kOutputBufferSize, total, status_);
    }

    // No faster than two interrupt taps can follow on the slowest bus.
    void tick(u32 edges) {
        tThreadUtility::sleep(1);
        for (u32 edge = 1, burst = random_.spreadCount(20, 60); edge <= edges; ++edge) {
            device_.getBoard().setLine(nSimulation::tLines::kPFI, 1, true);
            device_.getBoard().setLine(nSimulation::tLines::kPFI, 1, false);
            if (edge % burst == 0)
                tThreadUtility::sleep(1);
        }
    }

    void removeAndInsert() {
        EXPECT_EQ(device_.remove(), 0u);
        device_.insert(status_);
    }

    tRandom& random_;
    // Comes before the device and the tasks because their initializers write to it.
    tStatus2 status_;
    tSimulatedDevice device_;
    nKvExpert200::tTask output_{u"", status_}, input_{u"", status_};
};

}  // namespace

void stressDigitalTasks(tRandom random, tJournal& journal) {
    using enum tWiredTasks::tEnd;
    const char* const model = random.choose<const char*>({"R754", "R754", "R745", "R753"});
    journal.note("digital tasks on ", model);
    tWiredTasks tasks(model, random);
    for (u32 runs = random.spreadCount(1, 4); runs > 0 && !testing::Test::HasFailure(); --runs) {
        const f64 levels = tasks.runOnDemand();
        tasks.runTimed(levels, random.choose({kComplete, kComplete, kStop, kAbort, kRemoval}), journal);
    }
}

}  // namespace nAcquisition
