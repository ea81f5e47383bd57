/*
 * Gives the output tests a simulated board with a started driver on virtual time. Construction
 * expects the start to succeed, and destruction expects that the board met no access it does not
 * know.
 */
#pragma once

#include "kvhostp/tPlatformClock.h"
#include "support/handMade/tAOTask.h"
#include "support/tDriverRig.h"
#include "support/tWorker.h"
#include "support/times.h"

namespace nSylR100 {

using nSimulation::tModel;
using tCodes = std::vector<i32>;
using enum tAOTask::tWay;
using enum nSylP100::tAORequestCondition;

inline constexpr tAOTask::tWay kBufferedWays[] = {kByDMA, kByInterrupt};
inline constexpr tGUID kDevice = tDriverRig::kGUID;

// A simulated board with its driver started, on virtual time.
struct tOutputBoard {
    explicit tOutputBoard(tModel model = tModel::kR754, u64 accessTime = 100)
        : time(accessTime),
          productID(model == tModel::kR754 ? nSylRLP100::nProductID::kPXIe_R754
                                           : nSylRLP100::nProductID::kPCI_R784),
          board(nSimulation::tBoard::create(model, productID)) {
        EXPECT_EQ(rig.start(), 0);
    }
    // Runs before the members go, so accesses made while the driver shuts down are not checked.
    ~tOutputBoard() { EXPECT_EQ(board->takeUnknownAccesses().size(), 0u); }
    nSimulation::tBoard* operator->() const { return board.get(); }

    // The order of the members matters: the rig is built from the board and must go before it, and
    // the time outlasts both.
    nKvHostSim::tVirtualTime time;
    const u32 productID;
    const std::unique_ptr<nSimulation::tBoard> board;
    tDriverRig rig{describe(board.get(), productID)};
};

}  // namespace nSylR100
