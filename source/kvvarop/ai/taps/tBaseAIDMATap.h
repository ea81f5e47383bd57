#pragma once

#include "kvbufp/dma.h"
#include "kvrtp/softwareActions.h"
#include "kvvarop/ai/tBaseAIScanningFrontEndPrimitive.h"
#include "kvvarop/ai/taps/iAIDataPath.h"
#include "kvvarop/ai/taps/tBaseAIRunTap.h"
#include "kvvarop/tSingleActionOnceSignallableThread.h"

namespace nSylP100 {

// DMA moves the samples from the FIFO into the framework's buffer. The tap connects the FIFO with the DMA
// channel, watches the run, and reports its end when the FIFO has run empty.
class tBaseAIDMATap final : public tBaseAIRunTap,
                            private tSingleActionOnceSignallableThread,
                            private nKvBufR100::iLossWatcher {
  public:
    tBaseAIDMATap(iAIDataPath& path, const tBaseAIScanningFrontEndPrimitive& frontEnd, tBaseAIADC& converter,
                  tBaseAITimingControllerPrimitive& engine, tBaseAIDeviceFIFO& fifo,
                  nKvDiag100::tStatus2& status);
    ~tBaseAIDMATap() override;

    // Set while the tap is linked, before it is armed.
    void setDMAChannel(u32 channel) { channel_ = channel; }
    void setDestination(nKvBufD100::iDMATransferCoordinator* destination) { destination_ = destination; }

    // The sink hears of the end of a record that stays in the board's memory until the application wants it.
    void setEventSink(nKvRt110::iSoftwareActionStreamWritable* sink) { eventSink_ = sink; }

    // Ends the wait for the rest of a record, from any thread. The next arm starts the worker again.
    void stopWorker(nKvDiag100::tStatus2& status) { stop(status); }

  private:
    void onAttach(nKvDiag100::tStatus2& status) override;
    void onArm(nKvDiag100::tStatus2& status) override;
    void onDisarm(nKvDiag100::tStatus2& status) override;
    void onDetach(nKvDiag100::tStatus2& status) override;
    void onLoss() override;
    void onRecordEnd(nKvDiag100::tStatus2& status) override;
    bool isRecordHeld();
    void releaseHeldRecord(nKvDiag100::tStatus2& status);
    void awaitArrival();
    void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) override;
    u32 lookForLoss(nKvDiag100::tStatus2& loss) override;
    u32 action(nKvDiag100::tStatus2& status) override;

    iAIDataPath& path_;
    const tBaseAIScanningFrontEndPrimitive& frontEnd_;
    u32 channel_ = iAIDataPath::kNoChannel;
    nKvBufD100::iDMATransferCoordinator* destination_ = nullptr;
    nKvRt110::iSoftwareActionStreamWritable* eventSink_ = nullptr;
};

}  // namespace nSylP100
