/*
 * Sets trim codes by hand through the exported calls and looks at the simulated board to see how
 * long they last. A code written by hand goes to the board at once, while measuring with a task or
 * with the outputs is what loads the stored codes, so the order of writes and measurements decides
 * the result. The later tests have the chip read again with refreshDevice, and run the code search
 * against two trims in memory.
 */
#include "kvvaror/access/remoteCall.h"
#include "kvvaror/calibration/qrt/caldacExports.h"
#include "kvvaror/calibration/qrt/tRefactorDacCalibrator.h"
#include "kvvaror/settings/calibrationSettings.h"
#include "support/tDriftedOlderBoard.h"

using namespace nTest;

namespace {

TEST(TrimsByHand, CountUntilLoadingIsEnabledAgain) {
    tDriftedOlderBoard rig(tModel::kR750);
    rig.board->setRangeError(1, 10, 0, 0);
    const auto task = rig.makeInputTask(nSylRLP100::k10V);
    EXPECT_EQ(disableCaldacLoading("Dev1"), 0);
    EXPECT_EQ(writeCaldac("Dev1", 0, 1, 2, 178), 0);
    EXPECT_EQ(writeCaldac("dev1", 1, 1, 1, 7), 0);
    EXPECT_EQ(rig.board->getTrim(0, 3), 178);
    EXPECT_EQ(rig.board->getTrim(1, 10), 7);
    // Code 178 is 50 above 128 and moves the reading from 0 to 10, so one code is worth 0.2 here.
    EXPECT_NEAR(rig.measure(*task, 0)[1], 10, 0.01);
    // Using the outputs loads their trims even while loading is disabled, so the 7 gives way to
    // 128.
    rig.getOutputError();
    EXPECT_EQ(rig.board->getTrim(1, 10), 128);
    EXPECT_EQ(enableCaldacLoading("Dev1"), 0);
    EXPECT_NEAR(rig.measure(*task, 0)[1], 0, 0.01);
}

TEST(TrimsByHand, OfLoadedChannelsCountUntilLoadingIsEnabledToo) {
    tDriftedOlderBoard rig(tModel::kR740);
    const auto task = rig.makeInputTask(nSylRLP100::k10V);
    const f64 before = rig.measure(*task, 0)[1];
    rig.getOutputError();
    // The first measurements have already loaded these channels, so codes written now stay until
    // enableCaldacLoading() makes the next run load them again.
    EXPECT_EQ(writeCaldac("Dev1", 0, 1, 2, 178), 0);
    EXPECT_EQ(writeCaldac("Dev1", 1, 1, 0, 7), 0);
    EXPECT_NEAR(rig.measure(*task, 0)[1], before + 10, 0.01);
    EXPECT_EQ(enableCaldacLoading("Dev1"), 0);
    EXPECT_NEAR(rig.measure(*task, 0)[1], before, 0.01);
    rig.getOutputError();
    EXPECT_EQ(rig.getTrims(), tBytes(36, 128));
}

TEST(TrimsByHand, AreOnlyThoseThatTheBoardHas) {
    constexpr struct {
        tModel model;
        u32 section, channel, role;
    } kCases[] = {{tModel::kR741, 0, 2, 0}, {tModel::kR741, 0, 0, 1},   {tModel::kR741, 0, 0, 4},
                  {tModel::kR741, 2, 0, 0}, {tModel::kR741, 1, ~0u, 0}, {tModel::kR773, 1, 0, 0}};
    for (const auto& [model, section, channel, role] : kCases) {
        tDriftedOlderBoard rig(model);
        EXPECT_EQ(writeCaldac("Dev1", section, channel, role, 1), kStatusNoSuchItem);
        EXPECT_EQ(rig.getTrims(), tBytes(36, 128));
    }
}

TEST(TrimsByHand, TakeNoShortBlock) {
    tDriftedOlderBoard rig(tModel::kR773);
    nSylR100::tRefVoltageControllerSettings settings;
    settings.primitiveId = {rig.kGUID, "AIRefVoltageController", 0};
    nKvRt100::tFixedSizeControlParameterBlock in(8, rig.status);
    const auto send = [&](u32 code, nKvRt100::iControlParameterBlock* block) {
        nSylR100::callOnHost("", settings, "nSylR100::tRefVoltageControllerSupervisor", code, block, nullptr,
                             rig.status);
        return rig.takeCode();
    };
    EXPECT_EQ(send(354, &in), kStatusInconsistent);
    EXPECT_EQ(send(354, nullptr), kStatusObjectMissing);
    EXPECT_EQ(send(351, nullptr), kStatusNotSupported);
    EXPECT_EQ(rig.getTrims(), tBytes(36, 128));
}

TEST(Refresh, MakesTheChipCountUnlessTheBoardIsInUse) {
    tDriftedOlderBoard rig(tModel::kR745);
    rig.measure(nSylRLP100::k10V, 0);
    // The driver does not notice this change by itself: trim 0 stays at 128 until a refresh
    // succeeds and a measurement then loads the 192.
    rig.setChip(235, {192});
    {
        const auto task = rig.makeInputTask(nSylRLP100::k10V, 0);
        task->start(rig.status);
        EXPECT_EQ(refreshDevice("Dev1"), kStatusHeldByOther);
        std::vector<i16> samples(100 * rig.inputCount);
        EXPECT_EQ(task->read(samples.data(), 100, 1000, rig.status), 100u);
    }
    EXPECT_EQ(rig.board->getTrim(0, 0), 128);
    EXPECT_EQ(refreshDevice("Dev1"), 0);
    rig.measure(nSylRLP100::k10V, 0);
    EXPECT_EQ(rig.board->getTrim(0, 0), 192);
}

TEST(Refresh, TellsOfAStartThatFailsAndMakesUpForIt) {
    using nAcquisition::tImageFolder;
    tDriftedOlderBoard rig(tModel::kR745);
    const auto image = tImageFolder::getPath(tImageFolder::listImages(rig.descriptor).back());
    const auto aside = std::filesystem::path(image) += ".aside";
    std::filesystem::rename(image, aside);
    const i32 code = refreshDevice("Dev1");
    // The image is back before the self-calibration, which still returns the refresh's code: the
    // failed start lasts until another refresh succeeds.
    std::filesystem::rename(aside, image);
    EXPECT_LT(code, 0);
    EXPECT_EQ(rig.selfCalibrate(), code);
    EXPECT_EQ(refreshDevice("Dev1"), 0);
    rig.expectUntouched();
}

TEST(Refresh, LeavesANewerBoardAlone) {
    tEEPROMRig rig;
    ASSERT_EQ(rig.start(), 0);
    rig.board->setLogging(true);
    // Empties the log, so that an entry found later can only come from the two refused calls.
    rig.board->takeLog();
    EXPECT_EQ(refreshDevice("Dev1"), kStatusNotSupported);
    EXPECT_EQ(writeCaldac("Dev1", 0, 0, 0, 1), kStatusNoSuchItem);
    EXPECT_TRUE(rig.board->takeLog().empty());
    EXPECT_EQ(rig.verify(), 0);
}

// The simulated trims all act one way. These are a rising and a falling one.
struct tTwoTrims : nSylR100::iCaldacRuntimeManager, nSylR100::iInputReader {
    void write(const nSylR100::tTrim& trim, u32 value, tStatus2&) override { codes[trim.channel] = value; }
    // Input 0 rises with its code and input 1 falls. The codes are unsigned, so one above 255
    // would wrap around here.
    nSylR100::tReadings readMany(tStatus2&) override { return {codes[0] * slope, (255 - codes[1]) * slope}; }

    std::array<u32, 2> codes{};
    f64 slope = 1;
};

TEST(CodeSearch, LeavesTheNearestCodeEitherWayRound) {
    const nKvHostSim::tVirtualTime time;
    tTwoTrims trims;
    const auto search = [&](f64 target) {
        constexpr u32 kChannels[] = {0, 1};
        tStatus2 status;
        nSylR100::tRefactorDacCalibrator(trims).calibrateAll(0, 1, kChannels, trims, target, status);
        return status.code;
    };
    // For code 100 the targets are 99.6 and 100.4. Both must leave 100 in the first trim and 155
    // in the second, which then reads 255 - 155 = 100.
    for (u32 code = 1; code < 255; ++code) {
        for (const f64 beside : {-0.4, 0.4}) {
            ASSERT_EQ(search(code + beside), 0);
            ASSERT_EQ(trims.codes, (std::array{code, 255 - code}));
        }
    }
    // Two targets just outside what codes 0 to 255 can reach, and a NaN, which compares as neither
    // too low nor too high.
    for (const f64 target : {-0.1, 255.1, f64{NAN}})
        EXPECT_EQ(search(target), kStatusCalibrationFailed);
}

}  // namespace
