#pragma once

#include <array>

#include "kvbufp/dmaExperts.h"
#include "kvbufp/streamSettings.h"
#include "kvvarox/tSettingsManager.h"

namespace nSylX100 {

// clang-format off
struct tInputLibrary {
    using tStream    = nKvBufR100::tBufferInputStreamUserModeSettings;
    using tBuffer    = nKvBufR100::tBufferInputStreamKernelModeSettings;
    using tDMAExpert = nKvBufX100::iInputDMADataTransferExpert;
    static constexpr auto createDMAExpert       = nKvBufX100::tDMAExpertFactory::createInputExpert;
    static constexpr auto createBufferedFlavor  = nKvScale200::tStreamFlavorFactory::createBufferInputStreamFlavor;
    static constexpr auto createImmediateFlavor = nKvScale200::tStreamFlavorFactory::createInputStreamFlavor;
};
struct tOutputLibrary {
    using tStream    = nKvBufR100::tBufferOutputStreamUserModeSettings;
    using tBuffer    = nKvBufR100::tBufferOutputStreamKernelModeSettings;
    using tDMAExpert = nKvBufX100::iOutputDMADataTransferExpert;
    static constexpr auto createDMAExpert       = nKvBufX100::tDMAExpertFactory::createOutputExpert;
    static constexpr auto createBufferedFlavor  = nKvScale200::tStreamFlavorFactory::createBufferOutputStreamFlavor;
    static constexpr auto createImmediateFlavor = nKvScale200::tStreamFlavorFactory::createOutputStreamFlavor;
};
// clang-format on

// The application's end of the three ways between it and a board, for analog and digital tasks alike: a
// buffer that DMA serves, a buffer that interrupts serve, or none. The owner has a block for the board's end
// of each way, its tap. Only the blocks of one way are filed.
template <class Library>
class tStreamPaths {
  public:
    using tUnbuffered = std::array<tSettingsManagerBase*, 3>;  // the blocks of the third way; null: no more

    tStreamPaths(tSettingsManagerBase& dmaTap, tSettingsManagerBase& interruptTap, tUnbuffered unbuffered)
        : dmaTap_(dmaTap), interruptTap_(interruptTap), unbuffered_(unbuffered) {}

    void initialize(iTaskFacade* task, tStatus2& status);

    // Withdraws the owner's other blocks, and the buffer of a tap that goes.
    void keepOnly(std::initializer_list<const tSettingsManagerBase*> used, tStatus2& status);

    // What every stream tells the DMA expert. A granule of 0 is none.
    void describeDMA(const tGUID& device, u32 frameSize, f64 rate, u32 granule, tStatus2& status);
    // Each files the tap and what it needs, and answers the id of the primitive that the channels use.
    u32 fileInterruptPath(u32 frameSize, u32 bufferSize, tStatus2& status);
    u32 fileImmediatePath(tSettingsManagerBase& tap, u32 linksChanged, u32 frameSize, tStatus2& status);

    void addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                      tStatus2& status);

    std::unique_ptr<typename Library::tDMAExpert> dma;
    // The two halves of the buffer that interrupts serve.
    tSettingsManager<typename Library::tStream> stream;
    tSettingsManager<typename Library::tBuffer> buffer;
    std::unique_ptr<nKvScale200::iStreamFlavor> bufferedFlavor;
    nKvScale200::tTerminal terminal;  // the DMA expert has its own

  private:
    tSettingsManagerBase& dmaTap_;
    tSettingsManagerBase& interruptTap_;
    const tUnbuffered unbuffered_;
    std::unique_ptr<nKvScale200::iStreamFlavor> immediateFlavor_;
};

extern template class tStreamPaths<tInputLibrary>;
extern template class tStreamPaths<tOutputLibrary>;

// A buffer that DMA serves holds whole granules.
void checkBufferForGranule(u32 bufferSize, i32 granuleID, u32 granule, tStatus2& status,
                           const nKvDiag100::tOrigin& origin = std::source_location::current());

}  // namespace nSylX100
