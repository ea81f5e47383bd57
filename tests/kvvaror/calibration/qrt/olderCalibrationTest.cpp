/*
 * Calibrates simulated boards that have been made to drift, and compares the EEPROM and the trims
 * with what should be there. Area 0 belongs to self-calibration and area 1 to the external
 * calibration. Self-calibration writes trims, temperature and time into area 0; an adjustment is
 * kept back until close(), which fills area 1 and then copies it to area 0, and restore() copies
 * in that same direction. A plain close() commits a session and close(1) drops it. Tests restart
 * the board where a result must come from the chip and not from what the driver remembers.
 */
#include "kvdiagp/description.h"
#include "support/items.h"
#include "support/loadedModule.h"
#include "support/tDriftedOlderBoard.h"

using namespace nTest;

namespace {

using enum tModel;
using tManager = tDriftedOlderBoard::tManager;

// The time that the external area holds before an adjustment. Tests compare with it to tell
// whether that area's time was written.
constexpr i64 kFactoryTime = 0xDA319180;

// Takes what follows the first hyphen, since GoogleTest allows no hyphen in a test name. Without
// one, find() gives npos, npos + 1 is 0 and the whole name is used.
std::string nameModel(const testing::TestParamInfo<tModel>& info) {
    const std::string_view name = findRigBoard(info.param).name;
    return std::string(name.substr(name.find('-') + 1));
}

struct tWithBoard : testing::TestWithParam<tModel> {
    tDriftedOlderBoard rig{GetParam()};
};
struct EveryModel : tWithBoard {};
struct EveryCalibrator : tWithBoard {};
struct EitherChip : tWithBoard {};
INSTANTIATE_TEST_SUITE_P(, EveryModel,
                         testing::Values(kR740, kR741, kR745, kR750, kR752, kR753, kR762, kR763, kR773),
                         nameModel);
INSTANTIATE_TEST_SUITE_P(, EveryCalibrator, testing::Values(kR741, kR745, kR750, kR762, kR773), nameModel);
INSTANTIATE_TEST_SUITE_P(, EitherChip, testing::Values(kR741, kR773), nameModel);

// ---- What succeeds

TEST_P(EveryModel, CalibratesItself) {
    EXPECT_GT(rig.getInputError(), 5);
    rig.board->setTemperature(-10.5);
    ASSERT_EQ(rig.selfCalibrate(), 0);

    // The chip image in the rig is what hasChangedOnly() compares with, so this byte, which
    // changes along with the calibration, is entered there first.
    if (rig.hasSmallChip && GetParam() != kR745)  // ours is the one for PXI
        rig.chip[254] = 0xF3;
    const auto own = rig.getArea(0);
    EXPECT_TRUE(rig.hasChangedOnly({own.trims, own.temperature, own.time}));
    rig.restart();
    rig.expectCalibrated();
    EXPECT_NEAR(rig.getTemperature(0), -10.5, 0.5);
    EXPECT_NEAR(rig.query<nKvCalMgr100::iCalibrationTemperature>()->readTemperature(rig.status), -10.5, 0.5);
    EXPECT_NEAR(rig.getTime(0), tHostSysInfo::getTime().toCount(kTimeSeconds, nullptr), 60);
    EXPECT_EQ(rig.getTime(1), kFactoryTime);

    // The simulated filters add no offset of their own.
    const auto eeprom = rig.hold();
    const auto read = [&](u32 kind, u32 channel, const tScaledRange& range) {
        u8 code = 0;
        eeprom->readCoefficient(nSylP100::tEEPROMPath::kCached, {kind, 1, channel, range}, {&code, 1},
                                rig.status);
        return code;
    };
    // Two kinds to compare on a kR745 (34 and 35), one on a kR750, where the comparison yields 1,
    // and none on the others.
    const u32 filters = GetParam() == kR745 ? 2 : GetParam() == kR750;
    for (u32 channel = 0; channel < rig.inputCount; ++channel) {
        for (u32 filter = 0; filter < filters; ++filter)
            EXPECT_EQ(read(34 + filter, channel, nSylRLP100::k10V), read(6, channel, nSylRLP100::k10V));
        if (GetParam() <= kR741) {
            for (const tScaledRange& range : {nSylRLP100::k20V, nSylRLP100::k50V})
                EXPECT_TRUE(read(0, channel, range) == 128 && read(6, channel, range) == 128);
        }
    }
}

// With a reference that is stored as 0.2 % high: 524 parts of a code.
TEST(WholeBursts, CalibrateAnR741) {
    tDriftedOlderBoard rig(kR741);
    rig.shortBursts.end();
    rig.drift(0.002);
    // Low byte first: 0x020C is 524.
    rig.setChip(rig.getArea(0).reference.address, {0x0C, 0x02});
    rig.restart();
    ASSERT_EQ(rig.selfCalibrate(), 0);
    rig.expectCalibrated();
}

TEST_P(EveryCalibrator, IsAdjustedAgainstAKnownVoltage) {
    rig.drift(0.002);
    rig.board->setTemperature(31);
    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjustAsUsual(), 0);
    EXPECT_EQ(rig.getChip(), rig.chip);
    ASSERT_EQ(rig.close(), 0);
    EXPECT_EQ(rig.getWholeArea(0), rig.getWholeArea(1));
    // The stored reference follows the drift of 0.2 %: 4.5 * 1.002 is 4.509 and 5 * 1.002 is 5.01.
    EXPECT_NEAR(rig.getExternalReference(), GetParam() == kR773 ? 4.509 : 5.01, 1e-4);
    rig.restart();
    rig.expectCalibrated();
    EXPECT_NEAR(rig.getTemperature(1), 31, 0.5);
    EXPECT_NE(rig.getTime(1), kFactoryTime);
}

TEST(OlderSelfCalibration, GoesByTheAdjustedReferenceAgainAndAgain) {
    tDriftedOlderBoard rig(kR773);
    rig.drift(0.002);
    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjustAsUsual(), 0);
    ASSERT_EQ(rig.close(), 0);
    // Two rounds, because a self-calibration that overwrote the adjusted reference could pass the
    // first and spoil the second.
    for (u32 round = 0; round < 2; ++round) {
        rig.drift(0.002);
        ASSERT_EQ(rig.selfCalibrate(), 0);
        rig.expectCalibrated();
    }
}

TEST(OlderSelfCalibration, HasATemperatureAtFreezingPoint) {
    tDriftedOlderBoard rig(kR741);
    rig.board->setTemperature(0);
    // Zero bytes in the temperature's place mean that there is none, as KeepsItsBooks shows, so a
    // reading of 0 must be stored in a way that differs from them.
    ASSERT_EQ(rig.selfCalibrate(), 0);
    EXPECT_NEAR(rig.getTemperature(0), 0, 0.5);
    EXPECT_EQ(rig.last.code, 0);
}

TEST_P(EitherChip, RestoresForTheVeryNextRunOfATask) {
    ASSERT_EQ(rig.selfCalibrate(), 0);
    // The task is made before restore() and used again after it, so its next run must fetch the
    // trims anew and not keep those of its first run.
    const auto task = rig.makeInputTask(nSylRLP100::k5V);
    rig.measure(*task, 0);
    const tBytes selfCalibrated = rig.getTrims();
    ASSERT_EQ(rig.restore(), 0);
    EXPECT_EQ(rig.getWholeArea(0), rig.getWholeArea(1));
    rig.measure(*task, 0);
    rig.getOutputError();
    EXPECT_NE(selfCalibrated, tBytes(36, 128));
    EXPECT_EQ(rig.getTrims(), tBytes(36, 128));
}

// ---- What does not

TEST_P(EveryCalibrator, RefusesAGainThatIsOutOfReach) {
    rig.board->setInputError(1, 0.03, 0);
    EXPECT_EQ(rig.selfCalibrate(), kStatusSelfCalibrationOutOfBounds);
    rig.expectUntouched();
}

TEST_P(EveryCalibrator, RefusesAKnownVoltageThatIsNotThere) {
    ASSERT_EQ(rig.open(), 0);
    // No voltage, almost none, the wrong sign and far too much. Each refusal leaves the session
    // open, and closing it then commits nothing.
    for (const f64 applied : {0.0, 0.01, -rig.getUsualKnownVolts(), 11.0})
        EXPECT_EQ(rig.adjust(rig.getUsualKnownVolts(), applied), kStatusAdjustmentOutOfBounds) << applied;
    EXPECT_EQ(rig.close(), 0);
    rig.expectUntouched();
}

TEST(OlderAdjustment, RefusesAKnownVoltageThatTheConverterClips) {
    tDriftedOlderBoard rig(kR773);
    // A gain that is 0.3 % high turns 4.998 V into 5.013 V, beyond the 5 V range, so the clipped
    // reading cannot tell the true error.
    rig.board->setRangeError(0, 5, 0.003, 0);
    ASSERT_EQ(rig.open(), 0);
    EXPECT_EQ(rig.adjust(4.998, 4.998), kStatusAdjustmentOutOfBounds);
}

TEST(OlderAdjustment, NamesTheVoltagesThatItAccepts) {
    tDriftedOlderBoard rig(kR745);
    ASSERT_EQ(rig.open(), 0);
    EXPECT_EQ(rig.adjust(5.5, 5.5), kStatusReferenceOutOfRange);
    using tItem = nKvDiag100::tIntrinsicTypeReportable<f64>;
    const auto& report = dynamic_cast<const nKvDiag100::tStatus2Description&>(*rig.last.getDescription());
    EXPECT_EQ(report.findReportItem<tItem>(kItemLowLimit)->getValues(), std::vector{4.995});
    EXPECT_EQ(report.findReportItem<tItem>(kItemHighLimit)->getValues(), std::vector{5.005});
    EXPECT_EQ(rig.close(), 0);
    rig.expectUntouched();
}

TEST(OlderSelfCalibration, RefusesAStoredReferenceThatIsNoNumber) {
    tDriftedOlderBoard rig(kR773);
    // Read as a 32-bit float these bytes are a NaN, for which a comparison with either limit is
    // false.
    rig.setChip(rig.getArea(0).reference.address, {0xFF, 0xFF, 0xFF, 0xFF});
    rig.restart();
    EXPECT_EQ(rig.selfCalibrate(), kStatusSelfCalibrationOutOfBounds);
    rig.expectUntouched();
}

TEST(OlderSelfCalibration, ParksAnOutputThatItCannotTrim) {
    tDriftedOlderBoard rig(kR741);
    rig.board->setOutputError(1, 0.03, 0);
    EXPECT_EQ(rig.selfCalibrate(), kStatusSelfCalibrationOutOfBounds);
    rig.expectUntouched();
}

TEST_P(EitherChip, KeepsNothingOfACancelledSession) {
    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjustAsUsual(), 0);
    EXPECT_EQ(rig.getTime(1), kFactoryTime);
    // A self-calibration is refused while a session is open, and the session survives the refusal:
    // it can go on adjusting.
    EXPECT_EQ(rig.selfCalibrate(), kStatusCalibrationAlreadyOpen);
    ASSERT_EQ(rig.adjustAsUsual(), 0);
    EXPECT_EQ(rig.close(1), 0);
    rig.expectUntouched();
}

TEST(OlderAdjustment, IsCancelledWithItsManager) {
    tDriftedOlderBoard rig(kR773);
    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjustAsUsual(), 0);
    rig.query<nKvCalMgr100::iCalibrationManagerBroker>()->releaseCalibrationManager();
    rig.expectUntouched();
}

TEST_P(EitherChip, HasOneWholeAreaAfterALossOfPower) {
    // Leaves a session open, which the caller has to use or to close before the next one can be
    // opened.
    const auto restartMended = [&] {
        rig.remove();
        rig.board->mendEEPROM();
        rig.restart();
        EXPECT_EQ(rig.verify(), 0);
        EXPECT_EQ(rig.open(), 0);
    };
    const tBytes factory = rig.getWholeArea(0);
    // The EEPROM fails while area 0 is being written. That area is spoilt, area 1 is still whole,
    // and restore() repairs the first from the second.
    rig.board->breakEEPROM(15);
    EXPECT_EQ(rig.selfCalibrate(), kStatusHardwareTimeout);
    restartMended();
    EXPECT_EQ(rig.close(1), 0);
    EXPECT_NE(rig.getWholeArea(0), factory);
    EXPECT_EQ(rig.getWholeArea(1), factory);
    EXPECT_EQ(rig.restore(), 0);

    // Before the external area is whole, and during the copy.
    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjustAsUsual(), 0);
    rig.board->breakEEPROM(15);
    EXPECT_EQ(rig.close(), kStatusHardwareTimeout);
    restartMended();
    EXPECT_EQ(rig.getWholeArea(0), factory);
    ASSERT_EQ(rig.adjustAsUsual(), 0);
    // Breaks later than the 15 above: area 1 is complete by then and the copy to area 0 is not, so
    // restore() can finish the work.
    rig.board->breakEEPROM(60);
    EXPECT_EQ(rig.close(), kStatusHardwareTimeout);
    restartMended();
    EXPECT_EQ(rig.close(1), 0);
    EXPECT_NE(rig.getWholeArea(0), rig.getWholeArea(1));
    EXPECT_EQ(rig.restore(), 0);
    rig.expectCalibrated();
}

TEST(OlderSelfCalibration, LeavesARunningTaskAlone) {
    tDriftedOlderBoard rig(kR741);
    for (u32 round = 0; round < 2; ++round) {
        // Opening and closing a session is allowed beside a task. What needs the converters is
        // refused, and without moving a trim.
        const auto expectRefusal = [&] {
            const tBytes trims = rig.getTrims();
            EXPECT_EQ(rig.selfCalibrate(), kStatusHeldByOther);
            EXPECT_EQ(rig.open(), 0);
            EXPECT_EQ(rig.adjustAsUsual(), kStatusHeldByOther);
            EXPECT_EQ(rig.close(), 0);
            EXPECT_EQ(rig.getTrims(), trims);
        };
        {
            const auto input = rig.makeInputTask(nSylRLP100::k5V, 0);
            input->start(rig.status);
            expectRefusal();
        }
        {
            nSylR100::tAOTask output(rig.kGUID, {.channels = {1}});
            EXPECT_EQ(output.bringUp(), 0);
            EXPECT_EQ(output.commit(), 0);
            expectRefusal();
        }
        if (round == 0) {  // the stored trims of output 0 are then not those that it has
            EXPECT_EQ(rig.selfCalibrate(), 0);
            EXPECT_EQ(rig.restore(), 0);
        }
    }
}

TEST_P(EitherChip, EndsWhenTheDeviceIsRemoved) {
    for (const u32 milliseconds : {1, 700, 4321}) {
        {
            // The scope ends this tMeanwhile before start(), so that a late remove() does not take
            // away the board just started.
            const tMeanwhile removal([&] {
                tThreadUtility::sleep(milliseconds);
                rig.remove();
            });
            EXPECT_LT(rig.selfCalibrate(), 0) << milliseconds;
        }
        EXPECT_EQ(rig.start(), 0);
        rig.expectUntouched();
    }
}

// ---- The books

TEST_P(EitherChip, KeepsItsBooks) {
    EXPECT_EQ(rig.call(&tManager::changePassword, u"test", u"fives"), kStatusPasswordTooLong);
    EXPECT_EQ(rig.call(&tManager::changePassword, u"Test", u"four"), kStatusWrongPassword);
    EXPECT_EQ(rig.call(&tManager::changePassword, u"test", u"four"), 0);
    // Five characters fit, so "bench 7" is cut to "bench" with a warning and not refused with an
    // error.
    EXPECT_EQ(rig.call(&tManager::setUserInformation, u"bench 7"), kWarningUserInformationCut);
    rig.restart();
    EXPECT_EQ(rig.getUserText(), u"bench");
    EXPECT_EQ(rig.manager->getCalibrationInterval(rig.status), 12u);
    EXPECT_NEAR(rig.getTemperature(1), 25, 0.01);
    EXPECT_EQ(rig.getTime(2), kStatusNoSuchItem);
    EXPECT_EQ(rig.open(u"test"), kStatusWrongPassword);
    EXPECT_EQ(rig.open(u"four"), 0);
    tThreadUtility::sleep(2000);
    // Closing without an adjustment still renews the external time, and nothing else on the chip.
    EXPECT_EQ(rig.close(), 0);
    EXPECT_NE(rig.getTime(1), kFactoryTime);
    EXPECT_TRUE(rig.hasChangedOnly({rig.getArea(1).time}));

    for (const u32 area : {0, 1})
        for (const auto& [address, size] : {rig.getArea(area).time, rig.getArea(area).temperature})
            rig.setChip(address, tBytes(size, 0));
    rig.restart();
    // The codes for area 1 lie 2 below those for area 0. The index is signed so that the
    // subtraction stays signed.
    for (const i32 area : {0, 1}) {
        EXPECT_EQ(rig.getTime(area), kStatusNoSelfCalibrationTime - 2 * area);
        rig.getTemperature(area);
        EXPECT_EQ(rig.last.code, kStatusNoSelfCalibrationTemperature - 2 * area);
    }
}

TEST(OlderSelfCalibration, RunsOnAnotherHostAsHere) {
    for (const tModel model : {kR741, kR773}) {
        std::vector<tBytes> found;
        // A new rig for each host, so that both runs begin alike and their trims can be compared
        // byte by byte.
        for (const char* const host : {"", "target"}) {
            tDriftedOlderBoard rig(model, host);
            rig.board->setTemperature(40);
            EXPECT_EQ(rig.selfCalibrate(), 0);
            EXPECT_NEAR(rig.getTemperature(0), 40, 0.5);
            EXPECT_NE(rig.getTime(0), kFactoryTime);
            EXPECT_EQ(rig.getTime(1), kFactoryTime);
            found.push_back(rig.getBytes({rig.getArea(0).trims}));
        }
        EXPECT_EQ(found[0], found[1]);
    }
}

}  // namespace
