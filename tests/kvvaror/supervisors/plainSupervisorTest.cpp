#include <gtest/gtest.h>

#include "kvvaror/pools/tPool.h"
#include "kvvaror/settings/tarselSettings.h"
#include "kvvaror/supervisors/tPlainSupervisor.h"

namespace nSylR100::nPlainTest {
namespace {

using namespace nKvRt100;
using nKvDiag100::tStatus2;

struct tPump {
    // The letter is logged before the failure is raised, so a failing step still shows in the log.
    template <char kName>
    void step(tStatus2& status) {
        log += kName;
        if (kName == failing)
            raise(status, kStatusInconsistent);
    }
    std::string log;
    char failing = 0;
};

// clang-format off
constexpr tPlainControl<tPump> kPumpControls[] = {
    {kControlCommit,   {&tPump::step<'C'>, &tPump::step<'D'>}, kPlainCommitted},
    {kControlArm,      {&tPump::step<'A'>},                    kPlainActive},
    {kControlStart,    {&tPump::step<'S'>},                    kPlainRunning},
    {kControlStop,     {&tPump::step<'s'>},                    kPlainActive},
    {kControlDisarm,   {&tPump::step<'a'>},                    kPlainCommitted},
    {kControlUncommit, {&tPump::step<'d'>, &tPump::step<'c'>}, kPlainResourceLinked},
};
// clang-format on
constexpr tPlainTraits<tPump> kPumpTraits{.unit = "tPumpSupervisor",
                                          .noPrimitive = tReportID{11},
                                          .refusal = tReportID{22},
                                          .controls = kPumpControls};

// Logs what happens around the table: + when the pump is attached, = when settings are applied and
// - when it is detached.
class tPumpSupervisor : public tPlainSupervisor<tPump, tTarselFREQOUTPrimitiveSettings, kPumpTraits> {
    void attach(tPump& pump, tStatus2& status) override { pump.step<'+'>(status); }
    void detach(tPump& pump, tStatus2& status) override { pump.step<'-'>(status); }
    void applySettings(tPump& pump, tStatus2& status) override { pump.step<'='>(status); }
};

class PlainSupervisor : public testing::Test {
  protected:
    PlainSupervisor() {
        settings.primitiveId = tGeneralIdentifier(device, "pump", 0);
        tResourcePool::instance(status)->addResource(settings.primitiveId, &pool, status);
        supervisor.initialize(settings, nullptr, status);
    }
    // The pool is a member and registered by address, so it is taken out of the shared registry
    // before the members are destroyed.
    ~PlainSupervisor() override {
        tResourcePool::instance(status)->removeResource(tGUIDIdentifier(device), status);
    }
    i32 control(u32 code) {
        status.clear();
        supervisor.control(code, nullptr, nullptr, status);
        return status.code;
    }

    const nKvBroker100::tGUID device{std::array<u32, 4>{8, 8, 8, 8}};
    tPump pump;
    tSingularResourcePool<tPump*> pool{&pump};
    tTarselFREQOUTPrimitiveSettings settings;
    tPumpSupervisor supervisor;
    tStatus2 status;
};

TEST_F(PlainSupervisor, RunsItsTableAndTakesBackWhatItHasReached) {
    // The bar separates the controls from the cancel that follows. A failing C undoes nothing,
    // while a failing D runs the whole uncommit row, as C had already succeeded. Taking back goes
    // on past a failure: a failing s still leads to a, d and c, and a failing d to c.
    const struct {
        std::vector<u32> codes;
        char failing;
        tPlainState state;
        std::string log;
    } cases[] = {
        {{}, 0, kPlainResourceLinked, "|"},
        {{kControlCommit}, 0, kPlainCommitted, "CD|dc"},
        {{kControlCommit}, 'C', kPlainResourceLinked, "C|"},
        {{kControlCommit}, 'D', kPlainResourceLinked, "CDdc|"},
        {{kControlCommit, kControlArm, kControlStart}, 'S', kPlainActive, "CDAS|adc"},
        {{kControlCommit, kControlArm, kControlStart}, 's', kPlainRunning, "CDAS|sadc"},
        {{kControlCommit, kControlUncommit}, 'd', kPlainResourceLinked, "CDdc|"},
    };
    // The control table starts from the linked state, which each case also returns to through its
    // cancel.
    supervisor.reserveResource(status);
    supervisor.linkResource(status);
    for (const auto& each : cases) {
        // Assigned in place, since the pool keeps the address of this pump.
        pump = {.log = "", .failing = each.failing};
        for (const u32 code : each.codes)
            control(code);
        EXPECT_EQ(supervisor.getState(), each.state) << each.log;
        pump.log += '|';
        supervisor.commitCancel(status);
        EXPECT_EQ(pump.log, each.log);
        // Cancelling does not clear the status, so the code of a control that failed before it is
        // still there.
        EXPECT_EQ(status.code, each.failing != 0 ? kStatusInconsistent : 0);
        EXPECT_EQ(supervisor.getState(), kPlainResourceLinked);
    }
    EXPECT_EQ(control(5), kStatusNotSupported);
    supervisor.releaseResource(status);
    EXPECT_EQ(control(kControlCommit), kStatusObjectMissing);
}

TEST_F(PlainSupervisor, HoldsItsPrimitiveOnlyWithItsSettings) {
    // Attaching works but applying the settings fails, so the pump must be detached and given back
    // to the pool.
    pump.failing = '=';
    supervisor.reserveResource(status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    EXPECT_EQ(pool.isReserved(status), 0u);
    status.clear();
    pump.failing = 0;
    supervisor.reserveResource(status);
    supervisor.deploy(settings, status);
    supervisor.deploy(tChangeDetectionSettings(), status);
    EXPECT_EQ(status.code, kStatusWrongClass);
    supervisor.releaseResource(status);
    // The failed reserve logs +=-, the second one +=, the first deploy = and the release -. The
    // deploy with the wrong settings class logs nothing, as it is refused before it reaches the
    // pump.
    EXPECT_EQ(pump.log, "+=-+==-");
    EXPECT_EQ(pool.isReserved(status), 0u);
}

}  // namespace
}  // namespace nSylR100::nPlainTest
