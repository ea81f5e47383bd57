#pragma once

#include <optional>

#include "kvdigrp/immediateDigital.h"
#include "kvvaror/dio/digReservers.h"

// Static lines that are PFI terminals: a task holds them against routes as well.
namespace nSylR100 {

class tTarselPFIDigSupervisor : public nKvDigR110::tImmedDigSup {
  public:
    void reserveResource(nKvDiag100::tStatus2& status) final;
    void releaseResource(nKvDiag100::tStatus2& status) final;

  protected:
    tTarselPFIDigReserver::tLineTable inputTable_, outputTable_;

  private:
    std::optional<tTarselPFIDigReserver> terminals_;  // while they are held
};

// The direction of these lines is fixed, so a task cannot select or release them, and commit is the only
// control code.
class tTarselFixedDirectionDigSupervisor : public tTarselPFIDigSupervisor {
  public:
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 nKvDiag100::tStatus2& status) final;
};

class tTarsel37PinDigSupervisor final : public tTarselFixedDirectionDigSupervisor {
  public:
    tTarsel37PinDigSupervisor() {
        inputTable_ = {.first = 0, .count = 6};
        outputTable_ = {.first = 6, .count = 4};
    }
};

}  // namespace nSylR100
