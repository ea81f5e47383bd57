/*
 * Does the work that managers of real and simulated boards share: it binds the manager to one
 * board, answers queries from that board's calibration record and takes the reference voltage from
 * a calibration context to adjustWithReference(). The descriptor in target_ also marks the manager
 * as attached, which isReady() checks.
 */
#include "kvvaror/calibration/managers/tBaseVaroCalibrationManager.h"

#include "kvtaskp/attributeNames.h"
#include "kvvarop/eeprom/eepromItems.h"
#include "kvvaror/access/driverQueries.h"

namespace nSylR100 {

void tBaseVaroCalibrationManager::attachToDriver(nKvRt120::tDriverProxy& proxy, tStatus2& status) {
    // An attached manager stays with its board; a second attachment is an error and changes
    // nothing.
    if (target_.descriptor != nullptr)
        return raise(status, kStatusInconsistent);
    const nSylRLP100::tBoardDescriptor* const descriptor = askBoardDescriptor(proxy, status);
    tryAllocate(&status.code, [&] {
        target_ = {proxy.getHostName(), proxy.getDeviceGUID(), descriptor};
        // Comes after target_ is set, because a derived class may use it here.
        initialize(proxy, status);
    });
    // Takes back the mark, so that isReady() refuses and attaching can be tried again.
    if (status.code < 0)
        target_.descriptor = nullptr;
}

bool tBaseVaroCalibrationManager::isReady(tStatus2& status) const {
    if (target_.descriptor == nullptr)
        raise(status, kStatusObjectMissing);
    return status.code >= 0;
}

nKvCalMgr110::iCalibrationDataCollector* tBaseVaroCalibrationManager::getDataCollector(
    const nKvBroker100::tClass& interfaceClass, tStatus2& status) {
    // Another class gets null without an error.
    const bool isMeant = sameClass(interfaceClass, nKvBroker100::staticGetClass<iCalibrationDataCollector>());
    return isMeant && status.code >= 0 ? this : nullptr;
}

void tBaseVaroCalibrationManager::setCalibrationContext(const tCalibrationContext& context,
                                                        tStatus2& status) {
    using namespace nKvAttributes;
    if (!isReady(status))
        return;
    const u32 deviceKind = context.getU32(kCalibrationDeviceKind, status);
    const u32 contextKind = context.getU32(kCalibrationContextKind, status);
    // Both the board's kind and the kind of context must match before the reference value is read.
    if (deviceKind != getRecord().deviceKind || contextKind != u32{kCalibrationContextKind14830})
        return raise(status, kStatusNoExternalCalibration, {"tBaseVaroCalibrationManager", tReportID{75}});
    const f64 volts = context.getF64(kCalibrationReferenceValue, status);
    if (status.code >= 0)
        adjustWithReference(volts, status);
}

u32 tBaseVaroCalibrationManager::getUserInformationMaximumLength(tStatus2& status) {
    return isReady(status) ? nSylP100::kStringItemUnits : 0;
}

u32 tBaseVaroCalibrationManager::isSelfCalibrationSupported(tStatus2& status) {
    return isReady(status) && getRecord().canCalibrateItself;
}

u32 tBaseVaroCalibrationManager::getCalibrationInterval(tStatus2& status) {
    return isReady(status) ? getRecord().interval : 0;
}

bool tBaseVaroCalibrationManager::closeHandle(std::uintptr_t& handle, const nKvDiag100::tOrigin& origin,
                                              tStatus2& status) {
    // isOpen() is needed besides the comparison: when nothing is open handle_ is 0, and a handle
    // of 0 would match it.
    if (!isOpen() || handle != handle_)
        raise(status, kStatusInvalidCalibrationHandle, origin);
    // Both copies become 0, so closing a second time with the same variable fails.
    if (status.code >= 0)
        handle = handle_ = 0;
    return status.code >= 0;
}

void tBaseVaroCalibrationManager::refuse(tReportID id, tStatus2& status) {
    raise(status, kStatusInconsistent, {"tBaseVaroCalibrationManager", id});
}

}  // namespace nSylR100
