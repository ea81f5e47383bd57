#pragma once

#include "kvbufp/dma.h"
#include "kvrtp/drivers.h"
#include "kvrtp/resourcePools.h"
#include "kvvarop/tDeviceInfoPrimitive.h"
#include "kvvarop/tarsel/tTarselSylvarDevice.h"
#include "kvvaror/driver/tChildDeviceGUIDList.h"
#include "kvvaror/routables/iTarselRoutableRegistrar.h"
#include "kvvaror/routables/tRoutableAI.h"
#include "kvvaror/routables/tRoutablePLL.h"
#include "kvvaror/routables/tTarselRoutable.h"

namespace nSylR100 {

// The driver of a newer board. Between initialize and its end the board's primitives stand in pools that the
// framework finds by name; only while the device is released to somebody outside does none of them exist.
// After an error it answers controls, and code 1 builds the board again.
class tTarselSylvarDriver final : public nKvRt100::iDriver {
  public:
    tTarselSylvarDriver() = default;
    ~tTarselSylvarDriver() override;

    void initialize(const nKvBroker100::tGUID& deviceGUID, u32 deviceID,
                    nKvDiag100::tStatus2& status) override;
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 nKvDiag100::tStatus2& status) override;

    // The board's objects, each on those before it.
    struct tBoard {
        struct tFiledPool {
            nKvRt100::tGeneralIdentifier identifier;
            std::unique_ptr<nKvRt100::iResourcePool> pool;
        };
        std::unique_ptr<nSylP100::tTarselSylvarDevice> device;
        std::unique_ptr<iTarselRoutable> asicRoutable;
        std::unique_ptr<tRoutableAI> aiRoutable;
        std::unique_ptr<nKvRoute210::iRoutableResource> aoRoutable;
        std::unique_ptr<tRoutablePLL> pllRoutable;
        std::unique_ptr<nKvBufD100::tHostDMAReservationStrategy> dmaStrategy;
        std::vector<tFiledPool> pools;
    };

  private:
    using tThis = tTarselSylvarDriver;
    struct tControl;
    static const std::array<tControl, 13> kControls;

    void build(nKvDiag100::tStatus2& status);
    void findDevice(nKvDiag100::tStatus2& status);
    void createResources(nKvDiag100::tStatus2& status);
    static void createRoutables(tBoard& board, nKvDiag100::tStatus2& status);
    void createPools(tBoard& board, nKvDiag100::tStatus2& status);
    void registerResources(nKvDiag100::tStatus2& status);
    void registerRoutables(nKvDiag100::tStatus2& status);

    // These always come to their end.
    void tearDown();
    void releaseResources();
    void destroyPrimitives();
    void removeReleasedPlaceholder();

    // Controls
    void rebuild(nKvDiag100::tStatus2& status);
    void enterReleasedMode(nKvDiag100::tStatus2& status);
    void leaveReleasedMode(nKvDiag100::tStatus2& status);
    void installReleasedPlaceholder(nKvDiag100::tStatus2& status);
    void reserveRouting(nKvDiag100::tStatus2& status);
    void releaseRouting(nKvDiag100::tStatus2& status);
    void reserveDevice(nKvDiag100::tStatus2& status);
    void releaseDevice(nKvDiag100::tStatus2& status);
    u32 getDeviceID(nKvDiag100::tStatus2&) { return deviceID_; }
    u32 getProductID(nKvDiag100::tStatus2& status);
    u32 getKind(nKvDiag100::tStatus2&) { return 1; }  // the same on the older boards
    u32 isSimulated(nKvDiag100::tStatus2&) { return deviceInfo_.simulated; }
    u32 countChildDevices(nKvDiag100::tStatus2& status);
    void writeChildDevices(nKvRt100::iControlParameterBlock& out, nKvDiag100::tStatus2& status);

    nKvBroker100::tGUID deviceGUID_;
    u32 deviceID_ = 0xFFFFFFFF;
    nKvRt100::tResourcePool* poolRoot_ = nullptr;  // null until initialize
    iDevice* node_ = nullptr;
    u32 productID_ = 0;
    nSylP100::tDeviceInfo deviceInfo_;
    std::unique_ptr<tChildDeviceGUIDList> childDevices_;

    std::unique_ptr<tBoard> board_;
    std::unique_ptr<iTarselRoutableRegistrar> registrar_;
    std::unique_ptr<nKvRt100::iResourcePool> releasedPlaceholder_;
    bool isReleased_ = false;
    bool isDeviceReserved_ = false;
    bool isRoutingReserved_ = false;
};

}  // namespace nSylR100
