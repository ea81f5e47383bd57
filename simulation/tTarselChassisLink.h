#pragma once

#include <optional>

#include "simulation/registerKeys.h"
#include "simulation/tSettlingBit.h"

namespace nSimulation {

// The link to the chassis: data bytes out, a status byte in.
class tTarselChassisLink {
  public:
    std::optional<u32> read(u32 key) {
        switch (key) {
            case r8(0x009): return status_;
            case r8(0x007): return u32{isBusy_.read()};
            default: return std::nullopt;
        }
    }
    bool write(u32 key, u32 value) {
        if (key == r8(0x013) && bit(value, 6))
            isBusy_.beginBusy();
        return key == r8(0x013) || key == r8(0x011) || key == r8(0x015) || key == r8(0x21C);
    }
    void setStatus(u8 status) { status_ = status; }
    void holdBusy(bool on) { isBusy_.hold(on); }

  private:
    u8 status_ = 0;
    tSettlingBit isBusy_;
};

}  // namespace nSimulation
