/*
 * Runs the lookups that turn a range, channel name, terminal or attribute code into a table entry
 * or index, then the algorithm that filters ranges by constraints. The helpers board and frontEnd
 * fetch real descriptors by product ID, so the expected values depend on those tables. The tests
 * tell a quiet miss, which gives null and leaves the status at zero, from one that sets an error.
 * The algorithm needs its keys and indices set before compute, and its result is read afterwards.
 */
#include "kvvarorlp/boards/boardLookups.h"

#include <gtest/gtest.h>

#include "kvhostp/hostMemory.h"
#include "kvtaskp/attributeNames.h"
#include "kvvarorlp/boards/channelCodes.h"
#include "kvvarorlp/boards/productIDs.h"
#include "kvvarorlp/boards/tAIFrontEndIntervalConstraintAlgorithm.h"
#include "kvvarorlp/statusHelpers.h"

using namespace nSylRLP100;

namespace {

const tBoardDescriptor& board(u32 productID) {
    tStatus2 status;
    return *findBoardDescriptor(productID, status);
}

const tAIFrontEndCaps& frontEnd(u32 productID) {
    return *board(productID).aiRecord->converter->frontEnd;
}

}  // namespace

TEST(boardLookups, aRangeGivesItsCodes) {
    struct tCase {
        u32 productID;
        tScaledRange range;
        u16 gainCode;
    };
    for (const tCase& c : {tCase{nProductID::kPXIe_R754, {{-10'000, -3}, {10'000, -3}}, 0},
                           {nProductID::kPCI_R784, k1V, 3},
                           {nProductID::kPCI_R740, k20V, 11},
                           {nProductID::kPXI_R745, k200mV, 6},
                           {nProductID::kPCI_R773, k5V, 2},
                           {nProductID::kPXI_R763, k1250mV, 1}}) {
        tStatus2 status;
        // 99 is a start value that no successful case expects, so a lookup that writes nothing is
        // noticed. auxCode must become 0xFFFF for all these ranges.
        u16 gainCode = 99, auxCode = 99;
        findRangeCodes(frontEnd(c.productID), &c.range, gainCode, auxCode, status);
        EXPECT_EQ(gainCode, c.gainCode);
        EXPECT_EQ(auxCode, 0xFFFF);
        const tScaledRange* supported = findSupportedRange(frontEnd(c.productID), &c.range, status);
        // c.range is a copy, so the match must be by value, and the pointer returned must be the
        // table's range and not the caller's.
        EXPECT_TRUE(rangesEqual(supported, &c.range, status) && supported != &c.range);
        EXPECT_EQ(status.code, 0);
    }
    // A null range and a range this board lacks give different errors. In both cases
    // findSupportedRange returns the address of kNoRange, not null, and gainCode keeps its 99.
    for (const auto& [range, code] :
         {std::pair<const tScaledRange*, i32>{nullptr, kStatusRangeMissing}, {&k50V, kStatusInconsistent}}) {
        tStatus2 codes, supported;
        u16 gainCode = 99, auxCode = 99;
        findRangeCodes(frontEnd(nProductID::kPXIe_R754), range, gainCode, auxCode, codes);
        EXPECT_EQ(findSupportedRange(frontEnd(nProductID::kPXIe_R754), range, supported), &kNoRange);
        EXPECT_EQ(codes.code, code);
        EXPECT_EQ(supported.code, code);
        EXPECT_EQ(gainCode, 99);
    }
}

TEST(boardLookups, inputsAreFoundByNameAndTerminal) {
    tStatus2 status;
    const tPhysicalChannelDescriptor& channels = *board(nProductID::kPCI_R740).routingRecord;
    // AI3 finds the fourth input whatever its letter case, while ai4 is past the board's 4 inputs
    // and an output name is not found; neither miss is an error.
    EXPECT_EQ(findPhysicalChannelRecord(channels, u"AI3", status), &channels.aiChannels[3]);
    EXPECT_EQ(findPhysicalChannelRecord(channels, u"ai4", status), nullptr);
    EXPECT_EQ(findPhysicalChannelRecord(channels, u"ao0", status), nullptr);
    EXPECT_EQ(status.code, 0);

    const auto pins = channels.aiPins, isolatedPins = board(nProductID::kPCI_R784).routingRecord->aiPins;
    for (i32 terminal = -1; terminal <= 16; ++terminal) {
        EXPECT_EQ(findPinRecord(pins, terminal) != nullptr, terminal >= 0 && terminal < 16) << terminal;
        // Clearing bit 3 folds 8 to 11 onto 0 to 3, so those eight terminals have pins. Terminal 4
        // stays 4 and 12 becomes 4, both refused; -1 becomes -9 and is refused as negative.
        EXPECT_EQ(findPinRecord(isolatedPins, terminal) != nullptr,
                  (terminal & ~8) >= 0 && (terminal & ~8) < 4)
            << terminal;
    }
    EXPECT_EQ(findPinRecord({}, 0), nullptr);
}

TEST(boardLookups, acceptedCoefficientsBelongToRangesAndModes) {
    tStatus2 status;
    const tCalRanges* ranges = board(nProductID::kPXIe_R754).calRecord->ranges;
    const auto* entry = findCalRangeEntry(ranges, &k2V, status);
    ASSERT_NE(entry, nullptr);
    EXPECT_EQ(entry->limits[1].nominal, 0.0000616455078125);
    EXPECT_EQ(findCalRangeEntry(ranges, &k50V, status), nullptr);
    EXPECT_EQ(findCalRangeEntry(ranges, nullptr, status), nullptr);
    EXPECT_NE(findCalRangeEntryById(ranges, 0, status), nullptr);
    EXPECT_EQ(findCalRangeEntryById(ranges, -1, status), nullptr);
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ(findCalRangeEntry(nullptr, &k2V, status), nullptr);
    EXPECT_EQ(status.code, kStatusObjectMissing);
    EXPECT_EQ(status.getLine(), 30);
}

TEST(channelCodes, indicesAndCodesAgree) {
    tStatus2 status;
    for (u32 index = 0; index < 4; ++index)
        EXPECT_EQ(findTerminalConfigurationIndex(terminalConfigurationCode(index, status), status), index);
    EXPECT_EQ(usageTypeCode(0, status), 1000010134);
    EXPECT_EQ(usageTypeCode(31, status), 1200010420);
    EXPECT_EQ(usageTypeCode(32, status), 1300010421);
    // The channel type takes part in the search: kMeasureVoltage is 8 for an analog input and 15
    // for an analog output.
    EXPECT_EQ(findUsageTypeIndex(nKvAttributes::kAnalogInput, nKvAttributes::kMeasureVoltage, status), 8u);
    EXPECT_EQ(findUsageTypeIndex(nKvAttributes::kAnalogOutput, nKvAttributes::kMeasureVoltage, status), 15u);
    EXPECT_EQ(findUsageTypeIndex(nKvAttributes::kCounterOutput, nKvAttributes::kCOUsage10269, status), 30u);
    EXPECT_EQ(bridgeConfigurationIndex(nKvAttributes::kBridgeConfiguration10228, status), 3u);
    EXPECT_EQ(bridgeConfigurationIndex(1, status), 4u);
    EXPECT_EQ(status.code, 0);

    // Runs the lookup twice with the same expected answer: a warning of 3 must be replaced by
    // kStatusUnknownIndex, while an earlier error of -1 must stay.
    const auto failsWith = [](auto answer, auto lookup) {
        tStatus2 warned;
        warned.code = 3;
        EXPECT_EQ(lookup(warned), answer);
        EXPECT_EQ(warned.code, kStatusUnknownIndex);
        tStatus2 failed;
        failed.code = -1;
        EXPECT_EQ(lookup(failed), answer);
        EXPECT_EQ(failed.code, -1);
    };
    failsWith(0, [](tStatus2& s) { return terminalConfigurationCode(4, s); });
    failsWith(0, [](tStatus2& s) { return usageTypeCode(33, s); });
    failsWith(5u, [](tStatus2& s) { return findTerminalConfigurationIndex(1, s); });
    failsWith(33u, [](tStatus2& s) {
        return findUsageTypeIndex(nKvAttributes::kAnalogInput, nKvAttributes::kDigitalInputUsage, s);
    });
}

TEST(tAIFrontEndIntervalConstraintAlgorithm, constraintsNarrowTheRanges) {
    using tRanges = std::vector<const tScaledRange*>;
    static constexpr const tScaledRange* kAll[] = {&k10V, &k5V, &k2V};
    const tRanges all{&k10V, &k5V, &k2V}, without5V{&k10V, &k2V}, only5V{&k5V};
    // A constraint holds a kind, a range, a key and a further index. Kinds 0 to 4, 10 and 11 drop
    // the range on a match; kinds 5 to 9 keep only that range. Kind 0 with key 3 drops k5V, but
    // with key 11 it matches nothing and all three stay.
    struct tCase {
        std::vector<tIntervalConstraint> constraints;
        tRanges expected;
        i32 code = 0;
    };
    // The channel is ai3: keys 3 and 11; terminal configuration 1, usage 8, bridge 2.
    const std::vector<tCase> cases{
        {{}, all},
        {{{0, &k5V, 3, 0}}, without5V},
        {{{0, &k5V, 11, 0}}, all},
        {{{1, &k5V, 11, 0}}, without5V},
        {{{2, &k5V, 1, 0}}, without5V},
        {{{3, &k5V, 3, 1}}, without5V},
        {{{3, &k5V, 3, 2}}, all},
        {{{4, &k5V, 11, 1}}, without5V},
        {{{5, &k5V, 3, 0}}, only5V},
        {{{6, &k5V, 11, 0}}, only5V},
        {{{7, &k5V, 1, 0}}, only5V},
        {{{8, &k5V, 3, 1}}, only5V},
        {{{9, &k5V, 11, 1}}, only5V},
        {{{9, &k5V, 11, 0}}, all},
        {{{10, &k5V, 8, 0}}, without5V},
        {{{11, &k5V, 2, 0}}, without5V},
        {{{0, &k5V, 3, 0}, {5, &k5V, 3, 0}}, {}},
        {{{5, &k5V, 3, 0}, {6, &k2V, 11, 0}}, {}},
        {{{0, &k5V, 3, 0}, {12, &k2V, 3, 0}, {0, &k10V, 3, 0}}, without5V, kStatusInconsistent},
    };
    for (std::size_t n = 0; n < cases.size(); ++n) {
        const tAIRangeTable table{kAll, {}, cases[n].constraints};
        tStatus2 status;
        tAIFrontEndIntervalConstraintAlgorithm algorithm(table);
        algorithm.setKeys(board(nProductID::kPCI_R740).routingRecord->aiChannels[3], status);
        algorithm.setTerminalIndex(1, status);
        algorithm.setUsageIndex(8, status);
        algorithm.setBridgeIndex(2, status);
        algorithm.compute(status);
        // Constraints combine, so keeping only k5V and then only k2V leaves none. An error stops
        // the work: in the last case k5V is dropped, kind 12 sets kStatusInconsistent, and the
        // later constraint on k10V is not applied, so k10V stays.
        EXPECT_EQ(algorithm.getAllowedRanges(), cases[n].expected) << n;
        EXPECT_EQ(status.code, cases[n].code) << n;
    }

    tStatus2 status;
    const tAIRangeTable table{kAll, {}, {}};
    tAIFrontEndIntervalConstraintAlgorithm algorithm(table);
    // Declared after the algorithm, so that construction can still allocate; compute then meets
    // the limit of zero and must report kStatusNoMemory instead of throwing.
    const nKvHostSim::tAllocationLimit limit(0);
    algorithm.compute(status);
    EXPECT_EQ(status.code, kStatusNoMemory);
}
