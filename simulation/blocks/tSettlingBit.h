#pragma once

#include "simulation/blocks/tBoardTime.h"

namespace nSimulation {

// A status bit that a store changes, but not before the third read after it, nor before its settling time is
// over. That is 0 on an exact board, and for a bit that has none.
class tSettlingBit {
  public:
    tSettlingBit() = default;
    explicit tSettlingBit(const tBoardTime& time) : time_(&time) {}

    void follow(bool request) {
        target_ = request;
        oldReads_ = 2;
        if (time_ != nullptr)
            due_ = time_->drawEnd(&tImperfections::settlingTime);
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
        else if (time_ == nullptr || time_->now >= due_)
            value_ = target_;
        return value_;
    }

  private:
    const tBoardTime* time_ = nullptr;
    u64 due_ = 0;
    bool value_ = false;
    bool target_ = false;
    bool isHeld_ = false;
    u32 oldReads_ = 0;
};

}  // namespace nSimulation
