#pragma once

#include "kvhostp/timebase.h"
#include "kvvarop/ai/aiModes.h"
#include "kvvarop/ai/tAIChannelEntry.h"
#include "kvvarop/comparatorModes.h"
#include "kvvarop/tClockWaitMode.h"
#include "kvvaror/settings/tSettingsBlock.h"

// What the analog-input supervisors are told, one block for each primitive of the path.
namespace nSylR100 {

using nSylP100::tAIAcquisitionKind;
using nSylP100::tAIFIFOCondition;
using nSylP100::tAIFIFOMode;
using nSylP100::tAIFIFOThreshold;
using nSylP100::tAITimingMode;
using nSylP100::tClockWaitMode;
using nSylP100::tTimedLoopKind;
using nSylP100::tWaiterMode;

struct tAISubsystemSettings : tSettingsBlock<tAISubsystemSettings> {
    nKvRt100::tGeneralIdentifier primitiveId;
    u32 acceptsStart = 1;  // 0: another supervisor starts the acquisition, control 2 is refused

    static auto listFields(auto& r) { return fields(r.primitiveId, r.acceptsStart); }
};

struct tAIADCSettings : tSettingsBlock<tAIADCSettings> {
    nKvRt100::tGeneralIdentifier primitiveId;
    std::vector<u32> converterValueList;  // carried for the converter, which reads neither
    u32 converterValue = 0xFFFFFFFF;

    static auto listFields(auto& r) { return fields(r.primitiveId, r.converterValueList, r.converterValue); }
};

struct tAIDeviceFIFOSettings : tSettingsBlock<tAIDeviceFIFOSettings> {
    tAIFIFOCondition requestCondition = tAIFIFOCondition::kNotEmpty;
    tAIFIFOThreshold thresholdSelect = tAIFIFOThreshold::kNone;
    u32 transferBlockSize = 1;  // samples per interrupt block
    tAIFIFOMode fifoMode = tAIFIFOMode::kByReading;
    u32 customLevel = 0;           // in FIFO words
    u32 dualLevel = 0;             // nonzero: the second pair of levels is programmed too
    u32 sampleWidth = 0xFFFFFFFF;  // bytes; all ones: that of the board
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) {
        return fields(r.requestCondition, r.thresholdSelect, r.transferBlockSize, r.fifoMode, r.customLevel,
                      r.dualLevel, r.sampleWidth, r.primitiveId);
    }
};

struct tAIDMATapSettings : tSettingsBlock<tAIDMATapSettings> {
    nKvRt100::tGeneralIdentifier primitiveId;
    u32 fifoSupervisorID = kNoPrimitiveID;
    u32 dmaChannelSupervisorID = kNoPrimitiveID;
    u32 transferCoordinatorSupervisorID = kNoPrimitiveID;
    u32 readsRemainder = 0;  // the last samples do not fill a DMA word and are read from the FIFO
    u32 streamFlag = 0;      // the tap itself posts the done event...
    nKvRt100::tGeneralIdentifier dmaChannelId;
    u32 spare = 0;
    u32 streamOverride = 0;  // ...but not on a simulated device

    static auto listFields(auto& r) {
        return fields(r.primitiveId, r.fifoSupervisorID, r.dmaChannelSupervisorID,
                      r.transferCoordinatorSupervisorID, r.readsRemainder, r.streamFlag, r.dmaChannelId,
                      r.spare, r.streamOverride);
    }
};

struct tAIInterruptTapSettings : tSettingsBlock<tAIInterruptTapSettings> {
    u32 bufferSupervisorID = kNoPrimitiveID;
    u32 fifoSupervisorID = kNoPrimitiveID;
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) {
        return fields(r.bufferSupervisorID, r.fifoSupervisorID, r.primitiveId);
    }
};

// Serves the immediate tap and the single-point DMA tap, which takes `counted` as its lateness check and
// `draining` as "newest scan only".
struct tAIImmediateTapSettings : tSettingsBlock<tAIImmediateTapSettings> {
    u32 processID = 0;
    u32 primed = 1;  // each read starts the scans that it takes
    u32 counted = 0;
    u32 backlogGraceReads = 100;
    u32 backlogIsWarning = 0;
    u32 draining = 0;
    tWaiterMode waiterMode = tWaiterMode::kPoll;
    u32 timeout = 0xFFFFFFFF;  // carried with its unit: each read has a time-out of its own
    tTimerTimeUnit timeoutUnit = kSeconds;
    u32 skipBeforeFirst = 0;  // samples dropped around a channel, in the first and in later reads
    u32 skipBeforeLater = 0;
    u32 skipAfterFirst = 0;
    u32 skipAfterLater = 0;
    u32 skipping = 0;
    u32 schedulerActionID = kNoPrimitiveID;
    tTimedLoopKind timedLoopAttachKind = tTimedLoopKind::kNone;
    tHostTimeAbsolute timeValue;  // seconds between software-timed scans
    u32 sampleAggregateSize = 1;
    u32 spare1 = 0;
    u32 spare2 = 0;
    u32 streamMode = 0;  // nonzero: neither done nor error events
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) {
        return fields(asU64(r.processID), r.primed, r.counted, r.backlogGraceReads, r.backlogIsWarning,
                      r.draining, r.waiterMode, r.timeout, r.timeoutUnit, r.skipBeforeFirst,
                      r.skipBeforeLater, r.skipAfterFirst, r.skipAfterLater, r.skipping, r.schedulerActionID,
                      r.timedLoopAttachKind, r.timeValue, r.sampleAggregateSize, r.spare1, r.spare2,
                      r.streamMode, r.primitiveId);
    }
};

struct tAIWFNSCSettings : tSettingsBlock<tAIWFNSCSettings> {
    i32 missedClockIsWarning = 0;
    tClockWaitMode waitMode = tClockWaitMode::kPoll;
    u32 uncheckedWaits = 100;  // the first waits of a run are not checked for missed clocks
    u32 waitAfterMiss = 1;
    u32 skipWait = 0;
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) {
        return fields(r.missedClockIsWarning, r.waitMode, r.uncheckedWaits, r.waitAfterMiss, r.skipWait,
                      r.primitiveId);
    }
};

struct tAIScanningFrontEndSettings : tSettingsBlock<tAIScanningFrontEndSettings> {
    static constexpr u32 kSetRange = 4103, kSetInputs = 4104;  // controls that change an entry in a run

    std::vector<nSylP100::tAIChannelEntry> channels;  // in scan order
    u32 frontEndSetting = 0;                          // this and the last two are carried, nobody reads them
    nKvRt100::tGeneralIdentifier primitiveId;
    std::vector<u32> frontEndValueList;
    u32 frontEndValue = 0xFFFFFFFF;

    static auto listFields(auto& r) {
        return fields(r.channels, r.frontEndSetting, r.primitiveId, r.frontEndValueList, r.frontEndValue);
    }
};

struct tSourceSetting {
    nSylP100::tAISource source = nSylP100::kAIOwnSource;
    nSylP100::tAIPolarity polarity = nSylP100::kAIUsualPolarity;

    static auto listFields(auto& r) { return fields(r.source, r.polarity); }
};
struct tTriggerSetting {
    nSylP100::tAISource source = nSylP100::kAIOwnSource;
    nSylP100::tAIPolarity polarity = nSylP100::kAIUsualPolarity;
    i32 edge = -1, synchronous = -1;  // -1 leaves the engine's own

    static auto listFields(auto& r) { return fields(r.source, r.polarity, r.edge, r.synchronous); }
};

struct tAITimingControllerSettings : tSettingsBlock<tAITimingControllerSettings> {
    u32 processID = 0;
    u32 sourcesEnabled = 0;  // 0: the sources below stay as routing has set them
    tAITimingMode timingMode = tAITimingMode::kNoTiming;
    u32 earlyStopExpected = 0;
    u32 retriggerable = 0;
    i32 convertOption = 0;
    tSourceSetting convertSource;
    i32 siClockOverride = 0;
    u32 si2LoadB = 0;
    u32 si2LoadA = 0;
    u32 sampleEndPeriod = 0;
    u32 internalConvert = 1;
    tTriggerSetting scanStart;  // the clock of the scans
    tTriggerSetting scanStop;   // the end of each scan
    tSourceSetting siTimebase;
    tSourceSetting pauseTrigger;
    u32 siLoadA = 0;  // start delay
    u32 siLoadB = 0;  // sample-clock divisor
    i32 siOption = 0;
    u32 divisor = 1;
    u32 auxiliaryCount = 0;
    tTriggerSetting recordStart;  // a task's start trigger
    tAIAcquisitionKind acquisitionKind = tAIAcquisitionKind::kContinuous;
    tTriggerSetting recordReference;  // a task's reference trigger
    u32 preTriggerScans = 0;
    u32 scanCount = 0;  // all scans, or those after the reference trigger
    u32 recordStartOption1 = 0;
    u32 recordStartOption2 = 0;
    u32 spare1 = 0;
    u32 spare2 = 0;
    u32 schedulerActionID = kNoPrimitiveID;
    tTimedLoopKind timedLoopAttachKind = tTimedLoopKind::kNone;
    u32 sampleStartPeriod = 0;
    nKvRt100::tGeneralIdentifier primitiveId;
    std::vector<u32> timingValueList;  // carried, nobody reads this and the next two
    u32 timingValue = 0xFFFFFFFF;
    u64 timingValue64 = 0;

    static auto listFields(auto& r) {
        return fields(asU64(r.processID), r.sourcesEnabled, r.timingMode, r.earlyStopExpected,
                      r.retriggerable, r.convertOption, r.convertSource, r.siClockOverride, r.si2LoadB,
                      r.si2LoadA, r.sampleEndPeriod, r.internalConvert, r.scanStart, r.scanStop, r.siTimebase,
                      r.pauseTrigger, r.siLoadA, r.siLoadB, r.siOption, r.divisor, r.auxiliaryCount,
                      r.recordStart, r.acquisitionKind, r.recordReference, r.preTriggerScans, r.scanCount,
                      r.recordStartOption1, r.recordStartOption2, r.spare1, r.spare2, r.schedulerActionID,
                      r.timedLoopAttachKind, r.sampleStartPeriod, r.primitiveId, r.timingValueList,
                      r.timingValue, r.timingValue64);
    }
};

struct tAnalogTriggerSettings : tSettingsBlock<tAnalogTriggerSettings> {
    nSylP100::tComparatorSource sourceSelector = nSylP100::kComparePFI0;
    nSylP100::tComparatorMode triggerMode = nSylP100::kCompareBelow;
    u16 upperThreshold = 0;  // converter codes
    u16 lowerThreshold = 0;
    u32 channel = 0;
    nSylP100::tComparatorCoupling coupling = nSylP100::kCompareDC;
    u32 spare = 0xFFFFFFFF;
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) {
        return fields(r.sourceSelector, r.triggerMode, r.upperThreshold, r.lowerThreshold, r.coupling,
                      r.channel, r.spare, r.primitiveId);
    }
};

}  // namespace nSylR100
