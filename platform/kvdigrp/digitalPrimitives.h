#pragma once

#include "kvdiagp/status.h"

// Static (software-timed) digital lines as a board offers them. Bit n of a mask or a value is line n of the
// port.
namespace nKvDigR100 {

// Pools are filed under {device, one of these names, number}; the number of a line primitive is its port's.
inline constexpr const char* kImmedDigPrimName = "ImmedDigPrim";
inline constexpr const char* kHWTimingControllerName = "CNDXHWTimingController";
inline constexpr const char* kSWTimingControllerName = "CNDXSWTimingController";
inline constexpr const char* kCNDXCommRoutingPrimName = "CNDXCommRoutingPrim";

// Supervisors, by class name
inline constexpr const char* kImmedDigReaderSupName = "nKvDigR100::tImmedDigReaderSup";
inline constexpr const char* kImmedDigWriterSupName = "nKvDigR100::tImmedDigWriterSup";
inline constexpr const char* kDigInputStreamSupName = "nKvDigR100::tDigInputStreamSup";

}  // namespace nKvDigR100

namespace nKvDigP100 {

inline constexpr u32 kAllLines = 0xFFFFFFFF;

// The last two reach only the port that correlated digital I/O shares.
enum tLineMode : u32 {
    kLineModeInput = 0,
    kLineModeOutput = 1,
    kLineModeCorrelatedInput = 6,
    kLineModeCorrelatedOutput = 7,
};

// The lines of one port, for any task thread: the implementer locks. Each operation touches only the lines
// under its mask. The status tells of success, the result does not.
class iImmedDigPrim {
  public:
    virtual u32 read(u32 mask, u32& value, nKvDiag100::tStatus2& status) = 0;
    virtual u32 write(u32 mask, u32 value, nKvDiag100::tStatus2& status) = 0;
    virtual void configureLines(u32 mask, u32 mode, nKvDiag100::tStatus2& status) = 0;
    virtual ~iImmedDigPrim() = default;
};

// One raw sample of a task's lines. Change detection asks for it at interrupt level.
class iDigReadablePrim {
  public:
    virtual ~iDigReadablePrim() = default;
    // Answers the bytes stored.
    virtual u32 read(u32 mask, u32 byteCount, void* buffer, nKvDiag100::tStatus2& status) = 0;
};

// ---- The link to a signal-conditioning chassis. Whoever drives one reserves these by name

// A routing kind is none, one or both of these.
inline constexpr u32 kRouteCommunicationLines = 1, kRouteChassisOutputs = 2;

class iCNDXCommRoutingPrim {
  public:
    virtual ~iCNDXCommRoutingPrim() = default;
    virtual void route(u32 kind, nKvDiag100::tStatus2& status) = 0;
    virtual void unroute(u32 kind, nKvDiag100::tStatus2& status) = 0;
    virtual void unrouteAll(nKvDiag100::tStatus2& status) = 0;
};

class iCNDX_HWTimingController {
  public:
    virtual void enable(nKvDiag100::tStatus2& status) = 0;
    virtual void disable(nKvDiag100::tStatus2& status) = 0;
    virtual void setMode(u32 mode, nKvDiag100::tStatus2& status) = 0;
    virtual void start(nKvDiag100::tStatus2& status) = 0;
    virtual u8 readStatus(nKvDiag100::tStatus2& status) = 0;
    virtual void writeControl(u8 value, nKvDiag100::tStatus2& status) = 0;
    virtual u32 isBusy(nKvDiag100::tStatus2& status) = 0;
    virtual ~iCNDX_HWTimingController() = default;
};

class iCNDX_SWTimingController {
  public:
    virtual void setMode(u32 mode, nKvDiag100::tStatus2& status) = 0;
    virtual ~iCNDX_SWTimingController() = default;
};

}  // namespace nKvDigP100
