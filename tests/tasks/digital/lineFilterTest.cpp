/*
 * Sets digital filters on input lines through a filter line manager and sees from an acquisition
 * whether short pulses still get through. describeAcquisition makes the triggered task and its
 * manager, and compile takes both through one round of requests, commit and control operations.
 * The outcome shows in two ways: isStartedBy sends a pulse of a given length, and getFilters reads
 * the filters from the task's settings. The later tests check that aborted, removed or failed
 * rounds leave no width behind that would block the next one.
 */
#include "kvvaror/settings/tarselSettings.h"
#include "kvvarorlp/boards/counterDevices.h"
#include "kvvctrp/iFilterLineManager.h"
#include "tLineRig.h"

namespace nTest {
namespace {

using namespace nSylP100;

// In seconds: 0.125 us, 6.425 us and 2.56 ms. The pulses in the tests are chosen around them, such
// as 1 us and 10 us for the medium one.
constexpr f64 kSmall = 1.25e-07, kMedium = 6.425e-06, kLarge = 0.00256;

// Stands in for a counter expert, in an acquisition that PFI3 starts.
struct LineFilter : testing::TestWithParam<std::string>, tLineRig {
    struct tInput {
        tName terminal;
        // No value leaves the width unset, which is an error for an enabled filter. That differs
        // from 0.0, which is a valid width and means no filter.
        std::optional<f64> width;
        bool isEnabled = true, setsUnsupported = false;
    };
    using tAdd = void (nKvVctR100::iFilterLineManager::*)(nKvVctR100::iFilterLineManager::tAdder&, tStatus2&);

    LineFilter() : tLineRig(GetParam()) { describeAcquisition(); }

    // Works on whatever task is current, so a test can put in a new task and call it again. The
    // manager is handed plain pointers to the task and the terminals, which therefore have to
    // exist first.
    void describeAcquisition() {
        task->createChannel({}, u"Dev1/ai0", status);
        set(kSampleTimingType, kSampleClock);
        set(kStartTriggerType, kDigitalEdge);
        set(kStartTriggerDigitalSource, u"PFI3");
        terminals = nKvRoute220::tTerminalUtilitiesFactory::createTerminalUtilities(*task, status);
        const auto* counters =
            nSylRLP100::findCounterDeviceDescriptor(device.getDescriptor().productID, status);
        manager = nKvVctR100::createFilterLineManager(counters->filterLineManagerName, status);
        manager->initialize(device.getGUID(), 1, task.get(), terminals.get(), status);
    }
    void request(std::initializer_list<tInput> inputs) {
        for (const tInput& input : inputs) {
            // The position in the list picks the counter input, so the same position uses the same
            // attribute in each round. A sixth input would make at() throw.
            nKvExpert200::tAttribute<tName>& terminal = counterInputs.at(&input - inputs.begin());
            nKvExpert200::tAttribute<u32> isEnabled(2), unsupported(3), reserved(4);
            nKvExpert200::tAttribute<f64> width(5);
            terminal.setDefault(input.terminal, status);
            isEnabled.setDefault(input.isEnabled, status);
            if (input.width)
                width.setValue(nKvExpert200::kStateUserSet, *input.width, status);
            if (input.setsUnsupported)
                unsupported.setValue(nKvExpert200::kStateUserSet, 1, status);
            manager->requestFilter(terminal, isEnabled, reserved, width, unsupported, reserved, status);
            // Stops at the first refusal, so that its error is the one a test sees.
            if (status.code < 0)
                return;
        }
    }
    // Stands for one compile of a counter task. If the last round was committed, its controls are
    // undone before the task is unreserved. A refused request returns early, so neither the
    // manager nor the task is committed and no control goes out.
    void compile(std::initializer_list<tInput> inputs) {
        if (task->getState() >= tTask::kCommitted)
            send(&nKvVctR100::iFilterLineManager::getUncommitControlOperations);
        task->unreserve(status);
        request(inputs);
        if (status.code < 0)
            return;
        manager->commit(status);
        task->commit(status);
        send(&nKvVctR100::iFilterLineManager::getCommitControlOperations);
    }
    void send(tAdd add) {
        // The list serves as the adder: the manager fills it, and the operations then go to the
        // task in the order they were added.
        nKvExpert200::tItemList<nKvRt100::tControlOperation> operations;
        (*manager.*add)(operations, status);
        for (const nKvRt100::tControlOperation& operation : operations.items)
            task->controlPrimitive(operation, nullptr, nullptr, status);
    }

    bool isStartedBy(u64 duration, tLines lines = tLines::kPFI) {
        task->start(status);
        board.setLine(lines, 3, true);
        time.advance(duration);
        board.setLine(lines, 3, false);
        f64 volts = 0;
        // A read that runs out of time is the expected result of a filtered pulse, so its error
        // goes into a status of its own.
        tStatus2 late;
        const bool hasSample = task->read(&volts, 1, 20, late) != 0;
        task->stop(status);
        return hasSample;
    }

    using tFilters = std::vector<std::array<u32, 3>>;  // group, line, code
    tFilters getFilters() const {
        tFilters filters;
        for (const auto& entry : findBlock<nSylR100::tTarselLineFilterSettings>()->lineFilters)
            filters.push_back({entry.lineGroup, entry.line, entry.filter});
        return filters;
    }

    // Gives the attribute a default constructor, which the array below needs.
    struct tTerminal : nKvExpert200::tAttribute<tName> {
        tTerminal() : tAttribute(1) {}
    };
    std::array<tTerminal, 5> counterInputs;
    // Declared before the manager and therefore destroyed after it.
    std::unique_ptr<nKvRoute220::iTerminalUtilities> terminals;
    std::unique_ptr<nKvVctR100::iFilterLineManager> manager;
};
INSTANTIATE_TEST_SUITE_P(Models, LineFilter, testing::Values("R754", "R784"), nameOfModel);

TEST_P(LineFilter, OnlyALongPulseStartsTheAcquisition) {
    compile({{u"PFI3", kMedium}});
    EXPECT_FALSE(isStartedBy(kMicrosecond));
    EXPECT_TRUE(isStartedBy(10 * kMicrosecond));
    // The same line under its full name, now with the filter disabled: the pulse that was too
    // short before must pass.
    compile({{u"/Dev1/PFI3", kMedium, false}});
    EXPECT_TRUE(isStartedBy(kMicrosecond));
}

TEST_P(LineFilter, LinesOfBothKindsShareTheirNumbers) {
    // Five requests make four entries. PFI3 and XSYN3 share a number but belong to different
    // groups, and pfi3 is the first line again in other letters. PXI_Trig7 joins XSYN3 among the
    // triggers, and width 0.0 still gets an entry, with kNoFilter.
    compile(
        {{u"PFI3", kSmall}, {u"XSYN3", kLarge}, {u"pfi3", kSmall}, {u"PXI_Trig7", kSmall}, {u"PFI0", 0.0}});
    EXPECT_EQ(getFilters(), (tFilters{{kFilteredPFI, 3, kSmallFilter},
                                      {kFilteredTriggers, 3, kLargeFilter},
                                      {kFilteredTriggers, 7, kSmallFilter},
                                      {kFilteredPFI, 0, kNoFilter}}));
    EXPECT_TRUE(isStartedBy(kMicrosecond));

    set(kStartTriggerDigitalSource, GetParam() == "R754" ? u"PXI_Trig3" : u"XSYN3");
    compile({});
    EXPECT_FALSE(isStartedBy(kMillisecond, tLines::kTrigger));
    EXPECT_TRUE(isStartedBy(3 * kMillisecond, tLines::kTrigger));
}

// A filter stays set when its task has gone, but another task may have another width then.
TEST_P(LineFilter, AbortAndRemovalLeaveNoFilterHeld) {
    for (const bool removes : {false, true}) {
        SCOPED_TRACE(removes);
        compile({{u"PFI3", kMedium}});
        task->start(status);
        if (removes)
            restartDevice();
        else
            task->abort(status);
        // Unreserving may fail once the device has been removed; that must not spoil the rig's
        // status.
        tStatus2 dropped;
        task->unreserve(dropped);

        // The first task, its terminals and its manager stay alive to the end of the round. The
        // new width is thus accepted because the filter was let go, not because its owner was
        // destroyed.
        const auto first = std::exchange(task, makeTask());
        const auto firstTerminals = std::move(terminals);
        const auto firstManager = std::move(manager);
        describeAcquisition();
        compile({{u"PFI3", kSmall}});
        EXPECT_TRUE(isStartedBy(kMicrosecond));
    }
}

TEST_P(LineFilter, CountersMustAgreeInEveryCompile) {
    compile({{u"PFI3", kSmall}, {u"PFI3", kLarge}});
    expectError(kStatusFilterWidthsDisagree,
                {kItemDevice, kItemTerminal, kItemRequestedValue, kItemCurrentValue}, "1.25e-007");
    // Two equal widths are accepted right after the refusal, so the failed round has left none of
    // its widths behind.
    compile({{u"PFI3", kLarge}, {u"PFI3", kLarge}});
    EXPECT_EQ(getFilters(), (tFilters{{kFilteredPFI, 3, kLargeFilter}}));
    // After a successful round the same kind of clash is reported as kStatusFilterWidthInUse,
    // whether the first width repeats the committed kLarge or differs from it.
    for (const f64 first : {kLarge, kSmall}) {
        compile({{u"PFI3", first}, {u"PFI3", kMedium}});
        expectError(kStatusFilterWidthInUse,
                    {kItemDevice, kItemTerminal, kItemRequestedValue, kItemCurrentValue}, "PFI3");
    }
    compile({{u"PFI3", kSmall}, {u"PFI4", 1.0}});  // fails for another reason
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
    // No commit comes between the two rounds, and the second asks for another width. It must pass,
    // so requests that were not committed may not bind the next round.
    for (const f64 width : {kLarge, kSmall})
        request({{u"PFI3", width}, {u"PFI3", width}});  // a compile that fails behind the filters
    EXPECT_EQ(takeCode(), 0);
    compile({{u"PFI3", kMedium}, {u"PFI3", kMedium}});
    EXPECT_EQ(getFilters(), (tFilters{{kFilteredPFI, 3, kMediumFilter}}));
}

TEST_P(LineFilter, RefusesWhatTheBoardLacks) {
    // Just below 6.425 us and below 0.125 us: a width is not rounded to the nearest one the board
    // has.
    for (const f64 width : {6.4e-06, 9e-08}) {
        compile({{u"PFI3", width}});
        expectError(kStatusValueOutOfRange, notInList());
    }
    for (const char16_t* terminal :
         {u"XSYN8", GetParam() == "R784" ? u"PFI6" : u"PFI16", u"PFI", u"ai/SampleClock", u""}) {
        compile({{terminal, kSmall}});
        expectError(kStatusLineHasNoFilter, {});
        // With the filter disabled the same terminal is accepted, and no entry is made for it.
        compile({{terminal, kSmall, false}});
        EXPECT_EQ(getFilters(), tFilters());
    }
    compile({{u"PFI3", std::nullopt}});
    expectError(kStatusFilterWidthNotSet, {kItemDevice, kItemAttribute});
    compile({{u"PFI3", kSmall, true, true}});
    expectError(kStatusAttributeNotSupported, {kItemDevice, kItemAttribute});
}

}  // namespace
}  // namespace nTest
