#pragma once

#include "acquisition/tImageFolder.h"
#include "kvhostp/tPlatformClock.h"
#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"
#include "simulation/tBoard.h"
#include "support/probes.h"
#include "support/tStatusHolder.h"

namespace nTest {

using nKvDiag100::tStatus2;
using tBytes = std::vector<u8>;

// The board by which the tests of calibrations and EEPROMs know a model: for PCI or for PXI.
const nSylRLP100::tBoardDescriptor& findRigBoard(nSimulation::tModel model);

// A board as "Dev1" of its host, on virtual time, with store, initialiser and client as the framework
// starts them. At the end nothing may be left of it, and no access may have been unknown to the board.
class tEEPROMRig : public tStatusHolder {
  public:
    static constexpr nKvBroker100::tGUID kGUID{std::array<u32, 4>{1, 2, 3, 4}};  // a tAITask finds it

    struct tSetup {
        nSimulation::tModel model = nSimulation::tModel::kR754;
        std::string host{};
        bool isMarkedSimulated = false;
    };

    // The board is not started yet, so that a test can prepare its chip.
    explicit tEEPROMRig(const tSetup& setup);
    tEEPROMRig() : tEEPROMRig(tSetup()) {}
    ~tEEPROMRig();

    i32 start();  // a board that runs is removed first
    void remove();

    // A manager that holds the EEPROM.
    std::unique_ptr<nSylR100::tVaroEEPROMRuntimeManager> hold();
    std::unique_ptr<nKvRt120::iDriverClient> makeClient();
    i32 verify();

    tBytes getChip(u32 address = 0, u32 count = 1024) { return getEEPROMBytes(*board, address, count); }
    void setChip(u32 address, const tBytes& bytes);
    tBytes getStoredCalibration();
    // Whether the EEPROM's window is closed and the bus interface as it was at first. Takes the board's log.
    bool isAtRest();

    nKvHostSim::tVirtualTime time;
    const tSetup setup;
    const u32 productID;
    const nSylRLP100::tBoardDescriptor& descriptor;
    const std::unique_ptr<nSimulation::tBoard> board;

  private:
    const std::shared_ptr<nAcquisition::tImageFolder> images_;
    bool isPresent_ = false;
    std::map<std::pair<u32, u32>, u32> lastStores_;  // by space and offset
};

}  // namespace nTest
