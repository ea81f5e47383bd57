#pragma once

#include <string>
#include <vector>

#include "kvhostp/hostTypes.h"

// Logs that a module is attached (events 0 and 2, its first and second stage) or detached (3 and 1). The log
// keeps the entry and never calls the callback.
void pkgModulePackageEventLog(u32 event, const char* moduleFile, const char* buildText,
                              const char* callbackName, i32 (*callback)(u32 event));

// The failure log: formats as printf does, keeps the entry and writes it to standard error.
[[gnu::format(printf, 5, 6)]] void _hostLogEvent(const char* source, const char* location, u32 severity,
                                                 const char* text, const char* format, ...);

namespace nKvHostSim {

struct tPackageEvent {
    u32 event;
    std::string moduleFile, buildText, callbackName;
};

struct tFailure {
    std::string source, location;
    u32 severity;
    std::string text, message;
};

// Read and empty the logs, oldest entry first.
std::vector<tPackageEvent> takePackageEvents();
std::vector<tFailure> takeFailures();

}  // namespace nKvHostSim
