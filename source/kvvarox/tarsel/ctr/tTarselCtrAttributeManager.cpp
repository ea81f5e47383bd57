/*
 * Fills a counter output's attribute manager for one task, device and timebase, and lays the route
 * from the counter to the user's terminal. The manager makes the terminal utilities first, because
 * the routes built after them are all given that one object. routeFromSource can run only on an
 * outputRoute that initialize has made.
 */
#include "kvvarox/tarsel/ctr/tTarselCtrAttributeManager.h"

namespace nSylX100 {

tTarselCtrOutputRouteExpert::tTarselCtrOutputRouteExpert(iTaskFacade* task, iTerminalUtilities* terminals,
                                                         const tGUID& device, i32 terminalID,
                                                         const iRouteSpecifierStrategyParamBlock* parameters,
                                                         tStatus2& status)
    : terminal_(terminalID) {
    initialize(task, terminals, device, parameters, status);
    adopt(terminal_, &iRouteSpecifierStrategy::attachAttributeToDestination, status);
}

void tTarselCtrOutputRouteExpert::routeFromSource(const tName& source, u32 modifiers, tStatus2& status) {
    // The expanded name goes into the coerced value only, so the user's own text stays and a later
    // call expands it anew.
    terminal_.setCoercedValue(expand(terminal_.getUserValue(), status), status);
    specifyRoute(source, terminal_.getCoercedValue(), modifiers, status);
}

void tTarselCtrAttributeManager::initialize(iTaskFacade* task, const tGUID& device,
                                            const nSylRLP100::tTimebaseRecord& timebase, tStatus2& status) {
    const tRTGRouteSpecifierStrategyParamBlock parameters;
    terminalUtilities_ = createTerminalUtilities(task, status);
    iTerminalUtilities* const terminals = terminalUtilities_.get();
    for (tAttributeList* attributes : {&timingAttributes, &channelAttributes, &pulseAttributes})
        attributes->setOwner(task);
    if (timebase.hasReferenceClock) {
        referenceClock = tryMake<tRefClkSubExpert>(&status.code, task, terminals, device, timebase, status);
        // Made empty and initialised in a second step, so the pointer may be followed only if the
        // status shows no failure.
        referenceClockExport = tryMake<tOutputRouteExpert>(&status.code);
        if (status.code >= 0)
            referenceClockExport->initialize(task, terminals, device, kReferenceClockDestinations,
                                             &parameters, status);
    }
    outputRoute = tryMake<tTarselCtrOutputRouteExpert>(&status.code, task, terminals, device,
                                                       kCOOutputTerminal, &parameters, status);
}

}  // namespace nSylX100
