/*
 * Starts the driver on simulated boards and checks what it registers, how it answers control codes
 * and how it gives the board up and takes it back. A rig does the work: `start` brings the driver
 * up, `control` and `ask` send it codes, and `reserve` probes the resource pool for a primitive.
 * Bring-up is also made to fail, by unfit device records, a missing device tree, refused memory
 * and a replaced class, after which a rebuild has to recover or name the cause. The device tree is
 * shared by the process, so tests that change it put it back.
 */
#include "kvbufp/dma.h"
#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvroute2p/routing.h"
#include "kvvaror/access/driverControls.h"
#include "kvvaror/driver/tTarselSylvarDriver.h"
#include "kvvaror/routables/tTarselRoutableRegistrar.h"
#include "support/refusals.h"
#include "support/tDriverRig.h"

namespace nSylR100 {
namespace {

using nKvRoute210::tPoolOfRoutingPools;
using nSimulation::tBoard;
using nSimulation::tModel;

constexpr std::string_view kAIResources[] = {
    "AIADC",          "AIDeviceFIFO",       "AIDMATap",    "AIImmediateTap",     "AIImmediateDMATap",
    "AIInterruptTap", "AIScanningFrontEnd", "AISubsystem", "AITimingController", "AIWFNSCPrimitive"};

TEST(tTarselSylvarDriverTest, BringsUpEveryNewerBoard) {
    struct tCase {
        tModel model;
        u32 productID;
        bool isSimulated;
        std::string_view topography;
        std::vector<bool> routables;  // by group: whether there is one
    };
    const tCase cases[] = {
        {tModel::kR754,
         nSylRLP100::nProductID::kPXIe_R754,
         false,
         "nPXIeTarselSylvar::tTopography",
         {true, true, true, true, true}},
        {tModel::kR784,
         nSylRLP100::nProductID::kPCI_R784,
         false,
         "nTarselSylvarPCI37Pin::tTopography",
         {true, true, true, true, true, true}},
        {tModel::kR754,
         nSylRLP100::nProductID::kPXIe_R754,
         true,
         "nPXIeTarselSylvar::tTopography",
         {false, false, false, false, false}},
    };
    for (const tCase& each : cases) {
        SCOPED_TRACE(each.topography);
        // Created outside the rig's scope, so that accesses made while the driver ends are checked
        // below as well.
        const std::unique_ptr<tBoard> board = tBoard::create(each.model, each.productID);
        {
            // A simulated device gets no board behind it, so its routing groups exist without
            // routables.
            tDriverRig rig(describe(each.isSimulated ? nullptr : board.get(), each.productID));
            ASSERT_EQ(rig.start(), 0);
            for (const std::string_view name : kAIResources)
                EXPECT_EQ(rig.reserve(name), 0) << name;
            EXPECT_EQ(rig.reserve("AIADC", 1), kStatusResourceGone);
            EXPECT_EQ(rig.ask(7), tDriverRig::kID);
            EXPECT_EQ(rig.ask(11), each.productID);
            EXPECT_EQ(rig.ask(19), each.isSimulated);

            tStatus2 status;
            iDMAChannel* const channel =
                nKvBufD100::tDeviceRegistrar::reserveChannel(tDriverRig::kGUID, status);
            EXPECT_NE(channel, nullptr);
            nKvBufD100::tDeviceRegistrar::releaseChannel(tDriverRig::kGUID, channel, status);

            // Takes the routing node out of the pool to look at it. Later steps in this scope
            // could not route, and the driver has to end without finding it.
            const auto routing = tPoolOfRoutingPools::removeDevice(tDriverRig::kGUID, status);
            ASSERT_NE(routing, nullptr);
            EXPECT_EQ(routing->getTopographyClassName(), each.topography);
            EXPECT_EQ(routing->getTerminalSetsMask(), 0x1Fu);
            std::vector<bool> routables;
            // The vector checks the number of groups too: six on the 37-pin board, five on the
            // others.
            for (const auto& group : routing->getGroups())
                routables.push_back(group.routable != nullptr);
            EXPECT_EQ(routables, each.routables);
        }
        EXPECT_TRUE(board->takeUnknownAccesses().empty());
    }
}

// A reserver finds the primitive by the type under which the pool holds it.
TEST(tTarselSylvarDriverTest, PoolsLendThePrimitivesOfOneBoard) {
    tDriverRig rig;
    ASSERT_EQ(rig.start(), 0);
    tStatus2 status;
    auto* const root = nKvRt100::tResourcePool::instance(status);
    // Keeps each primitive reserved after the cast, so that the probe by name is refused and the
    // pointers can be compared below.
    const auto take = [&]<class Primitive>(std::string_view name, Primitive*& primitive) {
        const nKvRt100::tGeneralIdentifier identifier(tDriverRig::kGUID, name, 0);
        auto* const typed = nKvBroker100::castTo<nKvRt120::iTypeSafeResource<Primitive*>>(
            root->reserveResource(identifier, nullptr, status));
        ASSERT_NE(typed, nullptr) << name;
        primitive = typed->resource;
        EXPECT_EQ(rig.reserve(name), kStatusHeldByOther);
    };
    nSylP100::tBaseAISubsystem* subsystem = nullptr;
    nSylP100::tBaseAITimingControllerPrimitive* engine = nullptr;
    nSylP100::tBaseAIDMATap* dmaTap = nullptr;
    take("AISubsystem", subsystem);
    take("AITimingController", engine);
    take("AIDMATap", dmaTap);
    // The subsystem has to work on the very objects that the pools lend, or a task that reserves
    // an engine would not hold the one the subsystem uses.
    EXPECT_EQ(subsystem->engine.get(), engine);
    EXPECT_EQ(subsystem->dmaTap.get(), dmaTap);
}

TEST(tTarselSylvarDriverTest, EndsATaskBeforeTheBoardIsRebuilt) {
    const nKvHostSim::tVirtualTime time;
    const auto board = tBoard::create(tModel::kR754, nSylRLP100::nProductID::kPXIe_R754);
    board->setRamp(true);
    tDriverRig rig(describe(board.get()));
    ASSERT_EQ(rig.start(), 0);
    tAITask task(tAITask::kByDMA, 4, 1000);
    // The second round shows that a rebuilt board takes a new task from the same object.
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(task.bringUp(), 0);
        EXPECT_EQ(task.commit(), 0);
        EXPECT_EQ(task.start(), 0);
        // The samples of a restarted task begin at the foot of the ramp again, so the expected
        // value does too.
        task.next = 0;
        EXPECT_EQ(task.readRamp(500), 500u);

        EXPECT_EQ(rig.control(kDriverRebuild), 0);
        // The rebuild has already ended the task, so a late stop is told of the cancellation
        // instead of reaching the new board.
        EXPECT_EQ(task.control(tAITask::kSubsystem, nKvRt100::kControlStop), kStatusCancelled);
    }
    EXPECT_TRUE(board->takeUnknownAccesses().empty());
}

TEST(tTarselSylvarDriverTest, ChecksTheBlockOfAControlFirst) {
    tDriverRig rig;
    ASSERT_EQ(rig.start(), 0);
    tStatus2 status;
    // Two bytes are too few for these answers. A missing block and a short one are told apart by
    // their codes, and the short one must stay unwritten.
    nKvRt100::tFixedSizeControlParameterBlock tooShort(2, status);
    for (const u32 code : {kDriverGetDeviceID, kDriverGetProductID, kDriverGetKind, kDriverIsSimulated,
                           kDriverCountChildDevices}) {
        EXPECT_EQ(rig.control(code), kStatusObjectMissing) << code;
        EXPECT_EQ(rig.control(code, &tooShort), kStatusInconsistent) << code;
    }
    EXPECT_EQ(tooShort.readU16(&status.code), 0);
    EXPECT_EQ(rig.control(kDriverGetChildDevices), kStatusObjectMissing);
    EXPECT_EQ(rig.ask(15), 1);
    for (const u32 code : {0, 4, 8, 9, 10, 14, 16, 17, 18, 20, 34, 37})
        EXPECT_EQ(rig.ask(code), kStatusNotSupported) << code;
}

TEST(tTarselSylvarDriverTest, ReservesTheDeviceAndItsRouting) {
    // Probes the routing and leaves it as found: what it reserved is released before the code is
    // returned.
    const auto reserveRouting = [] {
        tStatus2 status;
        tPoolOfRoutingPools::reserveAll(tDriverRig::kGUID, status);
        if (status.code >= 0)
            tPoolOfRoutingPools::releaseAll(tDriverRig::kGUID, status);
        return status.code;
    };
    tDriverRig rig;
    ASSERT_EQ(rig.start(), 0);
    for (int round = 0; round < 2; ++round) {
        // Repeating a request is no error, neither for reserving nor for releasing.
        for (int repeated = 0; repeated < 2; ++repeated) {
            EXPECT_EQ(rig.control(kDriverReserveDevice), 0);
            EXPECT_EQ(rig.control(kDriverReserveRouting), 0);
        }
        EXPECT_EQ(rig.reserve("AIADC"), kStatusHeldByOther);
        EXPECT_EQ(reserveRouting(), kStatusHeldByOther);
        for (int repeated = 0; repeated < 2; ++repeated) {
            EXPECT_EQ(rig.control(kDriverReleaseDevice), 0);
            EXPECT_EQ(rig.control(kDriverReleaseRouting), 0);
        }
        EXPECT_EQ(rig.reserve("AIADC"), 0);
        EXPECT_EQ(reserveRouting(), 0);
    }
    // A rebuilt board has its routing free; the device stays with who holds it.
    EXPECT_EQ(rig.control(kDriverReserveDevice), 0);
    EXPECT_EQ(rig.control(kDriverReserveRouting), 0);
    EXPECT_EQ(rig.control(kDriverRebuild), 0);
    EXPECT_EQ(reserveRouting(), 0);
    EXPECT_EQ(rig.reserve("AIADC"), kStatusHeldByOther);
    EXPECT_EQ(rig.control(kDriverReleaseDevice), 0);
    EXPECT_EQ(rig.reserve("AIADC"), 0);
}

TEST(tTarselSylvarDriverTest, ReleasesTheWholeBoardAndTakesItBack) {
    tDriverRig rig;
    ASSERT_EQ(rig.start(), 0);
    // Nothing has been released yet, so there is nothing to take back and no error.
    EXPECT_EQ(rig.control(kDriverReclaim), 0);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(rig.control(kDriverRelease), 0);
        // A second release changes nothing: the single reclaim below brings everything back, so
        // releases are not counted.
        EXPECT_EQ(rig.control(kDriverRelease), 0);
        // The primitives are gone from the pool, while the device as a whole reads as held by
        // somebody else until the reclaim.
        EXPECT_EQ(rig.reserve("AIADC"), kStatusResourceGone);
        EXPECT_EQ(rig.reserveWholeDevice(), kStatusHeldByOther);
        tStatus2 status;
        EXPECT_EQ(nKvBufD100::tDeviceRegistrar::reserveChannel(tDriverRig::kGUID, status), nullptr);
        // Controls that need the board are refused in this state; the device ID asked for below
        // doesn't need it.
        for (const u32 code : {kDriverRebuild, kDriverReserveRouting, kDriverReleaseRouting,
                               kDriverReserveDevice, kDriverReleaseDevice})
            EXPECT_EQ(rig.control(code), kStatusNotInThisMode) << code;
        EXPECT_EQ(rig.ask(7), tDriverRig::kID);

        EXPECT_EQ(rig.control(kDriverReclaim), 0);
        EXPECT_EQ(rig.reserveWholeDevice(), 0);
        EXPECT_EQ(rig.reserve("AIADC"), 0);
    }
    // A driver may end while its device is released.
    EXPECT_EQ(rig.control(kDriverRelease), 0);
}

TEST(tTarselSylvarDriverTest, KeepsABoardThatSomebodyUses) {
    tDriverRig rig;
    ASSERT_EQ(rig.start(), 0);
    tStatus2 status;
    auto* const root = nKvRt100::tResourcePool::instance(status);
    const nKvRt100::tGeneralIdentifier converter(tDriverRig::kGUID, "AIADC", 0);
    root->reserveResource(converter, nullptr, status);
    EXPECT_EQ(rig.control(kDriverRelease), kStatusHeldByOther);
    root->releaseResource(converter, nullptr, status);

    // The routing is refused after the device has been reserved, which must not last.
    EXPECT_EQ(rig.control(kDriverReserveRouting), 0);
    EXPECT_EQ(rig.control(kDriverRelease), kStatusHeldByOther);
    EXPECT_EQ(rig.reserve("AIADC"), 0);
    EXPECT_EQ(rig.control(kDriverReleaseRouting), 0);
    EXPECT_EQ(rig.control(kDriverRelease), 0);
}

// ---- Failures on the way up

class tWithoutWindow final : public nKvHostSim::tRegisterFile {
    u32 getSpaceSize(u32) const override { return 0; }
};

TEST(tTarselSylvarDriverTest, ReportsABoardThatDoesNotComeUp) {
    tWithoutWindow withoutWindow;
    nKvHostSim::tDeviceRecord unknown = describe(nullptr, 0xFFFFFFFF);
    nKvHostSim::tDeviceRecord older = describe(nullptr, nSylRLP100::nProductID::kPCI_R745);
    nKvHostSim::tDeviceRecord withoutBus = describe();
    withoutBus.hasBus = false;
    nKvHostSim::tDeviceRecord unmapped = describe();
    unmapped.board = &withoutWindow;
    const std::pair<nKvHostSim::tDeviceRecord, i32> cases[] = {{unknown, kStatusProductNotSupported},
                                                               {older, kStatusProductNotSupported},
                                                               {withoutBus, kStatusWindowNotFound},
                                                               {unmapped, kStatusWindowMapFailed}};
    for (const auto& [record, code] : cases) {
        SCOPED_TRACE(code);
        tDriverRig rig(record);
        EXPECT_EQ(rig.start(), code);
        EXPECT_EQ(rig.reserve("AIADC"), kStatusResourceGone);
        // The record was read before bring-up failed, so its product ID can still be asked for,
        // with no child devices.
        EXPECT_EQ(rig.ask(11), record.productID);
        EXPECT_EQ(rig.ask(35), 0);
        EXPECT_EQ(rig.control(kDriverReserveRouting), kStatusNotInThisMode);
        EXPECT_EQ(rig.control(kDriverRelease), kStatusObjectMissing);
        // Nothing about the device has changed, so the rebuild fails for the same reason.
        EXPECT_EQ(rig.control(kDriverRebuild), code);
    }
}

TEST(tTarselSylvarDriverTest, ComesUpOnceTheDeviceIsThere) {
    tDriverRig rig;
    nKvHostSim::setDeviceTreePresent(false);
    EXPECT_EQ(rig.start(), kStatusNoSuchDevice);
    nKvHostSim::setDeviceTreePresent(true);
    // Without a device tree there was no record to read, so not even the product ID is known
    // before the rebuild.
    EXPECT_EQ(rig.ask(11), kStatusNotInThisMode);
    EXPECT_EQ(rig.control(kDriverRebuild), 0);
    EXPECT_EQ(rig.ask(11), nSylRLP100::nProductID::kPXIe_R754);
    EXPECT_EQ(rig.reserve("AIADC"), 0);
}

TEST(tTarselSylvarDriverTest, SurvivesEachRefusedAllocation) {
    EXPECT_EQ(tDriverRig().start(), 0);  // what the framework makes once in a process
    nKvRt120::tDeviceDrivers drivers;
    drivers.guid = tDriverRig::kGUID;
    drivers.deviceID = tDriverRig::kID;
    drivers.driverClassName = "nSylR100::tTarselSylvarDriver";
    // Allows one more allocation in each round: 0 refuses the first, 1 the second. The loop ends
    // with the first start that runs through without a refusal, so it covers new allocations by
    // itself.
    for (u32 granted = 0;; ++granted) {
        SCOPED_TRACE(granted);
        tDriverRig rig;
        const auto told = nTest::refuse(
            granted, [&](tStatus2& own) { nKvRt120::tDriverBroker::startDevice(drivers, own); });
        if (!told)
            break;
        EXPECT_TRUE(nTest::isLackOfMemory(*told));
        // With memory back, a driver that was created completes its bring-up. If the driver object
        // itself was refused, there is none to take the code, and the primitive stays unknown.
        const i32 code = rig.control(kDriverRebuild);
        EXPECT_TRUE(code == 0 || code == kStatusObjectMissing) << "neither rebuilt nor without a driver";
        EXPECT_EQ(rig.reserve("ChangeDetectionPrim"), code == 0 ? 0 : kStatusResourceGone);
    }
}

TEST(tTarselSylvarDriverTest, ComesUpOnceItsRegistrarCanBeCreated) {
    using namespace nKvBroker100;
    constexpr std::string_view kRegistrar = "nSylR100::tPXIeTarselSylvarRoutableRegistrar";
    // The replacements borrow the token of an unrelated class: creating its object works, but it
    // is no registrar.
    const tClassToken* const token = getClassToken<nKvRt100::tGUIDIdentifier>();
    tDriverRig rig;
    {
        // Stands in for the real class under its name until the scope ends.
        const tClassImplementation refused(kRegistrar, &refuseCreation, &refuseDestruction, token);
        EXPECT_EQ(rig.start(), kStatusAbstractClass);
        EXPECT_EQ(rig.reserve("AIADC"), kStatusResourceGone);
        EXPECT_EQ(rig.control(kDriverReserveRouting), kStatusObjectMissing);
    }
    {
        const tClassImplementation another(kRegistrar, &createBrokerObject<nKvRt100::tGUIDIdentifier>,
                                           &destroyBrokerObject, token);
        EXPECT_EQ(rig.control(kDriverRebuild), kStatusWrongClass);
    }
    // Both replacements have gone out of scope, so the name leads to the real registrar again.
    EXPECT_EQ(rig.control(kDriverRebuild), 0);
    EXPECT_EQ(rig.reserve("AIADC"), 0);
}

TEST(tTarselSylvarDriverTest, CanBeInitializedAgain) {
    tDriverRig rig;
    tStatus2 status;
    tTarselSylvarDriver driver;
    driver.initialize(tDriverRig::kGUID, tDriverRig::kID, status);
    driver.control(kDriverRelease, nullptr, nullptr, status);
    // Once from the released state and once while the board is up: either must leave a working
    // board.
    driver.initialize(tDriverRig::kGUID, tDriverRig::kID, status);
    driver.initialize(tDriverRig::kGUID, tDriverRig::kID, status);
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ(rig.reserve("AIADC"), 0);
}

// ---- Devices behind the board

TEST(tTarselSylvarDriverTest, KnowsTheDevicesBehindTheBoard) {
    tDriverRig rig;
    ASSERT_EQ(rig.start(), 0);
    const auto add = [](u32 id, std::string_view deviceClass, u32 parentID) {
        nKvHostSim::addDevice({.id = id,
                               .parentID = parentID,
                               .deviceClass = tDeviceClassFilter(deviceClass),
                               .guid = {.data1 = id}},
                              nullptr);
        nKvHostSim::startDevice(id, nullptr);
    };
    // Asks for the count first and sizes the block by it, 48 bytes for each GUID, so two children
    // need 96. The first word of a GUID is the ID, since `add` puts it into `data1`.
    const auto getChildren = [&] {
        tStatus2 status;
        std::vector<u32> children;
        const i64 count = rig.ask(35);
        nKvRt100::tFixedSizeControlParameterBlock out(48 * static_cast<u32>(count), status);
        EXPECT_EQ(rig.control(kDriverGetChildDevices, &out), 0);
        nKvBroker100::tBufferObjectReader reader({out.getBufferPtr(), out.getSize()});
        for (i64 i = 0; i < count; ++i) {
            tGUID guid;
            guid.readExternal(reader, &status.code);
            children.push_back(guid.words[0]);
        }
        EXPECT_EQ(status.code, 0);
        return children;
    };
    using tIDs = std::vector<u32>;

    EXPECT_EQ(getChildren(), tIDs{});
    add(100, "qad ", tDriverRig::kID);
    add(101, "dxev", tDriverRig::kID);
    add(102, "qad ", 55);
    add(103, "else", tDriverRig::kID);
    // 102 hangs below another parent and 103 has a class that the driver does not list.
    EXPECT_EQ(getChildren(), (tIDs{100, 101}));
    nKvHostSim::stopDevice(100, nullptr);
    nKvHostSim::stopDevice(102, nullptr);
    EXPECT_EQ(getChildren(), tIDs{101});
    nKvHostSim::startDevice(100, nullptr);
    // A restarted device moves to the end, as the list follows the order of starting.
    EXPECT_EQ(getChildren(), (tIDs{101, 100}));

    // Clients that ask for the second answer at once get the list of their first.
    EXPECT_EQ(rig.ask(35), 2);
    // 101 goes between the two answers; the block of 96 bytes still fits the two GUIDs that were
    // announced.
    nKvHostSim::stopDevice(101, nullptr);
    tStatus2 status;
    nKvRt100::tFixedSizeControlParameterBlock tooShort(30, status), enough(96, status);
    EXPECT_EQ(rig.control(kDriverGetChildDevices, &enough), 0);
    EXPECT_EQ(rig.control(kDriverGetChildDevices, &tooShort), kStatusInconsistent);

    // Devices that run before the driver does are there from the start.
    ASSERT_EQ(rig.start(), 0);
    // Of the devices already running, 100 is the one with the right parent and class; 101 and 102
    // are stopped.
    EXPECT_EQ(getChildren(), tIDs{100});
    for (const u32 id : {100, 101, 102, 103})
        nKvHostSim::removeDevice(id);
    EXPECT_EQ(getChildren(), tIDs{});
}

}  // namespace
}  // namespace nSylR100
