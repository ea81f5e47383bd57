#pragma once

#include <array>
#include <atomic>
#include <optional>

#include "kvhostp/tSyncAtomicU32.h"
#include "kvroute2p/routing.h"
#include "kvrtp/resourcePools.h"
#include "kvvct/counterInterfaces.h"

// The two counters of the newer boards. What switches off, releases or disconnects acts whatever the status
// holds.
namespace nKvVctR100 {

inline constexpr const char* kCounterResourceName = "nKvVctR100::tVCTCounterResource";

class iVCTDMATap {
  public:
    virtual ~iVCTDMATap() = default;
    // Routes the counter's requests to the channel and switches them on.
    virtual void connect(u32 dmaChannel, u32 counter, nKvDiag100::tStatus2& status) = 0;
    virtual void disconnect(u32 dmaChannel, u32 counter, nKvDiag100::tStatus2& status) = 0;
    virtual void enable(u32 counter, nKvDiag100::tStatus2& status) = 0;
    virtual void disable(u32 counter, nKvDiag100::tStatus2& status) = 0;
};

struct tVCTCounterSettings {
    u32 source = 0, sourcePolarity = 0, gate = 0, gatePolarity = 0;
    u32 gateMode = 0;  // 0 none, 1 level, 2 edge
    u32 countUp = 0, alternateLoads = 0, toggleOutput = 0, stopAtTerminalCount = 0, loadA = 0, loadB = 0;
};

class tVCTCounter {
  public:
    tVCTCounter(u32 counter, nKvVct100::iVCTCtrRegisters* registers, nKvVct100::iVCTCtrInterrupts* interrupts,
                iVCTDMATap* dmaTap)
        : counter_(counter), registers_(registers), interrupts_(interrupts), dmaTap_(dmaTap) {}

    // These three change nothing while the counter is committed. Handlers are borrowed until the counter is
    // released.
    void setSettings(const tVCTCounterSettings& settings, nKvDiag100::tStatus2& status);
    void setHandlers(nKvRtkit100::iInterruptHandler* primary,
                     nKvRtkit100::iSecondaryInterruptHandler* secondary);  // terminal count
    void setDataHandlers(nKvRtkit100::iInterruptHandler* primary,
                         nKvRtkit100::iSecondaryInterruptHandler* secondary);  // stored counts

    void commit(nKvDiag100::tStatus2& status);
    void arm(nKvDiag100::tStatus2& status);
    void disarm(nKvDiag100::tStatus2& status);  // also from the counter's own handlers
    void uncommit(nKvDiag100::tStatus2& status);
    u32 read(nKvDiag100::tStatus2& status);

    // To be called before arm. Stored counts then go to this channel, which the caller has reserved, and not
    // to the data handlers.
    void enableDMA(u32 dmaChannel, nKvDiag100::tStatus2& status);
    void disableDMA(nKvDiag100::tStatus2& status);

  private:
    struct tHandlers {
        nKvRtkit100::iInterruptHandler* primary = nullptr;
        nKvRtkit100::iSecondaryInterruptHandler* secondary = nullptr;
    };

    void program(nKvDiag100::tStatus2& status);
    void handOver(const tHandlers& terminalCount, const tHandlers& data);

    const u32 counter_;
    nKvVct100::iVCTCtrRegisters* const registers_;
    nKvVct100::iVCTCtrInterrupts* const interrupts_;
    iVCTDMATap* const dmaTap_;
    tVCTCounterSettings settings_;
    tHandlers terminalCountHandlers_, dataHandlers_;
    std::optional<u32> dmaChannel_;
    bool isCommitted_ = false;
    std::atomic<bool> isArmed_ = false, isDataEnabled_ = false;
};

// The pool of one counter: one holder at a time, who finds it at rest. All pointers are borrowed; the pair
// shares `useCount`, which may be null.
class tVCTCounterResource : public nKvRt100::iLeafResourcePool,
                            public nKvRt120::iTypeSafeResource<tVCTCounter*> {
  public:
    tVCTCounterResource(tSyncAtomicU32* useCount, u32 counter, nKvVct100::iVCTCtrRegisters* registers,
                        nKvVct100::iVCTCtrInterrupts* interrupts, iVCTDMATap* dmaTap,
                        nKvDiag100::tStatus2& status);
    ~tVCTCounterResource() override;

    u32 reserve(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;
    void release(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;
    u32 isReserved(nKvDiag100::tStatus2&) override { return strategy_.holder; }

  private:
    tSyncAtomicU32* const useCount_;
    tVCTCounter counter_;
    nKvRt100::tExclusiveReservationStrategy strategy_;
    i32 refusal_ = 0;  // of every reservation, when the arguments were wrong
};

// Routing attributes are composite ids of the pair's map, and are written at once.
class tRoutableCtrPair : public nKvRoute210::iRoutableResource {
  public:
    explicit tRoutableCtrPair(nKvVct100::iCtrPairFieldWriter* map) : map_(map) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2& status) override;
    void flush(nKvDiag100::tStatus2&) override {}

  private:
    nKvVct100::iCtrPairFieldWriter* const map_;
};

}  // namespace nKvVctR100
