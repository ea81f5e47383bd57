#include <benchmark/benchmark.h>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp_task/task.h"

// Eight lines on the whole way from the simulated board by DMA through a task to the application, as the
// port's bytes and as a channel's numbers. The frequency output is the clock, and time is virtual.
namespace {

using namespace nAcquisition;
using namespace nKvAttributes;

constexpr u32 kSamples = 100'000;  // of each read
constexpr f64 kRate = 1e7;

void readLines(benchmark::State& state, bool isRaw) {
    const nKvHostSim::tVirtualTime time;
    const tLoadedModule module;
    tStatus2 status;
    tSimulatedDevice device(*getSimulatedBoards().front(), status);
    nKvExpert200::tTask lines(u"", status), clock(u"", status);
    lines.createChannel({}, u"Dev1/port0", status);
    lines.setAttribute(kChannelType, kDigitalInput, status);
    lines.setAttribute(kSampleTimingType, kSampleClock, status);
    lines.setAttribute(kSampleClockSource, u"FrequencyOutput", status);
    lines.setAttribute(kSampleClockRate, kRate, status);
    clock.createChannel({}, u"Dev1/freqout", status);
    clock.setAttribute(kCOFrequency, kRate, status);
    lines.start(status);
    clock.start(status);
    std::vector<u8> bytes(kSamples);
    std::vector<f64> numbers(kSamples);
    for (auto _ : state) {
        if (isRaw)
            lines.readRaw(bytes.data(), kSamples, 1000, status);
        else
            lines.read(numbers.data(), kSamples, 1000, status);
        benchmark::ClobberMemory();
    }
    lines.stop(status);
    if (status.code != 0)
        state.SkipWithError(std::to_string(status.code).c_str());
    state.SetItemsProcessed(state.iterations() * kSamples);
}

BENCHMARK_CAPTURE(readLines, bytesByDMA, true)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(readLines, numbersByDMA, false)->MeasureProcessCPUTime()->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
