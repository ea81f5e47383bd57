#pragma once

#include "kvvarop/cdio/tCDIOTap.h"
#include "kvvarop/iDoneObserver.h"
#include "kvvarop/tDeadline.h"
#include "kvvarop/tDeviceInfoPrimitive.h"

// With these taps the task's own calls move the samples, one by one, and poll the FIFO while they wait. Each
// run calls start, startFIFO and finish.
namespace nSylP100 {

struct tCDIOImmediateTapWords {
    tCDIOSampleMode sampleMode = tCDIOSampleMode::kNotSet;
    u32 totalSamples = 0;
    bool keepsNewest = false;       // input: a read gives the last samples that have come
    bool warnsOnLeftovers = false;  // input: a read that leaves samples in the FIFO gives a warning
    bool waitsForEach = false;      // output: a sample is written when the one before it is out
};

// A call holds the tap's lock, and leaves as soon as the run is halted; so it never meets a FIFO that a stop
// has emptied.
template <class Tap>
class tCDIOImmediateTap : public Tap, public tDeviceInfoPrimitive {
  public:
    void start(nKvDiag100::tStatus2& status);
    void uncommit(nKvDiag100::tStatus2& status) { this->endLastRun(status); }
    // Any thread may call this. Until the next start every read or write returns at once.
    void requestAbort() { isAborted_ = true; }
    void setDoneObserver(iDoneObserver* observer);

    tCDIOImmediateTapWords words;  // in force from the next start

  protected:
    template <class FIFO>
    tCDIOImmediateTap(FIFO& fifo, const tCDIOTap::tReports& reports, const nKvBroker100::tGUID& device,
                      nKvDiag100::tStatus2& status)
        : Tap(fifo, reports, tSyncPointer(syncOpen({.kind = kSyncMutex}, &status.code))),
          polledFIFO_(fifo),
          device_(device) {}

    // False, with an error, when the read or write is to return. `endCode` is the error for a run that is
    // over.
    bool beginCall(u32 timeout, i32 endCode, tReportID endID, nKvDiag100::tStatus2& status);
    bool mayGoOn(nKvDiag100::tStatus2& status);
    bool hasTimeLeft(tReportID id, nKvDiag100::tStatus2& status);
    void fail(i32 code, tReportID id, nKvDiag100::tStatus2& status) const;
    bool isTotalReached() const { return this->isFinite() && moved_ >= run_.totalSamples; }

    tCDIOFIFOObservable& polledFIFO_;
    tCDIOImmediateTapWords run_;
    std::atomic<u64> moved_ = 0;  // 0 marks the first sample, so it must not wrap
    bool hasHadCall_ = false;     // there has been a read or write in this run

  private:
    void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) final;

    const nKvBroker100::tGUID device_;
    iDoneObserver* doneObserver_ = nullptr;
    tDeadline deadline_;
    i32 endCode_ = 0;
    std::atomic<bool> isAborted_ = false;
};

class tBaseCDIImmediateTap final : public tCDIOImmediateTap<tCDIOTap> {
  public:
    tBaseCDIImmediateTap(tBaseCDIFIFO& fifo, const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);

    // Answers the samples read. The time-out is in milliseconds.
    u32 read(u8* buffer, u32 samples, u32 timeout, nKvDiag100::tStatus2& status);
    u32 getBytesPerSample() const { return fifo_.getBytesPerSample(); }

  private:
    bool hasSample(nKvDiag100::tStatus2& status);
    void keepNewest(u8* buffer, u32 samples, nKvDiag100::tStatus2& status);

    tBaseCDIFIFO& fifo_;
};

class tBaseCDOImmediateTap final : public tCDIOImmediateTap<tCDOTap> {
  public:
    tBaseCDOImmediateTap(tBaseCDOFIFO& fifo, const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);

    void commit(nKvDiag100::tStatus2& status);  // must come before the FIFO's commit
    void uncommit(nKvDiag100::tStatus2& status);

    // Answers the samples that the FIFO has taken. The time-out is in milliseconds.
    u32 write(const u8* buffer, u32 samples, u32 timeout, nKvDiag100::tStatus2& status);
    // Continues the last write. It ends with the run's total, as the last write would have, and never writes
    // into the next run.
    u32 continueWrite(const u8* buffer, u32 samples, u32 timeout, nKvDiag100::tStatus2& status);
    u32 getBytesPerSample() const { return fifo_.getBytesPerSample(); }

  private:
    u32 fill(const u8* buffer, u32 samples, nKvDiag100::tStatus2& status);
    u32 writePaced(const u8* buffer, u32 samples, nKvDiag100::tStatus2& status);
    u32 writeFirst(const u8* sample, nKvDiag100::tStatus2& status);
    void warnOfUnderflow(tReportID id, nKvDiag100::tStatus2& status);
    static constexpr bool kByClock = false, kByStrobe = true;
    void awaitEmpty(bool strobes, nKvDiag100::tStatus2& status);
    bool lookForLastSample() override { return isTotalReached(); }
};

}  // namespace nSylP100
