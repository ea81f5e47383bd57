/*
 * Keeps one settings block per port, for the supervisor that holds the port's static lines. A
 * compile goes through the line tree, fills in and commits the block of each port, and registers
 * this object as a control provider. When asked at commit, it adds an operation for each port that
 * it keeps.
 */
#include "kvdigxp/tImmedDigSettingsBuilder.h"

namespace nKvDigX100 {

void tImmedDigSettingsBuilder::initialize(iTaskFacade* task, iDigControlProviderExpert& provider,
                                          tDigDeviceCapabilities& device, tLineTree& tree,
                                          tChannelGroup& group, tStatus2& status) {
    if (status.code < 0)
        return;
    taskFacade = task;
    controlProvider = &provider;
    capabilities = &device;
    lineTree = &tree;
    channelGroup = &group;
}

void tImmedDigSettingsBuilder::compile(tStatus2& status) {
    for (const auto& subdevice : *lineTree)
        compilePort(*subdevice, status);
    controlProvider->registerControlProvider(this, kWithCommit, kWithStart, status);
}

void tImmedDigSettingsBuilder::compilePort(tSubdeviceNode& subdevice, tStatus2& status) {
    // A port known from an earlier compile keeps its entry, and with it its supervisor;
    // try_emplace adds only new ones.
    if (!tryAllocate(&status.code, [&] { ports_.try_emplace(subdevice.getNumber()); }))
        return;
    auto& port = ports_.at(subdevice.getNumber());
    const bool isOutput = channelGroup->isOutput() != 0;
    const u32 lines = subdevice.getLineMask();
    const u32 untristated = channelGroup->getUntristatedLines(subdevice, status);
    port.settings.setLineMask(lines, status);
    port.settings.setSelectedLineMask(untristated, status);
    port.settings.setLineMode(isOutput ? nKvDigP100::kLineModeOutput : nKvDigP100::kLineModeInput, status);
    port.settings.setInitialWriteMask(isOutput ? lines : 0, status);
    port.settings.setOverrideMask(0, status);
    port.settings.setOverrideValues(0, status);
    port.settings.setBypass(!isOutput && untristated == lines, status);
    const std::string supervisor = _populateIDAndAdditionalSettings(
        port.settings, subdevice, capabilities->getDeviceGUID(), nKvDigR100::kImmedDigPrimName, status);

    // Only the first compile of a port initialises its manager, so the id stays the same through
    // later ones, and the class name answered then goes unused.
    if (port.getPrimitiveID() == nKvRt100::kNoPrimitiveID)
        port.initialize(taskFacade, nKvExpert200::getBoardEnvironment(), supervisor, status);
    // The stream builder learns the id from this node when it compiles.
    subdevice.setImmedPrimitiveID(port.getPrimitiveID());
    port.commit(nKvExpert200::kLinksChanged, status);
}

std::string tImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(
    nKvDigR110::tImmedDigSettings& settings, const tSubdeviceNode& subdevice,
    const nKvBroker100::tGUID& device, std::string_view resourceName, tStatus2& status) {
    std::string supervisor;
    // The GUID, the resource name and the port number together tell one port's block from
    // another's. If memory runs out, the status has the error.
    tryAllocate(&status.code, [&] {
        settings.setPrimitiveIdentifier({device, resourceName, subdevice.getNumber()}, status);
        supervisor = "nKvDigR110::tImmedDigSup";
    });
    return supervisor;
}

void tImmedDigSettingsBuilder::removeSubdevice(tSubdeviceNode& subdevice, tStatus2& status) {
    // Erasing the entry destroys the port's settings manager. After an error nothing is erased,
    // and as the tree then keeps its unused ports too, the next compile can try again.
    if (status.code >= 0)
        ports_.erase(subdevice.getNumber());
}

void tImmedDigSettingsBuilder::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    // The map yields the ports in ascending order of number.
    for (const auto& [number, port] : ports_)
        port.addToChangeList(nKvRt100::kControlCommit, adder, status);
}

}  // namespace nKvDigX100
