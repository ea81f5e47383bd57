#pragma once

#include <algorithm>

#include "kvqrt2p/tInterruptDispatcher.h"

namespace nSylP100 {

// Shares one of the chip's pass-through inputs among the sources of the block behind it. They are levels,
// served in the order of their numbers; the input is enabled while one of them is.
template <u32 Count>
class tPassThroughDispatcher : public nKvChip100::tTwoStageDispatcher<Count>,
                               private nKvRtkit100::iInterruptHandler,
                               private nKvRtkit100::iSecondaryInterruptHandler {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    // ISR-safe.
    virtual bool isEnabled(u32 source) const = 0;
    virtual bool isAsserted(u32 source, tStatus2& status) = 0;
    void acknowledge(u32, tStatus2&) {}  // a level goes when its FIFO is served or emptied

  protected:
    tPassThroughDispatcher(nKvQrt200::tInterruptDispatcher& chip, nKvQrt200::tSource input, tStatus2& status)
        : nKvChip100::tTwoStageDispatcher<Count>(chip.getMap().getBus(), status),
          chip_(chip),
          input_(input) {}

    virtual void writeEnable(u32 source, bool on, tStatus2& status) = 0;  // in an atomic sequence

  private:
    void connect(tStatus2& status) final { chip_.attachHandler(input_, this, this, status); }
    void disconnect(tStatus2& status) final {
        chip_.disableSource(input_, status);
        chip_.detachHandler(input_, status);
    }
    void switchSource(u32 source, bool on, tStatus2& status) final {
        if (on)
            chip_.enableSource(input_, status);
        writeEnable(source, on, status);
        disableInputIfIdle(status);
    }

    // The chip drops the secondary stage of an input that is disabled. So the input stays enabled while one
    // is due, for which another task may be waiting.
    void disableInputIfIdle(tStatus2& status) {
        for (u32 source = 0; source < Count; ++source) {
            if (isEnabled(source))
                return;
        }
        if (!this->isAnyPending())
            chip_.disableSource(input_, status);
    }

    u32 handlePrimary() final {
        tStatus2 status;
        u32 most = this->kNotItsEvent;
        for (u32 source = 0; source < Count; ++source) {
            if (!isEnabled(source) || !isAsserted(source, status))
                continue;
            if (!this->hasHandler(source))  // nobody waits for it, but it would hold the line up
                switchSource(source, false, status);
            most = std::max(most, this->hasHandler(source) ? this->callPrimary(source) : this->kHandled);
        }
        return most;
    }
    void handleSecondary() final {
        tStatus2 status;
        this->runSecondaryStage();
        nKvChip100::runAtomically(this->getBus(), status, [&] { disableInputIfIdle(status); });
    }

    nKvQrt200::tInterruptDispatcher& chip_;
    const nKvQrt200::tSource input_;
};

}  // namespace nSylP100
