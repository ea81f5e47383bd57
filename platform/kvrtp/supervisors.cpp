#include "kvrtp/supervisors.h"

namespace nKvRt100 {

void tPrimitiveSettings::setRuntimePrimitiveID(u32 primitiveID, nKvDiag100::tStatus2& status) {
    if (status.code >= 0)
        primitiveID_ = primitiveID;
}

u32 tPrimitiveSettings::getRuntimePrimitiveID(nKvDiag100::tStatus2&) const {
    return primitiveID_;
}

void tPrimitiveSettings::writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const {
    writer.writeU32(primitiveID_, code);
}

void tPrimitiveSettings::readExternal(nKvBroker100::iObjectReader& reader, i32* code) {
    primitiveID_ = reader.readU32(code);
}

void tPrimitiveSupervisorMap::add(u32 primitiveID, iPrimitiveSupervisor* supervisor) {
    entries_.push_back({primitiveID, supervisor});
}

iPrimitiveSupervisor* tPrimitiveSupervisorMap::getPrimitiveSupervisor(u32 primitiveID,
                                                                      nKvDiag100::tStatus2& status) {
    if (status.code >= 0)
        for (const tEntry& entry : entries_)
            if (entry.primitiveID == primitiveID)
                return entry.supervisor;
    return nullptr;
}

}  // namespace nKvRt100
