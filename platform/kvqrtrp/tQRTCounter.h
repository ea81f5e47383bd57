#pragma once

#include <memory>
#include <string_view>

#include "kvqrt2p/tInterruptDispatcher.h"
#include "kvrtp/resourcePools.h"

namespace nKvQrtR100 {

inline constexpr const char* kQRTCounter0Name = "QRTCounter0";
inline constexpr const char* kQRTCounter1Name = "QRTCounter1";

// The board's way from a counter to a DMA channel.
class iQRTCounterDMATap {
  public:
    virtual ~iQRTCounterDMATap() = default;
    virtual void enable(u32 counter, u32 dmaChannel, u32 useSelector, nKvDiag100::tStatus2& status) = 0;
    virtual void disable(u32 counter, nKvDiag100::tStatus2* status) = 0;
};

struct tQRTCounterSettings {
    u32 source = 0, sourcePolarity = 0;
    u32 gate = 0, gatePolarity = 0;
    u32 gateMode = 0;  // 0 none, 1 counts while it is active, 2 starts at its edge
    u32 countUp = 0;
    u32 alternateLoads = 0;  // reloads take A and B in turn
    u32 toggleOutput = 0;    // at the terminal count, else a pulse
    u32 stopAtTerminalCount = 0;
    u32 loadA = 0, loadB = 0;
};

// One of the chip's two 24-bit counters. Map, tap and dispatcher outlive it.
class tQRTCounter {
  public:
    tQRTCounter(u32 number, nKvQrt200::tMemMappedQRT& map, iQRTCounterDMATap& dmaTap,
                nKvQrt200::tInterruptDispatcher& dispatcher)
        : number_(number), map_(map), dmaTap_(dmaTap), dispatcher_(dispatcher) {}
    ~tQRTCounter();
    tQRTCounter(const tQRTCounter&) = delete;
    tQRTCounter& operator=(const tQRTCounter&) = delete;

    // Both are in force from the next commit on. The handlers hear of the terminal count.
    void setSettings(const tQRTCounterSettings& settings, nKvDiag100::tStatus2& status);
    void setHandlers(nKvRtkit100::iInterruptHandler* primary,
                     nKvRtkit100::iSecondaryInterruptHandler* secondary);

    void commit(nKvDiag100::tStatus2& status);
    void arm(nKvDiag100::tStatus2& status);
    u32 read(nKvDiag100::tStatus2& status);
    void disarm(nKvDiag100::tStatus2& status);
    void uncommit(nKvDiag100::tStatus2& status);

    // Each active edge of the gate then sends the count to the channel.
    void enableDMA(u32 dmaChannel, nKvDiag100::tStatus2& status);
    void disableDMA(nKvDiag100::tStatus2* status);

  private:
    nKvQrt200::tField own(nKvQrt200::tField ofCounter0) const {
        return ofCounter0 + number_ * nKvQrt200::kRegistersPerCounter;
    }
    u32 getSource() const { return number_ == 0 ? nKvQrt200::kCounter0TC : nKvQrt200::kCounter1TC; }
    void detach(nKvDiag100::tStatus2& status);

    const u32 number_;
    nKvQrt200::tMemMappedQRT& map_;
    iQRTCounterDMATap& dmaTap_;
    nKvQrt200::tInterruptDispatcher& dispatcher_;
    tQRTCounterSettings settings_;
    nKvRtkit100::iInterruptHandler* primary_ = nullptr;
    nKvRtkit100::iSecondaryInterruptHandler* secondary_ = nullptr;
    bool isAttached_ = false;
    bool isArmed_ = false;
    bool movesByDMA_ = false;
};

// A counter as the pool that a driver files: one holder at a time, and the next finds it as new.
class tQRTCounterResource final : public nKvRt100::iLeafResourcePool,
                                  public nKvRt120::iTypeSafeResource<tQRTCounter*> {
  public:
    // The name selects the counter; another one gives kStatusInconsistent and null.
    static std::unique_ptr<tQRTCounterResource> createQRTCounterResource(
        nKvQrt200::tMemMappedQRT& map, iQRTCounterDMATap& dmaTap, nKvQrt200::tInterruptDispatcher& dispatcher,
        std::string_view name, nKvDiag100::tStatus2& status);

    tQRTCounterResource(u32 number, nKvQrt200::tMemMappedQRT& map, iQRTCounterDMATap& dmaTap,
                        nKvQrt200::tInterruptDispatcher& dispatcher)
        : iTypeSafeResource(&counter_), counter_(number, map, dmaTap, dispatcher) {}

    u32 reserve(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        return strategy_.reserve(identifier, status);
    }
    void release(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;
    u32 isReserved(nKvDiag100::tStatus2&) override { return strategy_.holder; }

  private:
    tQRTCounter counter_;
    nKvRt100::tExclusiveReservationStrategy strategy_;
};

}  // namespace nKvQrtR100
