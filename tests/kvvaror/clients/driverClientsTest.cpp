/*
 * Tests the services of a driver client against simulated boards on this host and on another. Each
 * service is wrapped in a question of one common signature that returns a number, so the tests can
 * go through them in a loop. One test refuses memory at every point of a question in turn and
 * expects the right answer at the next try; the other disables, enables and removes the board and
 * checks which questions are refused.
 */
#include <optional>
#include <set>

#include "kvrtp/drivers.h"
#include "kvtaskp/calibration.h"
#include "kvvaror/capabilities/tAttributeReflector.h"
#include "support/allocations.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {
namespace {

using tPlace = std::pair<std::string, std::string>;  // model and host

// The client of a board of either generation, on this host or on another.
class DriverClients : public testing::TestWithParam<tPlace> {
  protected:
    DriverClients() {
        // The board is made on its own host, while makeClient runs outside this scope and so works
        // from the application's host.
        const nKvHostSim::tHostScope there(GetParam().second);
        device.emplace(findSimulatedBoard(GetParam().first), status);
    }
    std::unique_ptr<nKvRt120::iDriverClient> makeClient(tStatus2& own) {
        return nKvBroker100::takeAs<nKvRt120::iDriverClient>(
            nKvRt120::tDriverBroker::createDriverClient(device->getGUID(), own), &own.code);
    }
    template <class Interface>
    static Interface* find(nKvRt120::iDriverClient& client, tStatus2& own) {
        return nKvBroker100::castTo<Interface>(
            client.queryInterface(nKvBroker100::staticGetClass<Interface>(), own));
    }

    // One question to each service, with a number for an answer.
    using tQuestion = f64 (*)(nKvRt120::iDriverClient& client, tStatus2& own);
    static f64 askTemperature(nKvRt120::iDriverClient& client, tStatus2& own) {
        auto* const sensor = find<nKvCalMgr100::iCalibrationTemperature>(client, own);
        return sensor != nullptr ? sensor->readTemperature(own) : 0;
    }
    // Goes from the broker to the manager to the temperature stored with the self-calibration. A
    // step that yields nothing ends the chain with 0, and the reason is left to the status.
    static f64 askCalibration(nKvRt120::iDriverClient& client, tStatus2& own) {
        auto* const broker = find<nKvCalMgr100::iCalibrationManagerBroker>(client, own);
        auto* const manager = broker != nullptr ? broker->getCalibrationManager(own) : nullptr;
        return manager != nullptr ? manager->getCalibrationTemperature(nKvCalMgr100::kSelfCalibration, own)
                                  : 0;
    }
    static f64 askPortWidth(nKvRt120::iDriverClient& client, tStatus2& own) {
        nKvValue100::tAnyValue width;
        if (auto* const reflector = find<nKvDevCaps100::iDeviceAttributes>(client, own))
            reflector->getDeviceAttribute(kDeviceDILinesInPort, u"port0", width, own);
        // The value stays empty when the question fails, and must not be read as a number then.
        return width.isEmpty() ? 0 : *width.get<u32>();
    }
    // Has no number to give; only the status counts.
    static f64 askIdentity(nKvRt120::iDriverClient& client, tStatus2& own) {
        client.verifyDevice(own);
        return 0;
    }

    const nKvHostSim::tVirtualTime time;
    tStatus2 status;
    std::optional<nAcquisition::tSimulatedDevice> device;
};
// With every kind of temperature sensor. A long name takes memory wherever it is copied.
INSTANTIATE_TEST_SUITE_P(, DriverClients,
                         testing::Values(tPlace{"R740", "a-target-with-a-long-name"}, tPlace{"R754", ""},
                                         tPlace{"R784", "a-target-with-a-long-name"}));

TEST_P(DriverClients, AnswerRightAtTheNextTryWhenMemoryWasShort) {
    const tQuestion questions[] = {askCalibration, askPortWidth, askTemperature};
    for (const tQuestion& ask : questions) {
        // The answer without any shortage, from a client of its own, is the measure for the rounds
        // below.
        const f64 expected = ask(*makeClient(status), status);
        ASSERT_EQ(status.code, 0);
        bool wasRefused = true;
        std::set<i32> codes;
        for (u64 granted = 0; wasRefused; ++granted) {
            // ask is a reference into the array, so the difference is the index of the question.
            SCOPED_TRACE(std::to_string(&ask - questions) + " " + std::to_string(granted));
            // A new client each round, made before the refusal starts, so that nothing learned in
            // an earlier round can hide a failed allocation.
            const auto client = makeClient(status);
            tStatus2 own;
            f64 answer = 0;
            {
                const tRefusedAllocation refusal(granted);
                answer = ask(*client, own);
                wasRefused = refusal.hasHappened();
            }
            codes.insert(own.code);
            if (own.code != 0)  // a client opens its configuration only once
                answer = ask(ask == askPortWidth ? *makeClient(status) : *client, status);
            ASSERT_EQ(status.code, 0);
            // Checked also when the first try reported no error: a refusal that was passed over
            // must not falsify the answer. The margin of 1 allows for temperatures that vary.
            ASSERT_NEAR(answer, expected, 1);
        }
        // Both codes must have occurred, and a shortage may not show up as some other error.
        EXPECT_EQ(codes, (std::set{0, kStatusNoMemory}));
    }
}

TEST_P(DriverClients, RefuseWhileTheBoardIsDisabledOrGone) {
    const auto client = makeClient(status);
    auto& adapter = *find<nKvRt100::iDriverClientCompatibilityAdapter>(*client, status);
    const auto listRefusals = [&] {
        std::vector<bool> refusals;
        for (const tQuestion ask : {askIdentity, askCalibration, askTemperature}) {
            // A new status for each question, as one refusal would otherwise carry over to the
            // next.
            tStatus2 own;
            ask(*client, own);
            refusals.push_back(own.code < 0);
        }
        return refusals;
    };
    // Asked before the board is disabled, so that there is an answer to compare with.
    const f64 width = askPortWidth(*client, status);
    adapter.disable(status);
    EXPECT_EQ(listRefusals(), std::vector(3, true));
    EXPECT_EQ(askPortWidth(*client, status), width) << "needs no board";
    adapter.enable(status);
    EXPECT_EQ(listRefusals(), std::vector(3, false));
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ(device->remove(), 0u);
    // Removal has the same effect as disabling: the three questions that need the board are
    // refused.
    EXPECT_EQ(listRefusals(), std::vector(3, true));
}

}  // namespace
}  // namespace nTest
