// What no model has yet: several references, offsets, unipolar and fixed ranges, external sources.
#include "kvtaskp_task/task.h"
#include "kvvarox/ao/committalStrategies.h"
#include "kvvarox/ao/tAORefactorDeviceExpert.h"
#include "support/expertRig.h"
#include "support/loadedModule.h"
#include "support/tWitnessedTask.h"

namespace nExpertRig {
namespace {

using nSylP100::tDACPolarity, nSylP100::tDACSource;
using nSylRLP100::tAOCapabilityRecord;

constexpr f64 kReferences[]{1, 2, 5, 10}, kOffsets[]{0, 5};
constexpr std::string_view kSources[]{"APFI0", "ao0", "ao1"};
constexpr nSylRLP100::tAOFixedRangeRecord kFixedRange{true, 0, 10};

enum tFeature : u32 { kPlain = 0, kUnipolar = 1, kFixed = 2, kExternal = 4 };

// Its ao1, whose attributes take any value.
struct tMadeUpOutput {
    explicit tMadeUpOutput(u32 features) {
        record.internalReferences = features & kFixed ? std::span(kReferences).last(1) : kReferences;
        record.internalOffsets = kOffsets;
        record.isUnipolarCapable = features & kUnipolar;
        record.unipolarRange = {10, 0};
        record.fixedRange = features & kFixed ? &kFixedRange : nullptr;
        if (features & kExternal) {
            record.externalRange = {11, -11};
            record.externalReferenceSources = record.externalOffsetSources = kSources;
        }
        board.aoRecord = &record;
        channel.emplace(device, retriever, u"out", u"ao1", 1, nullptr, nullptr, status);
        task.channels[u"out"] = &*channel;
    }

    template <class T>
    tAttribute<T>& find(nKvExpert200::tAttributeId<T> id) {
        return *castToAttribute<T>(channel->queryChannelAttributePtr(id, status));
    }
    template <class T>
    void set(nKvExpert200::tAttributeId<T> id, const std::type_identity_t<T>& value) {
        find(id).attachRange(nullptr, nullptr);
        find(id).setValue(kStateUserSet, value, status);
    }
    i32 verify() {
        channel->verifyChannel(status);
        return std::exchange(status, {}).code;
    }
    i32 getCode(f64 volts) {
        u32 count = 0;
        std::array<u8, 2> frame{};
        channel->configureOutputScaling(1, 0, status);
        channel->getScaledOutputExpression(count, status)->evaluate(volts, frame, status);
        return frame[0] | frame[1] << 8;
    }

    tStatus2 status;
    nSylRLP100::tBoardDescriptor board = findBoard("PXIe-R754");
    tAOCapabilityRecord record = *board.aoRecord;
    const tStoredDevice stored{board};
    tKeepingTask task;
    const std::unique_ptr<nKvRoute220::iTerminalUtilities> terminals =
        nKvRoute220::tTerminalUtilitiesFactory::createTerminalUtilities(0, u"", status);
    const tAOBoard device{&task, terminals.get(), &board, kDevice, u"Dev1"};
    tDummyAOCalibrationDataRetriever retriever;
    std::optional<tAORefactorChannelExpert> channel;
};

struct tRangeCase {
    u32 features;
    struct {
        f64 minimum, maximum;
        std::optional<f64> reference, low, high, offset;
    } given;
    i32 code;
    struct tOutcome {
        f64 minimum, maximum, reference, low, high;
        tDACPolarity polarity;
        tDACSource referenceSource, offsetSource;
        bool operator==(const tOutcome&) const = default;
    } outcome = {};
};

constexpr std::nullopt_t _ = std::nullopt;
constexpr tDACPolarity kUni = nSylP100::kDACUnipolar, kBi = nSylP100::kDACBipolar;
constexpr tDACSource k10V = nSylP100::kDACSource10V, k5V = nSylP100::kDACSource5V,
                     k2V = nSylP100::kDACSource2V, k1V = nSylP100::kDACSource1V,
                     kGround = nSylP100::kDACSourceGround;
// clang-format off
const tRangeCase kRangeCases[]{
    //                   limits    ref  low high offset        limits   ref  low high  DAC record
    // Nothing given: the narrowest range that holds the limits.
    {kPlain,            {  0,   0,   _,   _,  _,  _}, 0,      { 0,   0,  1,  -1,  1, kBi,  k1V,  kGround}},
    {kPlain,            { -3,   1,   _,   _,  _,  _}, 0,      {-3,   1,  5,  -5,  5, kBi,  k5V,  kGround}},
    {kUnipolar,         {  0,   4,   _,   _,  _,  _}, 0,      { 0,   4,  5,   0,  5, kUni, k5V,  kGround}},
    {kUnipolar,         { -1,   2,   _,   _,  _,  _}, 0,      {-1,   2,  2,  -2,  2, kBi,  k2V,  kGround}},
    {kUnipolar,         { -1,   2,   _,   0,  _,  _}, 0,      { 0,   2, 10,   0, 10, kUni, k10V, kGround}},
    {kUnipolar | kFixed,{  1,   2,   _,   _,  _,  _}, 0,      { 1,   2, 10,   0, 10, kUni, k10V, kGround}},
    {kUnipolar | kFixed,{ -1,   2,   _,   _,  _,  _}, kStatusValueOutOfRange},
    // The reference.
    {kPlain,            { -8,   8,   5,   _,  _,  _}, 0,      {-5,   5,  5,  -5,  5, kBi,  k5V,  kGround}},
    {kPlain,            {  1,   8,   5,   _,  _,  _}, kStatusLimitsNeedOtherReferenceOrOffset},
    {kPlain,            { -8,   1,   5,  -1,  1,  _}, 0,      {-5,   1,  5,  -5,  5, kBi,  k5V,  kGround}},
    {kUnipolar,         {  0,   2,   5,   _,  _,  _}, 0,      { 0,   2,  5,   0,  5, kUni, k5V,  kGround}},
    {kUnipolar,         { -1,   2,   5,   _,  _,  _}, 0,      {-1,   2,  5,  -5,  5, kBi,  k5V,  kGround}},
    {kUnipolar,         {  0,   2,   5,   0,  _,  _}, 0,      { 0,   2,  5,   0,  5, kUni, k5V,  kGround}},
    {kPlain,            {  0,   1,   3,   _,  _,  _}, kStatusValueOutOfRange},
    {kPlain,            {  0,   1,   2,   _,  3,  _}, kStatusValueOutOfRange},
    {kPlain,            {  0,   1,   2,  -3,  _,  _}, kStatusValueOutOfRange},
    {kPlain,            { -9,  -5,   5,   _,  _,  _}, kStatusLimitsNeedOtherReference},
    {kExternal,         { -9,  -5,   5,   _,  _,  _}, kStatusLimitsNeedOtherReferenceOrOffset},
    {kUnipolar | kFixed,{  0,   1,  10,   _, 11,  _}, kStatusValueOutOfRange},
    // The ends of the range.
    {kUnipolar,         {  0,   1,   _,   0,  3,  _}, 0,      { 0,   1,  5,   0,  5, kUni, k5V,  kGround}},
    {kPlain,            {  0,   1,   _,  -3,  1,  _}, 0,      { 0,   1,  5,  -5,  5, kBi,  k5V,  kGround}},
    {kPlain,            {  0,   1,   _,   _,  2,  _}, 0,      { 0,   1,  2,  -2,  2, kBi,  k2V,  kGround}},
    {kPlain,            {  0,   1,   _,  -2,  _,  _}, 0,      { 0,   1,  2,  -2,  2, kBi,  k2V,  kGround}},
    {kPlain,            {  0,   1,   _,   _, 11,  _}, kStatusValueOutOfRange},
    {kUnipolar | kFixed,{  0,   1,   _,   0,  3,  _}, 0,      { 0,   1, 10,   0, 10, kUni, k10V, kGround}},
    {kUnipolar | kFixed,{  0,   1,   _,   _,  3,  _}, 0,      { 0,   1, 10,   0, 10, kUni, k10V, kGround}},
    {kUnipolar | kFixed,{  0,   1,   _,  -3,  3,  _}, kStatusValueOutOfRange},
    {kPlain,            {  4,   6,   _,   _,  2,  _}, kStatusLimitsNeedOtherRangeOrOffset},
    {kPlain,            { -6,  -4,   _,   _,  2,  _}, kStatusLimitsNeedOtherRange},
    {kExternal,         { -6,  -4,   _,   _,  2,  _}, kStatusLimitsNeedOtherRangeOrOffset},
    // The offset.
    {kPlain,            {  4,   7,   _,   _,  _,  5}, 0,      { 4,   7,  2,  -2,  2, kBi,  k2V,  k5V}},
    {kUnipolar,         {  5,   7,   _,   _,  _,  5}, 0,      { 5,   7,  2,   0,  2, kUni, k2V,  k5V}},
    {kPlain,            {  0,   9,   2,   _,  _,  5}, 0,      { 3,   7,  2,  -2,  2, kBi,  k2V,  k5V}},
    {kUnipolar,         {  5,   6,   2,   _,  _,  5}, 0,      { 5,   6,  2,   0,  2, kUni, k2V,  k5V}},
    {kPlain,            {  0,   1,   _,   _,  _,  3}, kStatusValueOutOfRange},
    {kPlain,            { -6,   1,   _,   _,  _,  5}, kStatusLimitsNeedOtherOffset},
    {kExternal,         { -6,   1,   _,   _,  _,  5}, kStatusLimitsNeedOtherOffsetOrReference},
    {kPlain,            {  7,   9,   2,   _,  _,  5}, kStatusLimitsAgainstReferenceAndOffset},
    {kPlain,            {  7,   9,   _,   _,  2,  5}, kStatusLimitsAgainstRangeAndOffset},
};
// clang-format on

TEST(MadeUpOutput, WhatIsLeftOpenFollowsFromWhatIsGiven) {
    for (const tRangeCase& row : kRangeCases) {
        SCOPED_TRACE("row " + std::to_string(&row - kRangeCases));
        tMadeUpOutput output(row.features);
        const auto& [minimum, maximum, reference, low, high, offset] = row.given;
        output.set(kAOMinimum, minimum);
        output.set(kAOMaximum, maximum);
        for (const auto& [id, value] : {std::pair{kAOReferenceValue, reference},
                                        {kAORangeLow, low},
                                        {kAORangeHigh, high},
                                        {kAOOffsetValue, offset}})
            if (value)
                output.set(id, *value);
        EXPECT_EQ(output.verify(), row.code);
        if (row.code != 0)
            continue;
        const auto get = [&](auto id) { return output.find(id).getCoercedValue(); };
        const nSylP100::tAODACChannelRecord record = output.channel->getDACChannelRecord({}).record;
        EXPECT_EQ((tRangeCase::tOutcome{get(kAOMinimum), get(kAOMaximum), get(kAOReferenceValue),
                                        get(kAORangeLow), get(kAORangeHigh), record.polarity,
                                        record.referenceSource, record.offsetSource}),
                  row.outcome);
    }
}

TEST(MadeUpOutput, AUnipolarRangeHasUnsignedCodesAndLeavesNothingBehind) {
    tMadeUpOutput output(kUnipolar);
    output.set(kAOMaximum, 5);
    ASSERT_EQ(output.verify(), 0);
    EXPECT_EQ(output.getCode(3.75), 49152);
    EXPECT_EQ(output.getCode(5), 65535);
    output.set(kAOMinimum, -10);
    EXPECT_EQ(output.channel->scaleReverse(10, 0, nKvExpert200::kNotClamped, nullptr, output.status), 32768);
    EXPECT_EQ(output.channel->scaleForward(1, 0, nKvExpert200::kNotClamped, nullptr, output.status),
              0.00030517578125);
    EXPECT_EQ(output.getCode(-5), 65536 - 16384);
}

TEST(MadeUpOutput, AnExternalSourceIsATerminalOfThisBoardButNotItsOwnOutput) {
    struct tCase {
        const char16_t *requested, *coerced;
        i32 source;
    };
    constexpr tCase kCases[]{{u"apfi0", u"/Dev1/APFI0", 3}, {u"/Dev1/APFI0", u"/Dev1/APFI0", 3},
                             {u"ao0", u"Dev1/ao0", 8},      {u"Dev1/ao0", u"Dev1/ao0", 8},
                             {u"ao1", nullptr, 0},          {u"APFI1", nullptr, 0},
                             {u"Dev2/ao0", nullptr, 0},     {u"", nullptr, 0}};
    for (const bool isOffset : {false, true}) {
        tMadeUpOutput output(kExternal);
        const auto terminal = isOffset ? kAOExternalOffsetSource : kAOExternalReferenceSource;
        const auto value = isOffset ? kAOOffsetValue : kAOReferenceValue;
        output.set(isOffset ? kAOOffsetSource : kAOReferenceSource, kSourceSelectionExternal);
        EXPECT_EQ(output.verify(), kStatusExternalValueNotSet);
        output.set(value, 3.3);
        for (const tCase& row : kCases) {
            SCOPED_TRACE(&row - kCases);
            output.set(terminal, row.requested);
            output.channel->verifyChannel(output.status);
            if (row.coerced == nullptr) {
                EXPECT_EQ(getItemValues<std::u16string>(output.status, kItemAllowedValues),
                          (std::vector<std::u16string>{u"/Dev1/APFI0", u"Dev1/ao0"}));
                EXPECT_EQ(output.verify(), kStatusValueOutOfRange);
                continue;
            }
            ASSERT_EQ(output.status.code, 0);
            const nSylP100::tAODACChannelRecord record = output.channel->getDACChannelRecord({}).record;
            EXPECT_EQ(isOffset ? record.offsetSource : record.referenceSource, row.source);
            EXPECT_EQ(output.find(terminal).getCoercedValue(), row.coerced);
        }
        output.set(terminal, u"APFI0");
        output.set(value, 11.5);
        EXPECT_EQ(output.verify(), kStatusValueOutOfRange);
    }
}

TEST(MadeUpOutput, TheOptionForProgrammedIORefusesTheOtherMechanisms) {
    tMadeUpOutput output(kPlain);
    output.set(kAOChannelAttribute6287, 1);
    EXPECT_EQ(output.verify(), 0);
    output.set(kAOTransferMechanism, kDMA);
    EXPECT_EQ(output.verify(), kStatusOutputOptionNeedsProgrammedIO);
}

TEST(MadeUpOutput, DACsThatAnswerAQueryAreNamedOnce) {
    struct tAnsweringTask : nTest::tRecordingTask {
        void controlPrimitive(const nKvRt100::tControlOperation& operation, nKvRt100::iControlParameterBlock*,
                              nKvRt100::iControlParameterBlock* out, tStatus2& status) override {
            out->writeU32(operation.controlCode == 259 ? 0 : 1, &status.code);
            out->writeU32(4, &status.code);
        }
    } answering;
    tStatus2 status;
    const tStoredDevice stored{findBoard("PCI-R740")};
    nKvExpert200::tTask host(u"", status);
    nTest::tWitnessedTask task;
    task.task = &host;
    tAODeviceExpert expert;
    expert.initialize(&task, stored.handle, status);
    task.task = &answering;

    const auto create = [&](const tName& name, const tName& output) {
        const std::vector<tPhysicalChannelConfiguration> levels{{kDevice, {output}, {}, u"Dev1"}};
        expert.createChannel(name, {levels, 0}, status);
        return std::exchange(status, {}).code;
    };
    ASSERT_EQ(create(u"first", u"AO1"), 0);
    EXPECT_EQ(create(u"none", u"ao2"), kStatusNoSuchChannel);
    ASSERT_EQ(create(u"second", u"ao0"), 0);

    const auto read = [&]<class T>(nKvExpert200::tAttributeId<T> id) {
        return castToAttribute<T>(expert.queryDeviceAttributePtr(id, status))->getValue(status);
    };
    EXPECT_EQ(read(kAOFirstDACQuery), 4u);
    EXPECT_EQ(read(kAOSecondDACQuery), 5u);
    EXPECT_EQ(read(kAOFirstDACQueryChannels), std::vector<tName>{u"second"});
    EXPECT_EQ(read(kAOSecondDACQueryChannels), (std::vector<tName>{u"first", u"second"}));
    EXPECT_EQ(status.code, 0);
    EXPECT_TRUE(read(kAOFirstDACQueryChannels).empty());
    EXPECT_EQ(status.code, kStatusListNotPrepared);
}

TEST(GroundSwitch, WhatDidNotArriveIsSentAgain) {
    struct tFailingTask : nTest::tRecordingTask {
        void controlPrimitive(const nKvRt100::tControlOperation& operation,
                              nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                              tStatus2& status) override {
            tRecordingTask::controlPrimitive(operation, in, out, status);
            setCode(&status.code, std::exchange(result, 0));
        }
        i32 result = 0;
    } task;
    tGroundDACReferenceCommittalStrategy strategy;
    strategy.configure(&task, 4, true);
    tAttribute<u32> isGrounded{kAOGroundReference};
    isGrounded.setCommittalStrategy(&strategy);
    const auto commit = [&](u32 value) {
        tStatus2 status;
        isGrounded.commitValue(kStateUserSet, value, status);
        return status.code;
    };
    EXPECT_EQ(commit(0), kStatusControlNotAllowedNow);
    task.isRunning = true;
    EXPECT_EQ(commit(0), 0);
    EXPECT_EQ(commit(0), 0);
    task.result = kStatusInconsistent;
    EXPECT_EQ(commit(1), kStatusInconsistent);
    EXPECT_EQ(commit(1), 0);
    EXPECT_EQ(task.journal, "control 258 4, control 257 4, control 257 4, ");
}

}  // namespace
}  // namespace nExpertRig
