#include "kvvaror/dio/tPCITarselChangeDetectionPrim.h"

namespace nSylR100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;
using nSylRLP100::kChangeDetectionSource;

tPCITarselChangeDetectionPrim::~tPCITarselChangeDetectionPrim() {
    nKvDiag100::runDropped([this](tStatus2& own) { unlink(own); });
}

void tPCITarselChangeDetectionPrim::initialize(
    nSylRLP100::tTarselInterruptDispatcher& dispatcher, const nKvBroker100::tGUID& device,
    std::span<const std::unique_ptr<nSylP100::tImmedDigLatchingPrim>> ports,
    const nSylP100::tDeviceInfo& info, tStatus2& status) {
    dispatcher_ = &dispatcher;
    tChangeDetectionPrim::initialize(dispatcher.getMap().getBus(), device, ports, info, status);
}

void tPCITarselChangeDetectionPrim::attach(tStatus2& status) {
    dispatcher_->attachHandler(kChangeDetectionSource, this, this, status);
    dispatcher_->getMap().writeDirect(kChangeOverflowAcknowledge, nKvDigP100::kAllLines, &status);
}

void tPCITarselChangeDetectionPrim::detach(tStatus2& status) {
    dispatcher_->detachHandler(kChangeDetectionSource, status);
}

void tPCITarselChangeDetectionPrim::setEdges(u32 rising, u32 falling, tStatus2& status) {
    dispatcher_->getMap().writeRegister(kRisingEdgeLines, rising, &status);
    dispatcher_->getMap().writeRegister(kFallingEdgeLines, falling, &status);
}

void tPCITarselChangeDetectionPrim::enable(u32 lines, tStatus2& status) {
    dispatcher_->getMap().writeDirect(kChangeAcknowledge, nKvDigP100::kAllLines, &status);
    dispatcher_->getMap().writeDirect(kChangeOverflowAcknowledge, nKvDigP100::kAllLines, &status);
    dispatcher_->enableChangeDetection(lines, status);
}

void tPCITarselChangeDetectionPrim::disable(tStatus2& status) {
    dispatcher_->disableSource(kChangeDetectionSource, status);
}

// The interrupt dispatcher has already acknowledged the change. The shadow tells whether the board had lost
// another one by then.
u32 tPCITarselChangeDetectionPrim::handlePrimary() {
    using nKvRtkit100::kHandled, nKvRtkit100::kSecondaryWanted;
    return onChange(dispatcher_->getMap().getRegister(kChangeOverflow, nullptr) != 0) ? kSecondaryWanted
                                                                                      : kHandled;
}

}  // namespace nSylR100
