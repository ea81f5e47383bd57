#include "kvrtp/identifiers.h"

#include <functional>

namespace nKvRt100 {

namespace {

template <class T>
void setValue(T& target, const T& value, const nKvDiag100::tStatus2& status) {
    if (status.code >= 0)
        target = value;
}

void setText(std::string& target, std::string_view text, nKvDiag100::tStatus2& status) {
    std::string copy;
    if (tryAllocate(&status.code, [&] { copy = text; }))
        target = std::move(copy);
}

}  // namespace

iResourceIdentifier* iResourceIdentifier::getNextIdentifier() const {
    return next_.identifier;
}

void iResourceIdentifier::setNextIdentifier(iResourceIdentifier* next) {
    next_.identifier = next;
}

tGUIDIdentifier::tGUIDIdentifier(const nKvBroker100::tGUID& guid) : guid_(guid) {}

tGeneralIdentifier::tGeneralIdentifier(const nKvBroker100::tGUID& device, std::string_view name, u32 number)
    : device_(device), name_(name), number_(number) {}

tStringIdentifier::tStringIdentifier(std::string_view name) : name_(name) {}

tNumberIdentifier::tNumberIdentifier(u32 number) : number_(number) {}

tMaskedIdentifier::tMaskedIdentifier(u32 mask) : mask_(mask) {}

void tGUIDIdentifier::setGUID(const nKvBroker100::tGUID& guid, nKvDiag100::tStatus2& status) {
    setValue(guid_, guid, status);
}

u32 tGUIDIdentifier::equalTo(const iResourceIdentifier& other) const {
    if (const auto* device = nKvBroker100::castTo<const tGUIDIdentifier>(&other))
        return *this == *device;
    if (const auto* resource = nKvBroker100::castTo<const tGeneralIdentifier>(&other))
        return guid_ == resource->getDeviceGUID();
    return other.equalTo(*this);
}

void tGeneralIdentifier::setName(std::string_view name, nKvDiag100::tStatus2& status) {
    setText(name_, name, status);
}

void tGeneralIdentifier::setNumber(u32 number, nKvDiag100::tStatus2& status) {
    setValue(number_, number, status);
}

u32 tStringIdentifier::getHashCode() const {
    return static_cast<u32>(std::hash<std::string>{}(name_));
}

u32 tMaskedIdentifier::equalTo(const iResourceIdentifier& other) const {
    return typeid(*this) == typeid(other) && tListedIdentifier::equalTo(other);
}

}  // namespace nKvRt100
