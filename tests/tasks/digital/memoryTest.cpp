// Every allocation of the life of a digital or frequency-output task is refused once, each in a life of its
// own. The step that meets the refusal is repeated, and the life must go on as if nothing had been.
#include "support/allocations.h"
#include "tLineRig.h"

namespace nTest {
namespace {

struct tShortOfMemory : testing::TestWithParam<std::string>, tLineRig {
    tShortOfMemory() : tLineRig(GetParam()) {}

    template <class Life>
    void refuseEach(Life life) {
        for (u64 first = 0; !HasFailure(); ++first) {
            SCOPED_TRACE(first);
            granted = first;
            isEnding = false;
            task = makeTask();
            life();
            step([&](tStatus2&) { task.reset(); });
            if (granted)
                return;
        }
    }

    // Only the task's own allocations count, not those of the test between the steps.
    template <class Step>
    void step(Step run, const std::source_location& place = std::source_location::current()) {
        if (granted) {
            tStatus2 own;
            {
                const u64 before = countAllocations();
                const tRefusedAllocation refusal(*granted);
                run(own);
                if (refusal.hasHappened())
                    granted.reset();
                else
                    *granted -= countAllocations() - before;
            }
            EXPECT_TRUE(own.code == (granted ? 0 : kStatusNoMemory) || (isEnding && own.code == 0))
                << own.code << " in line " << place.line();
            if (own.code == 0)
                return;
        }
        run(status);
        EXPECT_EQ(takeCode(), 0) << "in line " << place.line();
    }

    void end(bool aborts) {
        isEnding = true;
        step([&](tStatus2& own) {
            if (aborts)
                task->abort(own);
            else
                task->stop(own);
        });
        step([&](tStatus2& own) { task->unreserve(own); });
    }

    std::optional<u64> granted;  // nothing once the refusal has come
    bool isEnding = false;       // a destructor tells nobody, and an abort ends a run also without its event
};

struct StaticLinesShortOfMemory : tShortOfMemory {};
INSTANTIATE_TEST_SUITE_P(Models, StaticLinesShortOfMemory, testing::Values("R740", "R745"), nameOfModel);

TEST_P(StaticLinesShortOfMemory, DriveAndLetGo) {
    const tName lines = u"Dev1/port0/line0:1";
    f64 value = 0;
    setLevels(1);
    refuseEach([&] {
        f64 found = -1;
        value = 3 - value;
        step([&](tStatus2& own) { task->createChannel({}, lines, own); });
        step([&](tStatus2& own) { task->setAttribute(kChannelType, kDigitalOutput, own); });
        step([&](tStatus2& own) { task->write(&value, 1, kPatience, own); });
        step([&](tStatus2& own) { task->read(&found, 1, kPatience, own); });
        EXPECT_EQ(found, value);
        step([&](tStatus2& own) { task->setAttribute(kDOTristate, 1u, own); });
        EXPECT_EQ(getLevels(), 1u);
        end(false);
    });
}

// From the verified task on; the two generations take turns at the mechanisms.
struct TimedLinesShortOfMemory : tShortOfMemory {
    void begin(i32 type) {
        const bool isByDMA = (GetParam() == "R754") == (type == kDigitalOutput);
        task = makeTimed(type, isByDMA ? kDMA : kInterrupts, 0);
        task->verify(status);
    }
};
INSTANTIATE_TEST_SUITE_P(Models, TimedLinesShortOfMemory, testing::Values("R754", "R745"), nameOfModel);

TEST_P(TimedLinesShortOfMemory, Output) {
    refuseEach([&] {
        const f64 values[]{5, 10, 3};
        begin(kDigitalOutput);
        step([&](tStatus2& own) {
            task->unreserve(own);  // drops what an earlier attempt has written
            task->write(values, 3, kPatience, own);
            task->start(own);
        });
        board.takeDigitalOutput();
        tick(4);
        EXPECT_EQ(board.takeDigitalOutput(), (tBytes{5, 10, 3, 5}));
        end(true);
    });
}

TEST_P(TimedLinesShortOfMemory, Input) {
    refuseEach([&] {
        tValues values(2);
        begin(kDigitalInput);
        step([&](tStatus2& own) { task->start(own); });
        for (const u32 levels : {0x50, 0xA0}) {
            setLevels(levels);
            tick(1);
        }
        step([&](tStatus2& own) { task->read(values.data(), 2, kPatience, own); });
        EXPECT_EQ(values, (tValues{5, 10}));
        end(false);
    });
}

struct FrequencyOutputShortOfMemory : tShortOfMemory {};
INSTANTIATE_TEST_SUITE_P(Models, FrequencyOutputShortOfMemory, testing::Values("R784"), nameOfModel);

TEST_P(FrequencyOutputShortOfMemory, PulsesFromStartToStop) {
    const tName wave = u"Dev1/freqout", pin = u"PFI7";
    const auto countPulses = [&] {
        board.takePulses(tLines::kPFI, 7);
        time.advance(kMillisecond);
        return board.takePulses(tLines::kPFI, 7);
    };
    refuseEach([&] {
        step([&](tStatus2& own) { task->createChannel({}, wave, own); });
        step([&](tStatus2& own) {
            task->setAttribute(kCOFrequency, 1e4, own);
            task->setAttribute(kCOOutputTerminal, pin, own);
            task->start(own);
        });
        EXPECT_EQ(countPulses(), 10u);
        end(false);
        EXPECT_EQ(countPulses(), 0u);
    });
}

}  // namespace
}  // namespace nTest
