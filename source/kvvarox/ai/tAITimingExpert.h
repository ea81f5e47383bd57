#pragma once

#include "kvvarox/ai/channel/tAIDigitizerSubExpert.h"
#include "kvvarox/timing/tTimingExpert.h"

namespace nSylX100 {

using nSylP100::tTimedLoopKind;

// What the timing of a task means for the way of its samples.
struct tAITiming {
    // Known after the analysis.
    i32 timingType = kOnDemand;
    f64 maximumRate = 0;
    f64k rate;  // the compile makes it the one achieved; unknown for an external clock whose rate nobody told

    // Known after the compile.
    bool isFinite = false;
    bool isSinglePoint = false;  // hardware-timed
    u64 samplesPerChannel = 0;
    u64 preTriggerSamples = 0;
    i32 referenceTriggerType = kNoTrigger;
    u32 transferGranule = 0;
    u32 schedulerActionID = nKvRt100::kNoPrimitiveID;
    tTimedLoopKind loopSignal = tTimedLoopKind::kNone;
    f64k firstChannelTime, channelRate;  // of a board that converts one channel after the other

    // Only for hardware-timed single point.
    i32 clockWaitMode = kWaitBlocking;
    u32 uncheckedClocks = 0;
    u32 isLatenessAWarning = 0;

    bool usesSampleClock() const { return timingType != kOnDemand; }
    i32 getReadPosition() const {
        return referenceTriggerType == kNoTrigger ? kReadWithoutReferenceTrigger : kReadWithReferenceTrigger;
    }
};

// What the analog-input device expert asks of the timing expert that the board's descriptor names.
class tAITimingExpert : public tTimingExpert {
  public:
    virtual void initialize(iTaskFacade* task, const IkelmObjectEZPtr& configuration,
                            iTerminalUtilities* terminals, const tGUID& device, const tBoardDescriptor& board,
                            tStatus2& status) = 0;

    // ---- A compile, in this order; the digitizer compiles between the second and the third

    virtual tAITiming analyzeTiming(tStatus2& status) = 0;
    virtual tAnalogTriggerSources getTriggerExperts(tStatus2& status) = 0;
    virtual void compileTiming(const tAIDigitizerResult& digitizer, tAITiming& timing, tStatus2& status) = 0;
    // Files the timing engine's block. `isLoopElsewhere`: a timed loop follows the tap, not the engine.
    virtual void commitSettings(bool isOwnedByProcess, bool isLoopElsewhere, tStatus2& status) = 0;

    // True when neither a trigger nor a read starts the acquisition.
    virtual bool isImmediateStart() const = 0;
    virtual void addStartControlOperations(tControlAdder&, tStatus2&) {}
    virtual void addStopControlOperations(tControlAdder&, tStatus2&) {}
};

}  // namespace nSylX100
