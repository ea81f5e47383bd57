#include "kvvaror/routables/tTarselRoutableRegistrar.h"

namespace nSylR100 {

void tBaseTarselRoutableRegistrar::registerRoutables(const nKvBroker100::tGUID& device, iDevice& node,
                                                     const tTarselRoutables& routables,
                                                     std::span<const std::string_view> terminalSets,
                                                     nKvDiag100::tStatus2& status) {
    // The first group, that of the fixed outputs, is there on the 37-pin boards alone.
    const std::array byGroup{routables.asic, routables.asic, routables.ai,
                             routables.ao,   routables.pll,  routables.counters};
    const std::size_t groupCount = nTopographies::kRecords[getTopography()].family.groups.size();
    addRoutingDevice(getTopography(), node, device, std::span(byGroup).last(groupCount), terminalSets,
                     status);
}

}  // namespace nSylR100
