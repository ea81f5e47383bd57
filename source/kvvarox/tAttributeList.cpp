/*
 * Holds borrowed attribute pointers in one vector whose first exportedCount_ entries are the
 * exported ones, in export order. Exporting stops after that front part; lookups, owner setting
 * and the compile steps walk the whole vector.
 */
#include "kvvarox/tAttributeList.h"

namespace nSylX100 {

tAttributeList::tAttributeList(tMembers exported, tMembers others)
    : attributes_(exported), exportedCount_(exported.size()) {
    attributes_.insert(attributes_.end(), others);
}

void tAttributeList::addFirst(tAttributeBase& exported, tStatus2& status) {
    // The count grows only once the insertion has succeeded, so the front part never takes in an
    // attribute that is not exported.
    if (tryAllocate(&status.code, [&] { attributes_.insert(attributes_.begin(), &exported); }))
        ++exportedCount_;
}

void tAttributeList::setOwner(iTaskFacade* task) {
    for (tAttributeBase* attribute : attributes_)
        attribute->setOwner(task);
}

iAttribute* tAttributeList::getAttributePtr(i32 id, const tName&, tStatus2& status) {
    return getAttributePtr(id, status);
}

iAttribute* tAttributeList::getAttributePtr(i32 id, tStatus2& status) {
    // A negative status hides a listed attribute too; an unknown id gives null without raising an
    // error.
    for (tAttributeBase* attribute : attributes_)
        if (attribute->getID() == id && status.code >= 0)
            return attribute;
    return nullptr;
}

void tAttributeList::exportAttributes(iObjectWriter& writer, tStatus2& status) const {
    for (const tAttributeBase* attribute : std::span(attributes_).first(exportedCount_))
        attribute->exportUserDesiredValue(writer, status);
}

void tAttributeList::forgetCoercions(tStatus2& status) {
    for (tAttributeBase* attribute : attributes_)
        attribute->forgetCoercion(status);
}

void tAttributeList::markAllVerified(tStatus2& status) {
    for (tAttributeBase* attribute : attributes_)
        attribute->markVerified(status);
}

}  // namespace nSylX100
