/*
 * Generates random waveforms on a simulated board and checks the updates that come out of it. One
 * task with a random set of channels lives through all runs, and each run either writes a single
 * value per channel on demand or plays a timed, finite waveform. For the latter, the first samples
 * are written before the start, a worker may supply the rest, and a mishap may cut the run short;
 * then the recorded updates are compared in value and time.
 */
#include "stressOutputs.h"

#include "kvhostp/tWorker.h"
#include "support/tTaskRig.h"
#include "support/waveforms.h"

namespace nAcquisition {

namespace {

using namespace nKvAttributes;

class tStressedOutput {
  public:
    tStressedOutput(tRandom random, tJournal& journal)
        : random_(random),
          journal_(journal),
          descriptor_(nTest::findSimulatedBoard(random_.choose({"R754", "R784", "R740", "R745"}))),
          device_(descriptor_, status_),
          waveform_(descriptor_, {}) {
        const u32 count = descriptor_.aoRecord->channelCount, first = static_cast<u32>(random_.below(count));
        // Takes neighbouring channels, wrapping at the end and counting down. Of 4 channels, with
        // first 2 and more 3, it makes ao0, ao3 and ao2. As more never exceeds count, no channel
        // comes twice.
        for (u32 more = static_cast<u32>(random_.below(count)) + 1; more-- > 0;) {
            const u32 output = waveform_.outputs.emplace_back((first + more) % count);
            const std::string name = device_.getName() + "/ao" + std::to_string(output);
            task_.createChannel({}, std::u16string(name.begin(), name.end()), status_);
        }
        task_.setAttribute(kAOMinimum, -10, status_);
        task_.setAttribute(kAOMaximum, 10, status_);
    }

    void run() {
        for (u32 runs = random_.spreadCount(1, 5); runs > 0 && !testing::Test::HasFailure(); --runs)
            random_.oneIn(6) ? writeOnDemand() : generate();
        EXPECT_EQ(device_.remove(), 0u);
    }

  private:
    enum tSource { kRepeatedBuffer, kBoardMemory, kWriter };
    // The order counts: awaitEnd accepts the code for a cancelled task from kAbort on.
    enum tMishap { kNone, kStop, kAbort, kRemoval };

    void writeOnDemand() {
        journal_.note("output on demand");
        // The task may come from a timed run, whose timing, buffer and transfer settings must not
        // reach into this one.
        task_.resetAttribute(kSampleTimingType, {}, status_);
        task_.resetAttribute(kOutputBufferSize, {}, status_);
        task_.resetAttribute(kAOTransferMechanism, {}, status_);
        task_.resetAttribute(kAOOnlyOnboardMemory, {}, status_);
        const std::vector<f64> volts = waveform_.getVolts(random_.below(4000), 1);
        EXPECT_EQ(task_.write(volts.data(), 1, 0, status_), 1u) << status_.code;
        for (std::size_t index = 0; index < volts.size(); ++index)
            EXPECT_NEAR(device_.getBoard().getOutput(waveform_.outputs[index]), volts[index], 1e-6);
    }

    // Whatever ends the run: what has come out is the beginning of the waveform, each update in its place.
    void generate() {
        const tSource source = random_.choose({kRepeatedBuffer, kBoardMemory, kWriter});
        const tMishap mishap = random_.choose({kNone, kNone, kStop, kAbort, kRemoval});
        const i32 mechanism = random_.choose({kDMA, kInterrupts});
        const u32 granularity = descriptor_.aoRecord->transferGranularity;
        // Both total and size are multiples of the granularity.
        const u32 total = granularity * random_.spreadCount(2, 10'000);
        const u32 size =
            granularity * (source == kWriter ? random_.spreadCount(4200, 8000) : random_.spreadCount(1, 500));
        const u32 divisor = random_.spreadCount(1000, 4000);
        journal_.note("output of ", descriptor_.name, ": ", waveform_.outputs.size(), " channels, ", total,
                      " updates by ", mechanism, ", source ", source, " of ", size, ", divisor ", divisor,
                      ", mishap ", mishap);
        task_.setAttribute(kSampleTimingType, kSampleClock, status_);
        task_.setAttribute(kSampleClockRate, 20e6 / divisor, status_);
        task_.setAttribute(kSampleMode, kFinite, status_);
        task_.setAttribute(kSamplesPerChannel, total, status_);
        task_.setAttribute(kOutputBufferSize, size, status_);
        task_.setAttribute(kAOTransferMechanism, mechanism, status_);
        task_.setAttribute(kAOOnlyOnboardMemory, source == kBoardMemory, status_);
        task_.setAttribute(kRegenerationMode, source == kWriter ? kDoNotRegenerate : kRegenerate, status_);

        // A writer with a buffer of 5000 and a total of 9000 writes 5000 now and leaves 4000 to
        // the worker; with a total of 3000 nothing is left and no worker starts. A repeated buffer
        // is filled whole, even if it is longer than the run.
        const u32 before = source == kWriter ? std::min(size, total) : size;
        task_.write(waveform_.getVolts(0, before).data(), before, 0, status_);
        // Throws away what earlier runs have left, so that the check below sees this run alone.
        device_.getBoard().takeUpdates();
        task_.start(status_);
        ASSERT_EQ(status_.code, 0);
        const u32 rest = source == kWriter ? total - before : 0;
        // The duration in nanoseconds, at 50 for each tick of 20 MHz: divisor 2000 and 1000
        // updates make 100 ms. It needs u64, since divisor 4000 and 40,000 updates already make
        // 8,000,000,000.
        const bool isCutOff = awaitEnd(mishap, waveform_.getVolts(before, rest), u64{50} * divisor * total);

        const std::vector<u64> times =
            waveform_.check(device_.getBoard().takeUpdates(), source == kWriter ? total : size);
        EXPECT_TRUE(isCutOff ? times.size() <= total : times.size() == total) << times.size();
        // Times count from the first update, so the delay after the start does not matter. With
        // divisor 1000, update 3 is due 150,000 ns after update 0.
        for (std::size_t update = 0; update < times.size(); ++update)
            ASSERT_EQ(times[update] - times[0], u64{50} * divisor * update);
    }

    // Answers whether the run was ended for it.
    bool awaitEnd(tMishap mishap, const std::vector<f64>& rest, u64 duration) {
        constexpr i32 kCancelled = -88709, kStoppedEarly = 200010;
        tStatus2 writing, ending, waiting;
        const u32 count = static_cast<u32>(rest.size() / waveform_.outputs.size());
        std::optional<tWorker> writer;
        if (count != 0)
            writer.emplace([&] { task_.write(rest.data(), count, 60'000, writing); });
        // For a run of 100 ms the mishap comes after 2 to 151 ms, so it may also strike when the
        // run is already over.
        if (mishap != kNone)
            tThreadUtility::sleep(
                1 + static_cast<u32>(random_.spread(0.01, 1.5) * static_cast<f64>(duration) / 1e6));
        switch (mishap) {
            case kNone: break;
            case kStop: task_.stop(ending); break;
            case kAbort: task_.abort(ending); break;
            case kRemoval: EXPECT_EQ(device_.remove(), 0u); break;
        }
        EXPECT_EQ(task_.waitUntilDone(60'000, waiting), 1u);
        // Ends the worker before its status is read.
        writer.reset();
        task_.stop(ending);
        journal_.note("write: ", writing.code, ", wait: ", waiting.code, ", end: ", ending.code);
        for (const i32 code : {writing.code, waiting.code, ending.code})
            EXPECT_TRUE(code == 0 || (mishap != kNone && code == kStoppedEarly) ||
                        (mishap >= kAbort && code == kCancelled))
                << code;
        // The next run needs the device again, and so does the removal at the end of run().
        if (mishap == kRemoval)
            device_.insert(status_);
        // Goes by the codes and not by the mishap: one that came too late leaves both at 0, and
        // then every update must be there.
        return waiting.code != 0 || ending.code != 0;
    }

    // Has to be the first member, since the choice of the descriptor draws from it.
    tRandom random_;
    tJournal& journal_;
    tStatus2 status_;
    const nSylRLP100::tBoardDescriptor& descriptor_;
    tSimulatedDevice device_;
    nKvExpert200::tTask task_{u"", status_};
    nTest::tWaveform waveform_;
};

}  // namespace

void stressOutputs(tRandom random, tJournal& journal) {
    tStressedOutput(random, journal).run();
}

}  // namespace nAcquisition
