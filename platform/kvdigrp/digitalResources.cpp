/*
 * Compares, copies and stores the identifiers that name lines, and grants lines as bits of one
 * mask. A request is a chain of identifiers, and the first masked one in it names the lines.
 * Release must name the same lines as reserve did, since the strategy does not record who holds
 * what.
 */
#include "kvdigrp/digitalResources.h"

#include "kvtaskp/tReport.h"

namespace nKvDigR100 {

u32 tCNDXMaskedIdentifier::equalTo(const iResourceIdentifier& other) const {
    const auto* const same = nKvBroker100::castTo<const tCNDXMaskedIdentifier>(&other);
    return same != nullptr && same->getMask() == getMask() && same->lineSet_ == lineSet_;
}

std::unique_ptr<nKvBroker100::iCloneable> tCNDXMaskedIdentifier::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

void tCNDXMaskedIdentifier::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    // The base part comes first here and in readExternal; both must keep the same order.
    tMaskedIdentifier::writeExternal(writer, code);
    writer.writeU32(lineSet_, code);
}

void tCNDXMaskedIdentifier::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    tMaskedIdentifier::readExternal(reader, code);
    lineSet_ = reader.readU32(code);
}

}  // namespace nKvDigR100

namespace nKvDigR110 {

using nKvDiag100::tStatus2;
using nKvRt100::iResourceIdentifier;

namespace {

u32 getWantedLines(const iResourceIdentifier* identifier) {
    for (; identifier != nullptr; identifier = identifier->getNextIdentifier()) {
        if (const auto* const masked = nKvBroker100::castTo<const nKvRt100::tMaskedIdentifier>(identifier))
            return masked->getMask();
    }
    return 0;
}

}  // namespace

u32 tDigMaskedReservationStrategy::reserve(iResourceIdentifier* identifier, tStatus2& status) {
    const u32 lines = getWantedLines(identifier);
    if (const u32 taken = lines & heldLines; taken != 0)
        raise(status, kStatusHeldByOther, nKvExpert200::tReport().add(nKvDiag100::kItemValue, taken));
    if (status.code < 0)
        return 0;
    heldLines |= lines;
    openHolders += lines == 0;
    return 1;
}

void tDigMaskedReservationStrategy::release(iResourceIdentifier* identifier, tStatus2&) {
    const u32 lines = getWantedLines(identifier);
    heldLines &= ~lines;
    // Without the second condition a surplus release would wrap the count to 0xFFFFFFFF.
    openHolders -= lines == 0 && openHolders != 0;
}

u32 tCNDXImmedDigResource::reserve(iResourceIdentifier* identifier, tStatus2& status) {
    if (status.code < 0)
        return 0;
    // The refusal has a status of its own so that the device can be added before the caller's
    // status takes it over. An error in adding it is dropped, and the refusal stands.
    tStatus2 refusal, building;
    if (tImmedDigResource::reserve(identifier, refusal) != 0)
        return 1;
    if (auto* const report = nKvBroker100::castTo<nKvDiag100::tStatus2Description>(refusal.getDescription()))
        report->addReportItem(nKvDiag100::kItemDevice, nKvDiag100::tGUIDReportable(device_), building);
    status.mergeStatus(refusal);
    return 0;
}

}  // namespace nKvDigR110
