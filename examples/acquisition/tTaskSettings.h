#pragma once

#include "acquisition/tRequest.h"
#include "kvbufp/dma.h"
#include "kvbufp/streamSettings.h"
#include "kvrtp/runtime.h"
#include "kvvaror/settings/aiSettings.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nAcquisition {

using nKvDiag100::tStatus2;

// The primitives of an analog-input task, by the ids that its runtime knows them under.
enum tPrimitive : u32 {
    kSubsystem = 1,
    kFrontEnd,
    kTimingEngine,
    kConverter,
    kFIFO,
    kTap,
    kStream,
    kBuffer,
    kDMAChannel,
    kCoordinator,
};

// What a board can be asked for; longer acquisitions go on until they are stopped.
struct tLimits {
    u32 channels;
    f64 minimumRate, maximumRate;
    u32 minimumScans, maximumScans;
    nSylRLP100::tScaledRange usualRange;  // 10 V where there is that one
};
tLimits getLimits(const nSylRLP100::tBoardDescriptor& board);

// What the framework's configuration half makes of a request: a settings block for each primitive.
class tTaskSettings {
  public:
    // -200170: no such channel; -200077: a number of scans that the board can't count; -200213: too few scans
    // around the reference trigger. Warnings: the rate is above (200012) or below (200035) what the board can
    // do.
    tTaskSettings(const nSylRLP100::tBoardDescriptor& board, const nKvBroker100::tGUID& device,
                  const tRequest& request, tStatus2& status);

    // Adds the blocks to what is to change in a runtime, in place of those of an earlier request.
    void file(nKvRt100::iRuntimeSpecificationChangeList& list, tStatus2& status);

    f64 getRate() const;  // of the nearest divisor of the board's timebase

  private:
    void setChannels(tStatus2& status);
    void setTiming(tStatus2& status);
    void setScanOnDemand();
    void setLength(tStatus2& status);
    void setTriggers(tStatus2& status);
    void setFIFO();
    void setInterruptBlocks();
    void setStream(tStatus2& status);
    void setDMA(tStatus2& status);

    bool isByDMA() const { return request_.transfer == tTransfer::kDMA; }
    bool isOnDemand() const { return request_.transfer == tTransfer::kOnDemand; }
    u32 getBufferSize() const;

    const nSylRLP100::tBoardDescriptor& board_;
    const nKvBroker100::tGUID device_;
    const tRequest request_;

    nSylR100::tAISubsystemSettings subsystem_;
    nSylR100::tAIScanningFrontEndSettings frontEnd_;
    nSylR100::tAITimingControllerSettings timing_;
    nSylR100::tAIADCSettings converter_;
    nSylR100::tAIDeviceFIFOSettings fifo_;
    nSylR100::tAIDMATapSettings dmaTap_;
    nSylR100::tAIInterruptTapSettings interruptTap_;
    nSylR100::tAIImmediateTapSettings immediateTap_;
    nKvBufR100::tBufferInputStreamUserModeSettings stream_;
    nKvBufR100::tBufferInputStreamKernelModeSettings buffer_;
    nKvBufD100::tDMATapPrimitiveSettings dmaChannel_;
    nKvBufD100::tDMATransferCoordinatorPrimitiveSettingsEx coordinator_;
};

}  // namespace nAcquisition
