/*
 * Counts and refuses memory allocations while a test board is sampled, calibrated or serviced, to
 * show that repeated work needs no more memory and that a refusal comes out as a status. For
 * self-calibration, a run under the counter gives the total from which places for refusals are
 * chosen. The chip's contents or the board's state are then checked, and the board is given back
 * before it is calibrated again.
 */
#include "kvvaror/calibration/qrt/caldacExports.h"
#include "kvvaror/calibration/runtimes/tAIRuntimeManager.h"
#include "support/allocations.h"
#include "support/refusals.h"
#include "support/tDriftedOlderBoard.h"

using namespace nTest;

namespace {

template <class Work>
u64 countAllocationsOf(Work work) {
    const u64 before = countAllocations();
    work();
    return countAllocations() - before;
}

TEST(OlderMemory, IsNotTakenForASampleOrASerialEdge) {
    for (const tModel model : {tModel::kR741, tModel::kR753}) {
        tDriftedOlderBoard rig(model);
        const nSylR100::tCalibrationTarget target{"", rig.kGUID, &rig.descriptor};
        nSylR100::tAIRuntimeManager inputs(target);
        const auto countForBurst = [&](u32 samples) {
            return countAllocationsOf([&] {
                inputs.configureChannel({.divisor = 41, .samples = samples}, 0, rig.status);
                inputs.read(rig.status);
            });
        };
        // Both bursts have the same size, so whatever the first costs beyond the second is setup
        // done once. The second is then the measure for 20,000 samples.
        const u64 forFirst = countForBurst(100), forFew = countForBurst(100);
        EXPECT_LT(forFew, forFirst);
        EXPECT_LE(countForBurst(20'000), forFew);

        nSylR100::tRefVoltageManager caldacs(target);
        caldacs.reserve(rig.status);
        constexpr u64 kForItsBlock = 1;
        EXPECT_LE(countAllocationsOf([&] { caldacs.write({0, 1, 0}, 0x55, rig.status); }), kForItsBlock);
    }
}

// Mostly at the beginning, where the board is taken: a late one costs a whole calibration.
TEST(OlderMemory, ThatIsRefusedIsAStatusAndStoresNothing) {
    tDriftedOlderBoard rig(tModel::kR773);
    const u64 all = countAllocationsOf([&] { EXPECT_EQ(rig.selfCalibrate(), 0); });
    // The middle and a place 100 before the end join 0, 23, 46 and so on up to 483, which makes 24
    // places.
    std::vector<u64> places{all / 2, all - 100};
    for (u64 granted = 0; granted < 500; granted += 23)
        places.push_back(granted);
    for (const u64 granted : places) {
        SCOPED_TRACE(granted);
        tThreadUtility::sleep(2000);
        const tBytes before = rig.getChip();
        i32 code = 0;
        {
            // The inner scope ends the refusal before the chip is read back and the board
            // released.
            const tRefusedAllocation refusal(granted);
            code = rig.selfCalibrate();
        }
        EXPECT_EQ(code, kStatusNoMemory);
        EXPECT_EQ(rig.getChip(), before);
        ASSERT_EQ(rig.release(), 0);
    }
    rig.expectCalibrated();
}

// Without a reference a self-calibration goes from taking the board straight to giving it back.
TEST(OlderMemory, IsNotNeededToGiveTheBoardBack) {
    tDriftedOlderBoard rig(tModel::kR773);
    rig.setChip(rig.getArea(0).reference.address, {0, 0, 0, 0});
    rig.restart();
    const u64 all = countAllocationsOf([&] { rig.selfCalibrate(); });
    // At all - 20 the run lacks its last 20 allocations, at all - 1 just one, so no pass can have
    // all it needs.
    for (u64 granted = all - 20; granted < all; ++granted) {
        ASSERT_EQ(rig.release(), 0) << all - granted;
        const tRefusedAllocation refusal(granted);
        EXPECT_LT(rig.selfCalibrate(), 0);
    }
    rig.expectUntouched();
}

TEST(OlderMemory, ThatIsRefusedToAServiceToolIsAStatus) {
    tDriftedOlderBoard rig(tModel::kR741);
    auto* const thermometer = rig.query<nKvCalMgr100::iCalibrationTemperature>();
    const std::function<i32()> calls[] = {
        [] { return writeCaldac("Dev1", 1, 1, 0, 128); },
        [] { return enableCaldacLoading("Dev1"); },
        [&] { return rig.restore(); },
        [&] {
            thermometer->readTemperature(rig.status);
            return rig.takeCode();
        },
        [] {  // what a thread cannot get, it reports as kStatusInconsistent
            const i32 code = refreshDevice("Dev1");
            return code == kStatusInconsistent ? kStatusNoMemory : code;
        },
    };
    for (const auto& call : calls) {
        SCOPED_TRACE(&call - calls);
        // std::cref hands over the std::function without copying it, as a copy could allocate by
        // itself.
        expectEachRefusalTold(std::cref(call), [] {});
        ASSERT_EQ(rig.verify(), 0);
    }
    rig.measure(nSylRLP100::k10V, 0);
}

}  // namespace
