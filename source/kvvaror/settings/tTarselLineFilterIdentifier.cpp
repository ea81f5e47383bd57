/*
 * Keeps one filter value per line in a single array, PFI lines at 0 to 15 and trigger lines at 16
 * to 23. setFilter and filters translate a group into a position in that array, while hash,
 * comparison and serialisation run over the whole of it. A line that no call has named holds
 * kNotPartOfThis.
 */
#include "kvvaror/settings/tTarselLineFilterIdentifier.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "kvdiagp/statusHelpers.h"

namespace nSylR100 {

tTarselLineFilterIdentifier::tTarselLineFilterIdentifier() {
    // The array's elements have no defined value before this.
    filters_.fill(kNotPartOfThis);
}

void tTarselLineFilterIdentifier::setDeviceId(const nKvRt100::tGUIDIdentifier& device,
                                              nKvDiag100::tStatus2& status) {
    if (status.code >= 0)
        deviceId_ = device;
}

void tTarselLineFilterIdentifier::setFilter(u32 line, u32 lineGroup, u32 filter,
                                            nKvDiag100::tStatus2& status) {
    // An unknown group is passed over without an error; a line outside its group raises one.
    if (status.code < 0 || lineGroup > nSylP100::kFilteredTriggers)
        return;
    const u32 first = lineGroup == nSylP100::kFilteredPFI ? 0 : kPFILines;
    const u32 count = lineGroup == nSylP100::kFilteredPFI ? kPFILines : kLines - kPFILines;
    if (line >= count) {
        raise(status, kStatusInconsistent);
        return;
    }
    filters_[first + line] = filter;
}

// The pointer leads into this object: 16 values for PFI, 8 for triggers.
const u32* tTarselLineFilterIdentifier::filters(u32 lineGroup, nKvDiag100::tStatus2& status) const {
    if (status.code < 0 || lineGroup > nSylP100::kFilteredTriggers)
        return nullptr;
    return filters_.data() + (lineGroup == nSylP100::kFilteredPFI ? 0 : kPFILines);
}

// The device is left out and position does not count: 1 on any single line gives 5, so equalTo has
// to decide.
u32 tTarselLineFilterIdentifier::getHashCode() const {
    return std::accumulate(filters_.begin(), filters_.end(), u32{0}, std::bit_xor<>());
}

u32 tTarselLineFilterIdentifier::equalTo(const iResourceIdentifier& other) const {
    const auto* same = nKvBroker100::castTo<const tTarselLineFilterIdentifier>(&other);
    return same != nullptr && same->deviceId_.getGUID() == deviceId_.getGUID() && same->filters_ == filters_;
}

std::unique_ptr<nKvBroker100::iCloneable> tTarselLineFilterIdentifier::clone(i32* code) const {
    return nKvBroker100::cloneObject(*this, code);
}

void tTarselLineFilterIdentifier::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    if (hasFailed(code))
        return;
    deviceId_.writeExternal(writer, code);
    for (const u32 filter : filters_)
        writer.writeU32(filter, code);
}

void tTarselLineFilterIdentifier::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    i32 own = 0;
    // Without a caller's code the local one still lets the loop notice a failed read.
    if (code == nullptr)
        code = &own;
    if (hasFailed(code))
        return;
    deviceId_.readExternal(reader, code);
    for (u32& filter : filters_) {
        const u32 value = reader.readU32(code);
        if (hasFailed(code))
            return;
        // Stored only after a good read; after a failure this line and the later ones keep their
        // old values.
        filter = value;
    }
}

}  // namespace nSylR100
