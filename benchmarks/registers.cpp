#include <benchmark/benchmark.h>

#include "kvvarorlp/registers/tTarsel.h"
#include "tPlainDevice.h"

// Setting one field and flushing it through a register map, beside the same written by hand on the same
// memory.
namespace {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

// As somebody would write it who knows only this register.
struct tByHand {
    std::uintptr_t base;
    u16 shadow = 0;

    void writeSISource(u32 value) {
        const u16 next = static_cast<u16>((shadow & ~0x07C0u) | (value << 6 & 0x07C0u));
        if (next == shadow)
            return;
        shadow = next;
        *reinterpret_cast<volatile u16*>(base + 0x118) = next;
    }
};

// Every `period`-th write changes the value; the others find it in the shadow.
void writeByHand(benchmark::State& state) {
    tPlainDevice device;
    tByHand registers{device.base};
    u32 n = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(&registers);
        registers.writeSISource(n++ / static_cast<u32>(state.range(0)));
        benchmark::ClobberMemory();
    }
}

void writeThroughMap(benchmark::State& state) {
    tPlainDevice device;
    tStatus2 status;
    tTarsel map(device.bus, device.window, &status);
    u32 n = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(&map);
        map.writeField(kSISource, n++ / static_cast<u32>(state.range(0)), &status);
        benchmark::ClobberMemory();
    }
    if (status.code != 0)
        state.SkipWithError("the map failed");
}

void writeByNumber(benchmark::State& state) {
    tPlainDevice device;
    tStatus2 status;
    tTarsel map(device.bus, device.window, &status);
    u32 n = 0;
    for (auto _ : state)
        map.writeFieldById(tCompositeID::make(kPFIFilter, 3), n++ & 3, &status);
    if (status.code != 0)
        state.SkipWithError("the map failed");
}

BENCHMARK(writeByHand)->Arg(1)->Arg(1024);
BENCHMARK(writeThroughMap)->Arg(1)->Arg(1024);
BENCHMARK(writeByNumber);

}  // namespace

BENCHMARK_MAIN();
