#pragma once

#include "simulation/blocks/analog/tAnalogModel.h"
#include "simulation/blocks/tSignals.h"

namespace nSimulation {

// The comparator behind one analog input. What it finds is the comparison event.
class tAnalogTrigger {
  public:
    // From 0 at one end of the channel's range to 1 at the other; the older boards add a fine trim.
    struct tThreshold {
        f64 fraction = 0;
        i32 fineSteps = 0;
    };

    tAnalogTrigger(const tModelRecord& model, tAnalogModel& analog, tSignals& signals)
        : model_(model), analog_(analog), signals_(signals) {}

    void control(u32 value);
    void setChannel(u32 channel);
    void setLower(const tThreshold& threshold);
    void setUpper(const tThreshold& threshold);

    // Only a comparator that decides something is looked at all the time, any other at each access.
    void setWatched(bool on, u64 now);
    u64 getNext() const;
    bool isStale(u64 now) const;
    void compare(u64 now);

  private:
    static constexpr u64 kInterval = 1000;
    bool decide(f64 volts, f64 rangeEnd) const;
    void markStale() { comparedVersion_ = ~analog_.getVersion(); }

    const tModelRecord& model_;
    tAnalogModel& analog_;
    tSignals& signals_;
    tThreshold lower_, upper_;
    u32 channel_ = 0, mode_ = 0;
    bool isOn_ = false, isWatched_ = false, isTrue_ = false;
    u64 comparedAt_ = 0;
    u32 comparedVersion_ = ~u32{0};  // of the analog model
};

}  // namespace nSimulation
