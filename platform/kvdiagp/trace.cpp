/*
 * Collects the messages of failed checks. A message grows in a thread-local record, from
 * notificationAction through putPrefix and putf, so building it needs no lock; endl prints it and
 * moves it to a list that the threads share. One mutex guards that list and the set of kinds that
 * setTraced has switched off. takeTraces hands the list out and empties it.
 */
#include "kvdiagp/trace.h"

#include <cstdarg>
#include <cstdio>
#include <deque>
#include <mutex>
#include <set>
#include <utility>

#include "kvhostp/tPermanent.h"

namespace nKvDiag100 {

namespace {

constexpr std::size_t kKeptTraces = 256;

struct tTraceLog {
    std::mutex mutex;
    std::set<std::string, std::less<>> untracedKinds;
    std::deque<tTraceRecord> records;
};

tTraceLog& getLog() {
    static tPermanent<tTraceLog> log;
    return *log;
}

thread_local tPermanent<tTraceRecord> current;  // endl leaves it empty

}  // namespace

bool evalCheck(const char* kind, const char*, u32, i32, const char*) {
    tTraceLog& log = getLog();
    std::scoped_lock lock(log.mutex);
    return !log.untracedKinds.contains(std::string_view(kind));
}

// Assigning the whole record also drops the text of an earlier message that endl has not ended.
// None of the strings may be null, as each becomes a std::string.
void notificationAction(const char* kind, const char* component, u32, i32 line, const char* file,
                        const char* check) {
    *current = {kind, component, file, line, check, {}};
}

// The program goes on: nothing to do.
void continuationAction(const char*, const char*, u32, i32, const char*) {}

tTrace& tTrace::getInstance() {
    static tTrace instance;
    return instance;
}

tTrace& tTrace::putPrefix(const char* component, const char* file, i32 line) {
    current->component = component;
    current->file = file;
    current->line = line;
    return *this;
}

tTrace& tTrace::putf(const char* format, ...) {
    va_list arguments, measured;
    va_start(arguments, format);
    va_copy(measured, arguments);
    // This pass only measures, and it uses up its argument list, hence the copy. With "ab" in the
    // message and two characters to add, start is 2, the string grows to 4 and the second pass
    // writes from index 2.
    int length = std::vsnprintf(nullptr, 0, format, measured);
    va_end(measured);
    if (length > 0) {
        std::size_t start = current->message.size();
        current->message.resize(start + static_cast<std::size_t>(length));
        // The terminating zero that this writes falls on the one that the string has there anyway.
        std::vsnprintf(&current->message[start], static_cast<std::size_t>(length) + 1, format, arguments);
    }
    va_end(arguments);
    return *this;
}

tTrace& tTrace::endl() {
    std::fprintf(stderr, "%s: %s, %s, %d: %s: %s\n", current->kind.c_str(), current->component.c_str(),
                 current->file.c_str(), current->line, current->check.c_str(), current->message.c_str());
    tTraceLog& log = getLog();
    std::scoped_lock lock(log.mutex);
    // A 257th record pushes out the first.
    if (log.records.size() == kKeptTraces)
        log.records.pop_front();
    log.records.push_back(std::exchange(*current, {}));
    return *this;
}

void tTrace::setTraced(std::string_view kind, bool traced) {
    tTraceLog& log = getLog();
    std::scoped_lock lock(log.mutex);
    if (traced)
        log.untracedKinds.erase(std::string(kind));
    else
        log.untracedKinds.emplace(kind);
}

std::vector<tTraceRecord> takeTraces() {
    tTraceLog& log = getLog();
    std::scoped_lock lock(log.mutex);
    std::vector<tTraceRecord> records(std::make_move_iterator(log.records.begin()),
                                      std::make_move_iterator(log.records.end()));
    // Moving has emptied the records but left them in the deque.
    log.records.clear();
    return records;
}

}  // namespace nKvDiag100
