#pragma once

#include "kvchipp/tTwoStageDispatcher.h"
#include "kvvarorlp/registers/tVCTCtrHelper.h"
#include "kvvarorlp/statusHelpers.h"

namespace nKvVct100 {

// Shares the interrupt of each counter between its two kinds: the terminal count and a count stored at a gate
// edge. Whoever owns the counters' interrupt derives from this, connects the two stages and switches the
// kinds.
class tVCTCtrInterruptDispatcher : public nSylRLP100::tTwoStageDispatcher<4>, public iVCTCtrInterrupts {
  public:
    void enableKindA(u32 counter, nKvDiag100::tStatus2& status) override { enable(kindA(counter), status); }
    void enableKindB(u32 counter, nKvDiag100::tStatus2& status) override { enable(kindB(counter), status); }
    void disableKindA(u32 counter, nKvDiag100::tStatus2& status) override {
        disableSource(kindA(counter), status);
    }
    void disableKindB(u32 counter, nKvDiag100::tStatus2& status) override {
        disableSource(kindB(counter), status);
    }
    void setKindAHandlers(u32 counter, nKvRtkit100::iInterruptHandler* primary,
                          nKvRtkit100::iSecondaryInterruptHandler* secondary) override {
        setHandlers(kindA(counter), primary, secondary);
    }
    void setKindBHandlers(u32 counter, nKvRtkit100::iInterruptHandler* primary,
                          nKvRtkit100::iSecondaryInterruptHandler* secondary) override {
        setHandlers(kindB(counter), primary, secondary);
    }

  protected:
    tVCTCtrInterruptDispatcher(tVCTCtrHelper& registers, nKvDiag100::tStatus2& status)
        : tTwoStageDispatcher(registers.getMap().getBus(), status), registers_(registers) {}

    static constexpr u32 kindA(u32 counter) { return counter % 2; }
    static constexpr u32 kindB(u32 counter) { return 2 + counter % 2; }

    // Answers as an interrupt handler does, but never 0, because the caller knows that it was this counter.
    u32 handlePrimary(u32 counter);
    void handleSecondary() { runSecondaryStage(); }

    // Writes the enable bits of counters that have their own. For other chips a derived class overrides it.
    void switchSource(u32 source, bool on, nKvDiag100::tStatus2& status) override;
    // An overriding switchSource calls this.
    void noteSwitched(u32 source, bool on) { isEnabled_[source] = on; }

  private:
    void enable(u32 source, nKvDiag100::tStatus2& status);
    void setHandlers(u32 source, nKvRtkit100::iInterruptHandler* primary,
                     nKvRtkit100::iSecondaryInterruptHandler* secondary);

    tVCTCtrHelper& registers_;
    std::array<i32, 4> attachCodes_{};  // setting handlers has no status: the enable tells how it went
    std::array<bool, 4> isEnabled_{};   // changes in atomic sequences
};

}  // namespace nKvVct100
