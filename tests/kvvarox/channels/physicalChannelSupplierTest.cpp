#include "kvtaskp/attributeNames.h"
#include "kvvarox/channels/tPhysicalChannelSupplier.h"
#include "support/expertRig.h"
#include "support/loadedModule.h"

namespace {

using namespace nExpertRig;
using namespace nKvDevCfg100;
using nSylX100::tName;

TEST(PhysicalChannelSupplier, ListsTheChannelsOfAnR754) {
    const tStoredDevice device(findBoard("PXIe-R754"));
    tStatus2 status;
    const auto configuration = tDevCfgConfiguration::initialize(u"", 0, status);
    const auto channels = configuration->getDeviceConfiguration().getPhysicalChannels(kDevice, status);
    ASSERT_EQ(status.code, 0);
    ASSERT_EQ(channels->size(), 4u + 2 + 27 + 3);

    const tPhysicalChannelInfo &input = (*channels)[3], &port = (*channels)[15], &line = (*channels)[16];
    EXPECT_EQ(input.getName(), u"ai3");
    EXPECT_EQ(input.getExpert(), "nSylX100::tAIDeviceExpert");
    EXPECT_EQ(input.getSupportedTerminalConfigurationTypes(),
              std::vector<i32>{nKvAttributes::kDifferentialTerminal});
    EXPECT_EQ(input.getUsageTypes().front(), 1000010134);
    EXPECT_EQ((*channels)[4].getName(), u"ao0");
    EXPECT_EQ(port.getName(), u"port1");
    EXPECT_TRUE(port.isPort && port.getAliases().empty() && port.getExpansionList().size() == 8);
    EXPECT_EQ(line.getName(), u"port1/line0");
    EXPECT_EQ(line.getAliases(), (std::vector<std::u16string>{u"line8", u"PFI0"}));
    EXPECT_EQ(line.getUsageTypes(), (std::vector{1200010420, 1300010421}));
    EXPECT_TRUE(line.isLine && line.isNotPort && line.portNumber == 1 && line.device == kDevice);

    // The same supplier numbers its lines from 0 again; the plain one has no aliases.
    tVaroPhysicalChannelSupplier varo;
    tPhysicalChannelList twice, plain;
    varo.supplyPhysicalChannels(kDevice, twice, *configuration, status);
    varo.supplyPhysicalChannels(kDevice, twice, *configuration, status);
    tPhysicalChannelSupplier().supplyPhysicalChannels(kDevice, plain, *configuration, status);
    EXPECT_EQ(twice.at(channels->size() + 16).getAliases(), line.getAliases());
    EXPECT_TRUE(plain.at(16).getAliases().empty());
}

TEST(PhysicalChannelSupplier, RefusesAnUnknownProduct) {
    nSylRLP100::tBoardDescriptor unknown = findBoard("PCI-R740");
    unknown.productID = 1;
    const tStoredDevice device(unknown);
    tStatus2 status;
    const auto configuration = tDevCfgConfiguration::initialize(u"", 0, status);
    EXPECT_EQ(configuration->getDeviceConfiguration().getPhysicalChannels(kDevice, status), nullptr);
    EXPECT_EQ(status.code, kStatusProductNotSupported);
}

}  // namespace
