/*
 * Checks how a timed digital task is judged and completed before it runs: which settings are
 * refused, what is chosen where the user left something open, and where channels must agree. The
 * tables go through begin, which makes a task and applies a row's settings, then verify it and
 * look at the status or at the attributes. Where a setting was refused, expectToRun shows that the
 * corrected task really starts. Taking the code or the expected error also empties the status,
 * which the following step relies on.
 */
#include "kvvaror/settings/cdioSettings.h"
#include "tLineRig.h"

namespace nTest {
namespace {

// An attribute with a number for it, whatever its type.
struct tSetting {
    // The cast to the attribute's own type happens here, so one table can mix rates, flags and
    // enumerated values. An f64 holds each u32 exactly, so 4294967295 arrives unchanged. The
    // lambdas keep copies of id and value and can outlive the arguments.
    template <class Id>
    tSetting(Id id, f64 value)
        : apply([=](tTaskRig& rig) { rig.set(id, static_cast<typename Id::tValue>(value)); }),
          undo([=](tTaskRig& rig) { rig.reset(id); }) {}

    std::function<void(tTaskRig&)> apply, undo;
};

struct Analysis : testing::TestWithParam<std::string>, tLineRig {
    Analysis() : tLineRig(GetParam()) {}

    // makeTimed sets a transfer mechanism; the reset takes it back, so that the choice is open
    // unless a setting names one. The reset has to come before the settings, or it would undo
    // theirs. A failing assertion leaves only this function, and the calling test goes on.
    void begin(i32 type, const std::vector<tSetting>& settings) {
        task = makeTimed(type, kDMA, 0);
        reset(type == kDigitalOutput ? kDOTransferMechanism : kDITransferMechanism);
        for (const tSetting& setting : settings)
            setting.apply(*this);
        ASSERT_EQ(status.code, 0) << describe();
    }
    void expectToRun(i32 type) {
        // The comma makes verify run before the size is read, because an open buffer size is
        // chosen there. An output with a buffer gets it filled before the start; with size 0 there
        // is nothing to fill.
        if (type == kDigitalOutput && (task->verify(status), get(kOutputBufferSize) != 0))
            write(*task, tValues(get(kOutputBufferSize), 1));
        task->start(status);
        EXPECT_EQ(status.code, 0) << describe();
        task->stop(status);
        // A warning from the stop may pass, an error may not.
        EXPECT_GE(takeCode(), 0);
    }

    const u32 fifoSize = device.getDescriptor().cdioRecord->fifoSize;
};
INSTANTIATE_TEST_SUITE_P(Models, Analysis, testing::Values("R754", "R745"), nameOfModel);

TEST_P(Analysis, WhatCannotRunIsRefusedUntilItIsCorrected) {
    const tSetting onDemand{kSampleTimingType, kOnDemand}, finite{kSampleMode, kFinite},
        onBoard{kDOOnlyOnboardMemory, 1}, once{kRegenerationMode, kDoNotRegenerate},
        byInterrupts{kDOTransferMechanism, kInterrupts};
    const std::string fifo = std::to_string(fifoSize);
    // Several rows depend on values that are chosen, not given. A granule of 300 is refused
    // because the open output buffer comes out as 1000, which is no multiple of it. A buffer of
    // 1500 by interrupts without regeneration fails with the whole-FIFO condition, while
    // WhatIsLeftOpenIsChosen accepts the same size with the condition left open and gets half the
    // FIFO.
    const struct {
        i32 type;
        std::vector<tSetting> settings;  // the last one is at fault
        i32 code;
        tItems items;
        std::string text = "";
    } kCases[]{
        // clang-format off
        {kDigitalInput,  {onDemand, {kDITransferMechanism, kInterrupts}},                  kStatusMechanismWithOnDemand,        conflicts(2)},
        {kDigitalOutput, {onDemand, {kDOTransferMechanism, kDMA}},                         kStatusMechanismWithOnDemand,        conflicts(2)},
        {kDigitalInput,  {onDemand, {kReadWaitMode, kWaitPoll}},                           kStatusWaitModeNotAllowed,           conflicts(4)},
        {kDigitalOutput, {{kOutputBufferSize, 0}, {kWriteWaitMode, kWaitYield}},           kStatusWaitModeNotAllowed,           conflicts(4)},
        {kDigitalInput,  {{kDITristate, 0}},                                               kStatusTimedInputNeedsTristate,      conflicts(2)},
        {kDigitalInput,  {finite, {kSamplesPerChannel, 0}},                                kStatusValueOutOfRange,              outsideRange(),                                        "4294967294"},
        {kDigitalOutput, {finite, {kSamplesPerChannel, 4294967295}},                       kStatusValueOutOfRange,              outsideRange()},
        {kDigitalInput,  {{kInputBufferSize, 0}, {kDITransferMechanism, kDMA}},            kStatusBufferAgainstMechanism,       conflicts(2)},
        {kDigitalOutput, {{kDOTransferMechanism, kProgrammedIO}, {kOutputBufferSize, 77}}, kStatusBufferAgainstMechanism,       conflicts(2),                                          "77"},
        {kDigitalOutput, {byInterrupts, {kOutputBufferSize, 900}, once},                   kStatusBufferTooSmall,               {kItemOtherValue},                                     fifo},
        {kDigitalOutput, {byInterrupts, {kOutputBufferSize, 1500}, {kDOTransferCondition, kRequestWholeFIFO}, once},
                                                                                            kStatusBufferTooSmall, {kItemOtherValue}, fifo},
        {kDigitalOutput, {{kOutputBufferSize, 3000}, onBoard},                             kStatusOnboardMemoryTooSmall,        {kItemFIFOSize, kItemOtherValue},                      fifo},
        {kDigitalOutput, {finite, {kSamplesPerChannel, 3000}, onBoard},                    kStatusOnboardMemoryTooSmall,        {kItemFIFOSize, kItemSamplesPerChannel},               "3000"},
        {kDigitalOutput, {finite, onBoard, once},                                          kStatusOnboardOnlyNeedsRegeneration, {}},
        {kDigitalInput,  {{kInputBufferSize, 10'000}, {kInputTransferGranule, 3000}},      kStatusBufferNotAMultipleOfInterval, {kItemProperty, kItemRequestedValue, kItemBufferSize}, "10000"},
        {kDigitalOutput, {{kOutputTransferGranule, 300}},                                  kStatusBufferNotAMultipleOfInterval, {kItemProperty, kItemRequestedValue, kItemBufferSize}, "1000"},
        // clang-format on
    };
    for (const auto& each : kCases) {
        // The distance from the start of the array is the index of the row, which a failure then
        // shows.
        SCOPED_TRACE(&each - kCases);
        begin(each.type, each.settings);
        task->verify(status);
        expectError(each.code, each.items, each.text);
        // Resetting the last setting alone must be enough; the others stay as they are. For the
        // input granule of 3000 against a buffer of 10000, the buffer stays and the granule goes
        // back to its default.
        each.settings.back().undo(*this);
        expectToRun(each.type);
    }
}

TEST_P(Analysis, TheClockMustComeFromOutside) {
    for (const char16_t* source : {u"", u"OnboardClock"}) {
        task = makeTimed(kDigitalInput, kDMA, 0, source);
        task->verify(status);
        expectError(kStatusExternalClockRequired, {});
    }
    set(kSampleClockSource, u"PFI2");
    // PFI2 can be reached on the R754 but has no route on the R745. Taking the code clears that
    // error before the next source is tried.
    task->commit(status);
    EXPECT_EQ(takeCode(), GetParam() == "R754" ? 0 : kStatusNoRoute);
    set(kSampleClockSource, u"ao/SampleClock");
    expectToRun(kDigitalInput);
    // The source was given without its device and is read back as a full name.
    EXPECT_EQ(get(kSampleClockSource), u"/Dev1/ao/SampleClock");

    set(kSampleClockRate, 2e7);
    task->verify(status);
    // A rate of 20 MHz brings a warning and no refusal. It is taken here because expectToRun wants
    // code 0 after its start.
    EXPECT_EQ(takeCode(), kWarningDigitalRateTooHigh);
    expectToRun(kDigitalInput);
}

TEST_P(Analysis, ChannelsAgreeByWhatTheUserHasSaid) {
    begin(kDigitalOutput, {});
    task->verify(status);
    EXPECT_EQ(get(kDOTransferMechanism), kDMA);
    // The new channel has no setting of its own and must come out of the next verify with the same
    // mechanism as the first.
    addLines(*task, u"second", u"port0/line7", kDigitalOutput);
    task->verify(status);
    EXPECT_EQ(get(kDOTransferMechanism, u"second"), kDMA);

    set(kDOTransferMechanism, kInterrupts, u"second");
    set(kDOOnlyOnboardMemory, 1u, u"second");
    // The user has now given the second channel two settings that the first lacks, and the error
    // has to name the second.
    task->verify(status);
    expectError(kStatusChannelsDisagree, {kItemAttribute, kItemAttribute, kItemDevice, kItemChannel},
                "second");
    reset(kDOOnlyOnboardMemory);
    set(kDOTransferMechanism, kProgrammedIO);
    // The first verify had chosen a buffer of 1000 for DMA. Programmed I/O takes none, so the old
    // choice must give way to 0 and not count as the user's wish.
    task->verify(status);
    EXPECT_EQ(get(kOutputBufferSize), 0u) << "the size that an earlier compile chose is gone";
}

TEST_P(Analysis, WhatIsLeftOpenIsChosen) {
    const tSetting finite{kSampleMode, kFinite}, longRun{kSamplesPerChannel, 20'000};
    // Each row gives the settings made and then the values that verify must arrive at. The input
    // buffer is 10'000 at the usual rate, but 50'000 at a rate of 50'000 and 20'000 for a run of
    // that length. With buffer size 0 an input falls back to programmed I/O. A finite input ends
    // up with kFIFONotEmpty even where the user asked for kFIFOHalfFull, so there the user's
    // condition is replaced.
    const struct {
        i32 type;
        std::vector<tSetting> settings;
        i32 mechanism, condition;
        u32 bufferSize;
    } kCases[]{
        // clang-format off
        {kDigitalInput,  {{kSampleTimingType, kOnDemand}},                         kProgrammedIO, kFIFONotEmpty,     0},
        {kDigitalInput,  {},                                                       kDMA,          kFIFONotEmpty,     10'000},
        {kDigitalInput,  {{kSampleClockRate, 50'000}},                             kDMA,          kFIFONotEmpty,     50'000},
        {kDigitalInput,  {{kInputBufferSize, 0}, {kSampleClockRate, 0}},           kProgrammedIO, kFIFONotEmpty,     0},
        {kDigitalInput,  {longRun, {kDITransferMechanism, kInterrupts}},           kInterrupts,   kFIFOHalfFull,     20'000},
        {kDigitalInput,  {{kDITransferCondition, kFIFOHalfFull}},                  kDMA,          kFIFOHalfFull,     10'000},
        {kDigitalInput,  {finite, longRun, {kDITransferCondition, kFIFOHalfFull}}, kDMA,          kFIFONotEmpty,     20'000},
        {kDigitalOutput, {},                                                       kDMA,          kRequestWholeFIFO, 1000},
        {kDigitalOutput, {{kDOTransferMechanism, kInterrupts}, {kOutputBufferSize, 1500},
                          {kRegenerationMode, kDoNotRegenerate}},                  kInterrupts,   kRequestHalfFIFO,  1500},
        // clang-format on
    };
    for (const auto& each : kCases) {
        SCOPED_TRACE(&each - kCases);
        const bool isOutput = each.type == kDigitalOutput;
        begin(each.type, each.settings);
        task->verify(status);
        EXPECT_EQ(get(isOutput ? kDOTransferMechanism : kDITransferMechanism), each.mechanism);
        EXPECT_EQ(get(isOutput ? kDOTransferCondition : kDITransferCondition), each.condition);
        EXPECT_EQ(get(isOutput ? kOutputBufferSize : kInputBufferSize), each.bufferSize);
        EXPECT_EQ(get(isOutput ? kOutputOnboardBufferSize : kInputOnboardBufferSize), fifoSize);
        // A task has the buffer attribute of its own direction alone. Asking for the other one
        // answers null and must leave no error, since the next begin asserts code 0.
        EXPECT_EQ(task->findAttribute(isOutput ? kInputBufferSize : kOutputBufferSize, {}, status), nullptr);
    }
}

TEST_P(Analysis, ASampleWithoutABufferLastsAsLongAsTheRateSays) {
    // A rate of 0.25 per second gives a period of 1 / 0.25 = 4 seconds, found in the third word.
    // Rate 0 has no period and must leave all four words zero.
    for (const auto& [rate, seconds] : {std::pair{0.25, 4u}, {0.0, 0u}}) {
        begin(kDigitalInput, {{kInputBufferSize, 0}, {kSampleClockRate, rate}});
        task->verify(status);
        EXPECT_EQ(findBlock<nSylR100::tCDIImmediateTapSettings>()->samplePeriod.words,
                  (std::array<u32, 4>{0, 0, seconds, 0}));
    }
}

struct TimedPorts : testing::Test, tLineRig {};

TEST_F(TimedPorts, PFILinesCannotBeTimed) {
    task = makeTimed(kDigitalInput, kDMA, 0);
    addLines(*task, u"pfi", u"port2/line1:2", kDigitalInput);
    set(kDITransferMechanism, kDMA);
    task->verify(status);
    expectError(kStatusPortCannotBeTimed, {kItemDevice, kItemPhysicalChannelName}, "port2/line1");
    // The timed port stays in the task; without the PFI channel nothing stands against the start.
    task->removeChannel(u"pfi", status);
    task->start(status);
}

TEST_F(TimedPorts, TheClockHasAnEdgeAndCanBeExported) {
    task = makeTimed(kDigitalInput, kProgrammedIO, 0);
    set(kSampleClockActiveEdge, kFalling);
    set(kSampleClockDestinations, std::vector<tName>{u"PFI9"});
    task->start(status);
    // Drops the pulses seen so far, so that the count further down covers the two clock periods
    // alone.
    board.takePulses(tLines::kPFI, 9);
    for (const u32 value : {3, 12}) {
        setLevels(0);
        board.setLine(tLines::kPFI, 1, true);
        setLevels(value << 4);
        board.setLine(tLines::kPFI, 1, false);
    }
    EXPECT_EQ(read(*task, 2), (tValues{3, 12}));
    EXPECT_GE(board.takePulses(tLines::kPFI, 9), 1u);

    // On demand it gives both pins up.
    task->stop(status);
    set(kSampleTimingType, kOnDemand);
    task->start(status);
    // These lines are the pins PFI1 and PFI9, which the timed run used as clock input and as
    // export. Driving them from another task works only once both routes have been given up.
    const auto pins = makeLines(u"port1/line1", kDigitalOutput);
    addLines(*pins, u"export", u"port2/line1", kDigitalOutput);
    pins->start(status);
}

}  // namespace
}  // namespace nTest
