#pragma once

#include "kvdigrp/digitalResources.h"

// The states that static digital lines take when their board starts.
namespace nKvPwrupR000 {

inline constexpr const char* kProgPowerupPrimName = "ProgPowerupPrim";

// The state of port 0, or of eight lines of port 1.
struct tPowerupState {
    u32 valid = 0;         // 0: not written
    u32 inputMask = 0;     // 1: the line starts as an input
    u32 outputValues = 0;  // the levels of the others
};

class iProgPowerupPrim {
  public:
    virtual ~iProgPowerupPrim() = default;
    // No line changes before the board's next start.
    virtual void write(const tPowerupState* states, u32 count, nKvDiag100::tStatus2& status) = 0;
    // The primitive's own table, good until the next read.
    virtual const tPowerupState* read(u32& count, nKvDiag100::tStatus2& status) = 0;
};

using tProgPowerupReservationStrategy = nKvRt100::tExclusiveReservationStrategy;

// A pool whose holder does not stand in the way of reserving the whole device.
template <class Strategy, class Primitive>
class tGenericResourcePool
    : public nKvRt100::tPool<Primitive*, nKvRt100::tSharedReservationStrategy<
                                             nKvRt100::tVirtualReservationStrategy2<Strategy>>> {
  public:
    explicit tGenericResourcePool(Primitive* primitive, tSyncAtomicU32* useCounter = nullptr)
        : tGenericResourcePool::tPool(primitive, &own_, useCounter) {}

    u32 isReserved(nKvDiag100::tStatus2&) override { return 0; }

  private:
    nKvRt100::tVirtualReservationStrategy2<Strategy> own_;
};

// Offers a primitive whose lines another pool gives out.
class tSharedImmedDigResource
    : public nKvRt100::tPool<nKvDigP100::iImmedDigPrim*,
                             nKvRt100::tSharedReservationStrategy<nKvRt100::iLeafResourcePool>> {
  public:
    tSharedImmedDigResource(nKvRt100::iLeafResourcePool* pool, nKvDigP100::iImmedDigPrim* primitive,
                            nKvDiag100::tStatus2&, tSyncAtomicU32* useCounter = nullptr)
        : tPool(primitive, pool, useCounter) {}
};

}  // namespace nKvPwrupR000
