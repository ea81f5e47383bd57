#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp_task/task.h"

// What it costs to set a task up, by the number of its channels: each further channel should add the same.
// The counters are the steps, in microseconds of the processor and each the least of all rounds, so that they
// hold on a busy machine. From the commit on they include the work of the simulated board.
namespace {

using namespace nAcquisition;
using namespace nKvAttributes;
using nKvExpert200::tName;
using nKvExpert200::tTask;

struct tKind {
    const char* model;
    const char* prefix;  // of the physical channels, before their number
    void (*setChannel)(tTask& task, const tName& channel, tStatus2& status);
    const char16_t* clock;  // null: on demand; empty: the function's own
};

void setInputLimits(tTask& task, const tName& channel, tStatus2& status) {
    task.setAttribute(kAIMinimum, -2.0, channel, status);
    task.setAttribute(kAIMaximum, 2.0, channel, status);
}

void setOutputLimits(tTask& task, const tName& channel, tStatus2& status) {
    task.setAttribute(kAOMinimum, -2.0, channel, status);
    task.setAttribute(kAOMaximum, 2.0, channel, status);
}

void makeInput(tTask& task, const tName& channel, tStatus2& status) {
    task.setAttribute(kChannelType, kDigitalInput, channel, status);
}

f64 getProcessorMicroseconds() {
    timespec now;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return now.tv_sec * 1e6 + now.tv_nsec / 1e3;
}

void setUp(benchmark::State& state, const tKind& kind) {
    const nKvHostSim::tVirtualTime time;
    const tLoadedModule module;
    tStatus2 status;
    const tSimulatedDevice device(findSimulatedBoard(kind.model), status);
    std::vector<tName> channels;
    for (i64 number = 0; number < state.range(0); ++number) {
        const std::string name = kind.prefix + std::to_string(number);
        channels.emplace_back(std::u16string(name.begin(), name.end()));
    }

    const auto measure = [&](const char* name, auto step) {
        const f64 begin = getProcessorMicroseconds();
        step();
        const f64 spent = getProcessorMicroseconds() - begin;
        f64& least = state.counters.try_emplace(name, spent).first->second.value;
        least = std::min(least, spent);
    };
    for (auto _ : state) {
        tTask task(u"", status);
        measure("1.create", [&] {
            for (const tName& channel : channels)
                task.createChannel({}, channel, status);
        });
        measure("2.set", [&] {
            for (const tName& channel : channels)
                kind.setChannel(task, channel, status);
            if (kind.clock != nullptr) {
                task.setAttribute(kSampleTimingType, kSampleClock, status);
                task.setAttribute(kSampleClockRate, 1000, status);
                if (*kind.clock != 0)
                    task.setAttribute(kSampleClockSource, kind.clock, status);
            }
        });
        measure("3.verify", [&] { task.verify(status); });
        measure("4.commit", [&] { task.commit(status); });
        measure("5.start", [&] { task.start(status); });
        task.stop(status);

        // A compile would file new copies of the blocks.
        const auto filed = task.getFiledSettings();
        measure("6.restart", [&] { task.start(status); });
        if (status.code != 0)
            return state.SkipWithError(std::to_string(status.code).c_str());
        if (task.getFiledSettings() != filed)
            return state.SkipWithError("a start without a change has compiled");
    }
}

// Each up to the most that a board has.
BENCHMARK_CAPTURE(setUp, inputsOfNewer, tKind{"R754", "Dev1/ai", setInputLimits, u""})
    ->RangeMultiplier(2)
    ->Range(1, 4);
BENCHMARK_CAPTURE(setUp, inputsOfOlder, tKind{"R753", "Dev1/ai", setInputLimits, u""})
    ->RangeMultiplier(2)
    ->Range(1, 8);
BENCHMARK_CAPTURE(setUp, outputs, tKind{"R754", "Dev1/ao", setOutputLimits, nullptr})
    ->RangeMultiplier(2)
    ->Range(1, 2);
BENCHMARK_CAPTURE(setUp, clockedLines, tKind{"R754", "Dev1/line", makeInput, u"PFI0"})
    ->RangeMultiplier(2)
    ->Range(1, 8);
BENCHMARK_CAPTURE(setUp, staticLines, tKind{"R754", "Dev1/line", makeInput, nullptr})
    ->RangeMultiplier(2)
    ->Range(1, 24);

}  // namespace

BENCHMARK_MAIN();
