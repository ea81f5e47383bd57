#pragma once

#include "kvrtkit/reservers.h"

namespace nSylR100 {

// Tells a tap that a task has reserved it. The subsystem of analog input drives only the tap that has been
// told so.
template <class Tap>
class tTapReserver : public nKvRtkit100::iReserver {
  public:
    explicit tTapReserver(Tap* const& tap) : tap_(tap) {}
    void reserve(nKvDiag100::tStatus2& status) override { tap_->reserve(status); }
    void release(nKvDiag100::tStatus2& status) override {
        if (tap_ != nullptr)
            tap_->release(status);
    }

  private:
    Tap* const& tap_;
};

}  // namespace nSylR100
