/*
 * Builds the parts that turn a task's digital channels into settings blocks and runs them in
 * order. Channels have their lines in the line tree. A compile first clears what ports without
 * lines have left behind, then compiles the channel group, and then lets the builders write the
 * static blocks and the streams. The parts work on the same tree, capabilities and channel group,
 * so initialize has to succeed before a channel is created or a compile runs.
 */
#include "kvdigxp/tDigDeviceExpert.h"

#include <algorithm>

namespace nKvDigX100 {

// ---- Assembly

void tDigDeviceExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) {
    if (status.code < 0)
        return;
    taskFacade = task;
    // isCreated also answers false after an earlier error. So once one part fails, no later one is
    // initialised, and the pointers dereferenced further down are known to be set.
    if (isCreated(capabilities = _createDeviceCapabilities(status), status))
        capabilities->initialize(std::move(device), status);
    if (isCreated(lineTree = _createLineTree(status), status))
        lineTree->initialize(status);
    if (isCreated(channelGroup = _createChannelGroup(status), status))
        channelGroup->initialize(*capabilities, channelExperts, *lineTree, status);
    if (isCreated(immedSettingsBuilder = _createImmedSettingsBuilder(status), status))
        immedSettingsBuilder->initialize(task, controlProviderExpert, *capabilities, *lineTree, *channelGroup,
                                         status);
    replaceStreamBuilder(_createStreamBuilder(status), status);
}

void tDigDeviceExpert::replaceStreamBuilder(std::unique_ptr<iDigStreamBuilder> builder, tStatus2& status) {
    if (isCreated(builder, status))
        builder->initialize(taskFacade, controlProviderExpert, *capabilities, *lineTree, *channelGroup,
                            status);
    if (status.code < 0)
        return;
    // The old builder goes only now that its successor is initialised. It withdraws its settings
    // before the assignment destroys it, and reports to a status apart from the caller's. On the
    // first call there is none.
    if (streamBuilder != nullptr)
        nKvDiag100::runDropped([this](tStatus2& own) { streamBuilder->removeSettings(own); });
    streamBuilder = std::move(builder);
}

// The stream builder is the last part that initialize makes.
bool tDigDeviceExpert::isReady(tStatus2& status) const {
    if (streamBuilder == nullptr)
        raise(status, kStatusObjectMissing);
    return status.code >= 0;
}

std::unique_ptr<tDigDeviceCapabilities> tDigDeviceExpert::_createDeviceCapabilities(tStatus2& status) {
    return tryMake<tDigDeviceCapabilities>(&status.code);
}

std::unique_ptr<tLineTree> tDigDeviceExpert::_createLineTree(tStatus2& status) {
    return tryMake<tLineTree>(&status.code);
}

std::unique_ptr<tChannelGroup> tDigDeviceExpert::_createChannelGroup(tStatus2& status) {
    return tryMake<tChannelGroup>(&status.code);
}

std::unique_ptr<tDigChannelExpert> tDigDeviceExpert::_createChannelExpert(tStatus2& status) {
    return tryMake<tDigChannelExpert>(&status.code);
}

std::unique_ptr<tImmedDigSettingsBuilder> tDigDeviceExpert::_createImmedSettingsBuilder(tStatus2& status) {
    return tryMake<tImmedDigSettingsBuilder>(&status.code);
}

std::unique_ptr<iDigStreamBuilder> tDigDeviceExpert::_createStreamBuilder(tStatus2& status) {
    return tryMake<tDigStreamBuilder>(&status.code);
}

// ---- Channels

nKvExpert200::iChannelExpert* tDigDeviceExpert::createChannel(
    const tName& name, const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
    tStatus2& status) {
    if (!isReady(status))
        return nullptr;
    // Room for the pointer is made first, so that emplace_back at the end needs no memory and
    // cannot fail once the channel has its lines in the tree.
    tryAllocate(&status.code, [&] { channelExperts.reserve(channelExperts.size() + 1); });
    std::unique_ptr<tDigChannelExpert> channel = _createChannelExpert(status);
    if (!isCreated(channel, status))
        return nullptr;
    channel->initialize(taskFacade, *capabilities, *lineTree, name, *physicalChannel, status);
    // A channel that fails halfway takes its nodes out again. Left in the tree, they would block a
    // later channel on the same lines, since addLine refuses duplicates. After success
    // channelExperts owns the channel, and the caller's pointer lasts until disableChannel.
    nKvDiag100::undoOnError(status, [&](tStatus2& own) { channel->removeNodesFromLineTree(own); });
    return status.code >= 0 ? channelExperts.emplace_back(std::move(channel)).get() : nullptr;
}

void tDigDeviceExpert::disableChannel(const tName& name, tStatus2& status) {
    const auto channel = std::ranges::find(channelExperts, name, &tDigChannelExpert::getName);
    if (status.code < 0 || channel == channelExperts.end())
        return;
    (*channel)->removeNodesFromLineTree(status);
    // The expert is dropped even if removing its nodes raised an error. A port that has lost its
    // last line stays in the tree until the next beginCompile.
    channelExperts.erase(channel);
}

// ---- From attributes to settings blocks

void tDigDeviceExpert::compile(tStatus2& status) {
    if (!beginCompile(status))
        return;
    channelGroup->compile(status);
    finishCompile(status);
}

bool tDigDeviceExpert::beginCompile(tStatus2& status) {
    if (!isReady(status))
        return false;
    // Set before the work below, so queryExpertInterface answers from now on even if this compile
    // fails.
    compiled = 1;
    // The builders have to forget a port while its node still exists, since they are handed the
    // node itself and removeUnusedSubdevices then destroys it.
    for (tSubdeviceNode* subdevice : lineTree->getUnusedSubdevices(status)) {
        immedSettingsBuilder->removeSubdevice(*subdevice, status);
        streamBuilder->removeSubdevice(*subdevice, status);
    }
    lineTree->removeUnusedSubdevices(status);
    // The immediate builder registers itself anew in finishCompile, so the registrations of the
    // last compile are cleared first.
    controlProviderExpert.resetControlProviders(status);
    return status.code >= 0;
}

void tDigDeviceExpert::finishCompile(tStatus2& status) {
    channelGroup->setCoercedAndMarkVerified(status);
    // This has to come before the stream builder: it stores the id of each port's supervisor in
    // the tree, and the stream builder reads it from there.
    immedSettingsBuilder->compile(status);
    streamBuilder->compile(status);
}

// Null before the first compile. The pointers are borrowed, and the one to the stream builder ends
// when replaceStreamBuilder puts another in its place.
nKvBroker100::tObject* tDigDeviceExpert::queryExpertInterface(const nKvBroker100::tClass& wanted,
                                                              tStatus2& status) {
    if (status.code < 0 || compiled == 0)
        return nullptr;
    if (nKvExpert200::isClassOf<nKvExpert200::iControlProviderExpert>(wanted))
        return &controlProviderExpert;
    if (nKvExpert200::isClassOf<nKvScale200::iTerminalProviderExpert>(wanted))
        return streamBuilder.get();
    return nullptr;
}

}  // namespace nKvDigX100
