#pragma once

#include <array>
#include <memory>

#include "kvvarop/dio/tarsel/tarselChassisLink.h"
#include "kvvarop/tarsel/tTarselBus.h"

namespace nSylP100 {

// The static lines of a newer board: the port and the PFI lines, or the fixed inputs and the fixed outputs.
class tTarselSylvarDIOSubsystem {
  public:
    static constexpr u32 kPortCount = 2;

    tTarselSylvarDIOSubsystem(tTarselSylvarBus& bus, const nSylRLP100::tDIORecord& record,
                              nKvDiag100::tStatus2& status);

    // The entries are for port 0, then for lines 0 to 7 and 8 to 15 of port 1. Without entries every line is
    // an input.
    void applyPowerUpStates(std::span<const nKvPwrupR000::tPowerupState> states,
                            nKvDiag100::tStatus2& status);

    std::array<std::unique_ptr<iDigController>, kPortCount> controllers;
    std::array<std::unique_ptr<tImmedDigLatchingPrim>, kPortCount>
        latchingPrims;  // none with fixed directions

    // Null on a board without the chassis link.
    std::unique_ptr<nKvDigP100::iCNDX_HWTimingController> hwTimingController;
    std::unique_ptr<nKvDigP100::iCNDX_SWTimingController> swTimingController;
    std::unique_ptr<iCommRoutingPrim> commRoutingPrim;
    std::unique_ptr<nKvDigP100::iImmedDigPrim> cndxDigController;
};

}  // namespace nSylP100
