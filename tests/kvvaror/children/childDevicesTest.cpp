#include "kvhostp/deviceRecord.h"
#include "kvrtp/resourcePools.h"
#include "kvvaror/children/tRemoteChildDeviceDisabler.h"
#include "kvvaror/clients/tDriverClient.h"
#include "kvvaror/clients/tTarselSylvarDriverClient.h"
#include "support/handMade/tAcquisition.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {
namespace {

using nAcquisition::tAcquisition;
using nAcquisition::tSimulatedDevice;
using nKvBroker100::tGUID;
using nKvHostSim::tHostScope;
using nSylR100::tRemoteChildDeviceDisablerSettings;
using tEvents = std::vector<std::string>;

// A test's class under the name of one of the module's, while this lives.
template <class T>
nKvBroker100::tClassImplementation standInFor(std::string_view name) {
    return {name, &nKvBroker100::createBrokerObject<T>, &nKvBroker100::destroyBrokerObject,
            nKvBroker100::getClassToken<T>()};
}

// An R754 on this host or on another, with three boards behind it. The application stays on this one.
class ChildDevices : public testing::TestWithParam<std::string> {
  public:
    ChildDevices() {
        // Watched clients and supervisors find the fixture only through this pointer, so it has to
        // be set before the first of them is made.
        current = this;
        // The boards belong to the host under test. The scope ends with the constructor, so
        // clients are later made from the application's own host and have to reach over to the
        // boards.
        const tHostScope there(GetParam());
        parent = std::make_unique<tSimulatedDevice>(findSimulatedBoard("R754"), status);
        for (const char* model : {"R740", "R784", "R745"})
            children.push_back(
                std::make_unique<tSimulatedDevice>(findSimulatedBoard(model), status, parent.get()));
        parent->getBoard().setLogging(true);
    }
    ~ChildDevices() override {
        // A test that expects a failure has to take it out of the status with finishCall, or it is
        // reported here.
        EXPECT_EQ(status.code, 0);
        for (const auto& child : children)
            EXPECT_EQ(child->remove(), 0u);
        EXPECT_EQ(parent->remove(), 0u);
    }

    // "-2": the second child is to be disabled, "+2" enabled; "read": the parent's EEPROM was read
    // meanwhile, with these children released.
    void note(const std::string& event) {
        // The read itself calls nothing in the test. It is found in the parent's log when the next
        // event arrives, so it is listed before that event and after the previous one.
        constexpr u32 kEEPROMWindow = nKvHostSim::busSpace(1, 3);
        if (std::ranges::count(parent->getBoard().takeLog(), kEEPROMWindow,
                               &nKvHostSim::tRegisterAccess::space) != 0)
            events.push_back("read " + listReleased());
        if (!event.empty())
            events.push_back(event);
    }
    // Runs before the real client does its work. A code planted in failures is therefore already
    // in the status when the real call is made, which keeps that call from taking effect: after a
    // planted "+1" the first child stays released.
    void note(char sign, const tGUID& child, tStatus2& own) {
        EXPECT_EQ(tHostScope::getCurrentHost(), GetParam());
        const auto found = std::ranges::find(children, child, &tSimulatedDevice::getGUID);
        // Children are numbered from 1 in the order of the vector, so disabling children[1] gives
        // "-2".
        const std::string event{sign, static_cast<char>('1' + (found - children.begin()))};
        note(event);
        if (failures.contains(event))
            own.code = failures[event];
    }
    // Tries to reserve the converter of each child and gives it back at once. Any failure to
    // reserve puts the child in the list, so a child that has been removed is listed just like a
    // disabled one. With the first and third out of use the result is "13".
    std::string listReleased() {
        std::string numbers;
        for (u32 child = 0; child < children.size(); ++child) {
            const nKvRt100::tGeneralIdentifier converter(children[child]->getGUID(), "AIADC", 0);
            // A status for each child, so that one refusal neither stops the next attempt nor
            // reaches the test's status.
            tStatus2 own;
            auto* const root = nKvRt100::tResourcePool::instance(own);
            root->reserveResource(converter, nullptr, own);
            if (own.code == 0)
                root->releaseResource(converter, nullptr, own);
            else
                numbers += static_cast<char>('1' + child);
        }
        return numbers;
    }
    // Ends a call under test. The empty note picks up a read that no later event has reported, and
    // the status is handed out and cleared so that the next call starts without an error.
    i32 finishCall() {
        note("");
        EXPECT_EQ(supervisors, 0) << "left on the target";
        return std::exchange(status, {}).code;
    }
    tEvents takeEvents() { return std::exchange(events, {}); }

    // The client is made at the first call and kept, so later calls show what one client does when
    // its children have changed in between.
    i32 verify() {
        if (client == nullptr)
            client = nKvBroker100::takeAs<nKvRt120::iDriverClient>(
                nKvRt120::tDriverBroker::createDriverClient(parent->getGUID(), status), &status.code);
        client->verifyDevice(status);
        return finishCall();
    }
    std::unique_ptr<tAcquisition> startTask(tSimulatedDevice& device) {
        const tHostScope there(GetParam());
        // Makes the simulated samples count from 0 again, which is what expectScans relies on for
        // its first value.
        device.restartInputs();
        auto task =
            std::make_unique<tAcquisition>(device.getDescriptor(), device.getGUID(),
                                           nAcquisition::tRequest{.rate = 20'000, .scans = 0}, status);
        task->start(status);
        return task;
    }
    // The samples must go up by one without a gap. A second call with first = 100 thus proves that
    // the task ran on undisturbed after its first 100 samples.
    void expectScans(tAcquisition& task, i16 first) {
        const tHostScope there(GetParam());
        std::array<i16, 100> samples{};
        ASSERT_EQ(task.read(samples.data(), 100, tTaskRig::kPatience, status), 100u) << status.code;
        for (const i16 sample : samples)
            ASSERT_EQ(sample, first++);
    }

    // The module's client, watched.
    template <class Client>
    struct tWatchedClient final : nKvRt120::iDriverClient, nKvRt100::iDriverClientCompatibilityAdapter {
        void initialize(nKvRt120::iDriverClientContext& context, tStatus2& own) override {
            ++current->clientsMade;
            // Kept because note can tell the children apart only by their GUID.
            guid = context.getDeviceGUID();
            real.initialize(context, own);
        }
        void verifyDevice(tStatus2& own) override { real.verifyDevice(own); }
        void reset(tStatus2& own) override { real.reset(own); }
        // The real client decides whether the interface exists, but the caller gets the wrapper.
        // Were the real object returned, disable and enable would go past note.
        tObject* queryInterface(const nKvBroker100::tClass& wanted, tStatus2& own) override {
            return real.queryInterface(wanted, own) != nullptr ? this : nullptr;
        }
        void disable(tStatus2& own) override {
            current->note('-', guid, own);
            real.disable(own);
        }
        void enable(tStatus2& own) override {
            current->note('+', guid, own);
            real.enable(own);
        }

        Client real;
        tGUID guid;
    };
    // Counts those alive as well as those made, so finishCall can tell whether one outlived its
    // call.
    struct tCountedSupervisor final : nSylR100::tRemoteChildDeviceDisablerSupervisor {
        tCountedSupervisor() {
            ++current->supervisors;
            ++current->supervisorsMade;
        }
        ~tCountedSupervisor() override { --current->supervisors; }
    };

    static inline ChildDevices* current = nullptr;
    // Declared before the client and so destroyed after it: the classes stay registered for as
    // long as an object of theirs may live in the fixture.
    const nKvBroker100::tClassImplementation standIns[3]{
        standInFor<tWatchedClient<nSylR100::tDriverClient>>("nSylR100::tDriverClient"),
        standInFor<tWatchedClient<nSylR100::tTarselSylvarDriverClient>>(
            "nSylR100::tTarselSylvarDriverClient"),
        standInFor<tCountedSupervisor>("nSylR100::tRemoteChildDeviceDisablerSupervisor")};
    const nKvHostSim::tVirtualTime time;
    tStatus2 status;
    std::unique_ptr<tSimulatedDevice> parent;
    std::vector<std::unique_ptr<tSimulatedDevice>> children;
    std::unique_ptr<nKvRt120::iDriverClient> client;
    tEvents events;
    std::map<std::string, i32> failures;  // by event
    i32 clientsMade = 0, supervisorsMade = 0, supervisors = 0;
};

// The empty host name is this host. It needs a name of its own here, as a test's name cannot have
// an empty suffix.
INSTANTIATE_TEST_SUITE_P(, ChildDevices, testing::Values("", "target"),
                         [](const auto& host) { return host.param.empty() ? "Here" : "OnAnotherHost"; });

TEST_P(ChildDevices, RestWhileTheParentReadsItsEEPROM) {
    EXPECT_EQ(verify(), 0);
    // Children are released from last to first and come back in the opposite order, with all three
    // out of use during the read.
    EXPECT_EQ(takeEvents(), (tEvents{"-3", "-2", "-1", "read 123", "+1", "+2", "+3"}));
    // The other host needs two supervisors for one verification, while on this host the work is
    // done without any.
    EXPECT_EQ(supervisorsMade, GetParam().empty() ? 0 : 2);
    for (const auto& child : children)
        expectScans(*startTask(*child), 0);
}

TEST_P(ChildDevices, OneWithATaskKeepsIt) {
    const auto task = startTask(*children[1]);
    expectScans(*task, 0);
    children[0]->getBoard().setLogging(true);
    EXPECT_EQ(verify(), kStatusHeldByOther);
    // The second child refuses because of its task, so the first is never tried, the EEPROM is not
    // read, and only the third, already released, is brought back.
    EXPECT_EQ(takeEvents(), (tEvents{"-3", "-2", "+3"}));
    EXPECT_TRUE(children[0]->getBoard().takeLog().empty());
    expectScans(*task, 100);
    expectScans(*startTask(*children[2]), 0);
}

TEST_P(ChildDevices, ComeBackWhenTheParentIsBusy) {
    const auto task = startTask(*parent);
    EXPECT_EQ(verify(), kStatusHeldByOther);
    // Here the children give way but the parent itself is held. No read takes place, and the
    // children return all the same.
    EXPECT_EQ(takeEvents(), (tEvents{"-3", "-2", "-1", "+1", "+2", "+3"}));
    EXPECT_EQ(listReleased(), "");
    expectScans(*task, 0);
}

TEST_P(ChildDevices, OneWithoutAClientIsAnError) {
    constexpr u32 kID = 9000;
    nKvHostSim::addDevice({.id = kID,
                           .parentID = parent->getID(),
                           .deviceClass = tDeviceClassFilter("qad "),
                           .guid = std::bit_cast<tHostGUID>(std::array<u32, 4>{9, 9, 9, 9})},
                          &status.code);
    nKvHostSim::startDevice(kID, &status.code);
    EXPECT_EQ(verify(), kStatusUnavailable);
    // One child without a client is enough for none of the others to be disabled.
    EXPECT_EQ(takeEvents(), tEvents{});
    nKvHostSim::removeDevice(kID);

    // An object can be made under the client's name, but it has no client interface to be cast to.
    struct tNoClient : virtual nKvBroker100::tObject {};
    const auto standIn = standInFor<tNoClient>("nSylR100::tDriverClient");
    EXPECT_EQ(verify(), kStatusUnavailable);
}

TEST_P(ChildDevices, AnOlderClientIsItsOwnAdapter) {
    struct tOlderClient : nKvRt100::iDriverClient, nKvRt100::iDriverClientCompatibilityAdapter {
        void disable(tStatus2&) override { current->note("-old"); }
        void enable(tStatus2&) override { current->note("+old"); }
    };
    const auto standIn = standInFor<tOlderClient>("nSylR100::tDriverClient");
    EXPECT_EQ(verify(), 0);
    // The first and third child get the older client, which releases nothing here. Hence only the
    // second is missing during the read.
    EXPECT_EQ(takeEvents(), (tEvents{"-old", "-2", "-old", "read 2", "+old", "+2", "+old"}));
}

TEST_P(ChildDevices, EachIsTriedAndTheFirstFailureReported) {
    failures = {{"+1", -11}, {"+2", -12}};
    // The failure of "+1" does not keep "+2" and "+3" from being tried, and -12 does not replace
    // the -11 that came first.
    EXPECT_EQ(verify(), -11);
    EXPECT_EQ(takeEvents(), (tEvents{"-3", "-2", "-1", "read 123", "+1", "+2", "+3"}));
    EXPECT_EQ(listReleased(), "12");
}

TEST_P(ChildDevices, AreCountedAnewAtEachCall) {
    EXPECT_EQ(verify(), 0);
    for (const auto& child : children)
        child->remove();
    clientsMade = 0;
    EXPECT_EQ(verify(), 0);
    // The parent's client exists already and no child is left, so nothing new is made.
    EXPECT_EQ(clientsMade, 0);

    takeEvents();
    children[2]->insert(status);
    children[0]->insert(status);
    EXPECT_EQ(verify(), 0);
    // The order follows the insertion, third child and then first, so the first is disabled first.
    // The second is still removed, which is why the read lists it as well.
    EXPECT_EQ(takeEvents(), (tEvents{"-1", "-3", "read 123", "+3", "+1"}));
}

TEST_P(ChildDevices, ADisablerWithoutAProxyRefuses) {
    const nKvRt120::tDriverProxy proxy(parent->getGUID(), status);
    // With a failed status the two disablers are built without taking the proxy, although the
    // proxy itself is good.
    status.code = -1;
    nSylR100::tChildDeviceDisabler local(proxy, status);
    nSylR100::tRemoteChildDeviceDisabler remote(proxy, status);
    status = {};
    local.disable(status);
    EXPECT_EQ(finishCall(), kStatusObjectMissing);
    remote.enable(status);
    EXPECT_EQ(finishCall(), kStatusObjectMissing);
}

TEST_P(ChildDevices, TheSupervisorKnowsTwoCodes) {
    tRemoteChildDeviceDisablerSettings settings;
    settings.deviceGUID = parent->getGUID();
    // 430 releases the children and 431 brings them back. 432 is refused in between and must leave
    // them as they were, released.
    for (const auto& [code, result] : {std::pair{430u, 0}, {432u, kStatusNotSupported}, {431u, 0}}) {
        nSylR100::callOnHost(GetParam(), settings, "nSylR100::tRemoteChildDeviceDisablerSupervisor", code,
                             nullptr, nullptr, status);
        EXPECT_EQ(finishCall(), result);
        EXPECT_EQ(listReleased(), code == 431 ? "" : "123");
    }

    // Called directly, it has never received the settings that callOnHost passes along.
    nSylR100::tRemoteChildDeviceDisablerSupervisor supervisor;
    supervisor.control(430, nullptr, nullptr, status);
    EXPECT_EQ(finishCall(), kStatusObjectMissing);
}

// With the module's own clients: a watched one would need memory itself.
TEST(ChildDevicesShortOfMemory, NeverWorkBesideTheOpenEEPROMAndComeBack) {
    using nKvHostSim::tRegisterAccess;
    for (const std::string host : {"", "a-target-with-a-long-name"}) {
        const nKvHostSim::tVirtualTime time;
        tStatus2 status;
        std::optional<tHostScope> there(host);
        tSimulatedDevice parent(findSimulatedBoard("R754"), status);
        tSimulatedDevice child(findSimulatedBoard("R784"), status, &parent);
        there.reset();
        const auto makeClient = [&](const tSimulatedDevice& device) {
            return nKvBroker100::takeAs<nKvRt120::iDriverClient>(
                nKvRt120::tDriverBroker::createDriverClient(device.getGUID(), status), &status.code);
        };
        const auto client = makeClient(parent), childsClient = makeClient(child);
        parent.getBoard().setLogging(true);
        child.getBoard().setLogging(true);
        bool wasRefused = true;
        // The refusal moves one allocation further each round, until a verification gets through
        // without meeting it.
        for (u64 granted = 0; wasRefused; ++granted) {
            SCOPED_TRACE(host + " " + std::to_string(granted));
            tStatus2 own;
            {
                // Lives only around the call, so that the test's own allocations are not refused.
                const tRefusedAllocation refusal(granted);
                client->verifyDevice(own);
                wasRefused = refusal.hasHappened();
            }
            // kStatusInconsistent: a child's driver could not make its threads.
            EXPECT_TRUE(
                (std::set{0, kStatusNoMemory, kStatusUnavailable, kStatusInconsistent}).contains(own.code))
                << own.code;
            // Stays 0 if the verification failed before it came to the EEPROM; there is then no
            // order to check.
            u64 lastRead = 0;
            for (const tRegisterAccess& access : parent.getBoard().takeLog())
                lastRead = access.space == nKvHostSim::busSpace(1, 3) ? access.time : lastRead;
            // Taken before the trial acquisition below, whose accesses to the child's board would
            // otherwise count as its return.
            const std::vector<tRegisterAccess> ofChild = child.getBoard().takeLog();
            const bool isBack = [&] {
                const tHostScope scope(host);
                tStatus2 reserving;
                tAcquisition(child.getDescriptor(), child.getGUID(), {}, reserving);
                return reserving.code == 0;
            }();
            if (isBack && lastRead != 0) {
                // A child that is back must have been worked on after the last EEPROM access,
                // since its driver is built again only then.
                EXPECT_TRUE(!ofChild.empty() && ofChild.back().time > lastRead);
            }
            // One that could not be built again waits for a reset; one that was not reached, for the next
            // call.
            EXPECT_TRUE(isBack || own.code < 0);
            if (tStatus2 stillReleased; !isBack)
                childsClient->reset(stillReleased);
            // With memory available again the same client must succeed, whatever the round before
            // left behind.
            client->verifyDevice(status);
            ASSERT_EQ(status.code, 0);
            parent.getBoard().takeLog();
            child.getBoard().takeLog();
        }
        EXPECT_EQ(child.remove() + parent.remove(), 0u);
    }
}

TEST(RemoteChildDeviceDisablerSettings, AreTheGUIDAndThenTheBasePart) {
    tStatus2 status;
    tRemoteChildDeviceDisablerSettings settings;
    settings.deviceGUID = tGUID({1, 2, 3, 4});
    settings.setRuntimePrimitiveID(5, status);
    nKvBroker100::tBufferObjectWriter writer;
    settings.writeExternal(writer, &status.code);

    nKvBroker100::tBufferObjectReader reader(writer.getBytes());
    tGUID guid;
    guid.readExternal(reader, &status.code);
    EXPECT_EQ(guid, settings.deviceGUID);
    // The base part is a single number, the ID set above, and nothing may follow it.
    EXPECT_EQ(reader.readU32(&status.code), 5u);
    EXPECT_EQ(reader.getBytesLeft(), 0u);
    EXPECT_EQ(status.code, 0);
}

}  // namespace
}  // namespace nTest
