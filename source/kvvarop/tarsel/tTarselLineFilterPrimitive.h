#pragma once

#include <array>

#include "kvvarop/tarsel/tarselModes.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/registers/tTarsel.h"

namespace nSylP100 {

// The glitch filters of the PFI and trigger lines. Tasks share it; each sets the lines that it has reserved.
class tTarselLineFilterPrimitive {
  public:
    static constexpr u32 kLineGroups = 2;  // by tFilteredLines
    static constexpr std::array<u32, kLineGroups> kLines{16, 8};
    static constexpr u32 kFilters = kLargeFilter + 1;

    tTarselLineFilterPrimitive(nSylRLP100::nTarsel::tTarsel& map, const nSylRLP100::tLineFilterRecord& record)
        : map_(map), fitted_{record.pfiLineCount, record.triggerLineCount} {}

    // A line that the board cannot filter or an unknown filter gives kStatusInconsistent; other groups are
    // ignored.
    void checkLineFilter(u32 line, u32 filter, u32 group, nKvDiag100::tStatus2& status);
    // Checks the filter and stores it; `apply` writes it to the board.
    void setLineFilter(u32 line, u32 filter, u32 group, nKvDiag100::tStatus2& status);
    void apply(nKvDiag100::tStatus2& status);

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
    const std::array<u32, kLineGroups> fitted_;
    std::array<u32, kLineGroups> pending_{};  // as the registers want them; protected by the PFI group
};

}  // namespace nSylP100
