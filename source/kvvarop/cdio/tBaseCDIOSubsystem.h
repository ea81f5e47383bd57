#pragma once

#include "kvdigrp/digitalPrimitives.h"
#include "kvvarop/cdio/dmaTaps.h"
#include "kvvarop/cdio/immediateTaps.h"
#include "kvvarop/cdio/interruptTaps.h"

namespace nSylP100 {

// Static and correlated I/O share the lines of a port. So the tasks on that port do not change its lines
// themselves, but all through this one object.
class iImmedDigWriteRedirector : public nKvDigP100::iImmedDigPrim {
  public:
    explicit iImmedDigWriteRedirector(tBaseCDOFIFO& fifo) : fifo_(fifo) {}

    void setTarget(nKvDigP100::iImmedDigPrim* port) { target_ = port; }
    u32 read(u32 mask, u32& value, nKvDiag100::tStatus2& status) override {
        return getTarget().read(mask, value, status);
    }
    // Lines of correlated output show the last sample that has left the FIFO, so a write goes through that.
    // It is for the time when no output runs.
    u32 write(u32 mask, u32 value, nKvDiag100::tStatus2& status) override;

  protected:
    nKvDigP100::iImmedDigPrim& getTarget() const { return *target_; }

  private:
    tBaseCDOFIFO& fifo_;
    std::atomic<nKvDigP100::iImmedDigPrim*> target_ = nullptr;
};

// The correlated digital I/O of a board. A generation makes the FIFOs and the redirector; the taps are the
// same on all.
class tBaseCDIOSubsystem {
  public:
    virtual ~tBaseCDIOSubsystem() = default;

    // In the order in which they must be created: each object uses only those above it.
    std::unique_ptr<tBaseCDIFIFO> cdiFIFO;
    std::unique_ptr<tBaseCDIInterruptTap> cdiInterruptTap;
    std::unique_ptr<tBaseCDIImmediateTap> cdiImmediateTap;
    std::unique_ptr<tBaseCDIDMATap> cdiDMATap;
    std::unique_ptr<tBaseCDOFIFO> cdoFIFO;
    std::unique_ptr<tBaseCDOInterruptTap> cdoInterruptTap;
    std::unique_ptr<tBaseCDOImmediateTap> cdoImmediateTap;
    std::unique_ptr<tBaseCDODMATap> cdoDMATap;
    std::unique_ptr<iImmedDigWriteRedirector> writeRedirector;

  protected:
    void createTaps(const nKvBroker100::tGUID& device, const tDeviceInfo& info, nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
