#pragma once

#include <string_view>

#include "kvdiagp/status.h"

namespace nSylRLP100 {

using nKvDiag100::tStatus2;

enum : i32 {
    kStatusWindowNotFound = -50002,
    kStatusRegisterIdOutOfRange = -50003,
    kStatusObjectMissing = -50004,
    kStatusFieldValueTooWide = -50005,
    kStatusRegisterNotReadable = -50009,
    kStatusRegisterNotWritable = -50012,
    kStatusValueOutsideTable = -50150,
    kStatusValueExceeds32Bits = -50175,
    kStatusNoMemory = -50352,
    kStatusWrongClass = -89000,
    kStatusProductNotSupported = -223747,
};

// The register layer alone takes its status by pointer: null keeps none, and an operation runs as on a clean
// one.
inline bool hasError(const tStatus2* status) {
    return status != nullptr && status->code < 0;
}

inline i32* codeOf(tStatus2* status) {
    return status != nullptr ? &status->code : nullptr;
}

// Stores a code with its origin: the unit that found the fault and the line in it.
inline void raise(tStatus2& status, i32 code, std::string_view unit, i32 line,
                  std::string_view component = "sylrp") {
    status.setStatusCode(code, component, unit, line);
}

inline void raise(tStatus2* status, i32 code, std::string_view unit, i32 line,
                  std::string_view component = "sylrp") {
    if (status != nullptr)
        raise(*status, code, unit, line, component);
}

// A step that must run whatever has failed before. It works on a status of its own, which the caller's takes
// over if that holds no error yet.
template <class Step>
void runMerged(tStatus2& status, Step&& step) {
    tStatus2 own;
    step(own);
    status.mergeStatus(own);
}

// The same where nobody wants to know how it went.
template <class Step>
void runDropped(Step&& step) {
    tStatus2 own;
    step(own);
}

// The end of an operation that takes itself back when it has failed. The caller sees the first error.
template <class Undo>
void undoOnError(const tStatus2& status, Undo&& undo) {
    if (status.code < 0)
        runDropped(undo);
}

// The low word; a value that needs more gives -50175.
u32 narrowU64ToU32(u64 value, i32* code);

// Truncates towards the coarser unit. A unit outside the platform's seven gives -50150 and 0.
u64 convertTimeUnits(u64 value, u32 fromUnit, u32 toUnit, i32* code);

}  // namespace nSylRLP100
