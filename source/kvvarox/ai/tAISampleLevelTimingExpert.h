/*
 * Declares the timing expert whose results the other analog-input parts build on. Timing travels
 * in one tAITiming record: analyzeTiming creates it, compileTiming receives it by reference to
 * complete it, and commitSettings comes last and files the engine's settings. The private helpers
 * share the attributes, routes and trigger experts held here, and report failures through the
 * status that they are given.
 */
#pragma once

#include "kvvarox/ai/tAITimingExpert.h"
#include "kvvarox/triggers/triggerExperts.h"

namespace nSylX100 {

// The timing of every analog-input task: clocks, triggers and counts become routes and the timing engine's
// block. Its compile stands in aiTimingCompile.cpp.
class tAISampleLevelTimingExpert final : public tAITimingExpert,
                                         public nKvExpert200::iSupportedSyncStrategies {
  public:
    void initialize(iTaskFacade* task, const IkelmObjectEZPtr& configuration, iTerminalUtilities* terminals,
                    const tGUID& device, const tBoardDescriptor& board, tStatus2& status) override;

    iAttribute* queryAttribute(i32 id, tStatus2& status) override;
    void exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) override;
    void getSupportedSyncStrategies(nKvExpert200::iItemAdder<std::string>& names, tStatus2& status) override;

    // The returned record is only partly valid: until compileTiming has run, isFinite is still
    // false and samplesPerChannel still 0, so no decision may rest on them.
    tAITiming analyzeTiming(tStatus2& status) override;
    tAnalogTriggerSources getTriggerExperts(tStatus2& status) override;
    void compileTiming(const tAIDigitizerResult& digitizer, tAITiming& timing, tStatus2& status) override;
    void commitSettings(bool isOwnedByProcess, bool isLoopElsewhere, tStatus2& status) override;

    bool isImmediateStart() const override;
    // Only the commit and uncommit operations are overridden; for start and stop the empty
    // versions of tAITimingExpert stay in force.
    void addCommitControlOperations(tControlAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tControlAdder& adder, tStatus2& status) override;

  private:
    using tDelayCounter = tStartTriggerExpert::tDelayCounter;

    // Both record getters follow board_ without a null test, so they may be called only once
    // board_ is set, and only for a board that has an analog-input record.
    const nSylRLP100::tAITimingRecord& getLimits() const { return *board_->aiRecord->timing; }
    const nSylRLP100::tAIConverterParameters& getConverter() const {
        return *board_->aiRecord->converter->parameters;
    }
    bool isOnDemand() const { return timingType_.getCoercedValue() == kOnDemand; }

    // An f64k can be without a value, so a caller must test isSet() before it calculates with the
    // rate.
    f64k estimateRate(tStatus2& status);
    f64k resolveSampleClock(f64 maximumRate, tStatus2& status);
    // The rate is passed by reference and can differ after the call; use the caller's variable
    // afterwards, not an earlier copy.
    const tAttribute<tName>* routeSampleAndConvertClocks(f64k& rate, tStatus2& status);
    void checkRate(const tAITiming& timing, const tScanningTiming& scanning, tStatus2& status) const;
    void routeSampleSignals(tStatus2& status);
    void compileTriggers(const tAIDigitizerResult& digitizer, const tDelayCounter& counter, tAITiming& timing,
                         tStatus2& status);
    void compileCounts(tAITiming& timing, tStatus2& status);
    // The const checks cannot alter the attributes held here; their result is what they raise in
    // status.
    void checkRecordLength(tStatus2& status) const;
    void checkCountsAroundTrigger(const tAITiming& timing, tStatus2& status) const;
    void compileOptions(u32 repeatFactor, tAITiming& timing, tStatus2& status);

    tSettingsManager<nSylR100::tAITimingControllerSettings> engine_;
    u32 filedSchedulerActionID_ = nKvRt100::kNoPrimitiveID;
    tAnalogTriggerSubExpert analogTrigger_;
    // The trigger experts are empty pointers until something creates them, so code that may run
    // earlier has to test them.
    std::unique_ptr<tStartTriggerExpert> startTrigger_;
    std::unique_ptr<tReferenceTriggerExpert> referenceTrigger_;
    std::unique_ptr<tPauseTriggerExpert> pauseTrigger_;
    tRouteExpert sampleStop_, convertClock_, convertTimebase_;
    std::unique_ptr<tOutputRouteExpert> sampleOutput_;

    tAttributeEnum<tAcquisitionType> sampleMode_{kSampleMode};
    tAttribute<u64> samplesPerChannel_{kSamplesPerChannel};
    tAttributeEnum<tSampleTimingType> timingType_{kSampleTimingType};
    // The list holds addresses of members of this very object. It is declared after them, so it is
    // built later and destroyed earlier than they are.
    tAttributeList sampleAttributes_{{&sampleMode_, &samplesPerChannel_, &timingType_}};

    tAttributeEnum<tExportAction> exportAction_{kSampleSignalExportAction};
    tAttribute<i32> attribute10592_{kAITimingAttribute10592};
    tAttribute<u32> schedulerAction_{kTimedLoopAction};
    tAttributeEnum<tSignal> loopSignal_{kTimedLoopSignal};
    tAttribute<f64> auxiliaryTime_{kAIAuxiliaryTime};
    tAttribute<u32> transferGranule_{kInputTransferGranule};
    tAttribute<u32> uncheckedClocks_{kUncheckedSampleClocks};
    tAttribute<u32> isLatenessAWarning_{kLatenessIsWarning};
    tAttributeEnum<tWaitMode> clockWaitMode_{kNextSampleClockWaitMode};
    tAttribute<f64> maximumRate_{kMaximumSampleRate};
    nKvExpert200::tAttributeObservable<i32> startOption1_{kAIRecordStartOption1};
    nKvExpert200::tAttributeObservable<i32> startOption2_{kAIRecordStartOption2};
    // A new attribute must be entered in one of these lists too, or it cannot be reached through
    // them.
    tAttributeList otherAttributes_{
        {&exportAction_, &attribute10592_, &schedulerAction_, &loopSignal_, &auxiliaryTime_,
         &transferGranule_, &uncheckedClocks_, &isLatenessAWarning_, &clockWaitMode_},
        {&maximumRate_, &startOption1_, &startOption2_}};
};

}  // namespace nSylX100
