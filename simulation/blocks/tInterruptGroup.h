#pragma once

#include <span>

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// All members are masks: of the status word, of the enable register, of the acknowledge register.
struct tInterruptSource {
    u32 event, enable, acknowledge;
};

// One status word of the timing chip with the enables and acknowledges of its events.
class tInterruptGroup {
  public:
    explicit constexpr tInterruptGroup(std::span<const tInterruptSource> sources) : sources_(sources) {}

    void set(u32 events) { asserted_ |= events; }
    void clear(u32 events) { asserted_ &= ~events; }
    void setLevel(u32 event, bool on) { asserted_ = on ? asserted_ | event : asserted_ & ~event; }

    void enable(u32 value) {
        for (const tInterruptSource& source : sources_) {
            if (source.enable != 0)
                enableEvent(source.event, (value & source.enable) != 0);
        }
    }
    void enableEvent(u32 event, bool on) { enabled_ = on ? enabled_ | event : enabled_ & ~event; }
    void setMaster(bool on) { isMasterOn_ = on; }
    void acknowledge(u32 value) {
        for (const tInterruptSource& source : sources_) {
            if ((value & source.acknowledge) != 0)
                asserted_ &= ~source.event;
        }
    }

    u32 get() const { return asserted_; }
    bool isAwaited(u32 event) const { return isMasterOn_ && (enabled_ & ~asserted_ & event) != 0; }
    bool isAnyAsserted() const { return (asserted_ & enabled_) != 0; }  // of the enabled ones
    bool isLineUp() const { return isMasterOn_ && isAnyAsserted(); }

  private:
    std::span<const tInterruptSource> sources_;
    u32 asserted_ = 0;
    u32 enabled_ = 0;
    bool isMasterOn_ = false;
};

}  // namespace nSimulation
