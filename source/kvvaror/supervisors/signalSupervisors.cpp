/*
 * Fills in the hooks that tPlainSupervisor calls: acceptSettings when a block arrives, attach and
 * applySettings once the primitive is reserved, beginControl ahead of a table operation. The line
 * filter supervisor turns its settings into an identifier that takes part in the reservation, and
 * later writes the filters from that same identifier. The frequency output also reserves events
 * and tells their stream when it is stopped.
 */
#include "kvvaror/supervisors/signalSupervisors.h"

#include "kvvaror/tDoneObserver.h"

namespace nSylR100 {

using nSylP100::tTarselFREQOUTPrimitive;
using nSylP100::tTarselLineFilterPrimitive;

void tBaseAnalogTriggerSupervisor::applySettings(nSylP100::tBaseAnalogTriggerPrimitive& trigger,
                                                 tStatus2& status) {
    trigger.setSource(static_cast<u32>(settings_.sourceSelector), status);
    trigger.setMode(static_cast<u32>(settings_.triggerMode), status);
    // Level 0 is the upper threshold and level 1 the lower.
    trigger.setLevel0(settings_.upperThreshold, status);
    trigger.setLevel1(settings_.lowerThreshold, status);
    trigger.setChannel(settings_.channel, status);
    trigger.setOption(static_cast<u32>(settings_.coupling), status);
}

void tTarselFREQOUTPrimitiveSupervisor::attach(tTarselFREQOUTPrimitive& output, tStatus2& status) {
    // A simulated device wants neither event. The wish has to be stated before the reservation.
    const bool hasEvents = output.getDeviceInfo().simulated == 0;
    events_.want(hasEvents, hasEvents);
    events_.reserve(status);
}

void tTarselFREQOUTPrimitiveSupervisor::applySettings(tTarselFREQOUTPrimitive& output, tStatus2& status) {
    output.setTimebaseSelect(settings_.clockSelectFlag, status);
    output.setDivisor(settings_.divider, status);
}

void tTarselFREQOUTPrimitiveSupervisor::beginControl(u32 code, tStatus2& status) {
    if (code == nKvRt100::kControlCommit)  // an uncommit has made the primitive forget its settings
        applySettings(*getPrimitive(), status);
    if (code == nKvRt100::kControlStop)
        tDoneObserver(*events_.getStream()).done({}, status);
}

void tTarselLineFilterSupervisor::initialize(const nKvRt100::iPrimitiveSettings& settings,
                                             nKvRt100::iRuntimeFacade* runtime, tStatus2& status) {
    // A second initialize fails here; the base then returns at once and keeps its runtime and
    // settings. Later settings come through deploy.
    if (getState() != kPlainConstructed)
        raise(status, kStatusInconsistent, {kLineFilterTraits.unit, tReportID{63}});
    tPlainSupervisor::initialize(settings, runtime, status);
}

void tTarselLineFilterSupervisor::acceptSettings(tStatus2& status) {
    // Built aside, so that a bad entry leaves lines_ as it was. If two entries name the same line,
    // the later one wins.
    tTarselLineFilterIdentifier lines;
    lines.setDeviceId(nKvRt100::tGUIDIdentifier(settings_.primitiveId.getDeviceGUID()), status);
    for (const lineFilterEntry& entry : settings_.lineFilters) {
        if (entry.filter > tTarselLineFilterIdentifier::kNotPartOfThis)
            raise(status, kStatusInconsistent, {kLineFilterTraits.unit});
        lines.setFilter(entry.line, entry.lineGroup, entry.filter, status);
    }
    if (status.code < 0)
        return;
    lines_ = lines;
    // deploy has just overwritten settings_.primitiveId, so the identifier is appended anew each
    // time.
    settings_.primitiveId.setNextIdentifier(&lines_);
    // Before the first reservation nothing needs doing, as reserveResource will take the new lines
    // along. Afterwards deploy applies the settings to the primitive reserved here.
    if (getState() >= kPlainReserved) {  // releases the old lines and reserves the new ones
        primitive_.release(status);
        primitive_.reserve(status);
    }
}

// Checks all filters before it stores the first: the next commit of any task writes whatever is stored.
void tTarselLineFilterSupervisor::applySettings(tTarselLineFilterPrimitive& filters, tStatus2& status) {
    using tFilters = tTarselLineFilterPrimitive;
    for (const auto step : {&tFilters::checkLineFilter, &tFilters::setLineFilter}) {
        for (u32 group = 0; group < tFilters::kLineGroups; ++group) {
            // Null once status has failed, so a failed check in the first pass keeps the second
            // from storing anything.
            const u32* const wanted = lines_.filters(group, status);
            for (u32 line = 0; wanted != nullptr && line < tFilters::kLines[group]; ++line) {
                if (wanted[line] != tTarselLineFilterIdentifier::kNotPartOfThis)
                    (filters.*step)(line, wanted[line], group, status);
            }
        }
    }
}

}  // namespace nSylR100
