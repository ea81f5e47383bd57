/*
 * Measures what one interrupt costs from the bus to an empty handler and back. Each iteration
 * asserts a source in plain memory, runs one interrupt round on the bus and expects 2 as the
 * result. One benchmark resolves the interrupt by a handwritten resolver, the other two by a
 * dispatcher with a single enabled source. Handlers are attached before the loop and detached
 * after it, while they still exist.
 */
#include <benchmark/benchmark.h>

#include "kvvarop/tarsel/tTarselSylvarInterruptDispatcher.h"
#include "tPlainDevice.h"

// One primary stage with one asserted source and an empty handler, beside the same reads and writes written
// by hand. Both go through the bus, which takes its interrupt lock.
namespace {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

// Claims each event without doing anything, so that only the way to the handler is measured.
struct tEmptyHandler final : nKvRtkit100::iInterruptHandler {
    u32 handlePrimary() override { return nKvRtkit100::kHandled; }
};

// The sample-start source asserted, at an offset that the acknowledge overwrites.
void assertSampleStart(const tPlainDevice& device) {
    // 0x9020 contains both bits that the handwritten resolver tests, 0x8000 for an interrupt at
    // all and 0x0020 for this source.
    volatileWrite16(device.base + 0x104, 0x9020);
}

void serveByHand(benchmark::State& state) {
    // Does for one source what a dispatcher does for many. It answers 0 when there is nothing to
    // serve and 2 when the handler has taken the event.
    struct tResolver final : iBusInterruptResolver {
        std::uintptr_t base = 0;
        u16 enables = 0x0008;
        nKvRtkit100::iInterruptHandler* handler = nullptr;

        u32 resolve() override {
            const u16 status = volatileRead16(base + 0x104);
            if ((status & 0x8000) == 0)
                return 0;
            u32 result = 0;
            // The source must be both asserted and enabled. The acknowledge follows only if the
            // handler claims the event; it leaves 0x0800 in plain memory, where 0x8000 is no
            // longer set, so each round needs a new assertion.
            if ((status & 0x0020) != 0 && (enables & 0x0008) != 0 &&
                handler->handlePrimary() != nKvRtkit100::kNotItsEvent) {
                volatileWrite16(base + 0x104, 0x0800);
                result = 2;
            }
            // Both reads are part of the cost, though nothing depends on their values.
            benchmark::DoNotOptimize(volatileRead16(base + 0x106));
            benchmark::DoNotOptimize(volatileRead8(base + 0x088));
            return result;
        }
    };
    tPlainDevice device;
    tEmptyHandler handler;
    tResolver resolver;
    resolver.base = device.base;
    resolver.handler = &handler;
    // Base and handler are set by now, since the bus may call the resolver from here on.
    const u32 attachment = device.bus->attachInterrupt(1, resolver, nullptr, nullptr);
    for (auto _ : state) {
        assertSampleStart(device);
        if (nKvHostSim::runInterruptRound(*device.bus) != 2)
            state.SkipWithError("not served");
    }
    device.bus->detachInterrupt(attachment, nullptr);
}

void serveByDispatcher(benchmark::State& state) {
    tPlainDevice device;
    tEmptyHandler handler;
    tStatus2 status;
    tTarsel map(device.bus, device.window, &status);
    tTarselInterruptDispatcher dispatcher(map, 1, status);
    // The handler comes first, so that the source is never enabled without one; the end of the
    // function keeps the same rule by disabling before detaching.
    dispatcher.attachHandler(kSampleStartSource, &handler, nullptr, status);
    dispatcher.enableSource(kSampleStartSource, status);
    // Clears what the set-up may have left at this offset before the first round.
    volatileWrite8(device.base + 0x088, 0);
    for (auto _ : state) {
        assertSampleStart(device);
        if (nKvHostSim::runInterruptRound(*device.bus) != 2)
            state.SkipWithError("not served");
    }
    dispatcher.disableSource(kSampleStartSource, status);
    dispatcher.detachHandler(kSampleStartSource, status);
}

// What the newer boards do most: their dispatcher also reads the board's register, which tells of FIFO data.
void serveFIFOByBoardDispatcher(benchmark::State& state) {
    tPlainDevice device;
    tEmptyHandler handler;
    tStatus2 status;
    tTarsel map(device.bus, device.window, &status);
    tTarselSylvar boardMap(device.bus, device.window, &status);
    // Takes both maps, which lie over the same window: one for the chip's registers, one for the
    // board's.
    nSylP100::tTarselSylvarInterruptDispatcher dispatcher(map, boardMap, 1, status);
    dispatcher.attachHandler(kAIFIFODataSource, &handler, nullptr, status);
    dispatcher.enableSource(kAIFIFODataSource, status);
    volatileWrite8(device.base + 0x088, 0);
    for (auto _ : state) {
        // Written for each round at the board's offset 0x468, not at the 0x104 of the sample-start
        // source.
        volatileWrite32(device.base + 0x468, 0x81008100);
        if (nKvHostSim::runInterruptRound(*device.bus) != 2)
            state.SkipWithError("not served");
    }
    dispatcher.disableSource(kAIFIFODataSource, status);
    dispatcher.detachHandler(kAIFIFODataSource, status);
}

BENCHMARK(serveByHand);
BENCHMARK(serveByDispatcher);
BENCHMARK(serveFIFOByBoardDispatcher);

}  // namespace

BENCHMARK_MAIN();
