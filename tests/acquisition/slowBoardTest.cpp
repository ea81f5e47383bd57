#include <gtest/gtest.h>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp_task/task.h"
#include "support/times.h"

namespace nAcquisition {
namespace {

using namespace nKvAttributes;

// On the real clock, with scans that take twice their period. The board needs few of them to serve each call,
// but each would find more to catch up than the last.
TEST(SlowBoard, LetsItsDriverInWhileItRuns) {
    constexpr u32 kWanted = 1000, kMost = 100 * kWanted;
    const tLoadedModule module;
    tStatus2 status;
    tSimulatedDevice device(findSimulatedBoard("R754"), status);
    std::atomic<u32> scans = 0;
    device.getBoard().setInput(0, [&](u64) {
        const u64 end = tPlatformClock::now() + (++scans < kMost ? 20 * kMicrosecond : 0);
        while (tPlatformClock::now() < end) {
        }
        return 0.0;
    });
    nKvExpert200::tTask task(u"", status);
    task.createChannel({}, u"Dev1/ai0", status);
    task.setAttribute(kSampleTimingType, kSampleClock, status);
    task.setAttribute(kSampleClockRate, 100'000, status);
    task.setAttribute(kSampleMode, kContinuous, status);
    std::vector<f64> volts(kWanted);
    EXPECT_EQ(task.read(volts.data(), kWanted, 10'000, status), kWanted);
    task.stop(status);
    EXPECT_EQ(status.code, 0);
    EXPECT_LT(scans, kMost);
}

}  // namespace
}  // namespace nAcquisition
