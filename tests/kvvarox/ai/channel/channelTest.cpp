/*
 * Drives analog input channels and the digitizer that owns them through whole compiles, against
 * the models of the descriptor table. A typical test builds a tDigitizerRig, adds channels, sets
 * attributes and calls compile, which returns a status and leaves the scan entries, the blocks in
 * rig.task and rig.result to look at. The rig names channels a, b and so on as they are added, and
 * here their samples stand in a scan in that same order. After a refused compile rig.last holds
 * the details; calls outside compile report through rig.status, which takeCode reads.
 */
#include "support/exportedAttributes.h"
#include "support/loadedModule.h"
#include "support/tDigitizerRig.h"

namespace {

using namespace nExpertRig;
using tTexts = std::vector<std::u16string>;

TEST(AIChannel, EveryModelReadsItsCodesAsVolts) {
    // The codes that stand for 2.5 V when no limits are set. With 65536 codes over 20 V that is
    // 2.5 * 65536 / 20 = 8192, with 4096 codes over 20 V it is 512, and with 65536 codes over 10
    // V, as on the R773, it is 16384.
    const std::map<std::string_view, i16> twoAndAHalfVolts{
        {"R740", 512},  {"R741", 512},  {"R745", 512},   {"R750", 8192}, {"R752", 8192}, {"R753", 8192},
        {"R762", 8192}, {"R763", 8192}, {"R773", 16384}, {"R784", 8192}, {"R754", 8192}};
    for (const tBoardDescriptor& model : nSylRLP100::getBoardDescriptors()) {
        SCOPED_TRACE(model.name);
        // The last four characters leave R740 of PCI-R740. A name shorter than that would make
        // substr throw, because size() - 4 wraps around.
        const auto row = twoAndAHalfVolts.find(model.name.substr(model.name.size() - 4));
        ASSERT_NE(row, twoAndAHalfVolts.end()) << "add the code of this model";
        const i16 code = row->second;
        tDigitizerRig rig(model.name);
        // ai1 is added before ai0, so a sample looked up by input number instead of scan position
        // would be the wrong one. Two i16 codes make the scan 4 bytes long.
        tAIChannelExpert *first = rig.add(u"ai1"), *second = rig.add(u"ai0");
        ASSERT_EQ(rig.compile(), 0);
        EXPECT_EQ(rig.scanSize, 4u);
        EXPECT_EQ(rig.read(first, {code, 1}), 2.5);
        EXPECT_EQ(rig.read(second, {1, static_cast<i16>(-code)}), -2.5);
        EXPECT_EQ(first->scaleForward(code, 0, nKvExpert200::kNotClamped, nullptr, rig.status), 2.5);
        EXPECT_EQ(first->scaleReverse(2.5, 0, nKvExpert200::kNotClamped, nullptr, rig.status), code);
    }
}

TEST(AIChannel, FilesAnEntryForEachChannel) {
    tDigitizerRig rig("PCI-R745");
    tAIChannelExpert* filtered = rig.add(u"ai3");
    rig.add(u"ai0");
    rig.setLimits(filtered, -1.5, 1.5);
    rig.set(filtered, kAICoupling, kCouplingAC);
    rig.set(filtered, kAIFilterEnable, 1);
    rig.set(filtered, kAIFilterCutoff, 60e3);
    ASSERT_EQ(rig.compile(), 0);

    // Whole entries are compared, so a field that is not set below is expected to keep its
    // default.
    nSylP100::tAIChannelEntry first, second;
    first.range = nSylRLP100::k2V;
    first.positiveInput = 3;
    // The negative input lies eight above the positive one: 3 + 8 = 11 here and 0 + 8 = 8 for the
    // other channel.
    first.negativeInput = 11;
    first.channel = 3;
    first.coupling = nSylP100::kAICoupledAC;
    first.filter = 2;
    second.positiveInput = 0;
    second.negativeInput = 8;
    // The end of the group is marked on the last entry in scan order, whatever its input number
    // is.
    second.isGroupEnd = 1;
    first.measurement = second.measurement = 8;
    first.excitation.kind = second.excitation.kind = 3;
    EXPECT_EQ(rig.entries(), (std::vector{first, second}));
    EXPECT_EQ(rig.task.getBlock<nSylR100::tAIScanningFrontEndSettings>().frontEndSetting, 100u);
    EXPECT_EQ(rig.task.blocks.size(), 2u);
    // The offset comes first, then the volts per code: the 2 V range spans 4 V over 4096 codes.
    EXPECT_EQ(rig.get(filtered, kAICalibrationCoefficients).getCoercedValue(),
              (std::vector{0.0, 4.0 / 4096}));
}

TEST(AIChannel, ChoosesTheRangeThatItsLimitsFillBest) {
    struct tCase {
        const char* model;
        f64 minimum, maximum, range, coercedMaximum, limit;
    };
    // A limit equal to the end of a range still fits it, as 5 and 2.5 show, while 0 to 3 on the
    // R752 passes over 2.5 and takes 5. A span of 1e-17 is still a valid pair of limits and gets
    // the smallest range. On the R740 a limit of 30 needs the 50 V range, but the device limit of
    // 42 caps the coerced maximum.
    const tCase cases[]{
        {"PXIe-R754", 3, 5, 5, 5, 10},         {"PXIe-R754", -1.5, 1.5, 2, 2, 10},
        {"PXIe-R754", 0, 1e-17, 1, 1, 10},     {"PCI-R752", 0, 3, 5, 5, 10},
        {"PCI-R752", 0, 2.5, 2.5, 2.5, 10},    {"PCI-R740", -30, 30, 50, 42, 42},
        {"PCI-R740", -0.1, 0.1, 0.2, 0.2, 42}, {"PCI-R773", -1, 1, 5, 5, 5},
    };
    for (const tCase& c : cases) {
        tDigitizerRig rig(c.model);
        tAIChannelExpert* channel = rig.add(u"ai0");
        rig.setLimits(channel, c.minimum, c.maximum);
        ASSERT_EQ(rig.compile(), 0) << c.maximum;
        EXPECT_DOUBLE_EQ(rig.entries()[0].range.maximum.toDouble(), c.range);
        EXPECT_DOUBLE_EQ(rig.get(channel, kAIRangeLow).getCoercedValue(), -c.range);
        EXPECT_DOUBLE_EQ(rig.get(channel, kAIMaximum).getCoercedValue(), c.coercedMaximum);
        // Coercion leaves the user's own value alone, so both can be read back.
        EXPECT_EQ(rig.get(channel, kAIMaximum).getUserValue(), c.maximum);
        EXPECT_EQ(rig.get(channel, kAIDeviceLimitHigh).getCoercedValue(), c.limit);
    }
}

// One channel goes through three refused compiles and then a good one, so a refusal must leave
// nothing behind that spoils the next attempt.
TEST(AIChannel, RefusesLimitsAndRunsOnceTheyAreCorrected) {
    tDigitizerRig rig("PXIe-R754");
    tAIChannelExpert* channel = rig.add(u"ai0");
    rig.setLimits(channel, 2, 2);
    EXPECT_EQ(rig.compile(), kStatusMaximumNotAboveMinimum);
    EXPECT_EQ(getItemNumbers(rig.last), attributes(2, {kItemChannel}));

    // The minimum of -10 is still allowed, so the report names the maximum and the bound of 10
    // that it exceeds.
    rig.setLimits(channel, -10, 11);
    EXPECT_EQ(rig.compile(), kStatusValueOutOfRange);
    EXPECT_EQ(getReportedAttribute(rig.last), kAIMaximum);
    EXPECT_EQ(getItemValues<f64>(rig.last, kItemMaximum), std::vector{10.0});
    EXPECT_EQ(getItemValues<std::u16string>(rig.last, kItemChannel), tTexts{u"a"});

    rig.setLimits(channel, -1, 1);
    rig.set(channel, kAIRangeHigh, 60);
    EXPECT_EQ(rig.compile(), kStatusValueOutOfRange);
    EXPECT_EQ(getReportedAttribute(rig.last), kAIRangeHigh);
    EXPECT_EQ(getItemValues<f64>(rig.last, kItemAllowedValues), (std::vector<f64>{10, 5, 2, 1}));
    EXPECT_TRUE(rig.task.blocks.empty());

    // A range that has been named goes before the limits.
    rig.set(channel, kAIRangeHigh, 3);
    ASSERT_EQ(rig.compile(), 0);
    EXPECT_EQ(rig.entries()[0].range.maximum.toDouble(), 5);

    // With 10 V over 65536 codes, 5 V is code 32768. Clamping stops at the end of the range, which
    // is one above the largest i16.
    EXPECT_EQ(channel->scaleReverse(5.1, 0, nKvExpert200::kClamped, nullptr, rig.status), 32768);
    EXPECT_EQ(channel->scaleForward(-40000, 0, nKvExpert200::kClamped, nullptr, rig.status), -5);
    // Without clamping the same 5.1 is an error. The result is dropped because the status is what
    // counts here.
    channel->scaleReverse(5.1, 0, nKvExpert200::kNotClamped, nullptr, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusValueOutOfRange);
}

TEST(AIChannel, TellsOfAChangedExpressionOnce) {
    tDigitizerRig rig("PCI-R752");
    tAIChannelExpert *first = rig.add(u"ai0"), *channel = rig.add(u"ai1");
    // Compiles anew before it asks, which shows that a compile without any new setting does not
    // count as a change.
    const auto isChanged = [&] {
        u32 changed = 0;
        EXPECT_EQ(rig.compile(), 0);
        channel->getScaledInputExpression(changed, rig.status);
        return changed != 0;
    };
    EXPECT_TRUE(isChanged());
    EXPECT_FALSE(isChanged());
    // The offset is in codes and is added before scaling: (8192 + 8192) * 20 / 65536 = 5.
    rig.set(channel, kAIUserOffset, 8192);
    EXPECT_TRUE(isChanged());
    EXPECT_EQ(rig.read(channel, {0, 8192}), 5);
    // Without ai0 the channel's sample moves from position 1 to position 0. Nothing was set on the
    // channel itself, yet a holder of the old expression would read the wrong sample.
    rig.digitizer.removeChannel(first->getName());
    EXPECT_TRUE(isChanged());
    EXPECT_EQ(rig.read(channel, {8192}), 5);
}

TEST(AIChannel, ASimulatedDeviceHasTwoCodesLessAndNoSinglePointWidth) {
    for (const bool isSimulated : {false, true}) {
        tDigitizerRig rig("PCI-R752", isSimulated);
        tAIChannelExpert* channel = rig.add(u"ai0");
        ASSERT_EQ(rig.compile(), 0);
        // One code is 20 / 65534 = 0.000305185 V when simulated and 20 / 65536 = 0.000305176 V
        // otherwise. The two differ by far more than EXPECT_DOUBLE_EQ tolerates.
        EXPECT_DOUBLE_EQ(rig.read(channel, {1}), 20.0 / (isSimulated ? 65534 : 65536));
        EXPECT_EQ(rig.digitizer.getSampleAggregateSize(false, kDMA, rig.status), isSimulated ? 2u : 0u);
    }
}

TEST(AIChannel, TakesItsNameOutOfARegistryThatHasItsKey) {
    // Knows a single key and writes down what is taken out. The text grows with each removal, so
    // one too many would show as well.
    struct : nKvExpert200::iChannelNameRegistry {
        u32 containsName(const tName& key, tStatus2&) override { return key == u"known"; }
        void removeName(const tName& key, const tName& channel, tStatus2&) override {
            removed += key.str() + u':' + channel.str();
        }
        std::u16string removed;
    } registry;
    {
        // The rig lives in an inner block because its end is what takes the names out. The
        // registry is declared outside, since the channels hold a pointer to it until then.
        tDigitizerRig rig("PCI-R752");
        for (const auto& [input, key] : {std::pair{u"ai0", u"other"}, std::pair{u"ai1", u"known"}}) {
            tAIChannelExpert* channel = rig.add(input);
            rig.set(channel, kAINameRegistryKey, key);
            channel->setNameRegistry(&registry);
        }
        EXPECT_EQ(rig.takeCode(), 0);
    }
    // The key of channel a is not in the registry, so nothing is removed for it.
    EXPECT_EQ(registry.removed, u"known:b");
}

TEST(AIChannel, AnswersOnlyWhatItsBoardHas) {
    tDigitizerRig rig("PCI-R752");
    tAIChannelExpert* channel = rig.add(u"ai2");
    for (const i32 id :
         std::vector<i32>{kAIExcitationValueForScaling, kAIExcitationSource, kAIBridgeConfiguration,
                          kAIResistanceConfiguration, kAIFilterCutoff, kAITransferThreshold,
                          kAICommonTerminal, kAIPositiveExternalExcitationTerminal, kSampleClockRate})
        EXPECT_EQ(channel->queryChannelAttributePtr(id, rig.status), nullptr) << id;
    EXPECT_EQ(rig.get(channel, kPhysicalChannel).getCoercedValue(), u"Dev1/ai2");
    EXPECT_EQ(rig.get(channel, kAIPositiveInputTerminal).getCoercedValue(), u"5");
    EXPECT_EQ(rig.get(channel, kAINegativeInputTerminal).getCoercedValue(), u"6");
    // Channel names are matched without regard to case, so A finds the channel named a.
    EXPECT_EQ(rig.digitizer.queryChannelAttribute(kAIMinimum, u"A", rig.status),
              &rig.get(channel, kAIMinimum));

    // All have a default, and all are exported in their order, also those that the board lacks.
    nKvBroker100::tBufferObjectWriter writer;
    channel->exportChannelAttributes(writer, rig.status);
    nKvBroker100::tBufferObjectReader reader(writer.getBytes());
    for (const i32 id : getAIChannelExpertAttributeHash()) {
        // A wrong id means that the reader is out of step and would misread the bytes that follow,
        // so the loop stops here.
        ASSERT_EQ(reader.readI32(&rig.status.code), id);
        // The pointer is null for an attribute that the board lacks. Its record still has to be
        // consumed, or the next id would not line up.
        auto* attribute = castTo<tAttributeBase>(channel->queryChannelAttributePtr(id, rig.status));
        EXPECT_TRUE(attribute == nullptr || attribute->isDefault(rig.status)) << id;
        EXPECT_TRUE(nTest::importExported(attribute, id, reader, rig.status)) << id;
    }
    EXPECT_EQ(reader.getBytesLeft(), 0u);

    // Made by class name and not by rig.add, this channel belongs to no digitizer. It has to
    // answer with null and a status.
    const auto unbound =
        nKvBroker100::createByName<tAIChannelExpert>("nSylX100::tAIChannelExpert", &rig.status.code);
    EXPECT_EQ(unbound->queryChannelAttributePtr(kAIFilterCutoff, rig.status), nullptr);
    unbound->scale(1, 0, nKvExpert200::kScaleToUser, nKvExpert200::kNotClamped, nullptr, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusObjectMissing);
}

TEST(AIDigitizer, RefusesChannelsThatItCannotHave) {
    tDigitizerRig rig("PXIe-R754");
    EXPECT_EQ(rig.compile(), kStatusNoDirectChannel);
    tAIChannelExpert* channel = rig.add(u"ai0");
    // Case makes no difference to a physical channel either, so this is ai0 a second time.
    EXPECT_EQ(rig.add(u"AI0"), nullptr);
    EXPECT_EQ(rig.takeCode(), kStatusPhysicalChannelUsedTwice);
    EXPECT_EQ(getItemNumbers(rig.last),
              (tItems{kItemChannel, kItemNewChannel, kItemPhysicalChannelName, kItemDevice}));
    EXPECT_EQ(rig.add(u"ai4"), nullptr);
    EXPECT_EQ(rig.takeCode(), kStatusNoSuchChannel);
    EXPECT_EQ(rig.digitizer.getChannelCount(), 1u);

    // This board does not let an existing channel move to another input, not even to the free ai1.
    rig.set(channel, kPhysicalChannel, u"Dev1/ai1");
    EXPECT_EQ(rig.compile(), kStatusUnknownAttribute);
}

TEST(AIDigitizer, ALackOfMemoryLeavesNoChannel) {
    tDigitizerRig rig("PXIe-R754");
    // Starts with no allocation allowed and grants one more per round, so that add is cut short at
    // a later point each time until it succeeds. A failed round that kept ai0 reserved would make
    // the next one end in kStatusPhysicalChannelUsedTwice instead of kStatusNoMemory.
    for (u32 allowed = 0; rig.digitizer.getChannelCount() == 0; ++allowed) {
        const nKvHostSim::tAllocationLimit limit(allowed);
        const bool isCreated = rig.add(u"ai0") != nullptr;
        ASSERT_EQ(rig.takeCode(), isCreated ? 0 : kStatusNoMemory);
    }
    EXPECT_EQ(rig.compile(), 0);
}

TEST(AIDigitizer, ChannelsMustAgreeOnTheirTransfer) {
    tDigitizerRig rig("PXIe-R754");
    tAIChannelExpert* first = rig.add(u"ai0");
    rig.set(first, kAITransferMechanism, kInterrupts);
    tAIChannelExpert* second = rig.add(u"ai1");
    EXPECT_EQ(rig.get(second, kAITransferMechanism).getCoercedValue(), kInterrupts);
    ASSERT_EQ(rig.compile(), 0);
    EXPECT_TRUE(rig.result.shared.mechanism.isSet && rig.result.shared.mechanism.value == kInterrupts);

    rig.set(second, kAITransferMechanism, kDMA);
    EXPECT_EQ(rig.compile(), kStatusChannelsDisagree);
    EXPECT_EQ(getReportedAttribute(rig.last), kAITransferMechanism);
    // The channel that departs from the first one is reported, and switching off the check on that
    // channel alone is enough to pass.
    EXPECT_EQ(getItemValues<std::u16string>(rig.last, kItemChannel), tTexts{u"b"});
    rig.set(second, kAICrossChannelCheck, 0);
    EXPECT_EQ(rig.compile(), 0);

    // 16382 is the largest threshold that is accepted, and the refusal of 16383 below names it as
    // the maximum.
    rig.force(first, kAITransferThreshold, 16382);
    EXPECT_EQ(rig.compile(), 0);
    rig.set(first, kAITransferThreshold, 16383);
    EXPECT_EQ(rig.compile(), kStatusValueOutOfRange);
    EXPECT_EQ(getItemValues<u32>(rig.last, kItemMaximum), std::vector{16382u});
}

// A later channel takes the first one's values when it is created, and only then.
TEST(AIDigitizer, ALaterChannelDoesNotFollowTheFirst) {
    const auto expectTakenOnce = [](auto id, auto value) {
        SCOPED_TRACE(i32{id});
        tDigitizerRig rig("PXIe-R754");
        tAIChannelExpert* first = rig.add(u"ai0");
        rig.set(first, id, value);
        tAIChannelExpert* second = rig.add(u"ai1");
        // The second compile shows that the first one does not use up the taken value.
        for (u32 round = 0; round < 2; ++round) {
            EXPECT_EQ(rig.compile(), 0);
            EXPECT_EQ(rig.get(second, id).getCoercedValue(), value);
        }
        // The second channel keeps what it took while the first goes back to its default, so they
        // disagree until the second is reverted as well.
        rig.get(first, id).revertToDefault(rig.status);
        EXPECT_EQ(rig.compile(), kStatusChannelsDisagree);
        rig.get(second, id).revertToDefault(rig.status);
        EXPECT_EQ(rig.compile(), 0);
        rig.set(first, id, value);
        EXPECT_EQ(rig.compile(), kStatusChannelsDisagree);
        EXPECT_EQ(getReportedAttribute(rig.last), id);
    };
    expectTakenOnce(kAITransferMechanism, i32{kInterrupts});
    expectTakenOnce(kAITransferCondition, i32{kFIFOHalfFull});
}

TEST(AIDigitizer, WhatOneCompileChoseIsNotTheInputOfTheNext) {
    tDigitizerRig rig("PXIe-R754");
    tAIChannelExpert* channel = rig.add(u"ai0");
    ASSERT_EQ(rig.compile(), 0);
    const auto entries = rig.entries();
    // Writes values back to the channels as if they had been chosen after the compile. They appear
    // as coerced values but must not count as set by the user, or the next compile would start
    // from them.
    rig.digitizer.setTransferValues({kDMA, 1, kAfterAcquisition, 8}, rig.status);
    rig.digitizer.setChannelTimes(0.5, 0.25, rig.status);
    EXPECT_EQ(rig.get(channel, kAITransferCondition).getCoercedValue(), kAfterAcquisition);
    EXPECT_EQ(rig.get(channel, kAIChannelAttribute8552).getCoercedValue(), 0.5);

    ASSERT_EQ(rig.compile(), 0);
    const tAISharedValues& shared = rig.result.shared;
    EXPECT_EQ(std::tuple(shared.mechanism.value, shared.memoryOnly.value, shared.condition.value,
                         shared.threshold.value),
              std::tuple(kProgrammedIO, 0u, kFIFONotEmpty, 256u));
    EXPECT_FALSE(shared.mechanism.isSet || shared.memoryOnly.isSet || shared.condition.isSet ||
                 shared.threshold.isSet);
    EXPECT_EQ(rig.entries(), entries);
}

TEST(AIDigitizer, AnInternalSourceStandsInForAllConnectors) {
    for (const auto& [model, code] :
         {std::pair{"PCI-R752", 0}, {"PCI-R740", kStatusInternalSourceNeedsOneChannel}}) {
        tDigitizerRig rig(model);
        tAIChannelExpert *first = rig.add(u"ai0"), *second = rig.add(u"ai1");
        rig.set(first, kAIInputSource, u"_CALREF_VS_AIGND");
        EXPECT_EQ(rig.compile(), kStatusInputSourcesDisagree);
        // The same source in other letters counts as equal. Once the sources agree, what is left
        // is whether the board takes two channels on an internal source: the R752 does, the R740
        // does not.
        rig.set(second, kAIInputSource, u"_calref_vs_aignd");
        EXPECT_EQ(rig.compile(), code);
        // Leaves b, which was added on ai1. Its inputs now come from the internal source, but the
        // entry's channel stays 1, the number of the connector.
        rig.digitizer.removeChannel(u"a");
        ASSERT_EQ(rig.compile(), 0);
        const nSylP100::tAIChannelEntry& entry = rig.entries()[0];
        EXPECT_EQ(std::tuple(entry.positiveInput, entry.negativeInput, entry.channel),
                  std::tuple(i32{nSylRLP100::kPointReference}, i32{nSylRLP100::kPointGround}, 1u));
    }
}

TEST(AIDigitizer, ChannelsBehindOneSwitchHaveOneSourceEvenWithoutTheCheck) {
    const tName connector = u"_external_channel", reference = u"_calref_vs_aignd",
                ground = u"_aignd_vs_aignd";
    // What is refused depends on the model. The R752 lets one channel stay on the connector while
    // the other uses an internal source, but does not take two different internal ones. The R740
    // takes even those, and the R754 cannot mix the connector with an internal source.
    const struct {
        const char* model;
        tName first, second;
        i32 code;
    } cases[]{
        {"PXIe-R754", connector, reference, kStatusInputSourcesDisagree},
        {"PXIe-R754", reference, reference, 0},
        {"PCI-R784", reference, connector, kStatusInputSourcesDisagree},
        {"PCI-R773", reference, ground, kStatusInputSourcesDisagree},
        {"PCI-R752", ground, reference, kStatusInputSourcesDisagree},
        {"PCI-R752", connector, reference, 0},
        {"PCI-R750", reference, u"_aognd_vs_aignd", kStatusInputSourcesDisagree},
        {"PCI-R740", reference, u"_aognd_vs_aignd", 0},
    };
    for (const auto& each : cases) {
        tDigitizerRig rig(each.model);
        tAIChannelExpert *first = rig.add(u"ai0"), *second = rig.add(u"ai1");
        for (tAIChannelExpert* channel : {first, second})
            rig.set(channel, kAICrossChannelCheck, 0);
        rig.set(first, kAIInputSource, each.first);
        rig.set(second, kAIInputSource, each.second);
        EXPECT_EQ(rig.compile(), each.code) << each.model;
    }
}

TEST(AIDigitizer, DescribesTheChannelThatATriggerNames) {
    tDigitizerRig rig("PCI-R750");
    rig.add(u"ai0");
    tAIChannelExpert* channel = rig.add(u"ai2");
    rig.setLimits(channel, -2, 2);
    tAttribute<tName> source{kReferenceTriggerAnalogSource};
    source.setDefault(u"B", rig.status);
    ASSERT_EQ(rig.compile({.reference = &source}), 0);
    const tAnalogTriggerSourceInfo info = rig.result.triggerSource.value();
    EXPECT_EQ(info.channel, channel);
    // This is the input number of ai2, not the channel's position in the scan, which is 1.
    EXPECT_EQ(info.channelIndex, 2u);
    EXPECT_EQ(info.range.getHigh(rig.status), 2);
    // The address is compared, so the info has to point at the shared range and not at a copy.
    EXPECT_EQ(info.inputRange, &nSylRLP100::k2V);

    source.setDefault(u"c", rig.status);
    EXPECT_EQ(rig.compile({.reference = &source}), kStatusInvalidAnalogTriggerSource);
    EXPECT_EQ(getItemValues<std::u16string>(rig.last, kItemAllowedSources), (tTexts{u"a", u"b", u"PFI0"}));
    EXPECT_EQ(rig.compile(), 0);
    // The source found by an earlier compile must not linger once no trigger is given.
    EXPECT_FALSE(rig.result.triggerSource);
}

}  // namespace
