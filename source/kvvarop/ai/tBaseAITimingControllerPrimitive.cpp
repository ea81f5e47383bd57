/*
 * Keeps the settings of the AI timing engine and passes its interrupts on to observers, while a
 * derived class drives the chip. The setters here fill settings_ and mark the state as changed
 * unless the engine runs. The interrupt sources are attached, enabled, disabled and detached in
 * that order, and the observer lists decide which of them are attached. An interrupt reaches a
 * notify method first and the matching finish method later. The end of a record can also come from
 * the task through handleRecordEnd, so hasRecordEnded_ decides which of the two tells the
 * observers.
 */
#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"

#include <span>

#include "kvchipp/runAtomically.h"
#include "kvrtp/scheduler.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

namespace {

using tTiming = tBaseAITimingControllerPrimitive;
using tGroup = tTiming::tSourceGroup;
constexpr u32 kNotSet = tTiming::kNotSet;
// Stands in a table for a polarity that the caller decides. It must differ from kNotSet, which a
// caller passes to get the usual value.
constexpr u32 kAsGiven = 0xFFFFFFFE;

// Sources inside the chip have an edge of their own, whatever the settings say.
// clang-format off
constexpr tGroup kConvertSources[]   {{0, 0, 0, 0}, {kAIByCommand, 0, 0, 0}};
constexpr tGroup kScanStarts[]       {{0, 0, 1, 1}, {kAISoftwareStart, 0, 1, 1}};
constexpr tGroup kScanStops[]        {{0, 0, 1, 1}, {kAIByCommand, 0, 1, 1}, {kAISoftwareStop, 0, 0, 1},
                                      {kAIConstantLow, kAsGiven, 0, 0}};
constexpr tGroup kSITimebases[]      {{0, 0, 0, 0}, {kAISlowTimebase, 0, 0, 0}};
constexpr tGroup kPauseTriggers[]    {{0, 0, 0, 0}};
constexpr tGroup kRecordStarts[]     {{0, 0, 1, 1}, {kAIConstantLow, 1, 0, 1}};
constexpr tGroup kRecordReferences[] {{0, 0, 1, 1}};
// clang-format on

tGroup choose(std::span<const tGroup> internalSources, const tGroup& given) {
    // A source in the table overrides what the caller asked for. A scan stop at kAIConstantLow
    // given as 1, 1, 1 becomes polarity 1, edge 0, synchronous 0, because just its polarity is
    // kAsGiven.
    for (const tGroup& own : internalSources) {
        if (own.source == given.source)
            return {own.source, own.polarity == kAsGiven ? given.polarity : own.polarity, own.edge,
                    own.synchronous};
    }
    // Other sources keep the caller's values, and kNotSet alone is replaced: polarity 1 with edge
    // and synchronous not set becomes 1, 1, 1. A plain 0 stays 0, which the setters without an
    // edge rely on.
    const auto orUsual = [](u32 value, u32 usual) { return value == kNotSet ? usual : value; };
    return {given.source, orUsual(given.polarity, 0), orUsual(given.edge, 1), orUsual(given.synchronous, 1)};
}

}  // namespace

tBaseAITimingControllerPrimitive::tBaseAITimingControllerPrimitive(iBus& bus, tSources sources,
                                                                   u32 scanCountOffset, tStatus2& status)
    : bus_(bus),
      lag_(scanCountOffset),
      sampleStart_(*this, std::move(sources.sampleStart), status),
      sampleEnd_(*this, std::move(sources.sampleEnd), status),
      recordEnd_(*this, std::move(sources.recordEnd), status) {
    state_.set(tPrimitiveState::kChanged);
}

tBaseAITimingControllerPrimitive::~tBaseAITimingControllerPrimitive() = default;

// ---- Settings

void tBaseAITimingControllerPrimitive::setConvertSource(u32 source, u32 polarity, tStatus2& status) {
    change(settings_.convert, choose(kConvertSources, {source, polarity, 0, 0}), status);
}

void tBaseAITimingControllerPrimitive::setStartTrigger(u32 source, u32 polarity, u32 edge, u32 synchronous,
                                                       tStatus2& status) {
    change(settings_.scanStart, choose(kScanStarts, {source, polarity, edge, synchronous}), status);
}

void tBaseAITimingControllerPrimitive::setReferenceTrigger(u32 source, u32 polarity, u32 edge,
                                                           u32 synchronous, tStatus2& status) {
    change(settings_.scanStop, choose(kScanStops, {source, polarity, edge, synchronous}), status);
}

void tBaseAITimingControllerPrimitive::setSITimebase(u32 source, u32 polarity, tStatus2& status) {
    change(settings_.siTimebase, choose(kSITimebases, {source, polarity, 0, 0}), status);
}

void tBaseAITimingControllerPrimitive::setPauseTrigger(u32 source, u32 polarity, tStatus2& status) {
    change(settings_.pauseTrigger, choose(kPauseTriggers, {source, polarity, 0, 0}), status);
}

void tBaseAITimingControllerPrimitive::setSampleClock(u32 source, u32 polarity, u32 edge, u32 synchronous,
                                                      tStatus2& status) {
    change(settings_.recordStart, choose(kRecordStarts, {source, polarity, edge, synchronous}), status);
}

void tBaseAITimingControllerPrimitive::setStopSource(u32 source, u32 polarity, u32 edge, u32 synchronous,
                                                     tStatus2& status) {
    change(settings_.recordReference, choose(kRecordReferences, {source, polarity, edge, synchronous}),
           status);
}

// ---- Observers

void tBaseAITimingControllerPrimitive::addSampleStartObserver(iSampleStartObserver& observer,
                                                              tStatus2& status, bool wantsInterrupt) {
    sampleStartObservers_.add(observer, status, wantsInterrupt);
    // attachSources picks the interrupts by looking at the lists, so a new observer counts as a
    // changed setting. While the engine runs, the state stays as it is.
    markChanged();
}

void tBaseAITimingControllerPrimitive::addSampleEndObserver(iSampleEndObserver& observer, tStatus2& status) {
    sampleEndObservers_.add(observer, status);
    markChanged();
}

void tBaseAITimingControllerPrimitive::addLastConvertObserver(iLastConvertObserver& observer,
                                                              tStatus2& status) {
    lastConvertObservers_.add(observer, status);
    markChanged();
}

// The list changes in an atomic sequence, because another observer may keep the interrupt on.
template <class Observer>
void tBaseAITimingControllerPrimitive::removeObserver(tObserverList<Observer>& list, Observer& observer) {
    nSylRLP100::runDropped(
        [&](tStatus2& own) { nSylRLP100::runAtomically(&bus_, own, [&] { list.remove(observer); }); });
    markChanged();
}

void tBaseAITimingControllerPrimitive::removeSampleStartObserver(iSampleStartObserver& observer) {
    removeObserver(sampleStartObservers_, observer);
}

void tBaseAITimingControllerPrimitive::removeSampleEndObserver(iSampleEndObserver& observer) {
    removeObserver(sampleEndObservers_, observer);
}

void tBaseAITimingControllerPrimitive::removeLastConvertObserver(iLastConvertObserver& observer) {
    removeObserver(lastConvertObservers_, observer);
}

void tBaseAITimingControllerPrimitive::tTimedLoop::attach(tBaseAITimingControllerPrimitive& engine,
                                                          tStatus2& status) {
    const tSettings& settings = engine.settings_;
    // The kind may have changed since the last attach, so the loop leaves both lists first.
    // Otherwise it could end up in both of them and count each scan twice.
    detach(engine);
    count_ = 0;
    if (settings.timedLoopAttachKind == tTimedLoopKind::kAtSampleStart) {
        period_ = settings.sampleStartPeriod;
        engine.sampleStartObservers_.add(*this, status);
    } else if (settings.timedLoopAttachKind == tTimedLoopKind::kAtSampleEnd) {
        period_ = settings.sampleEndPeriod;
        engine.sampleEndObservers_.add(*this, status);
    }
}

void tBaseAITimingControllerPrimitive::tTimedLoop::detach(tBaseAITimingControllerPrimitive& engine) {
    // The loop is in one list at most, so remove has to accept an observer that is not there.
    engine.sampleStartObservers_.remove(*this);
    engine.sampleEndObservers_.remove(*this);
}

u32 tBaseAITimingControllerPrimitive::tTimedLoop::notify(tBaseAITimingControllerPrimitive& engine,
                                                         tStatus2& status) {
    if (status.code < 0)
        return 0;
    // With a lag of 2, the calls at count 0 and 1 fire nothing and the third one fires with 2. The
    // count goes on during the lag, so the first number the action gets is the lag and not 0.
    if (engine.schedulerAction_ != nullptr && count_ >= engine.lag_)
        engine.schedulerAction_->fire(count_, period_);
    ++count_;
    return 0;
}

void tBaseAITimingControllerPrimitive::armTimedLoop(tStatus2& status) {
    if (schedulerAction_ != nullptr)
        schedulerAction_->arm(status);
}

void tBaseAITimingControllerPrimitive::disarmTimedLoop(tStatus2& status) {
    if (schedulerAction_ != nullptr)
        schedulerAction_->disarm(status);
}

// ---- Interrupts

void tBaseAITimingControllerPrimitive::attachSources(tStatus2& status) {
    // The loop comes first because it may add itself to a list, and the next lines attach a source
    // depending on whether its list is empty.
    timedLoop_.attach(*this, status);
    sampleStart_.attachIf(!sampleStartObservers_.isEmpty(), status);
    sampleEnd_.attachIf(!sampleEndObservers_.isEmpty(), status);
    // Without this source, as in a continuous acquisition, the observers of a sample-clocked
    // record hear of its end through handleRecordEnd.
    recordEnd_.attachIf(!lastConvertObservers_.isEmpty() && settings_.isFinite(), status);
}

void tBaseAITimingControllerPrimitive::enableSources(tStatus2& status) {
    // The flags are cleared and the state is set before a source is enabled. An interrupt that
    // came earlier would set hasRecordEnded_ in notifyRecordEnd, find the engine not running and
    // tell nobody, and the task's later report would then count as the second one.
    expectRecordEnd();
    state_.set(tPrimitiveState::kRunning);
    if (sampleStartObservers_.wantsInterrupt())
        sampleStart_.enable(status);
    sampleEnd_.enable(status);
    recordEnd_.enable(status);
}

void tBaseAITimingControllerPrimitive::disableSources() {
    // With the state changed first, an interrupt that still comes in tells no observer of the last
    // conversion. Work is forgotten after the sources are disabled, so that what they left behind
    // goes too.
    state_.set(tPrimitiveState::kCommitted);
    recordEnd_.disable();
    sampleEnd_.disable();
    sampleStart_.disable();
    sampleStartObservers_.forgetWork();
    sampleEndObservers_.forgetWork();
    lastConvertObservers_.forgetWork();
}

void tBaseAITimingControllerPrimitive::detachSources() {
    recordEnd_.detach();
    sampleEnd_.detach();
    sampleStart_.detach();
    timedLoop_.detach(*this);
}

// Serves observers added with kWithoutInterrupt. attachSources counts them when it attaches the
// source, but enableSources does not enable it on their account.
void tBaseAITimingControllerPrimitive::enableSampleStartInterrupt(tStatus2& status) {
    if (status.code >= 0)
        sampleStart_.enable(status);
}

bool tBaseAITimingControllerPrimitive::notifySampleStart(tStatus2& status) {
    return sampleStartObservers_.notify(*this, status);
}

void tBaseAITimingControllerPrimitive::finishSampleStart(tStatus2& status) {
    sampleStartObservers_.deferredNotify(*this, status);
}

// A triggered scan has no record around it: its end is the last conversion.
bool tBaseAITimingControllerPrimitive::notifySampleEnd(tStatus2& status) {
    bool isWorkWanted = sampleEndObservers_.notify(*this, status);
    // The |= calls these observers even if those of the scan already want work. A short-circuiting
    // || would skip them.
    if (settings_.timingMode == tAITimingMode::kTriggeredScans && isRunning())
        isWorkWanted |= lastConvertObservers_.notify(*this, status);
    return isWorkWanted;
}

void tBaseAITimingControllerPrimitive::finishSampleEnd(tStatus2& status) {
    sampleEndObservers_.deferredNotify(*this, status);
    if (settings_.timingMode == tAITimingMode::kTriggeredScans && isRunning())
        lastConvertObservers_.deferredNotify(*this, status);
}

// ---- The end of a record
//
// The interrupt and the task may both report it; the first of them counts. Both do so under the interrupt
// lock, and the work for the secondary stage is taken from the observers one by one, so whoever comes second
// finds nothing left to do.

// The interrupt of the last record may still be running; its acknowledge would then clear the end of the new
// record too. Or it is still to come, and would be taken for that end. So the new record starts in an atomic
// sequence, after an acknowledge if the observer has not heard of the last end.
void tBaseAITimingControllerPrimitive::startNextRecord(std::atomic<bool>& hasEnded, tStatus2& status) {
    nSylRLP100::runAtomically(&bus_, status, [&] {
        // The exchange reads the flag and resets it for the new record in one go. If it was true,
        // the last end has been dealt with and no acknowledge is needed. The acknowledge has to
        // come before the start, or it could clear the new record's end.
        if (!hasEnded.exchange(false))
            recordEnd_.acknowledge(status);
        start(status);
    });
}

bool tBaseAITimingControllerPrimitive::notifyRecordEnd(tStatus2& status) {
    // The exchange stands first, so the end is marked whatever the mode or state, and a second
    // caller stops here.
    if (hasRecordEnded_.exchange(true) || settings_.timingMode != tAITimingMode::kSampleClocked ||
        !isRunning())
        return false;
    return lastConvertObservers_.notify(*this, status);
}

void tBaseAITimingControllerPrimitive::finishRecordEnd(tStatus2& status) {
    // The state is tested again because disableSources may have run since the interrupt.
    if (settings_.timingMode == tAITimingMode::kSampleClocked && isRunning())
        lastConvertObservers_.deferredNotify(*this, status);
}

void tBaseAITimingControllerPrimitive::handleRecordEnd(tStatus2& status) {
    if (status.code < 0 || settings_.timingMode != tAITimingMode::kSampleClocked)
        return;
    // Read once, before the stop: the lines below must know whether the end had been reported when
    // the task came, and notifyRecordEnd sets the flag in between.
    const bool hadEnded = hasRecordEnded_;
    if (!hadEnded)
        hammerStop(status);
    // The task tells the observers in any case, because the interrupt may be telling them just now, or be on
    // its way.
    nSylRLP100::runAtomically(&bus_, status, [this] {
        // If the end is still unreported but its interrupt is asserted, the engine got there by
        // itself and the record is whole. If it is not asserted, the stop above cut the record
        // off. When the interrupt has reported the end since the first test, wasCutOff_ stays
        // false.
        if (!hasRecordEnded_)
            wasCutOff_ = !recordEnd_.isAsserted();
        // Errors of the observers stay in this status and do not reach the caller.
        tStatus2 own;
        notifyRecordEnd(own);
    });
    // A retriggerable engine may be in the middle of its next record.
    if (hadEnded && !wasCutOff_ && settings_.retriggerable == 0)
        isHardwareProgrammed_ = true;
    // A first call that cuts a finite record short warns. A second call finds hadEnded true and
    // wasCutOff_ still true, so it neither stops the engine nor warns again, and it does not mark
    // the hardware as programmed.
    if (!hadEnded && wasCutOff_ && settings_.isFinite())
        warnOfEarlyStop(status);
    // The secondary stage is handled here and not left to the interrupt, so the observers'
    // deferred work is dealt with before the task goes on. It has to follow notifyRecordEnd, which
    // determines what work there is.
    recordEnd_.handleSecondary();
}

}  // namespace nSylP100
