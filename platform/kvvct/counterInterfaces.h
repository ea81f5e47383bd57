#pragma once

#include "kvdiagp/status.h"
#include "kvrtp/interruptHandlers.h"

// What the counter library needs of the board's counter pair. The driver module implements it. Counters are 0
// and 1.
namespace nKvVct100 {

class iCtrPairFieldWriter {
  public:
    virtual ~iCtrPairFieldWriter() = default;
    // Writes under the lock of the register's group, if it has one. An unknown register or field gives
    // kStatusRegisterIdOutOfRange, a value too wide kStatusFieldValueTooWide.
    virtual void writeFieldLocked(u32 compositeID, u32 value, nKvDiag100::tStatus2& status) = 0;
};

// The register fields of both counters. A field has the same index, from 0 to 80, in either.
class iVCTCtrRegisters {
  public:
    virtual ~iVCTCtrRegisters() = default;
    // Unless forced, a write that changes nothing may be left out.
    static constexpr bool kIfChanged = false, kForced = true;
    virtual void write(u32 counter, u32 index, u32 value, bool force, nKvDiag100::tStatus2& status) = 0;
    virtual u32 read(u32 counter, u32 index, nKvDiag100::tStatus2& status) = 0;
    // Held around every change of several fields; never at interrupt level or inside an atomic operation.
    virtual void lockConfiguration(u32 counter, nKvDiag100::tStatus2& status) = 0;
    virtual void unlockConfiguration(u32 counter, nKvDiag100::tStatus2& status) = 0;
};

// Kind A is the terminal count, kind B a count stored at a gate edge. Handlers may change only while their
// kind is disabled; two nulls take them away.
class iVCTCtrInterrupts {
  public:
    virtual ~iVCTCtrInterrupts() = default;
    virtual void enableKindA(u32 counter, nKvDiag100::tStatus2& status) = 0;
    virtual void enableKindB(u32 counter, nKvDiag100::tStatus2& status) = 0;
    virtual void disableKindA(u32 counter, nKvDiag100::tStatus2& status) = 0;
    virtual void disableKindB(u32 counter, nKvDiag100::tStatus2& status) = 0;
    virtual void setKindAHandlers(u32 counter, nKvRtkit100::iInterruptHandler* primary,
                                  nKvRtkit100::iSecondaryInterruptHandler* secondary) = 0;
    virtual void setKindBHandlers(u32 counter, nKvRtkit100::iInterruptHandler* primary,
                                  nKvRtkit100::iSecondaryInterruptHandler* secondary) = 0;
};

}  // namespace nKvVct100
