#pragma once

#include <vector>

#include "kvbufp/settingMacro.h"
#include "kvdigrp/digitalResources.h"
#include "kvtaskp/streams.h"

// The static lines of a task: a supervisor for each port, and streams that stand on these.
namespace nKvDigR100 {

// Control codes of a static supervisor. Each takes a u32: the lines that are to let go, or to take the task's
// line mode.
inline constexpr u32 kControlDeselectLines = 256, kControlSelectLines = 257;

class iImmedDigPrimSup : public virtual nKvBroker100::tObject {
  public:
    virtual nKvDigP100::iImmedDigPrim* getImmedDigPrim(
        nKvDiag100::tStatus2& status) = 0;  // null while none is held
};

class iDigReadablePrimSup : public virtual nKvBroker100::tObject {
  public:
    // The same object for the supervisor's whole life.
    virtual nKvDigP100::iDigReadablePrim* getReadablePrim(nKvDiag100::tStatus2& status) = 0;
};

// A sample has the ports in the order of their list, each with its value under its mask, least significant
// byte first.
struct tImmedDigPort {
    u32 lineMask = 0;
    u32 immedPrimitiveID = nKvRt100::kNoPrimitiveID;  // of the port's static supervisor
    u32 rawDataWidth = 1;                             // bytes of the port in a sample, 1 to 4
    u32 primitiveWidth = 4;                           // for the real library alone

    static auto listFields(auto& r) {
        return nKvBroker100::fields(r.lineMask, r.immedPrimitiveID, r.rawDataWidth, r.primitiveWidth);
    }
};

// The settings block of the reader and of the writer.
class tImmedDigStreamSettings : public nKvRt100::tListedSettings<tImmedDigStreamSettings> {
  public:
    // These three set the first port.
    void setLineMask(u32 mask, nKvDiag100::tStatus2& status) { set(&tImmedDigPort::lineMask, mask, status); }
    void setImmedPrimitiveID(u32 id, nKvDiag100::tStatus2& status) {
        set(&tImmedDigPort::immedPrimitiveID, id, status);
    }
    void setRawDataWidth(u32 bytes, nKvDiag100::tStatus2& status) {
        set(&tImmedDigPort::rawDataWidth, bytes, status);
    }

    void setPorts(const std::vector<tImmedDigPort>& ports, nKvDiag100::tStatus2& status);
    const std::vector<tImmedDigPort>& getPorts() const { return ports_; }

    static auto listFields(auto& r) { return nKvBroker100::fields(r.ports_); }

  private:
    void set(u32 tImmedDigPort::* field, u32 value, nKvDiag100::tStatus2& status);

    std::vector<tImmedDigPort> ports_ = std::vector<tImmedDigPort>(1);
};

// The settings block of the input stream.
class tDigStreamSettings : public nKvRt100::tListedSettings<tDigStreamSettings> {
    // clang-format off
    KV_SETTING(u32, ReaderPrimitiveID, nKvRt100::kNoPrimitiveID)
    KV_SETTING(u32, RawDataWidth,      1)  // of a whole sample
    KV_SETTING(u32, PrimitiveWidth,    4)  // for the real library alone, like the next
    KV_SETTING(u32, ReadOnDemand,      1)
    // clang-format on

  public:
    static auto listFields(auto& r) {
        return nKvBroker100::fields(r.ReaderPrimitiveID_, r.RawDataWidth_, r.PrimitiveWidth_,
                                    r.ReadOnDemand_);
    }
};

}  // namespace nKvDigR100

namespace nKvDigR110 {

class tImmedDigSettings : public nKvRt100::tListedSettings<tImmedDigSettings> {
    // clang-format off
    KV_SETTING(nKvRt100::tGeneralIdentifier, PrimitiveIdentifier, {})
    KV_SETTING(u32, LineMask,         0)  // the task's lines
    KV_SETTING(u32, SelectedLineMask, 0)  // output: lines that drive; input: lines whose direction stays
    KV_SETTING(nKvDigP100::tLineMode, LineMode, nKvDigP100::kLineModeInput)
    KV_SETTING(u32, InitialWriteMask, 0)  // outputs whose present level is written before they drive
    KV_SETTING(u32, OverrideMask,     0)  // lines that take their initial level from OverrideValues
    KV_SETTING(u32, OverrideValues,   0)
    KV_SETTING(u32, Bypass,           0)  // 1: touches no line and holds none
    // clang-format on

  public:
    static auto listFields(auto& r) {
        return nKvBroker100::fields(r.PrimitiveIdentifier_, r.LineMask_, r.SelectedLineMask_, r.LineMode_,
                                    r.InitialWriteMask_, r.OverrideMask_, r.OverrideValues_, r.Bypass_);
    }
};

// Runs the static lines of one port. They keep direction and level when the task lets go of them.
//
// A derived class that reserves more does so after this one's reserveResource, and calls this one's
// releaseResource when it fails.
class tImmedDigSup : public nKvDigR100::iImmedDigPrimSup, public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* facade,
                    nKvDiag100::tStatus2& status) override;
    void deploy(const nKvRt100::iPrimitiveSettings& settings, nKvDiag100::tStatus2& status) override;
    void link(nKvRt100::iPrimitiveSupervisorMap&, nKvDiag100::tStatus2&) override {}
    void reserveResource(nKvDiag100::tStatus2& status) override;
    void linkResource(nKvDiag100::tStatus2&) override {}
    void unlinkResource(nKvDiag100::tStatus2&) override {}
    void releaseResource(nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2&) override {}
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 nKvDiag100::tStatus2& status) override;
    void requestCancel(nKvDiag100::tStatus2&) override {}
    void commitCancel(nKvDiag100::tStatus2& status) override;

    nKvDigP100::iImmedDigPrim* getImmedDigPrim(nKvDiag100::tStatus2& status) override;

  protected:
    enum : u32 { kConstructed, kInitialized, kReserved, kCommitted };

    // What the outputs are to show before they drive: the present levels, but for those that are overridden.
    u32 readInitialLevels(nKvDiag100::tStatus2& status);
    // Adds the task's lines that the block names to the selected ones, or takes them out. Answers these
    // lines.
    u32 changeSelection(nKvRt100::iControlParameterBlock& in, bool on, nKvDiag100::tStatus2& status);

    nKvDigP100::iImmedDigPrim* linePrimitive = nullptr;
    nKvRt100::tGUIDIdentifier deviceIdentifier;
    nKvRt100::iRuntimeFacade* runtime = nullptr;  // the holder of every reservation
    u32 state = kConstructed;
    nKvDigP100::tLineMode lineMode = nKvDigP100::kLineModeInput;
    u32 lineMask = 0, selectedLineMask = 0, initialWriteMask = 0, overrideMask = 0, overrideValues = 0,
        bypass = 0;

  private:
    void take(const tImmedDigSettings& settings, nKvDiag100::tStatus2& status);
    void commit(nKvDiag100::tStatus2& status);
    void select(nKvRt100::iControlParameterBlock* in, bool on, nKvDiag100::tStatus2& status);
    void configure(u32 lines, u32 mode, nKvDiag100::tStatus2& status);
    void nameHeldLines(nKvDiag100::tStatus2& status) const;
    void releaseLines(nKvDiag100::tStatus2& status);

    nKvRt100::tGeneralIdentifier identifier_;
    nKvRt100::tMaskedIdentifier heldLines_;
};

}  // namespace nKvDigR110
