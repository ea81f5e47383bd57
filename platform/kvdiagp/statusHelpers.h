#pragma once

#include <source_location>
#include <string_view>

#include "kvdiagp/status.h"

namespace nKvDiag100 {

// Identifies a report that callers may rely on. `getLine` answers it, but it is no line of any file: search
// for the number to find the report, and never renumber one.
enum class tReportID : i32 {};

// Where a report comes from. Left out, it is the place of the call: the library (or the module) as component,
// the file's name without its ending as unit, and the line. Reports whose unit or line callers rely on give
// them: `{"tUnit"}`, `{"tUnit", tReportID{75}}`.
struct tOrigin {
    tOrigin(std::source_location place = std::source_location::current()) noexcept;
    tOrigin(std::string_view unit, std::source_location place = std::source_location::current()) noexcept;
    constexpr tOrigin(std::string_view unit, std::source_location place, std::string_view component) noexcept
        : component(component), unit(unit), line(static_cast<i32>(place.line())) {}
    constexpr tOrigin(std::string_view unit, tReportID id) noexcept
        : component("sylrp"), unit(unit), line(static_cast<i32>(id)) {}

    std::string_view component;
    std::string_view unit;
    i32 line;
};

// Stores a code with its origin, unless the status holds an error already. Usable at interrupt level.
[[gnu::cold]] void raise(tStatus2& status, i32 code, const tOrigin& origin = std::source_location::current());
[[gnu::cold]] void raise(tStatus2& status, i32 code, const iStatus2Description& description,
                         const tOrigin& origin = std::source_location::current());

// The register layer alone takes its status by pointer: null keeps none, and an operation runs as on a clean
// one.
inline void raise(tStatus2* status, i32 code, const tOrigin& origin = std::source_location::current()) {
    if (status != nullptr)
        raise(*status, code, origin);
}

inline bool hasError(const tStatus2* status) {
    return status != nullptr && status->code < 0;
}

inline i32* codeOf(tStatus2* status) {
    return status != nullptr ? &status->code : nullptr;
}

// A step that must run whatever has failed before. It works on a status of its own, which the caller's takes
// over if that holds no error yet.
template <class Step>
void runMerged(tStatus2& status, Step&& step) {
    tStatus2 own;
    step(own);
    status.mergeStatus(own);
}

// The same, where nobody needs to know whether the step has failed.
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

}  // namespace nKvDiag100
