#pragma once

#include "kvqrt2p/tInterruptDispatcher.h"
#include "kvvarop/ai/tBaseAIADC.h"

namespace nSylP100 {

// The converters of an older board, as its timing-controller chip sees them.
class tAIADC final : public tBaseAIADC {
  public:
    tAIADC(nKvQrt200::tInterruptDispatcher& dispatcher, nKvDiag100::tStatus2& status)
        : tBaseAIADC(sourceOf(dispatcher, nKvQrt200::kAIOverrun), status), dispatcher_(dispatcher) {}

    bool isOverrunPending(nKvDiag100::tStatus2& status) override {
        return dispatcher_.isAsserted(nKvQrt200::kAIOverrun, status);
    }
    bool isSampleStartPending(nKvDiag100::tStatus2& status) override {
        return dispatcher_.isAsserted(nKvQrt200::kAIScanStart, status);
    }
    void acknowledgeSampleStart(nKvDiag100::tStatus2& status) override {
        dispatcher_.acknowledge(nKvQrt200::kAIScanStart, status);
    }

  private:
    nKvQrt200::tInterruptDispatcher& dispatcher_;
};

}  // namespace nSylP100
