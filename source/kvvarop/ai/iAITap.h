#pragma once

#include <array>

#include "kvvarorlp/steps.h"

namespace nSylP100 {

// A data tap takes the samples out of the FIFO for a task: by DMA, at interrupts or when they are read. This
// is the life that all of them lead.
class iAITap {
  public:
    enum tState : u32 { kFaulty, kReleased, kReserved, kAttached, kCommitted, kArmed };

    virtual ~iAITap() = default;

    virtual u32 getState() const = 0;

    virtual void reserve(nKvDiag100::tStatus2& status) = 0;
    virtual void attach(nKvDiag100::tStatus2& status) = 0;
    virtual void commit(nKvDiag100::tStatus2& status) = 0;
    virtual void arm(nKvDiag100::tStatus2& status) = 0;
    virtual void disarm(nKvDiag100::tStatus2& status) = 0;
    virtual void uncommit(nKvDiag100::tStatus2& status) = 0;
    virtual void detach(nKvDiag100::tStatus2& status) = 0;
    virtual void release(nKvDiag100::tStatus2& status) = 0;

  protected:
    // Back to `target` from whatever lies above it. The destructor of the last class goes back to released,
    // while its operations still stand.
    void unwind(u32 target = kReleased) {
        static constexpr std::array<void (iAITap::*)(nKvDiag100::tStatus2&), 4> kUndo{
            &iAITap::release, &iAITap::detach, &iAITap::uncommit, &iAITap::disarm};
        for (u32 state = getState(); state > target; --state)
            nSylRLP100::runDropped(
                [&](nKvDiag100::tStatus2& own) { (this->*kUndo[state - kReserved])(own); });
    }
};

}  // namespace nSylP100
