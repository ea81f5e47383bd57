/*
 * Simulates the timing of analog input: a trigger starts a record, a clock starts the scans in it,
 * and a scan is a chain of conversions. Register writes, signal edges and the passing of time
 * enter through write, onSource and run, and move the record between idle, armed and running. With
 * a reference trigger, scans are counted before it and again after it. getNextReport and
 * getTimeOfSamples predict from the same state without changing it.
 */
#include "simulation/blocks/analog/tAITiming.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

tAITiming::tAITiming(u32 conversionTicks, tInterruptGroup& events, tSignals& signals, iConverter& converter)
    : conversionTime_(conversionTicks * kTick), events_(events), signals_(signals), converter_(converter) {}

bool tAITiming::write(u32 key, u32 value, u64 now) {
    switch (key) {
        case r16(0x110): command(value, now); return true;
        case r16(0x118):
            isOnce_ = bit(value, 0);
            isContinuous_ = bit(value, 1);
            siClock_ = {.source = bits(value, 6, 5), .isInverted = bit(value, 4)};
            break;
        case r16(0x11A):
            startsWithLoadA_ = bits(value, 4, 3) == 6;
            hasSeveralConversions_ = bit(value, 12);
            hasReference_ = bit(value, 13);
            break;
        case r32(0x11C): siLoadA_ = value; break;
        case r32(0x120): siLoadB_ = value; break;
        case r32(0x124): scLoadA_ = value; break;
        case r32(0x128): scLoadB_ = value; break;
        case r16(0x180): divisorLoad_ = value; break;
        case r16(0x17C): scanStart_ = {bits(value, 0, 5), bit(value, 15), bit(value, 5)}; break;
        case r16(0x17E):
            recordStart_ = {bits(value, 0, 5), bit(value, 15), bit(value, 5)};
            reference_ = {bits(value, 7, 5), bit(value, 14), bit(value, 12)};
            break;
        case r16(0x1AE):
            pause_ = {.source = bits(value, 0, 5), .isInverted = bit(value, 5)};
            updatePause(now);
            break;
        case r16(0x178): isHighDuringScan_ = bits(value, 6, 2) == 1; break;
        default: return false;
    }
    // A new clock source takes effect at once in a running record. If the source is the same, the
    // interval under way is left alone.
    if (record_ == tRecord::kRunning && clock_.getSource() != getClockSource())
        startClock(now);
    startIfTrue(now);
    return true;
}

void tAITiming::reset() {
    stop();
    events_.clear(kAIScanEnd | kAIScanStartEvent | kAIRecordEnd | kAIOverflowEvent | kAIOverrunEvent);
}

void tAITiming::command(u32 value, u64 now) {
    isSCLoaded_ |= bit(value, 5);
    isSILoaded_ |= bit(value, 9);
    if (bit(value, 7))
        divisor_ = divisorLoad_;
    if (bit(value, 13))
        stop();
    // Loads and stop are handled above, so one store can load, stop and arm afresh, and the record
    // that starts here sees the loaded counts.
    if (bit(value, 6) && bit(value, 10) && record_ == tRecord::kIdle) {
        record_ = tRecord::kArmed;
        startIfTrue(now);
    }
    if (bit(value, 0)) {
        if (isConverting())
            events_.set(kAIOverrunEvent);
        else
            convert(now);
    }
}

// A conversion under way is not broken off: conversionEnd_ stays, and endConversion still stores
// the sample. With conversionsLeft_ at 0 it then reports no scan end.
void tAITiming::stop() {
    record_ = tRecord::kIdle;
    clock_.stop();
    conversionsLeft_ = 0;
    signals_.setSignal(kAIScanStart, false);
}

void tAITiming::startByHand(u64 now) {
    if (record_ == tRecord::kArmed && recordStart_.source == kOwnSource)
        startRecord(now);
}

void tAITiming::scanByHand(u64 now) {
    // The same store is an event of the software pulse: a scan clock that selects it makes this scan.
    if (record_ != tRecord::kRunning || scanStart_.source != kSoftwarePulse)
        scan(now);
}

void tAITiming::clockByHand(u64 now) {
    // Finishes the scan under way without waiting. With 3 conversions left, the loop stores one
    // and starts the next twice, and the third pass stores the last and reports the scan end.
    while (isConverting())
        endConversion(now);
    if (record_ == tRecord::kRunning)
        scan(now);
}

void tAITiming::convertAtOnce(u64 now) {
    while (isConverting())
        endConversion(now);
    convert(now);
    endConversion(now);
}

void tAITiming::onSource(u32 code, tEvent event, u64 now) {
    if (code == pause_.source)
        updatePause(now);
    // The clock is served before the record start, so an edge that is both starts the record
    // without also being a tick of the clock it starts.
    if ((isOwnClock() ? siClock_ : scanStart_).isMetBy(code, event) && clock_.tick())
        onClock(now);
    if (record_ == tRecord::kArmed && recordStart_.isMetBy(code, event))
        startRecord(now);
    else if (phase_ == tPhase::kAwaitingReference && record_ == tRecord::kRunning &&
             reference_.isMetBy(code, event))
        passReference(now);
}

bool tAITiming::isWatching(u32 source) const {
    return record_ != tRecord::kIdle && (recordStart_.source == source || reference_.source == source ||
                                         pause_.source == source || getClockSource() == source);
}

void tAITiming::run(u64 now) {
    // Serves one event per call. A conversion that ends just when the clock is due goes first, or
    // the new scan would count as an overrun.
    if (conversionEnd_ <= now)
        endConversion(now);
    else
        onClock(now);
}

void tAITiming::startIfTrue(u64 now) {
    if (record_ == tRecord::kArmed && signals_.isTrue(recordStart_))
        startRecord(now);
}

void tAITiming::startRecord(u64 now) {
    record_ = tRecord::kRunning;
    signals_.pulse(kAIRecordStart);
    // The registers hold the count less one: 999 gives 1000 scans. The sum is made in 64 bits, so
    // the largest load does not wrap to 0. Without a load, phase and count stay as they were.
    if (isSCLoaded_) {
        phase_ = hasReference_ ? tPhase::kBeforeReference : tPhase::kLast;
        scansLeft_ = u64{hasReference_ ? scLoadB_ : scLoadA_} + 1;
        isSCLoaded_ = false;
    }
    startClock(now);
}

void tAITiming::startClock(u64 now) {
    // Load A can set a different first interval, such as 200 ticks for a load of 199. Later
    // intervals come from getInterval.
    const bool beginsWithA = isOwnClock() && (isSILoaded_ || startsWithLoadA_);
    isSILoaded_ = false;
    clock_.start(getClockSource(), beginsWithA ? u64{siLoadA_} + 1 : getInterval(), now);
}

u32 tAITiming::getClockSource() const {
    if (!isOwnClock())
        return scanStart_.source;
    return siClock_.source == kOwnSource ? u32{k20MHz} : siClock_.source;
}

void tAITiming::onClock(u64 now) {
    // Restarted before the scan, because the scan may end the record and stop the clock, or start
    // a new record with a fresh interval. A restart afterwards would undo that.
    clock_.restart(getInterval(), now);
    scan(now);
}

void tAITiming::scan(u64 now) {
    events_.set(kAIScanStartEvent);
    if (!isHighDuringScan_)
        signals_.pulse(kAIScanStart);
    if (isConverting()) {
        // A scan that comes too early converts nothing, but is still counted below.
        events_.set(kAIOverrunEvent);
    } else {
        if (isHighDuringScan_)
            signals_.setSignal(kAIScanStart, true);
        conversionsLeft_ = getConversionCount();
        convert(now);
    }
    if (record_ == tRecord::kRunning)
        countScan(now);
}

void tAITiming::countScan(u64 now) {
    // The count goes down only if the first two tests fail. From 100, the hundredth scan brings it
    // to 0 and ends this phase; while the reference is awaited, scans go on uncounted.
    if (isContinuous_ || phase_ == tPhase::kAwaitingReference || --scansLeft_ > 0)
        return;
    if (phase_ == tPhase::kLast)
        return endRecord(now);
    phase_ = tPhase::kAwaitingReference;
    if (signals_.isTrue(reference_))
        passReference(now);
}

void tAITiming::passReference(u64) {
    signals_.pulse(kAIReferenceTrigger);
    phase_ = tPhase::kLast;
    scansLeft_ = u64{scLoadA_} + 1;
}

void tAITiming::endRecord(u64 now) {
    events_.set(kAIRecordEnd);
    clock_.stop();
    // Makes the next record load its scan count again, even if no new load command comes.
    isSCLoaded_ = true;
    record_ = isOnce_ ? tRecord::kIdle : tRecord::kArmed;
    startIfTrue(now);
}

void tAITiming::convert(u64 now) {
    signals_.pulse(kAIConversion);
    converter_.sample(now);
    conversionEnd_ = now + conversionTime_;
}

void tAITiming::endConversion(u64 now) {
    converter_.store();
    conversionEnd_ = tPlatformClock::kNever;
    // Zero means a single conversion outside a scan, or one whose scan was stopped, so there is no
    // scan end to report.
    if (conversionsLeft_ == 0)
        return;
    if (--conversionsLeft_ > 0)
        return convert(now);
    events_.set(kAIScanEnd);
    if (isHighDuringScan_)
        signals_.setSignal(kAIScanStart, false);
}

void tAITiming::updatePause(u64 now) {
    // The signal is a gate: without inversion the clock pauses while it is low, with inversion
    // while it is high. kOwnSource means no pause at all.
    clock_.setPaused(pause_.source != kOwnSource && signals_.isHigh(pause_.source) == pause_.isInverted, now);
}

u64 tAITiming::getNextReport() const {
    const u64 scanTime = getConversionCount() * conversionTime_;
    const u64 nextScan = clock_.getDue();
    u64 next = tPlatformClock::kNever;
    if (events_.isAwaited(kAIScanEnd)) {
        if (conversionsLeft_ > 0)
            next = getScanEnd();
        else if (nextScan != tPlatformClock::kNever)
            next = nextScan + scanTime;
    }
    if (nextScan == tPlatformClock::kNever)
        return next;
    const u64 interval = clock_.getTime(getInterval());
    // Scans overrun when they last longer than the interval: 4 conversions of 100 need 400, too
    // long for an interval of 300.
    const bool isOverrunNear = interval < scanTime || (isConverting() && nextScan < getScanEnd());
    if (events_.isAwaited(kAIScanStartEvent) || (events_.isAwaited(kAIOverrunEvent) && isOverrunNear))
        next = std::min(next, nextScan);
    // The time of the last scan in this phase: with 5 left, 4 intervals after the next one.
    if (!isContinuous_ && phase_ != tPhase::kAwaitingReference)
        next = std::min(next, addIntervals(nextScan, scansLeft_ - 1, interval));
    return next;
}

u64 tAITiming::getTimeOfSamples(u64 count) const {
    const u64 perConversion = converter_.getSampleCount();
    if (perConversion == 0)
        return tPlatformClock::kNever;
    // With 2 samples per conversion, the fifth sample has (5 - 1) / 2 = 2 conversions before its
    // own. A count of 0 is treated as 1.
    const u64 conversions =
        (std::max<u64>(count, 1) - 1) / perConversion;  // before the one that is asked for
    const u64 underWay = isConverting() ? std::max<u64>(conversionsLeft_, 1) : 0;
    if (conversions < underWay)
        return conversionEnd_ + conversions * conversionTime_;
    const u64 nextScan = clock_.getDue();
    // Whole scans to pass over first. With 4 conversions per scan, 2 under way and 7 before the
    // wanted one, 5 remain: 1 whole scan, then the end of the second conversion in the scan after
    // it.
    const u64 scans = (conversions - underWay) / getConversionCount();
    if (nextScan == tPlatformClock::kNever ||
        (!isContinuous_ && phase_ == tPhase::kLast && scans >= scansLeft_))
        return tPlatformClock::kNever;
    const u64 start = addIntervals(nextScan, scans, clock_.getTime(getInterval()));
    return addIntervals(start, (conversions - underWay) % getConversionCount() + 1, conversionTime_);
}

}  // namespace nSimulation
