// A task is what its attributes say, whatever they said before and whatever was refused on the way.
#include <random>

#include "support/tInputRig.h"

namespace nTest {
namespace {

// Choice 0 is the default.
struct tKnob {
    template <class T>
    tKnob(nKvExpert200::tAttributeId<T> id, std::vector<std::type_identity_t<T>> values)
        : id(id),
          choices(static_cast<u32>(values.size()) + 1),
          turn([=](tTask& task, u32 choice, tStatus2& status) {
              choice == 0 ? task.resetAttribute(id, {}, status)
                          : task.setAttribute(id, values[choice - 1], status);
          }),
          agree([=](tTask& one, tTask& other) {
              tStatus2 absent;
              return one.getAttribute(id, {}, absent) == other.getAttribute(id, {}, absent);
          }) {}

    i32 id;
    u32 choices;
    std::function<void(tTask&, u32 choice, tStatus2&)> turn;
    std::function<bool(tTask&, tTask&)> agree;
};

std::vector<tKnob> listKnobs() {
    return {
        {kSampleTimingType, {kSampleClock}},
        {kSampleMode, {kFinite, kFinite, kHardwareTimedSinglePoint}},
        {kSamplesPerChannel, {2, 33, 5001, 1'500'000}},
        {kSampleClockRate, {100, 21'000, 30'000}},
        {kSampleClockDivisor, {700}},
        {kSampleClockSource, {u"PFI2"}},
        {kSampleClockDestinations, {{u"PFI7"}}},
        {kStartTriggerType, {kDigitalEdge, kAnalogEdge}},
        {kStartTriggerAnalogSource, {u"ai0", u"ai1"}},
        {kStartTriggerLevel, {0.5, 3}},
        {kReferenceTriggerType, {kDigitalEdge, kAnalogEdge}},
        {kPreTriggerSamples, {20}},
        {kPauseTriggerType, {kDigitalLevel}},
        {kAITransferMechanism, {kDMA, kInterrupts, kProgrammedIO}},
        {kAITransferCondition,
         {kFIFOHalfFull, kFIFOFull, kInputCondition10238, kAfterAcquisition, kCustomThreshold}},
        {kAITransferThreshold, {7}},
        {kInputTransferGranule, {1, 50}},
        {kInputBufferSize, {0, 10'000}},
        {kOverwriteMode, {kOverwrite, kDoNotOverwrite}},
        {kReadWaitMode, {kWaitBlocking, kWaitYield, kWaitSleep}},
        {kAIMaximum, {1.5, 60}},
        {kAIMinimum, {-0.5}},
        {kAIRangeHigh, {5}},
        {kAIFilterEnable, {1}},
        {kAIUserOffset, {3}},
    };
}

struct History : testing::TestWithParam<const char*>, tInputRig {
    History() : tInputRig(GetParam(), 2) {}

    bool isTurned(std::initializer_list<i32> ids) const {
        return std::ranges::any_of(
            ids, [&](i32 id) { return chosen[std::ranges::find(knobs, id, &tKnob::id) - knobs.begin()]; });
    }
    void turnOne() {
        const std::size_t index = random() % 5 == 0 ? 0 : random() % knobs.size();
        const bool resets = index == 0 ? random() % 6 == 0 : random() % 3 != 0 && index > 3;
        const u32 choice = resets ? 0 : 1 + random() % (knobs[index].choices - 1);
        tStatus2 refused;
        knobs[index].turn(*task, choice, refused);
        if (refused.code == 0)
            chosen[index] = choice;
    }
    void expectRun() {
        const bool isFinite = get(kSampleMode) == kFinite;
        const bool isTimed = get(kSampleTimingType) == kSampleClock;
        const u32 scans = isTimed ? std::min<u32>(get(kSamplesPerChannel), isFinite ? 33 : 10) : 1;
        device.restartInputs();
        task->start(status);
        ASSERT_GE(takeCode(), 0);
        if (!isTurned({kStartTriggerType, kReferenceTriggerType, kPauseTriggerType, kSampleClockSource,
                       kAIMaximum, kAIMinimum, kAIRangeHigh}) &&
            get(kSampleClockRate) >= 1000) {
            EXPECT_EQ(readRaw(scans, 60'000), getScans(0, scans)) << describe();
        }
        task->stop(status);
        EXPECT_GE(takeCode(), 0);
    }

    const std::vector<tKnob> knobs = listKnobs();
    std::vector<u32> chosen = std::vector<u32>(knobs.size());
    std::mt19937 random{1};
};
INSTANTIATE_TEST_SUITE_P(, History, testing::Values("R754", "R784", "R740", "R745", "R753", "R773"));

TEST_P(History, LeavesNoTrace) {
    u32 runs = 0;
    for (u32 step = 0; step < 120 && !HasFailure(); ++step) {
        turnOne();
        const i32 code = verify();
        std::unique_ptr<tTask> led = std::move(task);
        renewTask(2);
        std::string trace = "step " + std::to_string(step);
        for (std::size_t index = 0; index < knobs.size(); ++index) {
            if (chosen[index] == 0)
                continue;
            knobs[index].turn(*task, chosen[index], status);
            trace += ", " + std::to_string(knobs[index].id) + ": " + std::to_string(chosen[index]);
        }
        SCOPED_TRACE(trace);
        const i32 fresh = verify();
        EXPECT_EQ(std::min(code, 0), std::min(fresh, 0));
        std::swap(task, led);
        if (code < 0 || fresh < 0)
            continue;
        ++runs;
        EXPECT_EQ(listBlocks(*task), listBlocks(*led));
        for (const tKnob& knob : knobs)
            EXPECT_TRUE(knob.agree(*task, *led)) << knob.id;
        expectRun();
    }
    EXPECT_GT(runs, 10u);
}

}  // namespace
}  // namespace nTest
