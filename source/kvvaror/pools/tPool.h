#pragma once

#include "kvvaror/pools/reservationStrategies.h"
#include "kvvaror/pools/tTarselLineFilterReservationStrategy.h"

namespace nSylR100 {

using nKvRt100::tPool;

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
