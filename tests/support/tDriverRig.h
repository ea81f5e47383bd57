/*
 * Puts a device into the simulated device tree and drives its driver through the broker, as the
 * framework would. Construction adds and starts the device but not the driver, so a test calls
 * start itself and then control, ask or the reserving methods. These return the status code as a
 * number and keep no status between calls. Destruction stops the driver, removes the device and
 * checks that neither handles nor resources remain.
 */
#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "kvhostp/deviceRecord.h"
#include "kvrtp/drivers.h"
#include "kvrtp/resourcePools.h"
#include "kvvarorlp/boards/productIDs.h"
#include "simulation/tBoard.h"
#include "support/handMade/tAITask.h"
#include "support/loadedModule.h"

namespace nSylR100 {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

// Without a board the device is one that is marked as simulated.
inline nKvHostSim::tDeviceRecord describe(nSimulation::tBoard* board = nullptr,
                                          u32 productID = nSylRLP100::nProductID::kPXIe_R754) {
    nKvHostSim::tDeviceRecord record;
    record.productID = productID;
    record.kindTag = board == nullptr ? kTagSimulated : 0;
    record.board = board;
    return record;
}

// A newer board in the device tree and what the framework does with its driver. At the end nothing may be
// left of either.
class tDriverRig {
  public:
    static constexpr u32 kID = 12;
    static constexpr tGUID kGUID = tAIDevice::kGUID;  // a tAITask finds it

    explicit tDriverRig(nKvHostSim::tDeviceRecord record = describe()) {
        // Whatever ID the record came with is replaced, since start and the destructor find the
        // device by kID.
        record.id = kID;
        nKvHostSim::addDevice(record, nullptr);
        nKvHostSim::startDevice(kID, nullptr);
    }
    ~tDriverRig() {
        // The driver has to stop before its device is removed. Afterwards even a plain resource
        // must be refused as gone, which shows that the stop took the device's resources away.
        EXPECT_EQ(stop(), 0);
        EXPECT_EQ(nKvHostSim::removeDevice(kID), 0u) << "left behind";
        EXPECT_EQ(reserve("AIADC"), kStatusResourceGone);
    }
    // A copy would stop the driver and remove the device a second time.
    tDriverRig(const tDriverRig&) = delete;
    tDriverRig& operator=(const tDriverRig&) = delete;

    i32 start(std::string_view host = "") {
        tStatus2 status;
        nKvRt120::tDeviceDrivers drivers;
        drivers.guid = kGUID;
        drivers.deviceID = kID;
        drivers.hostName = host;
        drivers.driverClassName = "nSylR100::tTarselSylvarDriver";
        nKvRt120::tDriverBroker::startDevice(drivers, status);
        return status.code;
    }
    i32 stop() {
        tStatus2 status;
        nKvRt120::tDriverBroker::stopDevice(kGUID, status);
        return status.code;
    }

    i32 control(u32 code, nKvRt100::iControlParameterBlock* out = nullptr) {
        tStatus2 status;
        nKvRt120::tDriverBroker::controlDriver(kGUID, "", code, nullptr, out, status);
        return status.code;
    }
    // The value, or the error.
    i64 ask(u32 code) {
        tStatus2 status;
        // Room for the one u32 that the driver answers.
        nKvRt100::tFixedSizeControlParameterBlock out(4, status);
        status.code = control(code, &out);
        // The wide result keeps values and errors apart: 0xFFFFFFFF comes back as 4294967295,
        // while a negative number is a status code.
        return status.code < 0 ? i64{status.code} : out.readU32(&status.code);
    }

    // Takes a resource and gives it back.
    i32 reserve(std::string_view name, u32 number = 0) {
        return tryIdentifier(nKvRt100::tGeneralIdentifier(kGUID, name, number));
    }
    i32 reserveWholeDevice() { return tryIdentifier(nKvRt100::tGUIDIdentifier(kGUID)); }

  private:
    i32 tryIdentifier(const nKvRt100::iResourceIdentifier& identifier) {
        tStatus2 status;
        auto* const root = nKvRt100::tResourcePool::instance(status);
        root->reserveResource(identifier, nullptr, status);
        // Only what was really taken is given back. A warning counts as taken, and an error from
        // the release also reaches the caller.
        if (status.code >= 0)
            root->releaseResource(identifier, nullptr, status);
        return status.code;
    }
};

}  // namespace nSylR100
