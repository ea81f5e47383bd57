#pragma once

#include <span>

#include "kvvaror/routables/tBaseRoutableRegistrar.h"

namespace nSylR100 {

// The function blocks of a newer board that signals are routed through; null where there is none.
struct tTarselRoutables {
    nKvRoute210::iRoutableResource* asic = nullptr;
    nKvRoute210::iRoutableResource* ai = nullptr;
    nKvRoute210::iRoutableResource* ao = nullptr;
    nKvRoute210::iRoutableResource* pll = nullptr;
    nKvRoute210::iRoutableResource* counters = nullptr;
};

class iTarselRoutableRegistrar : public tBaseRoutableRegistrar {
  public:
    // Terminal sets that the topography does not know are ignored.
    virtual void registerRoutables(const nKvBroker100::tGUID& device, iDevice& node,
                                   const tTarselRoutables& routables,
                                   std::span<const std::string_view> terminalSets,
                                   nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nSylR100
