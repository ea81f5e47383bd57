#include "kvdevcfgp/configuration.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "kvtaskp/tReport.h"

namespace nKvDevCfg100 {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

namespace {

using tLines = std::vector<const tPhysicalChannelInfo*>;

bool isSameName(std::u16string_view a, std::u16string_view b) {
    return nKvTaskS100::compareIgnoreCase(a, b) == 0;
}

bool hasName(const std::vector<std::u16string>& names, std::u16string_view name) {
    return std::ranges::any_of(names, [&](const std::u16string& one) { return isSameName(one, name); });
}

std::u16string_view withoutLeadingSlash(std::u16string_view name) {
    return name.starts_with(u'/') ? name.substr(1) : name;
}

// Class names and numbers are plain ASCII. Any other character becomes a question mark, which occurs in
// neither.
std::string toASCII(std::u16string_view text) {
    std::string narrow;
    for (const char16_t unit : text)
        narrow += unit < 0x80 ? static_cast<char>(unit) : '?';
    return narrow;
}

std::optional<u32> toLineNumber(std::u16string_view text) {
    const std::string digits = toASCII(text);
    u32 number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return error == std::errc() && end == digits.data() + digits.size() ? std::optional(number)
                                                                        : std::nullopt;
}

const tPhysicalChannelInfo* findChannel(const tPhysicalChannelList& channels, std::u16string_view name) {
    const auto found = std::ranges::find_if(channels, [&](const tPhysicalChannelInfo& channel) {
        return isSameName(channel.getName(), name) || hasName(channel.getAliases(), name);
    });
    return found != channels.end() ? &*found : nullptr;
}

// "port0/line2:5", upwards or downwards. Empty unless the device has every one of the lines.
tLines findLineRange(const tPhysicalChannelList& channels, std::u16string_view name) {
    const std::size_t colon = name.rfind(u':');
    if (colon == name.npos)
        return {};
    const std::u16string_view stem =
        name.substr(0, name.substr(0, colon).find_last_not_of(u"0123456789") + 1);
    const std::optional<u32> first = toLineNumber(name.substr(stem.size(), colon - stem.size()));
    const std::optional<u32> last = toLineNumber(name.substr(colon + 1));
    if (!first || !last || stem.find(u'/') == stem.npos)
        return {};

    tLines lines;
    for (u32 number = *first;; number < *last ? ++number : --number) {
        const std::string digits = std::to_string(number);
        const tPhysicalChannelInfo* line =
            findChannel(channels, std::u16string(stem).append(digits.begin(), digits.end()));
        if (line == nullptr || line->isLine == 0)
            return {};
        lines.push_back(line);
        if (number == *last)
            return lines;
    }
}

tLines listLines(const tPhysicalChannelList& channels, const tPhysicalChannelInfo& channel) {
    if (channel.isLine != 0)
        return {&channel};
    tLines lines;
    for (const std::u16string& lineName : channel.getExpansionList())
        if (const tPhysicalChannelInfo* line = findChannel(channels, lineName))
            lines.push_back(line);
    return lines;
}

// The lines that a port, a line or a range stands for; empty for any other name.
tLines findLines(const tPhysicalChannelList& channels, std::u16string_view name) {
    const tPhysicalChannelInfo* channel = findChannel(channels, name);
    return channel != nullptr ? listLines(channels, *channel) : findLineRange(channels, name);
}

void reportNoSuchChannel(const tGUID& device, std::u16string_view name, tStatus2& status) {
    raise(status, kStatusNoSuchChannel,
          nKvExpert200::tReport().device(device).add(nKvDiag100::kItemPhysicalChannel, name));
}

template <class T>
std::unique_ptr<T> createNamed(const std::u16string& className, tStatus2& status) {
    std::string narrow;
    tryAllocate(&status.code, [&] { narrow = toASCII(className); });
    return nKvBroker100::createByName<T>(narrow, &status.code);
}

}  // namespace

std::unique_ptr<tDevCfgConfiguration> tDevCfgConfiguration::initialize(const std::u16string& hostName,
                                                                       u32 flags, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    IkelmObject* root = nullptr;
    if (const i32 result = kelmGetConfiguration(hostName.c_str(), flags, &root); result < 0) {
        raise(status, mapConfigStoreError(result),
              nKvExpert200::tReport().add(nKvDiag100::kItemRequestedValue, hostName));
        return nullptr;
    }
    return initialize2(IkelmObjectEZPtr::adopt(root), status);
}

std::unique_ptr<tDevCfgConfiguration> tDevCfgConfiguration::initialize2(const IkelmObjectEZPtr& storage,
                                                                        tStatus2& status) {
    if (!storage)
        raise(status, kStatusObjectMissing);
    std::unique_ptr<tDevCfgConfiguration> configuration;
    tryAllocate(&status.code, [&] { configuration.reset(new tDevCfgConfiguration(storage)); });
    return configuration;
}

IkelmObjectEZPtr tDevCfgConfiguration::getCapabilityByCLSID(const IkelmObjectEZPtr& device,
                                                            const tGUID& classID, tStatus2& status) {
    for (const IkelmObjectEZPtr& section : device.getObjectList(nKelm100::kSections, status))
        if (section.isOfClass(classID, status) != 0)
            return section;
    return {};
}

void tDevCfgConfiguration::enableChangeDetection(tStatus2& status) {
    if (!getStorage(status))
        return;
    const std::lock_guard lock(devices_.mutex_);
    devices_.detectsChanges_ = true;
}

void tDevCfgConfiguration::finalize(tStatus2&) {
    const std::lock_guard lock(devices_.mutex_);
    devices_.storage_ = {};
    devices_.kept_.clear();
}

tDeviceConfiguration::tDeviceConfiguration(tDevCfgConfiguration& owner, IkelmObjectEZPtr storage)
    : owner_(owner), storage_(std::move(storage)) {}

IkelmObjectEZPtr tDeviceConfiguration::getStorage(tStatus2& status) {
    const std::lock_guard lock(mutex_);
    if (!storage_)
        raise(status, kStatusObjectMissing);
    return status.code < 0 ? IkelmObjectEZPtr() : storage_;
}

IkelmObjectEZPtr tDeviceConfiguration::open(const tGUID& device, tStatus2& status) {
    return getStorage(status).openObject(device, status);
}

u32 tDeviceConfiguration::getProductNumber(const tGUID& device, tStatus2& status) {
    return open(device, status).getU32Property(nKelm100::kProductID, status);
}

tName tDeviceConfiguration::getDeviceIdentifier(const tGUID& device, tStatus2& status) {
    return open(device, status).getTextProperty(nKelm100::kDeviceName, status);
}

tGUID tDeviceConfiguration::getDeviceGuidByDeviceIdentifier(const tName& name, tStatus2& status) {
    for (const IkelmObjectEZPtr& device : getStorage(status).getObjectList(nKelm100::kDevices, status))
        if (isSameName(device.getTextProperty(nKelm100::kDeviceName, status), name.str()))
            return device.getGUID(status);
    raise(status, kStatusNotInStore);
    return {};
}

std::vector<tGUID> tDeviceConfiguration::getDevices(tStatus2& status) {
    std::vector<tGUID> guids;
    for (const IkelmObjectEZPtr& device : getStorage(status).getObjectList(nKelm100::kDevices, status))
        tryAllocate(&status.code, [&] { guids.push_back(device.getGUID(status)); });
    if (status.code < 0)
        guids.clear();
    return guids;
}

void tDeviceConfiguration::getConnectedAccessoriesForDevice(const tGUID& device,
                                                            std::vector<tGUID>& accessories,
                                                            std::vector<tGUID>& entries, tStatus2& status) {
    std::vector<tGUID> foundAccessories, foundEntries;
    for (const IkelmObjectEZPtr& entry :
         open(device, status).getObjectList(nKelm100::kAccessoryEntries, status))
        tryAllocate(&status.code, [&] {
            foundAccessories.push_back(entry.getObjectProperty(nKelm100::kAccessory, status).getGUID(status));
            foundEntries.push_back(entry.getGUID(status));
        });
    if (status.code < 0)
        return;
    accessories = std::move(foundAccessories);
    entries = std::move(foundEntries);
}

std::shared_ptr<const tPhysicalChannelList> tDeviceConfiguration::findKept(const tGUID& device,
                                                                           u32 changeCount) {
    const std::lock_guard lock(mutex_);
    const auto kept = std::ranges::find(kept_, device, &tKeptChannels::device);
    const bool isGood = kept != kept_.end() && (!detectsChanges_ || kept->changeCount == changeCount);
    return isGood ? kept->channels : nullptr;
}

void tDeviceConfiguration::keep(const tKeptChannels& kept, tStatus2& status) {
    const std::lock_guard lock(mutex_);
    std::erase_if(kept_, [&](const tKeptChannels& old) { return old.device == kept.device; });
    tryAllocate(&status.code, [&] { kept_.push_back(kept); });
}

std::shared_ptr<const tPhysicalChannelList> tDeviceConfiguration::getPhysicalChannels(const tGUID& device,
                                                                                      tStatus2& status) {
    const IkelmObjectEZPtr storage = getStorage(status);
    if (!storage)
        return nullptr;
    const u32 changeCount = storage.get()->getChangeCount();
    if (auto kept = findKept(device, changeCount))
        return kept;

    const auto supplier = createNamed<iPhysicalChannelSupplier>(
        storage.openObject(device, status).getTextProperty(nKelm100::kChannelSupplier, status), status);
    std::shared_ptr<tPhysicalChannelList> channels;
    if (!tryAllocate(&status.code, [&] { channels = std::make_shared<tPhysicalChannelList>(); }))
        return nullptr;
    supplier->supplyPhysicalChannels(device, *channels, owner_, status);
    keep({device, changeCount, channels}, status);
    return status.code < 0 ? nullptr : channels;
}

void tDeviceConfiguration::expandPortPhysicalChannel(const tGUID& device, const tName& name,
                                                     std::vector<tName>& lines, tStatus2& status) {
    const auto channels = getPhysicalChannels(device, status);
    tryAllocate(&status.code, [&] {
        const tLines found = findLines(*channels, name.str());
        if (found.empty())
            reportNoSuchChannel(device, name.str(), status);
        for (const tPhysicalChannelInfo* line : found)
            lines.emplace_back(line->getName());
    });
}

u32 tDeviceConfiguration::getNumLinesInPort(const tGUID& device, const tName& name, tStatus2& status) {
    const auto channels = getPhysicalChannels(device, status);
    const tPhysicalChannelInfo* channel = channels != nullptr ? findChannel(*channels, name.str()) : nullptr;
    if (channel == nullptr)
        return 0;
    return channel->isLine != 0 ? 1 : static_cast<u32>(channel->getExpansionList().size());
}

void tDeviceConfiguration::getFilteredDevicePhysicalChannelsFromUsageType(const tName& deviceName,
                                                                          const std::vector<i32>& usageTypes,
                                                                          u32 withPorts,
                                                                          std::vector<tName>& channels,
                                                                          tStatus2& status) {
    const tGUID device = getDeviceGuidByDeviceIdentifier(deviceName, status);
    const tName ownName = getDeviceIdentifier(device, status);
    const auto all = getPhysicalChannels(device, status);
    tryAllocate(&status.code, [&] {
        tLines listed;
        const auto list = [&](const tPhysicalChannelInfo& channel) {
            if (std::ranges::find(listed, &channel) == listed.end())
                listed.push_back(&channel);
        };
        for (const tPhysicalChannelInfo& channel : *all) {
            if (std::ranges::find_first_of(channel.getUsageTypes(), usageTypes) ==
                channel.getUsageTypes().end())
                continue;
            for (const tPhysicalChannelInfo& port : *all)
                if (withPorts != 0 && hasName(port.getExpansionList(), channel.getName()))
                    list(port);
            list(channel);
        }
        for (const tPhysicalChannelInfo* channel : listed) {
            const std::u16string name = ownName.str() + u'/' + channel->getName();
            channels.emplace_back(name);
        }
    });
}

void tDeviceConfiguration::getPhysicalChannelConfigurations(const tName& fullName,
                                                            tChannelConfigurationList& configurations,
                                                            tStatus2& status) {
    if (status.code < 0)
        return;
    configurations.clear();
    const std::u16string_view path = withoutLeadingSlash(fullName.str());
    const std::size_t slash = path.find(u'/');
    const std::u16string_view name = slash != path.npos ? path.substr(slash + 1) : u"";

    nKvExpert200::tPhysicalChannelConfiguration own;
    tryAllocate(&status.code, [&] { own.deviceIdentifier = path.substr(0, slash); });
    own.componentGUID = getDeviceGuidByDeviceIdentifier(own.deviceIdentifier, status);
    if (status.code == kStatusNotInStore)
        status.setDescription(nKvExpert200::tReport().add(nKvDiag100::kItemDevice, own.deviceIdentifier));
    own.deviceIdentifier = getDeviceIdentifier(own.componentGUID, status);
    const auto channels = getPhysicalChannels(own.componentGUID, status);
    tryAllocate(&status.code, [&] {
        const tPhysicalChannelInfo* channel = findChannel(*channels, name);
        const tLines lines =
            channel == nullptr ? findLineRange(*channels, name) : listLines(*channels, *channel);
        if (channel == nullptr && lines.empty())
            return reportNoSuchChannel(own.componentGUID, name, status);
        own.names.emplace_back(channel != nullptr ? std::u16string_view(channel->getName()) : name);
        own.expertClassName = (lines.empty() ? channel : lines.front())->getExpert();
    });

    const std::u16string mapperName =
        open(own.componentGUID, status).getTextProperty(nKelm100::kChannelMapper, status);
    if (mapperName.empty())
        tryAllocate(&status.code, [&] { configurations.push_back(own); });
    else if (const auto mapper = createNamed<iParentPhysicalChannelMapper>(mapperName, status))
        mapper->mapPhysicalChannel(owner_, own, configurations, status);
    if (status.code < 0)
        configurations.clear();
}

void splitPhysicalChannelName(const tName& name, tName& deviceName, tName& channelName, tStatus2& status) {
    tryAllocate(&status.code, [&] {
        const std::u16string path(withoutLeadingSlash(name.str()));
        const std::size_t slash = path.rfind(u'/');
        deviceName = path.substr(0, slash != path.npos ? slash : 0);
        channelName = path.substr(slash + 1);
    });
}

}  // namespace nKvDevCfg100
