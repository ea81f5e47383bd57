#include "kvvaror/routables/tTarselRoutableRegistrar.h"

#include <algorithm>
#include <iterator>

namespace nSylR100 {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;
using nKvRoute210::tPoolOfRoutingPools;
using nKvRoute210::tRoutingDeviceNode;

// The position gives the bit in the mask of terminal sets.
constexpr std::string_view kTerminalSets[] = {"AI", "AO", "CTR0", "CTR1", "TRIGBUS"};

void tBaseTarselRoutableRegistrar::registerRoutables(const tGUID& device, iDevice& node,
                                                     const tTarselRoutables& routables,
                                                     std::span<const std::string_view> terminalSets,
                                                     tStatus2& status) {
    auto routing = tryMake<tRoutingDeviceNode>(&status.code);
    if (routing == nullptr)
        return;
    u32 mask = 0;
    for (const std::string_view set : terminalSets) {
        const auto known = std::ranges::find(kTerminalSets, set);
        if (known != std::end(kTerminalSets))
            mask |= 1u << (known - std::begin(kTerminalSets));
    }
    routing->setTopographyClassName(topography_.className, status);
    routing->setHwdnDevice(node);
    routing->setTerminalSetsMask(mask);

    u32 group = 0;
    const auto add = [&](nKvRoute210::iRoutableResource* routable) {
        routing->addRoutable2(group++, routable, nullptr, 0, 0, 0, status);
    };
    for (u32 i = 0; i < topography_.asicGroups; ++i)
        add(routables.asic);
    for (nKvRoute210::iRoutableResource* const routable :
         {routables.ai, routables.ao, routables.pll, routables.counters})
        add(routable);
    tPoolOfRoutingPools::addDevice(std::move(routing), device, status);
}

}  // namespace nSylR100
