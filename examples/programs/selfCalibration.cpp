// A board that has drifted measures 4 V, calibrates itself, and measures again.
// First disconnect what hangs on the board's analog outputs: a self-calibration drives them over nearly
// +-10 V and leaves them at 0 V.
#include <cstdio>
#include <numeric>

#include "acquisition/tBench.h"
#include "kvdevcfgp/configuration.h"
#include "kvrtp/drivers.h"
#include "kvtaskp/calibration.h"
#include "kvtaskp_task/task.h"

using namespace nKvAttributes;
using nKvDiag100::tStatus2;

// On the newer boards a task keeps the constants that it was created with, so each measurement makes its own.
static void measure(const char* when, tStatus2& status) {
    constexpr u32 kSamples = 1000, kTimeout = 5000;  // milliseconds
    nKvExpert200::tTask task(u"", status);
    task.createChannel(u"level", u"Dev1/ai0", status);
    task.setAttribute(kSampleTimingType, kSampleClock, status);
    f64 volts[kSamples];
    if (task.read(volts, kSamples, kTimeout, status) == kSamples)
        std::printf("%-6s %.4f V\n", when, std::reduce(volts, volts + kSamples) / kSamples);
    task.stop(status);
}

static void selfCalibrate(const std::u16string& device, tStatus2& status) {
    const auto configuration = nKvDevCfg100::tDevCfgConfiguration::initialize(u"", 0, status);
    if (status.code < 0)
        return;
    const auto guid = configuration->getDeviceConfiguration().getDeviceGuidByDeviceIdentifier(device, status);
    const auto client = nKvBroker100::takeAs<nKvCalMgr100::iCalibrationManagerBroker>(
        nKvRt120::tDriverBroker::createDriverClient(guid, status), &status.code);
    if (auto* const manager = status.code >= 0 ? client->getCalibrationManager(status) : nullptr)
        manager->selfCalibrate(status);
}

int main() {
    tStatus2 status;
    nAcquisition::tBench bench("PXIe-R754", nAcquisition::kVirtualTime, status);  // else 10 s
    bench.getBoard().setInput(0, 4.0);
    bench.getBoard().setInputError(0, 0.004, 20);  // of the gain; offset in codes
    bench.getBoard().setDither(true);              // noise, through which a mean sees between the codes

    measure("before", status);
    selfCalibrate(u"Dev1", status);
    measure("after", status);
    return nAcquisition::toExitStatus(status);
}
