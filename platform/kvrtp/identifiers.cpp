#include "kvrtp/identifiers.h"

#include <functional>

namespace nKvRt100 {

namespace {

void setText(std::string& target, std::string_view text, nKvDiag100::tStatus2& status) {
    std::string copy;
    if (tryAllocate(&status.code, [&] { copy = text; }))
        target = std::move(copy);
}

template <class T>
void setValue(T& target, const T& value, const nKvDiag100::tStatus2& status) {
    if (status.code >= 0)
        target = value;
}

// Whether the other identifier is of this class and equal in value.
template <class T>
u32 isSame(const T& own, const iResourceIdentifier& other) {
    const auto* same = nKvBroker100::castTo<const T>(&other);
    return same != nullptr && own == *same;
}

}  // namespace

iResourceIdentifier* iResourceIdentifier::getNextIdentifier() const {
    return next_.identifier;
}

void iResourceIdentifier::setNextIdentifier(iResourceIdentifier* next) {
    next_.identifier = next;
}

tGUIDIdentifier::tGUIDIdentifier(const nKvBroker100::tGUID& guid) : guid_(guid) {}

const nKvBroker100::tGUID& tGUIDIdentifier::getGUID() const {
    return guid_;
}

void tGUIDIdentifier::setGUID(const nKvBroker100::tGUID& guid, nKvDiag100::tStatus2& status) {
    setValue(guid_, guid, status);
}

bool tGUIDIdentifier::operator==(const tGUIDIdentifier& other) const {
    return guid_ == other.guid_;
}

u32 tGUIDIdentifier::getHashCode() const {
    return guid_.getHashCode();
}

u32 tGUIDIdentifier::equalTo(const iResourceIdentifier& other) const {
    if (const auto* device = nKvBroker100::castTo<const tGUIDIdentifier>(&other))
        return *this == *device;
    if (const auto* resource = nKvBroker100::castTo<const tGeneralIdentifier>(&other))
        return guid_ == resource->getDeviceGUID();
    return other.equalTo(*this);
}

std::unique_ptr<nKvBroker100::iCloneable> tGUIDIdentifier::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

void tGUIDIdentifier::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    guid_.writeExternal(writer, code);
}

void tGUIDIdentifier::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    guid_.readExternal(reader, code);
}

tGeneralIdentifier::tGeneralIdentifier(const nKvBroker100::tGUID& device, std::string_view name, u32 number)
    : device_(device), name_(name), number_(number) {}

const nKvBroker100::tGUID& tGeneralIdentifier::getDeviceGUID() const {
    return device_;
}

const std::string& tGeneralIdentifier::getName() const {
    return name_;
}

u32 tGeneralIdentifier::getNumber() const {
    return number_;
}

void tGeneralIdentifier::setDeviceGUID(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status) {
    setValue(device_, device, status);
}

void tGeneralIdentifier::setGUIDIdentifier(const tGUIDIdentifier& device, nKvDiag100::tStatus2& status) {
    setValue(device_, device.getGUID(), status);
}

void tGeneralIdentifier::setName(std::string_view name, nKvDiag100::tStatus2& status) {
    setText(name_, name, status);
}

void tGeneralIdentifier::setNumber(u32 number, nKvDiag100::tStatus2& status) {
    setValue(number_, number, status);
}

bool tGeneralIdentifier::operator==(const tGeneralIdentifier& other) const {
    return number_ == other.number_ && device_ == other.device_ && name_ == other.name_;
}

u32 tGeneralIdentifier::getHashCode() const {
    return device_.getHashCode();
}

u32 tGeneralIdentifier::equalTo(const iResourceIdentifier& other) const {
    return isSame(*this, other);
}

std::unique_ptr<nKvBroker100::iCloneable> tGeneralIdentifier::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

void tGeneralIdentifier::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    device_.writeExternal(writer, code);
    writer.writeString(name_, code);
    writer.writeU32(number_, code);
}

void tGeneralIdentifier::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    device_.readExternal(reader, code);
    name_ = reader.readString(code);
    number_ = reader.readU32(code);
}

tStringIdentifier::tStringIdentifier(std::string_view name) : name_(name) {}

const std::string& tStringIdentifier::getName() const {
    return name_;
}

void tStringIdentifier::setName(std::string_view name, nKvDiag100::tStatus2& status) {
    setText(name_, name, status);
}

bool tStringIdentifier::operator==(const tStringIdentifier& other) const {
    return name_ == other.name_;
}

u32 tStringIdentifier::getHashCode() const {
    return static_cast<u32>(std::hash<std::string>{}(name_));
}

u32 tStringIdentifier::equalTo(const iResourceIdentifier& other) const {
    return isSame(*this, other);
}

std::unique_ptr<nKvBroker100::iCloneable> tStringIdentifier::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

void tStringIdentifier::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    writer.writeString(name_, code);
}

void tStringIdentifier::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    name_ = reader.readString(code);
}

tNumberIdentifier::tNumberIdentifier(u32 number) : number_(number) {}

u32 tNumberIdentifier::getNumber() const {
    return number_;
}

void tNumberIdentifier::setNumber(u32 number, nKvDiag100::tStatus2& status) {
    setValue(number_, number, status);
}

bool tNumberIdentifier::operator==(const tNumberIdentifier& other) const {
    return number_ == other.number_;
}

u32 tNumberIdentifier::getHashCode() const {
    return number_;
}

u32 tNumberIdentifier::equalTo(const iResourceIdentifier& other) const {
    return isSame(*this, other);
}

std::unique_ptr<nKvBroker100::iCloneable> tNumberIdentifier::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

void tNumberIdentifier::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    writer.writeU32(number_, code);
}

void tNumberIdentifier::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    number_ = reader.readU32(code);
}

tMaskedIdentifier::tMaskedIdentifier(u32 mask) : mask_(mask) {}

u32 tMaskedIdentifier::getMask() const {
    return mask_;
}

void tMaskedIdentifier::setMask(u32 mask, nKvDiag100::tStatus2& status) {
    setValue(mask_, mask, status);
}

bool tMaskedIdentifier::operator==(const tMaskedIdentifier& other) const {
    return typeid(*this) == typeid(other) && mask_ == other.mask_;
}

u32 tMaskedIdentifier::getHashCode() const {
    return mask_;
}

u32 tMaskedIdentifier::equalTo(const iResourceIdentifier& other) const {
    return isSame(*this, other);
}

std::unique_ptr<nKvBroker100::iCloneable> tMaskedIdentifier::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

void tMaskedIdentifier::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    writer.writeU32(mask_, code);
}

void tMaskedIdentifier::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    mask_ = reader.readU32(code);
}

}  // namespace nKvRt100
