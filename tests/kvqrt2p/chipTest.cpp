/*
 * Drives the chip's register map, helper, interrupt dispatcher, routing and counters against the
 * simulated board, and judges them by the stores in the board's log or by the calls that handlers
 * count. A test that provokes an error collects it with takeCode, because the rig requires a
 * status of 0 at the end. Sleeping passes virtual time, so periods and interrupts can be counted
 * exactly.
 */
#include <algorithm>

#include "kvqrt2p/tQRTHelper.h"
#include "kvqrtrp/tQRTCounter.h"
#include "kvqrtrp/tRoutableQRT.h"
#include "tChipRig.h"

namespace nKvQrt200 {
namespace {

using Chip = tChipRig;

TEST_F(Chip, StoresThroughItsPortsHighHalfFirst) {
    // One write becomes two address and data pairs: 0x12 gets the high half 0x12, then 0x13 gets
    // the low half 0x3456. The repeated write adds no stores, as the value is unchanged. The
    // direct write skips the ports and lands at offset 8.
    map.writeRegister(kAISCLoadA, 0x123456, &status);
    map.writeRegister(kAISCLoadA, 0x123456, &status);
    map.writeDirect(kAIStart, 4, &status);
    std::vector<std::pair<u32, u32>> stores;
    for (const nKvHostSim::tRegisterAccess& access : board->takeLog())
        stores.emplace_back(access.offset, access.value);
    EXPECT_EQ(stores, (tStores{{0, 0x12}, {2, 0x12}, {0, 0x13}, {2, 0x3456}, {8, 4}}));
}

TEST_F(Chip, ForgetsTheBitsThatActOnce) {
    for (const auto& [id, kept] :
         {std::pair(kAICommand, 0u), {kAOCommand1, 0x101Eu}, {kAOCommand2, 0x3C0Cu}, {kAOControl, 0x00DFu}}) {
        // After writing all ones, getRegister returns only the lasting bits, such as 0x101E for
        // kAOCommand1. If the others were kept, the next write of that register would set them off
        // again.
        map.writeRegister(id, 0xFFFF, &status);
        EXPECT_EQ(map.getRegister(id, &status), kept);
    }
    // 87 is the last id that is accepted, 88 the first that is refused.
    map.isDirty(87, &status);
    EXPECT_EQ(status.code, 0);
    EXPECT_FALSE(map.isDirty(88, &status));
    EXPECT_EQ(takeCode(), kStatusRegisterIdOutOfRange);
}

TEST_F(Chip, LoadsItsDividerAndConvertsOnceEachByOneCommand) {
    tQRTHelper helper(map);
    helper.aiLoadDIV(3, status);
    helper.aiStrobeConvertSync(status);
    // The two commands go to 0x08 as separate values. Had the bit of the first been kept, the
    // second store would be 0x81.
    EXPECT_EQ(takeStores(), (tStores{{0x40, 3}, {0x08, 0x80}, {0x08, 0x01}}));
}

TEST_F(Chip, ResetStopsFirstAndLeavesRoutesAndStaticLines) {
    map.reset(&status);
    const tStores stores = takeStores();
    // Position matters only for these two stores, which have to come before the rest of the reset;
    // the addresses below are looked for in the whole list.
    EXPECT_EQ(tStores(stores.begin(), stores.begin() + 2), (tStores{{0x08, 0x2000}, {0x09, 0x2000}}));
    for (const u32 address : {0x39, 0x4C, 0x3A, 0x4F, 0x50, 0x34, 0x35})
        EXPECT_EQ(std::ranges::count(stores, address, &tStores::value_type::first), 0) << address;
    EXPECT_TRUE(map.isDirty(kTriggerBus));
}

TEST_F(Chip, BothErrorsShareOneEnableAndOneAcknowledge) {
    tCountingHandler overflow, overrun;
    dispatcher.attachHandler(kAIOverflow, &overflow, &overflow, status);
    dispatcher.attachHandler(kAIOverrun, &overrun, &overrun, status);
    board->force(nSimulation::tFault::kAIOverflow);
    board->force(nSimulation::tFault::kAIOverrun);
    // Both faults are already forced when the sources go on. Enabling them in one atomic operation
    // lets one interrupt serve both, so 0x2000 is stored at address 2 only once.
    nKvChip100::runAtomically(device.getBus(), status, [&] {
        dispatcher.enableSource(kAIOverflow, status);
        dispatcher.enableSource(kAIOverrun, status);
    });
    tThreadUtility::sleep(1);
    EXPECT_EQ(std::ranges::count(takeStores(), std::pair(2u, 0x2000u)), 1);
    EXPECT_EQ(overflow.secondaries, 1u);
    EXPECT_EQ(overrun.secondaries, 1u);

    // With overflow off and overrun still on, both faults are raised again. The overflow handler
    // stays at 1 and the overrun handler goes from 1 to 2, so disabling one source must not cut
    // off the enable they share.
    dispatcher.disableSource(kAIOverflow, status);
    for (const auto fault : {nSimulation::tFault::kAIOverflow, nSimulation::tFault::kAIOverrun}) {
        board->force(fault);
        tThreadUtility::sleep(1);
    }
    EXPECT_EQ(overflow.primaries, 1u);
    EXPECT_EQ(overrun.primaries, 2u);
    dispatcher.disableSource(kAIOverrun, status);
    dispatcher.detachHandler(kAIOverflow, status);
    dispatcher.detachHandler(kAIOverrun, status);
}

TEST_F(Chip, SwitchesOffASourceThatNobodyHandles) {
    tCountingHandler other;
    // The handler belongs to another source, so the scan start interrupt finds nobody. The
    // dispatcher then has to disable and clear that source itself, without calling this handler.
    dispatcher.attachHandler(kAISCTC, &other, &other, status);
    dispatcher.enableSource(kAIScanStart, status);
    map.writeField(kStartScan, 1, &status);
    tThreadUtility::sleep(1);
    EXPECT_FALSE(dispatcher.isEnabled(kAIScanStart));
    EXPECT_FALSE(dispatcher.isAsserted(kAIScanStart, status));
    EXPECT_EQ(other.primaries, 0u);
    dispatcher.detachHandler(kAISCTC, status);
}

TEST_F(Chip, RoutesAreWrittenAllOrNone) {
    nKvQrtR100::tRoutableQRT routable(map);
    // In both refused lists the first entry is valid and the second is not, first by its id and
    // then by its value 16. The empty store list afterwards shows that the valid entry was not
    // written either.
    routable.setRoutingAttributes({{0x40000036, 1}, {0x0800000C, 1}}, status);
    EXPECT_EQ(takeCode(), kStatusRegisterIdOutOfRange);
    routable.setRoutingAttributes({{0x40000036, 1}, {0x0800003C, 16}}, status);
    EXPECT_EQ(takeCode(), kStatusFieldValueTooWide);
    EXPECT_EQ(takeStores(), tStores{});
    routable.setRoutingAttributes({{0x40000036, 1}, {0x1000003D, 9}, {0x5000003B, 1}}, status);
    EXPECT_EQ(takeStores(), (tStores{{0x39, 0x80}, {0x50, 0x90}, {0x3A, 0x200}}));
}

TEST_F(Chip, ACounterCountsUntilItsHolderLetsGo) {
    // Keeps one bit for each counter number whose DMA is on.
    struct tTap final : nKvQrtR100::iQRTCounterDMATap {
        void enable(u32 counter, u32, u32, tStatus2&) override { enabled |= 1u << counter; }
        void disable(u32 counter, tStatus2*) override { enabled &= ~(1u << counter); }
        u32 enabled = 0;
    } tap;
    using nKvQrtR100::tQRTCounterResource;
    EXPECT_EQ(tQRTCounterResource::createQRTCounterResource(map, tap, dispatcher, "QRTCounter2", status),
              nullptr);
    EXPECT_EQ(takeCode(), kStatusInconsistent);

    for (const u32 number : {0, 1}) {
        const auto pool = tQRTCounterResource::createQRTCounterResource(
            map, tap, dispatcher, "QRTCounter" + std::to_string(number), status);
        // The pool has one holder at a time: the first reserve returns 1, the second returns 0 and
        // reports kStatusHeldByOther.
        EXPECT_EQ(pool->reserve(nullptr, status), 1u);
        EXPECT_EQ(pool->reserve(nullptr, status), 0u);
        EXPECT_EQ(takeCode(), kStatusHeldByOther);

        nKvQrtR100::tQRTCounter& counter = *pool->resource;
        tCountingHandler handler;
        // 1 << 24 needs 25 bits and is refused; the valid settings that follow take effect all the
        // same.
        counter.setSettings({.loadA = 1 << 24}, status);
        EXPECT_EQ(takeCode(), kStatusFieldValueTooWide);
        counter.setSettings({.loadA = 199'999}, status);  // 10 ms
        counter.setHandlers(&handler, &handler);
        counter.commit(status);
        counter.enableDMA(2, status);
        counter.arm(status);
        // Loading 199,999 makes a period of 200,000 ticks. After 35 ms three periods have ended,
        // at 10, 20 and 30 ms, and the fourth is half over, so the counter reads about 100,000.
        tThreadUtility::sleep(35);
        EXPECT_EQ(handler.secondaries, 3u);
        EXPECT_NEAR(counter.read(status), 100'000, 2000);
        EXPECT_EQ(tap.enabled, 1u << number);

        // Nothing disarms the counter or its DMA before this. The release alone has to stop both:
        // the handler stays at 3 for another 35 ms and the tap's bit is cleared.
        pool->release(nullptr, status);
        tThreadUtility::sleep(35);
        EXPECT_EQ(handler.primaries, 3u);
        EXPECT_EQ(tap.enabled, 0u);
    }
}

}  // namespace
}  // namespace nKvQrt200
