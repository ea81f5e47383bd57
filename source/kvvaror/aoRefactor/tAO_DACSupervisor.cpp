/*
 * Reserves the DACs of all configured channels as one group and passes settings and output
 * grounding on to them. The reserver builds one reserver per channel and publishes the array only
 * once the whole group is reserved. The supervisor then addresses the DACs by their position in
 * the channel list.
 */
#include "kvvaror/aoRefactor/tAO_DACSupervisor.h"

#include <algorithm>

namespace nSylR100 {

using nKvDiag100::tStatus2;

void tAO_DACReserver::reserve(tStatus2& status) {
    if (get() != nullptr)
        raise(status, kStatusHeldByOther);
    if (status.code < 0)
        return;
    // The member list points into channels_, so it is emptied first and does not keep pointers to
    // destroyed reservers.
    all_.members.clear();
    channels_.clear();
    tryAllocate(&status.code, [this] {
        array_.dacs.resize(settings_.channels.size());
        for (const tAO_DACChannelRecord& channel : settings_.channels)
            all_.members.push_back(&channels_.emplace_back(channel.identifier, runtime_));
    });
    all_.reserve(status);
    if (status.code < 0)
        return;
    for (std::size_t i = 0; i < channels_.size(); ++i)
        array_.dacs[i] = channels_[i].get();
    setPrimitive(&array_);
}

void tAO_DACReserver::release(tStatus2& status) {
    // The array is withdrawn before the DACs are given back, so that getPrimitive no longer hands
    // it out while they are being released.
    setPrimitive(nullptr);
    all_.release(status);
}

// While the DACs are reserved, new settings may change their records, but must name the same DACs.
void tAO_DACSupervisor::checkSettings(const tAO_DACSettings& settings, tStatus2& status) {
    const auto isSameDAC = [](const tAO_DACChannelRecord& a, const tAO_DACChannelRecord& b) {
        return a.identifier == b.identifier;
    };
    // Order and count matter too: with channels 0 and 1 reserved, the list 1, 0 is refused,
    // because applySettings pairs records and DACs by index.
    if (getPrimitive() != nullptr && !std::ranges::equal(settings.channels, settings_.channels, isSameDAC))
        raise(status, kStatusInconsistent);
}

void tAO_DACSupervisor::applySettings(nSylP100::tAO_DACArray& array, tStatus2& status) {
    for (std::size_t i = 0; i < array.dacs.size(); ++i)
        array.dacs[i]->setSettings(settings_.channels[i].record, status);
}

bool tAO_DACSupervisor::controlOwn(u32 code, iControlParameterBlock*, iControlParameterBlock*,
                                   tStatus2& status) {
    if (code != kControlGroundOutputs && code != kControlReleaseOutputs)
        return false;
    getPrimitive()->setGlobalControl(code == kControlGroundOutputs, status);
    return true;
}

}  // namespace nSylR100
