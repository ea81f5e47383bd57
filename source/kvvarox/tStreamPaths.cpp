/*
 * Sets up the DMA expert and the interrupt-served buffer, then files the blocks of the way that a
 * task uses. After initialize, the owner withdraws unused blocks with keepOnly and either
 * describes the DMA stream or calls one of the two file methods, which also fill the shared
 * terminal. addTerminals then hands out that terminal or lets the DMA expert add its own.
 */
#include "kvvarox/tStreamPaths.h"

#include <algorithm>

namespace nSylX100 {

template <class Library>
void tStreamPaths<Library>::initialize(iTaskFacade* task, tStatus2& status) {
    constexpr u32 kAllocationFlags = 4;  // for the real library alone
    stream.initialize(task, getUserModeEnvironment(), stream.settings.getSupervisorClassName(), status);
    buffer.initialize(task, getBoardEnvironment(), buffer.settings.getSupervisorClassName(), status);
    // The stream half refers to the buffer half by its primitive id, so the buffer has to be
    // initialized first.
    stream.settings.setKernelPrimitiveID(buffer.getPrimitiveID(), status);
    immediateFlavor_ = Library::createImmediateFlavor(status);
    bufferedFlavor = Library::createBufferedFlavor(status);
    dma = Library::createDMAExpert(kAllocationFlags, status);
    // The pointer is followed only if the factory succeeded.
    if (status.code >= 0)
        dma->initialize(task, status);
}

template <class Library>
void tStreamPaths<Library>::keepOnly(std::initializer_list<const tSettingsManagerBase*> used,
                                     tStatus2& status) {
    const auto goes = [&](const tSettingsManagerBase* block) { return std::ranges::count(used, block) == 0; };
    if (goes(&dmaTap_)) {
        dmaTap_.uncommit(status);
        dma->reset(status);
    }
    // The stream and the buffer are not in the owner's list; they serve this tap alone and
    // therefore go with it.
    if (goes(&interruptTap_)) {
        interruptTap_.uncommit(status);
        stream.uncommit(status);
        buffer.uncommit(status);
    }
    // The array has three places, and an owner with fewer blocks leaves the others null.
    for (tSettingsManagerBase* const block : unbuffered_)
        if (block != nullptr && goes(block))
            block->uncommit(status);
}

template <class Library>
void tStreamPaths<Library>::describeDMA(const tGUID& device, u32 frameSize, f64 rate, u32 granule,
                                        tStatus2& status) {
    dma->setDeviceGUID(device, status);
    dma->setSampleAggregateSizeInBytes(frameSize, status);
    dma->setSampleAggregatesPerSecond(rate, status);
    dma->setTransferGranule(granule, status);
    dma->setTransferGranuleEnabled(granule != 0, status);
}

template <class Library>
u32 tStreamPaths<Library>::fileInterruptPath(u32 frameSize, u32 bufferSize, tStatus2& status) {
    stream.settings.setMainBufferSizeInSampleAggregates(bufferSize, status);
    stream.settings.setSampleAggregateSizeInBytes(frameSize, status);
    // The sizes must be in the settings before the commit files them.
    stream.commit(kLinksKept, status);
    buffer.commit(kLinksKept, status);
    interruptTap_.commit(kLinksKept, status);
    stream.updateDataTerminal(terminal, frameSize, bufferedFlavor.get(), status);
    return stream.getPrimitiveID();
}

template <class Library>
u32 tStreamPaths<Library>::fileImmediatePath(tSettingsManagerBase& tap, u32 linksChanged, u32 frameSize,
                                             tStatus2& status) {
    tap.commit(linksChanged, status);
    tap.updateDataTerminal(terminal, frameSize, immediateFlavor_.get(), status);
    return tap.getPrimitiveID();
}

template <class Library>
void tStreamPaths<Library>::addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector,
                                         u32& provided, tStatus2& status) {
    if (status.code < 0)
        return;
    // The committed tap tells that DMA is in use. The DMA expert then counts its terminals itself,
    // and the shared one stays out.
    if (dmaTap_.isCommitted())
        return dma->addTerminals(collector, provided, status);
    collector.addItem(terminal, status);
    provided = 1;
}

// The member definitions stand in this source file, so other sources can link only against these
// two instantiations.
template class tStreamPaths<tInputLibrary>;
template class tStreamPaths<tOutputLibrary>;

void checkBufferForGranule(u32 bufferSize, i32 granuleID, u32 granule, tStatus2& status,
                           const nKvDiag100::tOrigin& origin) {
    // With a granule of 256, a buffer of 1024 passes, while 1000 leaves 232 and raises the error.
    // The zero test also keeps the remainder from dividing by zero.
    if (granule != 0 && bufferSize % granule != 0)
        raise(status, kStatusBufferNotAMultipleOfInterval,
              tReport()
                  .addID(kItemProperty, granuleID)
                  .add(kItemRequestedValue, granule)
                  .add(kItemBufferSize, bufferSize),
              origin);
}

}  // namespace nSylX100
