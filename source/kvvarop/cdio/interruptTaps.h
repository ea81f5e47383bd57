#pragma once

#include "kvvarop/cdio/tCDIOTap.h"

// These taps move samples at interrupt level, whenever the FIFO requests it. Each run calls arm, startFIFO,
// finish and disarm.
namespace nSylP100 {

// The task's side of such a transfer.
class iCDIOInterruptEndpoint {
  public:
    virtual ~iCDIOInterruptEndpoint() = default;
    // ISR-safe. Moves samples between the FIFO and the task's buffer, and answers the bytes moved.
    virtual u32 transfer(u32 bytes, nKvDiag100::tStatus2& status) = 0;
    virtual void stopTransfer(const nKvDiag100::tStatus2& reason, nKvDiag100::tStatus2& status) = 0;
};

struct tCDIOInterruptTapWords {
    // When one interrupt has moved so many samples, the clock is faster than the transfers, and the run ends.
    u32 samplesPerInterrupt = 0;
    tCDIOSampleMode sampleMode = tCDIOSampleMode::kNotSet;
    u32 samplesPerTransfer = 0;
    u32 totalSamples = 0;
    u32 initialFill = 0;  // output: samples that are written before the start
};

template <class Tap>
class tCDIOInterruptTap : public Tap {
  public:
    virtual void attachObservers(iCDIOInterruptEndpoint& endpoint, nKvDiag100::tStatus2& status);
    virtual void detachObservers(nKvDiag100::tStatus2& status);
    void arm(nKvDiag100::tStatus2& status);
    void disarm(nKvDiag100::tStatus2& status) { this->endLastRun(status); }

    tCDIOInterruptTapWords words;  // in force from the next arm

  protected:
    template <class FIFO>
    tCDIOInterruptTap(FIFO& fifo, const tCDIOTap::tReports& reports, const tDeviceInfo& info,
                      nKvDiag100::tStatus2& status)
        : Tap(fifo, reports, openPrimitiveLock(info, status)), servedFIFO_(fifo) {}

    virtual void prepare(nKvDiag100::tStatus2& status) = 0;
    // Answers the samples moved. A warning of the endpoint about a short transfer is dropped.
    u32 transfer(u32 samples, nKvDiag100::tStatus2& status);
    // The next transfer is never larger than what the FIFO has requested, nor than the rest of a finite run.
    u32 getNextTransferSize() const;
    u32 getRemaining() const { return run_.totalSamples - moved_; }
    bool hasMovedAll() const { return this->isFinite() && getRemaining() == 0; }

    tCDIOFIFOObservable& servedFIFO_;
    // Once a run has begun, only its interrupt handler changes these.
    tCDIOInterruptTapWords run_;
    u32 moved_ = 0;

  private:
    void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) final;

    iCDIOInterruptEndpoint* endpoint_ = nullptr;
};

class tBaseCDIInterruptTap final : public tCDIOInterruptTap<tCDIOTap> {
  public:
    using iDestination = iCDIOInterruptEndpoint;

    tBaseCDIInterruptTap(tBaseCDIFIFO& fifo, const tDeviceInfo& info, nKvDiag100::tStatus2& status);

  private:
    void prepare(nKvDiag100::tStatus2& status) override;
    bool onRequest() override;
    void onBufferError() override;
    bool fetch(u32 samples);
    void switchForRest(nKvDiag100::tStatus2& status);
};

class tBaseCDOInterruptTap final : public tCDIOInterruptTap<tCDOTap> {
  public:
    using iSource = iCDIOInterruptEndpoint;

    tBaseCDOInterruptTap(tBaseCDOFIFO& fifo, const tDeviceInfo& info, nKvDiag100::tStatus2& status);

    void attachObservers(iSource& source, nKvDiag100::tStatus2& status) override;
    void detachObservers(nKvDiag100::tStatus2& status) override;
    void commit(nKvDiag100::tStatus2& status);  // must come before the FIFO's commit

  private:
    void prepare(nKvDiag100::tStatus2& status) override;
    bool onRequest() override;
    void deferredNotify(tCDIOInterrupt& interrupt, nKvDiag100::tStatus2& status) override;
    bool lookForLastSample() override { return hasMovedAll(); }
    bool refill(u32 samples);

    std::atomic<bool> isPollDue_ = false;
};

}  // namespace nSylP100
