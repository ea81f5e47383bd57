#include "kvvaror/version.h"

#include "kvdiagp/trace.h"
#include "kvhostp/hostMemory.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylR100 {

namespace {

using namespace nKvDiag100;

i32 judge(tHostVersion newest, tHostVersion oldest) {
    return newest.packed < oldest.packed                     ? kStatusVersionRangeEmpty
           : newest.packed < kOldestCompatibleVersion.packed ? kStatusComponentTooOld
           : kCurrentVersion.packed < oldest.packed          ? kStatusModuleTooOld
                                                             : 0;
}

// Traces are filtered by these places, so they stay when the source moves.
constexpr char kPlace[] = "objects\\codegen\\sylr\\version";
constexpr i32 kLineWithoutName = 105, kLineWithName = 117;

void trace(tHostVersion newest, tHostVersion oldest, i32 code, const char* component) {
    const i32 line = component != nullptr ? kLineWithName : kLineWithoutName;
    if (!evalCheck("warning", "sylrp", 0, line, kPlace))
        return;
    notificationAction("warning", "sylrp", 0, line, kPlace, "CHECK(hostStatusIsNonfatal(status))");
    continuationAction("warning", "sylrp", 0, line, kPlace);
    tTrace& trace = tTrace::getInstance().putPrefix("sylrp", kPlace, line);
    trace.putf("version check failed with status = %d. ", code);
    if (component != nullptr)
        trace.putf("Component '%s'", component);
    else
        trace.putf("The calling component");
    std::array<char, 16> texts[4];
    oldest.toString(texts[0]);
    newest.toString(texts[1]);
    kOldestCompatibleVersion.toString(texts[2]);
    kCurrentVersion.toString(texts[3]);
    trace.putf(" desires the range %s - %s however the installed range is %s - %s", texts[0].data(),
               texts[1].data(), texts[2].data(), texts[3].data());
    trace.endl();
}

}  // namespace

tHostVersion getCurrentVersion(tStatus2&) {
    return kCurrentVersion;
}

tHostVersion getOldestCompatibleVersion(tStatus2&) {
    return kOldestCompatibleVersion;
}

void compareVersion(tHostVersion newest, tHostVersion oldest, tStatus2& status, const char* component) {
    if (status.code < 0)
        return;
    raise(status, judge(newest, oldest));
    if (status.code < 0)
        trace(newest, oldest, status.code, component);
}

void tNetworkVersion::getVersion(tHostVersion& version, tStatus2& status) {
    if (status.code >= 0)
        version = kCurrentVersion;
}

void tNetworkVersion::getInstalledVersion(tHostVersion& version, tStatus2& status) {
    getVersion(version, status);
}

void tNetworkVersion::getProductName(std::string& name, tStatus2& status) {
    tryAllocate(&status.code, [&] { name = "KV-ACQ"; });
}

}  // namespace nSylR100
