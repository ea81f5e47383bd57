#pragma once

#include "kvvarop/dio/digitalInterfaces.h"
#include "kvvarorlp/registers/tTarsel.h"

// The link to a signal-conditioning chassis: four primitives, each reserved on its own, that share one
// control register. All of them lock it through the register group of the chassis outputs.
namespace nSylP100 {

class iCommRoutingPrim : public nKvDigP100::iCNDXCommRoutingPrim {
  public:
    virtual void setPortReserver(iDigReserver* reserver) = 0;
    virtual void setPFIReserver(iDigReserver* reserver) = 0;
};

// Takes port lines 0, 1, 2 and 4 and PFI10 away from the tasks and gives them to the chassis.
class tTarselCommRoutingPrim final : public iCommRoutingPrim {
  public:
    tTarselCommRoutingPrim(nSylRLP100::nTarsel::tTarsel& map, nKvDigP100::iImmedDigPrim& port,
                           nKvDiag100::tStatus2& status);

    void route(u32 kind, nKvDiag100::tStatus2& status) override;
    void unroute(u32 kind, nKvDiag100::tStatus2& status) override;
    void unrouteAll(nKvDiag100::tStatus2& status) override;
    void setPortReserver(iDigReserver* reserver) override { portReserver_ = reserver; }
    void setPFIReserver(iDigReserver* reserver) override { pfiReserver_ = reserver; }

  private:
    void reserveLines(nKvDiag100::tStatus2& status);
    void releaseLines(nKvDiag100::tStatus2& status);
    void switchLines(bool on, nKvDiag100::tStatus2& status);
    void switchPFI(bool on, nKvDiag100::tStatus2& status);
    void switchOutputs(bool on, nKvDiag100::tStatus2& status);

    nSylRLP100::nTarsel::tTarsel& map_;
    nKvDigP100::iImmedDigPrim& port_;
    iDigReserver* portReserver_ = nullptr;
    iDigReserver* pfiReserver_ = nullptr;
    bool holdsLines_ = false;  // all five or none
};

// The communication lines as a port: 0, 1 and 2 go out, 4 comes in.
class tTarselCNDXDigController final : public nKvDigP100::iImmedDigPrim {
  public:
    explicit tTarselCNDXDigController(nSylRLP100::nTarsel::tTarsel& map);

    u32 read(u32 mask, u32& value, nKvDiag100::tStatus2& status) override;
    u32 write(u32 mask, u32 value, nKvDiag100::tStatus2& status) override;
    void configureLines(u32, u32, nKvDiag100::tStatus2&) override {}

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
};

class tTarselHWTimingController final : public nKvDigP100::iCNDX_HWTimingController {
  public:
    tTarselHWTimingController(nSylRLP100::nTarsel::tTarsel& map, nKvDiag100::tStatus2& status);

    void enable(nKvDiag100::tStatus2& status) override;
    void disable(nKvDiag100::tStatus2& status) override;
    void setMode(u32 mode, nKvDiag100::tStatus2& status) override;
    void start(nKvDiag100::tStatus2& status) override;
    u8 readStatus(nKvDiag100::tStatus2& status) override;
    void writeControl(u8 value, nKvDiag100::tStatus2& status) override;
    u32 isBusy(nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
    bool isStarted_ = false;
};

class tTarselSWTimingController final : public nKvDigP100::iCNDX_SWTimingController {
  public:
    explicit tTarselSWTimingController(nSylRLP100::nTarsel::tTarsel& map) : map_(map) {}

    void setMode(u32 mode, nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
};

}  // namespace nSylP100
