#pragma once

#include "kvchipp/tBusDispatcher.h"
#include "kvqrt2p/tMemMappedQRT.h"

namespace nKvQrt200 {

// The chip's interrupt sources, in the order of service. A pass-through source belongs to a block outside the
// chip; it is never acknowledged, its handler removes the cause.
enum tSource : u32 {
    kAIOverflow,
    kAIOverrun,
    kAIFIFO,
    kAISCTC,  // the last scan of a record has begun
    kAIScanStart,
    kAIScanStop,
    kCounter0TC,
    kPassThru0,  // correlated digital I/O
    kAOBCTC,
    kAOOverrun,
    kAOFIFO,
    kAOUpdate,
    kCounter1TC,
    kPassThru1,  // the FIFOs in the FPGA
    kSourceCount,
};

// Owns the interrupt of an older board. The map outlives it.
class tInterruptDispatcher final : public nKvChip100::tBusDispatcher<kSourceCount> {
  public:
    tInterruptDispatcher(u32 outputPolarity, u32 outputSelect, u32 passThru0Polarity, u32 passThru1Polarity,
                         tMemMappedQRT& map, u32 interruptNumber, tStatus2& status);
    ~tInterruptDispatcher() override;

    // ISR-safe.
    bool isEnabled(u32 source) const;
    bool isAsserted(u32 source, tStatus2& status);  // by its status bit, enabled or not
    void acknowledge(u32 source, tStatus2& status);

    tMemMappedQRT& getMap() const { return map_; }

  private:
    void enableInterrupts(tStatus2& status) override { switchMasters(true, status); }
    void disableInterrupts(tStatus2& status) override { switchMasters(false, status); }
    void switchSource(u32 source, bool on, tStatus2& status) override;
    void switchMasters(bool on, tStatus2& status);

    u32 runPrimaryStage() override;
    u32 serve(u32 source);
    bool isAssertedIn(u32 source, u32 word) const;

    tMemMappedQRT& map_;
    // Overflow and overrun have one enable bit, which is set while either is wanted.
    std::array<std::atomic<bool>, 2> isAIErrorWanted_{};
};

}  // namespace nKvQrt200
