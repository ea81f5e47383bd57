#include "kvvaror/cdio/tCDIOImmedDigSupervisor.h"

#include "kvvarop/dio/digitalInterfaces.h"

namespace nSylR100 {

using namespace nKvDigP100;
using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;

void tCDIOImmedDigSupervisor::reserveResource(tStatus2& status) {
    tImmedDigSup::reserveResource(status);
    if (status.code < 0)
        return;
    tryAllocate(&status.code,
                [this] { redirectorID_ = {deviceIdentifier.getGUID(), kImmedDigWriteRedirectorName, 0}; });
    redirector_.reserve(status);
    undoOnError(status, [this](tStatus2& own) { tImmedDigSup::releaseResource(own); });
    // Other tasks read the port's levels through the redirector, and must not get latched ones.
    const auto* const latching = dynamic_cast<nSylP100::tImmedDigLatchingPrim*>(linePrimitive);
    if (status.code >= 0)
        redirector_.get()->setTarget(latching != nullptr ? &latching->getController() : linePrimitive);
    correlatedLines_ = 0;
}

void tCDIOImmedDigSupervisor::releaseResource(tStatus2& status) {
    redirector_.release(status);
    tImmedDigSup::releaseResource(status);
}

void tCDIOImmedDigSupervisor::control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                                      tStatus2& status) {
    if (status.code < 0)
        return;
    switch (code) {
        case nKvRt100::kControlCommit: return commit(status);
        case nKvRt100::kControlUncommit: return;
        case nKvDigR100::kControlDeselectLines: return select(in, false, status);
        case nKvDigR100::kControlSelectLines: return select(in, true, status);
        default: return tImmedDigSup::control(code, in, out, status);
    }
}

// Outputs get their initial levels before they drive: static ones in the port, correlated ones behind the
// FIFO.
void tCDIOImmedDigSupervisor::commit(tStatus2& status) {
    if (bypass == 0) {
        if (redirector_.get() == nullptr)
            return raise(status, kStatusInconsistent, {"tCDIOImmedDigSupervisor", tReportID{227}});
        correlatedLines_ = 0;
        configure(lineMask & ~selectedLineMask,
                  lineMode == kLineModeCorrelatedInput ? lineMode : kLineModeInput, status);
        if (lineMode == kLineModeOutput && initialWriteMask != 0)
            linePrimitive->write(lineMask & initialWriteMask, readInitialLevels(status), status);
        if (lineMode == kLineModeCorrelatedOutput && initialWriteMask != 0)
            redirector_.get()->write(lineMask, readInitialLevels(status), status);
        if (lineMode == kLineModeOutput || lineMode == kLineModeCorrelatedOutput)
            configure(selectedLineMask, lineMode, status);
    }
    if (status.code >= 0)
        state = kCommitted;
}

void tCDIOImmedDigSupervisor::select(iControlParameterBlock* in, bool on, tStatus2& status) {
    if (in == nullptr || redirector_.get() == nullptr)
        return raise(status, kStatusObjectMissing, {"tCDIOImmedDigSupervisor", tReportID{on ? 357 : 321}});
    if (in->getSize() < sizeof(u32))
        return raise(status, kStatusInconsistent, {"tCDIOImmedDigSupervisor", tReportID{on ? 363 : 327}});
    configure(changeSelection(*in, on, status), on ? lineMode : kLineModeInput, status);
}

// When the redirector gives lines a correlated mode, it takes that mode from all other lines of the port. So
// each such call names all correlated lines of the task, not only the new ones.
void tCDIOImmedDigSupervisor::configure(u32 lines, u32 mode, tStatus2& status) {
    const bool isCorrelated = mode == kLineModeCorrelatedInput || mode == kLineModeCorrelatedOutput;
    correlatedLines_ = isCorrelated ? correlatedLines_ | lines : correlatedLines_ & ~lines;
    redirector_.get()->configureLines(isCorrelated ? correlatedLines_ : lines, mode, status);
}

}  // namespace nSylR100
