// A device that is only marked as simulated has quiet memory in place of its registers. Tasks still go
// through all the motions.
#include "everyBoard/tFunctionRig.h"
#include "kelm/kelm.h"
#include "kvhostp/deviceRecord.h"

namespace nTest {
namespace {

class MarkedSimulated : public tFunctionRig {
  protected:
    // In place of the board, under its name.
    MarkedSimulated() {
        const u32 productID = device.getDescriptor().productID;
        EXPECT_EQ(device.remove(), 0u);
        nKelm100::removeDevice(kGUID, status);
        nKelm100::addDevice(
            {.hostName = {}, .guid = kGUID, .name = u"Dev1", .productID = productID, .simulated = 1}, status);
        nKvHostSim::addDevice({.id = device.getID(), .productID = productID, .kindTag = kTagSimulated},
                              &status.code);
        nKvHostSim::startDevice(device.getID(), &status.code);
        const std::string driver = model.isNewer ? "nSylR100::tTarselSylvarDriver" : "nSylR100::tDriver";
        nKvRt120::tDriverBroker::startDevice(
            {kGUID, device.getID(), "", driver, driver + "Initializer", driver + "Client"}, status);
    }
    ~MarkedSimulated() {
        task.reset();
        nKvRt120::tDriverBroker::stopDevice(kGUID, status);
        EXPECT_EQ(nKvHostSim::removeDevice(device.getID()), 0u) << "left behind";
    }

    const nKvBroker100::tGUID kGUID = device.getGUID();
};

INSTANTIATE_TEST_SUITE_P(, MarkedSimulated, testing::ValuesIn(kModels), nameOfRow);

TEST_P(MarkedSimulated, StartsAndStopsEveryFunction) {
    for (const tFunction& function : listFunctions()) {
        SCOPED_TRACE(function.name);
        function.describeTask();
        if (function.data == kWritten)
            startWith(tValues(kCount));
        else
            task->start(status);
        EXPECT_EQ(takeCode(), 0);
        if (function.data == kRead) {
            tValues volts(model.inputs);
            EXPECT_EQ(task->read(volts.data(), 1, 10, status), 0u);
            EXPECT_EQ(takeCode(), kStatusTimeout);
        }
        if (function.name.starts_with("single points")) {
            u32 late = 1;
            task->waitForNextSampleClock(0.01, late, status);  // returns at once: no clock will ever come
            EXPECT_EQ(takeCode(), 0);
            EXPECT_EQ(late, 0u);
        }
        task->stop(status);
        EXPECT_GE(takeCode(), 0);  // a finite run has been cut off
    }
}

}  // namespace
}  // namespace nTest
