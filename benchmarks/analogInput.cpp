/*
 * Times three ways of taking 16-bit samples out of an input FIFO that is played by plain memory: a
 * bare loop over the data register, the immediate tap and the interrupt tap. A FIFO type supplies
 * the board objects and register offsets, and tAnalogInput derives from it, adds four channels and
 * arms or disarms a tap. setWords makes the registers claim that words wait, and countWords reads
 * that claim back. A tap is armed before its loop and disarmed after it; finish then turns an
 * error in the shared status into a skipped run.
 */
#include <benchmark/benchmark.h>

#include <bit>
#include <cstring>

#include "kvvarop/ai/tarsel/tTarselSylvarAISubsystem.h"
#include "kvvarop/devices/tSylvarDevice.h"
#include "kvvarorlp/boards/productIDs.h"
#include "tPlainDevice.h"

// Samples on their way from the FIFO to memory: by hand, by the immediate tap and by the interrupt tap.
namespace {

using namespace nSylP100;
using namespace nSylRLP100;
using nKvDiag100::tStatus2;

constexpr u32 kChannels = 4;
constexpr u32 kScans = 1000;

// What differs between the FIFOs: their board, and the registers that show how many words wait.
class tNewerFIFO {
  protected:
    const tPlainDevice device;

  public:
    // The count sits in the upper half, where countWords finds it, and bit 2 tells that it is not
    // zero: 2000 words give 0x07D00004.
    void setWords(u32 words) const {
        volatileWrite32(device.base + 0x44C, words << 16 | (words != 0) << 2);
        volatileWrite32(device.base + 0x468, words != 0 ? 0x81008100 : 0);  // and that is an interrupt
    }
    u32 countWords() const { return volatileRead32(device.base + 0x44C) >> 16; }
    std::uintptr_t getDataAddress() const { return device.base + 0x450; }
    // Swaps the halves, 0x00010002 to 0x00020001, so that a copy on a little-endian machine stores
    // the sample from the upper half first.
    static u32 putInOrder(u32 word) { return std::rotl(word, 16); }

    static constexpr u32 kSamples = kScans * kChannels;
    // The order of these members matters, since each is built from those above it: the maps need
    // the device and the status, the subsystem needs the maps, and the bus comes out of the maps.
    tStatus2 status;
    tTarselSylvarBus maps{*device.node, *findBoardDescriptor(nProductID::kPXIe_R754, status), {}, status};
    tTarselSylvarAISubsystem ai{*findBoardDescriptor(nProductID::kPXIe_R754, status), maps, status};
    iBus& bus = *maps.getBus();
};

template <u32 kProductID>
class tOlderFIFO {
  protected:
    const tPlainDevice device;

  public:
    static constexpr u32 kSamples = 4094;  // what a half-full FIFO beside the chip surely has
    tStatus2 status;
    tSylvarDevice board{
        *device.node, *findBoardDescriptor(kProductID, status), {}, false, {1 << 20, 1 << 20}, {}, status};
    tAISubsystem& ai = *board.ai;
    iBus& bus = *board.maps->windows.getBus();
};

struct tChipFIFO : tOlderFIFO<nProductID::kPCI_R740> {
    void setWords(u32 words) const { volatileWrite16(device.base + 0x04, words != 0 ? 0xA000 : 0x1000); }
    // The register holds a flag and no count: 0xA000 contains 0x2000 and stands for 2047 words,
    // 0x1000 does not and stands for none.
    u32 countWords() const { return (volatileRead16(device.base + 0x04) & 0x2000) != 0 ? kSamples / 2 : 0; }
    std::uintptr_t getDataAddress() const { return device.base + 0x1C; }
    static u32 putInOrder(u32 word) { return std::rotl(word, 16); }
};

struct tFPGAFIFO : tOlderFIFO<nProductID::kPCI_R745> {
    void setWords(u32 words) const {
        volatileWrite16(device.base + 0x06, words != 0 ? 0x8001 : 0);
        volatileWrite32(base + 0x04, words != 0 ? 8 : 4);
        volatileWrite32(base + 0x18, 4 * words);
    }
    // The distance between two registers in bytes, over four. setWords(2047) stores 8188 at 0x18,
    // which gives 2047 again as long as 0x10 holds 0.
    u32 countWords() const { return (volatileRead32(base + 0x18) - volatileRead32(base + 0x10)) / 4; }
    std::uintptr_t getDataAddress() const { return base + 0x0C; }
    static u32 putInOrder(u32 word) { return word; }

    // Initialized after the base class, so the board and its maps already exist.
    const std::uintptr_t base = board.maps->fpgaInput->getAddressSpace().base;
};

template <class FIFO>
class tAnalogInput : public FIFO {
  public:
    using FIFO::ai, FIFO::status, FIFO::kSamples;

    tAnalogInput() {
        for (u32 channel = 0; channel < kChannels; ++channel) {
            tAIChannelEntry entry;
            // True for channel 3 alone, the last of the four.
            entry.isGroupEnd = channel + 1 == kChannels;
            entry.channel = channel;
            entry.range = k10V;
            ai.frontEnd->addChannel(entry, status);
        }
        ai.frontEnd->isChanged = false;
        ai.engine->setTimingMode(tAITimingMode::kSampleClocked, status);
        ai.engine->setReferenceTrigger(nSylP100::kAIConstantLow, nSylP100::kAIInverted, 1, 1, status);
    }

    // The tap reserves before the subsystem commits and arms; disarm goes back through the same
    // steps in reverse.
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
    void finish(benchmark::State& state) const {
        // Only negative codes skip the run; a positive one lets the result stand.
        if (status.code < 0)
            state.SkipWithError(std::to_string(status.code).c_str());
        state.SetItemsProcessed(state.iterations() * kSamples);
    }

    std::vector<u16> samples = std::vector<u16>(kSamples);
};

template <class FIFO>
void readByHand(benchmark::State& state) {
    tAnalogInput<FIFO> input;
    // Once is enough, because reading plain memory takes nothing away: each round finds the same
    // count.
    input.setWords(FIFO::kSamples / 2);
    for (auto _ : state) {
        const std::uintptr_t data = input.getDataAddress();
        u16* next = input.samples.data();
        // Each word carries two samples, so 2000 words fill the 4000 places of the newer FIFO's
        // vector exactly.
        for (u32 words = input.countWords(); words > 0; --words, next += 2) {
            const u32 pair = FIFO::putInOrder(volatileRead32(data));
            std::memcpy(next, &pair, sizeof(pair));
        }
        benchmark::ClobberMemory();
    }
    input.finish(state);
}

void readByImmediateTap(benchmark::State& state) {
    tAnalogInput<tNewerFIFO> input;
    tBaseAIImmediateTap& tap = *input.ai.immediateTap;
    input.arm(tap);
    input.setWords(input.kSamples / 2);
    for (auto _ : state) {
        if (tap.readScans(input.samples.data(), kScans, 1000, kMilliseconds, input.status) != kScans)
            state.SkipWithError("scans are missing");
        benchmark::ClobberMemory();
    }
    input.disarm(tap);
    input.finish(state);
}

template <class FIFO>
void readByInterruptTap(benchmark::State& state) {
    struct tDestination final : tBaseAIInterruptTap::iDestination {
        explicit tDestination(tAnalogInput<FIFO>& input) : input(input) {}
        // The tap counts in bytes and the FIFO in 16-bit samples, hence the halving and doubling.
        // Each call goes on where the last one stopped; once the run is complete, the registers
        // are set to empty, so that they ask for no more.
        u32 transfer(u32 bytes, tStatus2& status) override {
            const u32 read = input.ai.fifo->read(&input.samples[count], bytes / 2, status);
            count += read;
            if (count == FIFO::kSamples)
                input.setWords(0);
            return read * 2;
        }
        // Replaces the shared status, so that finish sees how the transfer ended.
        void reportEnd(const tStatus2& result, tStatus2&) override { input.status = result; }
        tAnalogInput<FIFO>& input;
        u32 count = 0;
    };
    tAnalogInput<FIFO> input;
    tDestination destination(input);
    tBaseAIInterruptTap& tap = *input.ai.interruptTap;
    tap.setDestination(&destination);
    input.ai.fifo->settings.transferBlock = FIFO::kSamples / 2;
    input.arm(tap);
    for (auto _ : state) {
        // Without this reset the next round would write behind the end of the samples.
        destination.count = 0;
        input.setWords(FIFO::kSamples / 2);
        nKvHostSim::runInterruptRound(input.bus);
        if (destination.count != FIFO::kSamples)
            state.SkipWithError("samples are missing");
        benchmark::ClobberMemory();
    }
    input.disarm(tap);
    input.finish(state);
}

BENCHMARK(readByHand<tNewerFIFO>);
BENCHMARK(readByImmediateTap);
BENCHMARK(readByInterruptTap<tNewerFIFO>);
BENCHMARK(readByHand<tChipFIFO>);
BENCHMARK(readByInterruptTap<tChipFIFO>);
BENCHMARK(readByHand<tFPGAFIFO>);
BENCHMARK(readByInterruptTap<tFPGAFIFO>);

}  // namespace

BENCHMARK_MAIN();
