/*
 * Checks who may hold which resource of the shared pool: single resources, whole devices and
 * single lines of a resource. The fixture files test pools under a device and reserves and
 * releases them for two holders or for none, and the tests read the holder kept in each pool. What
 * was lent is recorded with its request and its runtime, and a release is matched against that
 * record. Removing a device ends its holders first.
 */
#include <gtest/gtest.h>

#include "tTestSupervisor.h"

using namespace nTest;
using nKvBroker100::tGUID;
using nKvRt100::iRuntimeFacade;
using nKvRt100::tGeneralIdentifier;
using nKvRt100::tGUIDIdentifier;
using nKvRt100::tNumberIdentifier;
using nKvRt100::tResourcePool;

namespace {

// The two differ in the last word alone, so a comparison that stops early would mix them up.
const tGUID kPooledDevice({1, 2, 3, 4}), kOtherDevice({1, 2, 3, 5});

// Names a holder; a removal that ends it finds everything released.
class tHolder : public iRuntimeFacade {
  public:
    u32 beginBlockingCall(tStatus2&) override { return 0; }
    void endBlockingCall(tStatus2&) override {}
    nKvBroker100::tObject* getService(const nKvBroker100::tClass&, tStatus2&) override { return nullptr; }
    void control(const nKvRt100::tControlOperation&, nKvRt100::iControlParameterBlock*,
                 nKvRt100::iControlParameterBlock*, tStatus2&) override {}
    // Called out of removeResource, and it calls back into the same pool while that is still
    // running. With held unset it plays a holder that gives nothing back.
    void abortRun(tStatus2& status) override {
        ++aborts;
        if (held != nullptr)
            tResourcePool::instance(status)->releaseResource(*held, this, status);
    }
    const tGeneralIdentifier* held = nullptr;
    u32 aborts = 0;
};

// Lends its lines one by one; what was asked for stands in the identifier behind.
class tLinePool : public tTestPool {
  public:
    using tTestPool::tTestPool;
    u32 reserve(nKvRt100::iResourceIdentifier* identifier, tStatus2&) override {
        held += getLine(identifier);
        return 1;
    }
    void release(nKvRt100::iResourceIdentifier* identifier, tStatus2&) override {
        held -= getLine(identifier);
    }
    // Needs a tNumberIdentifier behind the name; the result of the cast is used as it is.
    static u32 getLine(nKvRt100::iResourceIdentifier* identifier) {
        return nKvBroker100::castTo<tNumberIdentifier>(identifier)->getNumber();
    }
    u32 held = 0;
};

}  // namespace

class resourcePoolsTest : public testing::Test {
  protected:
    // Takes the device out of the shared pool while adc and eeprom, which are destroyed after this
    // body, still exist.
    ~resourcePoolsTest() override { root.removeResource(device, status); }
    i32 reserve(const nKvRt100::iResourceIdentifier& identifier, iRuntimeFacade* runtime = nullptr) {
        tStatus2 own;
        // A pool comes back for a single resource. Reserving a whole device gives none even when
        // it succeeds, so there the code alone counts.
        const bool isResource = dynamic_cast<const tGeneralIdentifier*>(&identifier) != nullptr;
        const auto* pool = root.reserveResource(identifier, runtime, own);
        EXPECT_EQ(pool != nullptr, isResource && own.code == 0);
        return own.code;
    }
    // Giving back something that is not held has to pass without an error, and several tests rely
    // on that.
    void release(const nKvRt100::iResourceIdentifier& identifier, iRuntimeFacade* runtime = nullptr) {
        root.releaseResource(identifier, runtime, status);
        EXPECT_EQ(status.code, 0);
    }

    tStatus2 status;
    tResourcePool& root = *tResourcePool::instance(status);
    tTestPrimitive primitive;
    tTestPool adc{&primitive}, eeprom{&primitive};
    const tGeneralIdentifier adcName{kPooledDevice, "AIADC", 0}, eepromName{kPooledDevice, "tEEPROM", 0};
    const tGUIDIdentifier device{kPooledDevice};
    tHolder task, otherTask;
};

TEST_F(resourcePoolsTest, lendsAResourceToOneHolder) {
    root.addResource(adcName, &adc, status);
    EXPECT_EQ(reserve(eepromName, &task), kStatusResourceGone);
    EXPECT_EQ(reserve(adcName, &task), 0);
    EXPECT_EQ(reserve(adcName, &otherTask), kStatusHeldByOther);
    // Neither another holder nor a release without a runtime can free what the task holds.
    release(adcName, &otherTask);
    release(adcName);
    EXPECT_EQ(reserve(adcName, &otherTask), kStatusHeldByOther);
    release(adcName, &task);
    EXPECT_EQ(reserve(adcName, &otherTask), 0);
    release(adcName, &task);  // a second time
    EXPECT_EQ(adc.strategy.holder, 1u);

    // Filing nothing under a name takes the resource away.
    root.addResource(adcName, nullptr, status);
    EXPECT_EQ(reserve(adcName, &task), kStatusResourceGone);
    release(adcName, &otherTask);
}

TEST_F(resourcePoolsTest, reservesADeviceAsAWhole) {
    // A pool that does not count does not stand in the way of the whole device: further down the
    // device can be reserved while the eeprom is still held.
    eeprom.countsAsReserved = false;
    root.addResource(adcName, &adc, status);
    root.addResource(eepromName, &eeprom, status);
    tTestPool otherADC(&primitive);
    const tGeneralIdentifier otherADCName(kOtherDevice, "AIADC", 0);
    root.addResource(otherADCName, &otherADC, status);
    EXPECT_EQ(reserve(adcName, &task), 0);
    EXPECT_EQ(reserve(eepromName, &task), 0);
    EXPECT_EQ(reserve(device, &task), kStatusHeldByOther);
    release(adcName, &task);
    EXPECT_EQ(reserve(device, &task), 0);
    // The device is not lent twice, not even to the same holder, and its single resources are
    // closed to that holder as well.
    EXPECT_EQ(reserve(device, &task), kStatusHeldByOther);
    EXPECT_EQ(reserve(adcName, &task), kStatusHeldByOther);
    EXPECT_EQ(reserve(otherADCName), 0);
    release(eepromName, &task);
    EXPECT_EQ(eeprom.strategy.holder, 0u);
    release(device, &otherTask);
    EXPECT_EQ(reserve(adcName), kStatusHeldByOther);
    release(device, &task);
    EXPECT_EQ(reserve(adcName), 0);
    // The fixture removes only its own device, and this pool ends with the test.
    root.removeResource(tGUIDIdentifier(kOtherDevice), status);
}

TEST_F(resourcePoolsTest, freesADeviceThatIsRemovedAndFiledAgain) {
    // Released mode: a placeholder keeps everybody off until the board is back.
    const tGeneralIdentifier placeholder(kPooledDevice, "", 1);
    root.addResource(adcName, &adc, status);
    EXPECT_EQ(reserve(device), 0);
    root.removeResource(device, status);
    root.addResource(placeholder, &eeprom, status);
    // This works because the removal has dropped the earlier reservation along with the board;
    // otherwise the device would still be held.
    EXPECT_EQ(reserve(device), 0);
    EXPECT_EQ(reserve(adcName), kStatusResourceGone);
    root.removeResource(device, status);
    root.addResource(adcName, &adc, status);
    EXPECT_EQ(reserve(adcName), 0);
    // The reservation meant here ended with the removal. The late release must neither fail nor
    // disturb the board that is filed now.
    release(device);
    EXPECT_EQ(status.code, 0);
}

TEST_F(resourcePoolsTest, sendsADevicesReservationsToThePoolFiledUnderIt) {
    root.addResource(device, &eeprom, status);
    root.addResource(adcName, &adc, status);
    // No pool has this name, so the one filed under the device itself takes the request. A name
    // that is filed, like adcName below, goes to its own pool.
    EXPECT_EQ(reserve(tGeneralIdentifier(kPooledDevice, "anything", 7)), 0);
    EXPECT_EQ(eeprom.strategy.holder, 1u);
    EXPECT_EQ(adc.strategy.holder, 0u);
    EXPECT_EQ(reserve(adcName), 0);
    EXPECT_EQ(adc.strategy.holder, 1u);
    EXPECT_EQ(reserve(device), kStatusHeldByOther);
}

TEST_F(resourcePoolsTest, givesBackWhatWasTakenUnderAnOlderRequest) {
    tLinePool lines(&primitive);
    tGeneralIdentifier filter(kPooledDevice, "LineFilter", 0);
    root.addResource(filter, &lines, status);
    tNumberIdentifier line(1), otherLine(10);
    filter.setNextIdentifier(&line);
    EXPECT_EQ(reserve(filter, &task), 0);
    filter.setNextIdentifier(&otherLine);
    EXPECT_EQ(reserve(filter, &task), 0);
    // Changes the object that the first request pointed to, so the pool needs a copy of its own to
    // give back 1 and not 100.
    line = tNumberIdentifier(100);  // new settings while the line is held
    EXPECT_EQ(lines.held, 11u);

    release(filter, &task);
    EXPECT_EQ(lines.held, 1u);
    filter.setNextIdentifier(&line);
    release(filter);  // no runtime: only an equal request counts
    EXPECT_EQ(lines.held, 1u);
    release(filter, &task);
    EXPECT_EQ(lines.held, 0u);
}

TEST_F(resourcePoolsTest, endsTheHoldersBeforeADeviceGoes) {
    root.addResource(adcName, &adc, status);
    root.addResource(eepromName, &eeprom, status);
    EXPECT_EQ(reserve(adcName, &task), 0);
    EXPECT_EQ(reserve(eepromName, &otherTask), 0);
    task.held = &adcName;  // the other one gives nothing back
    // Removing one resource ends its own holder and leaves the holder of the other one alone.
    root.removeResource(adcName, status);
    EXPECT_EQ(task.aborts, 1u);
    EXPECT_EQ(otherTask.aborts, 0u);
    root.removeResource(device, status);
    EXPECT_EQ(otherTask.aborts, 1u);
    EXPECT_EQ(adc.strategy.holder, 0u);
    // The removal went through although this holder kept its resource. Its late release no longer
    // reaches the pool, whose holder stays at 1; by then a real pool might be gone.
    release(eepromName, &otherTask);
    EXPECT_EQ(eeprom.strategy.holder, 1u);
    EXPECT_EQ(status.code, 0);
}
