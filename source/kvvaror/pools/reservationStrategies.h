#pragma once

#include "kvrtp/tPool.h"
#include "kvvarorlp/statusHelpers.h"

// The strategies that decide who gets a primitive. The pool root calls them one at a time, so none needs a
// lock.
namespace nSylR100 {

using nKvRt100::iReservationStrategy2;
using nKvRt100::tSharedReservationStrategy;
using nKvRt100::tSingularReservationStrategy;
using nKvRt100::tVirtualReservationStrategy2;

// Allows one holder, who may reserve the whole device too, as calibration does.
class tEEPROMAccessReservationStrategy : public tSingularReservationStrategy {
  public:
    u32 isReserved(nKvDiag100::tStatus2&) override { return 0; }
};

class tInfiniteReservationStrategy : public iReservationStrategy2 {
  public:
    u32 reserve(nKvRt100::iResourceIdentifier*, nKvDiag100::tStatus2&) override { return 1; }
    void release(nKvRt100::iResourceIdentifier*, nKvDiag100::tStatus2&) override {}
    u32 isReserved(nKvDiag100::tStatus2&) override { return 0; }
};

}  // namespace nSylR100
