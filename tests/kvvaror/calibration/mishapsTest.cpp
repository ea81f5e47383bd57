#include "kvroute2p/routing.h"
#include "kvvaror/access/driverQueries.h"
#include "kvvaror/calibration/runtimes/tAIRuntimeManager.h"
#include "kvvaror/eeprom/eepromExports.h"
#include "support/allocations.h"
#include "support/loadedModule.h"
#include "support/refusals.h"
#include "support/tDriftedBoard.h"
#include "support/tShortBursts.h"

using namespace nTest;

namespace {

// Without a layout the passwords would be bytes of the header, and the time would go over the product ID.
TEST(Mishaps, ABoardWithADamagedHeaderHasNoBooks) {
    tDriftedBoard rig;
    rig.setChip(34, {0, 11});
    rig.restart();
    EXPECT_EQ(rig.open(u""), kStatusBoardMemoryFault);
    EXPECT_EQ(rig.close(), kStatusInvalidCalibrationHandle);
    EXPECT_EQ(rig.call(&tDriftedBoard::tManager::changePassword, u"", u"new"), kStatusBoardMemoryFault);
    EXPECT_EQ(rig.restore(), kStatusBoardMemoryFault);
    EXPECT_EQ(rig.selfCalibrate(), kStatusBoardMemoryFault);
    EXPECT_EQ(rig.getTime(0), kStatusBoardMemoryFault);
    rig.expectUntouched();
}

// The passwords' place has a size that counts for nothing. Their address counts, and must not lead into the
// header: an empty password would open the calibration there, and a new one would go over the product ID.
TEST(Mishaps, PasswordsThatLieInTheHeaderOpenNothing) {
    for (const tModel model : {tModel::kR754, tModel::kR773}) {
        SCOPED_TRACE(static_cast<u32>(model));
        tCalibrationRig rig({model});
        rig.setChip(18, {0, 0});
        rig.restart();
        EXPECT_EQ(rig.open(), 0);
        EXPECT_EQ(rig.close(1), 0);
        rig.setChip(16, {0, 0});
        rig.restart();
        const i32 code = rig.open(u"");
        EXPECT_LT(code, 0);
        EXPECT_EQ(rig.call(&tDriftedBoard::tManager::changePassword, u"", u"new"), code);
        rig.expectChipUntouched();
    }
}

// One wrong bit each. It would lead a write over the header or the external calibration, or copy half an
// area.
TEST(Mishaps, AnAreaThatCannotBeTrueIsNeitherWrittenNorCopied) {
    const struct {
        u32 address;
        u8 value;
        i32 (tCalibrationRig::*operation)();
        i32 code;
    } kCases[] = {
        {25, 0, &tCalibrationRig::restore, kStatusBoardMemoryFault},  // the area in use begins at 0
        {64, 6, &tCalibrationRig::selfCalibrate,
         kStatusBoardMemoryFault},                                  // six inputs, which no area has room for
        {23, 112, &tCalibrationRig::restore, kStatusInconsistent},  // the external area is too short for four
        {24, 1, &tCalibrationRig::selfCalibrate,
         kStatusBoardMemoryFault},                                      // the area in use is the external one
        {25, 192, &tCalibrationRig::restore, kStatusBoardMemoryFault},  // or reaches into it
        {24, 2, &tCalibrationRig::restore,
         kStatusBoardMemoryFault},  // or lies on the board's register constants
        {31, 138, &tCalibrationRig::restore, kStatusBoardMemoryFault},  // the user's text reaches into it
    };
    for (const auto& [address, value, operation, code] : kCases) {
        SCOPED_TRACE(address);
        tDriftedBoard rig;
        rig.setChip(address, {value});
        rig.restart();
        EXPECT_EQ((rig.*operation)(), code);
        rig.expectChipUntouched();
    }
}

TEST(Mishaps, EachRefusedAllocationIsAStatusAndLeavesTheBoardFree) {
    tDriftedBoard rig;
    const std::u16string password = u"test";
    auto* const thermometer = rig.query<nKvCalMgr100::iCalibrationTemperature>();
    u8 byte = 0;
    const std::function<i32()> calls[] = {
        [&] { return readEEPROM("Dev1", 1000, &byte); },
        [&] { return writeEEPROM_MultiByte("Dev1", 1000, &byte, 1); },
        [&] {
            rig.client->verifyDevice(rig.status);
            return rig.takeCode();
        },
        [&] {
            rig.getTemperature(1);
            return rig.last.code;
        },
        [&] { return rig.call(&tDriftedBoard::tManager::changePassword, password, password); },
        [&] { return rig.restore(); },
        [&] {
            thermometer->readTemperature(rig.status);
            return rig.takeCode();
        },
    };
    for (const auto& call : calls) {
        SCOPED_TRACE(&call - calls);
        ASSERT_EQ(call(), 0);
        expectEachRefusalTold(std::cref(call), [&] { EXPECT_EQ(rig.verify(), 0); });
    }
    rig.expectUntouched();
}

TEST(Mishaps, AnAdjustmentDoesNotOutliveItsDriver) {
    tDriftedBoard rig;
    for (const bool isReset : {true, false}) {
        ASSERT_EQ(rig.open(), 0);
        ASSERT_EQ(rig.adjust(), 0);
        if (isReset)
            rig.client->reset(rig.status);
        else
            ASSERT_EQ(rig.start(), 0);
        EXPECT_EQ(rig.close(), kStatusCancelled);
        rig.expectUntouched();
    }
}

// What it had suspended may be somebody else's by now.
TEST(Mishaps, AnAdjustmentThatHasLostItsDriverResumesNoRouting) {
    const tShortBursts shortBursts;
    for (const auto& [model, volts] : {std::pair(tModel::kR773, 4.0), {tModel::kR784, 7.5}}) {
        tCalibrationRig rig({model});
        rig.restart();
        for (const bool isReset : {true, false}) {
            SCOPED_TRACE(testing::Message() << rig.productID << (isReset ? " reset" : " removed"));
            ASSERT_EQ(rig.open(), 0);
            ASSERT_EQ(rig.adjust(volts, volts), 0);
            if (isReset)
                rig.client->reset(rig.status);
            else
                ASSERT_EQ(rig.start(), 0);
            nKvRt120::tDriverProxy somebodyElse(rig.kGUID, rig.status);
            askDriver(somebodyElse, nSylR100::kDriverReserveRouting, rig.status);
            EXPECT_EQ(rig.close(), kStatusCancelled);
            ASSERT_EQ(rig.takeCode(), 0);
            nKvRoute210::tPoolOfRoutingPools::reserveAll(rig.kGUID, rig.status);
            EXPECT_EQ(rig.takeCode(), kStatusHeldByOther);
            ASSERT_EQ(rig.start(), 0);
        }
    }
}

TEST(Mishaps, RemovalDuringTheCommitLeavesBothAreasWhole) {
    tDriftedBoard rig;
    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjust(), 0);
    {
        const tMeanwhile removal([&] {
            for (u32 waited = 0; rig.getChip() == rig.chip && waited < 1000; ++waited)
                tThreadUtility::sleep(1);
            rig.remove();
        });
        EXPECT_EQ(rig.close(), kStatusCancelled);
    }
    EXPECT_TRUE(rig.hasChangedOnly(rig.kExternalArea, rig.kAreaSize));
    ASSERT_EQ(rig.start(), 0);
    EXPECT_EQ(rig.restore(), 0);
    EXPECT_LT(rig.getOutputError(), 1);
}

TEST(Mishaps, ABurstThatEndsEarlyHasNoAverage) {
    tDriftedBoard rig({tModel::kR754});
    auto descriptor = *nSylRLP100::findBoardDescriptor(rig.productID, rig.status);
    auto record = *descriptor.aiRecord;
    auto converter = *record.converter;
    auto parameters = *converter.parameters;
    descriptor.aiRecord = &record;
    record.converter = &converter;
    converter.parameters = &parameters;
    parameters.scanCountOffset -= 10;

    nSylR100::tAIRuntimeManager inputs({"", rig.kGUID, &descriptor});
    inputs.configureChannel({.divisor = 83, .samples = 100}, 0, rig.status);
    f64 mean = 7;
    inputs.readAverages({&mean, 1}, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusCalibrationSamplesLost);
    EXPECT_EQ(mean, 7);
}

}  // namespace
