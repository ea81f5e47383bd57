#pragma once

#include <memory>
#include <vector>

#include "kvvarop/aoRefactor/aoInterfaces.h"
#include "kvvarop/tInterruptSource.h"

namespace nSylP100 {

// The part of the timing engine that moves samples from the FIFO to the DACs.
class iAO_DACWriteSignal {
  public:
    virtual ~iAO_DACWriteSignal() = default;
    virtual void fetchWithoutUpdate(nKvDiag100::tStatus2& status) = 0;
    virtual void awaitDACWrites(nKvDiag100::tStatus2& status) = 0;  // kStatusTimeout when they do not end
};

// What the output FIFOs of all boards have in common: their interrupts, their DMA channel, and the steps
// that the timing engine takes them through.
class tBaseAO_FIFO : public iAO_FIFO {
  public:
    struct tSources {
        std::unique_ptr<iInterruptSource> request, error;
        std::vector<std::unique_ptr<iInterruptSource>> furtherErrors;
    };

    ~tBaseAO_FIFO() override;

    void setDMAChannel(u32 channel, nKvDiag100::tStatus2& status) override;
    void clearDMAChannel(nKvDiag100::tStatus2&) final { dmaChannel_ = kNoChannel; }
    void attachFIFOHandler(iAO_FIFOHandler& handler, nKvDiag100::tStatus2& status) final;
    void enableFIFOHandler(nKvDiag100::tStatus2& status) final { request_.resume(status); }
    void disableFIFOHandler(nKvDiag100::tStatus2&) final { request_.pause(); }
    void detachFIFOHandler(nKvDiag100::tStatus2& status) final;
    void attachErrorHandler(iAOErrorHandler& handler, nKvDiag100::tStatus2& status) final;
    void detachErrorHandler(nKvDiag100::tStatus2& status) final;

    // ---- For the timing engine
    virtual void setTimingContext(const tAOTimingRecord& record, iAO_DACWriteSignal& dacWrite,
                                  nKvDiag100::tStatus2& status);
    // The timing engine calls both while it holds its register group, and stores the shadows of its own
    // registers afterwards.
    virtual void commitFIFO(nKvDiag100::tStatus2& status) = 0;
    virtual void commitChannels(nKvDiag100::tStatus2& status) = 0;
    void startHook(nKvDiag100::tStatus2& status);                 // before the first samples go to the DACs
    virtual void uncommitFIFO(nKvDiag100::tStatus2& status) = 0;  // also ends the route of its DMA requests
    void enableErrorInterrupt(nKvDiag100::tStatus2& status);
    void disableErrorInterrupt();  // ISR-safe

  protected:
    tBaseAO_FIFO(tSources sources, nKvDiag100::tStatus2& status);

    virtual bool holdsSamples(nKvDiag100::tStatus2& status) { return !isEmpty(status); }

    const tAOTimingRecord* record_ = nullptr;
    iAO_DACWriteSignal* dacWrite_ = nullptr;
    u32 dmaChannel_ = kNoChannel;

  private:
    bool onRequest(nKvDiag100::tStatus2&) { return fifoHandler_->onDataRequest() == kSecondaryWanted; }
    void afterRequest(nKvDiag100::tStatus2&) { fifoHandler_->onDataRequestDeferred(); }
    bool onError(nKvDiag100::tStatus2&) { return errorHandler_->onError(kFIFOError) == kSecondaryWanted; }
    bool onFurtherError(nKvDiag100::tStatus2&) {
        return errorHandler_->onError(kFurtherError) == kSecondaryWanted;
    }
    void afterError(nKvDiag100::tStatus2&) { errorHandler_->onErrorDeferred(); }

    using tFurtherError =
        tInterruptSource<tBaseAO_FIFO, &tBaseAO_FIFO::onFurtherError, &tBaseAO_FIFO::afterError>;

    // They change only while their sources are detached.
    iAO_FIFOHandler* fifoHandler_ = nullptr;
    iAOErrorHandler* errorHandler_ = nullptr;
    tInterruptSource<tBaseAO_FIFO, &tBaseAO_FIFO::onRequest, &tBaseAO_FIFO::afterRequest> request_;
    tInterruptSource<tBaseAO_FIFO, &tBaseAO_FIFO::onError, &tBaseAO_FIFO::afterError> error_;
    std::vector<std::unique_ptr<tFurtherError>> furtherErrors_;
};

}  // namespace nSylP100
