#pragma once

#include <string_view>

#include "kvdiagp/status.h"

namespace nSylR100 {

// Whether a name, which may be null, means this machine. On an error status nothing does.
inline bool isLocalHostName(const char* name, const nKvDiag100::tStatus2& status) {
    using namespace std::string_view_literals;
    return status.code >= 0 &&
           (name == nullptr || name == ""sv || name == "localhost"sv || name == "127.0.0.1"sv);
}
inline bool isLocalHostNameWide(const char16_t* name, const nKvDiag100::tStatus2& status) {
    using namespace std::string_view_literals;
    return status.code >= 0 &&
           (name == nullptr || name == u""sv || name == u"localhost"sv || name == u"127.0.0.1"sv);
}

}  // namespace nSylR100
