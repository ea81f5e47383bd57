/*
 * Puts the channels of a digitizer into the order in which scanning accessories can deliver them,
 * hands their protocols to the scanning master, and works out the timing that the accessories
 * need. setUpScanningMaster gives the master its device and pins. configureScanningProtocols then
 * fixes the order of channels_ and passes on one protocol for each channel.
 * summarizeScanningTiming reads the accessories back from the master, so it has to come after
 * that.
 */
#include <algorithm>

#include "kvvarox/ai/channel/tAIDigitizerSubExpert.h"

// What the digitizer does for accessories that scan several signals over one input.
namespace nSylX100 {

namespace {

using tChannels = tAIDigitizerSubExpert::tChannels;

// Puts each channel whose module follows another one behind that module's channel. One that finds no such
// channel goes to the end.
void groupChannelsByModule(tChannels& channels) {
    // Going forward, the channel lands just before place; going back, it lands on place itself.
    // Rotating keeps the order of the others and leaves the iterators valid.
    const auto moveTo = [](tChannels::iterator channel, tChannels::iterator place) {
        if (channel < place)
            std::rotate(channel, channel + 1, place);
        else
            std::rotate(place, channel, channel + 1);
    };
    // From here to the end stand the channels that were set aside, in their original order.
    auto misplaced = channels.end();
    const tName* module = nullptr;
    for (auto channel = channels.begin(); channel != misplaced;) {
        const nKvCond100::iSynchronousScanningProtocol* protocol = (*channel)->getScanningProtocol();
        // A channel keeps its place if it follows no module or follows the module of the channel
        // just before it.
        if (protocol == nullptr || protocol->getFollowedModuleName().empty() ||
            (module != nullptr && protocol->getFollowedModuleName() == *module)) {
            module = protocol != nullptr ? &protocol->getModuleName() : nullptr;
            ++channel;
        } else {
            // The next channel slides into this position, so the iterator does not advance.
            moveTo(channel, channels.end());
            --misplaced;
        }
    }
    // Each channel brought back moves misplaced up by one, so the loop reaches it too and can find
    // its own follower. That resolves chains: if M2 follows M1 and M3 follows M2, the order M1,
    // M3, M2 becomes M1, M2, M3.
    for (auto channel = channels.begin(); channel != misplaced; ++channel) {
        const nKvCond100::iSynchronousScanningProtocol* protocol = (*channel)->getScanningProtocol();
        const auto follower = std::find_if(misplaced, channels.end(), [&](const auto& other) {
            // The protocol of a channel that was set aside is not null, because only a channel
            // with a followed module is set aside.
            return protocol != nullptr &&
                   other->getScanningProtocol()->getFollowedModuleName() == protocol->getModuleName();
        });
        if (follower != channels.end()) {
            moveTo(follower, channel + 1);
            ++misplaced;
        }
    }
}

// "ai2" stands before "ai10".
auto getScanOrder(const std::unique_ptr<tAIChannelExpert>& channel) {
    const std::u16string& name = channel->getPhysicalChannelName().str();
    tStatus2 dropped;
    // "ai10" gives the pair "ai" and 10. For a name without a number the error is dropped and the
    // default number is used.
    return std::pair(tName(name.substr(0, name.find_last_not_of(u"0123456789") + 1)),
                     channelNumberFromName(name, dropped).value_or(tChannelNumber{}).number);
}

}  // namespace

void tAIDigitizerSubExpert::setUpScanningMaster(tStatus2& status) {
    scanningMaster_.initialize(device_, status);
    scanningMaster_.setAdvanceOutputTerminalAttribute(kAccessoryAdvanceOutputTerminal, status);
    scanningMaster_.setAdvancePulsePolarityAttribute(kAccessoryAdvancePulsePolarity, status);
    // In each of the three pin sets the last two arguments name the same terminal.
    scanningMaster_.setCommunicationPins(0, nTerminal::kAIHoldComplete, nTerminal::kPFI[7],
                                         nTerminal::kPFI[7], status);
    scanningMaster_.setCommunicationPins(1, nTerminal::kChassisTrigger0, nTerminal::kChassisTrigger1,
                                         nTerminal::kChassisTrigger1, status);
    scanningMaster_.setCommunicationPins(2, nTerminal::kAIHoldComplete, nTerminal::kChassisTrigger1,
                                         nTerminal::kChassisTrigger1, status);
}

void tAIDigitizerSubExpert::configureScanningProtocols(tStatus2& status) {
    tryAllocate(&status.code, [&] {
        if (getFrontEnd().isMultiplexed)
            groupChannelsByModule(channels_);
        // Runs after the grouping, so where both apply the order by name wins.
        if (getFrontEnd().needsSortedScan)
            std::ranges::stable_sort(channels_, {}, getScanOrder);
        // Collected only now that the order is final. A channel without a protocol adds a null,
        // which keeps the positions in step with channels_.
        std::vector<nKvCond100::iSynchronousScanningProtocol*> protocols;
        for (const auto& channel : channels_)
            protocols.push_back(channel->getScanningProtocol());
        scanningMaster_.setScanningProtocolPtrVtr(protocols, status);
    });
}

tScanningTiming tAIDigitizerSubExpert::summarizeScanningTiming(tStatus2& status) {
    const std::vector<nKvCond100::iScannedAccessory*>& accessories = scanningMaster_.getScannedAccessories();
    if (status.code < 0 || !getFrontEnd().isMultiplexed || accessories.empty())
        return {};

    tScanningTiming timing{.mode = tScanningTiming::kScanned};
    // One scan serves all accessories, so the slowest one decides.
    for (nKvCond100::iScannedAccessory* accessory : accessories)
        timing.settlingTime = std::max(timing.settlingTime, accessory->getSettlingTime(status));
    const nSylRLP100::tAIConverterRecord& converter = *board_.aiRecord->converter;
    const f64 conversion =
        (channels_.size() > 1 ? converter.minimumDivisor : converter.minimumDivisorOneChannel) /
        board_.timingRecord->rate;
    // Settling cannot be shorter than a conversion. With a divisor of 80 on a 20 MHz timebase a
    // conversion takes 4 microseconds, so an accessory that asks for 3 is told to use 4.
    if (timing.settlingTime < conversion) {
        timing.settlingTime = conversion;
        for (nKvCond100::iScannedAccessory* accessory : accessories)
            accessory->setSettlingTime(conversion, status);
    }

    for (const auto& channel : channels_) {
        timing.trackTime = std::max(timing.trackTime, channel->getTrackTime());
        timing.holdTime = std::max(timing.holdTime, channel->getHoldTime());
    }
    // One channel with a track or hold time is enough to switch the whole scan.
    if (timing.trackTime > 0 || timing.holdTime > 0)
        timing.mode = tScanningTiming::kTrackAndHold;
    return timing;
}

}  // namespace nSylX100
