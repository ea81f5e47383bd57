/*
 * Follows an analog input channel through the experts that an accessory puts on top of a board.
 * The rig plays the board: it stores accessories, asks the configuration for a channel's levels,
 * and creates one expert for each level above its own, each with the one below as parent. A
 * request made at the topmost expert then travels down to the rig, which passes it to its
 * digitizer. Around this, the tests check the mapping, the accessory table, the negative
 * terminals, clean-up after failures and the sensor defaults.
 */
#include <cstring>

#include "kvdevcfgp/configuration.h"
#include "kvvarox/accessories/accessoriesExperts.h"
#include "kvvarox/accessories/accessoryTable.h"
#include "kvvarox/accessories/connectionExperts.h"
#include "kvvarox/expertInterfaces.h"
#include "support/loadedModule.h"
#include "support/tDigitizerRig.h"

namespace {

using namespace nExpertRig;
using nKvExpert200::iDeviceExpert;
using nKvExpert200::tPhysicalChannelConfigurationItr;
using tClassNames = std::vector<std::string>;

// The name must stand in the table exactly as written, since the row found is read without a
// further check.
u32 productOf(std::u16string_view name) {
    return std::ranges::find(getAccessoryTable(), name, &tAccessoryDescriptor::name)->productID;
}

// An R754 with accessories. The rig's digitizer stands in for the board's own expert.
struct tAccessoryRig : tDigitizerRig, iDeviceExpert, iCapsProvider {
    explicit tAccessoryRig(std::initializer_list<std::u16string_view> accessories, bool isSensorOff = false)
        : tDigitizerRig("PXIe-R754") {
        u32 n = 0;
        for (const std::u16string_view name : accessories) {
            ++n;
            // The running number keeps the GUIDs of several accessories apart: the first gets {1,
            // 1, 0, 0} and {1, 2, 0, 0}, the second {2, 1, 0, 0} and {2, 2, 0, 0}.
            nKelm100::addAccessory(
                {kDevice, tGUID({n, 1, 0, 0}), tGUID({n, 2, 0, 0}), productOf(name), 0, isSensorOff}, status);
        }
    }

    tClassNames map(const tName& name) {
        nKvDevCfg100::tDevCfgConfiguration::initialize(u"", 0, status)
            ->getDeviceConfiguration()
            .getPhysicalChannelConfigurations(name, levels, status);
        tClassNames added;
        // Level 0 belongs to the board, which the rig plays itself, so just the levels above it
        // are listed, with the namespace cut off.
        for (std::size_t i = 1; i < levels.size(); ++i)
            added.push_back(levels[i].expertClassName.substr(std::strlen("nSylX100::")));
        return added;
    }
    void createExperts() {
        // Stops once there is one expert for each level above the board's: three levels give two
        // experts. A second channel with as many levels adds none and shares the existing ones.
        for (std::size_t i = 1; experts.size() + 1 < levels.size(); ++i) {
            auto expert = nKvBroker100::createByName<iDeviceExpert>(levels[i].expertClassName, &status.code);
            expert->initialize(&task, openStored(levels[i].componentGUID, status), status);
            expert->setParentExpert(i == 1 ? this : experts.back().get(), status);
            experts.push_back(std::move(expert));
        }
    }
    // The levels have to be mapped first, because both the experts and the channel are made from
    // them. The topmost expert is asked with the last level.
    iChannelExpert* create(const tName& name) {
        map(name);
        createExperts();
        return experts.back()->createChannel(name, {levels, levels.size() - 1}, status);
    }
    std::u16string text(iChannelExpert* channel, i32 id) {
        // Casting to a reference makes a wrong attribute type throw instead of giving null.
        return dynamic_cast<tAttribute<tName>&>(*channel->queryChannelAttributePtr(id, status))
            .getValue(status)
            .str();
    }

    const tBoardDescriptor* getBoardDescriptor() const override { return &board; }
    tObject* queryExpertInterface(const nKvBroker100::tClass&, tStatus2&) override {
        // Lets a test take the interface away and so make channel creation fail.
        if (!hasCaps)
            return nullptr;
        return this;
    }
    iChannelExpert* createChannel(const tName& name, const tPhysicalChannelConfigurationItr& level,
                                  tStatus2& s) override {
        return digitizer.createChannel(name, *level, retriever, nullptr, s);
    }
    void disableChannel(const tName& name, tStatus2& s) override {
        if (s.code >= 0)
            digitizer.removeChannel(name);
    }
    // Answers null by name and the buffer size without one, which shows whether the experts above
    // dropped the channel name on the way down.
    iAttribute* queryDeviceAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryDeviceAttributePtr(i32, tStatus2&) override { return &bufferSize; }
    void initialize(iTaskFacade*, IkelmObjectEZPtr, tStatus2&) override {}
    void setParentExpert(iDeviceExpert*, tStatus2&) override {}
    void addChildExpert(iDeviceExpert*, tStatus2&) override {}
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override {}
    void analyzeChannels(tStatus2&) override {}
    void analyzeTiming(tStatus2&) override {}
    void compile(tStatus2&) override {}

    bool hasCaps = true;
    tAttribute<u32> bufferSize{kInputBufferSize};
    nKvDevCfg100::tChannelConfigurationList levels;
    std::vector<std::unique_ptr<iDeviceExpert>> experts;
};

TEST(AccessoryMapper, AddsADiagramAndTheSensors) {
    const std::string diagram = "tConnectionExpert", sensor = "tAccessoriesDeviceExpert";
    EXPECT_EQ(tAccessoryRig({}).map(u"Dev1/ai0"), tClassNames{});
    EXPECT_EQ(tAccessoryRig({u"TQ-601"}).map(u"Dev1/ao0"), tClassNames{});
    // The diagram comes first and is therefore the parent of the sensor expert. Switching the
    // sensor off leaves the diagram alone, and output channels get neither.
    EXPECT_EQ(tAccessoryRig({u"TQ-601"}).map(u"Dev1/ai0"), (tClassNames{diagram, sensor}));
    EXPECT_EQ(tAccessoryRig({u"TQ-601"}, true).map(u"Dev1/ai0"), tClassNames{diagram});
    EXPECT_EQ(tAccessoryRig({u"TQ-803"}).map(u"Dev1/ai0"), tClassNames{sensor});
    EXPECT_EQ(tAccessoryRig({u"TQ-813"}).map(u"Dev1/ai0"), tClassNames{});
    // Three accessories still yield one expert of each kind.
    EXPECT_EQ(tAccessoryRig({u"TQ-803", u"TQ-607", u"TQ-601"}).map(u"Dev1/ai0"),
              (tClassNames{diagram, sensor}));
}

TEST(AccessoryTable, FindsTheRowOfTheBoardsConnector) {
    tMadeUpBoard made("PXIe-R754");
    tStatus2 status;
    EXPECT_EQ(getAccessoryTable().size(), 37u);
    EXPECT_EQ(findAccessory(0, nullptr, status)->name, u"TQ-701A");
    // Product 1 finds nothing by number; further down, once matching by name is on, the board's
    // lower-case model text finds a row for it.
    EXPECT_EQ(findAccessory(1, &made.board, status), nullptr);
    made.channels.connectorIndex = 1;
    EXPECT_EQ(findAccessory(productOf(u"TQ-602"), &made.board, status)->groundPins.size(), 65u);
    made.channels.matchesAccessoriesByName = true;
    made.channels.modelText = "tq-601";
    EXPECT_EQ(findAccessory(1, &made.board, status)->groundPins[16], 22u);
    EXPECT_EQ(findAccessoryInitializer(productOf(u"TQ-602"), u"AI7", nullptr, status)->channelClassName,
              "nSylX100::tTQ_602CJCChanARI");

    // Class names in the table are plain text that the compiler can't check, so each one that
    // isn't empty is created once here. A misspelt name shows up as a null result.
    for (const tAccessoryDescriptor& row : getAccessoryTable())
        for (const tAccessoryInitializer& entry : row.initializers)
            for (const std::string_view name : {entry.channelClassName, entry.sensorClassName})
                EXPECT_TRUE(
                    name.empty() ||
                    nKvBroker100::createByName<nKvExpert200::iAttributeRangeInitializer>(name, &status.code));
}

TEST(Accessories, AChannelRunsThroughThreeExperts) {
    tAccessoryRig rig({u"TQ-601"});
    // Both channels run through the same two experts. On this accessory ai0 is the reference
    // sensor, so it carries the sensor initializer and ai3 just names it.
    iChannelExpert *sensor = rig.create(u"Dev1/ai0"), *channel = rig.create(u"Dev1/ai3");
    // Qualified because the rig's own compile(tStatus2&) hides the digitizer's version. The
    // topmost expert is compiled after it.
    ASSERT_EQ(rig.tDigitizerRig::compile(), 0);
    rig.experts.back()->compile(rig.status);

    u32 changed = 0;
    const u8 scan[]{0, 0, 0, 0x20};
    auto* provider =
        nKvExpert200::queryTowardsParent<nKvScale200::iInputProviderExpert>(*channel, rig.status);
    EXPECT_EQ(provider->getScaledInputExpression(changed, rig.status)->evaluate(scan, rig.status), 2.5);
    EXPECT_EQ(changed, 1u);
    EXPECT_EQ(rig.text(channel, kAICJCChannelName), u"ai0");
    EXPECT_EQ(rig.text(channel, kAISensorInitializer), u"");
    EXPECT_EQ(rig.text(sensor, kAISensorInitializer), u"nSylX100::tTQ_601CJCSensorARI");
    EXPECT_EQ(rig.text(channel, kAIAccessoryName), u"TQ-601");
    EXPECT_EQ(rig.text(channel, kAINegativeInputTerminal), u"8");
    EXPECT_EQ(rig.text(channel, kPhysicalChannel), u"Dev1/ai3");
    // The rig returns null to a query by name, so getting its buffer size means the name was
    // dropped between the topmost expert and the rig.
    EXPECT_EQ(rig.experts.back()->queryDeviceAttributePtr(kInputBufferSize, u"any", rig.status),
              &rig.bufferSize);

    // The lower-case device name still matches, and the request reaches the digitizer, whose two
    // channels become one.
    rig.experts.back()->disableChannel(u"dev1/ai0", rig.status);
    EXPECT_EQ(rig.digitizer.getChannelCount(), 1u);
    EXPECT_EQ(rig.status.code, 0);
}

TEST(Accessories, TheGroundIsTheAccessorysPinWhereItHasOne) {
    // Input 3 on the TQ-601 has ground pin 64. Inputs 16 and -3, and an accessory without such
    // pins, fall back to AIGND and the input number.
    const std::tuple<const char16_t*, i32, const char16_t*> cases[]{
        {u"TQ-601", 3, u"64"},        {u"TQ-602", 3, u"32"},        {u"TQ-608", 9, u"32"},
        {u"TQ-812", 16, u"AIGND/16"}, {u"TQ-601", -3, u"AIGND/-3"}, {u"PadBox-Q445", 3, u"AIGND/3"}};
    for (const auto& [accessory, input, ground] : cases) {
        // Declared before the rig, so these arrays outlive the channel tables that refer to them.
        const tPhysicalChannelEntry inputs[]{
            {.name = u"ai0", .keyA = input, .keyB = nSylRLP100::kPointGround, .couplings = 1}};
        const nSylRLP100::tPinRecord pins[]{{input, u"", 1}};
        tAccessoryRig rig({accessory});
        rig.channels.aiChannels = inputs;
        rig.channels.aiPins = pins;
        EXPECT_EQ(rig.text(rig.create(u"Dev1/ai0"), kAINegativeInputTerminal), ground);
    }
}

TEST(Accessories, AFailedChannelIsTakenBackAllTheWay) {
    tAccessoryRig rig({u"TQ-602"});
    rig.hasCaps = false;
    EXPECT_EQ(rig.create(u"Dev1/ai1"), nullptr);
    EXPECT_EQ(rig.takeCode(), kStatusObjectMissing);
    rig.hasCaps = true;

    iChannelExpert* channel = nullptr;
    for (u32 allowed = 0; channel == nullptr; ++allowed) {
        // Each pass allows one allocation more until creation succeeds. The check at the top
        // proves that the failure before, including the one without the interface, left no channel
        // behind in the digitizer.
        ASSERT_EQ(rig.digitizer.getChannelCount(), 0u) << allowed;
        const nKvHostSim::tAllocationLimit limit(allowed);
        // Level 2 is the topmost of the three. The experts already exist from the failed create()
        // above.
        channel = rig.experts.back()->createChannel(u"level", {rig.levels, 2}, rig.status);
        ASSERT_EQ(rig.takeCode(), channel != nullptr ? 0 : kStatusNoMemory);
    }
    EXPECT_EQ(rig.text(channel, kAICJCChannelName), u"ai7");

    // An expert that was never given a parent has nowhere to pass the request, so it reports a
    // missing object.
    tConnectionExpert orphan;
    EXPECT_EQ(orphan.createChannel(u"level", {rig.levels, 1}, rig.status), nullptr);
    EXPECT_EQ(rig.takeCode(), kStatusObjectMissing);
}

TEST(Accessories, ASensorInitializerSetsWhatTheProviderHas) {
    tAttribute<f64> maximum{kAIMaximum}, excitation{kAIExcitationValue};
    tAttributeList attributes{{&maximum, &excitation}};
    tStatus2 status;
    nKvBroker100::createByName<nKvExpert200::iAttributeRangeInitializer>("nSylX100::tTQ_602CJCSensorARI",
                                                                         &status.code)
        ->apply(attributes, status);
    EXPECT_EQ(maximum.getDefaultValue(), 100);
    EXPECT_EQ(excitation.getDefaultValue(), 5);
    // The initializer narrows the permitted values as well as setting defaults: after it, 2.5 is
    // refused.
    excitation.setValue(kStateUserSet, 2.5, status);
    EXPECT_EQ(status.code, kStatusValueOutOfRange);
}

}  // namespace
