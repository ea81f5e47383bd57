#pragma once

#include <utility>

#include "kvdiagp/status.h"

// The status that a fixture passes to every call. A test takes its code, and the next call finds it clean.
struct tStatusHolder {
    i32 takeCode() { return std::exchange(status, {}).code; }

    nKvDiag100::tStatus2 status;
};
