#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kvhostp/hostTypes.h"

namespace nKvDiag100 {

// For a failed check, in this order: evalCheck (is this kind traced?), notificationAction,
// continuationAction, then the message through tTrace, ended by endl.
bool evalCheck(const char* kind, const char* component, u32 version, i32 line, const char* file);
void notificationAction(const char* kind, const char* component, u32 version, i32 line, const char* file,
                        const char* check);
void continuationAction(const char* kind, const char* component, u32 version, i32 line, const char* file);

// Writes to the record of the calling thread.
class tTrace {
  public:
    static tTrace& getInstance();
    tTrace& putPrefix(const char* component, const char* file, i32 line);
    tTrace& putf(const char* format, ...) __attribute__((format(printf, 2, 3)));
    tTrace& endl();
    static void setTraced(std::string_view kind, bool traced);
};

struct tTraceRecord {
    std::string kind, component, file;
    i32 line = 0;
    std::string check, message;
};

std::vector<tTraceRecord> takeTraces();  // oldest first; empties the list

}  // namespace nKvDiag100
