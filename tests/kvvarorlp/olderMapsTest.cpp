/*
 * Exercises register maps that differ from the main one in how they reach the hardware: through an
 * address and data port, with fields found by number, or with a command bit inside a control
 * register. Most tests build a map on the simulated board, write through it and compare the logged
 * offsets and values in order. The last builds maps that cannot get a bus and checks what they
 * answer.
 */
#include <gtest/gtest.h>

#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvvarorlp/registers/tCDIO.h"
#include "kvvarorlp/registers/tMemMappedHSAO.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"
#include "kvvarorlp/registers/tVELT.h"
#include "support/probes.h"
#include "support/tTestDevice.h"

namespace {

using namespace nSylRLP100;
using namespace nSylRLP100::nQRT;
using namespace nSylRLP100::nVELT;

class tOlderMapsTest : public testing::Test {
  public:
    using tStores = nTest::tOffsetsAndValues;

    // Offset and value of the stores since the last call.
    tStores takeStores() { return nTest::takeStores(board); }

    nKvHostSim::tRegisterFile board;
    tTestDevice device{&board};
    tStatus2 status;
};

TEST_F(tOlderMapsTest, WindowedRegistersStoreTheAddressFirst) {
    tMemMappedHSAO map(device.getBus(), device.getWindow(), &status);
    // Switched on after the map is built, so stores of its constructor stay out of the comparison.
    board.setLogging(true);
    map.writeRegister(kHSAOCode + 5, 0x1234, &status);
    map.writeField(atChannel(kHSAOTimed, 2), 1, &status);
    map.writeField(kClearHSAOChannelList, 1, &status);
    map.writeField(kClearHSAOChannelList, 1, &status);
    map.writeDirect(kHSAOAddressPort, 0, &status);
    // Each windowed write is a pair: the inner address to 0x18, then the value to 0x1E. Channel 2
    // becomes bit 2, thus 4. The clear command goes out both times although its value is the same,
    // and a direct write to the port itself stores just once.
    EXPECT_EQ(takeStores(), (tStores{{0x18, 5},
                                     {0x1E, 0x1234},
                                     {0x18, 0x10},
                                     {0x1E, 4},
                                     {0x18, 0x16},
                                     {0x1E, 1},
                                     {0x18, 0x16},
                                     {0x1E, 1},
                                     {0x18, 0}}));
    EXPECT_EQ(status.code, 0);
}

TEST_F(tOlderMapsTest, RouteDataReachesFourFieldsOfTheCorrelatedBlock) {
    tCDIO map(device.getBus(), device.getWindow(), &status);
    auto control = map.findRegister(static_cast<u32>(kCDIOControl), &status);
    for (const auto& [field, value, code] : {std::tuple<u32, u32, i32>{1, 1, kStatusRegisterIdOutOfRange},
                                             {2, 1, kStatusRegisterIdOutOfRange},
                                             {5, 3, 0},
                                             {5, 4, kStatusFieldValueTooWide},
                                             {7, 0, kStatusRegisterIdOutOfRange}}) {
        // A status of its own per row, since the error of one would keep the next from running.
        tStatus2 own;
        control.setField(field, value, &own);
        EXPECT_EQ(own.code, code) << field;
    }
    // Field 5 holds two bits, so 3 lands as 3 << 5 and the refused 4 changes nothing.
    EXPECT_EQ(map.getRegister(kCDIOControl, &status), 0x60u);
    // A failed lookup gives an object that tests false, besides the error.
    EXPECT_FALSE(map.findRegister(static_cast<u32>(kCDIOStatus), &status));
    EXPECT_EQ(status.code, kStatusRegisterIdOutOfRange);
}

// A command bit goes out once; a field set without a flush does not go out at all.
TEST_F(tOlderMapsTest, ADMAChannelKeepsNoCommands) {
    board.setInput(0, 0x04, 32, 0x8000);
    tVELTChannel map(device.getBus(), device.getWindow(), &status);
    board.setLogging(true);
    map.setField(kTransferMode, 4, &status);
    map.setField(kLinkInterruptOff, 1, &status);
    EXPECT_EQ(takeStores(), tStores{});
    map.flush(kChannelControl, &status);
    map.flush(kChannelControl, &status);
    map.writeDirect(kChannelCommand, kStopChannel, &status);
    // 0x48004 joins the 0x8000 laid over the register, mode 4 and the command bit 0x40000. The
    // second flush still stores, but without the command.
    EXPECT_EQ(takeStores(), (tStores{{0x04, 0x48004}, {0x04, 0x8004}, {0x00, 4}}));
    EXPECT_EQ(status.code, 0);
}

TEST_F(tOlderMapsTest, AMapWithoutABusOwnsNothing) {
    constexpr u32 kBusless = 8;
    nKvHostSim::addDevice({.id = kBusless, .hasBus = false}, &status.code);
    nKvHostSim::startDevice(kBusless, &status.code);
    EXPECT_EQ(status.code, 0);
    // Number 8 exists without a bus; 99 was never added.
    for (u32 id : {kBusless, 99u}) {
        tStatus2 own;
        tQRT_Sylvar map(id, 0, &own);
        EXPECT_LT(own.code, 0);
        // The exact code is required for the device without a bus; for the unknown one a negative
        // code is enough.
        EXPECT_TRUE(id != kBusless || own.code == kStatusWindowNotFound);
        tStatus2 access;
        // Reads give all ones in the width of the register, here 8 bits, and report the failure to
        // a status that was clean.
        EXPECT_EQ(map.readField(kSerialDataIn, &access), 0xFFu);
        EXPECT_EQ(access.code, kStatusWindowMapFailed);
    }
    // The maps went out of scope with the loop, so the device is removed after their destructors
    // have run.
    EXPECT_EQ(nKvHostSim::removeDevice(kBusless), 0u);
}

}  // namespace
