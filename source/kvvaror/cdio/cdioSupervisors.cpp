/*
 * Turns the settings of each supervisor into the words that its tap works with, and implements the
 * streams of the immediate taps. Those have no buffer: a read or write by the application goes
 * directly to the tap, and questions about buffered samples or free space end in an error. The
 * input stream also works out the time of the samples from the host's clock at the start and the
 * number of samples read since.
 */
#include "kvvaror/cdio/cdioSupervisors.h"

namespace nSylR100 {

using namespace nSylP100;

namespace {

// Fills the part that input and output have in common. `initialFill` is not named here and so gets
// its default.
template <class Block>
tCDIOInterruptTapWords toWords(const tCDIOInterruptTapSettings<Block>& settings) {
    return {.samplesPerInterrupt = settings.samplesPerInterrupt,
            .sampleMode = settings.sampleMode,
            .samplesPerTransfer = settings.samplesPerTransfer,
            .totalSamples = settings.totalSamples};
}

}  // namespace

void tBaseCDIDMATapSupervisor::applySettings(tBaseCDIDMATap& tap, tStatus2& status) {
    tap.setWords({.sampleMode = settings_.sampleMode}, status);
}

void tBaseCDODMATapSupervisor::applySettings(tBaseCDODMATap& tap, tStatus2& status) {
    tap.setWords(
        {.sampleMode = settings_.sampleMode, .totalSamples = static_cast<u32>(settings_.sampleCount)},
        status);
}

void tBaseCDIInterruptTapSupervisor::applySettings(tBaseCDIInterruptTap& tap, tStatus2&) {
    tap.words = toWords(settings_);
}

void tBaseCDOInterruptTapSupervisor::applySettings(tBaseCDOInterruptTap& tap, tStatus2&) {
    tap.words = toWords(settings_);
    // Must follow the assignment above, which replaces the whole structure and would reset this
    // member.
    tap.words.initialFill = settings_.initialFill;
}

// ---- Immediate input

void tBaseCDIImmediateTapSupervisor::applySettings(tBaseCDIImmediateTap& tap, tStatus2&) {
    tap.words = {.sampleMode = settings_.sampleMode,
                 .totalSamples = settings_.totalSamples,
                 .keepsNewest = settings_.keepNewest != 0,
                 .warnsOnLeftovers = settings_.warnOnLeftovers != 0};
}

// Restarts the time count at a start. Other control codes leave it alone.
void tBaseCDIImmediateTapSupervisor::beginControl(u32 code, tStatus2&) {
    const std::lock_guard lock(timeMutex_);
    if (code == nKvRt100::kControlStart)
        nextTime_ = tHostSysInfo::getTime();
}

nKvStream100::iInputStream* tBaseCDIImmediateTapSupervisor::getInputStream(tStatus2& status) {
    return status.code >= 0 ? this : nullptr;
}

// `nextTime_` is the time of the first sample of the next read. With a start at T and a period of
// 1 ms, a read of 100 samples reports T and leaves T + 100 ms, and a following read of 50 reports
// T + 100 ms and leaves T + 150 ms. The channel mask is ignored.
u32 tBaseCDIImmediateTapSupervisor::read(u32 samples, u32 timeout, void* buffer, const u8*,
                                         nKvStream100::iTimingListener* listener, tStatus2& status) {
    tBaseCDIImmediateTap* const tap = getPrimitive(status);
    if (status.code < 0)
        return 0;
    const u32 done = tap->read(static_cast<u8*>(buffer), samples, timeout, status);
    std::unique_lock lock(timeMutex_);
    // Advances by the samples really read, not by those asked for, so a read cut short by a
    // timeout or an error does not shift later times.
    const tHostTimeAbsolute first =
        std::exchange(nextTime_, nextTime_.getLater(settings_.samplePeriod, done));
    // The listener is called without the lock, so its work cannot hold up a start that needs the
    // mutex.
    lock.unlock();
    if (done != 0)
        nKvStream100::tellTiming(listener, first, settings_.samplePeriod, status);
    return done;
}

// Samples are not stored on the host between reads, so there is no number to give, and the 0 comes
// with an error.
u32 tBaseCDIImmediateTapSupervisor::getAvailableSamples(tStatus2& status) {
    raise(status, kStatusNotBuffered, {nCDIOControls::kCDIImmediateTap.unit});
    return 0;
}

// ---- Immediate output

void tBaseCDOImmediateTapSupervisor::applySettings(tBaseCDOImmediateTap& tap, tStatus2&) {
    tap.words = {.sampleMode = settings_.sampleMode,
                 .totalSamples = settings_.totalSamples,
                 .waitsForEach = settings_.writeAndWait != 0};
}

nKvStream100::iOutputStream* tBaseCDOImmediateTapSupervisor::getOutputStream(tStatus2& status) {
    return status.code >= 0 ? this : nullptr;
}

u32 tBaseCDOImmediateTapSupervisor::write(u32 samples, u32 timeout, const void* buffer, u32,
                                          tStatus2& status) {
    // The status is checked before the tap is used, so after an earlier error or a failed lookup
    // nothing is written and the result is 0.
    tBaseCDOImmediateTap* const tap = getPrimitive(status);
    return status.code >= 0 ? tap->write(static_cast<const u8*>(buffer), samples, timeout, status) : 0;
}

u32 tBaseCDOImmediateTapSupervisor::continueWrite(u32 samples, u32 timeout, const void* buffer,
                                                  tStatus2& status) {
    tBaseCDOImmediateTap* const tap = getPrimitive(status);
    return status.code >= 0 ? tap->continueWrite(static_cast<const u8*>(buffer), samples, timeout, status)
                            : 0;
}

u32 tBaseCDOImmediateTapSupervisor::getAvailableSpace(tStatus2& status) {
    raise(status, kStatusNoBufferSpace, {nCDIOControls::kCDOImmediateTap.unit});
    return 0;
}

}  // namespace nSylR100
