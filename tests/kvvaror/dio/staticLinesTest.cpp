#include "kvdiagp/description.h"
#include "kvroute2p/routing.h"
#include "support/items.h"
#include "support/tDigitalBoard.h"

namespace nSylR100 {
namespace {

using nKvDigP100::kLineModeInput;
using nKvDigP100::kLineModeOutput;
using nKvRoute210::tPoolOfRoutingPools;

// One way to reach a set of lines: the supervisor and port number a task is given, and the lines
// of the rig where the result shows. The masks low and high do not overlap, so two tasks can hold
// one each.
struct tPortCase {
    std::string_view supervisor;
    u32 port;
    tLines lines;
    u32 low, high;  // two halves
};
// The first two rows reach the same lines through different supervisors. The PFI masks interleave
// by four lines, so both tasks have lines in each byte.
constexpr tPortCase kPorts[] = {{kPortSupervisor, 0, tLines::kPort, 0x0F, 0xF0},
                                {"nKvDigR110::tImmedDigSup", 0, tLines::kPort, 0x0F, 0xF0},
                                {kPFISupervisor, 1, tLines::kPFI, 0x0F0F, 0xF0F0}};

// Probes whether a terminal is free. A reservation that succeeds is given back at once; one that
// fails is left alone, because the terminal then belongs to someone else.
i32 tryTerminal(std::u16string_view name) {
    tStatus2 status;
    tPoolOfRoutingPools::reserveTerminal(nKvRt100::tGUIDIdentifier(kDevice), name, status);
    if (status.code == 0)
        tPoolOfRoutingPools::releaseTerminal(nKvRt100::tGUIDIdentifier(kDevice), name, status);
    return status.code;
}

TEST(StaticLines, TwoThreadsShareAPortLineByLine) {
    for (const tPortCase& port : kPorts) {
        SCOPED_TRACE(port.supervisor);
        tDigitalBoard rig;
        tStaticTask low(kDevice, port.supervisor, port.port, port.low, kLineModeOutput),
            high(kDevice, port.supervisor, port.port, port.high, kLineModeOutput);
        tStaticTask third(kDevice, port.supervisor, port.port, 0x08, kLineModeInput);
        ASSERT_EQ(low.commit(), 0);
        ASSERT_EQ(high.commit(), 0);
        EXPECT_EQ(third.commit(), kStatusHeldByOther);
        const auto toggle = [&](tStaticTask& task, u32 mask) {
            for (u32 round = 0; round < 200; ++round) {
                // Gives changing patterns in both halves: round 1 is 0x1235, of which a port task
                // with mask 0x0F sees 0x05 and one with 0xF0 sees 0x30.
                const u32 value = round * 0x1235;
                EXPECT_EQ(task.write(value), 0);
                // The other thread changes its lines at the same time, so only the task's own mask
                // can be compared. A lost update in a shared register would show here.
                EXPECT_EQ(rig.getLevels(port.lines) & mask, value & mask);
                EXPECT_EQ(task.read(), value & mask);
            }
        };
        {
            // The worker lives only in this block, so its lifetime ends before low is unreserved
            // below.
            const tWorker other([&] { toggle(high, port.high); });
            toggle(low, port.low);
        }
        EXPECT_EQ(low.unreserve(), 0);
        EXPECT_EQ(low.write(0), kStatusNoLinePrimitive);
        EXPECT_EQ(third.commit(), 0);
    }
}

TEST(StaticLines, NeitherCommitNorReleaseChangesALevel) {
    for (const tPortCase& port : kPorts) {
        SCOPED_TRACE(port.supervisor);
        tDigitalBoard rig;
        // Keeps the pattern within the lines of the port: 0xA5 for the eight port lines, 0xA5A5
        // for the sixteen PFI lines.
        const u32 all = port.low | port.high, levels = 0xA5A5 & all;
        rig.setLevels(port.lines, levels);
        tStaticTask task(kDevice, port.supervisor, port.port, all, kLineModeOutput);
        ASSERT_EQ(task.commit(), 0);
        // Taking the outside level away shows that the task now drives the levels it found at
        // commit, not merely that they are still applied.
        rig.setLevels(port.lines, 0);
        EXPECT_EQ(rig.getLevels(port.lines), levels);
        EXPECT_EQ(task.unreserve(), 0);
        // The outside level is still 0, so the lines go on being driven after the task has let
        // them go.
        EXPECT_EQ(rig.getLevels(port.lines), levels);
        EXPECT_EQ(rig.takeFallingEdges(port.lines), 0u);
    }
}

TEST(StaticLines, LetsLinesGoAndDrivesThemAgain) {
    for (const tPortCase& port : kPorts) {
        SCOPED_TRACE(port.supervisor);
        tDigitalBoard rig;
        tStaticTask task(kDevice, port.supervisor, port.port, 0x0F, kLineModeOutput);
        ASSERT_EQ(task.commit(), 0);
        rig.setLevels(port.lines, 0xFF);
        EXPECT_EQ(task.control(task.kLines, nKvDigR100::kControlDeselectLines, 0x02), 0);
        EXPECT_EQ(rig.getLevels(port.lines), 0xF2u);
        EXPECT_EQ(task.control(task.kLines, nKvDigR100::kControlDeselectLines, 0x01, 2), kStatusInconsistent);
        EXPECT_EQ(task.control(task.kLines, nKvDigR100::kControlSelectLines), kStatusObjectMissing);
        EXPECT_EQ(task.control(task.kLines, nKvDigR100::kControlSelectLines + 1), kStatusNotSupported);
        // The refused calls before this must have left the directions as they were.
        EXPECT_EQ(rig.getLevels(port.lines), 0xF2u);
        EXPECT_EQ(task.control(task.kLines, nKvDigR100::kControlSelectLines, 0xF2), 0);
        EXPECT_EQ(rig.getLevels(port.lines), 0xF0u) << "only the task's own";
    }
}

TEST(StaticLines, NewLinesAreReservedAnewAndABypassHoldsNone) {
    tDigitalBoard rig;
    tStatus2 status;
    tStaticTask task(kDevice, kPFISupervisor, 1, 0x3, kLineModeOutput),
        onlooker(kDevice, kPFISupervisor, 1, 0xF, kLineModeInput);
    // With the bypass set, the onlooker can commit on lines that the other task holds as outputs.
    onlooker.lines.setBypass(1, status);
    ASSERT_EQ(task.commit(), 0);
    ASSERT_EQ(onlooker.commit(), 0);
    EXPECT_EQ(task.write(0x2), 0);
    EXPECT_EQ(onlooker.read(), 0x2);

    // A new mask on a committed task takes effect with the deploy: PFI0 and PFI1 are released,
    // PFI2 and PFI3 reserved instead.
    task.lines.setLineMask(0xC, status);
    EXPECT_EQ(task.deploy(), 0);
    EXPECT_EQ(tryTerminal(u"PFI0"), 0);
    EXPECT_EQ(tryTerminal(u"PFI3"), kStatusHeldByOther);
    EXPECT_EQ(tStaticTask(kDevice, kPFISupervisor, 1, 0x3, kLineModeInput).commit(), 0);
    EXPECT_EQ(task.unreserve(), 0);
    // A bypassed task holds no lines, but while it is committed it still keeps the whole device
    // from being reserved.
    EXPECT_EQ(rig.driver.reserveWholeDevice(), kStatusHeldByOther);
    EXPECT_EQ(onlooker.unreserve(), 0);
    EXPECT_EQ(rig.driver.reserveWholeDevice(), 0);
}

TEST(StaticLines, ATerminalThatIsTakenIsNamedAndNothingStaysHeld) {
    tDigitalBoard rig;
    tStatus2 status;
    // The test itself takes the terminal in the middle of the task's mask, so the commit fails
    // after PFI0 could already have been reserved.
    tPoolOfRoutingPools::reserveTerminal(nKvRt100::tGUIDIdentifier(kDevice), u"PFI2", status);
    tStaticTask task(kDevice, kPFISupervisor, 1, 0x7, kLineModeInput);
    ASSERT_EQ(task.commit(), kStatusTerminalInUse);
    // The failure's description must carry the terminal's name, so that a caller learns which of
    // several lines was in the way.
    const auto* const description =
        dynamic_cast<const nKvDiag100::tStatus2Description*>(task.lastFailure.getDescription());
    ASSERT_NE(description, nullptr);
    const auto* const name =
        description->findReportItem<nKvDiag100::tIntrinsicTypeReportable<std::u16string>>(kItemTerminal);
    ASSERT_NE(name, nullptr);
    EXPECT_EQ(name->getValues()[0], u"PFI2");
    // The failed commit must undo its own reservations only: PFI2 stays with the test, while PFI0
    // and PFI1 can be committed below.
    EXPECT_EQ(tryTerminal(u"PFI2"), kStatusHeldByOther);
    EXPECT_EQ(tStaticTask(kDevice, kPFISupervisor, 1, 0x3, kLineModeInput).commit(), 0);
}

TEST(StaticLines, AWrongModeTurnsNoPFILineRound) {
    tDigitalBoard rig;
    // With the lines high from outside, one that was turned round and driven low would show as a
    // cleared bit.
    rig.setLevels(tLines::kPFI, 0xFFFF);
    tStaticTask task(kDevice, kPFISupervisor, 1, 0x1, nKvDigP100::kLineModeCorrelatedOutput);
    EXPECT_EQ(task.commit(), kStatusInconsistent);
    EXPECT_EQ(task.control(task.kLines, nKvDigR100::kControlSelectLines, 0x1), kStatusInconsistent);
    EXPECT_EQ(rig.getLevels(tLines::kPFI), 0xFFFFu);
}

TEST(StaticLines, FixedDirections) {
    constexpr std::string_view kSupervisor = "nSylR100::tTarsel37PinDigSupervisor";
    tDigitalBoard rig(nSimulation::tModel::kR784, nSylRLP100::nProductID::kPCI_R784);
    // In binary this is 11 1110 0101. The inputs are PFI0 to PFI5 and read 0x25; the outputs are
    // PFI6 to PFI9, all high until the task writes.
    rig.setLevels(tLines::kPFI, 0x3E5);
    tStaticTask input(kDevice, kSupervisor, 0, 0x3F, kLineModeInput),
        output(kDevice, kSupervisor, 1, 0xF, kLineModeOutput);
    // Port 1 has four lines here, so a mask with the fifth is refused.
    EXPECT_EQ(tStaticTask(kDevice, kSupervisor, 1, 0x10, kLineModeOutput).commit(), kStatusInconsistent);
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(output.commit(), 0);
    EXPECT_EQ(tryTerminal(u"PFI9"), kStatusHeldByOther);
    EXPECT_EQ(input.read(), 0x25);
    EXPECT_EQ(rig.getLevels(tLines::kPFI), 0x3E5u) << "nothing drives yet";
    EXPECT_EQ(output.write(0x5), 0);
    // The written 0x5 lands on PFI6 to PFI9 as 0x140, and the inputs keep 0x25, which together is
    // 0x165.
    EXPECT_EQ(rig.getLevels(tLines::kPFI), 0x165u);
    EXPECT_EQ(output.read(), 0x5);
    // Directions cannot change on this board, so both control codes are refused even for a line
    // the task holds.
    EXPECT_EQ(output.control(output.kLines, nKvDigR100::kControlDeselectLines, 1), kStatusNotSupported);
    EXPECT_EQ(output.control(output.kLines, nKvDigR100::kControlSelectLines, 1), kStatusNotSupported);
    for (const char* name : {"CDIFIFO", "CDODMATap", "ImmedDigWriteRedirector", "ChangeDetectionPrim",
                             "ImmedDigLatchingPrim", "ProgPowerupPrim"})
        EXPECT_EQ(rig.driver.reserve(name), kStatusResourceGone) << name;
    for (const char* name :
         {"ImmedDigPrim", "CNDXHWTimingController", "CNDXSWTimingController", "CNDXCommRoutingPrim"})
        EXPECT_EQ(rig.driver.reserve(name, 2), kStatusResourceGone) << name;

    EXPECT_EQ(rig.driver.control(1), 0);
    EXPECT_EQ(rig.getLevels(tLines::kPFI), 0x3E5u) << "a rebuild lets go of the outputs";
}

// ---- The chassis link

using tRouting = tHeld<nKvDigP100::iCNDXCommRoutingPrim>;

TEST(ChassisLink, TakesItsLinesFromTheTasksAndGivesThemBack) {
    tDigitalBoard rig;
    const tRouting routing("CNDXCommRoutingPrim", 2);
    // These two tasks use exactly the lines the link needs, so their commits show whether it holds
    // them.
    tStaticTask line4(kDevice, kPortSupervisor, 0, 0x10, kLineModeInput),
        pfi10(kDevice, kPFISupervisor, 1, 0x400, kLineModeInput);
    rig.board->setLogging(true);
    ASSERT_EQ(codeOf([&](tStatus2& status) { routing->route(3, status); }), 0);
    const auto log = rig.board->takeLog();
    EXPECT_EQ(findLastWrite(0x013, log), 0x27);
    EXPECT_EQ(findLastWrite(0x21C, log), 7);
    EXPECT_EQ(findLastWrite(0x015, log), 1);
    EXPECT_EQ(findLastWrite(0x028, log) & 0xFF, 0x07);
    EXPECT_EQ(findLastWrite(0x1D6, log), 11 << 5);
    EXPECT_EQ(findLastWrite(0x172, log), 0x400);
    EXPECT_EQ(line4.commit(), kStatusHeldByOther);
    EXPECT_EQ(pfi10.commit(), kStatusTerminalInUse);

    // Routing a part that is already routed is accepted. It is not counted either, as the single
    // unrouteAll below frees the lines.
    EXPECT_EQ(codeOf([&](tStatus2& status) { routing->route(1, status); }), 0) << "once more";
    EXPECT_EQ(codeOf([&](tStatus2& status) { routing->unroute(2, status); }), 0);
    // Part 2 owns bit 0x02 of this register and part 1 bit 0x04: 0x27 becomes 0x25 here, and 0x21
    // once nothing is routed.
    EXPECT_EQ(findLastWrite(0x013, rig.board->takeLog()), 0x25);
    EXPECT_EQ(line4.commit(), kStatusHeldByOther);
    EXPECT_EQ(codeOf([&](tStatus2& status) { routing->unrouteAll(status); }), 0);
    EXPECT_EQ(findLastWrite(0x013, rig.board->takeLog()), 0x21);
    EXPECT_EQ(pfi10.commit(), 0);

    EXPECT_EQ(codeOf([&](tStatus2& status) { routing->route(3, status); }), kStatusTerminalInUse);
    EXPECT_EQ(findLastWrite(0x013, rig.board->takeLog()), -1);
    EXPECT_EQ(line4.commit(), 0);
}

TEST(ChassisLink, ARebuildUnroutesIt) {
    tDigitalBoard rig;
    rig.board->setLogging(true);
    // The primitive is held just for this statement, yet the routing outlives it until the rebuild
    // clears the registers.
    ASSERT_EQ(codeOf([](tStatus2& status) { tRouting("CNDXCommRoutingPrim", 2)->route(3, status); }), 0);
    ASSERT_EQ(rig.driver.control(1), 0);
    const auto log = rig.board->takeLog();
    EXPECT_EQ(findLastWrite(0x013, log), 0x21);
    for (const u32 offset : {0x21C, 0x015, 0x172})
        EXPECT_EQ(findLastWrite(offset, log), 0) << offset;
    EXPECT_EQ(tStaticTask(kDevice, kPortSupervisor, 0, 0x17, kLineModeInput).commit(), 0);
}

TEST(ChassisLink, TransfersAndTellsTheStatus) {
    tDigitalBoard rig;
    const tHeld<nKvDigP100::iCNDX_HWTimingController> timing("CNDXHWTimingController", 2);
    const tHeld<nKvDigP100::iCNDX_SWTimingController> software("CNDXSWTimingController", 2);
    tStatus2 status;
    EXPECT_EQ(codeOf([&](tStatus2& own) { timing->start(own); }), kStatusWrongState);
    EXPECT_EQ(codeOf([&](tStatus2& own) { software->setMode(0, own); }), 0);
    timing->enable(status);
    // The software controller accepted a mode before; while the hardware controller is enabled it
    // must refuse one.
    EXPECT_EQ(codeOf([&](tStatus2& own) { software->setMode(1, own); }), kStatusWrongState);
    EXPECT_EQ(timing->isBusy(status), 0u);
    timing->start(status);
    EXPECT_EQ(timing->isBusy(status), 1u);
    // The simulated transfer reports busy for two polls, so this one uses up the second and the
    // next finds it finished.
    timing->isBusy(status);
    EXPECT_EQ(timing->isBusy(status), 0u);
    rig.board->setLogging(true);
    timing->writeControl(0x3C, status);
    timing->setMode(1, status);
    timing->disable(status);
    const auto log = rig.board->takeLog();
    EXPECT_EQ(findLastWrite(0x011, log), 0x3C);
    EXPECT_EQ(findLastWrite(0x013, log) & 0xE0, 0x20);
    EXPECT_EQ(codeOf([&](tStatus2& own) { timing->start(own); }), kStatusWrongState);
    rig.board->setChassisStatus(0xA5);
    EXPECT_EQ(timing->readStatus(status), 0xA5);
    EXPECT_EQ(status.code, 0);

    tStaticTask lines(kDevice, "nKvDigR110::tImmedDigSup", 2, 0x17, kLineModeInput);
    ASSERT_EQ(lines.commit(), 0);
    EXPECT_EQ(lines.read(), 0x10);
    rig.board->setChassisStatus(0xA4);
    for (const auto& [line, bit] : {std::pair{0x02, 0x10}, {0x04, 0x08}}) {
        EXPECT_EQ(lines.write(line), 0);
        EXPECT_EQ(lines.read(), line);
        EXPECT_EQ(findLastWrite(0x013, rig.board->takeLog()) & 0x18, bit);
    }
}

}  // namespace
}  // namespace nSylR100
