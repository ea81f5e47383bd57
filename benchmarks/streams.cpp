/*
 * Measures how fast bytes pass through a stream buffer of 10,000 scans, first with one thread that
 * puts and reads in turn, then with a second thread that keeps putting while the benchmark's
 * thread blocks in its reads. Each read takes 1000 scans, or 32,000 bytes.
 */
#include <benchmark/benchmark.h>

#include <vector>

#include "kvbufp/tStreamBuffer.h"
#include "kvhostp/iSync.h"
#include "kvhostp/iThread.h"

// What an input stream costs: bytes through the ring, in the runs in which a board brings them.

namespace {

using nKvBufR100::tStreamBuffer;

constexpr u32 kScan = 32;  // bytes, 16 channels
constexpr u32 kScansPerRead = 1000;

void oneThread(benchmark::State& state) {
    nKvDiag100::tStatus2 status;
    tStreamBuffer buffer;
    buffer.begin({.aggregateSize = kScan, .bufferSize = 10'000}, status);
    const std::vector<u8> run(state.range(0));
    std::vector<u8> target(kScan * kScansPerRead);
    u32 waiting = 0;
    for (auto _ : state) {
        waiting += buffer.put(run.data(), run.size());
        // Reading only when enough bytes wait lets the read do with a timeout of 0. With runs of
        // 4096 bytes the eighth put reaches 32,768, and 768 stay for the next round.
        if (waiting < target.size())
            continue;
        buffer.read(kScansPerRead, 0, target.data(), nullptr, nullptr, status);
        waiting -= target.size();
    }
    state.SetBytesProcessed(state.iterations() * run.size());
}
BENCHMARK(oneThread)->Arg(4)->Arg(64)->Arg(4096);

// The board on its own thread, the application blocked until its scans are there.
void twoThreads(benchmark::State& state) {
    struct tBoard : iThread {
        u32 run() override {
            const std::vector<u8> run(4096);
            while (!isEnding)
                buffer.put(run.data(), run.size());
            return 0;
        }
        tStreamBuffer buffer;
        // Atomic, because one thread sets it while the other polls it.
        std::atomic<bool> isEnding = false;
    } board;
    nKvDiag100::tStatus2 status;
    board.buffer.begin({.aggregateSize = kScan, .bufferSize = 10'000}, status);
    // Declared after the board, so the controller is destroyed first, while the buffer and the
    // flag still exist.
    const auto thread = tThreadControllerFactory::create(board, nullptr);
    std::vector<u8> target(kScan * kScansPerRead);
    for (auto _ : state)
        board.buffer.read(kScansPerRead, kWaitForever, target.data(), nullptr, nullptr, status);
    // Without this the board's loop would not end.
    board.isEnding = true;
    state.SetBytesProcessed(state.iterations() * target.size());
}
// Real time, since the CPU time of the reading thread would leave out its waiting.
BENCHMARK(twoThreads)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
