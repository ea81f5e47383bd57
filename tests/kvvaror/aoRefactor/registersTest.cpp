// The stores of the output's timing engine, by offset and value: most of their bits do nothing on the
// simulated board, so no waveform would tell of a wrong one.
#include "support/probes.h"
#include "tOutputBoard.h"

namespace nSylR100 {
namespace {

using nTest::takeStores;
using tStores = nTest::tOffsetsAndValues;

// The log holds more than this sequence, so the test looks for the first expected store and
// compares from there on, order included.
TEST(OutputRegisters, BringUpResetsTheEngineBeforeItLetsTheOutputsGo) {
    const nKvHostSim::tVirtualTime time;
    const auto board = nSimulation::tBoard::create(tModel::kR754, nSylRLP100::nProductID::kPXIe_R754);
    tDriverRig rig(describe(board.get()));
    // Logging must be on before the start, as the bring-up stores are made within it.
    board->setLogging(true);
    ASSERT_EQ(rig.start(), 0);
    // clang-format off
    const tStores expected{
        {0x0C3, 0x80}, {0x0C0, 0}, {0x265, 0}, {0x0C7, 0x80}, {0x0C4, 0},
        {0x190, 0x20}, {0x190, 0x2}, {0x112, 0x2000},
        {0x19C, 0}, {0x112, 0}, {0x10A, 0}, {0x14C, 0}, {0x14E, 0}, {0x1AC, 0}, {0x18C, 1}, {0x184, 0}, {0x186, 0},
        {0x106, 0x8}, {0x106, 0x10}, {0x106, 0x80}, {0x106, 0x100}, {0x106, 0x200}, {0x106, 0x400},
        {0x106, 0x800}, {0x106, 0x1000}, {0x106, 0x2000},
        {0x196, 0}, {0x184, 0}, {0x112, 0}, {0x19C, 0x10}, {0x1AC, 0}, {0x190, 0x200},
        {0x0A3, 0}};
    // clang-format on
    tStores stores = takeStores(*board);
    // Drops what was stored before the sequence. If its first store never came, this empties the
    // list, and the resize below fills it with zero pairs that cannot equal the expected ones.
    stores.erase(stores.begin(), std::ranges::find(stores, expected.front()));
    // Later stores are not compared; a list that is too short gets zero pairs and so fails.
    stores.resize(expected.size());
    EXPECT_EQ(stores, expected);
}

TEST(OutputRegisters, EachStepOfARunStoresItsOwn) {
    tOutputBoard board;
    tAOTask task(kDevice, {.way = kByDMA, .channels = {1, 0}, .updates = 13, .interval = 20'000});
    nSylP100::tAOTimingRecord& record = task.timing.timingRecord;
    // Three updates in the first buffer and five in each of the two later ones make the 13 of the
    // plan: 3 + 2 * 5.
    record.firstBufferUpdates = 3;
    record.laterBufferUpdates = 5;
    record.buffers = 3;
    record.startOption = record.startDelayOption = record.stopOption1 = 1;
    ASSERT_EQ(task.bringUp(), 0);
    // None of the lists below names a store at these offsets.
    const auto ofInterrupts = {0x088u, 0x0A0u, 0x0A1u, 0x106u, 0x176u, 0x196u, 0x468u};
    // Logging is on just for the one control call, so each list holds the stores of a single step.
    const auto storesOf = [&](u32 code) {
        board->setLogging(true);
        EXPECT_EQ(task.control(task.kTiming, code), 0);
        const tStores stores = takeStores(*board.board, ofInterrupts);
        board->setLogging(false);
        return stores;
    };

    // clang-format off
    tStores commit{{0x009, 0x10}, {0x190, 0x20}, {0x158, 2}, {0x14C, 0x21}, {0x14E, 0x8000}, {0x18C, 0x829},
                   {0x1AC, 0x40}, {0x19C, 0x410}, {0x186, 0x4060}, {0x0C2, 1}, {0x0C6, 0}};
    // The plan puts output 1 first and output 0 second, hence 0 at 0x0C6 and 1 at 0x0C2. The other
    // fourteen, from 0x0CA to 0x0FE, get 15.
    for (u32 output = 2; output < 16; ++output)
        commit.emplace_back(0x0C2 + 4 * output, 15);
    commit.emplace_back(0x190, 0x200);
    EXPECT_EQ(storesOf(nKvRt100::kControlCommit), commit);

    // Counts go in less one: the interval of 20,000 as 19,999, the buffers' 3 and 5 updates as 2
    // and 4, just as the commit stored 2 for three buffers.
    EXPECT_EQ(storesOf(nKvRt100::kControlArm), (tStores{{0x1A8, 1}, {0x0A4, 0}, {0x0A4, 0}, {0x1A8, 1},
                                       {0x150, 1}, {0x154, 1}, {0x112, 0x200}, {0x154, 19'999}, {0x10A, 0x80},
                                       {0x160, 2}, {0x112, 0x80}, {0x160, 4}, {0x112, 0x20}}));
    // Two updates for the two channels, put into the FIFO between arm and start.
    const u16 samples[4]{};
    tStatus2 status;
    task.getTiming().getFIFO().write(samples, sizeof samples, status);
    EXPECT_EQ(storesOf(nKvRt100::kControlStart), (tStores{{0x18C, 0x82D}, {0x18C, 0x829}, {0x112, 0x540}, {0x10A, 1}}));
    EXPECT_EQ(storesOf(nKvRt100::kControlStop), (tStores{{0x112, 0x2000}, {0x10A, 0x1400}, {0x10A, 0}}));
    EXPECT_EQ(storesOf(nKvRt100::kControlDisarm), tStores{});
    EXPECT_EQ(storesOf(nKvRt100::kControlUncommit), (tStores{{0x009, 0}, {0x190, 0x20}, {0x14C, 0x721}, {0x190, 0x200}}));
    // clang-format on
}

}  // namespace
}  // namespace nSylR100
