/*
 * Turns a source location into the component, unit and line that a status stores, and raises codes
 * with them. For "platform/kvdiagp/status.cpp" the component is "kvdiagp" and the unit "status".
 */
#include "kvdiagp/statusHelpers.h"

namespace nKvDiag100 {

namespace {

// The build gives file names from the top of the tree.
std::string_view componentOf(std::string_view file) {
    constexpr std::string_view kLibraries = "platform/";
    if (!file.starts_with(kLibraries))
        return "sylrp";
    file.remove_prefix(kLibraries.size());
    return file.substr(0, file.find('/'));
}

std::string_view unitOf(std::string_view file) {
    // Without a slash rfind gives npos, and npos + 1 wraps to 0, so nothing is removed.
    file.remove_prefix(file.rfind('/') + 1);
    return file.substr(0, file.rfind('.'));
}

}  // namespace

tOrigin::tOrigin(std::source_location place) noexcept : tOrigin(unitOf(place.file_name()), place) {}

tOrigin::tOrigin(std::string_view unit, std::source_location place) noexcept
    : tOrigin(unit, place, componentOf(place.file_name())) {}

// The answer of setStatusCode is dropped: a code that may not replace the present one is ignored.
void raise(tStatus2& status, i32 code, const tOrigin& origin) {
    status.setStatusCode(code, origin.component, origin.unit, origin.line);
}

void raise(tStatus2& status, i32 code, const iStatus2Description& description, const tOrigin& origin) {
    status.setStatusCodeWithDescription(code, description, origin.component, origin.unit, origin.line);
}

}  // namespace nKvDiag100
