/*
 * Checks the classes of the task and the parameter block at run time, then builds the routing
 * library's objects from them.
 */
#include "kvvarox/routes/routeSpecifierStrategy.h"

namespace nSylX100 {

// The result still belongs to the owner; it is another view of the same object.
nKvRoute220::iPrimitiveSettingsManager* castToPrimitiveSettingsManagerOrFail(nKvBroker100::tObject* owner,
                                                                             tStatus2& status) {
    auto* const manager = castTo<nKvRoute220::iPrimitiveSettingsManager>(owner);
    if (manager == nullptr)
        raise(status, kStatusWrongClass);
    return manager;
}

std::unique_ptr<iTerminalUtilities> createTerminalUtilities(iTaskFacade* task, tStatus2& status) {
    auto* const manager = castToPrimitiveSettingsManagerOrFail(task, status);
    if (status.code < 0)
        return nullptr;
    return nKvRoute220::tTerminalUtilitiesFactory::createTerminalUtilities(*manager, status);
}

std::unique_ptr<iRouteSpecifierStrategy> createRouteSpecifierStrategy(
    const iRouteSpecifierStrategyParamBlock& parameters, tStatus2& status) {
    // The block holds no data, so its class is the whole test, and an unknown one ends in
    // kStatusWrongClass.
    if (castTo<const tRTGRouteSpecifierStrategyParamBlock>(&parameters) == nullptr)
        raise(status, kStatusWrongClass);
    return tryMake<tRTGRouteSpecifierStrategy>(&status.code);
}

}  // namespace nSylX100
