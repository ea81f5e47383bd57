#include <benchmark/benchmark.h>

#include <cstring>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp_task/task.h"

// Samples on the whole way from the simulated board through a task to the application, as codes and as volts,
// and the same samples copied once. Time is virtual, so that the board's rate is no limit.
namespace {

using namespace nAcquisition;
using namespace nKvAttributes;

constexpr u32 kChannels = 4;
constexpr u32 kScans = 10'000;  // of each read
constexpr u32 kSamples = kScans * kChannels;

void acquire(benchmark::State& state, i32 mechanism, bool isRaw) {
    constexpr u64 kAccessTime = 10;  // nanoseconds, for interrupts at the board's full rate
    const nKvHostSim::tVirtualTime time(kAccessTime);
    const tLoadedModule module;
    tStatus2 status;
    tSimulatedDevice device(*getSimulatedBoards().front(), status);
    for (u32 channel = 0; channel < kChannels; ++channel)
        device.getBoard().setInput(channel, 1);  // costs nothing to convert
    device.getBoard().setRamp(true);
    nKvExpert200::tTask task(u"", status);
    for (const char16_t* const input : {u"Dev1/ai0", u"Dev1/ai1", u"Dev1/ai2", u"Dev1/ai3"})
        task.createChannel({}, input, status);
    task.setAttribute(kSampleTimingType, kSampleClock, status);
    task.setAttribute(kSampleClockRate, 1e6, status);
    task.setAttribute(kAITransferMechanism, mechanism, status);
    task.start(status);
    std::vector<i16> codes(kSamples);
    std::vector<f64> volts(kSamples);
    for (auto _ : state) {
        if (isRaw)
            task.readRaw(codes.data(), kScans, 1000, status);
        else
            task.read(volts.data(), kScans, 1000, status);
        benchmark::ClobberMemory();
    }
    task.stop(status);
    if (status.code != 0)
        state.SkipWithError(std::to_string(status.code).c_str());
    state.SetItemsProcessed(state.iterations() * kSamples);
}

void copy(benchmark::State& state) {
    const std::vector<i16> source(kSamples);
    std::vector<i16> target(kSamples);
    for (auto _ : state) {
        std::memcpy(target.data(), source.data(), kSamples * sizeof(i16));
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * kSamples);
}

BENCHMARK_CAPTURE(acquire, codesByDMA, kDMA, true)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(acquire, voltsByDMA, kDMA, false)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(acquire, codesByInterrupts, kInterrupts, true)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(acquire, voltsByInterrupts, kInterrupts, false)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(copy);

}  // namespace

BENCHMARK_MAIN();
