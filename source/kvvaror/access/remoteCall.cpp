/*
 * Sends one control code to a supervisor on another host through a runtime that lives only for the
 * call.
 */
#include "kvvaror/access/remoteCall.h"

#include "kvvaror/access/tPrivateRuntime.h"

namespace nSylR100 {

void callOnHost(const std::string& hostName, nKvRt100::iPrimitiveSettings& settings,
                std::string_view supervisorName, u32 code, nKvRt100::iControlParameterBlock* in,
                nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status) {
    tPrivateRuntime runtime;
    if (!tryAllocate(&status.code, [&] { runtime.setHostName(hostName); }))
        return;
    const u32 primitiveID = runtime.takePrimitiveID(settings, status);
    runtime.add(settings, supervisorName, status, tPrivateRuntime::kApplicationSide);
    runtime.reserve(status);
    runtime.control(primitiveID, code, in, out, status);
    // Not skipped after an error. If reserve has failed, it has already released the runtime, and
    // this call does nothing.
    runtime.release(status);
}

}  // namespace nSylR100
