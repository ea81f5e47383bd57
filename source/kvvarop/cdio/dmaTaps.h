#pragma once

#include "kvbufp/buffers.h"
#include "kvhostp/iDMAChannel.h"
#include "kvvarop/cdio/tCDIOTap.h"

// DMA moves the samples; these taps give their FIFO its channel, watch for errors and end the run.
namespace nSylP100 {

// The task's side of a transfer by DMA.
class iCDIODMAEndpoint {
  public:
    class iCompletionObserver {
      public:
        virtual ~iCompletionObserver() = default;
        virtual void allDataMoved(nKvDiag100::tStatus2& status) = 0;  // called on a thread of the DMA layer
    };

    virtual ~iCDIODMAEndpoint() = default;
    virtual void stopTransfer(const nKvDiag100::tStatus2& reason, nKvDiag100::tStatus2& status) = 0;
    // The observer hears when a finite transfer has moved all samples. Null ends these calls: once this has
    // returned, none is still running.
    virtual void watchFiniteCompletion(iCompletionObserver* observer, nKvDiag100::tStatus2& status) = 0;
    // For input only. Null removes the watcher in the same way.
    virtual void setLossWatcher(nKvBufR100::iLossWatcher* watcher, nKvDiag100::tStatus2& status) = 0;
    virtual bool isComplete() const = 0;  // all samples of a finite run have moved; ISR-safe
    virtual u64 countSupplied() = 0;      // samples that an output's FIFO has got or could get at once
};

struct tCDIODMATapWords {
    tCDIOSampleMode sampleMode = tCDIOSampleMode::kContinuous;
    u32 totalSamples = 0;  // of an output; an input does not need it
};

// Each run calls start, startFIFO, finish and stop.
template <class Tap>
class tCDIODMATap : public Tap, protected iCDIODMAEndpoint::iCompletionObserver {
  public:
    void setWords(const tCDIODMATapWords& words, nKvDiag100::tStatus2& status);  // not while it is linked

    virtual void link(iDMAChannel* channel, iCDIODMAEndpoint& endpoint, nKvDiag100::tStatus2& status);
    virtual void unlink(nKvDiag100::tStatus2& status);
    virtual void start(nKvDiag100::tStatus2& status);
    virtual void stop(nKvDiag100::tStatus2& status);

  protected:
    template <class FIFO>
    tCDIODMATap(FIFO& fifo, const tCDIOTap::tReports& reports, const tDeviceInfo& info,
                nKvDiag100::tStatus2& status)
        : Tap(fifo, reports, openPrimitiveLock(info, status)), dmaFIFO_(fifo) {}

    tCDIOFIFOObservable& dmaFIFO_;
    tCDIODMATapWords words_;
    iDMAChannel* channel_ = nullptr;
    iCDIODMAEndpoint* endpoint_ = nullptr;

  private:
    void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) final;
};

// DMA also brings what lies behind a loss, and the interrupt of the loss may be late. So the stream asks this
// tap for a loss before it gives samples out.
class tBaseCDIDMATap final : public tCDIODMATap<tCDIOTap>, private nKvBufR100::iLossWatcher {
  public:
    using iDestination = iCDIODMAEndpoint;

    tBaseCDIDMATap(tBaseCDIFIFO& fifo, const tDeviceInfo& info, nKvDiag100::tStatus2& status);

    void start(nKvDiag100::tStatus2& status) override;
    void stop(nKvDiag100::tStatus2& status) override;

  private:
    void allDataMoved(nKvDiag100::tStatus2& status) override { finishFiniteTransfer(status); }
    void finishFiniteTransfer(nKvDiag100::tStatus2& status);
    void onHalt(nKvDiag100::tStatus2& result) override;
    bool hasWholeRecord() const override { return endpoint_->isComplete(); }
    u32 lookForLoss(nKvDiag100::tStatus2& loss) override;
    nKvDiag100::tStatus2 readLoss();

    nKvDiag100::tStatus2 loss_;  // what the halt has found; changes in atomic sequences
};

class tBaseCDODMATap final : public tCDIODMATap<tCDOTap> {
  public:
    using iSource = iCDIODMAEndpoint;

    tBaseCDODMATap(tBaseCDOFIFO& fifo, const tDeviceInfo& info, nKvDiag100::tStatus2& status);

    void link(iDMAChannel* channel, iSource& source, nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2& status) override;
    void arm(nKvDiag100::tStatus2& status);  // must come before the FIFO's commit
    void start(nKvDiag100::tStatus2& status) override;
    void requestAbort() { isAborted_ = true; }  // from any thread; ends a start that waits for samples

  private:
    void awaitSamples(nKvDiag100::tStatus2& status) override;
    void allDataMoved(nKvDiag100::tStatus2& status) override;
    bool lookForLastSample() override { return endpoint_->isComplete(); }

    std::atomic<bool> isAborted_ = false;
};

}  // namespace nSylP100
