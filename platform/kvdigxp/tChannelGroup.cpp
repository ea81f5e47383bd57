#include "kvdigxp/tChannelGroup.h"

#include "kvtaskp/tReport.h"

namespace nKvDigX100 {

void tChannelGroup::initialize(tDigDeviceCapabilities& device, tChannelExperts& channels, tLineTree& tree,
                               tStatus2& status) {
    if (status.code < 0)
        return;
    capabilities = &device;
    channelExperts = &channels;
    lineTree = &tree;
}

void tChannelGroup::compile(tStatus2& status) {
    for (const auto& channel : *channelExperts)
        channel->compile(status);
    for (const auto& channel : *channelExperts) {
        if (channel->getChannelType() != channelExperts->front()->getChannelType())
            return raise(status, kStatusChannelsDisagree,
                         nKvExpert200::tReport()
                             .attribute(nKvAttributes::kChannelType)
                             .device(capabilities->getDeviceGUID())
                             .channel(channel->getName()));
    }
}

void tChannelGroup::setCoercedAndMarkVerified(tStatus2& status) {
    for (const auto& channel : *channelExperts)
        channel->setCoercedAndMarkVerified(status);
}

u32 tChannelGroup::getUntristatedLines(const tSubdeviceNode& subdevice, tStatus2& status) {
    u32 lines = 0;
    for (const auto& channel : *channelExperts)
        if (channel->getTristate(status) == 0)
            lines |= channel->getLineMask(subdevice.getNumber());
    return status.code >= 0 ? lines : 0;
}

void tChannelGroup::setInputStreamID(u32 primitiveID, tStatus2& status) {
    if (status.code >= 0)
        inputStreamID_ = primitiveID;
}

void tChannelGroup::setOutputStreamID(u32 primitiveID, tStatus2& status) {
    if (status.code >= 0)
        outputStreamID_ = primitiveID;
}

}  // namespace nKvDigX100
