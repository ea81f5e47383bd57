/*
 * Serves two kinds of tap with one template and keeps their differences in the overloads of hand
 * and cancel, chosen by the type of the tap. The supervisor is itself the stream it gives out:
 * read passes the request to readScans and then tells the listener the time of the scans.
 * nextTime_ carries that time from one read to the next, so the result of a read depends on the
 * reads before it.
 */
#include "kvvaror/ai/tBaseAIImmediateTapSupervisor.h"

#include "kvhostp/timebase.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

namespace {

void hand(const tAIImmediateTapSettings& from, tBaseAIImmediateTap& tap, tStatus2&) {
    tap.settings = {
        .isPrimed = from.primed != 0,
        .isCounted = from.counted != 0,
        .isDraining = from.draining != 0,
        .isSkipping = from.skipping != 0,
        .backlogIsWarning = from.backlogIsWarning != 0,
        .backlogGraceReads = from.backlogGraceReads,
        .waiterMode = from.waiterMode,
        .skipBeforeFirst = from.skipBeforeFirst,
        .skipBeforeLater = from.skipBeforeLater,
        .skipAfterFirst = from.skipAfterFirst,
        .skipAfterLater = from.skipAfterLater,
    };
}

// Maps the same record to fewer settings: draining becomes newestOnly, counted becomes
// checksLateness and backlogGraceReads becomes exemptReads. The primed flag and the skip settings
// are not passed on.
void hand(const tAIImmediateTapSettings& from, tBaseAIImmediateDMATap& tap, tStatus2& status) {
    tap.settings = {
        .newestOnly = from.draining != 0,
        .waiterMode = tWaiterMode::kPoll,
        .checksLateness = from.counted != 0,
        .latenessIsWarning = from.backlogIsWarning != 0,
        .exemptReads = from.backlogGraceReads,
    };
    const tWaiterMode mode = from.waiterMode;
    // Polling is already set above, so a refused mode leaves the tap with kPoll as well as an
    // error in the status.
    if (mode == tWaiterMode::kPoll || mode == tWaiterMode::kBlocking || mode == tWaiterMode::kYield)
        tap.settings.waiterMode = mode;
    else
        raise(status, kStatusInconsistent, {"tAIImmediateDMATapSupervisor", tReportID{190}});
}

void cancel(tBaseAIImmediateTap& tap, tStatus2&) {
    tap.cancel();
}

// The default status is the result given to the pending read; errors of the call itself go to the
// other one.
void cancel(tBaseAIImmediateDMATap& tap, tStatus2& status) {
    tap.finishPendingRead(tStatus2(), status);
}

}  // namespace

template <class Tap>
tBaseAIImmediateTapSupervisor<Tap>::tBaseAIImmediateTapSupervisor() {
    // The base depends on the template parameter, so its members are found only through this.
    this->reservers_.members = {&this->primitive_, &events_, &use_};
    this->linkers_.members = {&events_};
}

template <class Tap>
void tBaseAIImmediateTapSupervisor<Tap>::acceptSettings() {
    const bool hasEvents = this->settings_.streamMode == 0;
    events_.want(hasEvents, hasEvents);
}

template <class Tap>
void tBaseAIImmediateTapSupervisor<Tap>::applySettings(Tap& tap, tStatus2& status) {
    hand(this->settings_, tap, status);
}

template <class Tap>
void tBaseAIImmediateTapSupervisor<Tap>::wakeWaiting(Tap& tap, tStatus2& status) {
    // Includes the resource-linked state itself, unlike the check in the supervisor of the DMA
    // tap.
    if (this->tracker_.getState() >= nKvRtkit100::kSupStateResourceLinked)
        cancel(tap, status);
}

template <class Tap>
nKvStream100::iInputStream* tBaseAIImmediateTapSupervisor<Tap>::getInputStream(tStatus2& status) {
    // The stream lives exactly as long as the supervisor, and the caller must not delete it.
    return status.code >= 0 ? this : nullptr;
}

template <class Tap>
u32 tBaseAIImmediateTapSupervisor<Tap>::getSampleSizeInBytes() {
    const Tap* const tap = this->getPrimitive();
    // With 4 samples per scan this gives 8 bytes.
    return tap != nullptr ? tap->getSamplesPerScan() * u32{sizeof(u16)} : 0;
}

// Scans that the read starts itself get the time of the call. Scans of a sample clock follow each other at
// its period, from the time of the first read on.
template <class Tap>
u32 tBaseAIImmediateTapSupervisor<Tap>::read(u32 scans, u32 timeout, void* buffer, const u8*,
                                             nKvStream100::iTimingListener* listener, tStatus2& status) {
    if (status.code < 0)
        return 0;
    Tap* const tap = this->getPrimitive(status);
    if (tap == nullptr)
        return 0;
    const bool isPrimed = this->settings_.primed != 0;
    // A primed tap needs the time only if somebody listens. With a sample clock the first read
    // sets it even without a listener, because later reads count on from it.
    if (isPrimed ? listener != nullptr : tap->isFirstRead())
        nextTime_ = tHostSysInfo::getTime();

    const u32 done = tap->readScans(static_cast<u16*>(buffer), scans, timeout, kMilliseconds, status);
    // A short read may be the work of wakeWaiting, so it is checked for a cancellation.
    if (done < scans)
        this->checkCancelled(status);

    const tHostTimeAbsolute period = isPrimed ? tHostTimeAbsolute() : this->settings_.timeValue;
    if (done > 0)
        nKvStream100::tellTiming(listener, nextTime_, period, status);
    // Advances by the scans delivered, not by those requested: with a period of 1 ms, a read that
    // asks for 10 and gets 4 moves the time on by 4 ms.
    if (!isPrimed)
        nextTime_ = nextTime_.getLater(period, done);
    return done;
}

template <class Tap>
u32 tBaseAIImmediateTapSupervisor<Tap>::getAvailableSamples(tStatus2& status) {
    raise(status, kStatusNotBuffered, {"tBaseAIImmediateTapSupervisor", tReportID{318}});
    return 0;
}

// The header declares these two instantiations extern, so they must exist here. A further kind of
// tap needs a line in both places and its own hand and cancel.
template class tBaseAIImmediateTapSupervisor<tBaseAIImmediateTap>;
template class tBaseAIImmediateTapSupervisor<tBaseAIImmediateDMATap>;

}  // namespace nSylR100
