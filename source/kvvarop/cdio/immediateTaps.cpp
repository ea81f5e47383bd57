/*
 * Moves samples between the caller's buffer and the FIFO on the caller's own thread. Start takes a
 * copy of the words and resets the counters; each read or write then holds the lock for its whole
 * length, checks the run in beginCall and starts one deadline for the call. Inside the loops,
 * mayGoOn notices aborts and halts, hasTimeLeft adds the deadline, and fail puts an error into the
 * status, which ends the loops. The count of moved samples runs on from call to call, so that a
 * finite run ends at its total.
 */
#include "kvvarop/cdio/immediateTaps.h"

#include <cstring>

#include "kvchipp/runAtomically.h"
#include "kvvarorlp/deviceStatus.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

// ---- Both directions

template <class Tap>
void tCDIOImmediateTap<Tap>::start(tStatus2& status) {
    // Refused before the last run is touched, so a faulty start leaves that run as it was.
    if (words.sampleMode == tCDIOSampleMode::kFinite && words.totalSamples == 0)
        raise(status, kStatusInconsistent, {this->reports_.unit});
    if (status.code < 0)
        return;
    this->endLastRun(status);
    const tSyncGuard guard(this->lock_.get(), kWaitForever, nullptr);
    // Words changed during a run take effect at the next start.
    run_ = words;
    moved_ = 0;
    hasHadCall_ = false;
    isAborted_ = false;
    polledFIFO_.clear(status);
    this->beginRun(run_.sampleMode, status);
}

template <class Tap>
void tCDIOImmediateTap<Tap>::setDoneObserver(iDoneObserver* observer) {
    const tSyncGuard guard(this->lock_.get(), kWaitForever, nullptr);
    doneObserver_ = observer;
    // An abort requested before the observer changes is forgotten here.
    isAborted_ = false;
}

template <class Tap>
void tCDIOImmediateTap<Tap>::reportEnd(const tStatus2& result, tStatus2& status) {
    if (doneObserver_ != nullptr)
        doneObserver_->done(result, status);
}

template <class Tap>
bool tCDIOImmediateTap<Tap>::beginCall(u32 timeout, i32 endCode, tReportID endID, tStatus2& status) {
    endCode_ = endCode;
    hasHadCall_ = true;
    // An abort is left out of this test, so that mayGoOn reports it as cancelled and not with the
    // end code.
    if (!isAborted_ && (!this->hasStarted() || this->isHalted() || isTotalReached()))
        fail(endCode, endID, status);
    // The time covers the whole call and is not renewed for each sample.
    deadline_.setTimeout(timeout, kMilliseconds, &status.code);
    deadline_.startIfFinite(&status.code);
    return mayGoOn(status);
}

template <class Tap>
bool tCDIOImmediateTap<Tap>::mayGoOn(tStatus2& status) {
    if (isAborted_ || this->isHalted())
        nSylRLP100::raiseWithDevice(status, isAborted_ ? i32{kStatusCancelled} : endCode_, device_,
                                    {this->reports_.unit});
    // Only negative codes stop a loop, so a call goes on when the status holds just a warning.
    return status.code >= 0;
}

template <class Tap>
bool tCDIOImmediateTap<Tap>::hasTimeLeft(tReportID id, tStatus2& status) {
    if (mayGoOn(status) && deadline_.endsLooking(&status.code))
        fail(kStatusTimeout, id, status);
    return status.code >= 0;
}

template <class Tap>
void tCDIOImmediateTap<Tap>::fail(i32 code, tReportID id, tStatus2& status) const {
    nSylRLP100::raiseWithDevice(status, code, device_, {this->reports_.unit, id});
}

template class tCDIOImmediateTap<tCDIOTap>;
template class tCDIOImmediateTap<tCDOTap>;

// ---- Input

constexpr tCDIOTap::tReports kCDIImmediateReports{
    .unit = "tBaseCDIImmediateTap",
    .stoppedEarly = tReportID{188},
    .bufferErrorCode = kStatusFIFOOverflow,
    .bufferError = tReportID{444},
    .overrunCode = kStatusDigitalInputOverrun,
    .overrun = tReportID{441},
};

tBaseCDIImmediateTap::tBaseCDIImmediateTap(tBaseCDIFIFO& fifo, const nKvBroker100::tGUID& device,
                                           tStatus2& status)
    : tCDIOImmediateTap(fifo, kCDIImmediateReports, device, status), fifo_(fifo) {}

u32 tBaseCDIImmediateTap::read(u8* buffer, u32 samples, u32 timeout, tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    // A call for 0 samples still passes through beginCall, so it reports a run that has ended or
    // was never started.
    if (!guard.isHeld() || !beginCall(timeout, kStatusRunHasEnded, tReportID{327}, status) || samples == 0)
        return 0;
    const u32 size = fifo_.getBytesPerSample();
    for (u32 done = 0; done < samples;) {
        // The FIFO is looked at before the deadline, so samples that are already there are taken
        // even when the time is up.
        while (!hasSample(status)) {
            // What has arrived stays valid: of 10 samples asked for, with 3 there at the timeout,
            // the call returns 3 and an error.
            if (!hasTimeLeft(tReportID{349}, status))
                return done;
        }
        fifo_.read(buffer + std::size_t{done} * size, size, status);
        ++done;
        ++moved_;
        // A finite run of 100 with 90 already read gives a call for 20 just 10 samples, and no
        // error. The transfer is stopped here because nothing more is to come.
        if (isTotalReached()) {
            stopTransfer({}, status);
            return done;
        }
    }
    // A sample still waiting after the buffer is full means that the caller is slower than the
    // clock. Both options warn of this; keepsNewest first replaces the oldest samples in the
    // buffer.
    if ((run_.keepsNewest || run_.warnsOnLeftovers) && hasSample(status)) {
        if (run_.keepsNewest)
            keepNewest(buffer, samples, status);
        raise(status, kWarningLate, {reports_.unit});
    }
    return samples;
}

// The errors stay latched, so nothing from behind a loss is ever taken.
bool tBaseCDIImmediateTap::hasSample(tStatus2& status) {
    const auto flags = fifo_.readFlags(status);
    if (flags.isOverrun)
        fail(reports_.overrunCode, reports_.overrun, status);
    else if (flags.hasBufferError)
        fail(reports_.bufferErrorCode, reports_.bufferError, status);
    // After a failure above, mayGoOn is false, so the caller's loop gets no sample and then leaves
    // through hasTimeLeft.
    return mayGoOn(status) && !flags.isEmpty;
}

// Reads one FIFO full of samples at most, because the clock may be faster than this loop.
void tBaseCDIImmediateTap::keepNewest(u8* buffer, u32 samples, tStatus2& status) {
    const u32 size = fifo_.getBytesPerSample();
    // There is at least one sample here, because read returns early for 0, so the subtraction
    // cannot wrap. Four samples of 2 bytes give 6.
    const std::size_t kept = std::size_t{samples - 1} * size;
    for (u32 extra = 0; extra < fifo_.getDepth() && hasSample(status) && hasTimeLeft(tReportID{380}, status);
         ++extra) {
        // Drops the oldest sample: A B C D becomes B C D, and the next read puts E at the end. The
        // two ranges overlap, which memcpy would not allow.
        std::memmove(buffer, buffer + size, kept);
        fifo_.read(buffer + kept, size, status);
    }
}

// ---- Output

constexpr tCDIOTap::tReports kCDOImmediateReports{
    .unit = "tBaseCDOImmediateTap",
    .stoppedEarly = tReportID{214},
    .overrunCode = kStatusDigitalInputOverrun,
    .overrun = tReportID{472},
};

tBaseCDOImmediateTap::tBaseCDOImmediateTap(tBaseCDOFIFO& fifo, const nKvBroker100::tGUID& device,
                                           tStatus2& status)
    : tCDIOImmediateTap(fifo, kCDOImmediateReports, device, status) {}

void tBaseCDOImmediateTap::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    // A tap for DMA may have left the FIFO set to repeat. The FIFO applies this in its own commit,
    // so it has to be set before that.
    fifo_.isResident = false;
    observeEmpty(true, status);
}

void tBaseCDOImmediateTap::uncommit(tStatus2& status) {
    endLastRun(status);
    observeEmpty(false, status);
}

u32 tBaseCDOImmediateTap::write(const u8* buffer, u32 samples, u32 timeout, tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (!guard.isHeld() || !beginCall(timeout, kStatusGenerationHasEnded, tReportID{310}, status) ||
        samples == 0)
        return 0;
    return run_.waitsForEach ? writePaced(buffer, samples, status) : fill(buffer, samples, status);
}

u32 tBaseCDOImmediateTap::continueWrite(const u8* buffer, u32 samples, u32 timeout, tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    // A continuation needs an earlier call in the same run, even one that moved nothing.
    if (guard.isHeld() && !hasHadCall_)
        fail(kStatusGenerationHasEnded, tReportID{310}, status);
    // A run whose total is reached returns 0 without an error here, where a plain write would
    // fail.
    return status.code < 0 || isTotalReached() ? 0 : write(buffer, samples, timeout, status);
}

u32 tBaseCDOImmediateTap::fill(const u8* buffer, u32 samples, tStatus2& status) {
    const u32 size = fifo_.getBytesPerSample();
    u32 done = 0;
    // With a total of 100 and 95 already written, a call for 10 takes 5 and returns 5.
    while (done < samples && !isTotalReached() && hasTimeLeft(tReportID{321}, status)) {
        const auto flags = fifo_.readFlags(status);
        if (flags.isOverrun)
            fail(reports_.overrunCode, reports_.overrun, status);
        else if (flags.isFull)
            fail(kStatusFIFOFull, tReportID{329}, status);
        const u8* const sample = buffer + std::size_t{done} * size;
        // The count spans calls, so just the first sample of a run takes the special path. A write
        // that takes 0 bytes ends the loop and is not counted.
        if ((moved_ == 0 ? writeFirst(sample, status) : fifo_.write(sample, size, status)) == 0)
            break;
        ++done;
        ++moved_;
    }
    warnOfUnderflow(tReportID{427}, status);
    // The last samples are still in the FIFO, so the run is not stopped here as in a read; polling
    // finds the moment when they are gone.
    if (isTotalReached())
        pollForEmpty(status);
    return done;
}

// Clocks before a run's first sample find the FIFO empty too, which is no gap. The older FIFO forgets them
// only when it is emptied.
u32 tBaseCDOImmediateTap::writeFirst(const u8* sample, tStatus2& status) {
    u32 bytes = 0;
    // The test for a halt and the restart form one sequence. Otherwise a halt could come between
    // them, and the FIFO would be started again after its run had ended.
    nKvChip100::runAtomically(fifo_.getBus(), status, [&] {
        if (isHalted())
            return;
        fifo_.stop(status);
        fifo_.clear(status);
        // The sample is put in before the FIFO starts, so that the first clock after the restart
        // finds it there.
        bytes = fifo_.write(sample, fifo_.getBytesPerSample(), status);
        fifo_.start(status);
    });
    // After an error 0 is returned even if the bytes went in, so that the caller does not count
    // the sample.
    return mayGoOn(status) ? bytes : 0;
}

// Samples that still wait in the FIFO go out at once. A single new sample then waits for its clock in the
// FIFO; when there are several, the call waits until each has gone out.
u32 tBaseCDOImmediateTap::writePaced(const u8* buffer, u32 samples, tStatus2& status) {
    const u32 size = fifo_.getBytesPerSample();
    const bool isSingle = samples == 1;
    u32 done = 0;
    for (awaitEmpty(kByStrobe, status); done < samples && mayGoOn(status);) {
        fifo_.write(buffer + std::size_t{done} * size, size, status);
        // Counted before the wait below, so a sample that is still in the FIFO at a timeout
        // belongs to the result.
        ++done;
        if (fifo_.readFlags(status).isOverrun)
            fail(reports_.overrunCode, reports_.overrun, status);
        if (!isSingle)
            awaitEmpty(kByClock, status);
    }
    warnOfUnderflow(tReportID{isSingle ? 455 : 427}, status);
    return done;
}

// A call that fails leaves the warning to the next one, or to the stop. The clocks before the first sample
// are no gap.
void tBaseCDOImmediateTap::warnOfUnderflow(tReportID id, tStatus2& status) {
    // The call's status may already be bad, so the flags are read with a separate one, and an
    // error of that read is dropped.
    tStatus2 own;
    const bool wasEmpty = fifo_.readFlags(own).hasBufferError;
    isInDoubt_ = wasEmpty && status.code < 0 && moved_ != 0;
    if (!wasEmpty || status.code < 0)
        return;
    // Acknowledged before the warning, so that the next call warns only of a new gap.
    fifo_.acknowledgeUnderflow(status);
    raise(status, kWarningWriteLate, {reports_.unit, id});
}

void tBaseCDOImmediateTap::awaitEmpty(bool strobes, tStatus2& status) {
    while (!fifo_.readFlags(status).isEmpty && mayGoOn(status)) {
        if (strobes)
            fifo_.strobe(status);
        // The deadline counts only while samples remain, so a FIFO that has just run empty is no
        // timeout. The result can be ignored, because the error it raises ends the loop through
        // mayGoOn.
        if (!fifo_.readFlags(status).isEmpty)
            hasTimeLeft(tReportID{416}, status);
    }
}

}  // namespace nSylP100
