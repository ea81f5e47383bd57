#pragma once

#include "kvbrokerp/broker.h"
#include "kvvarop/cdio/baseFIFOs.h"
#include "kvvarop/cdio/tCDIOSampleMode.h"
#include "kvvarop/tDeviceInfoPrimitive.h"

namespace nSylP100 {

using nKvDiag100::tReportID;

// A tap moves samples into or out of a FIFO, and finds out how each run has ended.
//
// A run ends in two steps. Whoever finds that it is over, even an interrupt handler, halts it: the FIFO stops
// and the first result counts. Then the secondary stage, the FIFO's worker or the task, whichever comes
// first, reports that result, once. A run that is halted before its start is reported by the start.
class tCDIOTap : protected tCDIOInterrupt::iObserver {
  public:
    // How the tap's errors are reported.
    struct tReports {
        std::string_view unit;
        tReportID stoppedEarly;
        i32 bufferErrorCode = 0;
        tReportID bufferError{};
        i32 overrunCode = 0;
        tReportID overrun{};
        tReportID linkedTwice{}, wordsWhileLinked{};  // only a DMA tap has these errors
    };

    void startFIFO(nKvDiag100::tStatus2& status);
    // The task's stop: warns of a finite run that has not come to its end.
    void finish(nKvDiag100::tStatus2& status);
    // Not ISR-safe.
    void stopTransfer(const nKvDiag100::tStatus2& reason, nKvDiag100::tStatus2& status);

  protected:
    tCDIOTap(tCDIOFIFOObservable& fifo, const tReports& reports, tSyncPointer lock);

    // A tap prepares each run between these two calls. When the first returns, the previous run has ended.
    void endLastRun(nKvDiag100::tStatus2& status);
    void beginRun(tCDIOSampleMode mode, nKvDiag100::tStatus2& status);

    // ISR-safe.
    void halt(const nKvDiag100::tStatus2& result);
    void haltWith(i32 code, tReportID id);
    bool isHalted() const { return isHalted_; }
    bool isFinite() const { return isFinite_; }
    bool hasStarted() const { return hasStarted_; }

    void observeErrors(nKvDiag100::tStatus2& status);
    void stopObserving();
    bool observesErrors() const { return observesErrors_; }
    void raiseLatched(const tCDIOFIFOObservable::tFlags& flags, nKvDiag100::tStatus2& status) const;
    u32 notify(tCDIOInterrupt& interrupt, nKvDiag100::tStatus2& status) final;
    void deferredNotify(tCDIOInterrupt& interrupt, nKvDiag100::tStatus2& status) override;

    // ISR-safe, and called in a run that is not halted. onRequest answers whether it wants the secondary
    // stage.
    virtual bool onRequest() { return false; }
    virtual void onBufferError() { haltWith(reports_.bufferErrorCode, reports_.bufferError); }
    // Called before the start, without a lock, and may wait.
    virtual void awaitSamples(nKvDiag100::tStatus2&) {}
    // Called in the atomic sequence that starts the FIFO, just before it runs.
    virtual void onStart() {}
    // Called in the atomic sequence that halts the run, when the FIFO has stopped. It may change the result.
    virtual void onHalt(nKvDiag100::tStatus2&) {}
    // Whether all samples of a finite run have come after all, although something else has halted it.
    virtual bool hasWholeRecord() const { return false; }
    virtual void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) = 0;

    const tReports& reports_;
    tSyncPointer lock_;  // protects the phase; never taken at interrupt level
    // A sample may have been late, so the stop warns. Changes in atomic sequences; without a buffer, under
    // the lock.
    bool isInDoubt_ = false;

  private:
    enum class tPhase { kIdle, kPrepared, kRunning, kReported };

    void report(nKvDiag100::tStatus2& status);

    tCDIOFIFOObservable& fifo_;
    tPhase phase_ = tPhase::kIdle;
    std::atomic<bool> observesErrors_ = false;
    // These change in atomic sequences.
    std::atomic<bool> isHalted_ = true, isFinite_ = false, hasStarted_ = false;
    nKvDiag100::tStatus2 result_;
};

// A finite output has ended when all of its samples have been put into the FIFO and that is empty.
//
// The board sets one and the same latch when a clock finds the FIFO empty too early, which is a gap, and when
// the clock behind the last sample does so, which is harmless. Nothing counts the clocks. So the tap looks at
// the latch during the run. If it is set while samples are still to come, there was a gap. If it is clear
// when all samples are in the FIFO, there will be none. If the first look comes only when the latch is set
// and no sample is left, nobody can tell: the run ends without an error, and its stop warns.
class tCDOTap : public tCDIOTap, private tBaseCDOFIFO::iCDOFIFOEmptyPolledObserver {
  protected:
    tCDOTap(tBaseCDOFIFO& fifo, const tReports& reports, tSyncPointer lock)
        : tCDIOTap(fifo, reports, std::move(lock)), fifo_(fifo) {}

    // To be called before the FIFO's commit, which starts the worker if there is an observer.
    void observeEmpty(bool on, nKvDiag100::tStatus2& status);
    // Lets the worker wait until the FIFO is empty. All samples must be in it. Not ISR-safe.
    void pollForEmpty(nKvDiag100::tStatus2& status);

    struct tVerdict {
        bool isComplete;  // a finite run has put out its last sample
        bool isLate;      // a clock has found the FIFO empty before that
        bool isInDoubt;   // it has found the FIFO empty, and nobody can tell whether before that or after it
        bool isOverrun;
    };

    // These three are ISR-safe, and read the board.
    virtual bool lookForLastSample() = 0;  // whether all samples of a finite run have been put into the FIFO
    tVerdict judge();
    void lookAtSupply();  // to be called when all samples of a finite run should be in the FIFO

    void onBufferError() final;

    tBaseCDOFIFO& fifo_;

  private:
    void onEmpty(nKvDiag100::tStatus2& status) final;
    void onStart() final;
    void onHalt(nKvDiag100::tStatus2& result) final;

    bool isSuppliedInTime_ = false;  // changes in atomic sequences
};

}  // namespace nSylP100
