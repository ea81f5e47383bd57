#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "kvrtp/softwareActions.h"
#include "kvvarop/ai/tBaseAIScanningFrontEndPrimitive.h"
#include "kvvarop/ai/taps/iAIDataPath.h"
#include "kvvarop/ai/taps/tBaseAITap.h"
#include "kvvarop/ai/taps/tLossWatch.h"
#include "kvvarop/ai/waiters.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylP100 {

// Gives a reader the scans that it asks for, straight from the FIFO.
class tBaseAIImmediateTap final : public tBaseAITap,
                                  private tBaseAITimingControllerPrimitive::iLastConvertObserver,
                                  private tSampleClockCount::iReader {
  public:
    struct tSettings {
        bool isPrimed = false;    // every read starts the timing engine first
        bool isCounted = false;   // a read that leaves samples behind is late
        bool isDraining = false;  // a read goes on while there are samples, and the newest scan stays
        bool isSkipping = false;  // samples around each scan are dropped; only with one of the three above
        bool backlogIsWarning = false;
        u32 backlogGraceReads = 100;  // one more read than this after arm is never late
        tWaiterMode waiterMode = tWaiterMode::kPoll;
        // So many samples are dropped for each sample of a scan, before and after it. `First` is the first
        // scan after arm.
        u32 skipBeforeFirst = 0;
        u32 skipBeforeLater = 0;
        u32 skipAfterFirst = 0;
        u32 skipAfterLater = 0;
    };

    tBaseAIImmediateTap(const nKvBroker100::tGUID& device, const nSylRLP100::tAIRecord& record,
                        const tBaseAIScanningFrontEndPrimitive& frontEnd, iAIDataPath& path,
                        tBaseAIADC& converter, tBaseAITimingControllerPrimitive& engine,
                        tBaseAIDeviceFIFO& fifo);
    ~tBaseAIImmediateTap() override;

    // Answers how many scans are whole. A scan that was cut off is kept, and the next read begins with it.
    u32 readScans(u16* destination, u32 scans, u32 timeout, u32 timeUnit, nKvDiag100::tStatus2& status);
    u32 getSamplesPerScan() const { return largestScan_; }
    bool isFirstRead() const { return scansRead_ == 0; }  // no scan has been read since arm
    void cancel();                                        // ends a read, from any thread

    // To be called when the task ends the run.
    void stop(nKvDiag100::tStatus2& status);
    void setDoneEventSink(nKvRt110::iSoftwareActionStreamWritable* sink) { eventSink_ = sink; }

    tSettings settings;  // in force from attach on

  private:
    void endReading() override { cancel(); }
    void onAttach(nKvDiag100::tStatus2& status) override;
    void onArm(nKvDiag100::tStatus2& status) override;
    void onDetach(nKvDiag100::tStatus2& status) override;
    u32 notify(tBaseAITimingControllerPrimitive& engine, nKvDiag100::tStatus2& status) override;
    void deferredNotify(tBaseAITimingControllerPrimitive& engine, nKvDiag100::tStatus2& status) override;

    bool passOldScans() override;
    bool hasReadAll() override;

    bool isPlain() const { return !settings.isPrimed && !settings.isCounted && !settings.isDraining; }
    void buildScanTable(nKvDiag100::tStatus2& status);
    void prepareSkipping(nKvDiag100::tStatus2& status);
    void setWaiter(std::unique_ptr<iWaiter> waiter);
    bool startScan(u16* dropped, nKvDiag100::tStatus2& status);
    bool readOne(u16*& destination, nKvDiag100::tStatus2& status);
    bool readNewest(u16*& destination, nKvDiag100::tStatus2& status);
    u32 awaitScans(u16*& destination, u32 scans, nKvDiag100::tStatus2& status);
    static constexpr bool kShort = true;
    bool endsCancelled(bool isShort, nKvDiag100::tStatus2& status) const;
    bool takePassedScan(u16*& destination, bool isNextNewest, nKvDiag100::tStatus2& status);
    u32 takeScans(u16*& destination, u32 scans, nKvDiag100::tStatus2& status);
    u32 readScanSkipping(u16*& destination, nKvDiag100::tStatus2& status);
    u32 takeSamples(u16* destination, u32 wanted, nKvDiag100::tStatus2& status);
    u32 takeLastSamples(u16* destination, u32 missing, nKvDiag100::tStatus2& status);
    u32 takeBetweenRecords(u16* destination, u32 missing, nKvDiag100::tStatus2& status);
    u64 getRepeatedRecord() const;
    u32 countSamples(u32 scans) const;
    void finishScan(u16*& destination);
    void postDone(nKvDiag100::tStatus2& status);

    const nKvBroker100::tGUID& device_;
    const tBaseAIScanningFrontEndPrimitive& frontEnd_;
    iAIDataPath& path_;
    tBaseAIADC& converter_;
    tBaseAITimingControllerPrimitive& engine_;
    tBaseAIDeviceFIFO& fifo_;
    const u32 scanCountOffset_;
    const u32 lagWindow_;     // samples that may wait in the FIFO for others to fill a word
    const tLossWatch watch_;  // needs no notes: this tap has no interrupt handler that clears the latches
    nKvRt110::iSoftwareActionStreamWritable* eventSink_ = nullptr;

    tDeadline deadline_;
    std::mutex waiterMutex_;  // guards `waiter_`: a cancel may come from any thread
    std::unique_ptr<iWaiter> waiter_;
    std::atomic<bool> isCancelled_ = false;
    std::atomic<bool> hasRecordEnded_ = false;

    std::vector<u32> scanTable_;  // the samples in each scan; after the last entry comes the first again
    u64 samplesPerRound_ = 0;     // the sum of the table
    u32 largestScan_ = 0;
    u32 scansAtOnce_ = 1;  // so many are read between two looks for a loss or a cancel
    std::size_t scanIndex_ = 0;
    struct tSkip {
        u32 before = 0, after = 0;  // dropped for each sample of the scan
    };
    bool isSkipping_ = false;
    tSkip firstSkip_, laterSkip_;

    // The first `keptCount_` are what has come of the present scan and of the samples around it.
    std::vector<u16> kept_;
    u32 keptCount_ = 0;
    u64 samplesTaken_ = 0;
    u32 looksInVain_ = 0;         // since the last scan
    u32 left_ = 0;                // samples surely in the FIFO after the last were taken
    bool hasNextBegun_ = false;   // a scan had begun by then, since the sample start was last acknowledged
    u32 leftAtLook_ = 0;          // samples surely in the FIFO at the last look that found no loss
    u32 takenSinceLook_ = 0;      // samples taken since that look
    bool isNextInDoubt_ = false;  // fetching the last samples of a record may have lost one of the next

    // The newest scan that has been passed over since the last read, for a reader that comes before the next.
    std::vector<u16> passed_;
    u32 passedCount_ = 0;  // its samples
    u32 scansPassed_ = 0;

    std::atomic<u32> scansRead_ = 0;
    u32 countedReads_ = 0;
    bool isFirstScan_ = true;
    bool isScanStarted_ = false;  // a read has started a scan, and its time was over before the scan came
    bool isComplete_ = false;
};

}  // namespace nSylP100
