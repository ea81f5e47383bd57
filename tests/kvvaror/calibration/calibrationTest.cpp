/*
 * Runs self-calibration and external adjustment against a simulated board whose errors,
 * temperature and EEPROM the tests control. Most tests put the board wrong, calibrate, and then
 * judge both by the errors that remain and by what the chip and the stored calibration hold. The
 * rig keeps a snapshot of these, which remember() renews, and later checks compare against it.
 * Failures, removal and loss of power are brought in halfway, to show that a calibration is either
 * stored whole or can be repaired.
 */
#include <numeric>

#include "kvdiagp/description.h"
#include "support/items.h"
#include "support/loadedModule.h"
#include "support/tDriftedBoard.h"
#include "support/tInputRig.h"

using namespace nTest;

namespace {

constexpr u32 kOwn = tDriftedBoard::kOwnArea, kExternal = tDriftedBoard::kExternalArea;
constexpr u32 kSize = tDriftedBoard::kAreaSize, kReferenceAt = tDriftedBoard::kReferenceAt;

i64 getSecondsNow() {
    return tHostSysInfo::getTime().toCount(kTimeSeconds, nullptr);
}

// The -1 remains if the register was never written, so expecting 0 also proves that there was a
// write.
i64 takeLastPWMValue(tDriftedBoard& rig) {
    constexpr u32 kPWMRegister = 0x40;
    i64 value = -1;
    for (const nKvHostSim::tRegisterAccess& access : rig.board->takeLog())
        if (access.isWrite && access.width == 32 && access.offset == kPWMRegister)
            value = access.value;
    return value;
}

// Until the first output stands at a level of its calibration.
void awaitOutputLevel(tDriftedBoard& rig) {
    // Gives up after a thousand sleeps of 10 ms without reporting it; the caller then goes on with
    // the output still near zero.
    for (u32 waited = 0; std::abs(rig.board->getOutput(0)) < 1 && waited < 1000; ++waited)
        tThreadUtility::sleep(10);
}

// A failed ASSERT in here leaves this helper but not the test that called it.
void expectSelfCalibration(tDriftedBoard& rig) {
    rig.remember();
    rig.board->setTemperature(33.5);
    // The error must be large to begin with, or the small one at the end would prove nothing.
    ASSERT_GT(rig.getInputError(), 20);
    rig.board->setLogging(true);
    ASSERT_EQ(rig.selfCalibrate(), 0);
    rig.board->setLogging(false);
    // The time is in whole seconds, and the clock may pass to the next one between the calibration
    // and this line.
    EXPECT_NEAR(rig.getTime(0), getSecondsNow(), 1);
    EXPECT_NEAR(rig.getTemperature(0), 33.5, 0.25);
    EXPECT_EQ(takeLastPWMValue(rig), 0);
    rig.expectOutputsParked();
    // Self-calibration writes its own area and leaves the external one alone. The reference in its
    // own area stays at 5.0, since only an adjustment can find a new one.
    EXPECT_TRUE(rig.hasChangedOnly(kOwn, kSize));
    EXPECT_EQ(rig.getChipFloat(kOwn + kReferenceAt), 5.0f);
    EXPECT_LT(rig.getInputError(), 0.1);
    EXPECT_LT(rig.getOutputError(), 1);
}

TEST(SelfCalibration, MakesAnR754MeasureTrue) {
    tDriftedBoard rig({tModel::kR754});
    expectSelfCalibration(rig);
    rig.expectFree();
}

TEST(SelfCalibration, MakesAnR784MeasureTrueAgainAndAgain) {
    tDriftedBoard rig;
    expectSelfCalibration(rig);
    // The second calibration starts from coefficients that the first one stored and the drift made
    // wrong.
    rig.drift();
    expectSelfCalibration(rig);
    for (const f64 degrees : {-10.25, 41.25}) {
        rig.board->setTemperature(degrees);
        EXPECT_NEAR(rig.query<nKvCalMgr100::iCalibrationTemperature>()->readTemperature(rig.status), degrees,
                    0.25);
    }
}

TEST(SelfCalibration, ReachesTheVoltsOfTheNextTask) {
    tInputRig rig("R784", 0);
    rig.board.setDither(true);
    rig.board.setRangeError(0, 10, 0.004, 30);
    rig.board.setBow(0, 8);
    rig.board.setInput(0, 7.0);
    // The client and its calibration come before the channels are added, so the task made
    // afterwards must use the new coefficients.
    const auto client = nKvRt120::tDriverBroker::createDriverClient(rig.device.getGUID(), rig.status);
    dynamic_cast<nKvCalMgr100::iCalibrationManagerBroker&>(*client)
        .getCalibrationManager(rig.status)
        ->selfCalibrate(rig.status);
    rig.addChannels(1);
    rig.setClock(100'000, 1000);
    const std::vector<f64> volts = rig.read(1000);
    // A tenth of a code is finer than a single reading can be; it takes the mean of a thousand
    // dithered samples.
    EXPECT_NEAR(std::reduce(volts.begin(), volts.end()) / 1000, 7, 0.1 * rig.kOneCode);
}

TEST(SelfCalibration, RunsOnTheHostOfARemoteBoard) {
    tDriftedBoard rig({tModel::kR784, "target"});
    rig.board->setTemperature(41.25);
    ASSERT_EQ(rig.selfCalibrate(), 0);
    EXPECT_NEAR(rig.getTime(0), getSecondsNow(), 1);
    EXPECT_LT(rig.getInputError(), 0.1);
    EXPECT_NEAR(rig.query<nKvCalMgr100::iCalibrationTemperature>()->readTemperature(rig.status), 41.25, 0.25);
}

TEST(SelfCalibration, StoresNothingThatCannotBeTrue) {
    tDriftedBoard rig;
    rig.board->setRangeError(2, 5, -0.6, 0);
    rig.board->setLogging(true);
    EXPECT_EQ(rig.selfCalibrate(), kStatusSelfCalibrationOutOfBounds);
    rig.board->setLogging(false);
    // The PWM must be off after a failure too.
    EXPECT_EQ(takeLastPWMValue(rig), 0);
    rig.expectUntouched();

    // The input's error is gone now, so it is the weak output that causes the second refusal.
    rig.drift();
    rig.weakenOutput(1, 0.02);
    EXPECT_EQ(rig.selfCalibrate(), kStatusSelfCalibrationOutOfBounds);
    rig.expectUntouched();
}

// The last code of each output and a last look at the connector are read, but not used.
TEST(SelfCalibration, RefusesAClippedReadingThatItUses) {
    tDriftedBoard rig;
    rig.board->setSourceErrors(0, 0);
    rig.board->setInputError(3, 0.1, 0);
    EXPECT_EQ(rig.selfCalibrate(), kStatusSelfCalibrationOutOfBounds);
    // Takes the first fault back, so that the next refusal comes from the output alone.
    rig.board->setInputError(3, 0, 0);
    rig.weakenOutput(1, -0.12);
    EXPECT_EQ(rig.selfCalibrate(), kStatusSelfCalibrationOutOfBounds);
    rig.expectChipUntouched();

    rig.board->setOutputError(1, 0.08, 600);
    // Beyond the 10 V range, so the look at the connector clips, and the calibration must succeed
    // all the same.
    rig.board->setInput(0, 11);
    EXPECT_EQ(rig.selfCalibrate(), 0);
    EXPECT_LT(rig.getOutputError(), 1);
}

TEST(SelfCalibration, EndsWhenSamplesAreLostAndParksTheOutputs) {
    tDriftedBoard rig;
    {
        // The loss is timed by the output's level and not by the clock, so it falls into the part
        // of the calibration that drives the outputs.
        const tMeanwhile overflow([&] {
            awaitOutputLevel(rig);
            tThreadUtility::sleep(10);
            rig.board->force(nSimulation::tFault::kAIOverflow);
        });
        EXPECT_EQ(rig.selfCalibrate(), kStatusCalibrationSamplesLost);
    }
    rig.expectUntouched();
}

TEST(SelfCalibration, LeavesARunningTaskAlone) {
    tDriftedBoard rig;
    {
        rig.board->setRamp(true);
        nSylR100::tAITask input(nSylR100::tAITask::kByDMA, 4, 0);
        ASSERT_EQ(input.bringUp(), 0);
        ASSERT_EQ(input.commit(), 0);
        ASSERT_EQ(input.start(), 0);
        EXPECT_EQ(input.readRamp(500), 500u);
        EXPECT_EQ(rig.selfCalibrate(), kStatusHeldByOther);
        // The ramp goes on without a gap, so the refused calibration took no sample from the
        // running task.
        EXPECT_EQ(input.readRamp(500), 500u);
        rig.board->setRamp(false);
    }
    {
        nSylR100::tAOTask output(rig.kGUID,
                                 {.way = nSylR100::tAOTask::kByDMA, .channels = {3}, .updates = 2000});
        ASSERT_EQ(output.bringUp(), 0);
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(output.writeRamp(2000), 0);
        ASSERT_EQ(output.start(), 0);
        EXPECT_EQ(rig.selfCalibrate(), kStatusHeldByOther);
        // The output too must finish as if nothing had happened, with one plain end and all of its
        // 2000 updates.
        EXPECT_EQ(output.takeDoneEvents(), std::vector<i32>{0});
        EXPECT_EQ(output.checkRamp(rig.board->takeUpdates()), 2000);
    }
    rig.expectFree();
    EXPECT_EQ(rig.getChip(), rig.chip);
}

// While the PWM settles, in the first burst, and with the outputs at work.
TEST(SelfCalibration, EndsWhenTheDeviceIsRemoved) {
    tDriftedBoard rig;
    // The 0 stands for no fixed delay: the removal then waits for the output's level.
    for (const u32 milliseconds : {15, 40, 0}) {
        {
            const tMeanwhile removal([&] {
                if (milliseconds != 0)
                    tThreadUtility::sleep(milliseconds);
                else
                    awaitOutputLevel(rig);
                rig.remove();
            });
            EXPECT_EQ(rig.selfCalibrate(), kStatusCancelled) << milliseconds;
        }
        // Brings the device back, for the check and for the next round.
        EXPECT_EQ(rig.start(), 0);
        rig.expectUntouched();
    }
}

TEST(SelfCalibration, IsRepairedAfterALossOfPower) {
    tDriftedBoard rig;
    // The power goes before the first byte and then after 34 of them. Either way the own area is
    // left changed, while the external area and the stored calibration are whole.
    for (const u32 bytes : {0, 34}) {
        rig.board->breakEEPROM(bytes);
        EXPECT_EQ(rig.selfCalibrate(), kStatusHardwareTimeout);
        EXPECT_EQ(rig.getStoredCalibration(), rig.store);
        EXPECT_NE(rig.getChip(), rig.chip);
        EXPECT_TRUE(rig.hasChangedOnly(kOwn, kSize));
        rig.board->mendEEPROM();
        rig.restart();
        // The two rounds are repaired in different ways. Here the restore copies the external area
        // over the own one, and the snapshot is renewed because the chip now differs from it;
        // after the second round a new self-calibration does the work.
        if (bytes == 0) {
            EXPECT_EQ(rig.restore(), 0);
            EXPECT_EQ(rig.getChip(kOwn, kSize), rig.getChip(kExternal, kSize));
            rig.remember();
        }
    }
    EXPECT_EQ(rig.selfCalibrate(), 0);
    EXPECT_LT(rig.getInputError(), 0.1);
}

TEST(Adjustment, FindsTheReferenceThatLaterCalibrationsRestOn) {
    tDriftedBoard rig;
    // The reference is now off by 0.2 percent, which self-calibration cannot notice: it trusts the
    // stored 5.0, so its readings come out true but for the factor 1 / 1.002.
    rig.drift(0.002);
    ASSERT_EQ(rig.selfCalibrate(), 0);
    EXPECT_LT(rig.getInputError(1 / 1.002), 0.1);

    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjust(), 0);
    // None of this disturbs it.
    const std::uintptr_t handle = rig.handle;
    EXPECT_EQ(rig.open(), kStatusCalibrationAlreadyOpen);
    EXPECT_EQ(rig.open(u"no"), kStatusWrongPassword);
    EXPECT_EQ(rig.handle, handle);
    EXPECT_EQ(rig.selfCalibrate(), kStatusCalibrationAlreadyOpen);
    EXPECT_EQ(rig.restore(), kStatusCalibrationAlreadyOpen);
    // The own area was calibrated a moment ago, and the open session has not yet touched the
    // external time.
    EXPECT_GT(rig.getTime(0), rig.getTime(1));
    EXPECT_NEAR(rig.getTemperature(0), 25, 0.25);
    EXPECT_EQ(rig.call(&tDriftedBoard::tManager::setUserInformation, u"lab"), 0);
    EXPECT_EQ(rig.call(&tDriftedBoard::tManager::changePassword, u"test", u"new"), 0);
    EXPECT_EQ(rig.getUserText(), u"lab");
    // The adjustment is held back until the close; the chip still has the old reference.
    EXPECT_EQ(rig.getChipFloat(kExternal + kReferenceAt), 5.0f);
    EXPECT_EQ(rig.release(), kStatusHeldByOther) << "the routing is still suspended";
    ASSERT_EQ(rig.close(), 0);
    EXPECT_EQ(rig.handle, 0u);

    // 5.0 * 1.002, the reference as it really is.
    EXPECT_NEAR(rig.getChipFloat(kExternal + kReferenceAt), 5.01, 10e-6);
    // The close commits the external area first and then copies it over the own one.
    EXPECT_EQ(rig.getChip(kOwn, kSize), rig.getChip(kExternal, kSize));
    EXPECT_NEAR(rig.getTime(1), getSecondsNow(), 1);
    EXPECT_LT(rig.getInputError(), 0.1);
    EXPECT_LT(rig.getOutputError(), 1);
    rig.remember();

    // The same reference error as at the start of the test, but now the stored reference knows of
    // it, and no factor is needed.
    rig.drift(0.002);
    ASSERT_EQ(rig.selfCalibrate(), 0);
    EXPECT_LT(rig.getInputError(), 0.1);
    // Takes the own area back from the external one, to the state remembered after the adjustment.
    EXPECT_EQ(rig.restore(), 0);
    rig.expectUntouched();
}

TEST(Adjustment, WorksOnAnR754) {
    tDriftedBoard rig({tModel::kR754});
    rig.drift(0.002);
    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjust(), 0);
    ASSERT_EQ(rig.close(), 0);
    EXPECT_NEAR(rig.getChipFloat(kOwn + kReferenceAt), 5.01, 10e-6);
    EXPECT_LT(rig.getInputError(), 0.1);
}

TEST(Adjustment, RefusesAReferenceThatIsNotThereOrNotAccepted) {
    tDriftedBoard rig;
    // The limits 6 and 9.998 belong to the range, so there it is the measured voltage that does
    // not fit. A step of 0.001 beyond them, or no number at all, is refused by the told value
    // alone.
    const struct {
        f64 told, applied;
        i32 code;
    } kCases[] = {{6, 0, kStatusAdjustmentOutOfBounds},      {9.998, -9.998, kStatusAdjustmentOutOfBounds},
                  {9.998, 11, kStatusAdjustmentOutOfBounds}, {NAN, 7.5, kStatusReferenceOutOfRange},
                  {9.999, 7.5, kStatusReferenceOutOfRange},  {5.999, 6, kStatusReferenceOutOfRange}};
    for (const auto& [told, applied, code] : kCases) {
        ASSERT_EQ(rig.open(), 0);
        EXPECT_EQ(rig.adjust(told, applied), code) << told;
        if (code == kStatusReferenceOutOfRange) {
            using tItem = nKvDiag100::tIntrinsicTypeReportable<f64>;
            const auto& report =
                dynamic_cast<const nKvDiag100::tStatus2Description&>(*rig.last.getDescription());
            EXPECT_EQ(report.findReportItem<tItem>(kItemLowLimit)->getValues(), std::vector{6.0});
            EXPECT_EQ(report.findReportItem<tItem>(kItemHighLimit)->getValues(), std::vector{9.998});
        }
        rig.measure(0, 1);
        // The close asks for a commit and succeeds, but after a refused adjustment it stores
        // nothing, not even a new time.
        EXPECT_EQ(rig.close(), 0);
        rig.expectUntouched();
    }
}

TEST(Adjustment, StoresNothingWhenItIsCancelledOrAbandoned) {
    tDriftedBoard rig;
    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjust(), 0);
    // The 1 cancels, which drops an adjustment that had succeeded.
    EXPECT_EQ(rig.close(1), 0);
    rig.expectUntouched();

    ASSERT_EQ(rig.open(), 0);
    ASSERT_EQ(rig.adjust(), 0);
    // Giving the manager back with the session still open must have the same effect as a cancel.
    rig.query<nKvCalMgr100::iCalibrationManagerBroker>()->releaseCalibrationManager();
    rig.expectUntouched();
}

// The commit programs the 240 bytes of the external area, the copy 240 more.
TEST(Adjustment, LeavesOneAreaWholeWheneverThePowerGoes) {
    // With 0, 38 and 239 bytes the power goes within the external area, the last time one byte
    // before its end. With 240 that area is whole and the copy has not begun; with 278 the copy
    // breaks off after 38 bytes.
    for (const u32 bytes : {0, 38, 239, 240, 278}) {
        SCOPED_TRACE(bytes);
        tDriftedBoard rig;
        ASSERT_EQ(rig.open(), 0);
        ASSERT_EQ(rig.adjust(), 0);
        rig.board->breakEEPROM(bytes);
        EXPECT_EQ(rig.close(), kStatusHardwareTimeout);
        EXPECT_EQ(rig.getStoredCalibration(), rig.store);
        // The external area is the broken one here, and the own area still holds the former
        // calibration. In the other cases it is the reverse, and a restore copies the whole area
        // over the broken one.
        if (bytes < kSize) {
            EXPECT_TRUE(rig.hasChangedOnly(kExternal, kSize));
            continue;
        }
        rig.board->mendEEPROM();
        rig.restart();
        EXPECT_EQ(rig.restore(), 0);
        EXPECT_LT(rig.getInputError(), 0.1);
        EXPECT_LT(rig.getOutputError(), 1);
    }
}

}  // namespace
