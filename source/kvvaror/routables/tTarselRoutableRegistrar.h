/*
 * Registers the routables of the newer boards. The registration is written once in the base class,
 * which asks getTopography for the board's kind; the template answers with its parameter, and the
 * aliases name one class for each kind.
 */
#pragma once

#include "kvvaror/routables/iTarselRoutableRegistrar.h"

namespace nSylR100 {

class tBaseTarselRoutableRegistrar : public iTarselRoutableRegistrar {
  public:
    void registerRoutables(const nKvBroker100::tGUID& device, iDevice& node,
                           const tTarselRoutables& routables, std::span<const std::string_view> terminalSets,
                           nKvDiag100::tStatus2& status) override;
};

template <nTopographies::tKind kTopography>
class tTarselRoutableRegistrar final : public tBaseTarselRoutableRegistrar {
    // Private, yet reached through the virtual call in registerRoutables, where it selects the
    // record that tells how many groups are handed over.
    nTopographies::tKind getTopography() const override { return kTopography; }
};

using tTarselSylvarPCI37PinRoutableRegistrar = tTarselRoutableRegistrar<nTopographies::kPCI37Pin>;
using tTarselSylvarPXI37PinRoutableRegistrar = tTarselRoutableRegistrar<nTopographies::kPXI37Pin>;
using tPCIeTarselSylvarRoutableRegistrar = tTarselRoutableRegistrar<nTopographies::kPCIe>;
using tPXIeTarselSylvarRoutableRegistrar = tTarselRoutableRegistrar<nTopographies::kPXIe>;

}  // namespace nSylR100
