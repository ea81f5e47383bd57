/*
 * Checks the routing topographies of the six kinds of board: their sizes, the sharing of one
 * expanded description between boards of a class, and the register writes that a route leads to.
 * `tRecordedBoard` puts a device into the simulated tree, adds it to the routing pool with
 * routables that only log, and takes both away at the end. Its `play` reserves, commits and
 * releases a set of routes and returns the logged writes or the error code as text, which the
 * tests compare.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/iDeviceTree.h"
#include "kvvaror/topographies/tTopography.h"
#include "support/loadedModule.h"
#include "support/tRecordingRoutable.h"

namespace nSylR100 {
namespace {

using namespace nKvRoute210;
using namespace nTopographies;
using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;
using tPool = tPoolOfRoutingPools;
using tLog = std::vector<std::string>;

const std::vector<std::string_view> kAllSets{"AI", "AO", "ATC", "CDIO", "CTR0", "CTR1", "TRIGBUS"};

// A board of one topography whose routables only record.
class tRecordedBoard {
  public:
    // The routables must stand in the order of the topography's groups. Boards with 37 pins have
    // six groups: fixed, chip, ai, ao, pll and one without a routable. The PCIe kinds lack the
    // first, and kPCI and kPXI have four of their own. The comparisons rely on the order of
    // `tKind`, from kPCI up to kPXIe.
    explicit tRecordedBoard(tKind kind, const std::vector<std::string_view>& sets = kAllSets) : kind_(kind) {
        nKvHostSim::tDeviceRecord record;
        record.id = guid.words[0];
        // The device has to be in the tree first, as the node found below is dereferenced at once.
        nKvHostSim::addDevice(record, nullptr);
        std::vector<iRoutableResource*> routables{&fixed_, &chip_, &ai_, &ao_, &pll_, nullptr};
        if (kind >= kPCIe)
            routables.erase(routables.begin());
        else if (kind <= kPXI)
            routables = {&cdio_, &chip_, &ai_, &ao_};
        node = addRoutingDevice(kind, *iDeviceTree::getDeviceTree()->findNode(record.id, nullptr), guid,
                                routables, sets, status);
    }
    ~tRecordedBoard() {
        removeRoutingDevice(kind_, guid, status);
        nKvHostSim::removeDevice(guid.words[0]);
    }

    // What the commit wrote, then " | " and what the release wrote; or the error.
    std::string play(const std::vector<tRoute>& routes) {
        // A status of its own keeps an expected error out of `status`. Once the reservation has
        // failed, the same status goes through commit and release, and its code is returned in
        // place of the text.
        tStatus2 own;
        const u32 reservation = tPool::reserveRoutes(guid, routes, {}, own);
        tPool::commitRoutes(reservation, own);
        log_.push_back("|");
        tPool::releaseRoutes(reservation, own);
        std::string text;
        // Emptying the log even after an error keeps its lines out of the next call's answer.
        for (const std::string& line : std::exchange(log_, {}))
            text += (text.empty() ? "" : " ") + line;
        return own.code < 0 ? std::to_string(own.code) : text;
    }
    // Error codes are negative and print with a minus, which no logged text starts with.
    bool finds(const tRoute& route) { return !play({route}).starts_with('-'); }

    // Counting gives boards that exist at the same time different GUIDs and device IDs.
    static inline u32 count = 0;
    const tGUID guid{{++count, 7, 7, 7}};
    tStatus2 status;
    tRoutingDeviceNode* node = nullptr;

  private:
    tKind kind_;
    // Stands before the routables, which are constructed with it and write into it.
    tLog log_;
    tRecordingRoutable fixed_{"fixed", log_}, cdio_{"cdio", log_}, chip_{"chip", log_}, ai_{"ai", log_},
        ao_{"ao", log_}, pll_{"pll", log_};
};

// What `tRecordedBoard::play` answers for an error.
const std::string kNoTerminal = std::to_string(kStatusNoSuchTerminal),
                  kNoRoute = std::to_string(kStatusNoRoute), kHeld = std::to_string(kStatusHeldByOther);

// Looks through a new topography object at the expansion its class shares. The result is null
// without a board of that class, and is valid only while one exists.
const tTopographyInformation* getExpansion(std::string_view className) {
    return nKvBroker100::createByName<iTopography>(className, nullptr)->getTopography();
}

TEST(Topographies, HaveTheirSizesGroupsAndMasks) {
    struct tCase {
        tKind kind;
        std::string_view className;
        u32 vertices, terminals, connections, mask;
        std::vector<u32> groups;
    };
    const tCase cases[] = {
        {kPCI, "nPCISylvar::tTopography", 92, 48, 273, 0x41, {4, 42, 15, 8}},
        {kPXI, "nPXISylvar::tTopography", 92, 48, 273, 0x40000041, {4, 42, 15, 8}},
        {kPCI37Pin, "nTarselSylvarPCI37Pin::tTopography", 190, 52, 370, 0x11, {10, 70, 15, 8, 2, 20}},
        {kPXI37Pin, "nTarselSylvarPXI37Pin::tTopography", 190, 52, 370, 0x40000011, {10, 70, 15, 8, 2, 20}},
        {kPCIe, "nPCIeTarselSylvar::tTopography", 180, 58, 644, 0x11, {70, 15, 8, 2, 20}},
        {kPXIe, "nPXIeTarselSylvar::tTopography", 180, 58, 644, 0x40000011, {70, 15, 8, 2, 20}},
    };
    for (const tCase& each : cases) {
        SCOPED_TRACE(std::string(each.className) + ": new routes and terminals change these numbers");
        // The last name is no terminal set and must be passed over without an error. PXI kinds
        // differ from their PCI counterparts in bit 30 of the mask, as in 0x41 and 0x40000041, and
        // not in size.
        const tRecordedBoard board(each.kind,
                                   {"AI", "TRIGBUS", "RTGSTARTRIG", "ao", "RTGThisIsNotATerminalSet"});
        ASSERT_NE(board.node, nullptr);
        EXPECT_EQ(board.node->getTopographyClassName(), each.className);
        EXPECT_EQ(board.node->getVerticesCount(), each.vertices);
        EXPECT_EQ(board.node->getTerminalSetsMask(), each.mask);
        std::vector<u32> groups;
        for (const tRoutingDeviceNode::tGroup& group : board.node->getGroups())
            groups.push_back(group.nodeCount);
        EXPECT_EQ(groups, each.groups);
        const tTopographyInformation& expansion = *getExpansion(each.className);
        EXPECT_EQ(std::ranges::count_if(expansion.terminals, [](auto& t) { return !t.name.empty(); }),
                  each.terminals);
        EXPECT_EQ(expansion.connections.size(), each.connections);
    }
}

TEST(Topographies, BoardsOfAFamilyShareOneExpansion) {
    constexpr std::string_view kClass = "nPXISylvar::tTopography";
    std::optional<tRecordedBoard> first(kPXI), second(kPXI);
    const tTopographyInformation* const expansion = getExpansion(kClass);
    EXPECT_NE(expansion, nullptr);
    EXPECT_EQ(first->node->getGroups()[0].firstNode, second->node->getGroups()[0].firstNode);
    first.reset();
    // The second board still holds a reference, so the expansion survives the first.
    EXPECT_EQ(getExpansion(kClass), expansion);
    EXPECT_TRUE(second->finds({"PFI1", "ai/StartTrigger"}));
    second.reset();
    // The last reference is gone and the expansion with it. Another kPXI board left over in the
    // process would keep it alive.
    EXPECT_EQ(getExpansion(kClass), nullptr);
}

TEST(Topographies, AnExpansionThatFailedIsTriedAgain) {
    nPCISylvar::tTopography topography;
    tStatus2 failed, status;
    {
        // The limit of 0 refuses the first allocation, and its scope ends before the second try.
        const nKvHostSim::tAllocationLimit none(0);
        topography.addReference(failed);
    }
    EXPECT_EQ(failed.code, kStatusNoMemory);
    topography.addReference(status);
    EXPECT_NE(topography.getTopography(), nullptr);
    // One release is enough, so the failed attempt left no reference behind. It also has to work
    // with the old error still in `failed`.
    topography.releaseReference(failed);
    EXPECT_EQ(topography.getTopography(), nullptr);
}

TEST(Topographies, HaveEveryRouteThatTheExpertsFix) {
    std::vector<tRoute> everywhere{
        {"ai/ConvertClockTimebase", "ai/ConvertClock"},
        {"ai/SampleClockTimebase", "ai/ConvertClockTimebase"},
        {"Low", "ai/SampleStop", 2},
        {"ai/SampleStart", "ai/SamplePulse"},
        {"ai/ScanInProgress", "ai/SamplePulse"},
        {"Software", "ai/ReferenceTrigger"},
        {"AnalogComparisonEvent", "ai/ReferenceTrigger", 2},
    };
    std::vector<tRoute> older{
        {"20MHzTimebase", "MasterTimebase"},
        {"ai/SampleClock", "PFI7"},
        {"PFI7", "_cndxPxiTrig1"},
        {"PFI0InputLockOut", "AnalogComparisonEvent"},
        {"PFI0OutputLockOut", "ai/SafeStartTrigger"},
    };
    std::vector<tRoute> newer{
        {"None", "RefClock"},
        {"10MHzRefClock", "RefClock"},
        {"20MHzRefClock", "RefClock"},
        {"PXI_Clk10", "RefClock"},
        {"10MHzRefClockRate", "RefClockRate"},
        {"20MHzRefClockRate", "RefClockRate"},
        {"FrequencyOutput", "PFI8"},
    };
    // These analog input and output terminals differ only in their prefix, so their routes are
    // generated for both.
    for (const std::string io : {"ai/", "ao/"}) {
        everywhere.insert(everywhere.end(), {{io + "SampleClockTimebase", io + "SampleClock"},
                                             {"Software", io + "StartTrigger"},
                                             {"High", io + "PauseTrigger", 2},
                                             {"AnalogComparisonEvent", io + "StartTrigger"},
                                             {"AnalogComparisonEvent", io + "PauseTrigger", 2}});
        for (const char* const timebase : {"MasterTimebase", "MasterTimebaseDiv200"})
            older.push_back({timebase, io + "SampleClockTimebase"});
        for (const char* const timebase : {"20MHzTimebase", "100kHzTimebase"})
            newer.push_back({timebase, io + "SampleClockTimebase"});
    }
    for (const tKind kind : {kPCI, kPXI, kPCI37Pin, kPXI37Pin, kPCIe, kPXIe}) {
        tRecordedBoard board(kind);
        // The kinds with 37 pins go with the PCIe ones here: only kPCI and kPXI take the older
        // list.
        for (const std::vector<tRoute>& routes : {everywhere, kind <= kPXI ? older : newer})
            for (const tRoute& route : routes)
                EXPECT_TRUE(board.finds(route))
                    << kind << ": " << route.source << " to " << route.destination;
    }
}

// The expected text lists address and value pairs after the name of their routable. For PFI3 to
// ai/StartTrigger, the commit writes 4 to 800000b, then 0 to 4000000b, and the release goes back
// in reverse order. Releasing does not always write 0: after the 100kHzTimebase route, 38000019
// returns to 28. If two routes of a set compete, the whole set is refused with kHeld, and a route
// with nothing to write leaves a bare bar.
TEST(Topographies, GiveTheRoutablesTheirPairs) {
    struct tCase {
        tKind kind;
        std::vector<tRoute> routes;
        std::string expected;
    };
    // clang-format off
    const tCase cases[] = {
        {kPXIe, {{"PFI3", "ai/StartTrigger"}},            "ai 800000b=4 4000000b=0 | ai 4000000b=0 800000b=0"},
        {kPCIe, {{"XSYN7", "ai/ReferenceTrigger", 2}},    "ai 2000000b=27 3800000b=1 | ai 3800000b=0 2000000b=0"},
        {kPXIe, {{"High", "ai/PauseTrigger", 2}},         "ai 8000009=0 10000009=0 | ai 10000009=0 8000009=0"},
        {kPXIe, {{"Low", "ai/SampleStop", 2}},            "ai 2000000a=31 3800000a=1 | ai 3800000a=0 2000000a=0"},
        {kPXIe, {{"PFI15", "ao/SampleClock", 2}},         "ao 40000019=26 28000019=1 | ao 28000019=0 40000019=0"},
        {kPXIe, {{"100kHzTimebase", "ao/SampleClockTimebase"}}, "ao 38000019=19 20000019=0 | ao 20000019=0 38000019=28"},
        {kPXIe, {{"AnalogComparisonEvent", "ao/StartTrigger"}}, "ao 800001e=30 3000001e=0 | ao 3000001e=0 800001e=0"},
        {kPXIe, {{"PXI_Trig0", "ao/PauseTrigger", 2}},    "ao 3000001b=11 1800001b=1 | ao 1800001b=0 3000001b=0"},
        {kPXIe, {{"ao/SampleClock", "di/SampleClock", 2}}, "chip 8000068=33 30000068=1 | chip 30000068=0 8000068=0"},
        {kPXIe, {{"FrequencyOutput", "do/SampleClock"}},  "chip 8000069=34 30000069=0 | chip 30000069=0 8000069=0"},
        {kPXIe, {{"ai/ScanInProgress", "ai/SamplePulse"}}, "chip 30000005=1 | chip 30000005=0"},
        {kPXIe, {{"do/SampleClock", "PFI4"}},             "chip 10000057=13 2800002c=1 | chip 2800002c=0 10000057=16"},
        {kPXIe, {{"PFI0", "RefClock"}},
         "chip 20000030=0 20000033=15 80000032=1 pll 0=8 | pll 0=0 chip 80000032=0 20000033=0 20000030=0"},
        {kPXIe, {{"PFI0", "RefClock"}, {"ai/SampleClock", "PXI_Trig7"}}, kHeld},
        {kPXIe, {{"PFI0", "XSYN0"}},                      kNoTerminal},
        {kPXIe, {{"ai/SampleClock", "PFI4", 2}},          kNoRoute},
        {kPCI37Pin, {{"ai/SampleClock", "PFI6"}, {"ao/StartTrigger", "PFI9"}},
         "fixed ac=1 chip 8000058=7 8000059=1 | chip 8000059=16 8000058=16 fixed ac=1"},
        {kPXI37Pin, {{"PFI6", "ai/StartTrigger"}},        kNoRoute},
        {kPXI37Pin, {{"PFI10", "ai/StartTrigger"}},       kNoTerminal},
        {kPCI, {{"PFI0", "ai/SampleClock", 2}},           "ai 800000a=1 4000000a=1 | ai 4000000a=0 800000a=0"},
        {kPCI, {{"MasterTimebaseDiv200", "ao/SampleClockTimebase"}}, "ao 38000019=19 20000019=0 | ao 20000019=0 38000019=0"},
        {kPCI, {{"PFI1", "di/SampleClock", 2}},           "cdio 18000001=3 20000001=1 | cdio 20000001=0 18000001=0"},
        {kPCI, {{"ao/SampleClock", "do/SampleClock"}},    "cdio 28000001=2 30000001=0 | cdio 30000001=0 28000001=0"},
        {kPCI, {{"ai/ScanInProgress", "ai/SamplePulse"}}, "chip 8000039=1 | chip 8000039=0"},
        {kPCI, {{"ai/SampleClock", "PFI7"}},              "chip 40000036=1 | chip 40000036=0"},
        {kPCI, {{"ai/SampleClock", "PFI3"}},              kNoRoute},
        {kPXI, {{"ao/SampleClock", "PXI_Trig5"}},         "chip 1000003d=2 7000003b=1 | chip 7000003b=0 1000003d=0"},
        {kPXI, {{"20MHzTimebase", "PXI_Trig7"}},          "chip 1000003b=1 | chip 1000003b=0"},
        {kPXI, {{"PXI_Trig7", "MasterTimebase"}},         "chip 800003b=1 | chip 800003b=0"},
        {kPXI, {{"PFI7", "_cndxPxiTrig1"}},               "|"},
    };
    // clang-format on
    for (const tCase& each : cases)
        EXPECT_EQ(tRecordedBoard(each.kind).play(each.routes), each.expected) << "case " << &each - cases;
}

TEST(Topographies, TheLockOutsKeepPFI0ForTheAnalogTrigger) {
    tRecordedBoard board(kPCI);
    // Held without a commit: the reservation alone is enough to block PFI0 in both directions,
    // while PFI1 and the analog event stay free for routes.
    const u32 lockOuts = tPool::reserveRoutes(
        board.guid,
        {{"PFI0InputLockOut", "AnalogComparisonEvent"}, {"PFI0OutputLockOut", "ai/SafeStartTrigger"}}, {},
        board.status);
    EXPECT_EQ(board.play({{"PFI0", "ai/StartTrigger"}}), kHeld);
    EXPECT_EQ(board.play({{"ai/StartTrigger", "PFI0"}}), kHeld);
    EXPECT_TRUE(board.finds({"PFI1", "ai/StartTrigger"}));
    EXPECT_TRUE(board.finds({"AnalogComparisonEvent", "ai/StartTrigger"}));
    tPool::releaseRoutes(lockOuts, board.status);
    EXPECT_TRUE(board.finds({"PFI0", "ai/StartTrigger"}));
    EXPECT_TRUE(board.finds({"ai/StartTrigger", "PFI0"}));
}

TEST(Topographies, TerminalsOfAMissingBlockDoNotExist) {
    for (const tKind kind : {kPCI, kPCIe}) {
        tRecordedBoard board(kind, {"AI"});
        EXPECT_EQ(board.play({{"Software", "ao/StartTrigger"}}), kNoTerminal);
        EXPECT_EQ(board.play({{"ao/SampleClock", "PFI2"}}), kNoTerminal);
        EXPECT_EQ(board.play({{"XSYN0", "ai/StartTrigger"}}), kNoTerminal);
        // RefClock exists on kPCIe without a route from PFI0 here, while kPCI does not know the
        // terminal, hence two codes.
        EXPECT_EQ(board.play({{"PFI0", "RefClock"}}), kind == kPCI ? kNoTerminal : kNoRoute);
        // kPCIe finds these routes without further sets being named; kPCI refuses them.
        EXPECT_EQ(board.finds({"AnalogComparisonEvent", "ai/StartTrigger"}), kind == kPCIe);
        EXPECT_EQ(board.finds({"PFI1", "di/SampleClock"}), kind == kPCIe);
    }
}

}  // namespace
}  // namespace nSylR100
