#pragma once

#include <algorithm>
#include <atomic>

#include "kvhostp/iBus.h"
#include "kvvarop/ai/aiModes.h"
#include "kvvarop/ai/tSampleClockCount.h"
#include "kvvarop/tInterruptSource.h"
#include "kvvarop/tObserverList.h"
#include "kvvarop/tPrimitiveState.h"

namespace nKvSync100 {
class iSchedulerAction;
}

namespace nSylP100 {

// The AI timing engine without its chip: the settings, the observers of scans and records, and the end of a
// record, which the interrupt and the task may both report.
class tBaseAITimingControllerPrimitive {
  public:
    // The three kinds of observers hear that a scan has begun, that a scan is in the FIFO, and that the last
    // scan of a record has begun.
    class iSampleStartObserver {
      public:
        virtual ~iSampleStartObserver() = default;
        virtual u32 notify(tBaseAITimingControllerPrimitive&, nKvDiag100::tStatus2&) { return 0; }
        virtual void deferredNotify(tBaseAITimingControllerPrimitive&, nKvDiag100::tStatus2&) {}
    };
    class iSampleEndObserver {
      public:
        virtual ~iSampleEndObserver() = default;
        virtual u32 notify(tBaseAITimingControllerPrimitive&, nKvDiag100::tStatus2&) { return 0; }
        virtual void deferredNotify(tBaseAITimingControllerPrimitive&, nKvDiag100::tStatus2&) {}
    };
    class iLastConvertObserver {
      public:
        virtual ~iLastConvertObserver() = default;
        virtual u32 notify(tBaseAITimingControllerPrimitive&, nKvDiag100::tStatus2&) { return 0; }
        virtual void deferredNotify(tBaseAITimingControllerPrimitive&, nKvDiag100::tStatus2&) {}
    };

    static constexpr u32 kNotSet = 0xFFFFFFFF;  // the group's usual value
    struct tSourceGroup {
        u32 source = kAIOwnSource;  // a tAISource
        u32 polarity = 0;
        u32 edge = 0;
        u32 synchronous = 0;
    };
    struct tSettings {
        tAITimingMode timingMode = tAITimingMode::kNoTiming;
        u32 earlyStopExpected = 0;
        u32 retriggerable = 0;
        u32 convertOption = 0;
        tSourceGroup convert;
        u32 siClockOverride = 0;
        u32 si2LoadB = 0;
        u32 si2LoadA = 0;
        u32 sampleEndPeriod = 0;
        u32 internalConvert = 1;
        tSourceGroup scanStart;
        tSourceGroup scanStop;
        tSourceGroup siTimebase;
        tSourceGroup pauseTrigger;
        u32 siLoadA = 0;
        u32 siLoadB = 0;
        u32 siOption = 0;
        u32 divisor = 1;
        u32 auxiliaryCount = 0;
        tSourceGroup recordStart;
        tAIAcquisitionKind acquisitionKind = tAIAcquisitionKind::kContinuous;
        tSourceGroup recordReference;
        u32 preTriggerScans = 0;
        u32 scanCount = 0;  // all scans, or those after the reference trigger
        u32 recordStartOption1 = 0;
        u32 recordStartOption2 = 0;
        tTimedLoopKind timedLoopAttachKind = tTimedLoopKind::kNone;
        u32 sampleStartPeriod = 0;

        bool isFinite() const {
            return timingMode == tAITimingMode::kSampleClocked &&
                   acquisitionKind == tAIAcquisitionKind::kFinite;
        }
        bool startsAtOnce() const {
            return scanStart.source == kAIOwnSource || scanStart.source == kAISoftwareStart;
        }
        bool convertsExternally() const {
            return convert.source != kAIOwnSource && convert.source != kAIByCommand;
        }
    };

    virtual ~tBaseAITimingControllerPrimitive();

    virtual void commit(nKvDiag100::tStatus2& status) = 0;
    virtual void arm(nKvDiag100::tStatus2& status) = 0;
    virtual void start(nKvDiag100::tStatus2& status) = 0;
    // Ends the record if it has not ended by itself, and returns when its observers know.
    void handleRecordEnd(nKvDiag100::tStatus2& status);
    // ISR-safe. Stops the engine at once.
    virtual void hammerStop(nKvDiag100::tStatus2& status) = 0;
    // ISR-safe. Stops the engine at the end of a run. If the run's code is an error, those who wait for the
    // sample clock get it too.
    void stopWith(i32 code, nKvDiag100::tStatus2& status) {
        failure_ = std::min(code, 0);
        hammerStop(status);
    }
    i32 getFailure() const { return failure_; }  // of the run since arm, else 0
    virtual void disarm(nKvDiag100::tStatus2& status) = 0;
    virtual void uncommit(nKvDiag100::tStatus2& status) = 0;
    // Loads the counters again. After a run that was cut off they still hold what was left of it.
    virtual void reprogramIfNeeded(nKvDiag100::tStatus2& status) = 0;

    bool isRunning() const { return state_.is(tPrimitiveState::kRunning); }

    bool hasWholeRecord() const { return hasRecordEnded_ && !wasCutOff_; }  // not ended by the task
    bool isRecordEndPending() { return recordEnd_.isAsserted(); }           // its interrupt is on its way
    u32 getLag() const { return lag_; }                                     // scans
    // Two scans begin at least so many nanoseconds apart. Nobody knows the period of a clock from outside.
    u64 getLeastPeriod() const {
        constexpr u64 kTick = 50, kOfOtherClocks = 15'000;
        return settings_.scanStart.source == kAIOwnSource ? kTick * settings_.siLoadB : kOfOtherClocks;
    }

    const tSettings& getSettings() const { return settings_; }

    tSampleClockCount sampleClocks;

    // clang-format off
    void setTimingMode(tAITimingMode value, nKvDiag100::tStatus2& status) { store(settings_.timingMode, value, status); }
    void setEarlyStopExpected(u32 value)                                { settings_.earlyStopExpected = value; }
    void setTimedLoopAttachKind(tTimedLoopKind value)                   { settings_.timedLoopAttachKind = value; }
    void setSchedulerAction(nKvSync100::iSchedulerAction* action)       { schedulerAction_ = action; }
    void setConvertOption(u32 value, nKvDiag100::tStatus2&)             { settings_.convertOption = value; }
    void setRetriggerable(u32 value, nKvDiag100::tStatus2& status)      { store(settings_.retriggerable, value, status); }
    void setInternalConvert(u32 value, nKvDiag100::tStatus2& status)    { store(settings_.internalConvert, value, status); }
    void setAuxiliaryCount(u32 value, nKvDiag100::tStatus2& status)     { store(settings_.auxiliaryCount, value, status); }
    void setSampleStartPeriod(u32 value, nKvDiag100::tStatus2& status)  { store(settings_.sampleStartPeriod, value, status); }
    void setSampleClockOption1(u32 value, nKvDiag100::tStatus2& status) { store(settings_.recordStartOption1, value, status); }
    void setSampleClockOption2(u32 value, nKvDiag100::tStatus2& status) { store(settings_.recordStartOption2, value, status); }
    void setSIClockOverride(u32 value, nKvDiag100::tStatus2& status)    { change(settings_.siClockOverride, value, status); }
    void setSI2LoadA(u32 value, nKvDiag100::tStatus2& status)           { change(settings_.si2LoadA, value, status); }
    void setSI2LoadB(u32 value, nKvDiag100::tStatus2& status)           { change(settings_.si2LoadB, value, status); }
    void setSampleEndPeriod(u32 value, nKvDiag100::tStatus2& status)    { change(settings_.sampleEndPeriod, value, status); }
    void setSILoadA(u32 value, nKvDiag100::tStatus2& status)            { change(settings_.siLoadA, value, status); }
    void setSILoadB(u32 value, nKvDiag100::tStatus2& status)            { change(settings_.siLoadB, value, status); }
    void setSIOption(u32 value, nKvDiag100::tStatus2& status)           { change(settings_.siOption, value, status); }
    void setDivisor(u32 value, nKvDiag100::tStatus2& status)            { change(settings_.divisor, value, status); }
    void setAcquisitionKind(tAIAcquisitionKind value, nKvDiag100::tStatus2& status) { change(settings_.acquisitionKind, value, status); }
    // Takes the scans BEFORE the reference trigger; those after it are the scan count.
    void setPostTriggerCount(u32 value, nKvDiag100::tStatus2& status)   { change(settings_.preTriggerScans, value, status); }
    void setScanCount(u32 value, nKvDiag100::tStatus2& status)          { change(settings_.scanCount, value, status); }
    // clang-format on

    // Four setters are not named after what they set:
    //     setStartTrigger      scanStart        the clock of the scans
    //     setReferenceTrigger  scanStop         the end of each scan
    //     setSampleClock       recordStart      a task's start trigger, with setSampleClockOption1 and 2
    //     setStopSource        recordReference  a task's reference trigger
    void setConvertSource(u32 source, u32 polarity, nKvDiag100::tStatus2& status);
    void setStartTrigger(u32 source, u32 polarity, u32 edge, u32 synchronous, nKvDiag100::tStatus2& status);
    void setReferenceTrigger(u32 source, u32 polarity, u32 edge, u32 synchronous,
                             nKvDiag100::tStatus2& status);
    void setSITimebase(u32 source, u32 polarity, nKvDiag100::tStatus2& status);
    void setPauseTrigger(u32 source, u32 polarity, nKvDiag100::tStatus2& status);
    void setSampleClock(u32 source, u32 polarity, u32 edge, u32 synchronous, nKvDiag100::tStatus2& status);
    void setStopSource(u32 source, u32 polarity, u32 edge, u32 synchronous, nKvDiag100::tStatus2& status);

    // An observer that wants no interrupt of its own switches the source on when it needs it.
    static constexpr bool kWithoutInterrupt = false;
    void addSampleStartObserver(iSampleStartObserver& observer, nKvDiag100::tStatus2& status,
                                bool wantsInterrupt = true);
    void addSampleEndObserver(iSampleEndObserver& observer, nKvDiag100::tStatus2& status);
    void addLastConvertObserver(iLastConvertObserver& observer, nKvDiag100::tStatus2& status);
    void removeSampleStartObserver(iSampleStartObserver& observer);
    void removeSampleEndObserver(iSampleEndObserver& observer);
    void removeLastConvertObserver(iLastConvertObserver& observer);
    void enableSampleStartInterrupt(nKvDiag100::tStatus2& status);
    // Starts the next record of a run that has several. An observer keeps in `hasEnded` whether it has been
    // told of the last record's end.
    void startNextRecord(std::atomic<bool>& hasEnded, nKvDiag100::tStatus2& status);

    iBus& getBus() const { return bus_; }

  protected:
    struct tSources {
        std::unique_ptr<iInterruptSource> sampleStart, sampleEnd, recordEnd;
    };

    // The first scans of some converters hold nothing yet; a timed loop begins after `scanCountOffset` of
    // them.
    tBaseAITimingControllerPrimitive(iBus& bus, tSources sources, u32 scanCountOffset,
                                     nKvDiag100::tStatus2& status);

    virtual void warnOfEarlyStop(nKvDiag100::tStatus2& status) const = 0;  // of a finite record

    // The interrupts that the observers need, in the four steps of an engine's life.
    void attachSources(nKvDiag100::tStatus2& status);
    void enableSources(nKvDiag100::tStatus2& status);
    void disableSources();
    void detachSources();
    void expectRecordEnd() {
        hasRecordEnded_ = false;
        wasCutOff_ = false;
    }
    void armTimedLoop(nKvDiag100::tStatus2& status);
    void disarmTimedLoop(nKvDiag100::tStatus2& status);

    iBus& bus_;
    tPrimitiveState state_;
    tSettings settings_;
    bool isHardwareProgrammed_ = true;
    std::atomic<i32> failure_ = 0;

  private:
    // Wakes the framework's timed loop at the start or the end of each scan.
    class tTimedLoop final : public iSampleStartObserver, public iSampleEndObserver {
      public:
        void attach(tBaseAITimingControllerPrimitive& engine, nKvDiag100::tStatus2& status);
        void detach(tBaseAITimingControllerPrimitive& engine);

      private:
        u32 notify(tBaseAITimingControllerPrimitive& engine, nKvDiag100::tStatus2& status) override;

        u32 period_ = 0;
        u64 count_ = 0;
    };

    template <class T>
    void store(T& setting, const T& value, const nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            setting = value;
    }
    template <class T>
    void change(T& setting, const T& value, const nKvDiag100::tStatus2& status) {
        if (status.code < 0)
            return;
        setting = value;
        markChanged();
    }
    void markChanged() {
        if (!isRunning())
            state_.set(tPrimitiveState::kChanged);
    }

    template <class Observer>
    void removeObserver(tObserverList<Observer>& list, Observer& observer);
    bool notifySampleStart(nKvDiag100::tStatus2& status);
    void finishSampleStart(nKvDiag100::tStatus2& status);
    bool notifySampleEnd(nKvDiag100::tStatus2& status);
    void finishSampleEnd(nKvDiag100::tStatus2& status);
    bool notifyRecordEnd(nKvDiag100::tStatus2& status);
    void finishRecordEnd(nKvDiag100::tStatus2& status);

    using tThis = tBaseAITimingControllerPrimitive;
    const u32 lag_;
    nKvSync100::iSchedulerAction* schedulerAction_ = nullptr;
    std::atomic<bool> hasRecordEnded_ = false;
    std::atomic<bool> wasCutOff_ = false;
    tTimedLoop timedLoop_;
    tObserverList<iSampleStartObserver> sampleStartObservers_;
    tObserverList<iSampleEndObserver> sampleEndObservers_;
    tObserverList<iLastConvertObserver> lastConvertObservers_;
    tInterruptSource<tThis, &tThis::notifySampleStart, &tThis::finishSampleStart> sampleStart_;
    tInterruptSource<tThis, &tThis::notifySampleEnd, &tThis::finishSampleEnd> sampleEnd_;
    tInterruptSource<tThis, &tThis::notifyRecordEnd, &tThis::finishRecordEnd> recordEnd_;
};

}  // namespace nSylP100
