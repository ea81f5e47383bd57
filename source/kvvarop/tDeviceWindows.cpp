/*
 * Opens a device's bus and maps the register windows on it: one for the board and, where the
 * record says that there are channel maps, one more for each DMA channel. The constructor runs
 * open and, on an error, close, so a failed object holds neither bus nor window. The destructor
 * runs the same close, which takes a null bus_ as the sign that nothing is left to give back.
 */
#include "kvvarop/tDeviceWindows.h"

#include "kvhostp/iBus.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

using namespace nSylRLP100;

namespace {
constexpr u32 kFirstChannel = 0x500;
constexpr u32 kChannelSize = 0x100;
}  // namespace

tDeviceWindows::tDeviceWindows(iDevice& node, const tBusRecord& record, tStatus2& status) : node_(node) {
    if (status.code < 0)
        return;
    // An exception must not leave the constructor: then the destructor would not run, and nobody would give
    // the windows back.
    tryAllocate(&status.code, [&] { open(record, status); });
    if (status.code < 0)
        close();
}

void tDeviceWindows::open(const tBusRecord& record, tStatus2& status) {
    bus_ = node_.getBus(&status.code);
    if (bus_ == nullptr) {
        raise(status, kStatusWindowNotFound);
        return;
    }
    window_ = bus_->mapWindow(0, 0, 0, 0, &status.code);
    if (window_ == 0)
        raise(status, kStatusWindowMapFailed);
    const u32 channelCount = record.hasDMAChannelMaps ? record.dmaChannelCount : 0;
    // Space is reserved first, so that push_back cannot throw between mapping a window and noting
    // it, which would leave the window mapped for good.
    channels_.reserve(channelCount);
    for (u32 channel = 0; channel < channelCount && status.code >= 0; ++channel) {
        // Channel 2, for example, gets the 0x100 bytes from 0x500 + 2 * 0x100 = 0x700.
        const u32 window =
            bus_->mapWindow(1, 2, kFirstChannel + kChannelSize * channel, kChannelSize, &status.code);
        if (window == 0) {
            raise(status, kStatusWindowMapFailed);
            break;
        }
        // The window is noted before its map is made: if making the map throws, close still finds
        // the window.
        channels_.push_back({window, nullptr});
        channels_.back().map = std::make_unique<tVELTChannel>(bus_, window, &status);
        // A process that has died may have left the channel running, with its interrupt on.
        channels_.back().map->writeDirect(nVELT::kChannelCommand, nVELT::kResetChannel, &status);
    }
}

tDeviceWindows::~tDeviceWindows() {
    close();
}

void tDeviceWindows::close() {
    if (bus_ == nullptr)
        return;
    while (!channels_.empty()) {
        // The map works through the window, so it goes first.
        channels_.back().map.reset();
        bus_->unmapWindow(channels_.back().window, nullptr);
        channels_.pop_back();
    }
    bus_->unmapWindow(window_, nullptr);
    node_.releaseBus(bus_, nullptr);
    bus_ = nullptr;
    window_ = 0;
}

tVELTChannel* tDeviceWindows::getChannelMap(u32 channel) const {
    return channel < channels_.size() ? channels_[channel].map.get() : nullptr;
}

}  // namespace nSylP100
