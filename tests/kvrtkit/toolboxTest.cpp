/*
 * Checks the helpers from which a toolkit supervisor is put together: tracking its state,
 * controlling a primitive, validating blocks, reserving, linking and registering events. Small
 * doubles stand in for the real partners: a motor, members, a pool and a stream write down what is
 * done to them, and the tests compare that log or count with the expected one. The common theme is
 * failure: what was begun has to be taken back, and the first error has to stay in the status.
 */
#include <gtest/gtest.h>

#include "kvrtkit/tAutoController.h"
#include "kvrtkit/tDoneAndErrorEventRegistrarAndLinker.h"
#include "kvrtkit/tParameterBlockValidateHelper.h"

namespace nKvRtkit100 {
namespace {

using nKvDiag100::tStatus2;
using nKvRt100::tGeneralIdentifier;
using nKvRt100::tResourcePool;

constexpr i32 kFailure = kStatusInconsistent;

void fail(tStatus2& status) {
    status.setStatusCode(kFailure, "test", "", 0);
}

// A forward step that fails leaves the state as it was, while a step back takes effect either way.
// With 0x3F and start, stop the failing run stays at 0 after the start and still goes to 60 with
// the stop. The capabilities decide where a step back ends: the same two codes give 60, 50 or 40.
// Code 4105 lowers 70 to 40 but leaves 30 alone, and the unknown code 5 changes nothing.
TEST(SupStateTracker, StepsForwardCountOnSuccessAndStepsBackAlways) {
    constexpr u32 kCommit = 1, kStart = 2, kStop = 3, kUncommit = 4, kArm = 4100, kDisarm = 4101;
    const struct {
        u32 capabilities;
        std::vector<u32> codes;
        i32 state, stateAfterFailures;
    } cases[] = {
        {0x3F, {4096}, 10, 0},
        {0x3F, {4096, 4097, 4098}, 30, 0},
        {0x3F, {4099, kCommit, kArm, kStart}, 70, 0},
        {0x3F, {kStart, kStop}, 60, 60},
        {0x21, {kStart, kStop}, 50, 50},
        {0x0C, {kStart, kStop}, 40, 40},
        {0x21, {kArm, kDisarm}, 50, 50},
        {0x02, {kArm, kDisarm}, 40, 40},
        {0x3F, {kCommit, kUncommit}, 40, 40},
        {0x3F, {4099, 4102}, 30, 30},
        {0x3F, {4099, 4103}, 20, 20},
        {0x3F, {4099, 4104}, 10, 10},
        {0x3F, {kStart, 4105}, 40, 0},
        {0x3F, {4098, 4105}, 30, 0},
        {0x3F, {kStart, 5}, 70, 0},
    };
    for (const auto& each : cases) {
        for (const bool fails : {false, true}) {
            tSupStateTracker tracker;
            tracker.setCapabilities(each.capabilities);
            for (const u32 code : each.codes) {
                tStatus2 status;
                // The guard sees a failure that is set after its construction, so it judges the
                // step when it is destroyed. The status is declared first because it has to
                // outlive the guard.
                const tSupStateGuard guard(tracker, code, status);
                if (fails)
                    fail(status);
            }
            EXPECT_EQ(tracker.getState(), fails ? each.stateAfterFailures : each.state)
                << each.codes.back() << (fails ? " failing" : "");
        }
    }
}

// ---- Control

struct tMotor {
    std::string log;
    i32 failure = 0;
    void commit(tStatus2& status) { run("commit", status); }
    void uncommit(tStatus2& status) { run("uncommit", status); }
    void start(tStatus2& status) { run("start", status); }
    void stop(tStatus2& status) { run("stop", status); }
    // Writes the step down and reports the preset failure; with 0 the step succeeds.
    void run(const char* what, tStatus2& status) {
        log += std::string(what) + " ";
        status.setStatusCode(failure, "test", "", 0);
    }
};
constexpr tControlOperations<tMotor> kMotorOperations{
    .commit = &tMotor::commit, .start = &tMotor::start, .stop = &tMotor::stop, .uncommit = &tMotor::uncommit};

TEST(AutoController, TakesBackWhatItsOwnerCannotUse) {
    const struct {
        u32 code;
        i32 ownerFailure;
        std::string log;
    } cases[] = {
        {nKvRt100::kControlCommit, 0, "commit "},
        {nKvRt100::kControlCommit, kFailure, "commit uncommit "},
        {nKvRt100::kControlStart, kFailure, "start "},  // nobody may stop it
        {nKvRt100::kControlStop, kFailure, "stop "},
        {nKvRt100::kControlArm, 0, ""},
        {5, 0, ""},
    };
    tSupStateTracker tracker;
    // Stopping is left out of the capabilities. A start that the owner cannot use therefore stays
    // as it is, although a plain order to stop is still carried out.
    tracker.setCapabilities(kSupCanCommit | kSupCanUncommit | kSupCanStart);
    // The controller acts in its constructor and looks at the status again in its destructor. In
    // the second case the commit succeeds, the owner then fails, and leaving the block adds the
    // uncommit. An arm, which has no entry in kMotorOperations, and the code 5 call nothing and
    // are no error.
    for (const auto& each : cases) {
        tMotor motor;
        tStatus2 status;
        {
            const tAutoController controller(kMotorOperations, each.code, &motor, tracker, status);
            EXPECT_EQ(status.code, 0);
            status.setStatusCode(each.ownerFailure, "test", "", 0);
        }
        EXPECT_EQ(motor.log, each.log);
        EXPECT_EQ(status.code, each.ownerFailure);
    }

    tMotor broken;
    broken.failure = kFailure;
    tStatus2 status;
    // The temporary is destroyed at the end of this statement with an error in the status, as in
    // the cases above. The difference is that the commit itself has failed, so an uncommit would
    // undo something that was never done.
    tAutoController(kMotorOperations, nKvRt100::kControlCommit, &broken, tracker, status);
    EXPECT_EQ(broken.log, "commit ") << "it has taken itself back";
    EXPECT_EQ(status.code, kFailure);
}

TEST(ParameterBlocks, OneThatIsMissingOrTooShortIsAnError) {
    // The warning of a block that is too short becomes an error, another warning such as 5 is
    // dropped, and a real error passes through unchanged.
    for (const auto& [code, expected] : {std::pair(0, 0),
                                         {kWarningBlockTooShort, kStatusInconsistent},
                                         {5, 0},
                                         {kStatusNoMemory, kStatusNoMemory}}) {
        tStatus2 status;
        tParameterBlockValidateHelper::checkReadStatus(code, status);
        EXPECT_EQ(status.code, expected);
    }
    tStatus2 status;
    tParameterBlockValidateHelper::checkPresent(nullptr, status);
    EXPECT_EQ(status.code, kStatusObjectMissing);
}

// ---- Reserving and linking

struct tMember : iReserver, iLinker {
    tMember(std::string& log, char name, bool fails = false) : log(log), name(name), fails(fails) {}
    void reserve(tStatus2& status) override { run('+', status); }
    void release(tStatus2& status) override { run('-', status); }
    void link(nKvRt100::iPrimitiveSupervisorMap&, tStatus2& status) override { run('+', status); }
    void linkResource(tStatus2& status) override { run('+', status); }
    void unlinkResource(tStatus2& status) override { run('-', status); }
    void unlink(tStatus2& status) override { run('-', status); }
    void run(char step, tStatus2& status) {
        // Each step has to arrive with a clear status. A composite that undoes its members or goes
        // on after a failure must therefore not hand them the status that already holds the error.
        EXPECT_EQ(status.code, 0);
        log += {step, name};
        if (fails)
            fail(status);
    }
    std::string& log;
    const char name;
    const bool fails;
};

// Since b fails, going forward stops there: c is not reached, b counts as having undone itself,
// and only a is taken back, which gives +a+b-a. Going back runs from the last member to the first
// and does not stop at the failure of b, or a would stay reserved.
TEST(Composites, DoAllOrNothingAndUndoEverything) {
    std::string log;
    tMember a(log, 'a'), b(log, 'b', true), c(log, 'c');
    tMultiReserver reserver{&a, &b, &c};
    tMultiLinker linker;
    linker.members = {&a, &b, &c};
    nKvRt100::tPrimitiveSupervisorMap map;
    const std::function<void(tStatus2&)> forward[] = {
        [&](tStatus2& status) { reserver.reserve(status); },
        [&](tStatus2& status) { linker.link(map, status); },
        [&](tStatus2& status) { linker.linkResource(status); },
    };
    const std::function<void(tStatus2&)> back[] = {
        [&](tStatus2& status) { reserver.release(status); },
        [&](tStatus2& status) { linker.unlink(status); },
        [&](tStatus2& status) { linker.unlinkResource(status); },
    };
    for (const auto& [operations, expected] : {std::pair(forward, "+a+b-a"), std::pair(back, "-c-b-a")}) {
        // std::pair turns the two arrays into pointers and their length is lost, hence the fixed
        // 3. Another lambda in both arrays needs a higher number here.
        for (u32 i = 0; i < 3; ++i) {
            tStatus2 status;
            log.clear();
            operations[i](status);
            EXPECT_EQ(log, expected);
            EXPECT_EQ(status.code, kFailure);
        }
    }
}

// A pool for one motor that also collects the masks of the requests. With them a test can tell
// whether a release came with the same mask as the reservation.
struct tTestPool : nKvRt100::iLeafResourcePool, nKvRt120::iTypeSafeResource<tMotor*> {
    using iTypeSafeResource::iTypeSafeResource;
    u32 isReserved(tStatus2&) override { return strategy.holder; }
    u32 reserve(nKvRt100::iResourceIdentifier* next, tStatus2& status) override {
        // The mask is entered before the strategy decides, so a refused request leaves its lines
        // set too. That does not show below, where the refused request asks for the same 0x30.
        if (const auto* const masked = nKvBroker100::castTo<nKvRt100::tMaskedIdentifier>(next))
            lines |= masked->getMask();
        return strategy.reserve(next, status);
    }
    void release(nKvRt100::iResourceIdentifier* next, tStatus2& status) override {
        if (const auto* const masked = nKvBroker100::castTo<nKvRt100::tMaskedIdentifier>(next))
            lines &= ~masked->getMask();
        strategy.release(next, status);
    }
    u32 lines = 0;
    nKvRt100::tExclusiveReservationStrategy strategy;
};

// The reserver has to remember what it reserved, because wanted and the mask behind it are changed
// while the motor is held.
TEST(SingularReserver, GivesBackWhatItTookWhateverTheSettingsSayNow) {
    const nKvBroker100::tGUID device(std::array<u32, 4>{7, 7, 7, 7});
    tMotor motor;
    tTestPool pool(&motor), empty(nullptr);
    tStatus2 status;
    tResourcePool& root = *tResourcePool::instance(status);
    root.addResource(tGeneralIdentifier(device, "motor", 0), &pool, status);
    root.addResource(tGeneralIdentifier(device, "empty", 0), &empty, status);

    tGeneralIdentifier wanted(device, "motor", 0);
    nKvRt100::tMaskedIdentifier lines(0x30);
    wanted.setNextIdentifier(&lines);
    nKvRt100::iRuntimeFacade* const runtime = nullptr;
    tSingularReserver<tMotor> reserver(wanted, runtime);
    reserver.reserve(status);
    EXPECT_EQ(reserver.get(), &motor);
    tStatus2 second;
    EXPECT_EQ(reserveTyped<tMotor>(wanted, runtime, second), nullptr);
    EXPECT_EQ(second.code, kStatusHeldByOther);
    EXPECT_EQ(pool.lines, 0x30u);
    wanted.setName("empty", status);
    lines = nKvRt100::tMaskedIdentifier(0x01);
    second.clear();
    // The pool named empty is free at this point; the refusal comes from the reserver still
    // holding the motor.
    reserver.reserve(second);
    EXPECT_EQ(second.code, kStatusHeldByOther);
    EXPECT_EQ(reserver.get(), &motor) << "a refusal leaves what is held";
    // The name now says empty and the mask 0x01, yet the motor pool is freed and its lines go from
    // 0x30 to 0. With the present mask they would have stayed at 0x30.
    reserver.release(status);
    EXPECT_EQ(pool.lines, 0u);
    EXPECT_EQ(reserver.get(), nullptr);
    EXPECT_EQ(pool.strategy.holder, 0u);
    EXPECT_EQ(status.code, 0);

    // Now the changed name counts. The pool can be reserved but has no motor to give, so the
    // reservation is returned and -1 is reported.
    reserver.reserve(status);
    EXPECT_EQ(status.code, -1);
    EXPECT_EQ(empty.strategy.holder, 0u);
    status.clear();
    wanted.setName("motor", status);
    // The resource is a motor and not a tMember. The class is found to be wrong after reserving,
    // so here too the pool has to be free again afterwards.
    EXPECT_EQ(reserveTyped<tMember>(wanted, runtime, status), nullptr);
    EXPECT_EQ(status.code, kStatusWrongClass);
    EXPECT_EQ(pool.strategy.holder, 0u);
    status.clear();
    // The root was given the addresses of the two local pools, so they are taken out before they
    // go out of scope.
    root.removeResource(nKvRt100::tGUIDIdentifier(device), status);
}

// ---- Events

struct tStream : nKvRt110::iSoftwareActionStreamWritable {
    void post(const nKvRt110::iSoftwareAction&, tStatus2&) override {}
    void registerAction(u32 kind, tStatus2& status) override {
        if (kind == refused)
            fail(status);
        else
            ++registrations[kind];
    }
    void unregisterAction(u32 kind, tStatus2&) override { --registrations[kind]; }
    // Counted by kind, so a kind has to be below 3. A release that comes twice would show as a
    // negative count, and a forgotten one as a count above 0.
    std::array<i32, 3> registrations{};
    u32 refused = 0;
};

struct tRuntime : nKvRt100::iRuntimeFacade {
    explicit tRuntime(nKvBroker100::tObject* service) : service(service) {}
    u32 beginBlockingCall(tStatus2&) override { return 0; }
    void endBlockingCall(tStatus2&) override {}
    // Hands out the same service whatever class is asked for.
    nKvBroker100::tObject* getService(const nKvBroker100::tClass&, tStatus2&) override { return service; }
    void control(const nKvRt100::tControlOperation&, nKvRt100::iControlParameterBlock*,
                 nKvRt100::iControlParameterBlock*, tStatus2&) override {}
    void abortRun(tStatus2&) override {}
    nKvBroker100::tObject* const service;
};

struct tPoster {
    void setStream(nKvRt110::iSoftwareActionStreamWritable* given) { stream = given; }
    nKvRt110::iSoftwareActionStreamWritable* stream = nullptr;
};

// The order is link, which finds the stream, then want, reserve and linkResource, and on the way
// back unlinkResource, unlink and release. Registration happens in reserve, while linkResource
// passes the stream to the client.
TEST(EventRegistrar, UnregistersWhatItHasRegistered) {
    tStream stream;
    tRuntime facade(&stream);
    nKvRt100::iRuntimeFacade* const runtime = &facade;
    tPoster poster;
    tPoster* const client = &poster;
    tDoneAndErrorEventRegistrarAndLinker<tPoster> events(runtime, client, &tPoster::setStream);
    nKvRt100::tPrimitiveSupervisorMap map;
    tStatus2 status;
    events.link(map, status);
    events.want(true, true);
    events.reserve(status);
    events.linkResource(status);
    EXPECT_EQ(stream.registrations, (std::array<i32, 3>{0, 1, 1}));
    EXPECT_EQ(poster.stream, &stream);
    // The wishes are withdrawn and the link is gone before release is called. It still has to
    // unregister both kinds from the old stream, so it must keep its own record of them.
    events.want(false, false);  // new settings meanwhile
    events.unlinkResource(status);
    events.unlink(status);  // new links that fail
    events.release(status);
    EXPECT_EQ(stream.registrations, (std::array<i32, 3>{}));
    EXPECT_EQ(poster.stream, nullptr);
    EXPECT_EQ(status.code, 0);

    events.want(true, true);
    // After the unlink there is no stream to register with, so reserving fails although events are
    // wanted.
    events.reserve(status);
    EXPECT_EQ(status.code, kStatusObjectMissing);
    status.clear();
    events.link(map, status);
    // The second of the two registrations is refused. The first has already succeeded and has to
    // be undone by the same call, since its caller will not release what it could not reserve.
    stream.refused = nKvRt110::kActionStatus;
    events.reserve(status);
    EXPECT_EQ(status.code, kFailure);
    EXPECT_EQ(stream.registrations, (std::array<i32, 3>{})) << "the done event was registered first";
}

}  // namespace
}  // namespace nKvRtkit100
