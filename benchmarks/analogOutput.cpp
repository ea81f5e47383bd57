/*
 * Times the filling of an output FIFO, played by plain memory, through the interrupt writer and
 * through the older boards' FIFO classes, each beside a loop of bare stores. In the interrupt case
 * a data request is set in the status register, the writer asks its source for bytes, and the
 * source withdraws the request and passes samples from a ring buffer to the FIFO. Both library
 * cases count the bytes reported as moved, not those asked for.
 */
#include <benchmark/benchmark.h>

#include <vector>

#include "kvbufp/tStreamBuffer.h"
#include "kvvarop/aoRefactor/qrt/tHSAODoubleWideFIFO.h"
#include "kvvarop/aoRefactor/qrt/tR7xxAOPellumFIFO.h"
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorFIFO.h"
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorTiming.h"
#include "kvvaror/aoRefactor/tAOInterruptWriter.h"
#include "kvvarorlp/boards/productIDs.h"
#include "tPlainDevice.h"

// What it costs to refill half the output FIFO in an interrupt, beside the stores that nobody can do without.

namespace {

using namespace nSylP100;
using namespace nSylRLP100;

constexpr u32 kRefillSamples = 4095, kBufferSamples = 100'000;
constexpr u32 kDataOffset = 0x0A4, kStatusOffset = 0x106;

// One 32-bit store for each 16-bit sample, the least that a refill of 4095 samples can cost on
// this register.
void bareStores(benchmark::State& state) {
    const tPlainDevice device;
    const std::vector<u16> samples(kRefillSamples);
    const std::uintptr_t data = device.base + kDataOffset;
    for (auto _ : state)
        for (const u16 sample : samples)
            volatileWrite32(data, sample);
    state.SetItemsProcessed(state.iterations() * kRefillSamples);
}
BENCHMARK(bareStores);

// Plain memory does not fill up. So the writer's source takes the request back, as a FIFO with enough would.
class tRefillSource final : public nKvBufR100::iBufferReadable<u8> {
  public:
    // Fills the whole buffer once, 100,000 samples of two bytes. As it regenerates, these samples
    // serve every later refill without another write.
    tRefillSource(std::uintptr_t fifoStatus, tStatus2& status) : fifoStatus_(fifoStatus) {
        buffer_.begin(
            {.aggregateSize = 2, .bufferSize = kBufferSamples, .isOutput = true, .isRegenerating = true},
            status);
        buffer_.write(kBufferSamples, 0, std::vector<u8>(2 * kBufferSamples).data(), status);
    }
    u32 getTransferableBytes(tStatus2& status) override { return buffer_.getTransferableBytes(status); }
    void reportEnd(const tStatus2&, tStatus2&) override {}
    u32 transfer(nKvSerial100::iWriteable<u8>* target, u32 bytes, tStatus2& status) override {
        // Must come before the return to the writer, which would otherwise still find the request
        // set and could go on refilling.
        volatileWrite16(fifoStatus_, 0);
        const u32 now = buffer_.transfer(target, bytes, status);
        moved += now;
        return now;
    }

    // In bytes, so the benchmark halves it to get samples.
    u64 moved = 0;

  private:
    const std::uintptr_t fifoStatus_;
    nKvBufR100::tStreamBuffer buffer_;
};

void interruptRefill(benchmark::State& state) {
    const tPlainDevice device;
    tStatus2 status;
    // Map, dispatcher, FIFO and timing each hold on to or are built from the ones before, so the
    // order of declaration is also the order of need.
    nTarsel::tTarsel map(device.bus, device.window, &status);
    tTarselInterruptDispatcher dispatcher(map, 1, status);
    tTarselAORefactorFIFO fifo(map, dispatcher, status);
    const tTarselAOOptions options{};
    tTarselAORefactorTiming timing(map, options, dispatcher, fifo, status);
    tRefillSource source(device.base + kStatusOffset, status);

    nSylR100::tAOInterruptWriter writer(status);
    // A refill is 8190 bytes, well below the limit of 100,000 for one interrupt, so the limit does
    // not cut it.
    writer.setSettings(
        {.refillBytes = 2 * kRefillSamples, .maxBytesPerInterrupt = 100'000, .isContinuous = 1});
    // Timing and source are in place before commit and arm, and both outlive the loop that uses
    // them.
    writer.setTiming(&timing);
    writer.setSource(&source);
    writer.commit(status);
    writer.arm(status);
    for (auto _ : state) {
        // Raised anew for each round, because the source's transfer has cleared it in the round
        // before.
        volatileWrite16(device.base + kStatusOffset, nTarsel::kAODataRequest.mask());
        writer.onDataRequest();
    }
    writer.uncommit(status);
    // Here a positive code skips the run as well as a negative one.
    if (status.code != 0)
        state.SkipWithError("the writer did not run");
    state.SetItemsProcessed(source.moved / 2);
}
BENCHMARK(interruptRefill);

// ---- The older boards take two samples with each store

constexpr u32 kPairSamples = 1024, kPairOffset = 0x14;

// Two samples share a word, so 1024 samples take 512 stores.
void barePairStores(benchmark::State& state) {
    const tPlainDevice device;
    const std::vector<u32> words(kPairSamples / 2);
    const std::uintptr_t data = device.base + kPairOffset;
    for (auto _ : state)
        for (const u32 word : words)
            volatileWrite32(data, word);
    state.SetItemsProcessed(state.iterations() * kPairSamples);
}
BENCHMARK(barePairStores);

void olderFIFOWrite(benchmark::State& state, u32 productID) {
    const tPlainDevice device;
    tStatus2 status;
    const tBoardDescriptor& descriptor = *findBoardDescriptor(productID, status);
    const tAOCapabilityRecord& outputs = *descriptor.aoRecord;
    const tSylvarRegisterMaps maps(*device.node, descriptor, {}, status);
    std::unique_ptr<iAO_FIFO> fifo;
    // The board's record decides: with an output window the FIFO is reached through that window
    // and gets twice the FIFO size as a further argument, without one it is the double-wide class.
    if (outputs.outputWindow != nullptr)
        fifo = std::make_unique<tR7xxAOPellumFIFO>(outputs, maps, 2 * outputs.fifoSize, status);
    else
        fifo = std::make_unique<tHSAODoubleWideFIFO>(outputs, maps, status);
    const std::vector<u16> samples(kPairSamples);
    u64 bytes = 0;
    // The sizes are in bytes, 2048 for the 1024 samples. Adding up what write returns keeps a
    // short write from counting as a full one.
    for (auto _ : state)
        bytes += fifo->write(samples.data(), 2 * kPairSamples, status);
    if (status.code != 0)
        state.SkipWithError("the FIFO took nothing");
    state.SetItemsProcessed(bytes / 2);
}
BENCHMARK_CAPTURE(olderFIFOWrite, highSpeedBlock, nProductID::kPCI_R740);
BENCHMARK_CAPTURE(olderFIFOWrite, ring, nProductID::kPCI_R750);

}  // namespace

BENCHMARK_MAIN();
