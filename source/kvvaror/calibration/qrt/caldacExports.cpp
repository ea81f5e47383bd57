/*
 * Lets C callers set the trims of a board and switch their loading by hand. These calls share
 * runCaldacExport, which holds the board's tRefVoltageManager for just one call, while
 * refreshDevice goes straight to the driver's start of the board.
 */
#include "kvvaror/calibration/qrt/caldacExports.h"

#include "kvvaror/access/exportFrame.h"
#include "kvvaror/calibration/qrt/tRefVoltageManager.h"
#include "kvvaror/driver/tDriverInitializer.h"
#include "kvvaror/tJob.h"

namespace {

using nKvDiag100::tStatus2;
using nSylR100::tRefVoltageManager;

// The job runs even if the reservation failed, and finds that error in its status. A return inside
// the job leaves only the job, so the release still follows.
i32 runCaldacExport(const char* deviceName, nSylR100::tJob<tRefVoltageManager&, tStatus2&> job) {
    return nSylR100::runExport(deviceName, [&](auto& proxy, const auto& descriptor, tStatus2& status) {
        tRefVoltageManager caldacs({"", proxy.getDeviceGUID(), &descriptor});
        caldacs.reserve(status);
        job(caldacs, status);
        caldacs.release(status);
    });
}

}  // namespace

i32 writeCaldac(const char* deviceName, u32 section, u32 channel, u32 role, u32 value) {
    using namespace nSylP100;
    static constexpr u32 kSections[] = {kInputSection, kOutputSection};
    static constexpr u32 kRoles[] = {kGainTrim, kFineGainTrim, kOffsetTrim, kFineOffsetTrim};
    return runCaldacExport(deviceName, [&](tRefVoltageManager& caldacs, tStatus2& status) {
        // Both numbers index the tables below, so they are checked first. Section 1 with role 2,
        // for example, becomes kOutputSection and kOffsetTrim.
        if (section >= std::size(kSections) || role >= std::size(kRoles))
            return raise(status, kStatusNoSuchItem);
        caldacs.write({kRoles[role], kSections[section], channel}, value, status);
    });
}

i32 disableCaldacLoading(const char* deviceName) {
    return runCaldacExport(
        deviceName, [](tRefVoltageManager& caldacs, tStatus2& status) { caldacs.disableAILoading(status); });
}

i32 enableCaldacLoading(const char* deviceName) {
    return runCaldacExport(
        deviceName, [](tRefVoltageManager& caldacs, tStatus2& status) { caldacs.enableLoading(status); });
}

i32 refreshDevice(const char* deviceName) {
    return nSylR100::runExport(deviceName, [](auto& proxy, const auto& descriptor, tStatus2& status) {
        // Other generations are refused before bringUp touches the board.
        if (descriptor.generationTag != nSylRLP100::tGenerationTag::kQRT)
            return raise(status, kStatusNotSupported);
        nSylR100::tDriverInitializer::bringUp(proxy, descriptor, status);
    });
}
