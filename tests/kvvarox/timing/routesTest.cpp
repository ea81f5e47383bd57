// Signals on their way between the pins and the timing engine.
#include "kvroute2p/topography.h"
#include "kvrtp/drivers.h"
#include "kvvarox/routes/routeExperts.h"
#include "kvvarox/timing/tTimingExpert.h"
#include "support/handMade/tAOTask.h"
#include "support/tDriverRig.h"
#include "support/tRecordingTask.h"
#include "support/tRoutesAlone.h"
#include "support/tWorker.h"
#include "tTimedTask.h"

namespace nTest {
namespace {

using nKvRoute210::tPoolOfRoutingPools;

// The kind and number address the line on the simulated board, the name addresses it in an
// attribute.
struct tLine {
    tLines lines;
    u32 number;
    std::u16string name;
};

// lastPFI is included. The eight trigger lines follow the PFI lines and are named differently on
// the two boards.
std::vector<tLine> listLines(bool isR754, u32 firstPFI, u32 lastPFI) {
    std::vector<tLine> lines;
    const auto add = [&](tLines kind, u32 number, const std::string& prefix) {
        const std::string name = prefix + std::to_string(number);
        lines.push_back({kind, number, {name.begin(), name.end()}});
    };
    for (u32 number = firstPFI; number <= lastPFI; ++number)
        add(tLines::kPFI, number, "PFI");
    for (u32 number = 0; number < 8; ++number)
        add(tLines::kTrigger, number, isR754 ? "PXI_Trig" : "XSYN");
    return lines;
}

TEST_P(OnBothBoards, EveryInputLineStartsTheRecordAtItsEdge) {
    task->set(kStartTriggerType, kDigitalEdge).set(kSamplesPerChannel, 10);
    for (const tLine& line : listLines(model == kR754, 0, model == kR754 ? 15 : 5)) {
        for (const tEdge edge : {kRising, kFalling}) {
            SCOPED_TRACE(std::string(line.name.begin(), line.name.end()) + " " + std::to_string(edge));
            const bool active = edge == kRising;
            // The line already has its active level before the start, so a task that looked at the
            // level instead of the edge would begin at once. Going to the other level must do
            // nothing, and coming back gives the ten scans.
            setLine(line.lines, line.number, active);
            task->set(kStartTriggerDigitalSource, line.name).set(kStartTriggerDigitalEdge, edge);
            board.setLogging(true);
            ASSERT_EQ(task->run(&tTask::start), 0);
            // The log is taken for each line to empty it. One line is also checked in the
            // register, the others by what they do.
            if (const auto log = board.takeLog(); line.name == u"PFI3") {
                EXPECT_EQ(findLastWrite(0x17E, log) & 0x1F, 4);
            }
            setLine(line.lines, line.number, !active);
            EXPECT_EQ(countScans(), 0u);
            setLine(line.lines, line.number, active);
            EXPECT_EQ(countScans(), 10u);
            EXPECT_EQ(task->run(&tTask::stop), 0);
        }
    }
}

TEST_P(OnBothBoards, EveryOutputLineCarriesTheSampleClockWhileItIsADestination) {
    const std::vector<tLine> lines = model == kR754 ? listLines(true, 0, 15) : listLines(false, 6, 9);
    for (std::size_t first = 0; first < lines.size() / 2; ++first) {
        // The second line is half the list further on, so each line is a destination exactly once:
        // 24 lines on the R754 make 12 rounds, 12 lines on the other board make 6.
        const std::size_t second = first + lines.size() / 2;
        // The empty name in the middle must be skipped, which the size of 2 at the end confirms.
        task->set(kSampleClockDestinations, tNames{lines[first].name, u"", lines[second].name});
        acquire();
        // All lines are looked at, so a line from an earlier round that was still connected would
        // show its pulses here.
        for (std::size_t i = 0; i < lines.size(); ++i)
            EXPECT_EQ(board.takePulses(lines[i].lines, lines[i].number),
                      i == first || i == second ? 100u : 0u)
                << i << " with " << first;
    }
    EXPECT_EQ(task->get(kSampleClockDestinations).size(), 2u);
}

TEST_P(OnBothBoards, AnalogOutputIsStartedAndExportedByRoutes) {
    // The 2 makes the falling edge count, so raising PFI1 below starts nothing. The task for the
    // output sets up no routes itself, so all it needs is listed here.
    tRoutesAlone routes(device.getGUID(), {{"PFI1", "ao/StartTrigger", 2},
                                           {"100kHzTimebase", "ao/SampleClockTimebase"},
                                           {"ao/SampleClockTimebase", "ao/SampleClock"},
                                           {"High", "ao/PauseTrigger", 2},
                                           {"ao/SampleClock", "PFI8"},
                                           {"ao/StartTrigger", "PFI9"}});
    nSylR100::tAOTask output(device.getGUID(),
                             {.way = nSylR100::tAOTask::kByDMA, .updates = 20, .interval = 10});
    ASSERT_EQ(output.bringUp(), 0);
    // The routes are committed before the output, whose clock and trigger come through them.
    ASSERT_EQ(routes.commit(), 0);
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(output.writeRamp(20), 0);
    ASSERT_EQ(output.start(), 0);
    setLine(tLines::kPFI, 1, true);
    tThreadUtility::sleep(5);
    EXPECT_EQ(board.takeUpdates().size(), 0u);
    setLine(tLines::kPFI, 1, false);
    // 20 updates at 100 us take 2 ms, so 5 ms is enough for all of them.
    tThreadUtility::sleep(5);
    const std::vector<nSimulation::tUpdate> updates = board.takeUpdates();
    ASSERT_EQ(updates.size(), 20u);
    // An interval of 10 periods of the 100 kHz timebase is 100 us.
    EXPECT_EQ(updates[2].time - updates[1].time, 100 * kMicrosecond);
    EXPECT_EQ(board.takePulses(tLines::kPFI, 8), 20u);
    // The start trigger passes once for the whole record, unlike the clock with a pulse for each
    // update.
    EXPECT_EQ(board.takePulses(tLines::kPFI, 9), 1u);
}

TEST_F(OnR784, TheFixedOutputsAreSwitchedOnByTheirRoute) {
    // Logging has to be on before the commit, or the write is not recorded.
    board.setLogging(true);
    task->set(kSampleClockDestinations, tNames{u"PFI6"}).run(&tTask::commit);
    EXPECT_EQ(findLastWrite(0x470, board.takeLog()), 1);
}

TEST_F(OnR754, ThePLLFollowsTheReferenceClock) {
    board.setLogging(true);
    task->set(kReferenceClockSource, u"PXI_Clk10");
    // Without the reference clock the PLL cannot lock. The commit must then fail and also clear
    // the two bits of 0x60 that a working PLL leaves set.
    board.setReferenceClock(false);
    EXPECT_EQ(task->run(&tTask::commit), kStatusPLLNotLocked);
    EXPECT_EQ(findLastWrite(0x1C4, board.takeLog()) & 0x60, 0);  // off again
    board.setReferenceClock(true);
    EXPECT_EQ(task->run(&tTask::commit), 0);
    // takeLog empties the log, so one copy serves both checks.
    auto log = board.takeLog();
    EXPECT_EQ(findLastWrite(0x1C4, log) & 0x7F, 0x60 + 29);
    EXPECT_EQ(findLastWrite(0x1C6, log) & 0xFF, 8);

    task->set(kReferenceClockSource, u"PFI0").set(kReferenceClockRate, 20e6);
    EXPECT_EQ(task->run(&tTask::commit), 0);
    // The value falls from 8 to 4 as the reference rises from 10 MHz to 20 MHz, so their product
    // stays the same.
    EXPECT_EQ(findLastWrite(0x1C6, board.takeLog()) & 0xFF, 4);
    setLine(tLines::kPFI, 0, true);
    EXPECT_TRUE(board.getLine(tLines::kTrigger, 7));
    EXPECT_EQ(tRoutesAlone(device.getGUID(), {{"ai/SampleClock", "PXI_Trig7"}}).commit(), kStatusHeldByOther);
}

TEST_F(OnR784, ABadWishNamesItsTerminalsAndLeavesNoRoute) {
    // Dev2 exists, so a terminal on it is found but cannot be reached. Dev9 does not exist, so
    // there the terminal itself is unknown.
    nKelm100::tDeviceRecord other;
    other.guid = tPaperDevice::kGUID;
    other.name = u"Dev2";
    nKelm100::addDevice(other, status);
    task->set(kStartTriggerType, kDigitalEdge);
    const std::pair<std::string, i32> sources[] = {
        {"PFI99", kStatusNoSuchTerminal},
        {"/Dev9/PFI0", kStatusNoSuchTerminal},
        {"/Dev2/PFI0", kStatusNoRoute},
        {"/dev1/AI/StartTrigger", kStatusRouteToItself},
    };
    for (const auto& [source, code] : sources) {
        // Each round starts from a good source, so that the number of routes before the refusal is
        // known.
        ASSERT_EQ(task->set(kStartTriggerDigitalSource, u"PFI1").verify(), "0");
        const std::size_t routes = task->getRoutes().size();
        EXPECT_EQ(task->set(kStartTriggerDigitalSource, tName(std::u16string(source.begin(), source.end())))
                      .verify(),
                  report(code, item(kItemTerminal, source), item(kItemTerminal, "ai/StartTrigger"),
                         item(kItemAttribute, kStartTriggerDigitalSource),
                         item(kItemAttribute, kStartTriggerDigitalEdge)));
        // Just the route of the start trigger is gone; the other routes of the task stay.
        EXPECT_EQ(task->getRoutes().size(), routes - 1);
    }
    // Case does not matter, and the device and the leading slash may be left out. Reading back
    // gives the full name in its usual spelling.
    for (const char16_t* const source : {u"pfi0", u"Dev1/PFI0", u"/dev1/pfi0"}) {
        EXPECT_EQ(task->set(kStartTriggerDigitalSource, source).verify(), "0");
        EXPECT_TRUE(task->get(kStartTriggerDigitalSource) == u"/Dev1/PFI0");
    }
    EXPECT_EQ(task->set(kSampleClockDestinations, tNames{u"PFI6"}).verify(), "0");
    // One unreachable destination takes the good route to PFI6 away as well, so an export is never
    // half done.
    EXPECT_EQ(task->set(kSampleClockDestinations, tNames{u"PFI6", u"PFI4"}).verify(),
              report(kStatusNoRoute, item(kItemTerminal, "ai/SampleClock"), item(kItemTerminal, "PFI4"),
                     item(kItemAttribute, kSampleClockDestinations)));
    EXPECT_FALSE(task->getRoutes().contains("ai/SampleClock>PFI6"));
    EXPECT_EQ(task->set(kSampleClockDestinations, tNames{u"/Dev9/PFI6"}).verify(),
              report(kStatusNoSuchTerminal, item(kItemTerminal, "ai/SampleClock"),
                     item(kItemTerminal, "/Dev9/PFI6"), item(kItemAttribute, kSampleClockDestinations)));
}

TEST_F(OnR754, TasksShareARouteUntilTheLastLetsGo) {
    // An optional, so that the second holder can let go in the middle of the test.
    std::optional<tRoutesAlone> same(std::in_place, device.getGUID(),
                                     std::vector<tRoute>{{"ai/SampleClock", "PFI4"}});
    ASSERT_EQ(same->commit(), 0);
    task->set(kSampleClockDestinations, tNames{u"PFI4"});
    acquire();
    // The task gives up the destination, but the other holder still keeps the route, so both
    // acquisitions reach the pin: 2 * 100 pulses.
    task->reset(kSampleClockDestinations);
    acquire();
    EXPECT_EQ(board.takePulses(tLines::kPFI, 4), 200u);
    same.reset();
    acquire();
    EXPECT_EQ(board.takePulses(tLines::kPFI, 4), 0u);
}

TEST_F(OnR754, ARouteAndWhoeverElseWantsItsPinExcludeEachOther) {
    const nKvRt100::tGUIDIdentifier identifier(device.getGUID());
    const auto control = [&](u32 code, tStatus2& own) {
        nKvRt120::tDriverBroker::controlDriver(device.getGUID(), "", code, nullptr, nullptr, own);
    };
    // Declared outside the list because the first rival has to live on between taking and giving
    // back.
    std::optional<tRoutesAlone> other;
    using tStep = std::function<void(tStatus2&)>;
    // Three ways to claim PFI4: a route from another signal, a reservation of the terminal, and a
    // pair of control codes sent to the driver, 5 to take and 6 to give back.
    const std::pair<tStep, tStep> rivals[] = {
        {[&](tStatus2& own) {
             own.code = other.emplace(device.getGUID(), std::vector<tRoute>{{"PFI1", "PFI4"}}).commit();
         },
         [&](tStatus2&) { other.reset(); }},
        {[&](tStatus2& own) { tPoolOfRoutingPools::reserveTerminal(identifier, u"PFI4", own); },
         [&](tStatus2& own) { tPoolOfRoutingPools::releaseTerminal(identifier, u"PFI4", own); }},
        {[&](tStatus2& own) { control(5, own); }, [&](tStatus2& own) { control(6, own); }},
    };
    task->set(kSampleClockDestinations, tNames{u"PFI4"});
    for (const auto& [take, giveBack] : rivals) {
        take(status);
        // A verify claims nothing, so it succeeds while the pin is taken; the conflict appears on
        // reserving.
        EXPECT_EQ(task->verify(), "0");
        EXPECT_EQ(task->run(&tTask::reserve), kStatusHeldByOther);
        giveBack(status);

        // Now the other way round: the task holds the pin and the rival is refused. The pulses
        // show that the failed attempt did not disturb the route.
        EXPECT_EQ(task->run(&tTask::start), 0);
        tStatus2 refused;
        take(refused);
        EXPECT_EQ(refused.code, kStatusHeldByOther);
        acquire();
        EXPECT_EQ(board.takePulses(tLines::kPFI, 4), 100u);
        // The pin has to be free again for the next rival.
        EXPECT_EQ(task->run(&tTask::unreserve), 0);
    }
}

TEST_F(OnR754, UncommitAndAbortTakeTheRoutesBack) {
    task->set(kSampleClockDestinations, tNames{u"PFI4", u"PXI_Trig2"});
    board.setLogging(true);
    // After uncommit the second round starts the same task again, so the routes must also be set
    // anew.
    for (const auto end : {&tTask::uncommit, &tTask::abort}) {
        ASSERT_EQ(task->run(&tTask::start), 0);
        auto log = board.takeLog();
        EXPECT_EQ(findLastWrite(0x172, log), 1 << 4);
        EXPECT_EQ(findLastWrite(0x174, log) >> 8, 1 << 2);
        // Ending by abort may give a warning, so only errors count as a failure.
        EXPECT_GE(task->run(end), 0);
        log = board.takeLog();
        EXPECT_EQ(findLastWrite(0x172, log), 0);
        EXPECT_EQ(findLastWrite(0x174, log) >> 8, 0);
    }
}

TEST_F(OnR754, ADeviceGoesWithItsRoutesAndComesBackFree) {
    // Holds PFI4 with a route from another signal when the board is removed.
    std::optional<tRoutesAlone> other(std::in_place, device.getGUID(), std::vector<tRoute>{{"PFI1", "PFI4"}});
    ASSERT_EQ(other->commit(), 0);
    ASSERT_EQ(task->set(kSampleClockDestinations, tNames{u"PFI5"}).run(&tTask::commit), 0);
    EXPECT_EQ(device.remove(), 0u);
    device.insert(status);

    // PFI4 must be free after the return, although the old holder still exists.
    task->set(kSampleClockDestinations, tNames{u"PFI4"});
    ASSERT_EQ(task->run(&tTask::commit), 0);
    board.setLogging(true);
    // The old holder lets go late. It must not write to the board, or it would cut the route that
    // now belongs to the task.
    other.reset();
    EXPECT_EQ(board.takeLog().size(), 0u);
    acquire();
    EXPECT_EQ(board.takePulses(tLines::kPFI, 4), 100u);
}

TEST_F(OnR754, TasksOnSeveralThreadsMeetARemoval) {
    std::atomic<bool> isOver = false;
    std::atomic<u32> commits = 0;
    const auto repeat = [&](std::function<i32()> attempt) {
        // The attempt is copied because the parameter is gone when the loop runs; the flag and the
        // counter are shared by reference.
        return [&, attempt] {
            for (; !isOver; tThreadUtility::sleep(1)) {
                const i32 code = attempt();
                // These are the outcomes a removal or a rival may cause at any moment. Another
                // code would mean that a thread met a half-removed device.
                EXPECT_TRUE(code == 0 || code == kStatusHeldByOther || code == kStatusResourceGone ||
                            code == kStatusCancelled)
                    << code;
                commits += code == 0;
            }
        };
    };
    task->set(kSampleClockDestinations, tNames{u"PFI4"});
    {
        // The first and third workers compete for PFI4 with different signals, while the second
        // uses PFI5 and meets only the removals.
        const tWorker first(
            repeat([&] { return tRoutesAlone(device.getGUID(), {{"PFI1", "PFI4"}}).commit(); }));
        const tWorker second(
            repeat([&] { return tRoutesAlone(device.getGUID(), {{"PFI1", "PFI5"}}).commit(); }));
        const tWorker third(repeat([&] {
            const i32 code = task->run(&tTask::commit);
            // Lets go after each attempt, successful or not, so the first worker gets its turn.
            // The code returned is that of the commit.
            task->run(&tTask::unreserve);
            return code;
        }));
        for (u32 round = 0; round < 10; ++round) {
            tThreadUtility::sleep(3);
            EXPECT_EQ(device.remove(), 0u);
            device.insert(status);
        }
        // Must be set before the block ends, so that the loops of the workers can finish.
        isOver = true;
    }
    // Without this the test would also pass if each attempt had been refused.
    EXPECT_GT(commits, 0u);
    tPoolOfRoutingPools::reserveAll(device.getGUID(), status);
}

TEST(Routes, ADeviceMarkedSimulatedCommitsEveryRoute) {
    nSylR100::tDriverRig rig;
    ASSERT_EQ(rig.start(), 0);
    const auto& topography =
        *nKvBroker100::createByName<nKvRoute210::iTopography>("nPXIeTarselSylvar::tTopography", nullptr)
             ->getTopography();
    for (const nKvRoute210::tConnection& connection : topography.connections) {
        const auto &source = topography.terminals[connection.source],
                   &destination = topography.terminals[connection.destination];
        // An internal terminal cannot be named in a wish, so its connections are left out.
        if (source.isInternal || destination.isInternal)
            continue;
        // The temporary lets go of its route at the end of the statement, so neighbouring
        // connections do not block each other.
        EXPECT_EQ(tRoutesAlone(rig.kGUID, {{source.name, destination.name}}).commit(), 0)
            << source.name << " to " << destination.name;
    }
}

TEST(Routes, TheChassisLineOfAnOlderBoardIsFedFromPFI7) {
    const tPaperDevice device("R740");
    tTimedTask task;
    ASSERT_EQ(task.verify(), "0");
    const tTexts usual = task.getRoutes();
    // Leaves out the routes the task has without any destination, so that just those of the export
    // remain.
    const auto getAdded = [&] {
        tTexts added = task.getRoutes();
        std::erase_if(added, [&](const std::string& route) { return usual.contains(route); });
        return added;
    };
    // The chassis line has no direct way from the clock and takes PFI7 as a step between. PFI3 is
    // dropped without an error, gets no route and is missing from the names read back.
    EXPECT_EQ(task.set(kSampleClockDestinations, tNames{u"PFI3", u"_cndxPxiTrig1"}).verify(), "0");
    EXPECT_EQ(getAdded(), (tTexts{"ai/SampleClock>PFI7", "PFI7>_cndxPxiTrig1"}));
    EXPECT_TRUE(task.get(kSampleClockDestinations) == tNames{u"/Dev1/_cndxPxiTrig1"});
    EXPECT_EQ(task.set(kSampleClockDestinations, tNames{u"XSYN3"}).verify(), "0");
    // The step over PFI7 must go along with the chassis line that needed it.
    EXPECT_EQ(getAdded(), tTexts{"ai/SampleClock>XSYN3"});
}

TEST(Routes, AnExportKeepsTheSignalsOwnTerminalWithoutARoute) {
    const tPaperDevice device("R754");
    tStatus2 status;
    tTask task(u"", status);
    tWitnessedTask witness;
    witness.task = &task;
    const auto terminals = nSylX100::createTerminalUtilities(&witness, status);
    const nSylX100::tRTGRouteSpecifierStrategyParamBlock parameters{};
    nSylX100::tOutputRouteExpert route;
    route.initialize(&witness, terminals.get(), device.kGUID, kSampleClockDestinations, &parameters, status);
    // The terminal on which the signal already appears, so it needs no route but must still be
    // kept from others.
    const tName own = u"PFI14";
    const auto exportTo = [&](const tNames& destinations) {
        castToAttribute<tNames>(route.queryAttribute(kSampleClockDestinations, status))
            ->setValue(kStateUserSet, destinations, status);
        route.compileExport(u"FrequencyOutput", 0, &own, status);
        tItemList<nKvRt100::tControlOperation> operations;
        route.getCommitControlOperation(operations, status);
        std::string filed;
        for (const nKvRt100::tControlOperation& operation : operations.items) {
            const auto& block =
                dynamic_cast<nKvRoute210::tRouteSettings&>(*witness.blocks.at(operation.primitiveID));
            // A block without routes merely holds a terminal; the text records which kind each
            // operation commits.
            filed += block.routes.empty() ? "keeps " + block.terminals.at(0)
                                          : " routes " + block.routes[0].destination;
        }
        // One operation for each filed block, so no block from an earlier compile is left behind.
        EXPECT_EQ(operations.items.size(), witness.blocks.size());
        return filed;
    };
    // The own terminal is recognized in spite of the lower case and the device name in front.
    // Without it in the wish, the block that kept it is gone.
    EXPECT_EQ(exportTo({u"/Dev1/pfi14", u"PFI2"}), "keeps PFI14 routes PFI2");
    EXPECT_EQ(exportTo({u"PFI2"}), " routes PFI2");
    EXPECT_EQ(status.code, 0);
    // Releasing must work even when the status already holds an error, as it does while cleaning
    // up after a failure.
    status.code = -1;
    route.releaseRoute(status);
    EXPECT_TRUE(witness.blocks.empty());
}

TEST(Routes, AnExpertThatWasNotInitializedRefusesToWork) {
    const tPaperDevice device("R754");
    tStatus2 status;
    tTask task(u"", status);
    tRecordingTask noManager;
    const auto terminals = nSylX100::createTerminalUtilities(&task, status);
    const nSylX100::tRTGRouteSpecifierStrategyParamBlock parameters{};
    const nSylX100::iRouteSpecifierStrategyParamBlock unknown{};
    // A missing parameter block, a block of another class, and a task that cannot file routes.
    // Each makes initialize fail with the code given.
    const std::tuple<iTaskFacade*, const nSylX100::iRouteSpecifierStrategyParamBlock*, i32> cases[] = {
        {&task, nullptr, kStatusInconsistent},
        {&task, &unknown, kStatusWrongClass},
        {&noManager, &parameters, kStatusWrongClass}};
    for (const auto& [owner, block, code] : cases) {
        nSylX100::tOutputRouteExpert route;
        route.initialize(owner, terminals.get(), device.kGUID, kSampleClockDestinations, block, status);
        EXPECT_EQ(std::exchange(status, {}).code, code);
        // A failed initialize must leave the expert unusable rather than half set up, so the next
        // call reports a missing object.
        route.compileExport(u"ai/SampleClock", 0, nullptr, status);
        EXPECT_EQ(std::exchange(status, {}).code, kStatusObjectMissing);
    }
    // Here initialize accepts the empty third argument, and the lack shows when a timebase has to
    // be resolved.
    nSylX100::tTimingExpert timing;
    timing.initialize(&task, terminals.get(), {}, nSylRLP100::getBoardDescriptors().data(), status);
    EXPECT_EQ(status.code, 0);
    timing.resolveTimebase(1, u"ai/SampleClockTimebase", false, false, status);
    EXPECT_EQ(status.code, kStatusObjectMissing);
}

}  // namespace
}  // namespace nTest
