#include "kvvaror/dio/tChangeDetectionSup.h"

#include "kvrtkit/tParameterBlockValidateHelper.h"

namespace nSylR100 {

nKvStream100::iInputStream* tChangeDetectionSup::getInputStream(tStatus2& status) {
    return status.code >= 0 ? getPrimitive() : nullptr;
}

void tChangeDetectionSup::applySettings(tChangeDetectionPrim& primitive, tStatus2& status) {
    primitive.words = {.risingLines = settings_.risingLines,
                       .fallingLines = settings_.fallingLines,
                       .isStream = settings_.changeDetectionMode == tChangeDetectionMode::kStream,
                       .sampleWidth = settings_.sampleWidth};
    events_.want(primitive.words.isStream && primitive.getDeviceInfo().simulated == 0,
                 events_.kNoErrorEvents);
    events_.reserve(status);
}

// If the caller's block has no room for the answer, a lost change is reported at the next call.
bool tChangeDetectionSup::controlOwn(u32 code, iControlParameterBlock*, iControlParameterBlock* out,
                                     tStatus2& status) {
    if (code != kControlTakeMissedChange)
        return false;
    nKvRtkit100::tParameterBlockValidateHelper::checkPresent(out, status);
    if (status.code < 0)
        return true;
    i32 access = 0;
    out->writeU32(out->getSize() >= sizeof(u32) && getPrimitive()->takeMissedChange(), &access);
    nKvRtkit100::tParameterBlockValidateHelper::checkReadStatus(access, status);
    return true;
}

void tChangeDetectionSup::tPartners::link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) {
    const auto find = [&]<class Supervisor>(Supervisor*& found, u32 id) {
        found = id != kNoPrimitiveID ? nKvRt100::findSupervisor<Supervisor>(map, id, status) : nullptr;
    };
    find(reader_, owner_.settings_.digitalInputSupervisorID);
    find(dmaTap_, owner_.settings_.dmaTapSupervisorID);
    find(timedLoop_, owner_.settings_.schedulerActionID);
    undoOnError(status, [this](tStatus2& own) { unlink(own); });
}

void tChangeDetectionSup::tPartners::linkResource(tStatus2& status) {
    tChangeDetectionPrim* const primitive = owner_.getPrimitive(status);
    if (primitive == nullptr)
        return;
    primitive->link({.reader = reader_ != nullptr ? reader_->getReadablePrim(status) : nullptr,
                     .dmaTap = dmaTap_ != nullptr ? dmaTap_->getDMATap() : nullptr,
                     .action = timedLoop_ != nullptr ? timedLoop_->getSchedulerAction(status) : nullptr,
                     .events = owner_.events_.getStream()},
                    status);
}

void tChangeDetectionSup::tPartners::unlinkResource(tStatus2& status) {
    if (owner_.getPrimitive() != nullptr)
        owner_.getPrimitive()->unlink(status);
}

void tChangeDetectionSup::tPartners::unlink(tStatus2&) {
    reader_ = nullptr;
    dmaTap_ = nullptr;
    timedLoop_ = nullptr;
}

}  // namespace nSylR100
