/*
 * Checks digital tasks without a clock, whose writes show on the simulated lines at once. The
 * tests write one value per channel and compare whole ports as bit masks, so they also see whether
 * lines of other tasks or undriven lines have changed. Later fixtures put such tasks beside a
 * timed one, on the PFI pins, and on a model whose ports each have a fixed direction.
 */
#include <cmath>

#include "tLineRig.h"

namespace nTest {
namespace {

struct StaticLines : testing::TestWithParam<std::string>, tLineRig {
    StaticLines() : tLineRig(GetParam()) {}
};
// Takes the models whose lines can be switched between input and output; FixedDirections covers a
// model that cannot.
INSTANTIATE_TEST_SUITE_P(Models, StaticLines, testing::ValuesIn(listModels([](const auto& board) {
                             return !board.dioRecord->hasFixedDirections();
                         })),
                         nameOfModel);

TEST_P(StaticLines, TasksShareAPortLineByLine) {
    setLevels(0xAA);
    task = makeLines(u"port0/line0:3", kDigitalOutput);
    write(*task, {5});
    // The 5 replaces the low four bits of 0xAA, and the high four keep their outside level.
    EXPECT_EQ(getLevels(), 0xA5u);
    EXPECT_EQ(read(*task), tValues{5});
    const auto second = makeLines(u"port0/line4:7", kDigitalInput);
    EXPECT_EQ(read(*second), tValues{0xA});
    makeLines(u"port0/line3:4", kDigitalInput)->start(status);
    expectError(kStatusHeldByOther, {kItemDevice, kItemPhysicalChannel}, "port0/line3, port0/line4");

    // One that leaves the directions alone holds nothing, and may look at all.
    const auto onlooker = makeLines(u"port0", kDigitalInput);
    onlooker->setAttribute(kDITristate, 0u, status);
    EXPECT_EQ(read(*onlooker), tValues{0xA5});

    // Four lines hold 0 to 15. The values are one too large, not whole, negative and not a number.
    for (const f64 refused : {16.0, 1.5, -1.0, std::nan("")}) {
        // The first sample is valid, but the write is refused as a whole: the port keeps 0xA5 and
        // does not show the 3.
        write(*task, {3, refused});
        expectError(kStatusValueOutOfRange, {kItemRequestedValue, kItemMaximum, kItemMinimum, kItemChannel},
                    "15");
    }
    EXPECT_EQ(getLevels(), 0xA5u);
}

TEST_P(StaticLines, ARunningOutputLetsGoAndDrivesAgain) {
    setLevels(0xFF);
    task = makeLines(u"port0/line0:1", kDigitalOutput);
    addLines(*task, u"others", u"port0/line2:3", kDigitalOutput);
    set(kDOTristate, 1u, u"lines");
    task->start(status);
    write(*task, {1, 0}, 2);
    EXPECT_EQ(getLevels(), 0xF3u);
    // Includes 1 after 1, so setting the same state again must change nothing.
    for (const u32 tristate : {0, 1, 1, 0, 1}) {
        set(kDOTristate, tristate, u"lines");
        EXPECT_EQ(getLevels(), tristate != 0 ? 0xF3u : 0xF1u);
    }
    task->stop(status);
    task->start(status);
    EXPECT_EQ(getLevels(), 0xF3u) << "the next compile has taken the value";
    reset(kDOTristate);
    write(*task, {2, 1}, 2);
    EXPECT_EQ(getLevels(), 0xF6u);
}

TEST_P(StaticLines, ChannelsMustBeOfOneKnownDirectionAndApart) {
    task->createChannel(u"lines", u"Dev1/port0/line0:3", status);
    task->verify(status);
    expectError(kStatusUnknownDirection, {kItemAttribute, kItemChannel});
    set(kChannelType, kDigitalOutput);
    task->createChannel(u"again", u"Dev1/port0/line7:3", status);
    expectError(kStatusOutputUsedTwice, {kItemPhysicalChannel, kItemRequestedChannel, kItemDevice},
                "port0/line3");
    addLines(*task, u"input", u"port0/line4", kDigitalInput);
    task->verify(status);
    expectError(kStatusChannelsDisagree, {kItemAttribute, kItemDevice, kItemChannel}, "input");

    task->removeChannel(u"input", status);
    addLines(*task, u"reversed", u"port0/line7:4", kDigitalOutput);
    write(*task, {9, 3}, 2);
    EXPECT_EQ(getLevels(), 0xC9u);
    EXPECT_EQ(read(*task, 1, 2), (tValues{9, 3}));
    task->stop(status);
    set(kDITristate, 0u);
    EXPECT_EQ(takeCode(), kStatusUnknownAttribute);
    set(kChannelType, kDigitalInput);
    task->verify(status);
    expectError(kStatusUnknownDirection, {kItemAttribute, kItemChannel});
}

struct LinesBesideTimedOnes : StaticLines {};
INSTANTIATE_TEST_SUITE_P(Generations, LinesBesideTimedOnes, testing::Values("R754", "R745"), nameOfModel);

TEST_P(LinesBesideTimedOnes, NeitherTaskDisturbsTheOther) {
    setLevels(0x0F);
    const auto others = makeLines(u"port0/line4:7", kDigitalOutput);
    write(*others, {9});
    task = makeTimed(kDigitalOutput, kDMA, 4);
    write(*task, {1, 2, 3, 4});
    task->start(status);
    tick(1);
    // The 9 of the untimed task is above the first timed sample, 1. The write of 6 must then
    // change the upper half alone.
    EXPECT_EQ(getLevels(), 0x91u);
    write(*others, {6});
    EXPECT_EQ(getLevels(), 0x61u);

    // The samples go on while the lines are let go.
    set(kDOTristate, 1u);
    // Sample 2 is clocked out while the lines are let go and show the outside 0xF. It becomes
    // visible as soon as they are driven again; two more ticks lead to sample 4.
    tick(1);
    EXPECT_EQ(getLevels(), 0x6Fu);
    set(kDOTristate, 0u);
    EXPECT_EQ(getLevels(), 0x62u);
    tick(2);
    EXPECT_EQ(getLevels(), 0x64u);
}

struct PFILines : testing::Test, tLineRig {};

TEST_F(PFILines, OneTaskServesThreePorts) {
    task = makeLines(u"port2/line0", kDigitalOutput);
    write(*task, {1});
    EXPECT_EQ(getLevels(tLines::kPFI, 16), 0x100u);
    addLines(*task, u"port", u"port0", kDigitalOutput);
    addLines(*task, u"low", u"port1/line5:7", kDigitalOutput);
    write(*task, {0, 0x81, 6}, 3);
    EXPECT_EQ(getLevels(tLines::kPFI, 16), 0xC0u);
    EXPECT_EQ(getLevels(), 0x81u);
    EXPECT_EQ(read(*task, 1, 3), (tValues{0, 0x81, 6}));
    makeLines(u"port2", kDigitalInput)->start(status);
    expectError(kStatusHeldByOther, {kItemDevice, kItemPhysicalChannel}, "port2/line0");

    // Port 1 moves to the front of the frame, and port 0 is free.
    task->stop(status);
    // Each port has its own block of settings, so removing the only channel on port 0 must leave
    // one block fewer.
    const std::size_t blocks = task->getFiledSettings().size();
    task->removeChannel(u"port", status);
    write(*task, {1, 1}, 2);
    // The first 1 goes to PFI8 and the second to PFI5: 0x100 + 0x20.
    EXPECT_EQ(getLevels(tLines::kPFI, 16), 0x120u);
    EXPECT_EQ(task->getFiledSettings().size(), blocks - 1);
    write(*makeLines(u"port0", kDigitalOutput), {7});
    EXPECT_EQ(getLevels(), 7u);
}

TEST_F(PFILines, OneThatARouteHoldsIsRefused) {
    task->createChannel({}, u"Dev1/freqout", status);
    task->commit(status);
    const auto line = makeLines(u"port2/line6", kDigitalOutput);
    write(*line, {1});
    EXPECT_EQ(takeCode(), kStatusTerminalInUse);
    // Destroying the task gives the pin back, and the same line task can then write without being
    // made anew.
    task.reset();
    write(*line, {1});
    EXPECT_TRUE(board.getLine(tLines::kPFI, 14));
}

struct FixedDirections : testing::Test, tLineRig {
    FixedDirections() : tLineRig("R784") {}
};

TEST_F(FixedDirections, OnePortReadsAndTheOtherDrives) {
    setLevels(0x2D, tLines::kPFI, 6);
    const auto input = makeLines(u"port0", kDigitalInput);
    EXPECT_EQ(read(*input), tValues{0x2D});
    task = makeLines(u"port1", kDigitalOutput);
    write(*task, {0xB});
    // Port 0 is PFI0 to PFI5 and port 1 is PFI6 to PFI9 on this model, so the written value stands
    // six bits higher.
    EXPECT_EQ(getLevels(tLines::kPFI, 10), 0xBu << 6 | 0x2D);
    EXPECT_EQ(read(*task), tValues{0xB});
    set(kDOTristate, 1u);
    // A port with a fixed direction cannot let its lines go.
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
    set(kDOTristate, 0u);
}

// The first output task has gone without a write.
TEST_F(FixedDirections, TheFirstWriteLeavesTheOtherLinesToTheirRoutes) {
    makeLines(u"port1/line2", kDigitalOutput)->commit(status);
    task->createChannel({}, u"Dev1/freqout", status);
    task->start(status);
    const auto line0 = makeLines(u"port1/line0", kDigitalOutput);
    write(*line0, {1});
    board.takePulses(tLines::kPFI, 8);
    time.advance(1'000'000);
    EXPECT_EQ(board.takePulses(tLines::kPFI, 8), 10'000u);
    task.reset();
    EXPECT_TRUE(board.getLine(tLines::kPFI, 6));
    write(*makeLines(u"port1/line2", kDigitalOutput), {1});
    EXPECT_EQ(getLevels(tLines::kPFI, 10), 0x140u);
}

TEST_F(FixedDirections, WhatThePortsCannotDoIsRefused) {
    makeLines(u"port0/line2", kDigitalOutput)->verify(status);
    expectError(kStatusLineCannotDrive, {kItemDevice, kItemPhysicalChannel}, "port0/line2");
    task = makeLines(u"port0", kDigitalInput);
    // Port 1 can drive but not read here, so the second channel makes the task impossible.
    addLines(*task, u"second", u"port1", kDigitalInput);
    read(*task, 1, 2);
    EXPECT_EQ(takeCode(), kStatusNotSupported);
}

}  // namespace
}  // namespace nTest
