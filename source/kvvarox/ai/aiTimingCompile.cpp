/*
 * Compiles the timing of an analog-input task: it resolves the sample clock and its timebase,
 * routes clocks and triggers, checks the rate and the counts, and fills both the caller's
 * tAITiming and engine_.settings. Each step feeds the next. The clock steps yield the timebase
 * rate and the sample rate, the trigger step uses both for its delay and yields the pretrigger
 * count, and the count step subtracts that count from the samples per channel. On-demand tasks
 * take the same path, but with a divisor, delay and counts that do not come from the user's
 * attributes.
 */
#include <algorithm>

#include "kvvarorlp/values/checkedConversion.h"
#include "kvvarox/ai/tAISampleLevelTimingExpert.h"
#include "kvvarox/rangeDescriptions.h"
#include "kvvarox/waitModes.h"

// Turns the timing attributes into routes and into the timing engine's settings block. Every compile writes
// all fields that any compile writes, and all sources come by routes.
namespace nSylX100 {

namespace {

// The low 30 bits carry the time and bit 31 says that it is in milliseconds. Bit 30 stays clear.
constexpr u32 kTimeMask = 0x3FFFFFFF, kInMilliseconds = 1u << 31;  // auxiliaryCount

// Rounds a divisor down, so that the rate achieved is never below the one asked for. But an error in the last
// digits of the ratio does not count.
u32 roundToU32(f64 ratio) {
    // With this tolerance a ratio of 99.99999999, meant as 100, gives 100 and not 99, while 99.9
    // still gives 99.
    constexpr f64 kTolerance = 1e-7;
    return nSylRLP100::clampToInteger<u32>(ratio + kTolerance);
}

}  // namespace

// The caller must have filled in timing.maximumRate: it caps the default rate, and checkRate and
// compileOptions read it again. Everything else in timing that one step needs is written by a step
// before it, so the order of the calls matters.
void tAISampleLevelTimingExpert::compileTiming(const tAIDigitizerResult& digitizer, tAITiming& timing,
                                               tStatus2& status) {
    // When the expert is not ready, timing and engine_.settings keep what they held before.
    if (!isReady(status))
        return;
    const f64k timebaseRate = resolveSampleClock(timing.maximumRate, status);
    // Fills timing.rate, which checkRate and the delay counter need. The pointer is null unless an
    // external clock drives the samples.
    const tAttribute<tName>* const externalClock = routeSampleAndConvertClocks(timing.rate, status);
    checkRate(timing, digitizer.scanning, status);
    routeSampleSignals(status);
    compileTriggers(digitizer, {timing.rate, timebaseRate, externalClock, getLimits().startDelay}, timing,
                    status);
    // Has to follow compileTriggers, which sets timing.preTriggerSamples, and precede
    // compileOptions, which reads timing.isSinglePoint.
    compileCounts(timing, status);
    compileOptions(digitizer.repeatFactor, timing, status);

    // On demand each read starts a record of its own, at the highest rate.
    nSylR100::tAITimingControllerSettings& settings = engine_.settings;
    settings.timingMode = nSylP100::tAITimingMode::kSampleClocked;
    settings.internalConvert = 0;
    settings.earlyStopExpected = settings.retriggerable = isOnDemand();
    // The sample clock's divisor. On demand the converter's smallest one gives the highest rate,
    // and the value in divisor_ is not used.
    settings.siLoadB = isOnDemand() ? getConverter().minimumDivisor : divisor_.getCoercedValue();
}

// ---- Clocks

// Chooses the timebase with which both the rate and the start delay can be counted, and answers its rate.
f64k tAISampleLevelTimingExpert::resolveSampleClock(f64 maximumRate, tStatus2& status) {
    // Stays unset when the user has given a divisor, because then no rate has been asked for.
    f64k requested;
    if (divisor_.isDefault(status)) {
        // Without a rate from the user the default applies, but capped: a default of 1000 on a
        // converter that reaches 250 becomes 250. Uncapped, the default alone would make checkRate
        // complain.
        if (rate_.isDefault(status))
            rate_.setCoercedValue(std::min(maximumRate, rate_.getDefaultValue()), status);
        requested = rate_.getCoercedValue();
    }
    // Both calls share the candidates, so that the divisor found for the start delay also suits
    // the sample clock. The divisor that the first call answers is not needed here.
    std::span<const u32> candidates;
    selectDivisorFromList(requested, getLimits().sampleClockDivisor, candidates, status);
    const u32 divisor = selectDivisorFromList(startTrigger_->getDelayRate(requested, status),
                                              getLimits().startDelay, candidates, status);
    return resolveTimebase(divisor, nTerminal::kAISampleClockTimebase, kUnlessExternal, kRouted, status);
}

// Answers the source of an external clock, which then starts the conversions too.
const tAttribute<tName>* tAISampleLevelTimingExpert::routeSampleAndConvertClocks(f64k& rate,
                                                                                 tStatus2& status) {
    tEdgeInvertableInputRouteExpert& sampleClock = getSampleClockRoute();
    // Stays null on demand. Otherwise null after the call below means that the sample clock is
    // made from the board's timebase.
    const tAttribute<tName>* external = nullptr;
    if (isOnDemand())
        sampleClock.specifyRoute(nTerminal::kAISampleClockTimebase, nTerminal::kAISampleClock,
                                 kSignalUnchanged, status);
    else
        external = resolveSampleClockRate(getLimits().sampleClockDivisor, nTerminal::kAISampleClock,
                                          roundToU32, kRouted, &rate, status);

    // The conversions start from the same terminal and with the same polarity as the samples.
    // Without the modifiers, a sample clock used on its inverted edge would start the conversions
    // on the other edge.
    if (external != nullptr)
        convertClock_.specifyRoute(external->getCoercedValue(), nTerminal::kAIConvertClock,
                                   sampleClock.getPolarityModifiers(), status);
    else
        convertClock_.specifyRoute(nTerminal::kAIConvertClockTimebase, nTerminal::kAIConvertClock,
                                   kSignalUnchanged, status);
    // Specified for an external clock too, although the convert clock then does not draw on it, so
    // that this route does not depend on which clock an earlier compile used.
    convertTimebase_.specifyRoute(nTerminal::kAISampleClockTimebase, nTerminal::kAIConvertClockTimebase,
                                  kSignalUnchanged, status);

    // The rate of an external clock that the user has not told reads back as 0. It must cause no warning and
    // set no buffer size.
    if (external != nullptr && rate_.isDefault(status))
        rate = {};
    return external;
}

// A rate above the converter's limit gives a warning, because the converter may keep up. With an accessory
// that scans it is an error, because the accessory cannot.
void tAISampleLevelTimingExpert::checkRate(const tAITiming& timing, const tScanningTiming& scanning,
                                           tStatus2& status) const {
    // An unset rate comes from an external clock whose rate is not known, so there is nothing to
    // compare.
    if (isOnDemand() || !timing.rate.isSet())
        return;
    const f64 rate = timing.rate.get(status);
    // The slowest possible clock is the timebase divided by the largest divisor. A 20 MHz timebase
    // and a divisor of 16,777,216 give about 1.19 scans per second, and a rate of 1 would raise
    // the warning.
    if (definitelyLess(rate, board_->timingRecord->rate / getConverter().maximumDivisor))
        raise(status, kWarningRateTooLow);
    // A rate equal to the maximum passes.
    if (!definitelyLess(timing.maximumRate, rate))
        return;
    if (scanning.mode == tScanningTiming::kNoAccessory)
        raise(status, kWarningRateTooHigh);
    else
        raise(status, kStatusRateTooHigh, tReport().attribute(rate_).add(kItemMaximum, timing.maximumRate));
}

void tAISampleLevelTimingExpert::routeSampleSignals(tStatus2& status) {
    // The signal that ends a scan is always true, so a scan ends as soon as all its channels are converted.
    sampleStop_.specifyRoute(nTerminal::kLow, nTerminal::kAISampleStop, kSignalInverted, status);
    // Both signals leave through sampleOutput_, so only one of them can be exported at a time.
    switch (exportAction_.getCoercedValue()) {
        case kExportScanInProgress:
            return sampleOutput_->compileExport(nTerminal::kAIScanInProgress, kSignalUnchanged, nullptr,
                                                status);
        case kExportSampleStart:
            return sampleOutput_->compileExport(nTerminal::kAISampleStart, kSignalUnchanged, nullptr, status);
        // Releasing takes back an export that an earlier compile may have set up.
        default: return sampleOutput_->releaseRoute(status);
    }
}

// ---- Triggers and counts

void tAISampleLevelTimingExpert::compileTriggers(const tAIDigitizerResult& digitizer,
                                                 const tDelayCounter& counter, tAITiming& timing,
                                                 tStatus2& status) {
    // The context points into digitizer.triggerSource and must not outlive it. The pointer is null
    // when the digitizer names no trigger source.
    const tTriggerContext context{timingType_, analogTrigger_,
                                  digitizer.triggerSource ? &*digitizer.triggerSource : nullptr};
    // Called on demand as well, but there its answer gives way to the smallest delay that the
    // counter can make.
    const u32 delay = startTrigger_->resolveDelay(context, nTerminal::kAIStartTrigger, counter, status);
    engine_.settings.siLoadA = isOnDemand() ? getLimits().startDelay.minimum : delay;
    // compileCounts splits the record at this number.
    timing.preTriggerSamples = referenceTrigger_->resolvePretriggerSamples(
        context, nTerminal::kAIReferenceTrigger, sampleMode_, status);
    timing.referenceTriggerType = referenceTrigger_->getType();
    pauseTrigger_->commit(context, nTerminal::kAIPauseTrigger, status);
    // The three triggers above receive analogTrigger_ through the context, so it is committed only
    // after the last of them.
    analogTrigger_.commit(status);
}

// A converter that lags behind its clock needs so many more scans to bring out the last ones.
void tAISampleLevelTimingExpert::compileCounts(tAITiming& timing, tStatus2& status) {
    timing.isFinite = sampleMode_.getCoercedValue() == kFinite;
    timing.isSinglePoint = sampleMode_.getCoercedValue() == kHardwareTimedSinglePoint;
    // On demand a record holds one sample, whatever the attribute says.
    timing.samplesPerChannel = isOnDemand() ? 1 : samplesPerChannel_.getCoercedValue();
    if (timing.isFinite)
        checkRecordLength(status);
    if (timing.isSinglePoint && !board_->aiRecord->isSinglePointCapable)
        raise(status, kStatusSinglePointNotSupported, tConflicts().addConflict(sampleMode_));

    nSylR100::tAITimingControllerSettings& settings = engine_.settings;
    // The scan counter must count these extra scans as well, so they are added to every nonzero
    // count below.
    const u32 lag = getConverter().scanCountOffset;
    settings.acquisitionKind = isOnDemand() || timing.isFinite ? nSylP100::tAIAcquisitionKind::kFinite
                                                               : nSylP100::tAIAcquisitionKind::kContinuous;
    // A continuous task leaves both counts at 0. Setting them first keeps the counts of an earlier
    // finite compile from staying behind.
    settings.preTriggerScans = settings.scanCount = 0;
    if (isOnDemand()) {
        // A lag of 38 gives 39 scans: one for the sample and 38 to bring it out. Without a lag the
        // counter's own minimum applies.
        settings.scanCount = lag != 0 ? lag + 1 : getLimits().postTriggerCount.minimum;
    } else if (timing.isFinite) {
        // Checked before the narrowing casts. A scan count that passes is at most the counter's
        // maximum even with the lag included, so it fits in a u32.
        checkCountsAroundTrigger(timing, status);
        settings.preTriggerScans = static_cast<u32>(timing.preTriggerSamples);
        // For 1000 samples with 200 before the trigger and a lag of 38, preTriggerScans is 200 and
        // scanCount is 1000 - 200 + 38 = 838.
        settings.scanCount = static_cast<u32>(timing.samplesPerChannel - timing.preTriggerSamples + lag);
    }
}

void tAISampleLevelTimingExpert::checkRecordLength(tStatus2& status) const {
    // Behind a multiplexer the lag does not shorten the longest record in this check.
    const u32 lag = board_->aiRecord->converter->frontEnd->isMultiplexed ? 0 : getConverter().scanCountOffset;
    const u64 least = getLimits().postTriggerCount.minimum;
    // Added in 64 bits, because the sum of two 32-bit limits can overflow. With both maxima at
    // 16,777,215 and a lag of 38, the longest record is 33,554,392 samples.
    const u64 most = u64{getLimits().scanCount.maximum} + getLimits().postTriggerCount.maximum - lag;
    const u64 samples = samplesPerChannel_.getCoercedValue();
    if (samples < least || samples > most)
        raise(status, kStatusValueOutOfRange,
              tContinuousRangeErrorDescription(samples, kSamplesPerChannel, least, most));
}

// Tests how the record is split, where checkRecordLength tests only its total. The two reports for
// too many samples differ because the pretrigger count is worth naming only when it is not 0.
void tAISampleLevelTimingExpert::checkCountsAroundTrigger(const tAITiming& timing, tStatus2& status) const {
    const u64 all = timing.samplesPerChannel, before = timing.preTriggerSamples;
    const u32 leastAfter = getLimits().postTriggerCount.minimum;
    // The lag occupies part of the same counter, so fewer samples are left for the user.
    const u32 mostAfter = getLimits().postTriggerCount.maximum - getConverter().scanCountOffset;
    // Written as a sum because all - before would wrap when before is the larger. As this branch
    // catches that case, the subtractions in the later ones cannot wrap. With 100 samples, 99
    // before the trigger and at least 2 after it, 101 > 100 fails.
    if (before + leastAfter > all)
        raise(status, kStatusTooFewScansAfterTrigger,
              tReport()
                  .attribute(kPreTriggerSamples, before)
                  .attribute(samplesPerChannel_)
                  .add(kItemMinimumPostTriggerSamples, leastAfter));
    else if (all - before > mostAfter && before != 0)
        raise(status, kStatusTooManySamplesAfterTrigger,
              tReport()
                  .attribute(kPreTriggerSamples, before)
                  .add(kItemMaximumPostTriggerSamples, mostAfter)
                  .attribute(samplesPerChannel_)
                  .add(kItemMaximumSamples, mostAfter + before));
    else if (all - before > mostAfter)
        raise(status, kStatusTooManySamples,
              tReport().attribute(samplesPerChannel_).add(kItemMaximumSamples, mostAfter));
}

// ---- What is only handed on

void tAISampleLevelTimingExpert::compileOptions(u32 repeatFactor, tAITiming& timing, tStatus2& status) {
    constexpr f64 kMillisecondsPerSecond = 1000;
    maximumRate_.setCoercedValue(timing.maximumRate, status);
    // The raised value goes into the attribute before it is copied to timing, so that what the
    // user reads back and what the task uses are the same.
    if (timing.isSinglePoint && uncheckedClocks_.getCoercedValue() < kLeastUncheckedClocks)
        uncheckedClocks_.setCoercedValue(kLeastUncheckedClocks, status);
    timing.uncheckedClocks = uncheckedClocks_.getCoercedValue();
    timing.isLatenessAWarning = isLatenessAWarning_.getCoercedValue();
    timing.clockWaitMode = clockWaitMode_.getCoercedValue();
    timing.transferGranule = transferGranule_.getCoercedValue();
    timing.schedulerActionID = schedulerAction_.getCoercedValue();
    // Without a scheduler action loopSignal keeps the value with which timing came in, and the
    // engine settings below take over that value.
    if (timing.schedulerActionID != nKvRt100::kNoPrimitiveID)
        timing.loopSignal = loopSignal_.getCoercedValue() == kSignalSampleStart
                                ? tTimedLoopKind::kAtSampleStart
                            : loopSignal_.getCoercedValue() == kSignalSampleEnd ? tTimedLoopKind::kAtSampleEnd
                                                                                : tTimedLoopKind::kNone;

    // An option that is not set counts as off, whatever its coerced value is.
    const auto isSwitchedOn = [&](const tAttribute<i32>& option) {
        return option.isSet(status) && option.getCoercedValue() == kAITimingOptionOn;
    };
    nSylR100::tAITimingControllerSettings& settings = engine_.settings;
    // A factor of 1 means no repetition and leaves siOption off; a factor of 4 gives a divisor of
    // 4 with siOption on.
    settings.divisor = repeatFactor;
    settings.siOption = repeatFactor > 1;
    settings.recordStartOption1 = isSwitchedOn(startOption1_);
    settings.recordStartOption2 = isSwitchedOn(startOption2_);
    settings.schedulerActionID = timing.schedulerActionID;
    settings.timedLoopAttachKind = timing.loopSignal;
    const u32 milliseconds =
        nSylRLP100::clampToInteger<u32>(auxiliaryTime_.getCoercedValue() * kMillisecondsPerSecond);
    // 1.5 seconds become 1500, or 0x5DC, and are stored as 0x800005DC.
    settings.auxiliaryCount = (milliseconds & kTimeMask) | kInMilliseconds;
}

}  // namespace nSylX100
