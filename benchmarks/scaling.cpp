/*
 * Converts 40,000 interleaved 16-bit codes to volts with a cubic for each of four channels, once
 * by a handwritten loop and once by the library's expressions. tScans gives both the same codes
 * and coefficients. For the library, each channel chains a data specification, which finds the
 * code in a frame, to a polynomial, and evaluateFrames runs these chains over all frames.
 */
#include "kvtaskp/scaling.h"

#include <benchmark/benchmark.h>

// What a task's read adds to its stream's: four channels through a cubic, beside the loop that one would
// write by hand.

namespace {

using namespace nKvScale200;

constexpr u32 kChannels = 4, kScans = 10'000;

struct tScans {
    tScans() {
        // The cast wraps, so the codes spread over negative and positive values: index 5 gives
        // 39595, which becomes -25941.
        for (std::size_t index = 0; index < codes.size(); ++index)
            codes[index] = static_cast<i16>(index * 7919);
        // Lowest power first. Only the constant term differs, from 0 for channel 0 to 0.003 for
        // channel 3.
        for (u32 channel = 0; channel < kChannels; ++channel)
            cubics[channel] = {1e-3 * channel, 3e-4, 1e-12, 1e-16};
    }

    std::vector<i16> codes = std::vector<i16>(kChannels * kScans);
    std::vector<f64> volts = std::vector<f64>(kChannels * kScans);
    std::array<std::vector<f64>, kChannels> cubics;
};

void byHand(benchmark::State& state) {
    tScans scans;
    // A local copy spares the loop the way through the vectors.
    f64 c[kChannels][4];
    for (u32 channel = 0; channel < kChannels; ++channel)
        std::copy_n(scans.cubics[channel].begin(), 4, c[channel]);
    for (auto _ : state) {
        for (std::size_t first = 0; first < kChannels * kScans; first += kChannels) {
            for (u32 channel = 0; channel < kChannels; ++channel) {
                const f64 x = scans.codes[first + channel];
                const f64* const k = c[channel];
                // Horner's scheme, with three multiplications and three additions. For channel 0 a
                // code of 1000 gives 0.3000011.
                scans.volts[first + channel] = k[0] + x * (k[1] + x * (k[2] + x * k[3]));
            }
        }
        benchmark::DoNotOptimize(scans.volts.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * kChannels * kScans);
}
BENCHMARK(byHand);

void byExpressions(benchmark::State& state) {
    tScans scans;
    nKvDiag100::tStatus2 status;
    // The expressions are linked by pointers into these arrays, which must therefore outlive the
    // loop.
    std::array<tInputDataSpecification, kChannels> data;
    std::array<tInputPolynomialScaleExpression, kChannels> cubics;
    std::array<const iInputExpression*, kChannels> channels;
    for (u32 channel = 0; channel < kChannels; ++channel) {
        data[channel].setDataFormat(kFormatI16, status);
        // Offsets 0, 2, 4 and 6 within a frame of 8 bytes.
        data[channel].setByteOffset(channel * sizeof(i16), status);
        cubics[channel].setInputPtr(&data[channel], status);
        cubics[channel].setScalingValues(scans.cubics[channel], status);
        channels[channel] = &cubics[channel];
    }
    const tFrames<const u8> frames{reinterpret_cast<const u8*>(scans.codes.data()), kChannels * sizeof(i16),
                                   kScans};
    for (auto _ : state) {
        evaluateFrames(channels, frames, scans.volts.data(), status);
        benchmark::ClobberMemory();
    }
    if (status.code != 0)
        state.SkipWithError("the expressions have failed");
    state.SetItemsProcessed(state.iterations() * kChannels * kScans);
}
BENCHMARK(byExpressions);

}  // namespace

BENCHMARK_MAIN();
