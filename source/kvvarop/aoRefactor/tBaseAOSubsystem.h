#pragma once

#include <memory>
#include <vector>

#include "kvvarop/aoRefactor/tBaseAO_FIFO.h"
#include "kvvarop/aoRefactor/tGroundRequests.h"

namespace nSylP100 {

// Owns the analog-output primitives of a board; each generation's constructor makes them. After an error in
// the constructor it holds only what was made before, and can only be deleted.
class tBaseAOSubsystem : public iAOSubsystem {
  public:
    iAOTiming* getTiming(nKvDiag100::tStatus2& status) final {
        return status.code >= 0 ? timing_.get() : nullptr;
    }
    iAO_DAC* getDAC(u32 channel, nKvDiag100::tStatus2& status) final {
        if (channel >= dacs_.size())
            raise(status, kStatusInconsistent);
        return status.code >= 0 ? dacs_[channel].get() : nullptr;
    }

  protected:
    tGroundRequests groundRequests_;  // of the DACs
    std::vector<std::unique_ptr<iAO_DAC>> dacs_;
    std::unique_ptr<tBaseAO_FIFO> fifo_;
    std::unique_ptr<iAOTiming> timing_;
};

}  // namespace nSylP100
