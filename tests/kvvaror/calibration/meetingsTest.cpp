/*
 * Brings a second event into the middle of a driver operation and checks who holds the board
 * afterwards. The event is a callback in a tProxyWithMishap, run before or after the driver
 * request whose code it names, so the meeting point is fixed and not left to timing.
 * Self-calibration, verification and a refresh are handed that proxy by the test; a start makes
 * its own initialiser by name, so a substitute registered under that name wraps the proxy there.
 */
#include "kvroute2p/routing.h"
#include "kvvaror/access/driverControls.h"
#include "kvvaror/clients/tTarselSylvarDriverClient.h"
#include "kvvaror/driver/tDriverInitializer.h"
#include "kvvaror/driver/tTarselSylvarDriverInitializer.h"
#include "support/loadedModule.h"
#include "support/tCalibrationRig.h"
#include "support/tProxyWithMishap.h"
#include "support/tShortBursts.h"

// Clients of a board beside its reset, its removal and its start.

using namespace nTest;

namespace {

// Hands out a proxy with a mishap.
struct tContext : nKvRt120::iDriverClientContext {
    explicit tContext(tProxyWithMishap& proxy) : proxy(proxy) {}
    const nKvBroker100::tGUID& getDeviceGUID() const override { return proxy.getDeviceGUID(); }
    std::unique_ptr<nKvRt120::tDriverProxy> createDriverProxy(tStatus2& status) override {
        return proxy.clone(status);
    }

    tProxyWithMishap& proxy;
};

// Makes the manager named in the board's calibration record instead of using the rig's own, so
// that its requests go through the given proxy.
i32 selfCalibrate(const tCalibrationRig& rig, tProxyWithMishap& proxy) {
    tStatus2 status;
    const auto manager = nKvBroker100::createByName<nKvCalMgr110::iCalibrationManager>(
        rig.descriptor.calRecord->managerName, &status.code);
    manager->attachToDriver(proxy, status);
    manager->selfCalibrate(status);
    return status.code;
}

i32 verify(const tCalibrationRig&, tProxyWithMishap& proxy) {
    tStatus2 status;
    tContext context(proxy);
    nSylR100::tTarselSylvarDriverClient client;
    client.initialize(context, status);
    client.verifyDevice(status);
    return status.code;
}

// A client that has the EEPROM suspends routing. When a reset comes between the two, it cannot end what
// begins after it.
TEST(Meetings, AClientThatLosesTheBoardLeavesRoutingToOthers) {
    const tShortBursts shortBursts;
    const struct {
        tModel model;
        f64 volts;
        i32 (*operation)(const tCalibrationRig& rig, tProxyWithMishap& proxy);
    } kCases[] = {
        {tModel::kR773, 4, selfCalibrate}, {tModel::kR784, 7.5, selfCalibrate}, {tModel::kR784, 7.5, verify}};
    for (const auto& [model, volts, operation] : kCases) {
        tCalibrationRig rig({model});
        rig.restart();
        // Three ways to lose the board: a reset, a new start, and a reset after which a session
        // opens and adjusts. The last one leaves its session open until after the loop, so it must
        // stay the last entry.
        const std::function<void()> losses[] = {
            [&] { rig.client->reset(rig.status); },
            [&] { EXPECT_EQ(rig.start(), 0); },
            [&] {
                rig.client->reset(rig.status);
                EXPECT_EQ(rig.open(), 0);
                EXPECT_EQ(rig.adjust(volts, volts), 0);
            },
        };
        for (const auto& lose : losses) {
            SCOPED_TRACE(testing::Message() << rig.productID << " loss " << &lose - losses);
            tProxyWithMishap proxy(rig.kGUID, {.code = nSylR100::kDriverReserveRouting, .before = lose},
                                   rig.status);
            const i32 code = operation(rig, proxy);
            const bool isTaken = rig.handle != 0;
            EXPECT_TRUE(code == kStatusCancelled || (isTaken && code == kStatusHeldByOther)) << code;
            // The pool serves as a probe. Without a session the reservation succeeds, which shows
            // that the operation left nothing reserved. After the third loss it must fail: a
            // cancelled operation that resumed routing would have freed what the session holds.
            nKvRoute210::tPoolOfRoutingPools::reserveAll(rig.kGUID, rig.status);
            EXPECT_EQ(rig.takeCode(), isTaken ? kStatusHeldByOther : 0);
            if (!isTaken)
                nKvRoute210::tPoolOfRoutingPools::releaseAll(rig.kGUID, rig.status);
        }
        EXPECT_EQ(rig.close(), 0);
        EXPECT_EQ(rig.release(), 0);
    }
}

TEST(Meetings, ARefreshThatLosesItsBoardLeavesTheNextOneAlone) {
    tCalibrationRig rig({tModel::kR753});
    rig.restart();
    // The board goes away just before the download request and has been started anew just after
    // it, so bringUp() carries on with a proxy whose device is gone. The last verify() looks at
    // the board that the new start left.
    tProxyWithMishap proxy(rig.kGUID,
                           {.code = nSylR100::kDriverDownload,
                            .before = [&] { rig.remove(); },
                            .after = [&] { EXPECT_EQ(rig.start(), 0); }},
                           rig.status);
    tStatus2 status;
    nSylR100::tDriverInitializer::bringUp(proxy, rig.descriptor, status);
    EXPECT_EQ(status.code, kStatusObjectMissing);
    EXPECT_EQ(rig.verify(), 0);
}

// The usual initialiser, but another thread comes in when the EEPROM can be had and has not been read yet.
template <class Initializer, u32 kCode>
class tMetInitializer final : public nKvRt100::iDriverInitializer {
  public:
    // Static because the broker makes the object through createBrokerObject, which leaves no way
    // to hand it a callback. It has to be set before the start.
    static inline std::function<void()> meet;

    void initialize(nKvRt120::tDriverProxy& proxy, tStatus2& status) override {
        tProxyWithMishap met(proxy.getDeviceGUID(), {.code = kCode, .after = meet}, status);
        Initializer().initialize(met, status);
    }
};

template <class Initializer>
void expectStartBesideClient(tModel model, const char* initializerName) {
    tCalibrationRig rig({model});
    rig.restart();
    // Registered after restart(), so that the first start runs the usual initialiser and the later
    // rig.start() meets the client.
    const nKvBroker100::tClassImplementation replaced(
        initializerName, &nKvBroker100::createBrokerObject<Initializer>, &nKvBroker100::destroyBrokerObject,
        nKvBroker100::getClassToken<Initializer>());
    std::unique_ptr<tMeanwhile> client;
    Initializer::meet = [&] {
        client = std::make_unique<tMeanwhile>([&] {
            EXPECT_EQ(rig.call(&tCalibrationRig::tManager::setUserInformation, u"new"), 0);
            EXPECT_EQ(rig.open(), 0);
        });
        tThreadUtility::sleep(10);
    };
    EXPECT_EQ(rig.start(), 0);
    // The thread's open() supplies the session that close() ends, so the tMeanwhile has to go
    // first.
    client.reset();
    EXPECT_EQ(rig.close(), 0);
}

TEST(Meetings, AStartReadsTheEEPROMBeforeAnybodyElse) {
    using namespace nSylR100;
    expectStartBesideClient<tMetInitializer<tTarselSylvarDriverInitializer, kDriverIsSimulated>>(
        tModel::kR784, "nSylR100::tTarselSylvarDriverInitializer");
    expectStartBesideClient<tMetInitializer<tDriverInitializer, kDriverCreateResources>>(
        tModel::kR753, "nSylR100::tDriverInitializer");
}

}  // namespace
