#pragma once

#include "kvvaror/routables/iTarselRoutableRegistrar.h"

namespace nSylR100 {

// What differs between the newer boards' topographies.
struct tTarselTopography {
    std::string_view className;
    u32 asicGroups;  // groups of nodes that the ASIC's routable serves; those of the other blocks follow
};

class tBaseTarselRoutableRegistrar : public iTarselRoutableRegistrar {
  public:
    void registerRoutables(const nKvBroker100::tGUID& device, iDevice& node,
                           const tTarselRoutables& routables, std::span<const std::string_view> terminalSets,
                           nKvDiag100::tStatus2& status) override;

  protected:
    explicit tBaseTarselRoutableRegistrar(const tTarselTopography& topography) : topography_(topography) {}

  private:
    const tTarselTopography& topography_;
};

template <const tTarselTopography& kTopography>
class tTarselRoutableRegistrar final : public tBaseTarselRoutableRegistrar {
  public:
    tTarselRoutableRegistrar() : tBaseTarselRoutableRegistrar(kTopography) {}
};

inline constexpr tTarselTopography kTarselSylvarPCI37Pin{"nTarselSylvarPCI37Pin::tTopography", 2};
inline constexpr tTarselTopography kTarselSylvarPXI37Pin{"nTarselSylvarPXI37Pin::tTopography", 2};
inline constexpr tTarselTopography kPCIeTarselSylvar{"nPCIeTarselSylvar::tTopography", 1};
inline constexpr tTarselTopography kPXIeTarselSylvar{"nPXIeTarselSylvar::tTopography", 1};

using tTarselSylvarPCI37PinRoutableRegistrar = tTarselRoutableRegistrar<kTarselSylvarPCI37Pin>;
using tTarselSylvarPXI37PinRoutableRegistrar = tTarselRoutableRegistrar<kTarselSylvarPXI37Pin>;
using tPCIeTarselSylvarRoutableRegistrar = tTarselRoutableRegistrar<kPCIeTarselSylvar>;
using tPXIeTarselSylvarRoutableRegistrar = tTarselRoutableRegistrar<kPXIeTarselSylvar>;

}  // namespace nSylR100
