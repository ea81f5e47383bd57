/*
 * Runs the chip's frequency output and offers it as a pool for one holder at a time. The setters
 * check and store a timebase and a divisor, commit writes both, and start or stop only switches
 * the output. Commit, start and stop each hold the clock group's guard while they write.
 */
#include "kvqrtrp/tQRTFrequencyOutput.h"

#include "kvhostp/hostMemory.h"

namespace nKvQrtR100 {

using namespace nKvQrt200;

void tQRTFrequencyOutput::setTimebaseSelect(u32 timebase, tStatus2& status) {
    // A value too wide for the field is refused, and the former timebase stays.
    if (timebase > nKvChip100::widthMask(kFrequencyTimebase.width))
        raise(status, kStatusInconsistent);
    if (status.code >= 0)
        settings_.timebase = timebase;
}

void tQRTFrequencyOutput::setDivisor(u16 divisor, tStatus2& status) {
    if (divisor == 0 || divisor > 1u << kFrequencyDivisor.width)
        raise(status, kStatusInconsistent);
    if (status.code >= 0)
        settings_.divisor = divisor;
}

void tQRTFrequencyOutput::commit(tStatus2& status) {
    // One guard covers both fields, so that another user of the clock group can't come between
    // timebase and divisor.
    const nKvChip100::tGroupGuard clocks(map_, kClockGroup, &status);
    map_.setField(kFrequencyTimebase, settings_.timebase, &status);
    map_.writeField(kFrequencyDivisor, settings_.divisor, &status);
    map_.synchronize(&status);
}

void tQRTFrequencyOutput::stop(tStatus2& status) {
    // A status of its own lets the output be switched off even when the caller already carries an
    // error.
    runMerged(status, [this](tStatus2& own) { switchOutput(false, own); });
}

void tQRTFrequencyOutput::reset(tStatus2& status) {
    stop(status);
    // Only the stored values return to timebase 0 and divisor 1; the chip keeps its old ones until
    // the next commit.
    settings_ = {};
}

void tQRTFrequencyOutput::switchOutput(bool on, tStatus2& status) {
    const nKvChip100::tGroupGuard clocks(map_, kClockGroup, &status);
    map_.writeField(kEnableFrequencyOutput, on, &status);
    map_.synchronize(&status);
}

// ---- The pool

namespace {

class tQRTFREQOUTResource final : public nKvRt100::iLeafResourcePool,
                                  public nKvRt120::iTypeSafeResource<tQRTFrequencyOutput*> {
  public:
    // The base is initialized before output_, so at this point it receives only the address of an
    // object that does not exist yet.
    explicit tQRTFREQOUTResource(tMemMappedQRT& map) : iTypeSafeResource(&output_), output_(map) {}

    u32 reserve(nKvRt100::iResourceIdentifier* identifier, tStatus2& status) override {
        return strategy_.reserve(identifier, status);
    }
    void release(nKvRt100::iResourceIdentifier* identifier, tStatus2& status) override {
        // Comes before the release, so that the next holder can't find the output still running.
        output_.reset(status);
        strategy_.release(identifier, status);
    }
    u32 isReserved(tStatus2&) override { return strategy_.holder; }

  private:
    tQRTFrequencyOutput output_;
    nKvRt100::tExclusiveReservationStrategy strategy_;
};

}  // namespace

std::unique_ptr<nKvRt100::iLeafResourcePool> createQRTFREQOUTResource(tMemMappedQRT& map, tStatus2& status) {
    return tryMake<tQRTFREQOUTResource>(&status.code, map);
}

}  // namespace nKvQrtR100
