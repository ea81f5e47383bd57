/*
 * Checks how a driver is started, controlled and stopped through the broker, on this host and on a
 * simulated other one, and how handles keep objects alive. The test classes are given to the
 * broker by name; driver and initializer note their calls in a log, and control code 1 carries a
 * number and the host name back. A proxy names only the device, so it can be made before the
 * driver exists and used across restarts. The handle test stands apart and needs two threads.
 */
#include "kvrtp/drivers.h"

#include <gtest/gtest.h>

#include "kvrtp/handles.h"
#include "support/tStatusHolder.h"
#include "tTestSupervisor.h"

using namespace nTest;
using nKvBroker100::tGUID;
using nKvRt100::iControlParameterBlock;
using nKvRt120::tDriverBroker;
using nKvRt120::tDriverProxy;

namespace {

const tGUID kDevice(std::array<u32, 4>{4, 4, 4, 4});

// Echoes a word and says on which host it runs.
class tTestDriver : public nKvRt100::iDriver {
  public:
    ~tTestDriver() override { note("delete driver"); }
    void initialize(const tGUID& deviceGUID, u32 deviceID, tStatus2& status) override {
        EXPECT_EQ(deviceGUID, kDevice);
        note("driver " + std::to_string(deviceID));
        // Device number 13 is the one whose start fails.
        if (deviceID == 13)
            status.setStatusCode(kStatusUnavailable, "test", "", 0);
    }
    void control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                 tStatus2& status) override {
        // This has to come before the blocks are used: the initializer and controlDriver send code
        // 2 without any.
        if (code != 1)
            return void(status.setStatusCode(kStatusNotSupported, "test", "", 0));
        out->writeU32(in->readU32(&status.code) + 1, &status.code);
        out->writeString(nKvHostSim::tHostScope::getCurrentHost(), &status.code);
    }
};

class tTestInitializer : public nKvRt100::iDriverInitializer {
  public:
    void initialize(tDriverProxy& proxy, tStatus2& status) override {
        note("initializer");
        // The driver can already be reached while it is being initialized. It refuses code 2, and
        // that error is cleared so that it does not make the start fail.
        proxy.control(2, nullptr, nullptr, status);
        status.clear();
    }
};

class tTestClient : public nKvRt120::iDriverClient {
  public:
    void initialize(nKvRt120::iDriverClientContext& context, tStatus2& status) override {
        proxy = context.createDriverProxy(status);
    }
    void verifyDevice(tStatus2&) override {}
    void reset(tStatus2&) override {}
    tObject* queryInterface(const nKvBroker100::tClass&, tStatus2&) override { return nullptr; }
    std::unique_ptr<tDriverProxy> proxy;
};

}  // namespace

class driversTest : public testing::Test, public tStatusHolder {
  protected:
    // The body runs before the members are destroyed, so the device stops while the test classes
    // are still there.
    ~driversTest() override { tDriverBroker::stopDevice(kDevice, status); }
    i32 start(u32 deviceID, const char* driver = "tTestDriver", const char* hostName = "") {
        tDriverBroker::startDevice({kDevice, deviceID, hostName, driver, "tTestInitializer", "tTestClient"},
                                   status);
        return takeCode();
    }
    // What the driver answers to 41: the next number and its host.
    std::string ask(tDriverProxy& proxy) {
        // The request is one u32, hence 4 bytes. The answer is 42 with the host name behind it, so
        // a driver on this host gives just 42. After an error the text means nothing and the
        // caller looks at the status.
        nKvRt100::tFixedSizeControlParameterBlock in(4, status), out(32, status);
        in.writeU32(41, &status.code);
        proxy.control(1, &in, &out, status);
        const std::string number = std::to_string(out.readU32(nullptr));
        return number + out.readString(nullptr);
    }

    tTestClasses testClasses;
    std::array<nKvBroker100::tClassImplementation, 3> rows{{
        KV_CLASS(tTestDriver),
        KV_CLASS(tTestInitializer),
        KV_CLASS(tTestClient),
    }};
};

TEST_F(driversTest, startsControlsAndStopsADriver) {
    tDriverProxy proxy(kDevice, status);
    EXPECT_EQ(takeCode(), 0);
    ask(proxy);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
    EXPECT_EQ(start(12), 0);
    EXPECT_EQ(takeLog(), "driver 12, initializer");
    EXPECT_EQ(ask(proxy), "42");
    // The log shows the order: the old driver is deleted before the new one is initialized, and
    // the initializer is not run after the failure. Driver 13 stays in place all the same and
    // answers the next question.
    EXPECT_EQ(start(13), kStatusUnavailable);
    EXPECT_EQ(takeLog(), "delete driver, driver 13");
    EXPECT_EQ(ask(proxy), "42");
    // The class exists but is no driver. The driver before it is gone by then, so the device has
    // none and the proxy finds nothing.
    EXPECT_EQ(start(12, "tTestClient"), kStatusWrongClass);
    ask(proxy);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);

    EXPECT_EQ(start(12), 0);
    auto client = tDriverBroker::createDriverClient(kDevice, status);
    ASSERT_NE(client, nullptr);
    EXPECT_EQ(ask(*nKvBroker100::castTo<tTestClient>(client.get())->proxy), "42");
    tDriverBroker::destroyDriverClient(std::move(client), status);
    EXPECT_EQ(takeCode(), 0);
    tDriverBroker::stopDevice(kDevice, status);
    EXPECT_EQ(tDriverBroker::createDriverClient(kDevice, status), nullptr);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
}

// A target lives in this process; blocks and settings reach it by value.
TEST_F(driversTest, reachesAnotherHost) {
    // Before a device has been started there, the other host cannot be reached.
    EXPECT_EQ(nKvRt110::tRuntimeFactory::createRuntime("target", status), nullptr);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
    EXPECT_EQ(start(12, "tTestDriver", "target"), 0);
    tDriverProxy proxy(kDevice, status);
    EXPECT_EQ(proxy.getHostName(), "target");
    EXPECT_EQ(ask(proxy), "42target");
    // The code tells how far the call came: not supported is the answer of the driver itself,
    // object missing means that none was found under that host name.
    for (const auto& [hostName, code] : {std::pair("", kStatusNotSupported),
                                         {"target", kStatusNotSupported},
                                         {"127.0.0.1", kStatusObjectMissing},
                                         {"localhost", kStatusObjectMissing}}) {
        tDriverBroker::controlDriver(kDevice, hostName, 2, nullptr, nullptr, status);
        EXPECT_EQ(takeCode(), code) << hostName;
    }
    {
        // Seen from the target the driver is local, so its host name is empty there.
        const nKvHostSim::tHostScope there("target");
        EXPECT_EQ(tDriverProxy(kDevice, status).getHostName(), "");
    }

    tTask task("target");
    task.add(tTask::makeSettings(1, "A"));
    EXPECT_EQ(task.apply(), 0);
    EXPECT_EQ(task.bringUp(), 0);
    // Throws away the log of bringing the task up, so that the next check sees the start alone.
    takeLog();
    EXPECT_EQ(task.control(1, nKvRt100::kControlStart), 0);
    EXPECT_EQ(takeLog(), "control2 A");
    nKvRt100::tFixedSizeControlParameterBlock in(4, status), out(4, status);
    in.writeU32(7, nullptr);
    task.runtime->control({1, kControlEcho}, &in, &out, status);
    EXPECT_EQ(out.readU32(nullptr), 7u);
}

TEST(handlesTest, keepsAnObjectWhileItIsUsed) {
    tStatus2 status;
    auto object = std::make_unique<tTestSupervisor>();
    const u32 handle = nKvRt100::registerHandle(object.get(), status);
    EXPECT_NE(handle, 0u);
    EXPECT_EQ(nKvRt100::tHandleUse(0).getObject(), nullptr);

    // Signals that the handle is in use. Without it the main thread could unregister first, and
    // the user would get no object at all.
    const tSyncPointer isUsed(syncOpen({.kind = kSyncEvent}, nullptr));
    std::thread user([&] {
        const nKvRt100::tHandleUse use(handle);
        isUsed->signal(nullptr);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        EXPECT_NE(nKvBroker100::castTo<tTestSupervisor>(use.getObject()), nullptr);
    });
    isUsed->wait(kWaitForever, nullptr);
    // Has to wait until the other thread is done with the object. The short sleep there gives this
    // call time to begin; if it returned early, the object would be deleted under its user.
    nKvRt100::unregisterHandle(handle);
    object.reset();
    user.join();
    EXPECT_EQ(nKvRt100::tHandleUse(handle).getObject(), nullptr);
    // A new handle is higher than the old one, so an outdated handle does not lead to a later
    // object.
    EXPECT_GT(nKvRt100::registerHandle(nullptr, status), handle);
}
