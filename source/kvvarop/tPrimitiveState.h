#pragma once

#include "kvhostp/tSyncAtomicU32.h"

namespace nSylP100 {

// How far a primitive has come. Only threads change the state; interrupt handlers act only while it is
// running.
class tPrimitiveState {
  public:
    enum tValue : u32 {
        kChanged = 1,    // settings pushed since the last commit, or uncommitted
        kCommitted = 2,  // in the hardware
        kRunning = 3,    // armed
        kConstructed = 5,
    };

    tPrimitiveState() { set(kConstructed); }

    void set(tValue value) { word_.set(value); }
    u32 get() const { return word_.get(); }
    bool is(tValue value) const { return get() == value; }

  private:
    tSyncAtomicU32 word_;
};

}  // namespace nSylP100
