#pragma once

#include "kvdigrp/immediateDigital.h"
#include "kvrtkit/reservers.h"
#include "kvvarop/cdio/tBaseCDIOSubsystem.h"

namespace nSylR100 {

inline constexpr const char* kImmedDigWriteRedirectorName = "ImmedDigWriteRedirector";

// Supervises a task's lines on the port that static and correlated I/O share. It gives them their modes
// through the board's redirector.
class tCDIOImmedDigSupervisor final : public nKvDigR110::tImmedDigSup {
  public:
    void reserveResource(nKvDiag100::tStatus2& status) override;
    void releaseResource(nKvDiag100::tStatus2& status) override;
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 nKvDiag100::tStatus2& status) override;

  private:
    void commit(nKvDiag100::tStatus2& status);
    void select(nKvRt100::iControlParameterBlock* in, bool on, nKvDiag100::tStatus2& status);
    void configure(u32 lines, u32 mode, nKvDiag100::tStatus2& status);

    nKvRt100::tGeneralIdentifier redirectorID_;
    nKvRtkit100::tSingularReserver<nSylP100::iImmedDigWriteRedirector> redirector_{redirectorID_, runtime};
    u32 correlatedLines_ = 0;  // a mask of the lines to which this task has given a correlated mode
};

}  // namespace nSylR100
