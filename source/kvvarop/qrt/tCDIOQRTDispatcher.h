#pragma once

#include "kvvarop/cdio/iCDIODispatcher.h"
#include "kvvarop/qrt/tPassThroughDispatcher.h"
#include "kvvarorlp/registers/tCDIO.h"

namespace nSylP100 {

inline constexpr u32 kCDIOQRTSourceCount = 4;

// Shares the chip's pass-through 0 between the two FIFOs of correlated digital I/O. They have no interrupts
// for an overrun or for being empty.
class tCDIOQRTDispatcher final : public tPassThroughDispatcher<kCDIOQRTSourceCount>, public iCDIODispatcher {
  public:
    tCDIOQRTDispatcher(nKvQrt200::tInterruptDispatcher& chip, nSylRLP100::tCDIO& map, tStatus2& status)
        : tPassThroughDispatcher(chip, nKvQrt200::kPassThru0, status), map_(map) {}
    ~tCDIOQRTDispatcher() override { shutDown(); }

    std::unique_ptr<iInterruptSource> makeSource(tCDIOInterruptKind kind) override;
    bool isEnabled(u32 source) const override;
    bool isAsserted(u32 source, tStatus2& status) override;

  private:
    void writeEnable(u32 source, bool on, tStatus2& status) override;

    nSylRLP100::tCDIO& map_;
};

}  // namespace nSylP100
