#include "kvdigrp/immediateDigital.h"

#include <bit>

#include "kvtaskp/tReport.h"

namespace nKvDigR110 {

using namespace nKvDigP100;
using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;
using nKvRt100::tResourcePool;

void tImmedDigSup::initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* facade,
                              tStatus2& status) {
    if (status.code < 0)
        return;
    runtime = facade;
    deploy(settings, status);
    if (status.code >= 0)
        state = kInitialized;
}

// Every reservation, a derived one too, is given back under the settings by which it was taken.
void tImmedDigSup::deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) {
    if (status.code < 0)
        return;
    const auto* const block = nKvBroker100::castTo<const tImmedDigSettings>(&settings);
    if (block == nullptr)
        return raise(status, kStatusWrongClass);
    const bool isReservedAnew =
        linePrimitive != nullptr && (block->getPrimitiveIdentifier() != identifier_ ||
                                     block->getLineMask() != lineMask || block->getBypass() != bypass);
    if (isReservedAnew)
        releaseResource(status);
    take(*block, status);
    if (isReservedAnew)
        reserveResource(status);
}

void tImmedDigSup::take(const tImmedDigSettings& settings, tStatus2& status) {
    if (!tryAllocate(&status.code, [&] { identifier_ = settings.getPrimitiveIdentifier(); }))
        return;
    deviceIdentifier.setGUID(identifier_.getDeviceGUID(), status);
    lineMask = settings.getLineMask();
    selectedLineMask = settings.getSelectedLineMask() & lineMask;
    lineMode = settings.getLineMode();
    initialWriteMask = settings.getInitialWriteMask();
    overrideMask = settings.getOverrideMask();
    overrideValues = settings.getOverrideValues();
    bypass = settings.getBypass();
}

void tImmedDigSup::reserveResource(tStatus2& status) {
    if (status.code < 0)
        return;
    heldLines_ = nKvRt100::tMaskedIdentifier(lineMask);
    identifier_.setNextIdentifier(bypass != 0 ? nullptr : &heldLines_);
    nKvRt100::iResourcePool* const pool =
        tResourcePool::instance(status)->reserveResource(identifier_, runtime, status);
    if (pool == nullptr)
        return nameHeldLines(status);
    const auto* const typed = nKvBroker100::castTo<nKvRt120::iTypeSafeResource<iImmedDigPrim*>>(pool);
    if (typed == nullptr || typed->resource == nullptr) {
        raise(status, typed == nullptr ? kStatusWrongClass : kStatusNoLinePrimitive);
        return releaseLines(status);
    }
    linePrimitive = typed->resource;
    state = kReserved;
}

// The pool tells the lines that are held as a mask. In their names a port has eight lines, and those of a
// longer one go on in the next.
void tImmedDigSup::nameHeldLines(tStatus2& status) const {
    constexpr u32 kLinesOfAPort = 8;
    const auto* const report =
        nKvBroker100::castTo<const nKvDiag100::tStatus2Description>(status.getDescription());
    const auto* const held =
        report != nullptr
            ? report->findReportItem<nKvDiag100::tIntrinsicTypeReportable<u32>>(nKvDiag100::kItemValue)
            : nullptr;
    if (held == nullptr)
        return;
    tryAllocate(nullptr, [&] {
        std::vector<std::u16string> names;
        for (u32 lines = held->getValues().front(); lines != 0; lines &= lines - 1) {
            const u32 line = std::countr_zero(lines);
            std::u16string& name = names.emplace_back(u"port0/line0");
            name[4] += static_cast<char16_t>(identifier_.getNumber() + line / kLinesOfAPort);
            name.back() += static_cast<char16_t>(line % kLinesOfAPort);
        }
        status.setDescription(nKvExpert200::tReport()
                                  .device(identifier_.getDeviceGUID())
                                  .add(nKvDiag100::kItemPhysicalChannel, names));
    });
}

void tImmedDigSup::releaseResource(tStatus2& status) {
    if (std::exchange(linePrimitive, nullptr) == nullptr)
        return;
    releaseLines(status);
    state = kInitialized;
}

void tImmedDigSup::releaseLines(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) {
        tResourcePool::instance(own)->releaseResource(identifier_, runtime, own);
    });
}

void tImmedDigSup::control(u32 code, iControlParameterBlock* in, iControlParameterBlock*, tStatus2& status) {
    if (linePrimitive == nullptr)
        raise(status, kStatusNoLinePrimitive);
    if (status.code < 0)
        return;
    switch (code) {
        case nKvRt100::kControlCommit: return commit(status);
        case nKvRt100::kControlUncommit: state = kReserved; return;
        case nKvDigR100::kControlDeselectLines: return select(in, false, status);
        case nKvDigR100::kControlSelectLines: return select(in, true, status);
        default: return raise(status, kStatusNotSupported);
    }
}

void tImmedDigSup::commitCancel(tStatus2&) {
    if (state == kCommitted)
        state = kReserved;
}

iImmedDigPrim* tImmedDigSup::getImmedDigPrim(tStatus2& status) {
    return status.code >= 0 ? linePrimitive : nullptr;
}

// Outputs have their levels before they drive, so no pin changes.
void tImmedDigSup::commit(tStatus2& status) {
    if (bypass == 0) {
        if (lineMode != kLineModeInput && lineMode != kLineModeOutput)
            return raise(status, kStatusInconsistent);
        configure(lineMask & ~selectedLineMask, kLineModeInput, status);
        if (lineMode == kLineModeOutput) {
            if ((lineMask & initialWriteMask) != 0)
                linePrimitive->write(lineMask & initialWriteMask, readInitialLevels(status), status);
            configure(selectedLineMask, kLineModeOutput, status);
        }
    }
    if (status.code >= 0)
        state = kCommitted;
}

u32 tImmedDigSup::readInitialLevels(tStatus2& status) {
    u32 levels = 0;
    linePrimitive->read(lineMask, levels, status);
    return (levels & ~overrideMask) | (overrideValues & overrideMask);
}

void tImmedDigSup::select(iControlParameterBlock* in, bool on, tStatus2& status) {
    if (in == nullptr)
        return raise(status, kStatusObjectMissing);
    if (in->getSize() < sizeof(u32))
        return raise(status, kStatusInconsistent);
    configure(changeSelection(*in, on, status), on ? lineMode : kLineModeInput, status);
}

u32 tImmedDigSup::changeSelection(iControlParameterBlock& in, bool on, tStatus2& status) {
    const u32 lines = nKvRt100::tDelegatingControlParameterBlock(in).readU32(&status.code) & lineMask;
    selectedLineMask = on ? selectedLineMask | lines : selectedLineMask & ~lines;
    return lines;
}

void tImmedDigSup::configure(u32 lines, u32 mode, tStatus2& status) {
    if (lines != 0)
        linePrimitive->configureLines(lines, mode, status);
}

}  // namespace nKvDigR110
