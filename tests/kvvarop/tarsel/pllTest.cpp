/*
 * Commits PLL settings against a simulated board and checks the register fields, the lock and the
 * errors for a refused or absent reference.
 */
#include "kvhostp/tPlatformClock.h"
#include "kvvarop/tarsel/tTarselPLLPrimitive.h"
#include "support/tTestBoard.h"

namespace {

using namespace nSylRLP100::nTarsel;

TEST(tTarselPLLPrimitiveTest, LocksToAReferenceThatIsThere) {
    const nKvHostSim::tVirtualTime time;
    tTestBoard test;
    tTarsel& map = test.getMap();
    nSylP100::tTarselPLLPrimitive pll(map);
    nKvDiag100::tStatus2 status;
    const auto commit = [&](u32 referenceSource) {
        status.clear();
        pll.settings = {8, 3, referenceSource};
        pll.commit(status);
        return status.code;
    };
    EXPECT_EQ(commit(10), 0);
    EXPECT_EQ(map.getField(kPLLReference, nullptr), 29u);
    EXPECT_EQ(map.getField(kPLLSetting0, nullptr), 8u);
    EXPECT_EQ(map.getField(kPLLSetting1, nullptr), 3u);
    EXPECT_NE(map.readField(kPLLLocked, nullptr), 0u);

    EXPECT_EQ(commit(0), 0);
    // The lock does not drop at once. Waiting here keeps the old lock from answering for the later
    // commit without a reference clock.
    while (map.readField(kPLLLocked, nullptr) != 0) {
    }
    EXPECT_EQ(commit(11), kStatusInconsistent);
    test.board->setReferenceClock(false);
    EXPECT_EQ(commit(9), kStatusPLLNotLocked);
    EXPECT_STREQ(status.getFile(), "tTarselPLLPrimitive");
    // This is a line number in the primitive's source and has to follow when code there moves.
    EXPECT_EQ(status.getLine(), 119);
    test.board->setReferenceClock(true);
    EXPECT_EQ(commit(9), 0);
}

}  // namespace
