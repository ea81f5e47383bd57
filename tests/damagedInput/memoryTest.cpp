// Each allocation is refused once: of a board's whole start, and of the beginning of a self-calibration.
#include <string>

#include "kvvaror/driver/driverControls.h"
#include "support/allocations.h"
#include "support/loadedModule.h"
#include "support/tCalibrationRig.h"
#include "support/times.h"

namespace nTest {
namespace {

using nKvRt120::tDriverBroker;

class BoardShortOfMemory : public testing::TestWithParam<tModel> {};

INSTANTIATE_TEST_SUITE_P(, BoardShortOfMemory, testing::Values(tModel::kR754, tModel::kR740));

// With its initialiser, which loads images and constants.
TEST_P(BoardShortOfMemory, AStartSaysSoAndTheNextWorks) {
    const std::string host = "a-target-with-a-long-name";  // so that each copy of it needs memory
    tEEPROMRig rig({GetParam(), host});
    ASSERT_EQ(rig.start(), 0);
    const tBytes constants = rig.getStoredCalibration();
    nKvRt100::tFixedSizeControlParameterBlock id(sizeof(u32), rig.status);
    tDriverBroker::controlDriver(rig.kGUID, host, nSylR100::kDriverGetDeviceID, nullptr, &id, rig.status);
    const std::string driver =
        GetParam() == tModel::kR754 ? "nSylR100::tTarselSylvarDriver" : "nSylR100::tDriver";
    const nKvRt120::tDeviceDrivers drivers{rig.kGUID, id.readU32(&rig.status.code), host,
                                           driver,    driver + "Initializer",       driver + "Client"};

    bool wasRefused = true;
    for (u64 granted = 0; wasRefused && !HasFailure(); ++granted) {
        tDriverBroker::stopDevice(rig.kGUID, rig.status);
        tStatus2 own;
        {
            const tRefusedAllocation refusal(granted);
            tDriverBroker::startDevice(drivers, own);
            wasRefused = refusal.hasHappened();
        }
        // -50150 is a worker thread's own code for it.
        EXPECT_TRUE(own.code == 0 || (wasRefused && (own.code == -50352 || own.code == -50150)))
            << own.code << " after " << granted;
    }
    EXPECT_EQ(rig.verify(), 0);
    EXPECT_EQ(rig.getStoredCalibration(), constants);
}

// Until it has taken all that it needs and has measured for a while.
TEST_P(BoardShortOfMemory, ASelfCalibrationSaysSoAndLeavesTheBoardFree) {
    constexpr u64 kUnderWay = 100 * kMillisecond;
    tCalibrationRig rig({GetParam()});
    rig.restart();
    for (u64 granted = 0, lasted = 0; lasted < kUnderWay && !HasFailure(); ++granted) {
        SCOPED_TRACE(granted);
        const u64 begin = tPlatformClock::now();
        {
            const tRefusedAllocation refusal(granted);
            rig.selfCalibrate();
        }
        lasted = tPlatformClock::now() - begin;
        EXPECT_EQ(rig.last.code, -50352);
        EXPECT_EQ(rig.release(), 0);
    }
    rig.expectChipUntouched();
    EXPECT_EQ(rig.restore(), 0);
}

}  // namespace
}  // namespace nTest
