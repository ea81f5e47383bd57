/*
 * Sets up a logged simulated board with a started device, register map and interrupt dispatcher
 * for the chip tests. At the end a test fails if an error is left in the status or the board saw
 * an access it does not know.
 */
#pragma once

#include "kvhostp/iThread.h"
#include "kvhostp/tPlatformClock.h"
#include "kvqrt2p/tQRTHelper.h"
#include "simulation/tBoard.h"
#include "support/tStatusHolder.h"
#include "support/tTestDevice.h"

namespace nKvQrt200 {

// The chip of a simulated R740, in virtual time.
struct tChipRig : testing::Test, tStatusHolder {
    using tStores = std::vector<std::pair<u32, u32>>;  // chip address, value

    tChipRig() { board->setLogging(true); }
    ~tChipRig() override {
        EXPECT_EQ(status.code, 0);
        EXPECT_TRUE(board->takeUnknownAccesses().empty());
    }

    // Turns logged writes into chip addresses and skips reads. A write at offset 0 sets the
    // address for data at offset 2, so (0, 0x12), (2, 0x34) becomes (0x12, 0x34); other offsets
    // are halved, so 8 becomes 4.
    tStores takeStores() {
        tStores stores;
        u32 address = 0;
        for (const nKvHostSim::tRegisterAccess& access : board->takeLog()) {
            if (access.isWrite && access.offset == 0)
                address = access.value;
            else if (access.isWrite)
                stores.emplace_back(access.offset == 2 ? address : access.offset / 2, access.value);
        }
        return stores;
    }

    // Members are built from top to bottom, and the map and dispatcher use those above them, so
    // this order has to stay.
    const nKvHostSim::tVirtualTime time;
    const std::unique_ptr<nSimulation::tBoard> board =
        nSimulation::tBoard::create(nSimulation::tModel::kR740, 0);
    const tTestDevice device{board.get()};
    tMemMappedQRT map{device.getBus(), device.getWindow(), &status};
    tInterruptDispatcher dispatcher{1, 0, 1, 1, map, 1, status};
};

struct tCountingHandler final : nKvRtkit100::iInterruptHandler, nKvRtkit100::iSecondaryInterruptHandler {
    u32 handlePrimary() override {
        ++primaries;
        return nKvRtkit100::kSecondaryWanted;
    }
    void handleSecondary() override { ++secondaries; }

    std::atomic<u32> primaries = 0, secondaries = 0;
};

}  // namespace nKvQrt200
