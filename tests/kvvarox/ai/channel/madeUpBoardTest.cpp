/*
 * Builds front ends that the descriptor table does not offer, by changing the tables and flags of
 * a tDigitizerRig before the channels that use them are added, and checks how channels and
 * digitizer act on them. tMultiplexed, tChangeable and tExcited hold the setups that several cases
 * share. The rig refers to the tables it is given, so they are declared before it or as constants
 * that outlive it. In tChangeable the task counts as running once the compile is done; from then
 * on a changed attribute goes out as a control, and rig.task.controlResult decides whether the
 * change holds.
 */
#include "support/tDigitizerRig.h"

// What no model has so far.
namespace {

using namespace nExpertRig;
using nKvExpert200::queryTowardsParent;

struct tMultiplexed : tDigitizerRig {
    tMultiplexed() : tDigitizerRig("PCI-R745") {
        frontEnd.isMultiplexed = true;
        // Few enough entries for a handful of channels to exceed them.
        frontEnd.maximumScanEntries = 2;
    }
};

TEST(MultiplexedBoard, RunsOfEqualChannelsShareAnEntry) {
    tMultiplexed rig;
    // Two runs of equal length, ai0 twice and ai1 twice, need one entry per run and a repeat
    // factor of 2. With an entry per channel the four would not fit into the two that the board
    // has.
    for (const char16_t* input : {u"ai0", u"ai0", u"ai1", u"ai1"})
        rig.add(input);
    ASSERT_EQ(rig.compile(), 0);
    EXPECT_EQ(rig.result.repeatFactor, 2u);
    ASSERT_EQ(rig.entries().size(), 2u);
    EXPECT_TRUE(!rig.entries()[0].isGroupEnd && rig.entries()[1].isGroupEnd &&
                rig.entries()[1].positiveInput == 1);

    // Its entry would be another channel's.
    rig.digitizer.handleRangeChange(u"b", nSylRLP100::k5V, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusChannelNotInTask);
    // The refusal comes before any control goes out to the task.
    EXPECT_TRUE(rig.task.controls.empty());

    // The runs are now two and three channels long, so no common repeat factor is left and the
    // need rises from two entries to five.
    rig.add(u"ai1");
    EXPECT_EQ(rig.compile(), kStatusTooManyChannels);
    EXPECT_EQ(getItemValues<u32>(rig.last, kItemScanEntriesNeeded), std::vector{5u});
}

TEST(MultiplexedBoard, ChannelsShareTriggerFilterAndRelay) {
    tMultiplexed rig;
    rig.ai.checksSharedChannels = rig.frontEnd.hasHardwareAutoZero = true;
    rig.frontEnd.filteredConvertRate = 3e3;
    tAIChannelExpert *first = rig.add(u"ai0"), *second = rig.add(u"ai0");
    tAttribute<tName> source{kStartTriggerAnalogSource};
    // Channel b is neither first nor alone. A start trigger is refused for its position, a
    // reference or pause trigger because another channel is in the scan.
    source.setDefault(u"b", rig.status);
    EXPECT_EQ(rig.compile({.start = &source}), kStatusTriggerChannelNotFirst);
    EXPECT_EQ(rig.compile({.reference = &source}), kStatusReferenceChannelNotAlone);
    EXPECT_EQ(rig.compile({.pause = &source}), kStatusPauseChannelNotAlone);

    rig.set(first, kAICoupling, kCouplingAC);
    EXPECT_EQ(rig.compile(), kStatusCouplingsDisagree);
    rig.set(second, kAICoupling, kCouplingAC);
    rig.set(first, kAIFilterEnable, 1);
    // Differing couplings have a status of their own, while a differing filter switch falls under
    // the general one.
    EXPECT_EQ(rig.compile(), kStatusChannelsDisagree);
    rig.set(second, kAIFilterEnable, 1);
    rig.force(second, kAIAutoZeroMode, kAutoZeroEveryScan);
    ASSERT_EQ(rig.compile(), 0);
    // 1e9 / 3e3 = 333333.3, rounded up to a whole number.
    EXPECT_EQ(rig.task.getBlock<nSylR100::tAIScanningFrontEndSettings>().frontEndSetting, 333334u);
    // Two channels were added; the auto zero, asked for on the second one alone, accounts for one
    // more.
    EXPECT_EQ(rig.result.channelCount, 3u);
}

TEST(MultiplexedBoard, ScannedChannelsLineUpBehindTheirModuleAndGiveNoSample) {
    // Declared before the rig, because the scanning master holds a pointer to it.
    struct tAccessory : nKvCond100::iScannedAccessory {
        f64 getSettlingTime(tStatus2&) override { return seconds; }
        void setSettlingTime(f64 time, tStatus2&) override { seconds = time; }
        f64 seconds = 1e-8;
    } accessory;
    tMultiplexed rig;
    // Five scanned channels and a direct one would not fit into the two entries of tMultiplexed.
    rig.frontEnd.maximumScanEntries = 8;
    rig.digitizer.getScanningMaster().addScannedAccessory(&accessory, rig.status);
    std::vector<nKvCond100::iSynchronousScanningProtocol*> protocols;
    for (const auto& [module, follows] :
         {std::pair{u"z", u"y"}, {u"lost", u"none"}, {u"x", u""}, {u"w", u""}, {u"y", u"x"}}) {
        protocols.push_back(
            queryTowardsParent<nKvCond100::iSynchronousScanningProtocol>(*rig.add(u"ai0"), rig.status));
        protocols.back()->setScanned(true, module, follows, rig.status);
    }
    EXPECT_EQ(rig.compile(), kStatusNoDirectChannel);
    auto& master = dynamic_cast<nKvCond100::tSynchronousScanningMaster&>(rig.digitizer.getScanningMaster());
    // x and w follow no module and keep the order in which they were added. y goes right behind x
    // and z behind y before w has its turn. lost waits for a module that does not exist and comes
    // last.
    EXPECT_EQ(master.getScanningProtocols(),
              (std::vector{protocols[2], protocols[4], protocols[0], protocols[3], protocols[1]}));

    tAIChannelExpert* direct = rig.add(u"ai1");
    queryTowardsParent<nKvCond100::iTrackHoldProtocol>(*direct, rig.status)->setTimes(2e-6, 3e-6);
    ASSERT_EQ(rig.compile(), 0);
    // The five scanned channels give no sample, so a scan is a single i16 of 2 bytes and the
    // direct channel finds its code at position 0, although its entry is not the first.
    EXPECT_EQ(rig.scanSize, 2u);
    EXPECT_EQ(rig.read(direct, {512}), 2.5);
    EXPECT_FALSE(rig.entries()[0].producesSample());
    EXPECT_EQ(rig.result.scanning.mode, 3u);
    EXPECT_EQ(rig.result.scanning.holdTime, 2e-6);
    // The compile raised the 1e-8 that the accessory asked for and handed the new time back to it.
    EXPECT_EQ(accessory.seconds, 1e-7);
}

TEST(SortedScan, EachChannelStillFindsItsSample) {
    tDigitizerRig rig("PCI-R752");
    rig.frontEnd.needsSortedScan = true;
    tAIChannelExpert* last = rig.add(u"ai3");
    rig.add(u"ai1");
    ASSERT_EQ(rig.compile(), 0);
    EXPECT_EQ(rig.entries()[0].positiveInput, 1);
    // Sorting has put ai1 in front, so the sample of ai3 is at position 1 and not at 0, where the
    // order of adding would look for it.
    EXPECT_EQ(rig.read(last, {0, 8192}), 2.5);
}

struct tChangeable : tDigitizerRig {
    tChangeable() : tDigitizerRig("PCI-R752") {
        ai.allowsRuntimeChanges = true;
        // Puts the channel under test at entry 1, so that a change sent to entry 0 would be
        // noticed.
        add(u"ai0");
        channel = add(u"ai1");
        setLimits(channel, -1, 1);
        // ASSERT_EQ returns from the function it stands in and cannot be used in a constructor.
        EXPECT_EQ(compile(), 0);
        task.isRunning = true;
    }
    tAIChannelExpert* channel;
};

TEST(RuntimeChange, ANewRangeHoldsOnlyOnceTheFrontEndHasIt) {
    tChangeable rig;
    rig.task.controlResult = kStatusInconsistent;
    rig.set(rig.channel, kAIRangeHigh, 5);
    EXPECT_EQ(rig.takeCode(), kStatusInconsistent);
    rig.set(rig.channel, kAIRangeHigh, 60);
    EXPECT_EQ(rig.takeCode(), kStatusValueOutOfRange);
    // Still the 1.25 V range that the limits of -1 and 1 chose. Neither the change that the task
    // turned down nor the 60 that no range covers may show, in the attributes or in the scaling:
    // 16384 * 2.5 / 65536 = 0.625.
    EXPECT_EQ(rig.get(rig.channel, kAIRangeLow).getCoercedValue(), -1.25);
    EXPECT_EQ(rig.read(rig.channel, {0, 16384}), 0.625);

    rig.task.controlResult = 0;
    rig.set(rig.channel, kAIRangeHigh, 5);
    EXPECT_EQ(rig.takeCode(), 0);
    // One control is from the change that failed and one from this change. The 60 was refused
    // before it reached the task.
    ASSERT_EQ(rig.task.controls.size(), 2u);
    EXPECT_EQ(rig.task.controls[1].code, 4103u);
    // Little-endian and without padding: the number 1, then the lower and the upper end of the
    // range, each as a 32-bit number, a 16-bit exponent and a 16-bit unit. FB FF FF FF is -5.
    EXPECT_EQ(rig.task.controls[1].in,
              (std::vector<u8>{1, 0, 0, 0, 0xFB, 0xFF, 0xFF, 0xFF, 0, 0, 1, 0, 5, 0, 0, 0, 0, 0, 1, 0}));
    EXPECT_EQ(rig.get(rig.channel, kAIRangeLow).getCoercedValue(), -5);
    // The code that read 0.625 before is now 16384 * 10 / 65536 = 2.5.
    EXPECT_EQ(rig.read(rig.channel, {0, 16384}), 2.5);
}

TEST(RuntimeChange, SoDoesANewPhysicalChannel) {
    tChangeable rig;
    // A channel of another device is turned down just like an input that does not exist.
    for (const char16_t* wrong : {u"Dev2/ai2", u"ai9"}) {
        rig.set(rig.channel, kPhysicalChannel, wrong);
        EXPECT_EQ(rig.takeCode(), kStatusNoSuchChannel);
    }
    rig.task.controlResult = kStatusInconsistent;
    rig.set(rig.channel, kPhysicalChannel, u"ai2");
    EXPECT_EQ(rig.takeCode(), kStatusInconsistent);
    // The name changes only after the task has accepted the new input, so it is still the old one
    // here.
    EXPECT_EQ(rig.channel->getPhysicalChannelName(), u"ai1");

    rig.task.controlResult = 0;
    rig.set(rig.channel, kPhysicalChannel, u"dev1/ai2");
    EXPECT_EQ(rig.task.controls.back().code, 4104u);
    // After the number 1 come the positive input 2 and the negative input 2 + 8 = 10.
    EXPECT_EQ(rig.task.controls.back().in, (std::vector<u8>{1, 0, 0, 0, 2, 0, 0, 0, 10, 0, 0, 0}));
    EXPECT_EQ(rig.channel->getPhysicalChannelName(), u"ai2");

    // Between two runs the name waits for the compile.
    rig.task.isRunning = false;
    rig.set(rig.channel, kPhysicalChannel, u"ai3");
    ASSERT_EQ(rig.compile(), 0);
    EXPECT_EQ(rig.entries()[1].positiveInput, 3);
    rig.digitizer.handleInputSourceChange(u"nobody", 0, 8, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusChannelNotInTask);
}

// An excitation value is a number and a power of ten: {2500, -3} is 2.5 and {5} is 5.
constexpr tExcitationRecord kHalf{tExcitationRecord::kInternal, {2500, -3}},
    kFull{tExcitationRecord::kInternal, {5}}, kNothing{tExcitationRecord::kNone, {}};
// The constants refer to each other by address, which a constant expression allows because they
// have static storage.
constexpr const tExcitationRecord* kOffered[]{&kFull, &kHalf, &kNothing};
// Withholds kFull from input 3, so that a request for 5 on ai3 comes down to 2.5.
constexpr nSylRLP100::tExcitationRule kNotFullOnInput3[]{{0, &kFull, 3}};
constexpr nSylRLP100::tAIExcitation kExcitation{{}, kFull, kOffered, kNotFullOnInput3};

struct tExcited : tDigitizerRig {
    tExcited() : tDigitizerRig("PCI-R752") { frontEnd.excitation = &kExcitation; }
    // With an excitation, user values are volts times its value, so the limits of -4 and 4 are
    // divided by it before a range is chosen.
    tAIChannelExpert* addExcited(const char16_t* input, i32 source, f64 value) {
        tAIChannelExpert* channel = add(input);
        set(channel, kAIMeasurementType, kMeasureBridge);
        setLimits(channel, -4, 4);
        force(channel, kAIExcitationSource, source);
        set(channel, kAIExcitationValue, value);
        return channel;
    }
};

TEST(Excitation, ScalesRangeAndValues) {
    struct tCase {
        const char16_t* input;
        i32 source;
        f64 value, coerced, range, oneVolt;
    };
    // A value between two offered ones goes down, 2.7 to 2.5, and 5.0000000005 is close enough to
    // count as 5. The limit of 4 needs 4 / 2.5 = 1.6 V in the first row, hence the 2.5 V range,
    // and 4 / 5 = 0.8 V in the second, hence 1.25 V. A value of 0 or no excitation scales by 1,
    // and 4 then takes the 5 V range.
    const tCase cases[]{
        {u"ai0", kInternalExcitation, 2.7, 2.5, 2.5, 2.5},
        {u"ai0", kInternalExcitation, 5.0000000005, 5, 1.25, 5},
        {u"ai3", kInternalExcitation, 5, 2.5, 1.25, 2.5},
        {u"ai0", kInternalExcitation, 0, 0, 5, 1},
        {u"ai0", kNoExcitation, 2.5, 0, 5, 1},
    };
    for (const tCase& c : cases) {
        tExcited rig;
        tAIChannelExpert* channel = rig.addExcited(c.input, c.source, c.value);
        ASSERT_EQ(rig.compile(), 0);
        EXPECT_EQ(rig.get(channel, kAIExcitationValue).getCoercedValue(), c.coerced);
        EXPECT_EQ(rig.entries()[0].excitation.value.toDouble(), c.coerced);
        EXPECT_EQ(rig.entries()[0].range.maximum.toDouble(), c.range);
        // Code 16384 is half of the range in volts: 1.25 V in the first row, which times 2.5 reads
        // as 3.125.
        EXPECT_DOUBLE_EQ(rig.read(channel, {16384}), c.oneVolt * c.range / 2);
    }
}

TEST(Excitation, RefusesWhatIsNotOffered) {
    tExcited rig;
    tAIChannelExpert* channel = rig.addExcited(u"ai0", kExternalExcitation, 5);
    EXPECT_EQ(rig.compile(), kStatusValueOutOfRange);
    EXPECT_EQ(getItemValues<i32>(rig.last, kItemAllowedValues),
              (std::vector<i32>{kInternalExcitation, kNoExcitation}));
    rig.set(channel, kAIExcitationSource, kInternalExcitation);
    // None of these is rounded: 1 would end up at 0, which is no excitation at all, and 5.1 is too
    // far above the largest value. The report lists the values in rising order, though kOffered
    // begins with the largest.
    for (const f64 value : {-1.0, 1.0, 5.1}) {
        rig.set(channel, kAIExcitationValue, value);
        EXPECT_EQ(rig.compile(), kStatusValueOutOfRange);
        EXPECT_EQ(getItemValues<f64>(rig.last, kItemAllowedValues), (std::vector<f64>{0, 2.5, 5}));
    }
    rig.set(channel, kAIExcitationValue, 5);
    rig.set(channel, kAIExcitationVoltageOrCurrent, kCurrentExcitation);
    EXPECT_EQ(rig.compile(), kStatusValueOutOfRange);
    EXPECT_EQ(getReportedAttribute(rig.last), kAIExcitationVoltageOrCurrent);
    rig.set(channel, kAIExcitationVoltageOrCurrent, kVoltageExcitation);

    // Both values are offered, but 5 on one channel and 2.5 on the other cannot be supplied
    // together.
    rig.addExcited(u"ai1", kInternalExcitation, 2.5);
    EXPECT_EQ(rig.compile(), kStatusExcitationsDisagree);
    EXPECT_EQ(getItemNumbers(rig.last), properties(2, {kItemChannel}));
    // The two values still differ, so the flag has to be checked before the channels are compared.
    rig.set(channel, kAIExcitationAttribute6140, 0);
    EXPECT_EQ(rig.compile(), kStatusExcitationFlagRequired);
}

TEST(MeasurementModes, HaveTheirOwnUnitsAndLimits) {
    constexpr i16 kBridge = -2, kOhms = 5;
    // {-100, -3} is -100 * 0.001 = -0.1. The ranges are static so that the constant array below
    // can hold their addresses.
    static constexpr tScaledRange kRatio{{-100, -3, kBridge}, {100, -3, kBridge}},
        kResistance{{0, 0, kOhms}, {500, 0, kOhms}};
    static constexpr const tScaledRange* kRanges[]{&nSylRLP100::k10V, &kRatio, &kResistance};
    static constexpr i32 kThreeWires[]{3};
    const nSylRLP100::tAIRangeTable ranges{kRanges, {}, {}};
    const nSylRLP100::tAIBridgeMode bridge{false, {0.08, -0.08}};
    const nSylRLP100::tAIResistanceMode resistance{{400, 0}, kThreeWires, {}};
    tDigitizerRig rig("PCI-R752");
    rig.frontEnd.ranges = &ranges;
    rig.frontEnd.bridge = &bridge;
    rig.frontEnd.resistance = &resistance;
    tAIChannelExpert* channel = rig.add(u"ai0");

    rig.set(channel, kAIMeasurementType, kAIUsage10300);
    rig.set(channel, kAIBridgeConfiguration, kQuarterBridge);
    rig.setLimits(channel, -0.05, 0.05);
    ASSERT_EQ(rig.compile(), 0);
    // Limits of 0.05 would fit into the 10 V range too; the unit shows that the range was looked
    // for among those of the bridge mode.
    EXPECT_EQ(rig.entries()[0].range.maximum.unit, kBridge);
    // The mode's own limit of 0.08 caps the maximum, although the range reaches 0.1.
    EXPECT_EQ(rig.get(channel, kAIMaximum).getCoercedValue(), 0.08);

    rig.set(channel, kAIMeasurementType, kMeasureResistance);
    rig.setLimits(channel, 0, 300);
    // The limits are within the 500 range and the mode's 400. What is refused is the
    // configuration, which has not been set to the 3 that kThreeWires offers.
    EXPECT_EQ(rig.compile(), kStatusValueOutOfRange);
    EXPECT_EQ(getReportedAttribute(rig.last), kAIResistanceConfiguration);
    rig.set(channel, kAIResistanceConfiguration, 3);
    ASSERT_EQ(rig.compile(), 0);
    EXPECT_EQ(rig.entries()[0].resistance, 3);
    // -32768 has the bits 0x8000, which is 32768 without a sign: 32768 * 500 / 65536 = 250.
    EXPECT_EQ(rig.read(channel, {-32768}), 250);  // a range from zero has unsigned codes
}

TEST(MeasurementModes, ACurrentIsMeasuredThroughTheBoardsResistor) {
    static constexpr tScaledRange kCurrent{{-20, -3, nSylRLP100::kAmperes}, {20, -3, nSylRLP100::kAmperes}};
    static constexpr const tScaledRange* kRanges[]{&nSylRLP100::k10V, &kCurrent};
    const nSylRLP100::tAIRangeTable ranges{kRanges, {}, {}};
    for (const auto& [usesVoltRanges, halfRange] : {std::pair{false, 2.5}, {true, 5.0}}) {
        const nSylRLP100::tAICurrentMode current{250, {0.018, -0.018}, usesVoltRanges};
        tDigitizerRig rig("PCI-R752");
        rig.frontEnd.ranges = &ranges;
        rig.frontEnd.current = &current;
        tAIChannelExpert* channel = rig.add(u"ai0");
        rig.set(channel, kAIMeasurementType, kMeasureCurrent);
        // These are volts across the resistor of 250: 4 / 250 = 0.016 A, which fits the 0.02 A
        // range.
        rig.setLimits(channel, -4, 4);
        ASSERT_EQ(rig.compile(), 0);
        // Half of the range in volts. The current range gives 0.02 * 250 / 2 = 2.5, the volt range
        // 10 / 2 = 5.
        EXPECT_DOUBLE_EQ(rig.read(channel, {16384}), halfRange);
        // With current ranges the limit of 0.018 A caps the maximum at 0.018 * 250 = 4.5. With
        // volt ranges the end of the 10 V range stands.
        EXPECT_DOUBLE_EQ(rig.get(channel, kAIMaximum).getCoercedValue(), usesVoltRanges ? 10 : 4.5);
    }
}

TEST(InternalChannels, HaveNoAutoZero) {
    const tPhysicalChannelEntry inputs[]{{.name = u"_cjtemp", .keyA = 1, .keyB = 9, .couplings = 1}};
    tDigitizerRig rig("PCI-R752");
    // Has to be in place before add, which looks the physical channel up by its name.
    rig.channels.aiChannels = inputs;
    tAIChannelExpert* channel = rig.add(u"_cjtemp");
    ASSERT_EQ(rig.compile(), 0);
    EXPECT_EQ(rig.entries()[0].measurement, 4);
    rig.force(channel, kAIAutoZeroMode, kAutoZeroEveryScan);
    EXPECT_EQ(rig.compile(), kStatusValueOutOfRange);
    EXPECT_EQ(getItemValues<i32>(rig.last, kItemAllowedValues), std::vector<i32>{kNoAutoZero});
}

TEST(Wiring, TwoModelsHaveTheirOwnKindOfDifferentialInput) {
    const tPhysicalChannelEntry inputs[]{{.name = u"ai2", .keyA = 2, .keyB = -1, .couplings = 1}};
    // Differential is asked for each time, and the model text decides what comes of it. W513 keeps
    // the pair of 2 and 2 + 8 = 10 under another configuration, while W527 measures against
    // ground.
    for (const auto& [model, configuration, negative] :
         {std::tuple<const char*, i32, i32>{"", kDifferentialTerminal, 10},
          {"W513", kPseudodifferentialTerminal, 10},
          {"W527", kGroundReferencedTerminal, nSylRLP100::kPointGround}}) {
        tDigitizerRig rig("PCI-R752");
        rig.channels.aiChannels = inputs;
        rig.channels.modelText = model;
        tAIChannelExpert* channel = rig.add(u"ai2");
        rig.set(channel, kAITerminalConfiguration, kDifferentialTerminal);
        ASSERT_EQ(rig.compile(), 0);
        EXPECT_EQ(rig.get(channel, kAITerminalConfiguration).getCoercedValue(), configuration);
        EXPECT_EQ(rig.entries()[0].negativeInput, negative);
    }
}

TEST(Wiring, NamesGroundAndQuarterBridge) {
    const nSylRLP100::tAIBridgeMode bridge{false, {1, -1}};
    const tPhysicalChannelEntry inputs[]{{.name = u"ai2", .keyA = 2, .keyB = -1, .couplings = 1}};
    tDigitizerRig rig("PCI-R752");
    rig.channels.aiChannels = inputs;
    tAIChannelExpert* channel = rig.add(u"ai2");
    rig.force(channel, kAITerminalConfiguration, kGroundReferencedTerminal);
    EXPECT_EQ(rig.get(channel, kAINegativeInputTerminal).getCoercedValue(), u"AIGND/2");

    // The old channel is gone after this, so the pointer has to be taken anew from add below, once
    // the model text and the bridge mode are in place.
    rig.digitizer.removeChannel(u"a");
    rig.channels.modelText = "KV-W517";
    rig.frontEnd.bridge = &bridge;
    channel = rig.add(u"ai2");
    rig.set(channel, kAIMeasurementType, kAIUsage10300);
    rig.set(channel, kAIBridgeConfiguration, kQuarterBridge);
    EXPECT_EQ(rig.get(channel, kAIPositiveInputTerminal).getCoercedValue(), u"CH2/IN+");
    EXPECT_EQ(rig.get(channel, kAICommonTerminal).getCoercedValue(), u"CH2/QTR");
    // The model text with _qtr behind it, as the channel is set to a quarter bridge.
    EXPECT_EQ(rig.get(channel, kAIAccessoryName).getCoercedValue(), u"KV-W517_qtr");
}

}  // namespace
