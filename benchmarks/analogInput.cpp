#include <benchmark/benchmark.h>

#include "kvvarop/ai/tarsel/tTarselSylvarAISubsystem.h"
#include "kvvarorlp/boards/productIDs.h"
#include "tPlainDevice.h"

// Samples on their way from the FIFO to memory: by hand, by the immediate tap and by the interrupt tap.
namespace {

using namespace nSylP100;
using nKvDiag100::tStatus2;

constexpr u32 kChannels = 4;
constexpr u32 kScans = 1000;
constexpr u32 kSamples = kScans * kChannels;

class tAnalogInput {
  public:
    tAnalogInput() {
        for (u32 channel = 0; channel < kChannels; ++channel) {
            tAIChannelEntry entry;
            entry.isGroupEnd = channel + 1 == kChannels;
            entry.channel = channel;
            ai.frontEnd->addChannel(entry, status);
        }
        ai.frontEnd->isChanged = false;
        ai.engine->setTimingMode(tBaseAITimingControllerPrimitive::kSampleClocked, status);
        ai.engine->setReferenceTrigger(31, 1, 1, 1, status);
    }

    void arm(tBaseAITap& tap) {
        tap.reserve(status);
        ai.commitAll(status);
        ai.armAll(status);
    }
    void disarm(tBaseAITap& tap) {
        ai.disarmAll(status);
        ai.uncommitAll(status);
        tap.release(status);
    }
    void setWords(u32 words) const { volatileWrite32(device.base + 0x44C, words << 16 | (words != 0) << 2); }
    void finish(benchmark::State& state) const {
        if (status.code < 0)
            state.SkipWithError(std::to_string(status.code).c_str());
        state.SetItemsProcessed(state.iterations() * kSamples);
    }

    const tPlainDevice device;
    tStatus2 status;
    const nSylRLP100::tBoardDescriptor& descriptor =
        *nSylRLP100::findBoardDescriptor(nSylRLP100::nProductID::kPXIe_R754, status);
    tTarselSylvarBus bus{*device.node, descriptor, {}, status};
    tTarselSylvarAISubsystem ai{descriptor, bus, status};
    std::vector<u16> samples = std::vector<u16>(kSamples);
};

void readByHand(benchmark::State& state) {
    tAnalogInput input;
    input.setWords(kSamples / 2);
    for (auto _ : state) {
        const u32 words = volatileRead32(input.device.base + 0x44C) >> 16;
        for (u32 n = 0; n < words; ++n) {
            const u32 word = volatileRead32(input.device.base + 0x450);
            input.samples[2 * n] = static_cast<u16>(word >> 16);
            input.samples[2 * n + 1] = static_cast<u16>(word);
        }
        benchmark::ClobberMemory();
    }
    input.finish(state);
}

void readByImmediateTap(benchmark::State& state) {
    tAnalogInput input;
    tBaseAIImmediateTap& tap = *input.ai.immediateTap;
    input.arm(tap);
    input.setWords(kSamples / 2);
    for (auto _ : state) {
        if (tap.readScans(input.samples.data(), kScans, 1000, kMilliseconds, input.status) != kScans)
            state.SkipWithError("scans are missing");
        benchmark::ClobberMemory();
    }
    input.disarm(tap);
    input.finish(state);
}

void readByInterruptTap(benchmark::State& state) {
    struct tDestination final : tBaseAIInterruptTap::iDestination {
        explicit tDestination(tAnalogInput& input) : input(input) {}
        u32 transfer(u32 bytes, tStatus2& status) override {
            const u32 read = input.ai.fifo->read(&input.samples[count], bytes / 2, status);
            count += read;
            if (count == kSamples)
                input.setWords(0);
            return read * 2;
        }
        void reportEnd(const tStatus2& result, tStatus2&) override { input.status = result; }
        tAnalogInput& input;
        u32 count = 0;
    };
    tAnalogInput input;
    tDestination destination(input);
    tBaseAIInterruptTap& tap = *input.ai.interruptTap;
    tap.setDestination(&destination);
    input.ai.fifo->settings.transferBlock = kSamples / 4;
    input.arm(tap);
    for (auto _ : state) {
        destination.count = 0;
        input.setWords(kSamples / 2);
        volatileWrite32(input.device.base + 0x468, 0x81008100);  // samples wait, and that is an interrupt
        nKvHostSim::runInterruptRound(*input.bus.getBus());
        if (destination.count != kSamples)
            state.SkipWithError("samples are missing");
        benchmark::ClobberMemory();
    }
    input.disarm(tap);
    input.finish(state);
}

BENCHMARK(readByHand);
BENCHMARK(readByImmediateTap);
BENCHMARK(readByInterruptTap);

}  // namespace

BENCHMARK_MAIN();
