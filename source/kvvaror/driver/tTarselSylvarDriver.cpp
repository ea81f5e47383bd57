/*
 * Runs a newer board's driver: building at the start, rebuilding on request, and answering the
 * control codes for reservations and child devices. initialize and rebuild both end in build,
 * which makes the resources and then registers them. Two flags record whether routing and the
 * device are reserved, so that a repeated reserve or release does nothing.
 */
#include "kvvaror/driver/tTarselSylvarDriver.h"

#include "kvvaror/access/driverControls.h"

namespace nSylR100 {

using namespace nSylRLP100;
using nKvRt100::tGUIDIdentifier;

// ---- Life cycle

tTarselSylvarDriver::~tTarselSylvarDriver() {
    // Called here and not left to the base class: once this destructor has ended, virtual calls no
    // longer reach destroyBoard of this class, and board_ is gone.
    tearDown();
}

void tTarselSylvarDriver::initialize(const nKvBroker100::tGUID& deviceGUID, u32 deviceID, tStatus2& status) {
    if (status.code < 0)
        return;
    adopt(deviceGUID, deviceID, status);
    // The list belongs to the device served before. Once it is empty, build makes a new one.
    childDevices_.reset();
    isDeviceReserved_ = false;
    build(status);
}

void tTarselSylvarDriver::build(tStatus2& status) {
    findDevice(status);
    // Made once for a device, so a rebuild keeps the list it has. A list whose making failed is
    // dropped, so that the next build tries again.
    if (status.code >= 0 && childDevices_ == nullptr) {
        childDevices_ = tryMake<tChildDeviceGUIDList>(&status.code, *node_, status);
        if (status.code < 0)
            childDevices_.reset();
    }
    createResources(status);
    registerResources(status);
}

// ---- Controls

std::span<const tBaseDriver::tControl> tTarselSylvarDriver::getOwnControls() const {
    using enum tControl::tModes;
    constexpr i32 kNone = tControl::kNone;
    // clang-format off
    static constexpr tControl kControls[] = {
        // code                    modes            in     out
        {kDriverRebuild,           kUnlessReleased, kNone, kNone,       handleBy<&tThis::rebuild>},
        {kDriverReserveRouting,    kUnlessReleased, kNone, kNone,       handleBy<&tThis::reserveRouting>},
        {kDriverReleaseRouting,    kUnlessReleased, kNone, kNone,       handleBy<&tThis::releaseRouting>},
        {kDriverReserveDevice,     kUnlessReleased, kNone, kNone,       handleBy<&tThis::reserveDevice>},
        {kDriverReleaseDevice,     kUnlessReleased, kNone, kNone,       handleBy<&tThis::releaseDevice>},
        {kDriverCountChildDevices, kInEveryMode,    kNone, sizeof(u32), handleBy<&tThis::countChildDevices>},
        {kDriverGetChildDevices,   kInEveryMode,    kNone, 0,           handleBy<&tThis::writeChildDevices>},
    };
    // clang-format on
    return kControls;
}

void tTarselSylvarDriver::rebuild(tStatus2& status) {
    releaseResources();
    // Has to come before the tear-down, because the digital resources end with the board. A
    // simulated board has no lines to set.
    if (board_ != nullptr && deviceInfo_.simulated == 0)
        board_->digital->applyPowerupStates(status);
    tearDown();
    // Whoever has reserved the device keeps it. It is reserved again before the build, while there is nothing
    // that a task could take.
    if (std::exchange(isDeviceReserved_, false))
        reserveDevice(status);
    build(status);
}

void tTarselSylvarDriver::reserveRouting(tStatus2& status) {
    if (board_ == nullptr)
        return raise(status, kStatusNotInThisMode);
    if (isRoutingReserved_)
        return;
    if (registrar_ == nullptr)
        return raise(status, kStatusObjectMissing);
    registrar_->reserveRouting(deviceGUID_, status);
    // The flag is set only on success, so after a failed reservation releaseRouting has nothing to
    // undo.
    isRoutingReserved_ = status.code >= 0;
}

void tTarselSylvarDriver::releaseRouting(tStatus2& status) {
    if (!isRoutingReserved_)
        return;
    if (registrar_ == nullptr)
        return raise(status, kStatusObjectMissing);
    registrar_->releaseRouting(deviceGUID_, status);
    // A failed release keeps the flag, so the caller can try again.
    isRoutingReserved_ = status.code < 0;
}

void tTarselSylvarDriver::reserveDevice(tStatus2& status) {
    // rebuild clears the flag before it calls this. Otherwise this return would skip the new
    // reservation.
    if (isDeviceReserved_)
        return;
    if (poolRoot_ == nullptr)
        return raise(status, kStatusObjectMissing);
    poolRoot_->reserveResource(tGUIDIdentifier(deviceGUID_), nullptr, status);
    isDeviceReserved_ = status.code >= 0;
}

void tTarselSylvarDriver::releaseDevice(tStatus2& status) {
    if (!isDeviceReserved_)
        return;
    // The flag can only be set after a reservation through poolRoot_, which is why the pointer
    // isn't checked again.
    runMerged(status,
              [&](tStatus2& own) { poolRoot_->releaseResource(tGUIDIdentifier(deviceGUID_), nullptr, own); });
    isDeviceReserved_ = status.code < 0;
}

u32 tTarselSylvarDriver::countChildDevices(tStatus2& status) {
    // No list gives 0 and sets no error.
    return childDevices_ != nullptr ? childDevices_->snapshot(status) : 0;
}

void tTarselSylvarDriver::writeChildDevices(const tCall& call, tStatus2& status) {
    // Writes straight into the caller's output block, whose size is the limit given to the writer.
    // Without a list the block stays untouched.
    nKvBroker100::tBufferObjectWriter writer({call.out->getBufferPtr(), call.out->getSize()});
    if (childDevices_ != nullptr)
        childDevices_->writeGUIDs(writer, status);
}

}  // namespace nSylR100
