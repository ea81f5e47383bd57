#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "kvvarorlp/boards/channelCodes.h"
#include "kvvarox/defaults/defaultLists.h"
#include "kvvarox/defaults/modelDefaults.h"

namespace {

using namespace nSylX100;
using nSylRLP100::getBoardDescriptors;
using nSylRLP100::tBoardDescriptor;
using tKind = tAttributeDefault::tKind;

const tBoardDescriptor& board(std::string_view name) {
    return *std::ranges::find(getBoardDescriptors(), name, &tBoardDescriptor::name);
}

// An expert that holds just what a setter sets, after the setter has run.
class tDefaulted : public iAttributeProvider {
  public:
    tDefaulted() = default;
    explicit tDefaulted(const tDefaultsSetter& setter) {
        for (const tDefaultRows rows : setter.lists)
            for (const tAttributeDefault& row : rows)
                add(row.getID(), setter.resolve(row).getKind());
        tStatus2 status;
        setter(*this, status);
        EXPECT_EQ(status.code, 0);
        for (const auto& [id, attribute] : attributes_)
            EXPECT_TRUE(attribute->isDefault(status)) << id;
    }

    void add(i32 id, tKind kind) {
        std::unique_ptr<tAttributeBase>& attribute = attributes_[id];
        EXPECT_EQ(attribute, nullptr) << id;
        switch (kind) {
            case tKind::kU64: attribute = std::make_unique<tAttribute<u64>>(id); break;
            case tKind::kI32Discrete: attribute = std::make_unique<tAttribute<i32>>(id); break;
            case tKind::kI32:
            case tKind::kU32Continuous:
            case tKind::kU32Discrete: attribute = std::make_unique<tAttribute<u32>>(id); break;
            case tKind::kF64Continuous:
            case tKind::kF64Discrete: attribute = std::make_unique<tAttribute<f64>>(id); break;
            case tKind::kString:
            case tKind::kStringDiscrete: attribute = std::make_unique<tAttribute<tName>>(id); break;
            case tKind::kChannelName:
                attribute = std::make_unique<nKvExpert200::tChannelNameAttribute>(id);
                break;
            case tKind::kStringList: attribute = std::make_unique<tAttribute<std::vector<tName>>>(id); break;
        }
    }

    iAttribute* getAttributePtr(i32 id, const tName&, tStatus2& status) override {
        return getAttributePtr(id, status);
    }
    iAttribute* getAttributePtr(i32 id, tStatus2&) override {
        return has(id) ? attributes_[id].get() : nullptr;
    }

    bool has(i32 id) const { return attributes_.contains(id); }
    template <class T>
    tAttribute<T>& operator[](nKvExpert200::tAttributeId<T> id) {
        return dynamic_cast<tAttribute<T>&>(*attributes_.at(id));
    }
    template <class T>
    bool accepts(nKvExpert200::tAttributeId<T> id, const std::type_identity_t<T>& value) {
        tStatus2 status;
        (*this)[id].setValue(kStateUserSet, value, status);
        EXPECT_TRUE(status.code == 0 || status.code == kStatusValueOutOfRange);
        return status.code == 0;
    }
    template <class T>
    T coerce(nKvExpert200::tAttributeId<T> id, const std::type_identity_t<T>& value) {
        EXPECT_TRUE(accepts(id, value));
        EXPECT_EQ((*this)[id].getUserValue(), value);
        return (*this)[id].getCoercedValue();
    }

  private:
    std::map<i32, std::unique_ptr<tAttributeBase>> attributes_;
};

TEST(ModelDefaults, TheSettersOfAllModelsMakeTheirCalls) {
    std::map<tKind, int> calls;
    int setters = 0;
    for (const tBoardDescriptor& model : getBoardDescriptors()) {
        for (const auto* group :
             {findAIDefaultsGroup(model), findAODefaultsGroup(model), findCDIODefaultsGroup(model)}) {
            ASSERT_NE(group, nullptr) << "modelDefaults.cpp needs a row of " << model.name;
            for (const tDefaultsSetter& setter : {group->device, group->timing, group->channel}) {
                setters += static_cast<bool>(setter);
                const tDefaulted applied(setter);
                for (const tDefaultRows rows : setter.lists)
                    for (const tAttributeDefault& row : rows)
                        ++calls[setter.resolve(row).getKind()];
            }
        }
    }
    const std::string_view advice = "a new model or attribute adds to these sums: enter them anew";
    EXPECT_EQ(setters, 117) << advice;

    // Besides: two setters for the kinds of input, and three and two for the frequency output.
    using namespace nDefaults;
    const std::pair<tDefaultRows, int> others[]{{kAccessoryAIChannel, 2},
                                                {kCounterOutputChannel, 3},
                                                {kCounterOutputTiming, 2},
                                                {kCounterOutputReferenceClock, 1}};
    for (const auto& [rows, times] : others)
        for (const tAttributeDefault& row : rows)
            calls[row.getKind()] += times;
    const std::map<tKind, int> expected{{tKind::kU64, 41},
                                        {tKind::kI32, 490},
                                        {tKind::kU32Continuous, 88},
                                        {tKind::kF64Continuous, 674},
                                        {tKind::kI32Discrete, 1147},
                                        {tKind::kU32Discrete, 174},
                                        {tKind::kF64Discrete, 113},
                                        {tKind::kString, 212},
                                        {tKind::kStringDiscrete, 38},
                                        {tKind::kChannelName, 140},
                                        {tKind::kStringList, 164}};
    for (const auto& [kind, count] : expected)
        EXPECT_EQ(calls[kind], count) << static_cast<int>(kind) << ": " << advice;
}

TEST(ModelDefaults, InputsAgreeWithTheBoardDescriptors) {
    for (const tBoardDescriptor& model : getBoardDescriptors()) {
        SCOPED_TRACE(model.name);
        const nSylRLP100::tAIRecord& ai = *model.aiRecord;
        const nSylRLP100::tAIFrontEndCaps& frontEnd = *ai.converter->frontEnd;
        const tExpertDefaultsGroup& group = *findAIDefaultsGroup(model);
        tDefaulted device(group.device), timing(group.timing), channel(group.channel);

        const u32 samples = ai.fifo->sizeInBytes / ai.fifo->sampleSizeInBytes;
        EXPECT_EQ(device[kInputOnboardBufferSize].getDefaultValue(), samples);
        EXPECT_TRUE(channel.accepts(kAITransferThreshold, samples));
        EXPECT_FALSE(channel.accepts(kAITransferThreshold, samples + 1));
        EXPECT_EQ(channel[kAIResolution].getDefaultValue(), ai.converter->parameters->resolution);
        EXPECT_EQ(channel[kAIDataJustification].getDefaultValue() == kLeftJustified,
                  ai.fifo->isLeftJustified);
        EXPECT_EQ(channel[kAIDeviceLimitHigh].getDefaultValue(), frontEnd.limits.high);
        EXPECT_EQ(channel[kAIDeviceLimitLow].getDefaultValue(), frontEnd.limits.low);
        EXPECT_EQ(channel.accepts(kAITransferCondition, kCustomThreshold), ai.hasProgrammableThreshold);
        EXPECT_EQ(channel.accepts(kAITransferCondition, kAfterAcquisition), ai.fifo->inputWindow != nullptr);
        EXPECT_EQ(channel.accepts(kAIFilterEnable, 1), !frontEnd.filterCutoffs.empty());
        for (const f64 cutoff : frontEnd.filterCutoffs)
            EXPECT_EQ(channel.coerce(kAIFilterCutoff, cutoff - 1), cutoff);

        // Just beyond one range lies the next wider one, so the lists hold nothing between them.
        f64 narrower = 0;
        const auto& ranges = frontEnd.ranges->supportedRanges;
        for (auto range = ranges.rbegin(); range != ranges.rend(); ++range) {
            EXPECT_EQ(channel.coerce(kAIRangeHigh, narrower + 1e-3), (*range)->maximum.toDouble());
            EXPECT_EQ(channel.coerce(kAIRangeLow, -narrower - 1e-3), (*range)->minimum.toDouble());
            narrower = (*range)->maximum.toDouble();
        }
        EXPECT_EQ(channel.coerce(kAIRangeHigh, 1000), narrower);

        for (const tBoardDescriptor& other : getBoardDescriptors())
            for (const nSylRLP100::tInputSource& source : other.aiRecord->converter->frontEnd->sources)
                EXPECT_EQ(
                    channel.accepts(kAIInputSource, source.name),
                    std::ranges::count(frontEnd.sources, source.name, &nSylRLP100::tInputSource::name) != 0);

        EXPECT_EQ(timing.accepts(kStartTriggerType, kAnalogEdge), ai.analogTrigger != nullptr);
        EXPECT_EQ(timing.accepts(kReferenceTriggerType, kAnalogWindow), ai.analogTrigger != nullptr);
        EXPECT_EQ(timing.accepts(kSampleClockDivisor, 16777217),
                  ai.timing->sampleClockDivisor.maximum > 16777216);
        EXPECT_EQ(timing.has(kReferenceClockRate), model.timingRecord->hasReferenceClock);
        EXPECT_EQ(timing.has(kMasterTimebaseRate), model.timingRecord->exportsMasterTimebase);

        for (const nSylRLP100::tPhysicalChannelEntry& input : model.routingRecord->aiChannels) {
            tDefaulted added(*findAccessoryAIChannelDefaults(input));
            tStatus2 status;
            EXPECT_EQ(added[kAITerminalConfiguration].getDefaultValue(),
                      nSylRLP100::terminalConfigurationCode(input.terminalConfigurations[0], status));
            EXPECT_EQ(added.accepts(kAICoupling, kCouplingAC), input.couplings == 3);
        }
    }
}

TEST(ModelDefaults, OutputsAndLinesAgreeWithTheBoardDescriptors) {
    for (const tBoardDescriptor& model : getBoardDescriptors()) {
        SCOPED_TRACE(model.name);
        const tExpertDefaultsGroup &ao = *findAODefaultsGroup(model), &cdio = *findCDIODefaultsGroup(model);
        ASSERT_EQ(static_cast<bool>(ao.device), model.aoRecord != nullptr);
        ASSERT_EQ(static_cast<bool>(cdio.device), model.cdioRecord != nullptr);
        if (model.aoRecord != nullptr) {
            EXPECT_EQ(tDefaulted(ao.device)[kOutputOnboardBufferSize].getDefaultValue(),
                      model.aoRecord->fifoSize);
            EXPECT_EQ(tDefaulted(ao.channel)[kAOResolution].getDefaultValue(), model.aoRecord->resolution);
            EXPECT_EQ(tDefaulted(ao.timing)[kSampleClockSource].getDefaultValue(), u"ao/SampleClockTimebase");
        }
        if (model.cdioRecord != nullptr) {
            EXPECT_EQ(tDefaulted(cdio.device)[kInputOnboardBufferSize].getDefaultValue(),
                      model.cdioRecord->fifoSize);
        }
    }
}

TEST(ModelDefaults, NewerBoardsCoerceRangesAndRefuseAnInputPauseTrigger) {
    for (const char* name : {"PCI-R784", "PXIe-R754"}) {
        const tExpertDefaultsGroup& group = *findAIDefaultsGroup(board(name));
        tDefaulted timing(group.timing), channel(group.channel);
        EXPECT_EQ(channel.coerce(kAIRangeHigh, 3), 5);
        EXPECT_EQ(channel.coerce(kAIRangeLow, -3), -5);
        for (const i32 type : {kDigitalLevel, kAnalogLevel, kAnalogWindow, kNoTrigger})
            EXPECT_EQ(timing.accepts(kPauseTriggerType, type), type == kNoTrigger);
        EXPECT_EQ(timing[kTimedLoopAction].getDefaultValue(), 0xFFFFFFFF);
        EXPECT_EQ(timing[kSampleClockDestinations].getDefaultValue(), std::vector<tName>{u""});
        EXPECT_TRUE(
            tDefaulted(findAODefaultsGroup(board(name))->timing).accepts(kPauseTriggerType, kDigitalLevel));
    }
}

TEST(ModelDefaults, NothingIsSetWithoutASetterOrAfterAnError) {
    tBoardDescriptor unknown = board("PCI-R740");
    unknown.productID = 1;
    EXPECT_EQ(findAIDefaultsGroup(unknown), nullptr);
    EXPECT_EQ(findAccessoryAIChannelDefaults({.name = u"ai0", .couplings = 2}), nullptr);

    tDefaulted expert;
    expert.add(kOutputBufferSize, tKind::kI32);
    tStatus2 status, failed;
    failed.code = -1;
    applyAODeviceDefaults(board("PCI-R752"), expert, status);
    applyAODeviceDefaults(unknown, expert, status);
    applyAODeviceDefaults(board("PCI-R740"), expert, failed);
    EXPECT_EQ(expert[kOutputBufferSize].getState(), kStateNeverSet);
    applyAODeviceDefaults(board("PCI-R740"), expert, status);
    EXPECT_TRUE(expert[kOutputBufferSize].isDefault(status));
}

TEST(ModelDefaults, TheFrequencyOutputTakesItsTerminalAndClock) {
    for (const bool hasReferenceClock : {false, true}) {
        tDefaulted expert;
        expert.add(kCOOutputTerminal, tKind::kString);
        expert.add(kReferenceClockRate, tKind::kF64Discrete);
        tStatus2 status;
        setCounterOutputChannelDefaults(tCounterOutputTerminal::kPFI8, expert, status);
        setCounterOutputTimingDefaults(hasReferenceClock, expert, status);
        EXPECT_EQ(expert[kCOOutputTerminal].getDefaultValue(), u"PFI8");
        EXPECT_EQ(expert[kReferenceClockRate].isDefault(status), hasReferenceClock);
    }
}

TEST(AttributeInitializers, AnAttributeOfAnotherTypeIsRefused) {
    tDefaulted expert;
    expert.add(kStartTriggerAnalogSource, tKind::kString);
    tStatus2 notANumber, notAChannelName, noMemory;
    initI32Attribute(expert, kStartTriggerAnalogSource, 1, notANumber);
    initChannelNameAttribute(expert, kStartTriggerAnalogSource, u"PFI0", notAChannelName);
    {
        const nKvHostSim::tAllocationLimit limit(2);
        initStringAttribute(expert, kStartTriggerAnalogSource, u"PFI0", noMemory);
    }
    EXPECT_EQ(notANumber.code, kStatusWrongClass);
    EXPECT_EQ(notAChannelName.code, kStatusWrongClass);
    EXPECT_EQ(noMemory.code, kStatusNoMemory);
    EXPECT_EQ(expert[kStartTriggerAnalogSource].getState(), kStateNeverSet);
}

}  // namespace
