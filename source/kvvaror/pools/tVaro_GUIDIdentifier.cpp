#include "kvvaror/pools/tVaro_GUIDIdentifier.h"

namespace nSylR100 {

using nKvBroker100::castTo;

u32 tVaro_GUIDIdentifier::equalTo(const nKvRt100::iResourceIdentifier& other) const {
    if (auto* resource = castTo<const nKvRt100::tGeneralIdentifier>(&other))
        return resource->getDeviceGUID() == guid_;
    if (auto* device = castTo<const nKvRt100::tGUIDIdentifier>(&other))
        return device->getGUID() == guid_;
    auto* same = castTo<const tVaro_GUIDIdentifier>(&other);
    return same != nullptr && same->guid_ == guid_;
}

std::unique_ptr<nKvBroker100::iCloneable> tVaro_GUIDIdentifier::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

// In the stream the GUID follows a list of extensions, which is always empty.
void tVaro_GUIDIdentifier::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    writer.writeU32(0, code);
    guid_.writeExternal(writer, code);
}

void tVaro_GUIDIdentifier::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    i32 ownCode = code != nullptr ? *code : 0;
    for (u32 left = readCount(reader, &ownCode); left > 0 && !hasFailed(&ownCode); --left)
        reader.readU32(&ownCode);
    guid_.readExternal(reader, &ownCode);
    setCode(code, ownCode);
}

}  // namespace nSylR100
