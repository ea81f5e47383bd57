/*
 * Ties a pair of counters to the ASIC that carries them. Interrupts arrive at four small handler
 * objects, which pass them to the counters' dispatcher, while DMA requests are routed and switched
 * through fields of the ASIC's register map. The composite at the end builds the register window,
 * the dispatcher and the DMA tap from one bus object and keeps them together.
 */
#pragma once

#include "kvvarop/tarsel/tTarselBus.h"
#include "kvvarorlp/interrupts/tVCTCtrInterruptDispatcher.h"
#include "kvvctrp/counters.h"

// What the counter library cannot know about the ASIC that carries its counters.
namespace nSylR100 {

// The counters' interrupts come through four sources of the ASIC's dispatcher.
class tTarselCtrInterruptDispatcher final : public nKvVct100::tVCTCtrInterruptDispatcher {
  public:
    tTarselCtrInterruptDispatcher(nSylRLP100::tTarselInterruptDispatcher& asic,
                                  nKvVct100::tVCTCtrHelper& registers, nKvDiag100::tStatus2& status)
        : tVCTCtrInterruptDispatcher(registers, status), asic_(asic) {}
    // Called here because virtual calls from the base destructor would no longer reach this
    // class's disconnect and switchSource, and the handlers attached to the ASIC would already be
    // destroyed.
    ~tTarselCtrInterruptDispatcher() override { shutDown(); }

  private:
    // handlePrimary has no argument that tells which source fired, so there is one object for each
    // source, and it remembers its own.
    struct tCtrInterruptHandler final : nKvRtkit100::iInterruptHandler,
                                        nKvRtkit100::iSecondaryInterruptHandler {
        tCtrInterruptHandler(tTarselCtrInterruptDispatcher& owner, u32 source)
            : owner(owner), source(source) {}
        u32 handlePrimary() override;
        void handleSecondary() override { owner.handleSecondary(); }

        tTarselCtrInterruptDispatcher& owner;
        const u32 source;
    };

    void connect(nKvDiag100::tStatus2& status) override;
    void disconnect(nKvDiag100::tStatus2& status) override;
    void switchSource(u32 source, bool on, nKvDiag100::tStatus2& status) override;

    nSylRLP100::tTarselInterruptDispatcher& asic_;
    // connect uses each handler's source as the index into the table of ASIC sources, so both must
    // follow the same numbering.
    tCtrInterruptHandler asicHandlers_[4]{
        {*this, kindA(0)}, {*this, kindA(1)}, {*this, kindB(0)}, {*this, kindB(1)}};
};

class tTarselVCTDMATap final : public nKvVctR100::iVCTDMATap {
  public:
    explicit tTarselVCTDMATap(nSylRLP100::nTarsel::tTarsel& map) : map_(map) {}

    void connect(u32 dmaChannel, u32 counter, nKvDiag100::tStatus2& status) override;
    // Selects code 0 for the counter, which needs no channel. Its errors are collected apart, so a
    // failed selection does not keep the requests from being switched off.
    void disconnect(u32 dmaChannel, u32 counter, nKvDiag100::tStatus2& status) override;
    void enable(u32 counter, nKvDiag100::tStatus2& status) override { switchRequests(counter, true, status); }
    void disable(u32 counter, nKvDiag100::tStatus2& status) override;

  private:
    // A counter above 1 writes nothing and raises no error, here and in switchRequests.
    void select(u32 counter, u32 code, nKvDiag100::tStatus2& status);
    void switchRequests(u32 counter, bool on, nKvDiag100::tStatus2& status);

    nSylRLP100::nTarsel::tTarsel& map_;
};

struct tTarselVCTCompositeContainer {
    tTarselVCTCompositeContainer(const nSylP100::tTarselBus& bus, nKvDiag100::tStatus2& status)
        : map(bus.getDeviceID(), nKvVct100::tCtrPair::kWindowOffset, &status),
          dispatcher(*bus.getDispatcher(), registers, status),
          dmaTap(*bus.getMap()) {}

    // Members are built in the order of declaration: registers needs map, and dispatcher needs
    // registers. Destruction runs backwards, so the dispatcher shuts down while both still exist.
    nKvVct100::tCtrPair map;
    nKvVct100::tVCTCtrHelper registers{map};
    tTarselCtrInterruptDispatcher dispatcher;
    tTarselVCTDMATap dmaTap;
    nKvVctR100::tRoutableCtrPair routable{&map};
    tSyncAtomicU32 useCount;
};

}  // namespace nSylR100
