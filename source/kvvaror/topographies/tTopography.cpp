#include "kvvaror/topographies/tTopography.h"

#include <algorithm>
#include <utility>

#include "kvdiagp/statusHelpers.h"
#include "kvvarorlp/tModuleWide.h"

namespace nSylR100 {

using namespace nKvRoute210;
using namespace nTopographies;
using nKvDiag100::tStatus2;
using nKvRoute230::tDecompressor;

namespace {

using tTerminalSetNames = std::array<const char*, kTerminalSetCount>;

tTerminalSetNames listTerminalSets(const tRecord& record) {
    tTerminalSetNames names;
    names.fill(kNoSet);
    std::ranges::copy(record.family.terminalSets, names.begin());
    if (record.isPXI)
        names[kStarTriggerBit] = kSetStarTrigger;
    return names;
}

u32 makeTerminalSetsMask(const tRecord& record, std::span<const std::string_view> present) {
    u32 mask = 0;
    for (u32 bit = 0; const std::string_view name : listTerminalSets(record)) {
        if (name != kNoSet && std::ranges::find(present, name) != present.end())
            mask |= 1u << bit;
        ++bit;
    }
    return mask;
}

// Null while the module is not loaded.
tSharedTopographies* getShared() {
    return nSylRLP100::tModuleWide<tSharedTopographies>::get();
}

}  // namespace

// ---- Shared expansions

template <>
void tSharedExpansion<tTopographyInformation>::expand(tKind kind, tStatus2& status) {
    const auto [bytes, words] = kPackedStreams[kind].topography;
    data_ = tDecompressor::decompressTopography(kGeneratorVersion, kRecords[kind].topography.expanded,
                                                bytes.data(), bytes.size(), words.data(), words.size(),
                                                listTerminalSets(kRecords[kind]).data(), handle_, status);
}

template <>
void tSharedExpansion<tTopographyInformation>::cleanUp(tStatus2& status) {
    tDecompressor::cleanupTopographyDecompression(data_.exchange(nullptr), std::exchange(handle_, nullptr),
                                                  status);
}

template <>
void tSharedExpansion<tComponentConfigurationNode>::expand(tKind kind, tStatus2& status) {
    const auto [bytes, words] = kPackedStreams[kind].components;
    data_ = tDecompressor::decompressComponents(kGeneratorVersion, kRecords[kind].components.expanded,
                                                bytes.data(), bytes.size(), words.data(), words.size(),
                                                handle_, status);
}

template <>
void tSharedExpansion<tComponentConfigurationNode>::cleanUp(tStatus2& status) {
    tDecompressor::cleanupComponentDecompression(data_.exchange(nullptr), std::exchange(handle_, nullptr),
                                                 status);
}

template <class Data>
tSharedExpansion<Data>::~tSharedExpansion() {
    nKvDiag100::runDropped([&](tStatus2& own) { cleanUp(own); });
}

// An expansion that failed does not count: the next reference tries again.
template <class Data>
void tSharedExpansion<Data>::addReference(tKind kind, tStatus2& status) {
    raise(status, lockCode_);
    if (status.code < 0)
        return;
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    if (useCount_ == 0)
        expand(kind, status);
    if (status.code >= 0)
        ++useCount_;
}

template <class Data>
void tSharedExpansion<Data>::releaseReference(tStatus2& status) {
    raise(status, lockCode_);
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    if (useCount_ != 0 && --useCount_ == 0)
        cleanUp(status);
}

template class tSharedExpansion<tTopographyInformation>;
template class tSharedExpansion<tComponentConfigurationNode>;

// ---- The topography

const tTopographyInformation* tBaseTopography::getTopography() const {
    return getShared() != nullptr ? getShared()->topographies[kind_].get() : nullptr;
}

void tBaseTopography::addReference(tStatus2& status) {
    if (getShared() == nullptr)
        return raise(status, kStatusObjectMissing);
    getShared()->topographies[kind_].addReference(kind_, status);
}

void tBaseTopography::releaseReference(tStatus2& status) {
    if (getShared() != nullptr)
        getShared()->topographies[kind_].releaseReference(status);
}

// ---- Devices

tRoutingDeviceNode* addRoutingDevice(tKind kind, iDevice& device, const nKvBroker100::tGUID& guid,
                                     std::span<iRoutableResource* const> routables,
                                     std::span<const std::string_view> terminalSets, tStatus2& status) {
    const tRecord& record = kRecords[kind];
    if (getShared() == nullptr)
        raise(status, kStatusObjectMissing);
    if (routables.size() != record.family.groups.size())
        raise(status, kStatusInconsistent);
    auto node = tryMake<tRoutingDeviceNode>(&status.code);
    if (node == nullptr)
        return nullptr;
    node->setGeneratorVersion(kGeneratorVersion);
    node->setTopographyClassName(record.className, status);
    node->setHwdnDevice(device);
    node->setVerticesCount(record.family.vertexCount);
    node->setTerminalSetsMask(makeTerminalSetsMask(record, terminalSets));

    auto& components = getShared()->components[kind];
    components.addReference(kind, status);
    if (status.code < 0)
        return nullptr;
    const tComponentConfigurationNode* firstNode = components.get();
    for (u32 group = 0; group < routables.size(); ++group) {
        const u32 nodeCount = record.family.groups[group].nodeCount;
        node->addRoutable2(group, routables[group], firstNode, nodeCount, 0, 0, status);
        firstNode += nodeCount;
    }
    tRoutingDeviceNode* const added = tPoolOfRoutingPools::addDevice(std::move(node), guid, status);
    undoOnError(status, [&](tStatus2& own) { components.releaseReference(own); });
    return added;
}

void removeRoutingDevice(tKind kind, const nKvBroker100::tGUID& guid, tStatus2& status) {
    if (tPoolOfRoutingPools::removeDevice(guid, status) != nullptr && getShared() != nullptr)
        getShared()->components[kind].releaseReference(status);
}

}  // namespace nSylR100
