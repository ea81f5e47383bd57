#include "package/moduleEntry.h"

#include <array>
#include <source_location>
#include <string>

#include "kvhostp/hostLog.h"
#include "kvhostp/win32.h"
#include "kvvaror/version.h"

namespace {

enum tReason : u32 { kProcessDetach = 0, kProcessAttach = 1, kThreadAttach = 2, kThreadDetach = 3 };

constexpr u32 kThreadAttachEvent = 4, kThreadDetachEvent = 5;
constexpr struct {
    u32 attachEvent, detachEvent;
} kStages[] = {{0, 1}, {2, 3}};

i32 refuse(void* module, const char* reason, i32 code,
           std::source_location place = std::source_location::current()) {
    constexpr u32 kLongestPath = 260, kSeverity = 10;
    std::array<char, kLongestPath> name;
    const u32 length = GetModuleFileNameA(module, name.data(), name.size());
    const std::string fileName = length != 0 ? std::string(name.data(), length) : "Unknown";
    const std::string location = "source/package/moduleEntry.cpp:" + std::to_string(place.line()) + " - ";
    _hostLogEvent("kvpkg32p", location.c_str(), kSeverity, "", "DllMain(%s) of %s failed with status %d\n",
                  reason, fileName.c_str(), code);
    return 0;
}

}  // namespace

// The module-wide objects are created and destroyed without this callback, so it has nothing to do at any
// event.
i32 hostMain(u32) {
    return 0;
}

i32 DllMain(void* module, u32 reason, void*) {
    static constinit tModuleEntry entry(&hostMain);
    return entry.handle(module, reason);
}

i32 tModuleEntry::handle(void* module, u32 reason) {
    switch (reason) {
        case kProcessAttach: return attachProcess(module);
        case kThreadAttach: return attachThread(module);
        case kThreadDetach: callback_(kThreadDetachEvent); break;
        case kProcessDetach:
            for (u32 stage = stagesAttached_; stage-- > 0;)
                leaveStage(kStages[stage].detachEvent);
            break;
    }
    return 1;
}

i32 tModuleEntry::attachProcess(void* module) {
    stagesAttached_ = 0;
    for (const auto& stage : kStages) {
        logEvent(stage.attachEvent);
        const i32 code = callback_(stage.attachEvent);
        if (code < 0)
            return refuse(module, "DLL_PROCESS_ATTACH", code);
        ++stagesAttached_;
    }
    return 1;
}

i32 tModuleEntry::attachThread(void* module) {
    const i32 code = callback_(kThreadAttachEvent);
    return code < 0 ? refuse(module, "DLL_THREAD_ATTACH", code) : 1;
}

void tModuleEntry::leaveStage(u32 event) const {
    callback_(event);
    logEvent(event);
}

void tModuleEntry::logEvent(u32 event) const {
    std::array<char, 16> version;
    nSylR100::kCurrentVersion.toString(version);
    const std::string buildText = std::string("sylrp ") + version.data();
    pkgModulePackageEventLog(event, "sylrp.dll", buildText.c_str(), "hostMain", callback_);
}
