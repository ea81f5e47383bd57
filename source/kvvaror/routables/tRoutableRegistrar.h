#pragma once

#include "kvvaror/routables/tBaseRoutableRegistrar.h"

namespace nSylR100 {

// The function blocks of an older board that signals are routed through; null where there is none.
struct tQRTRoutables {
    nKvRoute210::iRoutableResource* cdio = nullptr;
    nKvRoute210::iRoutableResource* chip = nullptr;
    nKvRoute210::iRoutableResource* ai = nullptr;
    nKvRoute210::iRoutableResource* ao = nullptr;
};

class iRoutableRegistrar : public tBaseRoutableRegistrar {
  public:
    // Terminal sets that the topography does not know are ignored.
    virtual void registerRoutables(const nKvBroker100::tGUID& device, iDevice& node,
                                   const tQRTRoutables& routables,
                                   std::span<const std::string_view> terminalSets,
                                   nKvDiag100::tStatus2& status) {
        addRoutingDevice(getTopography(), node, device,
                         std::array{routables.cdio, routables.chip, routables.ai, routables.ao}, terminalSets,
                         status);
    }
};

template <nTopographies::tKind kTopography>
class tRoutableRegistrar final : public iRoutableRegistrar {
    nTopographies::tKind getTopography() const override { return kTopography; }
};

using tPCIRoutableRegistrar = tRoutableRegistrar<nTopographies::kPCI>;
using tPXIRoutableRegistrar = tRoutableRegistrar<nTopographies::kPXI>;

}  // namespace nSylR100
