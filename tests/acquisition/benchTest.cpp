// What a program that measures meets on its bench.
#include <gtest/gtest.h>

#include <functional>
#include <optional>

#include "acquisition/tBench.h"
#include "kvhostp/iThread.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp/tReport.h"
#include "kvtaskp_task/task.h"
#include "support/times.h"

namespace nAcquisition {
namespace {

using namespace nKvAttributes;
using nKvDiag100::tStatus2;
using nKvExpert200::tName, nKvExpert200::tTask;
using nSimulation::tLines;

// An error left in the shared status fails the test at its end, so calls that are meant to fail or
// time out are given a status of their own.
struct Bench : testing::Test {
    ~Bench() override { EXPECT_EQ(toExitStatus(status), 0); }

    // Makes a finite task on the sample clock with one channel. It sets no rate, so the default
    // applies, which gives 10 samples in about 10 ms.
    std::unique_ptr<tTask> makeTask(const tName& channel, u32 samples) {
        auto task = std::make_unique<tTask>(u"", status);
        task->createChannel(u"", channel, status);
        task->setAttribute(kSampleTimingType, kSampleClock, status);
        task->setAttribute(kSampleMode, kFinite, status);
        task->setAttribute(kSamplesPerChannel, samples, status);
        return task;
    }
    std::unique_ptr<tTask> makeOutput(u32 samples) {
        auto output = makeTask(u"Dev1/ao0", samples);
        output->setAttribute(kAOMinimum, -10, status);
        output->setAttribute(kAOMaximum, 10, status);
        return output;
    }

    // Stands before bench because the making of the bench already uses it.
    tStatus2 status;
    std::optional<tBench> bench{std::in_place, "PXIe-R754", kVirtualTime, status};
};

// ---- Time

// Repeats a call that does not wait until it has found what it wants, which is not there at once.
void expectToCome(const char* call, const std::function<bool(tStatus2& own)>& look) {
    // Bounds the loop, so a clock that stands still fails the test instead of hanging it.
    constexpr u32 kMostLooks = 50'000;
    u32 looks = 0;
    for (bool isThere = false; !isThere && looks < kMostLooks; ++looks) {
        tStatus2 own;
        isThere = look(own);
        EXPECT_TRUE(own.code == 0 || own.code == kStatusTimeout) << call << ": " << describe(own);
    }
    // The look that succeeds is counted too, so 1 would mean that the result was there at once and
    // the clock was never put to the test.
    EXPECT_GT(looks, 1u) << call;
    EXPECT_LT(looks, kMostLooks) << call << " finds nothing for ever";
}

TEST_F(Bench, TimeMovesForAProgramThatNeverWaits) {
    const auto lines = makeTask(u"Dev1/port0", 60), input = makeTask(u"Dev1/ai0", 60);
    lines->setAttribute(kChannelType, kDigitalInput, status);
    // The lines are sampled by the input's clock, so they are started first and miss none of its
    // edges.
    lines->setAttribute(kSampleClockSource, u"ai/SampleClock", status);
    lines->start(status);
    input->start(status);
    f64 volts[1];
    u32 count = 0;
    // Adds up single samples until the sum equals end. Since a read brings 1 sample at most, the
    // sum can't step over end. It runs on from one call to the next: readRaw goes from 10 to 20.
    const auto expectSamples = [&](const char* call, u32 end, const auto& readOne) {
        expectToCome(call, [&](tStatus2& own) { return (count += readOne(own)) == end; });
    };
    expectSamples("read", 10, [&](tStatus2& own) { return input->read(volts, 1, 0, own); });
    expectSamples("readRaw", 20, [&](tStatus2& own) { return input->readRaw(volts, 1, 0, own); });
    count = 0;
    expectSamples("read of lines", 50, [&](tStatus2& own) { return lines->read(volts, 1, 0, own); });
    expectToCome("waitUntilDone", [&](tStatus2& own) { return input->waitUntilDone(0, own) != 0; });

    // What is there takes no time.
    input->read(volts, 1, 0, status);
    // The input is done with its 60 samples and only about 20 have been read, so the read and the
    // wait that follow find their answer ready and must leave the clock where it is.
    const u64 end = tPlatformClock::now();
    EXPECT_EQ(input->read(volts, 1, 0, status), 1u);
    EXPECT_EQ(input->waitUntilDone(0, status), 1u);
    EXPECT_EQ(tPlatformClock::now(), end);

    expectToCome("sleep", [&](tStatus2&) {
        tThreadUtility::sleep(0);
        return tPlatformClock::now() > end + kMillisecond;
    });
}

TEST_F(Bench, TimeMovesForAWriterThatNeverWaits) {
    const std::vector<f64> volts(20'000);  // more than buffer and FIFO
    const u32 count = static_cast<u32>(volts.size());
    // Twice what the buffer holds: the first 20'000 samples fill it before the start, and the
    // second 20'000 find room only as the output plays, since regeneration is off.
    const auto output = makeOutput(2 * count);
    output->setAttribute(kSampleClockRate, 1e6, status);
    output->setAttribute(kOutputBufferSize, count, status);
    output->setAttribute(kRegenerationMode, kDoNotRegenerate, status);
    output->write(volts.data(), count, 0, status);
    output->start(status);
    u32 written = 0;
    expectToCome("write", [&](tStatus2& own) {
        // A write may take only part of the rest, so the remainder is asked for next time.
        // Starting again at the front of volts does no harm, as all its values are zero.
        written += output->write(volts.data(), count - written, 0, own);
        return written == count;
    });
    expectToCome("waitUntilDone", [&](tStatus2& own) { return output->waitUntilDone(0, own) != 0; });
    output->stop(status);
}

// There is never a next clock at once, so each of these waits is in vain.
TEST_F(Bench, TimeMovesForALoopThatDoesNotWaitForItsClock) {
    for (const i32 mode : {kWaitBlocking, kWaitPoll}) {
        const auto output = makeOutput(100);
        output->setAttribute(kSampleMode, kContinuous, status);
        output->setAttribute(kNextSampleClockWaitMode, mode, status);
        output->setAttribute(kUncheckedSampleClocks, 1'000'000, status);
        output->start(status);
        // What ends the loop is the clock, once it has moved by a millisecond; the outcome of the
        // wait itself is not looked at.
        const u64 end = tPlatformClock::now() + kMillisecond;
        expectToCome("waitForNextSampleClock", [&](tStatus2& own) {
            u32 late = 0;
            output->waitForNextSampleClock(0, late, own);
            return tPlatformClock::now() > end;
        });
        output->stop(status);
    }
}

// ---- The only bench

TEST_F(Bench, RefusesAnotherBesideIt) {
    bench->getBoard().setInput(0, 4);
    const auto input = makeTask(u"Dev1/ai0", 100);
    f64 volts[10];
    input->read(volts, 10, 1000, status);
    // Reads the next 10 of the 100 samples and checks their level and that they took about 10 ms
    // since the last call. The lambda is mutable because last keeps the time from call to call,
    // and std::exchange hands out the old one while it stores the new.
    auto expectToGoOn = [&, last = tPlatformClock::now()]() mutable {
        EXPECT_EQ(input->read(volts, 10, 1000, status), 10u);
        EXPECT_NEAR(volts[9], 4, 0.001);
        EXPECT_NEAR(tPlatformClock::now() - std::exchange(last, tPlatformClock::now()), 10 * kMillisecond,
                    kMillisecond);
    };
    {
        tStatus2 refusal;
        tBench other("PCI-R750", kVirtualTime, refusal);
        EXPECT_EQ(refusal.code, kStatusHeldByOther);
        EXPECT_NE(describe(refusal).find("bench"), std::string::npos) << describe(refusal);
        // A refused bench still has a board that can be used, but it stands apart: its input at 1
        // V must not disturb the 4 V that the first bench goes on reading.
        nSimulation::tBoard& board = other.getBoard();
        board.setInput(0, 1);
        board.setLine(tLines::kPFI, 1, true);
        EXPECT_TRUE(board.getLine(tLines::kPFI, 1));
        EXPECT_EQ(board.getOutput(0), 0);
        expectToGoOn();
    }
    // Once more after the refused bench has gone, since its end must not take the first one down.
    expectToGoOn();
    tStatus2 refusal;
    const tBench third("PCI-R750", refusal);
    EXPECT_EQ(refusal.code, kStatusHeldByOther);
}

TEST_F(Bench, MakesRoomForTheNext) {
    for (const auto& [board, time] : {std::pair("PCI-R784", kMachineTime), {"PXI-R745", kVirtualTime}}) {
        // The old bench has to go first, as a second one beside it would be refused.
        bench.reset();
        // A model that does not exist throws, and the emplace after it shows that the failed
        // attempt does not keep the place occupied.
        EXPECT_THROW(tBench("R999", status), std::invalid_argument);
        bench.emplace(board, time, status);
        f64 volts = 0;
        bench->getBoard().setInput(0, 4);
        EXPECT_EQ(makeTask(u"Dev1/ai0", 10)->read(&volts, 1, 1000, status), 1u);
        EXPECT_NEAR(volts, 4, 0.01);
    }
}

// ---- Circuits around the board

// The input's clock comes with the output's update.
TEST_F(Bench, AnInputMayFollowWhatTheBoardPutsOut) {
    nSimulation::tBoard& board = bench->getBoard();
    // An input may be a function that is asked for its level when a sample is taken. This one
    // gives half of the output, so a wave from 0 to 4.5 V is read back as 0 to 2.25 V.
    board.setInput(0, [&](u64) { return board.getOutput(0) / 2; });
    board.setInput(1, [&](u64) { return board.getLine(tLines::kPFI, 1) ? 3 : -3; });
    constexpr u32 kSamples = 10;
    f64 wave[kSamples], back[kSamples][2];
    for (u32 sample = 0; sample < kSamples; ++sample)
        wave[sample] = 0.5 * sample;
    const auto output = makeOutput(kSamples), input = makeTask(u"Dev1/ai0", kSamples);
    output->setAttribute(kOutputBufferSize, kSamples, status);
    output->setAttribute(kSampleClockDestinations, std::vector<tName>{u"PXI_Trig0"}, status);
    input->createChannel(u"", u"Dev1/ai1", status);
    input->setAttribute(kSampleClockSource, u"PXI_Trig0", status);
    output->write(wave, kSamples, 1000, status);
    // The input waits for clocks on PXI_Trig0 before the output begins to send them; started
    // later, it would miss the first. The line goes high in between, so even the first sample of
    // ai1 reads 3 V.
    input->start(status);
    board.setLine(tLines::kPFI, 1, true);
    output->start(status);
    ASSERT_EQ(input->read(back[0], kSamples, 1000, status), kSamples);
    for (u32 sample = 0; sample < kSamples; ++sample) {
        EXPECT_NEAR(back[sample][0], wave[sample] / 2, 0.001) << sample;
        EXPECT_NEAR(back[sample][1], 3, 0.001) << sample;
    }
}

// Does without the fixture, whose bench would still stand and cause this one to be refused.
TEST(BenchDeathTest, AnInputThatChangesTheBoardEndsTheProgram) {
    // The threadsafe style runs the test program anew for the child, rather than going on from a
    // fork of a process that may have threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    tStatus2 status;
    const auto readFrom = [&](const std::function<void(nSimulation::tBoard&)>& change) {
        tBench bench("PXIe-R754", status);
        nSimulation::tBoard& board = bench.getBoard();
        // The function is called while the board takes a sample, and changes that same board from
        // within the call.
        board.setInput(0, [&](u64) {
            change(board);
            return 0;
        });
        tTask task(u"", status);
        task.createChannel(u"", u"Dev1/ai0", status);
        f64 volts = 0;
        task.read(&volts, 1, 1000, status);
    };
    EXPECT_DEATH(readFrom([](auto& board) { board.setLine(tLines::kPFI, 1, true); }), "would never return");
    EXPECT_DEATH(readFrom([](auto& board) { board.setInput(0, 1); }), "would never return");
}

// ---- Texts

TEST_F(Bench, TellsOfChannelsInAnyScript) {
    // The cases sit at the borders between UTF-8 sequences of one, two, three and four bytes and
    // on both sides of the surrogates. In the last, each surrogate without its partner turns into
    // one U+FFFD, also where low comes before high. Its text is split into several literals
    // because a hex escape would swallow a following b or c as another digit.
    const struct {
        std::u16string name;
        std::string text;
    } cases[] = {
        {u"Druck 5~\u007F", "Druck 5~\x7F"},
        {u"\u0080\u00FC\u07FF", "\xC2\x80\xC3\xBC\xDF\xBF"},
        {u"\u0800\u5727\uD7FF\uE000\uFFFD", "\xE0\xA0\x80\xE5\x9C\xA7\xED\x9F\xBF\xEE\x80\x80\xEF\xBF\xBD"},
        {u"\U00010000\U0001F321\U0010FFFF", "\xF0\x90\x80\x80\xF0\x9F\x8C\xA1\xF4\x8F\xBF\xBF"},
        {{u'a', 0xD83C, u'b', 0xDF21, u'c', 0xDF21, 0xD83C, 0xD83C},
         "a\xEF\xBF\xBD"
         "b\xEF\xBF\xBD"
         "c\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD"},
    };
    for (const auto& row : cases) {
        tStatus2 own;
        raise(own, kStatusValueOutOfRange, nKvExpert200::tReport().channel(tName(row.name)));
        EXPECT_TRUE(describe(own).ends_with("\nChannel: " + row.text)) << describe(own);
    }
}

}  // namespace
}  // namespace nAcquisition
