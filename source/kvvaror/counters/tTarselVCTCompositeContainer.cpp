#include "kvvaror/counters/tTarselVCTCompositeContainer.h"

#include "kvvarop/lookupSelectCode.h"

namespace nSylR100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

namespace {

// The ASIC's interrupt sources, indexed by the sources of the counters' own dispatcher.
constexpr u32 kASICSources[] = {kCounter0TerminalCountSource, kCounter1TerminalCountSource,
                                kCounter0StatusSource, kCounter1StatusSource};

}  // namespace

// The ASIC acknowledges the interrupt source that it has served. So a stored count must go to its own
// handler, even if a terminal count is pending too.
u32 tTarselCtrInterruptDispatcher::tCtrInterruptHandler::handlePrimary() {
    if (source == kindA(source))
        return owner.handlePrimary(source);
    return owner.hasHandler(source) && owner.callPrimary(source) == kSecondaryWanted ? kSecondaryWanted
                                                                                     : kHandled;
}

void tTarselCtrInterruptDispatcher::connect(tStatus2& status) {
    for (tCtrInterruptHandler& handler : asicHandlers_)
        asic_.attachHandler(kASICSources[handler.source], &handler, &handler, status);
}

void tTarselCtrInterruptDispatcher::disconnect(tStatus2& status) {
    for (const u32 source : kASICSources)
        asic_.detachHandler(source, status);
}

void tTarselCtrInterruptDispatcher::switchSource(u32 source, bool on, tStatus2& status) {
    const u32 asicSource = kASICSources[source];
    if (!on) {
        asic_.disableSource(asicSource, status);
    } else if (!asic_.isEnabled(asicSource, status)) {
        asic_.acknowledge(asicSource, status);  // an interrupt that an earlier run has left
        asic_.enableSource(asicSource, status);
    }
    noteSwitched(source, on);
}

void tTarselVCTDMATap::connect(u32 dmaChannel, u32 counter, tStatus2& status) {
    select(counter, nSylP100::lookupSelectCode(dmaChannel), status);
    enable(counter, status);
}

void tTarselVCTDMATap::disconnect(u32, u32 counter, tStatus2& status) {
    runMerged(status, [&](tStatus2& own) { select(counter, 0, own); });
    disable(counter, status);
}

void tTarselVCTDMATap::disable(u32 counter, tStatus2& status) {
    runMerged(status, [&](tStatus2& own) { switchRequests(counter, false, own); });
}

void tTarselVCTDMATap::select(u32 counter, u32 code, tStatus2& status) {
    const tGroupGuard guard(map_, kCounterDMAGroup, &status);
    if (counter <= 1)
        map_.writeField(counter == 0 ? kCounter0DMASelect : kCounter1DMASelect, code, &status);
}

// The ASIC's interrupt dispatcher changes the same register in atomic sequences.
void tTarselVCTDMATap::switchRequests(u32 counter, bool on, tStatus2& status) {
    if (counter <= 1)
        runAtomically(map_.getBus(), status,
                      [&] { map_.writeField(kCounterInterruptEnable1 + counter, on, &status); });
}

}  // namespace nSylR100
