#include "kelm/kelm.h"

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

namespace {

// The steps that all operations of the handle share. `operation` answers the store's result.
template <class Operation>
void callStore(IkelmObject* object, tStatus2& status, Operation operation) {
    if (object == nullptr)
        setCode(&status.code, kStatusObjectMissing);
    if (status.code < 0)
        return;
    const i32 result = operation(*object);
    if (result < 0)
        status.code = mapConfigStoreError(result);
}

// The same for an operation whose last argument receives an answer.
template <class Answer, class... Parameters, class... Arguments>
Answer askStore(IkelmObject* object, tStatus2& status, i32 (IkelmObject::*operation)(Parameters...),
                const Arguments&... arguments) {
    Answer answer{};
    callStore(object, status, [&](IkelmObject& asked) { return (asked.*operation)(arguments..., &answer); });
    return answer;
}

}  // namespace

i32 mapConfigStoreError(i32 result) {
    if (result == nKelm100::kResultNoMemory)
        return kStatusNoMemory;
    return result == nKelm100::kResultNotFound ? kStatusNotInStore : result;
}

tGUID IkelmObjectEZPtr::getGUID(tStatus2& status) const {
    return askStore<tGUID>(object_, status, &IkelmObject::getGUID);
}

IkelmObjectEZPtr IkelmObjectEZPtr::queryObject(tStatus2& status) const {
    return adopt(askStore<IkelmObject*>(object_, status, &IkelmObject::getStorage));
}

IkelmObjectEZPtr IkelmObjectEZPtr::openObject(const tGUID& guid, tStatus2& status) const {
    return adopt(askStore<IkelmObject*>(object_, status, &IkelmObject::openObject, guid));
}

u32 IkelmObjectEZPtr::getU32Property(u32 id, tStatus2& status) const {
    return askStore<u32>(object_, status, &IkelmObject::getU32Property, id);
}

void IkelmObjectEZPtr::setU32Property(u32 id, u32 value, tStatus2& status) const {
    callStore(object_, status, [&](IkelmObject& object) { return object.setU32Property(id, value); });
}

std::u16string IkelmObjectEZPtr::getTextProperty(u32 id, tStatus2& status) const {
    return askStore<std::u16string>(object_, status, &IkelmObject::getTextProperty, id);
}

IkelmObjectEZPtr IkelmObjectEZPtr::getObjectProperty(u32 id, tStatus2& status) const {
    return adopt(askStore<IkelmObject*>(object_, status, &IkelmObject::getObjectProperty, id));
}

std::vector<IkelmObjectEZPtr> IkelmObjectEZPtr::getObjectList(u32 id, tStatus2& status) const {
    std::vector<IkelmObjectEZPtr> list;
    for (u32 index = 0;; ++index) {
        auto next = adopt(askStore<IkelmObject*>(object_, status, &IkelmObject::getListedObject, id, index));
        if (!next || !tryAllocate(&status.code, [&] { list.push_back(std::move(next)); }))
            break;
    }
    if (status.code < 0)
        list.clear();
    return list;
}

u32 IkelmObjectEZPtr::isOfClass(const tGUID& classID, tStatus2& status) const {
    return askStore<u32>(object_, status, &IkelmObject::isOfClass, classID);
}

void IkelmObjectEZPtr::writeBytes(u32 length, const void* bytes, tStatus2& status) const {
    callStore(object_, status, [&](IkelmObject& object) { return object.setBytes(length, bytes); });
}

u32 IkelmObjectEZPtr::readBytes(u32 count, void* buffer, tStatus2& status) const {
    return askStore<u32>(object_, status, &IkelmObject::readBytes, count, buffer);
}

IkelmObjectEZPtr IkelmObjectEZPtr::commitChanges(u32 argument, tStatus2& status) const {
    return adopt(askStore<IkelmObject*>(object_, status, &IkelmObject::commitChanges, argument));
}
