#pragma once

#include <vector>

#include "kvhostp/iBus.h"
#include "kvrtp/scheduler.h"
#include "kvrtp/softwareActions.h"
#include "kvtaskp/streams.h"
#include "kvvarop/cdio/dmaTaps.h"
#include "kvvarop/dio/digitalInterfaces.h"
#include "kvvarop/tDeviceInfoPrimitive.h"

namespace nSylR100 {

// Takes a sample of a task's static lines at each edge that is asked for. It keeps the last one: a reader
// that is slower than the edges misses changes, and can ask whether it has.
class tChangeDetectionPrim : public nKvStream100::iInputStream, public nSylP100::tDeviceInfoPrimitive {
  public:
    // Edge masks have the port lines in bits 0 to 7 and PFI0 to PFI15 in bits 8 to 23.
    struct tWords {
        u32 risingLines = 0, fallingLines = 0;
        bool isStream = true;  // samples are kept for `read`, and the end of a run is told
        u32 sampleWidth = 0;   // bytes
    };
    // Each may be null.
    struct tLinks {
        nKvDigP100::iDigReadablePrim* reader = nullptr;
        nSylP100::tBaseCDIDMATap* dmaTap = nullptr;  // is stopped too, and then reports the end of the run
        nKvSync100::iSchedulerAction* action = nullptr;
        nKvRt110::iSoftwareActionStreamWritable* events = nullptr;
    };

    void link(const tLinks& links, nKvDiag100::tStatus2& status);
    void commit(nKvDiag100::tStatus2& status);
    void start(nKvDiag100::tStatus2& status);
    void stop(nKvDiag100::tStatus2& status);
    void uncommit(nKvDiag100::tStatus2& status);
    void unlink(nKvDiag100::tStatus2& status);

    u32 read(u32 samples, u32 timeout, void* buffer, const u8* mask, nKvStream100::iTimingListener* listener,
             nKvDiag100::tStatus2& status) final;
    u32 getSampleSizeInBytes() final { return static_cast<u32>(sample_.size()); }
    // Whether a change has been lost since the last call.
    bool takeMissedChange() { return hasMissedChange_.exchange(false); }
    // Called from another thread: ends all reads until the next start.
    void cancel();

    tWords words;  // in force from the next commit

  protected:
    void initialize(iBus* bus, const nKvBroker100::tGUID& device,
                    std::span<const std::unique_ptr<nSylP100::tImmedDigLatchingPrim>> ports,
                    const nSylP100::tDeviceInfo& info, nKvDiag100::tStatus2& status);

    // Called in the primary stage, at each change. Returns whether a reader is to be woken.
    bool onChange(bool wasLostByHardware);
    void wakeReader() { changed_->signal(nullptr); }

    virtual void attach(nKvDiag100::tStatus2& status) = 0;
    virtual void detach(nKvDiag100::tStatus2& status) = 0;
    virtual void setEdges(u32 rising, u32 falling, nKvDiag100::tStatus2& status) = 0;
    // Changes that came before this call do not count.
    virtual void enable(u32 lines, nKvDiag100::tStatus2& status) = 0;
    virtual void disable(nKvDiag100::tStatus2& status) = 0;

  private:
    void exchangeSample(std::vector<u8>& sample);
    u32 takeSample(u8* target, const u8* mask, nKvDiag100::tStatus2& status);

    iBus* bus_ = nullptr;
    nKvBroker100::tGUID device_;
    std::span<const std::unique_ptr<nSylP100::tImmedDigLatchingPrim>> ports_;
    tSyncPointer changed_;   // only wakes; the counts say whether there is a sample
    tSyncPointer readLock_;  // one reader at a time
    bool isLinked_ = false;
    tWords committed_;
    std::atomic<bool> isRunning_ = false, isCancelled_ = false, hasMissedChange_ = false;

    // The primary stage uses these too: they change in atomic sequences, or while the interrupt is off.
    tLinks links_;
    std::vector<u8> sample_;
    nKvDiag100::tStatus2 sampleStatus_;
    u64 changeCount_ = 0, takenCount_ = 0;
};

}  // namespace nSylR100
