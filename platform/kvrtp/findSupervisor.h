#pragma once

#include "kvdiagp/statusHelpers.h"
#include "kvrtp/supervisors.h"

namespace nKvRt100 {

// The supervisor of this id as a T; any other gives kStatusWrongClass.
template <class T>
T* findSupervisor(iPrimitiveSupervisorMap& map, u32 primitiveID, nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    T* const found = nKvBroker100::castTo<T>(map.getPrimitiveSupervisor(primitiveID, status));
    if (found == nullptr)
        raise(status, kStatusWrongClass);
    return found;
}

}  // namespace nKvRt100
