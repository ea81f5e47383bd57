/*
 * Runs an acquisition against a simulated board in virtual time and compares the samples read with
 * those the board is known to give. Each test changes the request of the fixture, builds a tChain
 * from it, which commits the acquisition, then starts, reads and stops it. The clock is virtual,
 * so tests can check how long a run took and wait out long timeouts at once.
 */
#include <gtest/gtest.h>

#include <functional>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "support/handMade/tAcquisition.h"
#include "support/tStatusHolder.h"
#include "support/tWorker.h"

namespace nAcquisition {
namespace {

// Has to exceed the longest read of the tests, 1'000'000 scans at 250'000 per second, which takes
// 4 s.
constexpr u32 kTimeout = 5000;

// The whole chain, in virtual time.
struct tChain : tStatusHolder {
    // The members time and module are declared before device and so are ready when the board is
    // made.
    tChain(std::string_view model, const tRequest& request) : device(findSimulatedBoard(model), status) {
        acquisition.emplace(device.getDescriptor(), device.getGUID(), request, status);
        acquisition->commit(status);
    }
    // The acquisition goes before its board is removed. One test has removed the board already, so
    // a second remove has to answer 0 too.
    ~tChain() {
        acquisition.reset();
        EXPECT_EQ(device.remove(), 0u);
    }

    // How many of the scans that came go on where those before them ended.
    u32 readScans(u32 scans) {
        // Sample i belongs to channel i % channels of scan next + i / channels: with 4 channels
        // and next at 4900, sample 401 is channel 1 of scan 5000. A mismatch there answers 100 and
        // leaves next as it was.
        std::vector<i16> samples(std::size_t{scans} * channels);
        const u32 count = acquisition->read(samples.data(), scans, kTimeout, status);
        for (u32 i = 0; i < count * channels; ++i)
            if (samples[i] != tSimulatedDevice::getExpectedSample(i % channels, next + i / channels))
                return i / channels;
        next += count;
        return count;
    }

    const nKvHostSim::tVirtualTime time;
    const tLoadedModule module;
    tSimulatedDevice device;
    std::optional<tAcquisition> acquisition;
    u32 channels = 4;
    u64 next = 0;
};

class Acquisition : public testing::TestWithParam<std::tuple<const char*, tTransfer>> {
  protected:
    tRequest request{.channels = 4, .rate = 10'000, .scans = 1000, .transfer = std::get<1>(GetParam())};
};
INSTANTIATE_TEST_SUITE_P(, Acquisition,
                         testing::Combine(testing::Values("R754", "R784"),
                                          testing::Values(tTransfer::kDMA, tTransfer::kInterrupt)));

TEST_P(Acquisition, AMillionScansComeWhole) {
    request.rate = 250'000;
    request.scans = 1'000'000;
    tChain chain(std::get<0>(GetParam()), request);
    chain.acquisition->start(chain.status);
    EXPECT_EQ(chain.readScans(request.scans), request.scans);
    // The clock counts nanoseconds: 4 s, give or take 50 ms.
    EXPECT_NEAR(tPlatformClock::now(), 4e9, 5e7);
    chain.acquisition->stop(chain.status);
    chain.acquisition->uncommit(chain.status);
    EXPECT_EQ(chain.status.code, 0);
}

TEST_P(Acquisition, GoesOnUntilItIsStoppedAndStartsAgain) {
    request.scans = 0;
    request.range = nSylRLP100::k2V;
    tChain chain(std::get<0>(GetParam()), request);
    for (int run = 0; run < 2; ++run) {
        // Inputs and expected position both go back to scan 0, or the second run would be compared
        // with the wrong samples.
        chain.device.restartInputs(request.range);
        chain.next = 0;
        chain.acquisition->start(chain.status);
        for (int block = 0; block < 10; ++block)
            EXPECT_EQ(chain.readScans(1000), 1000u);
        chain.acquisition->stop(chain.status);
        EXPECT_EQ(chain.takeCode(), 0);
    }
}

TEST_P(Acquisition, WaitsForItsStartTrigger) {
    request.startTrigger = {.pfi = 1};
    tChain chain(std::get<0>(GetParam()), request);
    chain.acquisition->start(chain.status);
    // The line is still low, so nothing comes until the timeout. As next stays 0, the read after
    // the trigger also shows that no scan was taken before it.
    EXPECT_EQ(chain.readScans(1), 0u);
    EXPECT_EQ(chain.takeCode(), kStatusTimeout);
    chain.device.getBoard().setLine(nSimulation::tLines::kPFI, 1, true);
    EXPECT_EQ(chain.readScans(1000), 1000u);
    chain.acquisition->stop(chain.status);
    EXPECT_EQ(chain.takeCode(), 0);
}

TEST_P(Acquisition, KeepsTheScansAroundItsReferenceTrigger) {
    request.referenceTrigger = {.pfi = 2};
    request.preTriggerScans = 100;
    tChain chain(std::get<0>(GetParam()), request);
    chain.acquisition->start(chain.status);
    tThreadUtility::sleep(500);
    chain.device.getBoard().setLine(nSimulation::tLines::kPFI, 2, true);
    // The trigger comes after 500 ms, at scan 5000, and 100 scans before it are kept, so the
    // record begins at 4900.
    chain.next = 4900;  // of 10 kHz
    EXPECT_EQ(chain.readScans(1000), 1000u);
    chain.acquisition->stop(chain.status);
    EXPECT_EQ(chain.takeCode(), 0);
}

TEST_P(Acquisition, RestsWhileItIsPaused) {
    request.pauseTrigger = {.pfi = 3, .isInverted = true};
    tChain chain(std::get<0>(GetParam()), request);
    chain.acquisition->start(chain.status);
    for (const bool level : {true, false}) {
        tThreadUtility::sleep(50);
        chain.device.getBoard().setLine(nSimulation::tLines::kPFI, 3, level);
    }
    EXPECT_EQ(chain.readScans(1000), 1000u);
    // 50 ms of scans, 50 ms of pause while the line is high, then 50 ms for the other 500 scans.
    EXPECT_NEAR(tPlatformClock::now(), 150e6, 20e6);
    chain.acquisition->stop(chain.status);
    EXPECT_EQ(chain.takeCode(), 0);
}

TEST_P(Acquisition, EndsWhenItIsCancelledOrItsBoardGoes) {
    request.scans = 0;
    tChain chain(std::get<0>(GetParam()), request);
    const std::function<void()> ends[] = {
        [&] {
            // The reading thread is using the chain's status, so this thread takes its own.
            tStatus2 status;
            chain.acquisition->cancel(status);
            EXPECT_EQ(status.code, 0);
        },
        [&] { EXPECT_EQ(chain.device.remove(), 0u); },
    };
    for (const auto& end : ends) {
        chain.acquisition->start(chain.status);
        EXPECT_EQ(chain.takeCode(), 0);
        const tWorker other([&] {
            tThreadUtility::sleep(10);
            end();
        });
        // The end comes after 10 ms, when about 100 scans are there at 10 kHz.
        EXPECT_LT(chain.readScans(100'000), 1000u);
        EXPECT_EQ(chain.takeCode(), kStatusCancelled);
    }
    chain.acquisition->start(chain.status);
    EXPECT_EQ(chain.takeCode(), kStatusResourceGone);
}

}  // namespace
}  // namespace nAcquisition
