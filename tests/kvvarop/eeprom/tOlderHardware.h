#pragma once

#include <gtest/gtest.h>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/tPlatformClock.h"
#include "kvvarop/calibration/qrt/tCalSubsystem.h"
#include "simulation/tBoard.h"
#include "support/probes.h"
#include "support/tEEPROMRig.h"
#include "support/tStatusHolder.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;
using nSimulation::tModel;
using tBytes = std::vector<u8>;

// The calibration hardware of a simulated older board, without the rest of its device.
class tOlderHardware : public tStatusHolder {
  public:
    static constexpr u32 kID = 15;

    explicit tOlderHardware(tModel model) : descriptor(nTest::findRigBoard(model)) {
        board = nSimulation::tBoard::create(model, descriptor.productID);
        nKvHostSim::addDevice({.id = kID, .productID = descriptor.productID, .board = board.get()},
                              &status.code);
        nKvHostSim::startDevice(kID, &status.code);
        map.emplace(kID, u64{0}, &status);
        board->takeUnknownAccesses();  // the map resets the registers of every variant
        parts.emplace(descriptor, *map, false, status);
        board->setLogging(true);
    }
    ~tOlderHardware() {
        board->setLogging(false);
        parts.reset();
        map.reset();
        EXPECT_EQ(status.code, 0);
        EXPECT_EQ(nKvHostSim::removeDevice(kID), 0u);
        for (const nKvHostSim::tRegisterAccess& access : board->takeUnknownAccesses())
            ADD_FAILURE() << "unknown access at " << access.offset;
    }

    tBytes getChip(u32 address, u32 count) { return nTest::getEEPROMBytes(*board, address, count); }
    // What the devices have seen since the last call: the data bit of each rising clock, 'E' where the EEPROM
    // is deselected, and 'a' to 'e' where a device line falls.
    std::string takeTraffic() {
        std::string traffic;
        for (const nKvHostSim::tRegisterAccess& access : board->takeLog()) {
            if (!access.isWrite || access.offset != 0x0D)
                continue;
            if ((access.value & ~wires_ & 1) != 0)
                traffic += (access.value & 2) != 0 ? '1' : '0';
            for (u32 wire = 2; wire < 8; ++wire)
                if (((wires_ & ~access.value) >> wire & 1) != 0)
                    traffic += "Eabcde"[wire - 2];
            wires_ = access.value;
        }
        return traffic;
    }

    const nKvHostSim::tVirtualTime time;
    const nSylRLP100::tBoardDescriptor& descriptor;
    std::unique_ptr<nSimulation::tBoard> board;
    std::optional<nSylRLP100::tQRT_Sylvar> map;
    std::optional<tCalSubsystem> parts;

  private:
    u32 wires_ = 0;
};

}  // namespace nSylP100
