#pragma once

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// A status bit that a store changes, but not before the third read after it.
class tSettlingBit {
  public:
    void follow(bool request) {
        target_ = request;
        oldReads_ = 2;
    }
    void set(bool value) { value_ = target_ = value; }
    void beginBusy() {
        value_ = true;
        follow(false);
    }
    void hold(bool on) { isHeld_ = on; }

    bool read() {
        if (isHeld_)
            return value_;
        if (oldReads_ > 0)
            --oldReads_;
        else
            value_ = target_;
        return value_;
    }

  private:
    bool value_ = false;
    bool target_ = false;
    bool isHeld_ = false;
    u32 oldReads_ = 0;
};

}  // namespace nSimulation
