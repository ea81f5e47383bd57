#pragma once

#include <utility>

#include "kvvaror/pools/reservationStrategies.h"
#include "kvvaror/pools/tTarselLineFilterReservationStrategy.h"

namespace nSylR100 {

// Hands out one primitive, which stays the device's, as its strategy decides. Drivers file one for each
// primitive; reservers read the primitive from it. Primitive is a pointer type.
template <class Primitive, class Strategy>
class tPool : public nKvRt100::iLeafResourcePool, public nKvRt120::iTypeSafeResource<Primitive> {
  public:
    template <class... Arguments>
    explicit tPool(Primitive primitive = nullptr, Arguments&&... arguments)
        : nKvRt120::iTypeSafeResource<Primitive>(primitive),
          strategy_(std::forward<Arguments>(arguments)...) {}

    u32 reserve(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        return strategy_.reserve(identifier, status);
    }
    void release(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        strategy_.release(identifier, status);
    }
    u32 isReserved(nKvDiag100::tStatus2& status) override { return strategy_.isReserved(status); }

  private:
    Strategy strategy_;
};

template <class Primitive>
using tSingularResourcePool = tPool<Primitive, tSingularReservationStrategy>;
template <class Primitive>
using tInfiniteResourcePool = tPool<Primitive, tInfiniteReservationStrategy>;
template <class Primitive>
using tEEPROMResourcePool = tPool<Primitive, tEEPROMAccessReservationStrategy>;
template <class Primitive>
using tTarselLineFilterResourcePool = tPool<Primitive, tTarselLineFilterReservationStrategy>;
template <class Primitive, class Strategy>
using tGenericResourcePoolExtStrategy = tPool<Primitive*, tSharedReservationStrategy<Strategy>>;

}  // namespace nSylR100
