/*
 * Declares the block that fills the board's scan list and reports list changes and mode changes
 * through separate busy bits.
 */
#pragma once

#include <optional>

#include "simulation/blocks/analog/tScanList.h"
#include "simulation/tarsel/tTarselAIFIFO.h"

namespace nSimulation {

// Scan list, ranges and input sources of the newer boards.
class tTarselFrontEnd {
  public:
    tTarselFrontEnd(tScanList<tTarselAIFIFO>& list, const tBoardTime& time)
        : list_(list), listBusy_(time), modeBusy_(time) {}

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value);
    void holdListBusy(bool on) { listBusy_.hold(on); }
    void holdModeBusy(bool on) { modeBusy_.hold(on); }

  private:
    void setModes(u32 value);

    // Not owned: the list has to outlive this object.
    tScanList<tTarselAIFIFO>& list_;
    // Stays in force after an append, so several ranges in a row apply to the same channel until
    // 0x410 is written again.
    u32 nextChannel_ = 0;
    u32 inputCode_ = 0;
    bool isMode14_ = false, isMode15_ = false;
    tSettlingBit listBusy_, modeBusy_;
};

}  // namespace nSimulation
