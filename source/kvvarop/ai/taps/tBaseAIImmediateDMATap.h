#pragma once

#include "kvhostp/iBus.h"
#include "kvrtp/scheduler.h"
#include "kvrtp/softwareActions.h"
#include "kvvarop/ai/tBaseAIScanningFrontEndPrimitive.h"
#include "kvvarop/ai/taps/iAIDataPath.h"
#include "kvvarop/ai/taps/tBaseAIRunTap.h"
#include "kvvarop/ai/taps/tScanRing.h"
#include "kvvarop/tDeadline.h"
#include "kvvarop/tDeviceWindows.h"

namespace nSylP100 {

// Hardware-timed single-point input: a DMA channel writes each scan into a small ring as it comes, and a
// reader gets the next or the newest one without touching the FIFO.
class tBaseAIImmediateDMATap final : public tBaseAIRunTap,
                                     private iBusInterruptResolver,
                                     private tSampleClockCount::iReader {
  public:
    struct tSettings {
        bool newestOnly = true;  // else a read takes the oldest unread scan
        tWaiterMode waiterMode = tWaiterMode::kPoll;
        bool checksLateness = true;  // a read is late when it has missed a scan, or the next one has begun
        bool latenessIsWarning = false;
        u32 exemptReads = 100;  // one more read than this after arm is never late
    };

    // How the board hands its samples to the channel.
    struct tPort {
        bool isWordWide = false;  // two samples at a time
        // The reader finds new scans by marks in the ring, not by the channel's address, and the channel does
        // not stop before unread scans.
        bool usesMarkers = false;
    };

    tBaseAIImmediateDMATap(const nKvBroker100::tGUID& device, const tDeviceWindows& windows, tPort port,
                           iAIDataPath& path, const tBaseAIScanningFrontEndPrimitive& frontEnd,
                           tBaseAIADC& converter, tBaseAITimingControllerPrimitive& engine,
                           tBaseAIDeviceFIFO& fifo)
        : tBaseAIRunTap("tBaseAIImmediateDMATap", converter, engine, fifo),
          device_(device),
          windows_(windows),
          port_(port),
          path_(path),
          frontEnd_(frontEnd) {}
    ~tBaseAIImmediateDMATap() override { unwind(); }

    // Answers how many scans it has read.
    u32 readScans(u16* destination, u32 scans, u32 timeout, u32 timeUnit, nKvDiag100::tStatus2& status);
    u32 getSamplesPerScan() const { return samplesPerScan_; }
    bool isFirstRead() const { return isFirstRead_; }  // no scan has been read since arm

    // Ends the run and every read with this result, from any thread.
    void finishPendingRead(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status);

    void setDoneEventSink(nKvRt110::iSoftwareActionStreamWritable* sink) { eventSink_ = sink; }
    void setSchedulerAction(nKvSync100::iSchedulerAction* action) { schedulerAction_ = action; }

    tSettings settings;  // in force from commit on

  private:
    void endReading() override;
    void onReserve(nKvDiag100::tStatus2& status) override;
    void onAttach(nKvDiag100::tStatus2& status) override;
    void onCommit(nKvDiag100::tStatus2& status) override;
    void onArm(nKvDiag100::tStatus2& status) override;
    void onDisarm(nKvDiag100::tStatus2& status) override;
    void onUncommit(nKvDiag100::tStatus2& status) override;
    void onDetach(nKvDiag100::tStatus2& status) override;
    void onRelease(nKvDiag100::tStatus2& status) override;
    void onRecordEnd(nKvDiag100::tStatus2& status) override;
    void reportEnd(const nKvDiag100::tStatus2& given, nKvDiag100::tStatus2& status) override;
    u32 resolve() override;
    bool passOldScans() override;
    bool hasReadAll() override;

    void resetChannelRegisters(nKvDiag100::tStatus2& status);
    void buildChannelProgram(nKvDiag100::tStatus2& status);
    bool readScan(u16* destination, bool isExempt, nKvDiag100::tStatus2& status);
    template <class FindFilling>
    u32 findNewestFilling(u32 filling, FindFilling findFilling, nKvDiag100::tStatus2& status);
    bool takeByPosition(u16* destination, bool& isOnTime, std::optional<tLossWatch::tLoss>& loss,
                        nKvDiag100::tStatus2& status);
    bool hasWholeRecord(nKvDiag100::tStatus2& status);
    u32 getRecordLength() const;  // scans
    bool takeByMarkers(u16* destination, bool& isOnTime, nKvDiag100::tStatus2& status);
    template <class IsWhole>
    bool awaitScan(IsWhole isWhole, nKvDiag100::tStatus2& status);
    bool hasMovedAll(nKvDiag100::tStatus2& status);
    void waitForData();
    void wakeReader();

    const nKvBroker100::tGUID& device_;
    const tDeviceWindows& windows_;
    const tPort port_;
    iAIDataPath& path_;
    const tBaseAIScanningFrontEndPrimitive& frontEnd_;
    nKvRt110::iSoftwareActionStreamWritable* eventSink_ = nullptr;
    nKvSync100::iSchedulerAction* schedulerAction_ = nullptr;

    iDMAChannel* channel_ = nullptr;
    u32 channelNumber_ = 0;
    nSylRLP100::tVELTChannel* map_ = nullptr;
    std::atomic<bool> isChannelProgrammed_ = false;

    tScanRing ring_;
    u32 samplesPerScan_ = 0;
    u32 readPosition_ = 0;  // the oldest scan that has not been read
    u32 oldEnd_ = 0;        // the scans before this one were old at the last sample clock
    u32 clocksAtRead_ = 0;  // sample clocks up to the last read
    u64 scansPassed_ = 0;   // so many scans of the run came before that one
    std::atomic<bool> isFirstRead_ = true;
    tDeadline deadline_;

    std::mutex endMutex_;                     // guards the end of a run: a cancel may come from any thread
    std::atomic<bool> isRecordOver_ = false;  // ended without a loss; its last scans may be on their way

    u32 interrupt_ = 0;  // handle, 0: not attached
    tSyncPointer scanDone_;
    u64 interruptCount_ = 0;
};

}  // namespace nSylP100
