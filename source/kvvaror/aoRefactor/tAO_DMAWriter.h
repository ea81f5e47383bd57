#pragma once

#include "kvbufp/dma.h"
#include "kvvaror/aoRefactor/tBaseAOBufferedWriter.h"
#include "kvvaror/aoRefactor/writerFactories.h"
#include "kvvaror/settings/aoSettings.h"

namespace nSylR100 {

// The board's side of an output whose samples the buffer library moves by DMA: it switches the FIFO's
// requests and tells the transfer coordinator of the end.
class tAO_DMAWriter final : public tBaseAOBufferedWriter, private iDMATransferCompleteObserver {
  public:
    explicit tAO_DMAWriter(nKvDiag100::tStatus2& status);

    void setSettings(const tAO_DMAWriterRecord& record) { settings_ = record; }
    void setDMAChannelNumber(u32 number, nKvDiag100::tStatus2& status);  // or iAO_FIFO::kNoChannel
    void setDMAChannel(iDMAChannel* channel);
    void setTransferCoordinator(nKvBufD100::iDMATransferCoordinator* coordinator);

    void arm(nKvDiag100::tStatus2& status);
    void start(nKvDiag100::tStatus2& status);
    void disarm(nKvDiag100::tStatus2& status);
    void cancel();  // from any thread; ends a start that waits for samples

  private:
    void attach(nKvDiag100::tStatus2& status) override;
    void detach(nKvDiag100::tStatus2& status) override;
    tSupply getSupply() override;
    void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) override;
    void onTransferComplete() override { transferComplete_->signal(nullptr); }

    tAO_DMAWriterRecord settings_;
    bool isOnboardOnly_ = false;  // as committed: the FIFO is filled once and repeats its content
    iDMAChannel* channel_ = nullptr;
    nKvBufD100::iDMATransferCoordinator* coordinator_ = nullptr;
    tSyncPointer transferComplete_;
    std::atomic<bool> isCancelled_ = false;  // since the arm
};

using iAO_DMAWriterFactory = iAOWriterFactory<tAO_DMAWriter>;
using tAO_DMAWriterFactory = tAOWriterFactory<tAO_DMAWriter>;

}  // namespace nSylR100
