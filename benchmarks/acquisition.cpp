#include "acquisition/tAcquisition.h"

#include <benchmark/benchmark.h>

#include <cstring>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"

// Samples on the whole way from the simulated board to the application, and the same samples copied once.
// Time is virtual, so that the board's rate is no limit.
namespace {

using namespace nAcquisition;

constexpr u32 kChannels = 4;
constexpr u32 kScans = 10'000;  // of each read
constexpr u32 kSamples = kScans * kChannels;

void acquire(benchmark::State& state, tTransfer transfer) {
    constexpr u64 kAccessTime = 10;  // nanoseconds, for interrupts at the board's full rate
    const nKvHostSim::tVirtualTime time(kAccessTime);
    const tLoadedModule module;
    tStatus2 status;
    tSimulatedDevice device(*getSimulatedBoards().front(), status);
    for (u32 channel = 0; channel < kChannels; ++channel)
        device.getBoard().setInput(channel, 1);  // costs nothing to convert
    device.getBoard().setRamp(true);
    tAcquisition acquisition(device.getDescriptor(), device.getGUID(),
                             {.channels = kChannels, .rate = 1e6, .scans = 0, .transfer = transfer}, status);
    acquisition.commit(status);
    acquisition.start(status);
    std::vector<i16> samples(kSamples);
    for (auto _ : state) {
        acquisition.read(samples.data(), kScans, 1000, status);
        benchmark::ClobberMemory();
    }
    acquisition.stop(status);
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

BENCHMARK_CAPTURE(acquire, byDMA, tTransfer::kDMA)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(acquire, byInterrupts, tTransfer::kInterrupt)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(copy);

}  // namespace

BENCHMARK_MAIN();
