#pragma once

#include "simulation/tAnalogModel.h"
#include "simulation/tSignals.h"

namespace nSimulation {

// The comparator behind one analog input. What it finds is the comparison event.
class tAnalogTrigger {
  public:
    tAnalogTrigger(bool isFitted, tAnalogModel& analog, tSignals& signals)
        : isFitted_(isFitted), analog_(analog), signals_(signals) {}

    bool write(u32 key, u32 value);

    // Only a comparator that decides something is looked at all the time.
    void setWatched(bool on, u64 now);
    u64 getNext() const;
    bool isStale() const { return isOn_ && comparedVersion_ != analog_.getVersion(); }
    void compare(u64 now);

  private:
    static constexpr u64 kInterval = 1000;
    bool decide(f64 code) const;

    const bool isFitted_;
    tAnalogModel& analog_;
    tSignals& signals_;
    f64 lower_ = 0, upper_ = 0;  // codes
    u32 channel_ = 0, mode_ = 0;
    bool isOn_ = false, isWatched_ = false, isTrue_ = false;
    u64 comparedAt_ = 0;
    u32 comparedVersion_ = ~u32{0};  // of the analog model
};

}  // namespace nSimulation
