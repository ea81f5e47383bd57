/*
 * Reads from the timing chip what the converters have run into and acknowledges scan starts there,
 * both through the interrupt dispatcher, whose overrun source goes to the base class.
 */
#pragma once

#include "kvqrt2p/tInterruptDispatcher.h"
#include "kvvarop/ai/tBaseAIADC.h"

namespace nSylP100 {

// The converters of an older board, as its timing-controller chip sees them.
class tAIADC final : public tBaseAIADC {
  public:
    tAIADC(nKvQrt200::tInterruptDispatcher& dispatcher, nKvDiag100::tStatus2& status)
        : tBaseAIADC(sourceOf(dispatcher, nKvQrt200::kAIOverrun), status), dispatcher_(dispatcher) {}

    tEvents getEvents(nKvDiag100::tStatus2& status) override {
        // After an earlier error the chip is not read.
        if (status.code < 0)
            return {};
        // One read serves all three flags, so they belong to the same moment.
        const u32 word = dispatcher_.getMap().readRegister(nKvQrt200::kAIStatus, &status);
        return {nKvQrt200::kHasAIOverrun.extract(word) != 0, nKvQrt200::kHasScanStarted.extract(word) != 0,
                nKvQrt200::kHasAIOverflowed.extract(word) != 0};
    }
    void acknowledgeSampleStart(nKvDiag100::tStatus2& status) override {
        dispatcher_.acknowledge(nKvQrt200::kAIScanStart, status);
    }

  private:
    // The dispatcher has to outlive this object.
    nKvQrt200::tInterruptDispatcher& dispatcher_;
};

}  // namespace nSylP100
