#pragma once

#include "kvvarorlp/registers/tCtrPair.h"

namespace nKvVct100 {

// Finds the register field of either counter for a generic field index. An index that this pair does not have
// gives kStatusRegisterIdOutOfRange.
class tVCTCtrHelper final : public iVCTCtrRegisters {
  public:
    static constexpr u32 kFieldCount = 81;

    // The newer boards' ASIC switches the counters' interrupts for them.
    explicit tVCTCtrHelper(tCtrPair& map, bool hasOwnInterrupts = false)
        : map_(map), hasOwnInterrupts_(hasOwnInterrupts) {}

    void write(u32 counter, u32 index, u32 value, bool force, nKvDiag100::tStatus2& status) override;
    u32 read(u32 counter, u32 index, nKvDiag100::tStatus2& status) override;
    void lockConfiguration(u32 counter, nKvDiag100::tStatus2& status) override;
    void unlockConfiguration(u32 counter, nKvDiag100::tStatus2& status) override;

    tCtrPair& getMap() const { return map_; }

  private:
    u32 find(u32 counter, u32 index) const;

    tCtrPair& map_;
    const bool hasOwnInterrupts_;
};

}  // namespace nKvVct100
