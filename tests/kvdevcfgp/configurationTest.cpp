/*
 * Checks how names, GUIDs, accessories and physical channels are found in a device store that each
 * test fills for itself. The fixture stores two devices and opens a configuration on them; their
 * records name the supplier class that lists a device's channels and, for the second device, the
 * mapper class that turns one channel into several configurations. Two globals link the tests to
 * these classes: supplies counts the supplier's calls and so reveals whether a list was kept, and
 * failure passes one error code to whichever of the two is called next.
 */
#include <gtest/gtest.h>

#include "kvdevcfgp/configuration.h"
#include "kvdiagp/description.h"
#include "support/tStatusHolder.h"

namespace {

using namespace nKvDevCfg100;
using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;
using tTexts = std::vector<std::u16string>;

constexpr i32 kInput = 1200010420, kOutput = 1300010421;
constexpr tGUID kBoard{{1, 0, 0, 0}}, kMappedBoard{{2, 0, 0, 0}};

// Global because the test does not create the suppliers itself; the fixture sets it back to zero
// for each test.
int supplies = 0;
i32 failure = 0;

// "ai0"; port 0 with eight inputs; port 1 with two outputs, which stand before their port.
struct tTestSupplier : iPhysicalChannelSupplier {
    void supplyPhysicalChannels(const tGUID& device, tPhysicalChannelList& channels,
                                tDevCfgConfiguration& configuration, tStatus2& status) override {
        ++supplies;
        // The answer is not used. The call makes sure that a supplier may ask the configuration
        // while the configuration is waiting for it.
        configuration.getDeviceConfiguration().getProductNumber(device, status);
        // The reference points into channels, so it is used only until the next channel is added,
        // which may move the elements.
        const auto add = [&](const std::u16string& name, const char* expert) -> tPhysicalChannelInfo& {
            channels.emplace_back().setName(name, status);
            channels.back().setExpert(expert, status);
            return channels.back();
        };
        const auto addLines = [&](const std::u16string& port, char16_t count, i32 usage, const char* expert) {
            tTexts names;
            // The line number is a single character, so count must not exceed 10.
            for (char16_t digit = u'0'; digit < u'0' + count; ++digit) {
                tPhysicalChannelInfo& line = add(names.emplace_back(port + u"/line" + digit), expert);
                line.isLine = 1;
                line.setUsageTypes({usage}, status);
                if (usage == kOutput)
                    line.setAliases({std::u16string(u"PFI") + digit}, status);
            }
            return names;
        };
        add(u"ai0", "tAnalog");
        add(u"port0", "");
        const tTexts inputs = addLines(u"port0", 8, kInput, "tIn");
        // Index 1 is port0, because only ai0 was added before it. It is looked up again here since
        // adding the lines may have moved it.
        channels[1].setExpansionList(inputs, status);
        // The lines are added before their port, which gives the filter test a list whose order it
        // has to correct.
        const tTexts outputs = addLines(u"port1", 2, kOutput, "tOut");
        add(u"port1", "").setExpansionList(outputs, status);
        // Takes the injected code and clears it, so only one call fails. The list is already full
        // by then, and the caller has to discard it.
        setCode(&status.code, std::exchange(failure, 0));
    }
};

struct tTestMapper : iParentPhysicalChannelMapper {
    void mapPhysicalChannel(tDevCfgConfiguration&, const nKvExpert200::tPhysicalChannelConfiguration& channel,
                            tChannelConfigurationList& configurations, tStatus2& status) override {
        // The channel itself stays first and an accessory with the same names follows. A failure
        // set below leaves both entries behind for the caller to drop.
        configurations = {channel, {kBoard, channel.names, "tAccessory", {}}};
        setCode(&status.code, std::exchange(failure, 0));
    }
};

tTexts textsOf(const std::vector<tName>& names) {
    tTexts texts;
    for (const tName& name : names)
        texts.push_back(name.str());
    return texts;
}

class Configuration : public testing::Test, public tStatusHolder {
  protected:
    Configuration() {
        supplies = 0;
        // The devices are stored before the configuration is opened. Only the second one has a
        // mapper.
        addDevice(kBoard, u"Dev1", u"tTestSupplier", u"");
        addDevice(kMappedBoard, u"Dev2", u"tTestSupplier", u"tTestMapper");
        configuration = tDevCfgConfiguration::initialize(u"", 0, status);
    }
    // The stores are global, so without this the next test would find these devices again.
    ~Configuration() override { nKelm100::clearStores(); }

    void addDevice(const tGUID& guid, const char16_t* name, const char16_t* supplier,
                   const char16_t* mapper) {
        nKelm100::tDeviceRecord record;
        record.guid = guid;
        record.name = name;
        // Derived from the GUID so that tests can tell devices by number: kMappedBoard gives 100 +
        // 2 = 102.
        record.productID = 100 + guid.words[0];
        record.channelSupplier = supplier;
        record.channelMapper = mapper;
        nKelm100::addDevice(record, status);
    }
    tDeviceConfiguration& devices() { return configuration->getDeviceConfiguration(); }

    // Declared before configuration and so destroyed after it, which keeps both classes there for
    // as long as the configuration lives.
    const nKvBroker100::tClassImplementation classes[2]{KV_CLASS(tTestSupplier), KV_CLASS(tTestMapper)};
    std::unique_ptr<tDevCfgConfiguration> configuration;
};

TEST_F(Configuration, NameGUIDAndProductNumberAgree) {
    EXPECT_EQ(devices().getDevices(status), (std::vector{kBoard, kMappedBoard}));
    // The lookup ignores case, while the way back below gives the name as it was stored.
    EXPECT_EQ(devices().getDeviceGuidByDeviceIdentifier(u"dev2", status), kMappedBoard);
    EXPECT_EQ(devices().getDeviceIdentifier(kMappedBoard, status).str(), u"Dev2");
    EXPECT_EQ(devices().getProductNumber(kMappedBoard, status), 102u);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_FALSE(devices().getDeviceGuidByDeviceIdentifier(u"Dev9", status).isValid());
    EXPECT_EQ(takeCode(), kStatusNotInStore);
    EXPECT_EQ(tDevCfgConfiguration::initialize(u"elsewhere", 0, status), nullptr);
    EXPECT_EQ(takeCode(), kStatusNotInStore);
}

TEST_F(Configuration, AccessoriesCorrespondToTheirEntries) {
    for (const u32 n : {0u, 1u})
        nKelm100::addAccessory({kBoard, tGUID({10 + n, 0, 0, 0}), tGUID({20 + n, 0, 0, 0}), 600 + n, n, 0},
                               status);
    std::vector<tGUID> accessories, entries;
    devices().getConnectedAccessoriesForDevice(kBoard, accessories, entries, status);
    // The two lists run in parallel: accessories[1] belongs to entries[1], and its product number
    // is 600 + 1.
    EXPECT_EQ(entries, (std::vector{tGUID({20, 0, 0, 0}), tGUID({21, 0, 0, 0})}));
    ASSERT_EQ(accessories.size(), 2u);
    EXPECT_EQ(devices().getProductNumber(accessories[1], status), 601u);
    // Passes the filled lists on purpose, since a device without accessories must empty them.
    devices().getConnectedAccessoriesForDevice(kMappedBoard, accessories, entries, status);
    EXPECT_TRUE(accessories.empty() && entries.empty());
    EXPECT_EQ(status.code, 0);
}

TEST_F(Configuration, ASectionIsFoundByItsClass) {
    const IkelmObjectEZPtr device = configuration->getStorage(status).openObject(kBoard, status);
    EXPECT_TRUE(
        tDevCfgConfiguration::getCapabilityByCLSID(device, nKelm100::kCalibrationSectionClass, status));
    // A section that is not there is an answer and not an error, so status stays clean.
    EXPECT_FALSE(tDevCfgConfiguration::getCapabilityByCLSID(device, nKelm100::kSensorSectionClass, status));
    EXPECT_EQ(status.code, 0);
}

TEST_F(Configuration, PortsLinesAndRangesExpand) {
    // Names match in any case, aliases lead to their line, and a range may run downwards. One line
    // beyond the port spoils the whole range instead of shortening it. 4294967296 is 2 to the
    // power of 32 and would become 0 in 32 bits, so line0:0 would wrongly pass.
    const std::pair<const char16_t*, tTexts> cases[]{
        {u"PORT1", {u"port1/line0", u"port1/line1"}},
        {u"pfi1", {u"port1/line1"}},
        {u"port0/line2:4", {u"port0/line2", u"port0/line3", u"port0/line4"}},
        {u"port0/line1:0", {u"port0/line1", u"port0/line0"}},
        {u"port0/line6:8", {}},
        {u"port0/line0:4294967296", {}},
        {u"port0/line0:", {}},
        {u":", {}},
        {u"ai0", {}},
    };
    for (const auto& [name, expected] : cases) {
        std::vector<tName> lines;
        devices().expandPortPhysicalChannel(kBoard, name, lines, status);
        EXPECT_EQ(textsOf(lines), expected);
        EXPECT_EQ(takeCode(), expected.empty() ? kStatusNoSuchChannel : 0);
    }
    EXPECT_EQ(devices().getNumLinesInPort(kBoard, u"port0", status), 8u);
    EXPECT_EQ(devices().getNumLinesInPort(kBoard, u"PFI0", status), 1u);
    // Unlike the expansion above, counting the lines of an unknown port gives 0 without an error.
    EXPECT_EQ(devices().getNumLinesInPort(kBoard, u"port9", status), 0u);
    EXPECT_EQ(status.code, 0);
}

TEST_F(Configuration, TheFilterPutsAPortBeforeItsLines) {
    std::vector<tName> lines, withPorts;
    devices().getFilteredDevicePhysicalChannelsFromUsageType(u"dev1", {kOutput}, 0, lines, status);
    devices().getFilteredDevicePhysicalChannelsFromUsageType(u"dev1", {kOutput}, 1, withPorts, status);
    EXPECT_EQ(textsOf(lines), (tTexts{u"Dev1/port1/line0", u"Dev1/port1/line1"}));
    // The supplier lists port1 after its lines, yet it must come first here. The names begin with
    // the stored Dev1 although dev1 was asked for.
    EXPECT_EQ(textsOf(withPorts), (tTexts{u"Dev1/port1", u"Dev1/port1/line0", u"Dev1/port1/line1"}));
}

TEST_F(Configuration, AChannelNamesItsExpert) {
    // Each case has the name asked for, the name expected inside the device and the expert. port0
    // has no expert of its own and takes that of its lines; PFI1 turns into the line behind the
    // alias; a range stays one entry in the spelling of the caller.
    const std::tuple<const char16_t*, const char16_t*, const char*> cases[]{
        {u"/dev1/AI0", u"ai0", "tAnalog"},
        {u"Dev1/port0", u"port0", "tIn"},
        {u"Dev1/PFI1", u"port1/line1", "tOut"},
        {u"Dev1/Port0/line0:3", u"Port0/line0:3", "tIn"},
    };
    tChannelConfigurationList list;
    for (const auto& [fullName, name, expert] : cases) {
        devices().getPhysicalChannelConfigurations(fullName, list, status);
        ASSERT_EQ(list.size(), 1u);
        EXPECT_EQ(list[0].componentGUID, kBoard);
        EXPECT_EQ(textsOf(list[0].names), tTexts{name});
        EXPECT_EQ(list[0].expertClassName, expert);
        EXPECT_EQ(list[0].deviceIdentifier.str(), u"Dev1");
    }
    devices().getPhysicalChannelConfigurations(u"Dev1/ai9", list, status);
    // The description is looked at while status still holds the error, before takeCode().
    const auto* description = nKvBroker100::castTo<nKvDiag100::tStatus2Description>(status.getDescription());
    ASSERT_NE(description, nullptr);
    EXPECT_TRUE(description->hasReportItem(1) && description->hasReportItem(30));
    EXPECT_EQ(takeCode(), kStatusNoSuchChannel);
    devices().getPhysicalChannelConfigurations(u"Dev9/ai0", list, status);
    EXPECT_EQ(takeCode(), kStatusNotInStore);
    EXPECT_TRUE(list.empty());
}

TEST_F(Configuration, TheMapperAnswersTheWholeListOrNothing) {
    tChannelConfigurationList list;
    devices().getPhysicalChannelConfigurations(u"Dev2/ai0", list, status);
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(list[1].expertClassName, "tAccessory");
    // Set only after the first lookup: the channels are kept by now, so the supplier is not asked
    // again and the code reaches the mapper.
    failure = kStatusInconsistent;
    devices().getPhysicalChannelConfigurations(u"Dev2/ai0", list, status);
    EXPECT_EQ(takeCode(), kStatusInconsistent);
    EXPECT_TRUE(list.empty());
}

TEST_F(Configuration, ChannelsAreKeptUntilAChangeIsDetected) {
    failure = kStatusInconsistent;
    EXPECT_EQ(devices().getPhysicalChannels(kBoard, status), nullptr);
    EXPECT_EQ(takeCode(), kStatusInconsistent);
    // The failed list was not kept, so this is the second call of the supplier.
    const auto first = devices().getPhysicalChannels(kBoard, status);
    addDevice(tGUID({3, 0, 0, 0}), u"Dev3", u"tTestMapper", u"");
    // The store has changed, but nobody looks for changes yet, so the same list comes back.
    EXPECT_EQ(devices().getPhysicalChannels(kBoard, status), first);
    EXPECT_EQ(supplies, 2);

    // From here the added device is noticed: the first request supplies anew, and the second finds
    // nothing new, which makes 3.
    configuration->enableChangeDetection(status);
    devices().getPhysicalChannels(kBoard, status);
    devices().getPhysicalChannels(kBoard, status);
    EXPECT_EQ(supplies, 3);
    // This device names the mapper as its supplier, a class that exists but does not offer the
    // supplier's interface.
    devices().getPhysicalChannels(tGUID({3, 0, 0, 0}), status);
    EXPECT_EQ(takeCode(), kStatusWrongClass);
}

TEST_F(Configuration, NothingAnswersAfterFinalize) {
    // Loads the channels first, so that the null further down shows that even a kept list is no
    // longer given out.
    devices().getPhysicalChannels(kBoard, status);
    configuration->finalize(status);
    // A second finalize must do nothing and report nothing.
    configuration->finalize(status);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(devices().getPhysicalChannels(kBoard, status), nullptr);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
    EXPECT_EQ(devices().getProductNumber(kBoard, status), 0u);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
}

TEST(PhysicalChannelName, SplitsAtItsLastSlash) {
    for (const auto& [full, device] :
         {std::pair{u"Dev1/ai0", u"Dev1"}, {u"/Dev1/ai0", u"Dev1"}, {u"ai0", u""}}) {
        tName deviceName = u"old", channelName;
        tStatus2 status;
        splitPhysicalChannelName(full, deviceName, channelName, status);
        EXPECT_EQ(deviceName.str(), device);
        EXPECT_EQ(channelName.str(), u"ai0");
    }
}

}  // namespace
