/*
 * Moves 262,144 one-byte samples in each iteration, in blocks of 1024, either by a plain loop over
 * the data register or by an interrupt tap that calls an endpoint for each transfer. The direction
 * is a template argument, so input and output share their code. For the tap, the FIFO is committed
 * once, while both are armed again before each finite run; a single interrupt round must then move
 * everything.
 */
#include <benchmark/benchmark.h>

#include "kvvarop/cdio/tarsel/tTarselCDIOSubsystem.h"
#include "kvvarorlp/boards/productIDs.h"
#include "tPlainDevice.h"

// The interrupt taps of correlated input and output, half a FIFO with each transfer, beside the bare loop
// over the data register. One interrupt moves all of a run.
namespace {

using namespace nSylP100;
using nKvDiag100::tStatus2;

constexpr u32 kTransfer = 1024, kTotal = 256 * kTransfer;
constexpr u32 kData = 0x220, kStatus = 0x224, kInputRequest = 1 << 18, kOutputRequest = 1 << 2;

// One status read for each block of 1024 and one data access for each sample, which makes 256
// status reads in an iteration.
template <bool kIsOutput>
void moveByHand(benchmark::State& state) {
    const tPlainDevice device;
    const std::uintptr_t base = device.base;
    std::array<u8, kTransfer> block{};
    for (auto _ : state) {
        for (u32 moved = 0; moved < kTotal; moved += kTransfer) {
            benchmark::DoNotOptimize(volatileRead32(base + kStatus));
            for (u8& sample : block) {
                if (kIsOutput)
                    volatileWrite32(base + kData, sample);
                else
                    sample = static_cast<u8>(volatileRead32(base + kData));
            }
            benchmark::DoNotOptimize(block);
        }
    }
    state.SetItemsProcessed(state.iterations() * kTotal);
}

// The tap's other end. It uses the same block again and again, as source for output and as target
// for input, so a transfer may not exceed 1024 bytes. The total covers all iterations and counts
// the bytes asked for.
template <bool kIsOutput>
struct tBlock final : iCDIOInterruptEndpoint {
    explicit tBlock(tBaseCDIOSubsystem& cdio) : cdio(cdio) {}
    u32 transfer(u32 bytes, tStatus2& status) override {
        moved += bytes;
        return kIsOutput ? cdio.cdoFIFO->write(block.data(), bytes, status)
                         : cdio.cdiFIFO->read(block.data(), bytes, status);
    }
    void stopTransfer(const tStatus2&, tStatus2&) override {}

    tBaseCDIOSubsystem& cdio;
    std::array<u8, kTransfer> block{};
    u64 moved = 0;
};

// The last two arguments are pointers to members of the subsystem, which pick the FIFO and the tap
// that belong to the direction.
template <bool kIsOutput, auto kFIFO, auto kTap>
void moveByTap(benchmark::State& state) {
    const tPlainDevice device;
    tStatus2 status;
    const auto& descriptor = *nSylRLP100::findBoardDescriptor(nSylRLP100::nProductID::kPXIe_R754, status);
    tTarselSylvarBus bus(*device.node, descriptor, {}, status);
    tTarselCDIOSubsystem cdio(*descriptor.cdioRecord, bus, {}, status);
    auto& fifo = *(cdio.*kFIFO);
    auto& tap = *(cdio.*kTap);
    tBlock<kIsOutput> endpoint(cdio);
    fifo.settings.transferCondition = tCDIOTransferCondition::kHalf;
    tap.words = {2 * kTotal, tCDIOSampleMode::kFinite, kTransfer, kTotal};
    // The endpoint has to stay alive until detachObservers at the end.
    tap.attachObservers(endpoint, status);
    fifo.commit(status);
    for (auto _ : state) {
        // A finite run is over after one iteration, so both are disarmed and armed again outside
        // the measured time. The first iteration disarms what was not yet armed.
        state.PauseTiming();
        tap.disarm(status);
        fifo.disarm(status);
        tap.arm(status);
        fifo.arm(status);
        tap.startFIFO(status);
        // The request is raised after arming, and the timed part begins with it already pending.
        volatileWrite32(bus.getMap()->getAddressSpace().base + kStatus,
                        kIsOutput ? kOutputRequest : kInputRequest);
        state.ResumeTiming();
        nKvHostSim::runInterruptRound(*device.bus);
    }
    // The total must be exact: three iterations have to give 786,432.
    if (status.code < 0 || endpoint.moved != u64{kTotal} * state.iterations())
        state.SkipWithError("not all samples have moved");
    state.SetItemsProcessed(state.iterations() * kTotal);
    tap.disarm(status);
    fifo.uncommit(status);
    tap.detachObservers(status);
}

BENCHMARK(moveByHand<false>)->Name("inputByHand");
BENCHMARK(moveByTap<false, &tBaseCDIOSubsystem::cdiFIFO, &tBaseCDIOSubsystem::cdiInterruptTap>)
    ->Name("inputByTap");
BENCHMARK(moveByHand<true>)->Name("outputByHand");
BENCHMARK(moveByTap<true, &tBaseCDIOSubsystem::cdoFIFO, &tBaseCDIOSubsystem::cdoInterruptTap>)
    ->Name("outputByTap");

}  // namespace

BENCHMARK_MAIN();
