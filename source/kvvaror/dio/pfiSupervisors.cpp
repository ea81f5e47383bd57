/*
 * Adapts a digital supervisor to PFI lines and to lines of fixed direction. The first class adds a
 * reservation of terminals to that of its base and releases both together. The second answers a
 * commit by configuring lines through the line primitive and rejects other control codes.
 */
#include "kvvaror/dio/pfiSupervisors.h"

namespace nSylR100 {

using namespace nKvDigP100;
using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;

// An input task that does not configure its lines only reads them, so it need not hold their terminals.
void tTarselPFIDigSupervisor::reserveResource(tStatus2& status) {
    tImmedDigSup::reserveResource(status);
    if (status.code < 0 || (lineMode == kLineModeInput && bypass != 0))
        return;
    // The terminals of the lines depend on the direction, so the reserver is made anew for each
    // reservation.
    terminals_.emplace(deviceIdentifier.getGUID(), lineMode == kLineModeOutput ? outputTable_ : inputTable_);
    terminals_->reserve(lineMask, status);
    undoOnError(status, [this](tStatus2& own) {
        // A refused reserve has already given back what it took. With the reserver still in place,
        // releaseResource would release all of lineMask, including terminals that someone else
        // holds.
        terminals_.reset();
        releaseResource(own);
    });
}

void tTarselPFIDigSupervisor::releaseResource(tStatus2& status) {
    tImmedDigSup::releaseResource(status);
    // There is no reserver if the input case above took no terminals. Otherwise lineMask must
    // still be the one that was reserved.
    if (terminals_)
        terminals_->release(lineMask, status);
    terminals_.reset();
}

void tTarselFixedDirectionDigSupervisor::control(u32 code, nKvRt100::iControlParameterBlock*,
                                                 nKvRt100::iControlParameterBlock*, tStatus2& status) {
    constexpr std::string_view kUnit = "tTarselFixedDirectionDigSupervisor";
    switch (code) {
        case nKvRt100::kControlCommit: break;
        case nKvDigR100::kControlDeselectLines:
            return raise(status, kStatusNotSupported, {kUnit, tReportID{91}});
        case nKvDigR100::kControlSelectLines:
            return raise(status, kStatusNotSupported, {kUnit, tReportID{97}});
        default: return raise(status, kStatusNotSupported, {kUnit, tReportID{103}});
    }
    if (linePrimitive == nullptr)
        return raise(status, kStatusNoLinePrimitive, {kUnit, tReportID{65}});
    // An output commit configures the selected lines, an input commit the task's other lines: a
    // lineMask of 0x0F with a selectedLineMask of 0x03 gives 0x0C.
    if (lineMode == kLineModeOutput)
        linePrimitive->configureLines(selectedLineMask, kLineModeOutput, status);
    else
        linePrimitive->configureLines(lineMask & ~selectedLineMask, kLineModeInput, status);
    if (status.code >= 0)
        state = kCommitted;
}

}  // namespace nSylR100
