/*
 * Answers questions about a board from a copy of its configuration, taken once by initialize. The
 * copy is put together in a local object and moved into device_ only if every step succeeded, so
 * the getters see a whole device or an empty one. They pass through getDevice, which hands out a
 * shared empty device while the status holds an error. Driver attributes take another path,
 * through a client that is made on demand and dropped together with the device.
 */
#include "kvpwrupp/deviceCapabilities.h"

#include <algorithm>
#include <limits>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tPermanent.h"
#include "kvrtp/drivers.h"

namespace nKvPwrupX000 {

using nKvDevCfg100::tPhysicalChannelInfo;
using nKvDevCfg100::tPhysicalChannelList;
using nKvDiag100::tStatus2;

namespace {

// The mask of a line, or of all lines of a port.
u32 getLineMask(const tPhysicalChannelInfo& channel, const tPhysicalChannelList& all, tStatus2& status) {
    // A line matches itself or a name in the channel's expansion list. If that list names the
    // lines numbered 0 and 3, the mask is 1 | 8 = 9.
    const std::vector<std::u16string>& names = channel.getExpansionList();
    u32 mask = 0;
    for (const tPhysicalChannelInfo& line : all) {
        if (line.isLine == 0 ||
            (&line != &channel && std::ranges::find(names, line.getName()) == names.end()))
            continue;
        // Shifting a 32-bit value by 32 or more is undefined, so such a line number is left out of
        // the mask and reported as inconsistent.
        if (line.lineNumber < std::numeric_limits<u32>::digits)
            mask |= u32{1} << line.lineNumber;
        else
            raise(status, kStatusInconsistent);
    }
    return mask;
}

tName findPortName(u32 number, const tPhysicalChannelList& all) {
    for (const tPhysicalChannelInfo& channel : all)
        if (channel.isPort != 0 && channel.portNumber == number)
            return channel.getName();
    return {};
}

// Inserting at the lower bound keeps the list ascending with one entry per number. The reference
// holds only until the next insertion, which may move the entries.
tPortCaps& findOrAddPort(std::vector<tPortCaps>& ports, u32 number, const tPhysicalChannelList& all) {
    const auto place = std::ranges::lower_bound(ports, number, {}, &tPortCaps::number);
    if (place != ports.end() && place->number == number)
        return *place;
    return *ports.insert(place, {.number = number, .name = findPortName(number, all)});
}

// The pointer leads into the vector itself, so it must not be kept past forgetDevice or another
// initialize.
template <class Entry, class Key>
const Entry* findEntry(const std::vector<Entry>& entries, Key Entry::* key, const Key& wanted) {
    const auto found = std::ranges::find(entries, wanted, key);
    return found != entries.end() ? &*found : nullptr;
}

}  // namespace

tBaseDeviceCapabilities::~tBaseDeviceCapabilities() {
    forgetDevice();
}

void tBaseDeviceCapabilities::initialize(nKvExpert200::iTaskFacade*, IkelmObjectEZPtr object,
                                         tStatus2& status) {
    if (status.code < 0)
        return;
    // From here on a failure leaves this object empty, even if it held a device before. A status
    // that was already bad on entry returns earlier and leaves the old device alone.
    forgetDevice();
    tDevice device;
    device.guid = object.getGUID(status);
    device.isSimulated = object.getU32Property(nKelm100::kIsSimulated, status);
    device.configuration =
        nKvDevCfg100::tDevCfgConfiguration::initialize2(object.queryObject(status), status);
    // The configuration is used through its pointer from here on, so a failure to make it must end
    // the call first.
    if (status.code < 0)
        return;
    nKvDevCfg100::tDeviceConfiguration& devices = device.configuration->getDeviceConfiguration();
    device.name = devices.getDeviceIdentifier(device.guid, status);
    const auto all = devices.getPhysicalChannels(device.guid, status);
    tryAllocate(&status.code, [&] {
        for (const tPhysicalChannelInfo& channel : *all) {
            if (channel.isLine == 0 && channel.isPort == 0)
                continue;
            const u32 mask = getLineMask(channel, *all, status);
            device.channels.push_back({channel.getName(), channel.portNumber, mask});
            if (channel.isLine != 0)
                findOrAddPort(device.ports, channel.portNumber, *all).lineMask |= mask;
        }
    });
    if (status.code >= 0)
        device_ = std::move(device);
}

// Destroying the client reports into a status of its own, so cleaning up does not alter the
// caller's. The client goes before the device data it was made from.
void tBaseDeviceCapabilities::forgetDevice() {
    if (client_ != nullptr)
        nKvDiag100::runDropped(
            [&](tStatus2& own) { nKvRt120::tDriverBroker::destroyDriverClient(std::move(client_), own); });
    device_ = {};
}

// Warnings, which are positive codes, still get the real device. An error gets empty strings,
// empty lists and zeros, so the getters can return references in either case.
const tBaseDeviceCapabilities::tDevice& tBaseDeviceCapabilities::getDevice(const tStatus2& status) const {
    static const tPermanent<tDevice> kNoDevice;
    return status.code >= 0 ? device_ : *kNoDevice;
}

const nKvBroker100::tGUID& tBaseDeviceCapabilities::getDeviceGUID(tStatus2& status) {
    return getDevice(status).guid;
}

const std::vector<tPortCaps>& tBaseDeviceCapabilities::getPortCapsList(tStatus2& status) {
    return getDevice(status).ports;
}

const std::vector<tPhysicalChannelWithPort>& tBaseDeviceCapabilities::getPhysicalChannelWithPortList(
    tStatus2& status) {
    return getDevice(status).channels;
}

const tPhysicalChannelWithPort* tBaseDeviceCapabilities::findPhysicalChannelWithPortByName(const tName& name,
                                                                                           tStatus2& status) {
    return findEntry(getDevice(status).channels, &tPhysicalChannelWithPort::name, name);
}

const tPortCaps* tBaseDeviceCapabilities::findPortCapsByNumber(u32 number, tStatus2& status) {
    return findEntry(getDevice(status).ports, &tPortCaps::number, number);
}

const tName& tBaseDeviceCapabilities::getDeviceName(tStatus2& status) {
    return getDevice(status).name;
}

void tBaseDeviceCapabilities::expandPhysicalChannel(const tName& name, std::vector<tName>& lines,
                                                    tStatus2& status) {
    if (device_.configuration == nullptr)
        return raise(status, kStatusObjectMissing);
    device_.configuration->getDeviceConfiguration().expandPortPhysicalChannel(device_.guid, name, lines,
                                                                              status);
}

u32 tBaseDeviceCapabilities::getIsSimulated(tStatus2& status) {
    return getDevice(status).isSimulated;
}

void tBaseDeviceCapabilities::getDeviceAttribute(const nKvTaskA100::tAttributeID& id, const tName& channel,
                                                 nKvValue100::iValue& value, tStatus2& status) {
    using nKvBroker100::castTo;
    using nKvDevCaps100::iDeviceAttributes;
    // The client is kept for later queries; if none could be made, the next call tries again.
    if (client_ == nullptr)
        client_ = nKvRt120::tDriverBroker::createDriverClient(device_.guid, status);
    iDeviceAttributes* attributes = nullptr;
    if (auto* const client = castTo<nKvRt120::iDriverClient>(client_.get()))
        attributes = castTo<iDeviceAttributes>(
            client->queryInterface(nKvBroker100::staticGetClass<iDeviceAttributes>(), status));
    // Reached with null when the client has the wrong type or does not offer the attribute
    // interface.
    if (attributes == nullptr)
        return raise(status, kStatusAttributeNotSupported);
    attributes->getDeviceAttribute(id, channel, value, status);
}

}  // namespace nKvPwrupX000
