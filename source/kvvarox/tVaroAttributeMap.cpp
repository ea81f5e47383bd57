/*
 * Keeps one slot for each id of a hash, null until an attribute registers for it. initialize must
 * come before any registration, because it sizes the slots and supplies the owner that
 * registerAttribute passes on. Lookups go through findSlot, exports follow the order of the hash,
 * and the compile steps walk the slots directly.
 */
#include "kvvarox/tVaroAttributeMap.h"

namespace nSylX100 {

void tVaroAttributeMap::initialize(iTaskFacade* owner, const iAttributeHash& hash, tStatus2& status) {
    // The hash is stored only after the slots exist, so if the first initialize fails, findSlot
    // still finds nothing instead of indexing an empty vector.
    if (!tryAllocate(&status.code, [&] { slots_.assign(hash.size(), nullptr); }))
        return;
    owner_ = owner;
    hash_ = &hash;
}

void tVaroAttributeMap::reset(tStatus2&) {
    // The vector keeps its size, so the indexes from the hash stay valid.
    std::ranges::fill(slots_, nullptr);
}

// Gives the address of the slot, so that registerAttribute can tell an unknown id (null) from a
// free slot (a pointer to null).
tAttributeBase** tVaroAttributeMap::findSlot(i32 id) {
    const i32 slot = hash_ != nullptr ? hash_->index(id) : iAttributeHash::kNotFound;
    return slot != iAttributeHash::kNotFound ? &slots_[slot] : nullptr;
}

void tVaroAttributeMap::registerAttribute(tAttributeBase& attribute, tStatus2& status) {
    if (status.code < 0)
        return;
    attribute.setOwner(owner_);
    tAttributeBase** const slot = findSlot(attribute.getID());
    if (slot == nullptr)
        return raise(status, kStatusInconsistent, {"tVaroAttributeMap", tReportID{76}});
    if (*slot != nullptr)
        return raise(status, kStatusInconsistent, {"tVaroAttributeMap", tReportID{80}});
    *slot = &attribute;
}

void tVaroAttributeMap::registerAttributes(std::initializer_list<tAttributeBase*> attributes,
                                           tStatus2& status) {
    // After the first failure registerAttribute returns at once for the rest, but those already
    // entered stay.
    for (tAttributeBase* attribute : attributes)
        registerAttribute(*attribute, status);
}

iAttribute* tVaroAttributeMap::getAttributePtr(i32 id, const tName&, tStatus2& status) {
    return getAttributePtr(id, status);
}

iAttribute* tVaroAttributeMap::getAttributePtr(i32 id, tStatus2& status) {
    tAttributeBase** const slot = findSlot(id);
    // Null can mean an unknown id, an id without an attribute, or a status that has failed
    // already.
    return slot != nullptr && status.code >= 0 ? *slot : nullptr;
}

void tVaroAttributeMap::exportAttributes(iObjectWriter& writer, tStatus2& status) {
    if (hash_ == nullptr)
        return;
    for (const i32 id : *hash_)
        if (const iAttribute* attribute = getAttributePtr(id, status))
            attribute->exportUserDesiredValue(writer, status);
}

void tVaroAttributeMap::forgetCoercions(tStatus2& status) {
    for (tAttributeBase* attribute : slots_)
        if (attribute != nullptr)
            attribute->forgetCoercion(status);
}

void tVaroAttributeMap::markAllVerified(tStatus2& status) {
    for (tAttributeBase* attribute : slots_)
        if (attribute != nullptr)
            attribute->markVerified(status);
}

}  // namespace nSylX100
