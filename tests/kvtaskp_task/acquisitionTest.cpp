// Tasks on the simulated boards, from attributes to volts.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <functional>

#include "kvhostp/iSync.h"
#include "kvtaskp_task/task.h"
#include "support/exportedAttributes.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"
#include "support/tWorker.h"

namespace nTest {
namespace {

using namespace nKvExpert200;

// One step of 65536 over a span of 20.2 V, about 0.31 mV, which is how far a reading may lie from
// its input.
constexpr f64 kVoltsPerCode = 20 * 1.01 / 65536;

// The requires expression turns a call that would not compile into false, so the refused pairs can
// be asserted too. An int will do for a real attribute, but an f64 is not taken for a count.
template <class Id, class Value>
constexpr bool kCanSet =
    requires(tTask task, Id id, Value value, tStatus2 status) { task.setAttribute(id, value, status); };
static_assert(kCanSet<tCountId, int> && kCanSet<tRealId, int> && kCanSet<tTextId, const char16_t*>);
static_assert(!kCanSet<tRealId, const char16_t*> && !kCanSet<tCountId, f64> && !kCanSet<tTextId, f64>);

// Runs each test once per board, with 2.5 V on the first input and -7 V on the second. The members
// share one status, so an expected error has to be taken out with takeCode before the next call.
class TaskOnBoard : public testing::TestWithParam<const char*>, public tTaskRig {
  protected:
    TaskOnBoard() : tTaskRig(GetParam()) {
        board.setInput(0, 2.5);
        board.setInput(1, -7.0);
        task = makeTask();
    }

    // The record is 1000 scans at 10 kHz, so it lasts 0.1 s, which the timing checks rely on. The
    // second channel has no name and goes by its physical one, DEV1/AI1.
    std::unique_ptr<tTask> makeTask() {
        auto made = std::make_unique<tTask>(u"", status);
        made->createChannel(u"level", u"Dev1/ai0", status);
        made->createChannel(u"", u"DEV1/AI1", status);
        made->setAttribute(kSampleTimingType, kSampleClock, status);
        made->setAttribute(kSampleMode, kFinite, status);
        made->setAttribute(kSamplesPerChannel, 1000, status);
        made->setAttribute(kSampleClockRate, 10'000, status);
        return made;
    }

    // Answers the seconds that the record took.
    f64 acquire(tTask& acquiring) {
        // Room for 1000 scans of two channels, which lie side by side: even indices belong to the
        // first channel, odd ones to the second.
        std::vector<f64> volts(2000);
        acquiring.start(status);
        // The clock is read after the start, so the time spent on preparing the task does not
        // count.
        const u64 begin = tPlatformClock::now();
        EXPECT_EQ(acquiring.waitUntilDone(kPatience, status), 1u);
        const f64 seconds = f64(tPlatformClock::now() - begin) / kSecond;
        // The record is complete by now, so a time limit of 0 is enough. The samples are read
        // before the stop.
        EXPECT_EQ(acquiring.read(volts.data(), 1000, 0, status), 1000u);
        acquiring.stop(status);
        EXPECT_EQ(status.code, 0);
        EXPECT_EQ(countWrong(volts), 0u);
        return seconds;
    }

    static u32 countWrong(const std::vector<f64>& volts) {
        u32 wrong = 0;
        // Written as not within the limit rather than beyond it, so that a NaN counts as wrong.
        for (u32 index = 0; index < volts.size(); ++index)
            wrong += !(std::abs(volts[index] - (index % 2 == 0 ? 2.5 : -7.0)) <= kVoltsPerCode);
        return wrong;
    }

    // What a thread that waits without limit, for samples or for the end, is told when `interrupt` comes.
    i32 interruptWait(bool readsSamples, const std::function<void()>& interrupt) {
        // At 10 Hz the 1000 scans take 100 s, so neither wait can end by itself before the
        // interruption. The rate stays like this, and callers that acquire afterwards must set it
        // back.
        task->setAttribute(kSampleClockRate, 10, status);
        task->start(status);
        // The waiting thread reports here, because the test's own thread uses status at the same
        // time.
        tStatus2 told;
        std::vector<f64> volts(2000);
        tWorker waiter([&] {
            if (readsSamples)
                task->read(volts.data(), 1000, kWaitForever, told);
            else
                task->waitUntilDone(kWaitForever, told);
        });
        // Gives the thread time to block, so that the interruption meets a wait that is under way.
        tThreadUtility::sleep(250);
        interrupt();
        // told may be read only once the thread has ended.
        waiter.waitForEnd();
        return told.code;
    }
};
INSTANTIATE_TEST_SUITE_P(, TaskOnBoard, testing::Values("R754", "R784"));

// A compile files copies anew.
TEST_P(TaskOnBoard, CompilesOnlyAfterAChange) {
    EXPECT_NEAR(acquire(*task), 0.1, 0.005);
    const auto filed = task->getFiledSettings();
    // Nothing has changed since the first run, so the same filed settings must serve again.
    EXPECT_NEAR(acquire(*task), 0.1, 0.005);
    EXPECT_EQ(task->getFiledSettings(), filed);
    EXPECT_EQ(task->getState(), tTask::kCommitted);

    task->setAttribute(kSampleClockRate, 3000, status);
    EXPECT_EQ(task->getState(), tTask::kEdited);
    EXPECT_NEAR(acquire(*task), 0.333, 0.005);
    EXPECT_NE(task->getFiledSettings(), filed);
    // The clock divides 20 MHz by a whole number. For 3000 Hz that would be 6666.67; 6666 is
    // taken, and the attribute reads about 3000.3 Hz.
    EXPECT_DOUBLE_EQ(task->getAttribute(kSampleClockRate, {}, status), 2e7 / 6666);
}

TEST_P(TaskOnBoard, TheEndOfAStoppedRunIsNotThatOfTheNext) {
    for (u32 round = 0; round < 5; ++round) {
        task->start(status);
        // After 10 ms of a record of 100 ms the wait answers 0, and running out of time here
        // raises no error.
        EXPECT_EQ(task->waitUntilDone(10, status), 0u);
        task->stop(status);
        EXPECT_EQ(takeCode(), kWarningStoppedEarly);
        // With the task stopped there is nothing left to wait for, so the answer is 1. The next
        // start must forget this, or acquire would measure far less than 0.1 s.
        EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
    }
    EXPECT_NEAR(acquire(*task), 0.1, 0.005);
}

TEST_P(TaskOnBoard, ReadingStartsItAndAllocatesOnlyOnce) {
    task->setAttribute(kSampleMode, kContinuous, status);
    std::vector<f64> volts(2 * 20'001);
    // The task has not been started; the read does it. What the start and the first read allocate
    // falls before the count is taken.
    task->read(volts.data(), 100, kPatience, status);
    tThreadUtility::sleep(100);
    const u64 before = countAllocations();
    // Fewer scans than before, an odd number and far more than before; none of them may allocate.
    for (const u32 scans : {100, 37, 20'001})
        EXPECT_EQ(task->read(volts.data(), scans, kPatience, status), scans);
    EXPECT_EQ(countAllocations(), before);
    EXPECT_EQ(countWrong(volts), 0u);
}

TEST_P(TaskOnBoard, ALongReadEndsWithAnUnbufferedRecordAsAShortOneDoes) {
    set(kAITransferMechanism, kProgrammedIO);
    set(kSampleClockRate, 100'000);
    for (const u32 total : {100, 8192}) {  // the second fills a piece
        set(kSamplesPerChannel, total);
        std::vector<f64> volts(2 * (total + 1));
        // One scan more than the record holds is asked for. The read answers with the whole record
        // and no error instead of waiting for a scan that cannot come.
        EXPECT_EQ(task->read(volts.data(), total + 1, kPatience, status), total);
        task->stop(status);
        EXPECT_EQ(takeCode(), 0);
        // Cuts off the scan that was never filled, whose zeros would count as wrong.
        volts.resize(2 * total);
        EXPECT_EQ(countWrong(volts), 0u);
    }
}

TEST_P(TaskOnBoard, ALongReadThatTimesOutScalesWhatHasCome) {
    task->setAttribute(kSampleMode, kContinuous, status);
    std::vector<f64> volts(2 * 30'000);
    // 30,000 scans need 3 s at 10 kHz, but the limit is 2000 ms, so about 20,000 come. They must
    // be in volts despite the error.
    const u32 count = task->read(volts.data(), 30'000, 2000, status);
    EXPECT_EQ(takeCode(), kStatusTimeout);
    ASSERT_NEAR(count, 20'000, 30);
    volts.resize(2 * count);
    EXPECT_EQ(countWrong(volts), 0u);
}

TEST_P(TaskOnBoard, WhatCameBeforeATimeOutIsScaled) {
    std::vector<f64> volts(2000);
    const u32 count = task->read(volts.data(), 1000, 50, status);
    EXPECT_EQ(takeCode(), kStatusTimeout);
    ASSERT_NEAR(count, 500, 20);
    // The last value that came belongs to the second channel. Were it still a raw code, it would
    // not be near -7.
    EXPECT_NEAR(volts[2 * count - 1], -7.0, kVoltsPerCode);
}

TEST_P(TaskOnBoard, ASecondTaskRunsOnceTheFirstHasUnreserved) {
    const auto second = makeTask();
    task->reserve(status);
    // The first task holds the device, so the second gets no further than verified and can go on
    // from there later.
    second->reserve(status);
    EXPECT_EQ(takeCode(), kStatusHeldByOther);
    EXPECT_EQ(second->getState(), tTask::kVerified);
    task->unreserve(status);
    acquire(*second);
}

TEST_P(TaskOnBoard, AbortWakesWhoeverWaits) {
    for (const bool readsSamples : {true, false}) {
        // The waiting thread is told of the cancellation, while the one that aborts gets only the
        // warning below.
        EXPECT_EQ(interruptWait(readsSamples, [&] { task->abort(status); }), kStatusCancelled);
        EXPECT_EQ(takeCode(), kWarningStoppedEarly);  // the record was cut off
        EXPECT_EQ(task->getState(), tTask::kReserved);
    }
    // interruptWait has left the rate at 10 Hz, at which the record would take 100 s.
    task->setAttribute(kSampleClockRate, 10'000, status);
    acquire(*task);
}

TEST_P(TaskOnBoard, ItEndsWithItsDeviceAndRunsWhenThatIsBack) {
    for (const bool readsSamples : {true, false}) {
        EXPECT_EQ(interruptWait(readsSamples, [&] { EXPECT_EQ(device.remove(), 0u); }), kStatusCancelled);
        // The loss of the device costs the task its reservation: it falls back to verified, not to
        // reserved as after an abort. Until the device is back, a start answers
        // kStatusResourceGone.
        task->stop(status);
        EXPECT_EQ(takeCode(), kStatusCancelled);
        EXPECT_EQ(task->getState(), tTask::kVerified);
        task->start(status);
        EXPECT_EQ(takeCode(), kStatusResourceGone);
        device.insert(status);
    }
    task->setAttribute(kSampleClockRate, 10'000, status);
    acquire(*task);

    // Unnoticed, between two runs.
    device.remove();
    // The task is committed at this point, and what it holds belongs to the device from before the
    // removal. The next start has to find that out by itself.
    device.insert(status);
    acquire(*task);
}

TEST_P(TaskOnBoard, WhoWaitsForAnEndlessRunHearsOfItsDevice) {
    // On demand there is no last sample, so only the removal can end this wait.
    task->setAttribute(kSampleTimingType, kOnDemand, status);
    EXPECT_EQ(interruptWait(false, [&] { EXPECT_EQ(device.remove(), 0u); }), kStatusCancelled);
}

TEST_P(TaskOnBoard, DestroyedInAnyStateItLeavesNothingBehind) {
    IkelmObject* root = nullptr;
    kelmGetConfiguration(u"", 0, &root);
    const IkelmObjectEZPtr store = IkelmObjectEZPtr::adopt(root);
    const IkelmObjectEZPtr board = store.openObject(device.getGUID(), status);
    // Adding and releasing a reference leaves the count as it was, and release answers it. The
    // comma keeps the two in this order.
    const auto countReferences = [&] {
        return std::pair((store.get()->addReference(), store.get()->release()),
                         (board.get()->addReference(), board.get()->release()));
    };
    const auto before = countReferences();
    // Each step takes a new task to another state. The task is a temporary that dies at the end of
    // its statement, so the count after it shows what its destructor left.
    for (const auto step :
         {&tTask::stop, &tTask::abort, &tTask::verify, &tTask::reserve, &tTask::commit, &tTask::start}) {
        (makeTask().get()->*step)(status);
        EXPECT_EQ(countReferences(), before);
    }
    acquire(*task);
}

TEST_P(TaskOnBoard, AllWhoWaitLearnTheEndOfTheirRunThoughTheNextHasBegun) {
    set(kSampleMode, kContinuous);
    for (u32 round = 0; round < 10; ++round) {
        task->start(status);
        const auto wait = [&] {
            tStatus2 own;
            // The wait began in the run that is aborted, so it must answer 1 and cancelled, even
            // if the thread wakes only after the next run has started.
            EXPECT_EQ(task->waitUntilDone(20, own), 1u);
            EXPECT_EQ(own.code, kStatusCancelled);
        };
        tWorker first(wait), second(wait);
        tThreadUtility::sleep(1);
        task->abort(status);
        // Follows the abort at once, so that the new run may begin before either thread has woken.
        task->start(status);
        first.waitForEnd();
        second.waitForEnd();
        // The end of the old run must not pass for that of the new one, which is still going.
        ASSERT_EQ(task->waitUntilDone(0, status), 0u);
        task->stop(status);
    }
}

TEST_P(TaskOnBoard, AnAbortMayComeAtAnyMoment) {
    task->setAttribute(kSampleMode, kContinuous, status);
    std::atomic<bool> isOver = false;
    tWorker aborter([&] {
        for (u32 round = 0; round < 100; ++round) {
            tThreadUtility::sleep(round % 4);
            tStatus2 own;
            task->abort(own);
            // An abort may bring a warning, as for a record cut short, but not an error.
            EXPECT_GE(own.code, 0);
        }
        isOver = true;
    });
    for (u32 round = 0; !isOver; ++round) {
        std::array<f64, 20> volts;
        // Starts the task again if an abort has ended it, so aborts fall into starts as well as
        // into reads.
        task->read(volts.data(), 10, kPatience, status);
        const i32 code = takeCode();
        EXPECT_TRUE(code == 0 || code == kStatusCancelled) << code;
        // Rounds 0, 3 and 6 set 10,000, 10,001 and 10,000 Hz, so each time there is a real change
        // and the next read has to compile while aborts go on.
        if (round % 3 == 0) {
            task->stop(status);
            task->setAttribute(kSampleClockRate, 10'000 + round % 2, status);
        }
    }
    aborter.waitForEnd();
    task->stop(status);
    task->setAttribute(kSampleMode, kFinite, status);
    acquire(*task);
}

TEST_P(TaskOnBoard, ALackOfMemoryAtAnyStepLeavesItUsable) {
    bool hasFailed = true;
    // Each round lets one more allocation succeed, so the failure moves through every step in turn
    // until a round needs no more than it is allowed.
    for (u32 allowed = 0; hasFailed; ++allowed) {
        SCOPED_TRACE(allowed);
        task = makeTask();
        {
            // Lives only in this block, so the second start has memory again and must succeed on
            // the same task, even if the third channel was not created. After the round without a
            // failure, it meets a task that already runs.
            const nKvHostSim::tAllocationLimit limit(allowed);
            task->createChannel(u"third", u"Dev1/ai2", status);
            task->start(status);
        }
        hasFailed = status.code < 0;
        ASSERT_EQ(takeCode(), hasFailed ? kStatusNoMemory : 0);
        task->start(status);
        ASSERT_EQ(takeCode(), 0);
        task.reset();
    }
}

TEST_P(TaskOnBoard, ThisMachineHasSeveralNames) {
    std::array<char, 256> own{};
    // The last byte is kept out of reach and stays zero, because gethostname need not terminate a
    // name that it cuts.
    gethostname(own.data(), own.size() - 1);
    for (const std::string_view name : {"localhost", "127.0.0.1", static_cast<const char*>(own.data())}) {
        task = std::make_unique<tTask>(std::u16string(name.begin(), name.end()), status);
        task->createChannel({}, u"Dev1/ai0", status);
        EXPECT_EQ(task->getHostKind(), 0u);
        f64 volts = 0;
        EXPECT_EQ(task->read(&volts, 1, kPatience, status), 1u) << name;
        EXPECT_NEAR(volts, 2.5, kVoltsPerCode);
    }
}

TEST_P(TaskOnBoard, RefusalsLeaveItAsItWas) {
    task->setAttribute(kSampleMode, kRising, status);
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
    task->setAttribute(kSampleClockRate, std::nan(""), status);
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
    // The task has input channels only, so an output attribute is unknown to it.
    task->setAttribute(kAOMaximum, 5, status);
    EXPECT_EQ(takeCode(), kStatusUnknownAttribute);
    task->setAttribute(kAIRangeHigh, 5, u"nobody", status);
    EXPECT_EQ(takeCode(), kStatusUnknownAttribute);
    // Names of channels are compared without regard to case, so this one is taken already.
    task->createChannel(u"LEVEL", u"Dev1/ai2", status);
    EXPECT_EQ(takeCode(), kStatusInconsistent);
    task->createChannel(u"", u"Dev9/ai0", status);
    EXPECT_EQ(takeCode(), kStatusNotInStore);
    task->createChannel(u"", u"Dev1/ai9", status);
    // The description is read first, since takeCode empties the status.
    EXPECT_NE(task->describe(status).find(u"Device: Dev1"), std::u16string::npos);
    EXPECT_EQ(takeCode(), kStatusNoSuchChannel);

    // The setter accepts a count of 1, and only the start refuses it. The task stays edited, so
    // the reset below can mend it without a stop.
    task->setAttribute(kSamplesPerChannel, 1, status);
    task->start(status);
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
    EXPECT_EQ(task->getState(), tTask::kEdited);
    task->resetAttribute(kSamplesPerChannel, {}, status);

    task->start(status);
    task->setAttribute(kSampleClockRate, 500, status);
    EXPECT_EQ(takeCode(), kStatusNotWhileRunning);
    task->resetAttribute(kAIRangeHigh, u"level", status);
    EXPECT_EQ(takeCode(), kStatusNotWhileRunning);
    task->createChannel(u"", u"Dev1/ai2", status);
    EXPECT_EQ(takeCode(), kStatusNotWhileRunning);
    task->removeChannel(u"level", status);
    EXPECT_EQ(takeCode(), kStatusNotWhileRunning);
    EXPECT_NEAR(acquire(*task), 0.1, 0.005);
}

TEST_P(TaskOnBoard, TellsWhatAnEverydayMistakeIsAbout) {
    const auto create = [&](const char16_t* channel) { task->createChannel(u"", channel, status); };
    // Each entry pairs a mistake with its code and the line that names its subject. The rival in
    // the last one holds the device while the task starts, and lets go when its function ends.
    const struct {
        std::function<void()> make;
        i32 code;
        std::string subject;
    } mistakes[] = {
        {[&] { create(u"Dv1/ai0"); }, kStatusNotInStore, "Device: Dv1"},
        {[&] { create(u"Dev1/a0"); }, kStatusNoSuchChannel, "Device: Dev1; Physical channel: a0"},
        {[&] { create(u"Dev1/ctr0"); }, kStatusObjectMissing, "Device: Dev1; Physical channel: ctr0"},
        {[&] { task->write(std::array{1.0, 1.0}.data(), 1, 0, status); }, kStatusNotSupported,
         "Channel: level; Channel: DEV1/AI1"},
        {[&] { tTask(u"", status).start(status); }, kStatusInconsistent, "Number of channels: 0"},
        {[&] {
             tTask rival(u"", status);
             rival.createChannel(u"", u"Dev1/ai0", status);
             rival.start(status);
             task->start(status);
         },
         kStatusHeldByOther, "Device: Dev1"},
    };
    for (const auto& mistake : mistakes) {
        mistake.make();
        // The text begins with the words for the code, then a line with its number; what stands in
        // the parentheses is left open. The subject must be the whole last line.
        const std::string code = "\nError " + std::to_string(mistake.code) + " (";
        EXPECT_TRUE(describe().starts_with(std::string(describeStatusCode(mistake.code)) + code))
            << describe();
        EXPECT_TRUE(describe().ends_with(")\n" + mistake.subject)) << describe();
        EXPECT_EQ(takeCode(), mistake.code);
    }
    EXPECT_EQ(describe(), "");
}

TEST_P(TaskOnBoard, AnExportedConfigurationCanBeImported) {
    task->setAttribute(kOverwriteMode, kOverwrite, status);
    task->setAttribute(kSampleClockRate, 3000, status);
    task->setAttribute(kAIRangeHigh, 3, status);
    task->setAttribute(kAICustomScaleName, u"Psi", u"level", status);
    // Verifying may coerce the rate, but the export must carry the 3000 that was asked for. The
    // divisor is set afterwards and must be exported too.
    task->verify(status);
    task->setAttribute(kSampleClockDivisor, 6000, status);
    nKvBroker100::tBufferObjectWriter writer;
    task->exportConfiguration(writer, status);

    tTask copy(u"", status);
    copy.createChannel(u"level", u"Dev1/ai0", status);
    copy.createChannel(u"", u"Dev1/ai1", status);
    nKvBroker100::tBufferObjectReader reader(writer.getBytes());
    // The first group holds the attributes of the task and has no name; the two others are
    // channels and begin with theirs. An id of 0 ends each group.
    for (u32 group = 0; group < 3; ++group) {
        const tName channel = group == 0 ? tName() : tName(reader.readWideString(&status.code));
        while (const i32 id = reader.readI32(&status.code))
            ASSERT_TRUE(importExported(copy.findAttribute(id, channel, status), id, reader, status)) << id;
    }
    EXPECT_EQ(reader.getBytesLeft(), 0u);
    EXPECT_EQ(copy.getAttribute(kOverwriteMode, {}, status), kOverwrite);
    EXPECT_EQ(copy.getAttribute(kSampleClockRate, {}, status), 3000);
    EXPECT_EQ(copy.getAttribute(kSampleClockDivisor, {}, status), 6000u);
    // The range was set without naming a channel, so it reached this one too. The group came under
    // DEV1/AI1 and still found the channel made as Dev1/ai1.
    EXPECT_EQ(castToAttribute<f64>(copy.findAttribute(kAIRangeHigh, u"Dev1/ai1", status))->getUserValue(), 3);
    EXPECT_EQ(copy.getAttribute(kAICustomScaleName, u"level", status).str(), u"Psi");
}

}  // namespace
}  // namespace nTest
