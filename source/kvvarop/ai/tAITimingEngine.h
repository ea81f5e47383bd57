/*
 * Turns the AI timing settings into register fields and takes the chip through commit, arm, start,
 * disarm and uncommit. In a commit the `set...` methods only stage values in the register map;
 * `hardwareCommit` then flushes them and loads the counters. The hold bits are set from
 * construction on, `arm` chooses them anew for the run, and `disarm` sets them again. A commit
 * that fails is undone by `uncommit`, an arm that fails by `disarm`. Whatever differs between
 * chips comes from the `Chip` parameter as constants and operations.
 */
#pragma once

#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"
#include "kvvarop/enumTranslators.h"

namespace nSylP100 {

// Where a chip keeps the choices of the AI timing.
template <class Field>
struct tAITimingFields {
    // The four fields of one trigger, which `select` writes together from a source group.
    struct tSource {
        Field source, polarity, edge, synchronous;
    };

    tSource scanStart, scanStop, recordStart, recordReference;
    Field convertSource, convertPolarity, convertOption, internalConvert;
    Field siSource, siPolarity, siOption, siClockOverride;
    Field pauseSource, pausePolarity;
    Field startImmediate, recordStartOption1, recordStartOption2;
    Field triggerOnce, continuous, referenceTriggeredRecord;
    Field scReloadMode, scInitialLoad;
    Field holdConversions, holdSamples;
};

// What one chip does or wants otherwise than the other.
struct tAITimingHabits {
    std::string_view unit;  // of its reports
    // Goes into the SI source field in place of the translated timebase when the clock override is
    // set and the timing is not sample-clocked.
    u32 siSourceOfOverride;
    bool checksEveryChoice;  // else the sources of conversions and scans, and two options, are not checked
    bool holdsEveryExternalConversion;  // also without a sample clock
    bool keepsScanStart;                // an uncommit leaves its source, the clock override and the SI option
    bool alwaysSelectsRecordStart;      // also without a sample clock
    bool knowsEarlyStops;               // else every finite record that is cut off gets its warning
};

// The AI timing engine of both generations: the settings become register fields, and the counters are loaded,
// armed and started. The chips have the same block with its registers in other places. A chip gives
//     kFields, kTranslators, kHabits,
//     kConfiguration      the registers of a commit, in the order in which they are stored,
//     kSelections         those of them that an uncommit puts back at once,
//     kSCLoadA, kSCLoadB  the fields of the scan counts,
// and the operations of tTarselHelper.
template <class Chip>
class tAITimingEngine : public tBaseAITimingControllerPrimitive {
  public:
    void commit(nKvDiag100::tStatus2& status) override;
    void arm(nKvDiag100::tStatus2& status) override;
    void start(nKvDiag100::tStatus2& status) override;
    void hammerStop(nKvDiag100::tStatus2& status) override { chip_.hammerStop(status); }
    void disarm(nKvDiag100::tStatus2& status) override;
    void uncommit(nKvDiag100::tStatus2& status) override;
    void reprogramIfNeeded(nKvDiag100::tStatus2& status) override;

  protected:
    tAITimingEngine(Chip chip, tSources sources, u32 scanCountOffset, nKvDiag100::tStatus2& status);
    ~tAITimingEngine() override;

  private:
    using tField = typename Chip::tField;
    using tSourceFields = typename tAITimingFields<tField>::tSource;
    static constexpr const auto& kFields = Chip::kFields;
    static constexpr const tAITimingTranslators& kTranslators = Chip::kTranslators;
    static constexpr tAITimingHabits kHabits = Chip::kHabits;

    // Stages the value in the map only. It reaches the chip with a later flush or `synchronize`.
    void set(const tField& field, u32 value, nKvDiag100::tStatus2& status) {
        chip_.getMap().setField(field, value, &status);
    }
    // Where the habit is off, the choice itself becomes the field value, so it has to be the
    // chip's own code already.
    static u32 check(const tTranslator& translator, u32 choice, nKvDiag100::tStatus2& status) {
        return kHabits.checksEveryChoice ? translator(choice, status) : choice;
    }
    void warnOfEarlyStop(nKvDiag100::tStatus2& status) const override {
        if (!kHabits.knowsEarlyStops || settings_.earlyStopExpected == 0)
            raise(status, kWarningStoppedEarly, {kHabits.unit});
    }
    void select(const tSourceFields& fields, const tSourceGroup& group, nKvDiag100::tStatus2& status);
    void setConvert(nKvDiag100::tStatus2& status);
    void setScans(nKvDiag100::tStatus2& status);
    void setRecord(nKvDiag100::tStatus2& status);
    void setCounts(nKvDiag100::tStatus2& status);
    void setHoldBits(bool holdsConversions, bool holdsSamples, nKvDiag100::tStatus2& status);
    void hold(nKvDiag100::tStatus2& status);
    void releaseScans(nKvDiag100::tStatus2& status);
    void releaseRecord(u32 referenceCode, nKvDiag100::tStatus2& status);
    void hardwareCommit(nKvDiag100::tStatus2& status);
    void loadCounters(nKvDiag100::tStatus2& status);

    bool isContinuous() const { return !settings_.isFinite(); }
    // Pre-trigger scans count only in a finite record; a continuous one ignores them.
    bool hasReferenceTrigger() const { return settings_.isFinite() && settings_.preTriggerScans != 0; }

    Chip chip_;
};

// The base gets its bus from the parameter and not from `chip_`, because bases are constructed
// before members.
template <class Chip>
tAITimingEngine<Chip>::tAITimingEngine(Chip chip, tSources sources, u32 scanCountOffset,
                                       nKvDiag100::tStatus2& status)
    : tBaseAITimingControllerPrimitive(*chip.getMap().getBus(), std::move(sources), scanCountOffset, status),
      chip_(chip) {
    hold(status);
}

template <class Chip>
tAITimingEngine<Chip>::~tAITimingEngine() {
    // This has to happen here and not in the base destructor: by then `chip_` is gone and the
    // overrides can no longer be reached. Nobody is left to take an error, so it is dropped.
    if (isRunning())
        nSylRLP100::runDropped([this](nKvDiag100::tStatus2& own) { disarm(own); });
    detachSources();
}

// ---- Settings to fields

template <class Chip>
void tAITimingEngine<Chip>::select(const tSourceFields& fields, const tSourceGroup& group,
                                   nKvDiag100::tStatus2& status) {
    set(fields.source, group.source, status);
    set(fields.polarity, group.polarity, status);
    set(fields.edge, group.edge, status);
    set(fields.synchronous, group.synchronous, status);
}

// The convert option and the internal-convert bit are set in every timing mode, the source and
// polarity only from on-demand timing upwards. Conversion by command has no code to translate and
// is stored as source 0.
template <class Chip>
void tAITimingEngine<Chip>::setConvert(nKvDiag100::tStatus2& status) {
    const tSourceGroup& convert = settings_.convert;
    set(kFields.convertOption, kTranslators.convertOption(settings_.convertOption, status), status);
    set(kFields.internalConvert, settings_.internalConvert, status);
    // The `<` and `>=` tests on the mode here and below need the enumerators in rising order: on
    // demand, triggered scans, sample clocked.
    if (settings_.timingMode < tAITimingMode::kOnDemand)
        return;
    set(kFields.convertSource,
        convert.source == kAIByCommand ? 0 : check(kTranslators.convertSource, convert.source, status),
        status);
    set(kFields.convertPolarity, convert.polarity != 0, status);
}

template <class Chip>
void tAITimingEngine<Chip>::setScans(nKvDiag100::tStatus2& status) {
    if (settings_.timingMode < tAITimingMode::kTriggeredScans) {
        // The release comes first because it sets the clock override to 0, which would wipe out
        // the 1 set after it.
        releaseScans(status);
        set(kFields.siClockOverride, 1, status);
        return;
    }
    // Works on copies, so that chip codes never get into `settings_`. `loadCounters` and `start`
    // still compare the sources there with `kAIOwnSource`.
    tSourceGroup start = settings_.scanStart;
    start.source = check(kTranslators.scanStart, start.source, status);
    // All three must hold to make the scan start asynchronous. With `internalConvert` 0, no start
    // at once and conversions from a terminal, `synchronous` becomes 0 whatever the settings ask;
    // with the chip's own convert source it stays as set.
    if (settings_.internalConvert == 0 && !settings_.startsAtOnce() &&
        settings_.convert.source != kAIOwnSource)
        start.synchronous = 0;
    tSourceGroup stop = settings_.scanStop;
    // The stop source is translated whatever `checksEveryChoice` says; only a stop by command
    // bypasses the translator, as 0.
    stop.source = stop.source == kAIByCommand ? 0 : kTranslators.scanStop(stop.source, status);

    select(kFields.scanStart, start, status);
    select(kFields.scanStop, stop, status);
    set(kFields.startImmediate, settings_.startsAtOnce(), status);
    set(kFields.siClockOverride, check(kTranslators.siClockOverride, settings_.siClockOverride, status),
        status);
    set(kFields.pauseSource, kTranslators.pauseTrigger(settings_.pauseTrigger.source, status), status);
    set(kFields.pausePolarity, settings_.pauseTrigger.polarity, status);
}

template <class Chip>
void tAITimingEngine<Chip>::setRecord(nKvDiag100::tStatus2& status) {
    set(kFields.siOption, check(kTranslators.siOption, settings_.siOption, status), status);
    // When this is true the timebase is not translated at all, so one that the chip does not have
    // raises no error.
    const bool isOverridden =
        settings_.timingMode < tAITimingMode::kSampleClocked && settings_.siClockOverride != 0;
    set(kFields.siSource,
        isOverridden ? kHabits.siSourceOfOverride
                     : kTranslators.siTimebase(settings_.siTimebase.source, status),
        status);
    if (settings_.timingMode < tAITimingMode::kSampleClocked) {
        // The reference source keeps its translated code even though the record is released, and a
        // source that the chip refuses is still reported.
        releaseRecord(kTranslators.recordReference(settings_.recordReference.source, status), status);
        // Has to follow the release, which has just set this source to 0.
        if constexpr (kHabits.alwaysSelectsRecordStart)
            set(kFields.recordStart.source, kTranslators.recordStart(settings_.recordStart.source, status),
                status);
        set(kFields.siPolarity, 0, status);
        set(kFields.recordStartOption1, 0, status);
        set(kFields.recordStartOption2, 0, status);
        return;
    }
    tSourceGroup start = settings_.recordStart;
    start.source = kTranslators.recordStart(start.source, status);
    select(kFields.recordStart, start, status);
    set(kFields.siPolarity, settings_.siTimebase.polarity, status);
    set(kFields.recordStartOption1, settings_.recordStartOption1, status);
    set(kFields.recordStartOption2, settings_.recordStartOption2, status);
}

template <class Chip>
void tAITimingEngine<Chip>::setCounts(nKvDiag100::tStatus2& status) {
    set(kFields.triggerOnce, settings_.isFinite() && settings_.retriggerable == 0, status);
    // The count fields keep what the map holds. The record is made endless by the `continuous`
    // bit, which `hardwareCommit` writes.
    if (isContinuous())
        return;
    // The counter takes one less than the number of scans: 1000 scans with 100 before the trigger
    // give load B 99 and load A 999, with initial load and reload mode 1. Zero pre-trigger scans
    // never get here, so the subtraction for load B cannot wrap; `scanCount` must be at least 1.
    if (hasReferenceTrigger()) {
        tSourceGroup reference = settings_.recordReference;
        reference.source = kTranslators.recordReference(reference.source, status);
        select(kFields.recordReference, reference, status);
        set(Chip::kSCLoadB, settings_.preTriggerScans - 1, status);
    }
    set(kFields.scInitialLoad, hasReferenceTrigger(), status);
    set(kFields.scReloadMode, hasReferenceTrigger(), status);
    set(Chip::kSCLoadA, settings_.scanCount - 1, status);
}

template <class Chip>
void tAITimingEngine<Chip>::setHoldBits(bool holdsConversions, bool holdsSamples,
                                        nKvDiag100::tStatus2& status) {
    set(kFields.holdConversions, holdsConversions, status);
    set(kFields.holdSamples, holdsSamples, status);
}

template <class Chip>
void tAITimingEngine<Chip>::hold(nKvDiag100::tStatus2& status) {
    // Only the register of `holdSamples` is flushed, so `holdConversions` goes out with it just
    // where a chip keeps both bits in that register.
    chip_.configure(status, [&] {
        setHoldBits(true, true, status);
        chip_.getMap().flush(kFields.holdSamples.id, &status);
    });
}

// Stages source 0 and polarity 0, with edge and synchronous 1. Both callers then overwrite part of
// this, so it must run before their own settings.
template <class Chip>
void tAITimingEngine<Chip>::releaseScans(nKvDiag100::tStatus2& status) {
    select(kFields.scanStart, {0, 0, 1, 1}, status);
    select(kFields.scanStop, {0, 0, 1, 1}, status);
    set(kFields.siClockOverride, 0, status);
    set(kFields.pauseSource, 0, status);
    set(kFields.pausePolarity, 0, status);
}

// `referenceCode` is already the chip's code. The caller translates it and so decides whether a
// refusal is reported, as in `setRecord`, or dropped, as in `uncommit`.
template <class Chip>
void tAITimingEngine<Chip>::releaseRecord(u32 referenceCode, nKvDiag100::tStatus2& status) {
    select(kFields.recordStart, {0, 0, 1, 1}, status);
    select(kFields.recordReference, {referenceCode, 0, 1, 1}, status);
}

// ---- The life of a run

template <class Chip>
void tAITimingEngine<Chip>::commit(nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return;
    setConvert(status);
    setScans(status);
    setRecord(status);
    setCounts(status);
    hardwareCommit(status);
    chip_.getMap().synchronize(&status);
    attachSources(status);
    // Tells `reprogramIfNeeded` that the counters are freshly loaded. `arm` clears it again.
    isHardwareProgrammed_ = true;
    state_.set(tPrimitiveState::kCommitted);
    // Must stay last: on an error `uncommit` sets the state to `kChanged`, and the line above
    // would turn that back into `kCommitted`.
    nSylRLP100::undoOnError(status, [this](nKvDiag100::tStatus2& own) { uncommit(own); });
}

template <class Chip>
void tAITimingEngine<Chip>::hardwareCommit(nKvDiag100::tStatus2& status) {
    // Needs only the staged map and `settings_`, so `reprogramIfNeeded` can repeat it without
    // going through the `set...` methods again.
    auto& map = chip_.getMap();
    chip_.configure(status, [&] {
        for (auto id : Chip::kConfiguration)
            map.flush(id, &status);
        // The registers are flushed first, so that the loads find the new configuration and scan
        // counts in place.
        loadCounters(status);
        map.writeField(kFields.continuous, isContinuous(), &status);
        map.writeField(kFields.referenceTriggeredRecord, hasReferenceTrigger(), &status);
    });
}

template <class Chip>
void tAITimingEngine<Chip>::loadCounters(nKvDiag100::tStatus2& status) {
    constexpr u32 kReloadOnce = 6;  // each record begins with load register A
    // SI2 is loaded only when the chip times the conversions itself. As with the other counters
    // the values are one less than the settings, so an `si2LoadA` of 20 is loaded as 19.
    if (settings_.timingMode >= tAITimingMode::kTriggeredScans && settings_.convert.source == kAIOwnSource &&
        settings_.internalConvert != 0)
        chip_.loadSI2(settings_.si2LoadA - 1, settings_.si2LoadB - 1, 1, status);
    if (settings_.timingMode == tAITimingMode::kSampleClocked) {
        // With scans started from elsewhere the SI counter is not needed and keeps its old load.
        // The scan counter is loaded in either case.
        if (settings_.scanStart.source == kAIOwnSource)
            chip_.loadSI(settings_.siLoadA - 1, settings_.siLoadB - 1, settings_.isFinite() ? kReloadOnce : 0,
                         status);
        chip_.loadSC(status);
    }
    // A divisor of 8 loads 7. For 0 and 1 there is nothing to divide, and 0 would wrap in the
    // subtraction.
    if (settings_.divisor > 1)
        chip_.loadDIV(static_cast<u16>(settings_.divisor - 1), status);
}

template <class Chip>
void tAITimingEngine<Chip>::reprogramIfNeeded(nKvDiag100::tStatus2& status) {
    // Serves a further run on the same commit: `arm` has cleared the flag, and the counters must
    // be loaded again before the next one.
    if (status.code >= 0 && !isHardwareProgrammed_)
        hardwareCommit(status);
}

template <class Chip>
void tAITimingEngine<Chip>::arm(nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return;
    failure_ = 0;
    armTimedLoop(status);
    const bool convertsExternally = settings_.convertsExternally();
    const bool isClocked = settings_.timingMode == tAITimingMode::kSampleClocked;
    // Triggered scans have no record trigger to wait for, so the start condition is a constant,
    // inverted. `disarm` takes it back.
    if (settings_.timingMode == tAITimingMode::kTriggeredScans)
        select(kFields.recordStart, {kAIConstantLow, kAIInverted, 0, 0}, status);  // true at once
    const bool isClockedFromOutside = isClocked && convertsExternally;
    // On demand with `internalConvert` 0, a chip that holds every external conversion gets samples
    // held and conversions not. Sample-clocked from outside, continuous and with `internalConvert`
    // 1, it is the other way round: conversions held, samples not.
    setHoldBits(settings_.timingMode >= tAITimingMode::kTriggeredScans && convertsExternally &&
                    settings_.internalConvert == 1,
                (isClockedFromOutside && settings_.acquisitionKind != tAIAcquisitionKind::kContinuous) ||
                    ((isClockedFromOutside || kHabits.holdsEveryExternalConversion) &&
                     settings_.internalConvert == 0),
                status);
    // The sources are enabled before the chip is armed, so that an event right after arming finds
    // them ready.
    enableSources(status);
    isHardwareProgrammed_ = false;
    chip_.arm(settings_.internalConvert == 1, status);
    nSylRLP100::undoOnError(status, [this](nKvDiag100::tStatus2& own) { disarm(own); });
}

template <class Chip>
void tAITimingEngine<Chip>::start(nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return;
    // A record that something else has started may have ended already.
    if (settings_.recordStart.source == kAIOwnSource)
        expectRecordEnd();
    // Each mode strobes the largest unit it has: a conversion, a scan or a record. Other modes
    // have nothing to start by command.
    switch (settings_.timingMode) {
        case tAITimingMode::kOnDemand: return chip_.strobeConvert(status);
        case tAITimingMode::kTriggeredScans: return chip_.startScan(status);
        case tAITimingMode::kSampleClocked: return chip_.startRecord(status);
        default: return;
    }
}

template <class Chip>
void tAITimingEngine<Chip>::disarm(nKvDiag100::tStatus2& status) {
    // Each part runs with a status of its own, so neither an error brought in nor a failure in one
    // part keeps the later ones from being done. The chip is stopped first, before its sources are
    // disabled.
    nSylRLP100::runMerged(status, [this](nKvDiag100::tStatus2& own) { hammerStop(own); });
    disableSources();
    nSylRLP100::runMerged(status, [this](nKvDiag100::tStatus2& own) {
        auto& map = chip_.getMap();
        hold(own);
        if (settings_.timingMode == tAITimingMode::kTriggeredScans) {
            // Undoes the constant start condition of `arm`. It is flushed separately because
            // `hold` writes only the register of the hold bits.
            select(kFields.recordStart, {0, 0, 0, 0}, own);
            chip_.configure(own, [&] { map.flush(kFields.recordStart.source.id, &own); });
        }
        map.synchronize(&own);
    });
    nSylRLP100::runMerged(status, [this](nKvDiag100::tStatus2& own) { disarmTimedLoop(own); });
}

template <class Chip>
void tAITimingEngine<Chip>::uncommit(nKvDiag100::tStatus2& status) {
    detachSources();
    nSylRLP100::runMerged(status, [this](nKvDiag100::tStatus2& own) {
        auto& map = chip_.getMap();
        set(kFields.convertOption, 0, own);
        set(kFields.convertSource, 0, own);
        set(kFields.convertPolarity, 0, own);
        set(kFields.siOption, 0, own);
        releaseScans(own);
        nKvDiag100::tStatus2 dropped;  // for the choices that the commit has refused already
        releaseRecord(kTranslators.recordReference(settings_.recordReference.source, dropped), own);
        // Comes after the lines that have set these three fields to 0, and puts the committed
        // choices back.
        if constexpr (kHabits.keepsScanStart) {
            set(kFields.scanStart.source, kTranslators.scanStart(settings_.scanStart.source, dropped), own);
            set(kFields.siClockOverride, kTranslators.siClockOverride(settings_.siClockOverride, dropped),
                own);
            set(kFields.siOption, kTranslators.siOption(settings_.siOption, dropped), own);
        }
        // Only the selections go out at once, in the order of the array; `synchronize` follows for
        // the map as a whole.
        chip_.configure(own, [&] {
            for (auto id : Chip::kSelections)
                map.flush(id, &own);
        });
        map.synchronize(&own);
    });
    state_.set(tPrimitiveState::kChanged);
}

}  // namespace nSylP100
