#include "kelm/tStoredObject.h"

#include <algorithm>

namespace nKelm100 {

namespace {

i32 deliver(IkelmObject* object, IkelmObject** receiver) {
    if (object != nullptr)
        object->addReference();
    *receiver = object;
    return 0;
}

template <class Grow>
i32 resultOf(Grow grow) {
    return tryAllocate(nullptr, grow) ? 0 : kResultNoMemory;
}

}  // namespace

IkelmObjectEZPtr tStoredObject::create(const IkelmObjectEZPtr& root, tFacts facts) {
    return IkelmObjectEZPtr(new tStoredObject(root, std::move(facts)));
}

std::unique_lock<std::mutex> tStoredObject::look() {
    return std::unique_lock(getRoot().mutex_);
}

std::unique_lock<std::mutex> tStoredObject::change() {
    auto lock = look();
    ++getRoot().changeCount_;
    return lock;
}

void tStoredObject::append(u32 listID, const IkelmObjectEZPtr& object) {
    const auto changing = change();
    facts_.lists[listID].push_back(object);
}

u32 tStoredObject::addReference() {
    return ++references_;
}

u32 tStoredObject::release() {
    const u32 left = --references_;
    if (left == 0)
        delete this;
    return left;
}

i32 tStoredObject::setBytes(u32 length, const void* bytes) {
    const auto changing = change();
    if (!facts_.bytes)
        return kResultNotFound;
    if (bytes == nullptr && length != 0)
        return kResultFailure;
    const u8* const first = static_cast<const u8*>(bytes);
    return resultOf([&] { facts_.bytes = std::vector<u8>(first, first + length); });
}

i32 tStoredObject::commitChanges(u32, IkelmObject** object) {
    const auto changing = change();
    return deliver(this, object);
}

i32 tStoredObject::getU32Property(u32 id, u32* value) {
    const auto looking = look();
    const auto found = facts_.numbers.find(id);
    *value = found != facts_.numbers.end() ? found->second : 0;
    return found != facts_.numbers.end() ? 0 : kResultNotFound;
}

i32 tStoredObject::getObjectProperty(u32 id, IkelmObject** object) {
    const auto looking = look();
    const auto found = facts_.objects.find(id);
    return deliver(found != facts_.objects.end() ? found->second.get() : nullptr, object);
}

i32 tStoredObject::setU32Property(u32 id, u32 value) {
    const auto changing = change();
    return resultOf([&] { facts_.numbers[id] = value; });
}

i32 tStoredObject::getTextProperty(u32 id, std::u16string* value) {
    const auto looking = look();
    value->clear();
    const auto found = facts_.texts.find(id);
    return found != facts_.texts.end() ? resultOf([&] { *value = found->second; }) : kResultNotFound;
}

i32 tStoredObject::getListedObject(u32 id, u32 index, IkelmObject** object) {
    const auto looking = look();
    const auto list = facts_.lists.find(id);
    const bool isListed = list != facts_.lists.end() && index < list->second.size();
    return deliver(isListed ? list->second[index].get() : nullptr, object);
}

i32 tStoredObject::readBytes(u32 count, void* buffer, u32* bytesRead) {
    const auto looking = look();
    *bytesRead = 0;
    if (!facts_.bytes)
        return kResultNotFound;
    *bytesRead = static_cast<u32>(facts_.bytes->size());
    if (buffer != nullptr) {
        *bytesRead = std::min(*bytesRead, count);
        std::copy_n(facts_.bytes->begin(), *bytesRead, static_cast<u8*>(buffer));
    }
    return 0;
}

// Class and GUID never change: they need no lock.
i32 tStoredObject::isOfClass(const nKvBroker100::tGUID& classID, u32* matches) {
    *matches = facts_.classID == classID;
    return 0;
}

i32 tStoredObject::getGUID(nKvBroker100::tGUID* guid) {
    *guid = facts_.guid.value_or(nKvBroker100::tGUID());
    return facts_.guid ? 0 : kResultNotFound;
}

i32 tStoredObject::getStorage(IkelmObject** storage) {
    return deliver(&getRoot(), storage);
}

i32 tStoredObject::openObject(const nKvBroker100::tGUID& guid, IkelmObject** object) {
    const auto looking = look();
    deliver(getRoot().find(guid), object);
    return *object != nullptr ? 0 : kResultNotFound;
}

u32 tStoredObject::getChangeCount() {
    const auto looking = look();
    return getRoot().changeCount_;
}

// Downwards only: an entry's link to its board is not followed.
tStoredObject* tStoredObject::find(const nKvBroker100::tGUID& guid) {
    if (facts_.guid == guid)
        return this;
    for (const auto& [id, list] : facts_.lists)
        for (const IkelmObjectEZPtr& listed : list)
            if (tStoredObject* const found = of(listed).find(guid))
                return found;
    const auto accessory = facts_.objects.find(kAccessory);
    return accessory != facts_.objects.end() ? of(accessory->second).find(guid) : nullptr;
}

}  // namespace nKelm100
