/*
 * Keeps what has been written for the next entry of a scan list that belongs to someone else, and
 * answers register accesses from that state.
 */
#pragma once

#include <optional>

#include "simulation/blocks/analog/tScanList.h"
#include "simulation/qrt/tQRTAIFIFO.h"

namespace nSimulation {

// Scan list, ranges and input sources of the older boards.
class tQRTFrontEnd {
  public:
    tQRTFrontEnd(const tModelRecord& model, tScanList<tQRTAIFIFO>& list, const tBoardTime& time)
        : model_(model), list_(list), modeBusy_(time) {}

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value);
    void holdModeBusy(bool on) { modeBusy_.hold(on); }

  private:
    void append(u32 rangeCode);
    void setSource(u32 value);
    f64 getRangeEnd(u32 code, bool isInternal) const;
    // True if an internal entry carries its input code itself; then inputCode_ keeps its 0, as
    // setSource() is not reached.
    bool hasSourceInEntry() const { return model_.variant == tVariant::kLegacy; }

    // Both references have to outlive this object.
    const tModelRecord& model_;
    tScanList<tQRTAIFIFO>& list_;
    // Appending does not clear these, so several range codes in a row repeat the same entry.
    u32 nextEntry_ = 0, nextInternalChannel_ = 0;
    u32 inputCode_ = 0;
    bool isModeOn_ = false;
    tSettlingBit modeBusy_;
};

}  // namespace nSimulation
