#include "kvhostp/hostLog.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <utility>

#include "kvhostp/tPermanent.h"

namespace {

// Never destroyed: static objects may still write while the process ends.
template <class Entry>
struct tLog {
    std::mutex lock;
    std::vector<Entry> entries;

    static tLog& get() {
        static tPermanent<tLog> log;
        return *log;
    }

    void add(Entry entry) {
        const std::lock_guard guard(lock);
        entries.push_back(std::move(entry));
    }

    std::vector<Entry> take() {
        const std::lock_guard guard(lock);
        return std::exchange(entries, {});
    }
};

const char* orEmpty(const char* text) {
    return text != nullptr ? text : "";
}

}  // namespace

void pkgModulePackageEventLog(u32 event, const char* moduleFile, const char* buildText,
                              const char* callbackName, i32 (*)(u32 event)) {
    tLog<nKvHostSim::tPackageEvent>::get().add(
        {event, orEmpty(moduleFile), orEmpty(buildText), orEmpty(callbackName)});
}

void _hostLogEvent(const char* source, const char* location, u32 severity, const char* text,
                   const char* format, ...) {
    std::va_list values, again;
    va_start(values, format);
    va_copy(again, values);
    std::string message(std::max(std::vsnprintf(nullptr, 0, format, values), 0), '\0');
    std::vsnprintf(message.data(), message.size() + 1, format, again);
    va_end(again);
    va_end(values);

    std::fprintf(stderr, "%s %s (%u): %s: %s\n", orEmpty(source), orEmpty(location), severity, orEmpty(text),
                 message.c_str());
    tLog<nKvHostSim::tFailure>::get().add(
        {orEmpty(source), orEmpty(location), severity, orEmpty(text), message});
}

std::vector<nKvHostSim::tPackageEvent> nKvHostSim::takePackageEvents() {
    return tLog<tPackageEvent>::get().take();
}

std::vector<nKvHostSim::tFailure> nKvHostSim::takeFailures() {
    return tLog<tFailure>::get().take();
}
