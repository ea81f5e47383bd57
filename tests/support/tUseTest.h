/*
 * Runs a test once for each row of a table that pairs a kind of task with a board model and a
 * transfer mechanism. The fixture builds its rig for the row's model; describeAnew then makes a
 * fresh task, and calls addClock if the row is a timed one. Timed digital lines wait for an
 * outside clock, which a test supplies with clockLines once the task runs.
 */
#pragma once

#include <ostream>

#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {

// The values serve as indexes into the channel names and the transfer mechanisms below, so a new
// kind or another order must be carried over there.
enum tKind { kVoltsIn, kVoltsOut, kLinesIn, kLinesOut, kPulses };
inline constexpr i32 kOnDemandOnly = 0;

struct tUse {
    const char *name, *model;
    tKind kind;
    i32 mechanism;
};

// googletest finds this by its name and prints a parameter with it, for example as InputByDMAR754,
// instead of as raw bytes.
inline void PrintTo(const tUse& use, std::ostream* out) {
    *out << use.name << use.model;
}

inline constexpr tUse kUses[] = {
    {"InputByDMA", "R754", kVoltsIn, kDMA},
    {"InputByDMA", "R752", kVoltsIn, kDMA},
    {"InputByInterrupts", "R784", kVoltsIn, kInterrupts},
    {"InputByInterrupts", "R745", kVoltsIn, kInterrupts},
    {"InputOnDemand", "R754", kVoltsIn, kOnDemandOnly},
    {"InputOnDemand", "R740", kVoltsIn, kOnDemandOnly},
    {"OutputByDMA", "R754", kVoltsOut, kDMA},
    {"OutputByDMA", "R745", kVoltsOut, kDMA},
    {"OutputByInterrupts", "R784", kVoltsOut, kInterrupts},
    {"OutputByInterrupts", "R750", kVoltsOut, kInterrupts},
    {"OutputOnDemand", "R754", kVoltsOut, kOnDemandOnly},
    {"OutputOnDemand", "R740", kVoltsOut, kOnDemandOnly},
    {"LinesInByDMA", "R754", kLinesIn, kDMA},
    {"LinesInByInterrupts", "R745", kLinesIn, kInterrupts},
    {"LinesInOnDemand", "R754", kLinesIn, kOnDemandOnly},
    {"LinesInOnDemand", "R740", kLinesIn, kOnDemandOnly},
    {"LinesOutByDMA", "R745", kLinesOut, kDMA},
    {"LinesOutByInterrupts", "R754", kLinesOut, kInterrupts},
    {"LinesOutOnDemand", "R754", kLinesOut, kOnDemandOnly},
    {"LinesOutOnDemand", "R745", kLinesOut, kOnDemandOnly},
    {"Pulses", "R784", kPulses, kOnDemandOnly},
};

// A test that runs for each kind of task.
class tUseTest : public testing::TestWithParam<tUse>, public tTaskRig {
  protected:
    static constexpr u32 kSamples = 8;

    // The base class is constructed before the member use, so the model has to come from GetParam.
    tUseTest() : tTaskRig(GetParam().model) {}

    void describeAnew() {
        task = makeTask();
        // In the order of tKind. Both kinds of lines have the same name, so the channel type set
        // below is what tells input from output.
        const tName names[] = {u"Dev1/ai0", u"Dev1/ao0", u"Dev1/port0/line0:3", u"Dev1/port0/line0:3",
                               u"Dev1/freqout"};
        task->createChannel(channel, names[use.kind], status);
        // A second channel, so that a scan holds two values and a mix-up of channels can show.
        if (use.kind == kVoltsIn)
            task->createChannel({}, u"Dev1/ai1", status);
        if (use.kind == kLinesIn || use.kind == kLinesOut)
            set(kChannelType, use.kind == kLinesIn ? kDigitalInput : kDigitalOutput);
        if (use.kind == kVoltsOut)
            set(kAOMaximum, 10);
        if (use.kind == kPulses) {
            set(kCOFrequency, 1e4);
            set(kCOOutputTerminal, u"PFI7");
        }
        if (use.mechanism != kOnDemandOnly)
            addClock();
    }

    void addClock() {
        set(kSampleTimingType, kSampleClock);
        set(kSampleClockRate, 100'000);
        set(kSampleMode, kFinite);
        set(kSamplesPerChannel, kSamples);
        // Must follow the general settings, two of which it changes: the lines run continuously
        // and on the clock from PFI1.
        if (use.kind == kLinesIn || use.kind == kLinesOut) {
            set(kSampleMode, kContinuous);
            set(kSampleClockSource, u"/Dev1/PFI1");
        }
        if (isOutput)
            set(kOutputBufferSize, kSamples);
        // Indexed by kind. kPulses has no entry, which holds as long as its rows are on demand and
        // never get here.
        const nKvExpert200::tAttributeId<i32> mechanisms[] = {kAITransferMechanism, kAOTransferMechanism,
                                                              kDITransferMechanism, kDOTransferMechanism};
        set(mechanisms[use.kind], use.mechanism);
    }

    // Timed lines have PFI1 for their clock.
    void clockLines() {
        if (use.mechanism == kOnDemandOnly || use.kind == kVoltsIn || use.kind == kVoltsOut)
            return;
        // Sixteen levels of 10 microseconds, high first, make 8 rising edges if the line was low
        // before: one for each sample, 20 microseconds apart.
        for (u32 edge = 0; edge < 2 * kSamples; ++edge) {
            board.setLine(nSimulation::tLines::kPFI, 1, edge % 2 == 0);
            time.advance(10 * kMicrosecond);
        }
    }

    const tUse use = GetParam();
    const bool isOutput = use.kind == kVoltsOut || use.kind == kLinesOut;
    // How many values a channel has to move: one on demand, a full set with a clock.
    const u32 count = use.mechanism == kOnDemandOnly ? 1 : kSamples;
    const tName channel = u"first";
};

}  // namespace nTest
