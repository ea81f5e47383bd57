#include <benchmark/benchmark.h>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp_task/task.h"

// Samples on the whole way from the application through a task and by DMA to the simulated board, as codes
// and as volts. Time is virtual, so that the board's rate is no limit.
namespace {

using namespace nAcquisition;
using namespace nKvAttributes;

constexpr u32 kUpdates = 10'000;  // of each write
constexpr u32 kSamples = 2 * kUpdates;

void generate(benchmark::State& state, bool isRaw) {
    const nKvHostSim::tVirtualTime time;
    const tLoadedModule module;
    tStatus2 status;
    tSimulatedDevice device(*getSimulatedBoards().front(), status);
    nKvExpert200::tTask task(u"", status);
    for (const char16_t* const output : {u"Dev1/ao0", u"Dev1/ao1"})
        task.createChannel({}, output, status);
    task.setAttribute(kAOMinimum, -10, status);
    task.setAttribute(kAOMaximum, 10, status);
    task.setAttribute(kSampleTimingType, kSampleClock, status);
    task.setAttribute(kSampleClockRate, 1e6, status);
    task.setAttribute(kOutputBufferSize, 4 * kUpdates, status);
    task.setAttribute(kRegenerationMode, kDoNotRegenerate, status);
    task.setAttribute(kWriteWaitMode, kWaitSleep, status);

    const std::vector<i16> codes(kSamples, 16222);
    const std::vector<f64> volts(kSamples, 5);
    task.write(volts.data(), kUpdates, 0, status);
    task.start(status);
    for (auto _ : state) {
        if (isRaw)
            task.writeRaw(codes.data(), kUpdates, 1000, status);
        else
            task.write(volts.data(), kUpdates, 1000, status);
    }
    task.stop(status);
    if (status.code != 0)
        state.SkipWithError(std::to_string(status.code).c_str());
    state.SetItemsProcessed(state.iterations() * kSamples);
}

BENCHMARK_CAPTURE(generate, codes, true)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(generate, volts, false)->MeasureProcessCPUTime()->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
