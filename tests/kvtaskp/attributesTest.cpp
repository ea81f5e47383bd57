/*
 * Takes single attributes through setting, range checks, import and export as bytes, and changes
 * under a running task, with a recording task in place of a real one. An attribute keeps what was
 * asked for apart from what it was coerced to, and a new request drops the old coercion and its
 * verified mark. Errors gather in the tStatus2 that is passed along, so a test empties it before
 * it goes on.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "kvtaskp/attributeNames.h"
#include "kvtaskp/tReport.h"
#include "support/items.h"
#include "support/tRecordingTask.h"

namespace nKvExpert200 {
namespace {

using namespace nKvAttributes;
using nKvDiag100::tStatus2;

// An id carries the type of its value, so a real id for a u32 attribute already fails to compile.
static_assert(!std::is_constructible_v<tAttribute<u32>, tRealId>);

// The items of a status, as text; it is cleared.
std::u16string takeItems(tStatus2& status, i32 code) {
    const tStatus2 taken = std::exchange(status, {});
    EXPECT_EQ(taken.code, code);
    return taken.getDescription() != nullptr
               ? taken.getDescription()->toString(nKvDiag100::tPlainReportableTranslator(), status)
               : u"";
}

// Goes through the byte form that an import reads: the state first, then the value in the layout
// of T. T follows the argument, so 1000.0 and u32{7} write different types.
template <class T>
void importValue(iAttribute& attribute, u32 state, const T& value, tStatus2& status) {
    nKvBroker100::tBufferObjectWriter writer;
    writer.writeU32(state, nullptr);
    tAttributeSerializationStrategy::write(writer, value, nullptr);
    nKvBroker100::tBufferObjectReader reader(writer.getBytes());
    attribute.importUserDesiredValue(reader, status);
}

template <class T>
auto getAll(const tAttribute<T>& attribute) {
    return std::tuple(attribute.getState(), attribute.getUserValue(), attribute.getCoercedValue(),
                      attribute.isVerified());
}

TEST(Attribute, GoesThroughItsStates) {
    tStatus2 status;
    tAttribute<f64> rate{kSampleClockRate};
    EXPECT_TRUE(rate.isSet(status) && !rate.isDefault(status) && !rate.isUserSet(status));
    rate.setDefault(1000, status);
    // A setter answers true for a change only. setDefault has made the coerced value 1000 too, so
    // 1000 changes nothing and 999 does.
    EXPECT_FALSE(rate.setCoercedValue(1000, status));
    EXPECT_TRUE(rate.setCoercedValue(999, status));
    rate.markVerified(status);
    EXPECT_EQ(getAll(rate), std::tuple(kStateDefault, 1000, 999, true));

    importValue(rate, kStateUserSet, 1000.0, status);  // the same value in another state is a change
    EXPECT_EQ(getAll(rate), std::tuple(kStateUserSet, 1000, 1000, false));
    EXPECT_FALSE(rate.setValue(kStateUserSet, 1000, status));
    EXPECT_TRUE(rate.setValue(kStateExpertSet, 5, status));
    // An import in the expert state does not bring its value along: the 7 is ignored, and the 5
    // gives way to the default 1000.
    importValue(rate, kStateExpertSet, 7.0, status);
    EXPECT_EQ(getAll(rate), std::tuple(kStateDefault, 1000, 1000, false));

    // A u32 does not fit an f64 attribute. The error stays in status, and under it both setters
    // below answer false and change nothing.
    importValue(rate, kStateUserSet, u32{7}, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    EXPECT_FALSE(rate.setCoercedValue(1, status) || rate.setValue(kStateUserSet, 1, status));
    EXPECT_EQ(getAll(rate), std::tuple(kStateDefault, 1000, 1000, false));
}

TEST(Attribute, AListRoundsOrRefuses) {
    // The list is not sorted, so rounding has to go by value and not by position: 3 goes up to 5
    // and down to 2. Past the ends, 60 gives 50 and 0 gives 0.5.
    static constexpr f64 kValues[]{10, 0.5, 2, 5, 50};
    static constexpr tDiscreteRangeFlyweight<f64> kUp{kValues, 5, kRoundUp}, kDown{kValues, 5, kRoundDown},
        kExact{kValues, 5};
    tStatus2 status;
    tAttribute<f64> high{kAIRangeHigh};
    for (const auto& [range, asked, coerced] :
         {std::tuple(&kUp, 3.0, 5.0), {&kUp, 60, 50}, {&kDown, 3, 2}, {&kDown, 0, 0.5}, {&kExact, 5, 5}}) {
        high.attachRange(range, status);
        high.setValue(kStateUserSet, asked, status);
        high.setCoercedValue(-1, status);
        high.markVerified(status);
        // Drops the -1 and the verified mark but not the rounding by the range, so 3 under kUp
        // reads 5 again.
        high.forgetCoercion(status);
        EXPECT_EQ(getAll(high), std::tuple(kStateUserSet, asked, coerced, false));
    }
    high.setValue(kStateUserSet, 3, status);
    EXPECT_EQ(takeItems(status, kStatusValueOutOfRange),
              u"Property: 6165; Requested value: 3; Allowed values: 10, 0.5, 2, 5, 50");
    high.attachRange(&kUp, status);
    // Even a rounding list refuses NaN, which has no neighbour to go to. The 5 from the last round
    // of the loop outlives both refusals.
    high.setValue(kStateUserSet, std::nan(""), status);
    EXPECT_EQ(status.code, kStatusValueOutOfRange);
    EXPECT_EQ(getAll(high), std::tuple(kStateUserSet, 5, 5, false));
}

TEST(Attribute, AContinuousRangeHoldsItsEnds) {
    static constexpr tContinuousRangeFlyweight<f64> kRange{-10, HUGE_VAL};
    static constexpr tContinuousRangeFlyweight<u32> kDivisors{2, 100};
    tStatus2 status;
    tAttribute<f64> level{kStartTriggerLevel};
    level.attachRange(&kRange, status);
    EXPECT_TRUE(level.setValue(kStateUserSet, -10, status) &&
                level.setValue(kStateUserSet, HUGE_VAL, status));
    // NaN compares false with both ends, so a check that only looks for values beyond them would
    // let it in.
    level.setValue(kStateUserSet, std::nan(""), status);
    takeItems(status, kStatusValueOutOfRange);

    tAttribute<u32> divisor{kSampleClockDivisor};
    divisor.attachRange(&kDivisors, status);
    divisor.setValue(kStateUserSet, 101, status);
    EXPECT_EQ(takeItems(status, kStatusValueOutOfRange),
              u"Property: 6379; Requested value: 101; Maximum: 100; Minimum: 2");
    EXPECT_EQ(divisor.getState(), kStateNeverSet);
}

TEST(Attribute, ATextTakesTheSpellingOfItsListAndSurvivesALackOfMemory) {
    static constexpr const char16_t* kSources[]{u"_external_channel", u"_ground"};
    static constexpr tDiscreteRangeFlyweight<const char16_t*> kRange{kSources, 2};
    tStatus2 status;
    tAttribute<tName> source{kAIInputSource};
    source.attachRange(&kRange, status);
    // The match ignores case and getValue gives the spelling of the list, but the user value stays
    // _GROUND as asked.
    source.setValue(kStateUserSet, u"_GROUND", status);
    EXPECT_EQ(source.getValue(status).str(), u"_ground");
    EXPECT_FALSE(source.setCoercedValue(u"_Ground", status));
    source.setValue(kStateUserSet, u"sky", status);
    EXPECT_EQ(takeItems(status, kStatusValueOutOfRange),
              u"Property: 8600; Requested value: sky; Allowed values: _external_channel, _ground");
    // The setter needs more than two allocations, so each of these limits stops it at another one,
    // and the old text must survive every time.
    for (const u32 allowed : {0, 1, 2}) {
        const nKvHostSim::tAllocationLimit limit(allowed);
        source.setValue(kStateUserSet, kSources[0], status);
        EXPECT_EQ(std::exchange(status, {}).code, kStatusNoMemory);
        EXPECT_EQ(source.getUserValue().str(), u"_GROUND");
    }
}

TEST(Attribute, ListsTravelWhole) {
    tStatus2 status;
    tAttribute<std::vector<tName>> from{kSampleClockDestinations}, to{kSampleClockDestinations};
    from.setValue(kStateUserSet, {u"PFI0", u""}, status);
    from.setCoercedValue({u"/Dev1/PFI0"}, status);
    nKvBroker100::tBufferObjectWriter writer;
    from.exportUserDesiredValue(writer, status);
    nKvBroker100::tBufferObjectReader reader(writer.getBytes());
    // An export begins with the id, which an import does not expect, so it is taken off first. Of
    // the values only the asked list travels, with its empty name; the coerced /Dev1/PFI0 stays
    // behind.
    EXPECT_EQ(reader.readI32(nullptr), kSampleClockDestinations);
    to.importUserDesiredValue(reader, status);
    EXPECT_EQ(to.getValue(status), from.getUserValue());
    EXPECT_EQ(castToAttribute<f64>(&to, status), nullptr);
    EXPECT_EQ(status.code, kStatusWrongClass);
}

// One object plays all three roles, and runs counts commits and retrievals alike. A commit sets
// the coerced value before it raises code, so a failing one leaves something to undo.
struct tCountingStrategy : iAttributeCommittalStrategy, iAttributeRetrievalStrategy, iAttributeObserver {
    u32 commit(iAttribute& attribute, tStatus2& status) override {
        retrieveAttributeValue(attribute, status);
        raise(status, code);
        return 0;
    }
    void retrieveAttributeValue(iAttribute& attribute, tStatus2& status) override {
        castToAttribute<f64>(&attribute)->setCoercedValue(++runs, status);
    }
    void userValueImported(iAttribute&, tStatus2&) override { ++imports; }

    i32 code = 0;
    u32 runs = 0, imports = 0;
};

TEST(Attribute, ARunningTaskTakesAChangeOnlyThroughAStrategy) {
    tStatus2 status;
    nTest::tRecordingTask task;
    tCountingStrategy strategy;
    tAttributeObservable<f64> rate{kSampleClockRate};
    rate.setOwner(&task);
    rate.setObserver(&strategy);
    rate.setDefault(1000, status);
    task.isRunning = true;
    // Without a committal strategy a running task refuses even the return to the default state, in
    // which the attribute already is.
    for (const u32 state : {kStateUserSet, kStateDefault}) {
        importValue(rate, state, 5.0, status);
        EXPECT_EQ(takeItems(status, kStatusNotWhileRunning), u"Property: 4932");
    }

    rate.setCommittalStrategy(&strategy);
    importValue(rate, kStateUserSet, 5.0, status);
    rate.markVerified(status);
    EXPECT_EQ(getAll(rate), std::tuple(kStateUserSet, 5, 1, true));
    // The two failing commits set the coerced value to 2 and 3 on their way, yet 5, 1 and the
    // verified mark must be back afterwards.
    strategy.code = -1;
    for (const u32 state : {kStateUserSet, kStateDefault}) {
        importValue(rate, state, 6.0, status);
        takeItems(status, -1);
        EXPECT_EQ(getAll(rate), std::tuple(kStateUserSet, 5, 1, true));
    }
    // Three runs are one good commit and two failed ones. The observer hears only of the import
    // that was accepted.
    EXPECT_EQ(std::pair(strategy.runs, strategy.imports), std::pair(3u, 1u));

    rate.setRetrievalStrategy(&strategy);
    // With a retrieval strategy each read asks again, so the counter goes on from 3.
    EXPECT_EQ(rate.getValue(status), 4);
    EXPECT_EQ(rate.getValue(status), 5);
}

TEST(Report, KeepsItsItemsInOrderAndKnowsEnumerations) {
    tStatus2 status;
    tAttribute<i32> mode{kSampleMode};
    mode.setDefault(kFinite, status);
    raise(status, -1, tReport().attribute(mode).newLine().property(kSampleClockRate, 0.5));
    const auto* report = nKvBroker100::castTo<nKvDiag100::tStatus2Description>(status.getDescription());
    std::vector<u32> numbers;
    for (const nKvDiag100::tReportItem& item : report->getReportItems())
        numbers.push_back(item.number);
    EXPECT_EQ(numbers, (std::vector<u32>{43, 83, 166, 83}));
    EXPECT_EQ(report->findReportItem<nKvDiag100::tEnumPropertyReportable>(kItemValue)->getValue(), kFinite);
}

}  // namespace
}  // namespace nKvExpert200
