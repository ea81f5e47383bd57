/*
 * Exports the sample clock together with a sample pulse. Each expert runs up to three routes: one
 * for the pulse, one that brings the clock to a pin, and the inherited one to the user's
 * destinations. The three are initialised, released and asked for operations together, while
 * compileExport decides which of them carry a signal.
 */
#include "kvvarox/routes/sampleOutputRouteExperts.h"

#include <algorithm>

namespace nSylX100 {

void tSampleOutputRouteExpert::initialize(iTaskFacade* owner, iTerminalUtilities* terminals,
                                          const tGUID& device, i32 destinationsID,
                                          const iRouteSpecifierStrategyParamBlock* parameters,
                                          tStatus2& status) {
    tOutputRouteExpert::initialize(owner, terminals, device, destinationsID, parameters, status);
    // The helper routes adopt no attributes, since their terminals are chosen here and not by the
    // user.
    samplePulseRoute_.initialize(owner, terminals, device, parameters, status);
    sampleClockRoute_.initialize(owner, terminals, device, parameters, status);
}

void tSampleOutputRouteExpert::releaseRoute(tStatus2& status) {
    samplePulseRoute_.releaseRoute(status);
    sampleClockRoute_.releaseRoute(status);
    tOutputRouteExpert::releaseRoute(status);
}

void tSampleOutputRouteExpert::getCommitControlOperation(tControlAdder& adder, tStatus2& status) {
    samplePulseRoute_.getCommitControlOperation(adder, status);
    sampleClockRoute_.getCommitControlOperation(adder, status);
    tOutputRouteExpert::getCommitControlOperation(adder, status);
}

void tSampleOutputRouteExpert::getUncommitControlOperation(tControlAdder& adder, tStatus2& status) {
    samplePulseRoute_.getUncommitControlOperation(adder, status);
    sampleClockRoute_.getUncommitControlOperation(adder, status);
    tOutputRouteExpert::getUncommitControlOperation(adder, status);
}

void tTarselSampleOutputRouteExpert::compileExport(const tName& source, u32 modifiers,
                                                   const tName* ownTerminal, tStatus2& status) {
    // The source shows up only on the pulse terminal; the user's destinations get the sample
    // clock. sampleClockRoute_ is not used here.
    samplePulseRoute_.specifyRoute(source, nTerminal::kAISamplePulse, modifiers, status);
    tOutputRouteExpert::compileExport(nTerminal::kAISampleClock, modifiers, ownTerminal, status);
}

void tQRTSampleOutputRouteExpert::compileExport(const tName& source, u32 modifiers, const tName* ownTerminal,
                                                tStatus2& status) {
    constexpr nTerminal::tText kPin = nTerminal::kPFI[7];
    const std::vector<tName>& wanted = destinations_.getUserValue();
    const auto chassisLine = std::ranges::find_if(
        wanted, [&](const tName& name) { return isTerminal(name, nTerminal::kChassisTrigger1, status); });
    const bool feedsChassis = chassisLine != wanted.end();
    // No route to the pin is needed when PFI7 is the own terminal, because the signal is there
    // already.
    const bool needsPin = feedsChassis && !(ownTerminal != nullptr && isTerminal(kPin, *ownTerminal, status));

    samplePulseRoute_.specifyRoute(source, nTerminal::kAISamplePulse, modifiers, status);
    // Specified in either case: the empty destination replaces a route to the pin that an earlier
    // export may have left.
    sampleClockRoute_.specifyRoute(nTerminal::kAISampleClock, needsPin ? kPin : nTerminal::kEmpty, modifiers,
                                   status);
    // With PFI1 and the chassis line wanted, only the chassis line is exported, and it alone
    // appears in the coerced destinations.
    if (feedsChassis)
        exportTo({*chassisLine}, kPin, modifiers, ownTerminal, status);
    else
        exportTo(wanted, nTerminal::kAISampleClock, modifiers, ownTerminal, status);
}

}  // namespace nSylX100
