/*
 * Makes the static line controllers that the record calls for and hands them their power-up
 * states; only the pair with variable directions gets latching readers and, with a chassis link,
 * the link's primitives.
 */
#include "kvvarop/dio/tarsel/tTarselSylvarDIOSubsystem.h"

#include "kvvarop/dio/tarsel/tarselDigControllers.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

tTarselSylvarDIOSubsystem::tTarselSylvarDIOSubsystem(tTarselSylvarBus& bus,
                                                     const nSylRLP100::tDIORecord& record, tStatus2& status) {
    nSylRLP100::nTarsel::tTarsel& map = *bus.getMap();
    if (record.hasFixedDirections()) {
        controllers = {tryMake<tTarselFixedInputDigController>(&status.code, map),
                       tryMake<tTarselSylvarFixedOutputDigController>(&status.code, map, *bus.getBoardMap())};
        return;
    }
    controllers = {tryMake<tTarselDigController>(&status.code, map),
                   tryMake<tTarselPFIDigController>(&status.code, map)};
    // The status is tested before each turn because the body dereferences a controller, which
    // exists only if making it succeeded.
    for (u32 port = 0; port < kPortCount && status.code >= 0; ++port)
        latchingPrims[port] = tryMake<tImmedDigLatchingPrim>(&status.code, *controllers[port]);
    if (status.code < 0 || !record.hasChassisLink)
        return;
    hwTimingController = tryMake<tTarselHWTimingController>(&status.code, map, status);
    swTimingController = tryMake<tTarselSWTimingController>(&status.code, map);
    commRoutingPrim = tryMake<tTarselCommRoutingPrim>(&status.code, map, *controllers[0], status);
    cndxDigController = tryMake<tTarselCNDXDigController>(&status.code, map);
}

void tTarselSylvarDIOSubsystem::applyPowerUpStates(std::span<const nKvPwrupR000::tPowerupState> states,
                                                   tStatus2& status) {
    controllers[0]->applyPowerUpState(states, status);
    // Of three entries, the PFI lines get the second and third; after a single entry they get none
    // and become inputs. An empty span keeps offset 0, as offset 1 would lie beyond its end.
    controllers[1]->applyPowerUpState(states.subspan(states.empty() ? 0 : 1), status);
}

}  // namespace nSylP100
