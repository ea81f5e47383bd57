#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "kvhostp/deviceRecord.h"
#include "kvvarop/tarsel/tTarselBus.h"
#include "kvvarorlp/boards/productIDs.h"
#include "simulation/tBoard.h"

// A simulated PXIe-R754 with its bus object up, for tests of primitives. At the end nothing may be left
// behind, nor may the board have been asked for a register that it does not have.
class tTestBoard {
  public:
    static constexpr u32 kID = 7;
    static constexpr u32 kProductID = nSylRLP100::nProductID::kPXIe_R754;

    tTestBoard() {
        nKvHostSim::tDeviceRecord record;
        record.id = kID;
        record.productID = kProductID;
        record.board = board.get();
        nKvHostSim::addDevice(record, &status.code);
        nKvHostSim::startDevice(kID, &status.code);
        node = iDeviceTree::getDeviceTree()->findNode(kID, &status.code);
        descriptor = nSylRLP100::findBoardDescriptor(kProductID, status);
        bus = std::make_unique<nSylP100::tTarselSylvarBus>(*node, *descriptor, nKvBroker100::tGUID(), status);
        EXPECT_EQ(status.code, 0);
    }
    ~tTestBoard() {
        bus.reset();
        EXPECT_EQ(nKvHostSim::removeDevice(kID), 0u) << "left behind";
        EXPECT_TRUE(board->takeUnknownAccesses().empty());
    }
    tTestBoard(const tTestBoard&) = delete;
    tTestBoard& operator=(const tTestBoard&) = delete;

    nSylRLP100::nTarsel::tTarsel& getMap() const { return *bus->getMap(); }
    nSylRLP100::tTarselSylvar& getBoardMap() const { return *bus->getBoardMap(); }
    nSylRLP100::tTarselInterruptDispatcher& getDispatcher() const { return *bus->getDispatcher(); }

    nKvDiag100::tStatus2 status;
    const std::unique_ptr<nSimulation::tBoard> board =
        nSimulation::tBoard::create(nSimulation::tModel::kR754, kProductID);
    iDevice* node = nullptr;
    const nSylRLP100::tBoardDescriptor* descriptor = nullptr;
    std::unique_ptr<nSylP100::tTarselSylvarBus> bus;
};
