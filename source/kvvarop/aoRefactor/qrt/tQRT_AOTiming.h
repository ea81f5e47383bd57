/*
 * Fits the general output timing engine to one chip by means of a traits struct: constants, field
 * tables and a few hooks that tAOTimingEngine takes as its template argument. The engine class
 * adds only a constructor, so a change in the sequence of a generation belongs in the engine and a
 * change in registers belongs here.
 */
#pragma once

#include <array>
#include <utility>

#include "kvvarop/aoRefactor/tAOTimingEngine.h"
#include "kvvarop/qrt/tCTRDMATap.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

// The AO timing block of the older boards' timing-controller chip.
struct tQRT_AOTimingChip {
    using tField = nKvQrt200::tField;
    using tRegisterID = nKvQrt200::tRegisterID;

    static constexpr u32 kGroup = nKvQrt200::kAOGroup;
    static constexpr u32 kIdleUISource = nKvQrt200::kOwnSource;
    static constexpr u32 kFirstUCLoadOffset = 0;  // the load itself counts as a tick
    static constexpr bool kCountsBeforeDisarm = true;
    static constexpr std::string_view kUICounterUnit = "tQRT_AO_UICounter";
    static const tAOTimingFields<tField, tRegisterID> kFields;
    static const std::array<std::pair<tRegisterID, u32>, 9> kInitialValues;
    static const std::array<tRegisterID, 5> kBoardOptions;
    static const std::array<tRegisterID, 8> kConfiguration;
    static const std::array<tRegisterID, 3> kSelections;

    // Const, yet it gives write access: the map is reached through maps and is not part of this
    // object.
    nKvQrt200::tMemMappedQRT& getMap() const { return *maps.chip; }
    void setBoardOptions(nKvDiag100::tStatus2& status);
    void checkFree(nKvDiag100::tStatus2& status);
    void warnIfTaken(nKvDiag100::tStatus2& status);

    // Members without a constructor, filled by position; a new order here needs the same order in
    // the constructor of tQRT_AOTiming. The objects have to outlive the engine.
    const tSylvarRegisterMaps& maps;
    const nSylRLP100::tQRTAOOptions& options;
    const tCTRDMATap& counterDMA;
};

class tQRT_AOTiming final : public tAOTimingEngine<tQRT_AOTimingChip> {
  public:
    tQRT_AOTiming(const tSylvarRegisterMaps& maps, const nSylRLP100::tQRTAOOptions& options,
                  const tCTRDMATap& counterDMA, tBaseAO_FIFO& fifo, nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
