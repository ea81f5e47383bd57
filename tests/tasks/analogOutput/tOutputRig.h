/*
 * Builds an analog-output task on a simulated board, feeds it a computed waveform and checks what
 * the board then put out. The constructor and renewTask create the channels and fix the list of
 * outputs, on which writing and checking both rely. A run goes through setClock and startWith,
 * then finish for a finite run or stop for an endless one. Both hand back the times of the
 * updates, which getSpacings condenses.
 */
#pragma once

#include <algorithm>

#include <cmath>

#include "kvvaror/settings/aoSettings.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"
#include "support/waveforms.h"

namespace nTest {

using namespace nSylR100;
using nSimulation::tLines;

// An analog-output task from attributes. Its channels are named "ao0", "ao1", ... and take -10 to 10 V.
class tOutputRig : public tTaskRig {
  public:
    explicit tOutputRig(std::string_view model = "R754", const std::vector<u32>& outputs = {1, 0})
        : tTaskRig(model) {
        renewTask(outputs);
    }

    void renewTask(std::vector<u32> outputs) {
        task = makeTask();
        for (const u32 output : outputs) {
            // One character is added to '0', so outputs must lie between 0 and 9.
            const std::u16string name = std::u16string(u"ao") + char16_t(u'0' + output);
            task->createChannel(name, u"Dev1/" + name, status);
        }
        set(kAOMinimum, -10);
        set(kAOMaximum, 10);
        // Moved after the loop, which still reads the list.
        waveform.outputs = std::move(outputs);
    }
    // No updates: until it is stopped.
    void setClock(f64 rate, u32 bufferSize, u64 updates = 0) {
        set(kSampleTimingType, kSampleClock);
        set(kSampleClockRate, rate);
        set(kOutputBufferSize, bufferSize);
        set(kSampleMode, updates != 0 ? kFinite : kContinuous);
        // The reset keeps an endless run from inheriting the count of an earlier finite one.
        if (updates != 0)
            set(kSamplesPerChannel, updates);
        else
            reset(kSamplesPerChannel);
    }

    // The division turns values into samples per channel: 8 values for two outputs are 4 samples
    // each. The list of outputs must not be empty.
    u32 write(const std::vector<f64>& volts, u32 timeout = kPatience) {
        return task->write(volts.data(), static_cast<u32>(volts.size() / waveform.outputs.size()), timeout,
                           status);
    }
    void startWith(u32 updates) {
        EXPECT_EQ(write(waveform.getVolts(0, updates)), updates) << describe();
        // Discards earlier updates, so that stop checks those of this run.
        board.takeUpdates();
        task->start(status);
        EXPECT_EQ(status.code, 0) << describe();
    }
    // Waits for the end of a finite run, and answers when each update came.
    std::vector<u64> finish(u64 period = ~u64{0}) {
        EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
        return stop(period);
    }
    std::vector<u64> stop(u64 period = ~u64{0}) {
        task->stop(status);
        EXPECT_EQ(status.code, 0) << describe();
        return waveform.check(board.takeUpdates(), period);
    }
    // The distances between them, each named once for as long as it holds.
    static std::vector<u64> getSpacings(const std::vector<u64>& times) {
        // Times 0, 10, 20, 35, 45 give 10, 15, 10; fewer than two times give an empty list.
        std::vector<u64> spacings;
        for (std::size_t index = 1; index < times.size(); ++index)
            if (spacings.empty() || spacings.back() != times[index] - times[index - 1])
                spacings.push_back(times[index] - times[index - 1]);
        return spacings;
    }

    i32 getCode(u32 output) {
        return static_cast<i32>(std::lround(board.getOutput(output) * waveform.codesPerVolt));
    }
    bool isOlder() const { return device.getDescriptor().qrtRecord != nullptr; }

    tWaveform waveform{device.getDescriptor(), {}};
};

inline constexpr const char* kModelsWithOutputs[]{"R754", "R784", "R740", "R741", "R745", "R750"};

}  // namespace nTest
