/*
 * Declares the driver that owns a newer board's objects and answers its control codes. The base
 * class calls the overrides for making, registering and destroying the board, while the class
 * itself adds the child device list and the two reservations. tBoard keeps the objects in the
 * order of their making, which lets them be destroyed safely in reverse.
 */
#pragma once

#include "kvvarop/devices/tTarselSylvarDevice.h"
#include "kvvaror/counters/tTarselVCTCompositeContainer.h"
#include "kvvaror/dio/tTarselDigitalResources.h"
#include "kvvaror/driver/tBaseDriver.h"
#include "kvvaror/driver/tChildDeviceGUIDList.h"
#include "kvvaror/routables/iTarselRoutableRegistrar.h"
#include "kvvaror/routables/tRoutableAI.h"
#include "kvvaror/routables/tRoutablePLL.h"
#include "kvvaror/routables/tTarselRoutable.h"

namespace nSylR100 {

// The driver of a newer board, which it builds at once. If that fails, the driver still answers control
// codes, and kDriverRebuild builds the board again.
class tTarselSylvarDriver final : public tBaseDriver {
  public:
    tTarselSylvarDriver() = default;
    ~tTarselSylvarDriver() override;

    void initialize(const nKvBroker100::tGUID& deviceGUID, u32 deviceID,
                    nKvDiag100::tStatus2& status) override;

    // The board's objects. Each uses only those before it.
    struct tBoard {
        std::unique_ptr<nSylP100::tTarselSylvarDevice> device;
        std::unique_ptr<tTarselVCTCompositeContainer> counters;  // null on a board without them
        std::unique_ptr<tTarselRoutable> asicRoutable;
        std::unique_ptr<tRoutableAI> aiRoutable;
        std::unique_ptr<nKvRoute210::iRoutableResource> aoRoutable;
        // Null if the device has no PLL.
        std::unique_ptr<tRoutablePLL> pllRoutable;
        // Made last. rebuild uses it to apply the power-up states before the board goes.
        std::unique_ptr<tTarselDigitalResources> digital;
    };

  private:
    using tThis = tTarselSylvarDriver;

    std::span<const tControl> getOwnControls() const override;
    // Extends the base class's steps: finds the device and makes the child device list before the
    // resources.
    void build(nKvDiag100::tStatus2& status) override;
    void createBoard(nKvDiag100::tStatus2& status) override;
    // Static, so it can depend only on the board it is given, whose device must exist.
    static void createRoutables(tBoard& board, nKvDiag100::tStatus2& status);
    void createDigitalResources(nKvDiag100::tStatus2& status);
    void registerRoutables(nKvDiag100::tStatus2& status) override;
    void destroyBoard() override;
    // registerRoutables sets the registrar, so a first build that stopped before it leaves nothing
    // to release.
    bool canRelease() const override { return registrar_ != nullptr; }

    // Controls
    void rebuild(nKvDiag100::tStatus2& status);
    void reserveRouting(nKvDiag100::tStatus2& status);
    void releaseRouting(nKvDiag100::tStatus2& status);
    void reserveDevice(nKvDiag100::tStatus2& status);
    void releaseDevice(nKvDiag100::tStatus2& status);
    u32 countChildDevices(nKvDiag100::tStatus2& status);
    void writeChildDevices(const tCall& call, nKvDiag100::tStatus2& status);

    // Outlives board_ in a rebuild; only initialize drops a complete list.
    std::unique_ptr<tChildDeviceGUIDList> childDevices_;
    std::unique_ptr<tBoard> board_;
    // destroyBoard doesn't clear this one, because rebuild reads it after the tear-down to reserve
    // the device again.
    bool isDeviceReserved_ = false;
    // Ends with the board: destroyBoard clears it.
    bool isRoutingReserved_ = false;
};

}  // namespace nSylR100
