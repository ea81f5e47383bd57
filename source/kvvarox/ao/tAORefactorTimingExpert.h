#pragma once

#include "kvvaror/settings/aoSettings.h"
#include "kvvarox/ao/committalStrategies.h"
#include "kvvarox/ao/tAOBoard.h"
#include "kvvarox/timing/tTimingExpert.h"
#include "kvvarox/triggers/triggerExperts.h"

namespace nSylX100 {

// What the timing of a task means for the way of its samples.
struct tAOTiming {
    i32 timingType = kOnDemand;
    i32 sampleMode = kContinuous;
    u64 samplesPerChannel = 0;
    u32 transferGranule = 0;
    bool isSoftwareUpdate = false;  // on demand, but all channels at one instant
    f64 rate = 0;                   // after the analysis, the one achieved

    // True when the timing engine makes the updates.
    bool isHardwareTimed() const { return timingType == kSampleClock || isSoftwareUpdate; }
    bool isContinuous() const { return sampleMode == kContinuous; }
    bool isSinglePoint() const { return sampleMode == kHardwareTimedSinglePoint; }
};

// The timing of every analog-output task: clock, triggers and counts become routes and the timing engine's
// block.
class tAORefactorTimingExpert final : public tTimingExpert {
  public:
    void initialize(const tAOBoard& device, const IkelmObjectEZPtr& configuration, tStatus2& status);

    iAttribute* queryAttribute(i32 id, tStatus2& status) override;
    void exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) override;

    tAOTiming getTiming() const;
    u32 getPrimitiveID() const { return engine_.getPrimitiveID(); }

    // ---- A compile, in this order

    // Begins a new timing record; how the samples reach the engine is for the device expert to add.
    void analyzeTiming(u32 channelCount, bool hasBuffer, tStatus2& status);
    nSylP100::tAOTimingRecord& getTimingRecord() { return engine_.settings.timingRecord; }
    nSylP100::tAOWFNSCRecord fillWaitForNextSampleClockRecord(tStatus2& status);
    void commitTimingSettings(tStatus2& status);

    void addCommitControlOperations(tControlAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tControlAdder& adder, tStatus2& status) override;
    // The step that arms, starts, stops or disarms the engine; none for an engine that only makes software
    // updates.
    tControlStep getRunStep(u32 controlCode) const;

  private:
    const nSylRLP100::tAOCapabilityRecord& getLimits() const { return *board_->aoRecord; }
    tDivisorLimits getDivisorLimits() const {
        return {getLimits().minimumDivisor, getLimits().maximumDivisor};
    }
    bool hasSampleClock() const { return getLimits().minimumDivisor != 0; }

    void raiseLowRate(tStatus2& status);
    f64k selectTimebase(const tAOTiming& timing, tStatus2& status);
    const tAttribute<tName>* routeSampleClock(const tAOTiming& timing, tStatus2& status);
    void checkUpdateRate(u32 channelCount, f64k timebaseRate, tStatus2& status);
    void resolveTriggers(f64k timebaseRate, const tAttribute<tName>* externalClock, tStatus2& status);
    void fillTimingRecord(const tAOTiming& timing, bool hasBuffer, tStatus2& status);

    iTaskFacade* task_ = nullptr;
    tSettingsManager<nSylR100::tAORefactorTimingSettings> engine_;
    tAnalogTriggerSubExpert analogTrigger_;
    std::unique_ptr<tStartTriggerExpert> startTrigger_;
    std::unique_ptr<tPauseTriggerExpert> pauseTrigger_;
    tOutputRouteExpert clockExport_;
    std::optional<tUpdateRateCommittalStrategy> rateChange_;

    tAttribute<u64> samplesPerChannel_{kSamplesPerChannel};
    tAttributeEnum<tAcquisitionType> sampleMode_{kSampleMode};
    tAttributeEnum<tSampleTimingType> timingType_{kSampleTimingType};
    tAttribute<u32> isSoftwareUpdate_{kAOSampleClockIsTimebase};
    tAttribute<u32> transferGranule_{kOutputTransferGranule};
    tAttribute<u32> uncheckedClocks_{kUncheckedSampleClocks};
    tAttribute<u32> isLatenessAWarning_{kLatenessIsWarning};
    tAttributeEnum<tWaitMode> clockWaitMode_{kNextSampleClockWaitMode};
    tAttribute<u32> attribute12540_{kTimingAttribute12540};
    tAttribute<f64> maximumRate_{kMaximumSampleRate};
    tAttributeList attributes_{
        {&samplesPerChannel_, &sampleMode_, &timingType_, &isSoftwareUpdate_, &transferGranule_,
         &uncheckedClocks_, &isLatenessAWarning_, &clockWaitMode_, &attribute12540_},
        {&maximumRate_}};
    bool showsTimingTypeOnly_ = false;
};

}  // namespace nSylX100
