/*
 * Builds the streams that read and write static lines on demand. tOnDemandInput pairs a reader
 * with the input stream that names it; tDigStreamBuilder adds a writer over the same ports when
 * the task is an output. Each compile lists the ports from the line tree, so the immediate
 * settings builder must have stored their supervisor ids there before. The ids of the streams go
 * to the channel group, and addTerminals hands out the terminals.
 */
#include "kvdigxp/tDigStreamBuilder.h"

namespace nKvDigX100 {

using nKvExpert200::getBoardEnvironment;
using nKvScale200::tStreamFlavorFactory;

void tOnDemandInput::initialize(iTaskFacade* task, tStatus2& status) {
    reader_.initialize(task, getBoardEnvironment(), nKvDigR100::kImmedDigReaderSupName, status);
    stream_.initialize(task, getBoardEnvironment(), nKvDigR100::kDigInputStreamSupName, status);
    // The stream refers to its reader by this id, so the reader has to be initialised first.
    stream_.settings.setReaderPrimitiveID(reader_.getPrimitiveID(), status);
    flavor_ = tStreamFlavorFactory::createInputStreamFlavor(status);
}

u32 tOnDemandInput::compile(const tLineTree& lineTree, u32 bytesPerPort, tStatus2& status) {
    std::vector<nKvDigR100::tImmedDigPort> ports;
    tryAllocate(&status.code, [&] {
        for (const auto& port : lineTree)
            ports.push_back({port->getLineMask(), port->getImmedPrimitiveID(), bytesPerPort});
    });
    // Ports 0, 2 and 5 at 4 bytes each give a frame of 12 bytes; unused port numbers take no room.
    const u32 frameWidth = bytesPerPort * static_cast<u32>(ports.size());
    reader_.settings.setPorts(ports, status);
    reader_.commit(nKvExpert200::kLinksChanged, status);
    stream_.settings.setRawDataWidth(frameWidth, status);
    stream_.commit(nKvExpert200::kLinksChanged, status);
    stream_.updateDataTerminal(terminal_, frameWidth, flavor_.get(), status);
    return stream_.getPrimitiveID();
}

void tOnDemandInput::removeSettings(tStatus2& status) {
    // The reverse of compile: the stream goes before the reader that it names.
    stream_.uncommit(status);
    reader_.uncommit(status);
}

void tDigStreamBuilder::initialize(iTaskFacade* taskFacade, iDigControlProviderExpert&,
                                   tDigDeviceCapabilities&, tLineTree& lineTree, tChannelGroup& channelGroup,
                                   tStatus2& status) {
    if (status.code < 0)
        return;
    lineTree_ = &lineTree;
    channelGroup_ = &channelGroup;
    input_.initialize(taskFacade, status);
    writer_.initialize(taskFacade, getBoardEnvironment(), nKvDigR100::kImmedDigWriterSupName, status);
    outputFlavor_ = tStreamFlavorFactory::createOutputStreamFlavor(status);
}

void tDigStreamBuilder::compile(tStatus2& status) {
    if (status.code < 0)
        return;
    channelGroup_->setInputStreamID(input_.compile(*lineTree_, sizeof(u32), status), status);
    // An earlier compile may have committed the writer, so a task that is no output withdraws it.
    // addTerminals then leaves out its terminal as well.
    if (channelGroup_->isOutput() == 0)
        return writer_.uncommit(status);
    // Ports and frame width come from the input just compiled, so that reading and writing share
    // one layout. Done before it, this would take the list of the last compile.
    writer_.settings.setPorts(input_.getPorts(), status);
    writer_.commit(nKvExpert200::kLinksChanged, status);
    writer_.updateDataTerminal(outputTerminal_, input_.getTerminal().getRawDataWidth(), outputFlavor_.get(),
                               status);
    channelGroup_->setOutputStreamID(writer_.getPrimitiveID(), status);
}

void tDigStreamBuilder::removeSettings(tStatus2& status) {
    // Uncommitted in the reverse of the order in which compile commits them.
    writer_.uncommit(status);
    input_.removeSettings(status);
}

void tDigStreamBuilder::addTerminals(tTerminalAdder& collector, u32& provided, tStatus2& status) {
    if (writer_.isCommitted())
        collector.addItem(outputTerminal_, status);
    collector.addItem(input_.getTerminal(), status);
    // Set only on success; otherwise the caller's value stays as it was.
    if (status.code >= 0)
        provided = 1;
}

}  // namespace nKvDigX100
