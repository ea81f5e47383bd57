#pragma once

#include <utility>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tSyncAtomicU32.h"
#include "kvrtp/resourcePools.h"

// The leaf pool of drivers and libraries, and the strategies that say who gets its primitive. The pool root
// calls them one at a time, so none needs a lock.
namespace nKvRt100 {

class iReservationStrategy2 : public virtual iReservationStrategy {
  public:
    // Whether what is held stands in the way of reserving the whole device.
    virtual u32 isReserved(nKvDiag100::tStatus2& status) = 0;
};

// Adds `isReserved` to a library's strategy and answers it from the strategy's own members: its one holder,
// or its lines and the holders without a line.
template <class Strategy>
class tVirtualReservationStrategy2 : public iReservationStrategy2 {
  public:
    u32 reserve(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        return strategy_.reserve(identifier, status);
    }
    void release(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        strategy_.release(identifier, status);
    }
    u32 isReserved(nKvDiag100::tStatus2&) override {
        if constexpr (requires { strategy_.holder; })
            return strategy_.holder != 0;
        else
            return strategy_.heldLines != 0 || strategy_.openHolders != 0;
    }

  private:
    Strategy strategy_;
};

using tSingularReservationStrategy = tVirtualReservationStrategy2<tExclusiveReservationStrategy>;

// Leaves the decision to a strategy that several pools share, and counts what it has granted here.
template <class Strategy>
class tSharedReservationStrategy : public iReservationStrategy2 {
  public:
    explicit tSharedReservationStrategy(Strategy* strategy, tSyncAtomicU32* useCounter = nullptr)
        : strategy_(strategy), useCounter_(useCounter) {}

    u32 reserve(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        const u32 isGranted = strategy_->reserve(identifier, status);
        if (isGranted != 0 && useCounter_ != nullptr)
            useCounter_->increment();
        return isGranted;
    }
    void release(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        runMerged(status, [&](nKvDiag100::tStatus2& own) {
            strategy_->release(identifier, own);
            if (own.code >= 0 && useCounter_ != nullptr)
                useCounter_->decrement();
        });
    }
    u32 isReserved(nKvDiag100::tStatus2& status) override { return strategy_->isReserved(status); }

  private:
    Strategy* const strategy_;
    tSyncAtomicU32* const useCounter_;
};

// Hands out one primitive, which stays the device's, as its strategy decides. Drivers file one for each
// primitive; reservers read the primitive from it. Primitive is a pointer type.
template <class Primitive, class Strategy>
class tPool : public iLeafResourcePool, public nKvRt120::iTypeSafeResource<Primitive> {
  public:
    template <class... Arguments>
    explicit tPool(Primitive primitive = nullptr, Arguments&&... arguments)
        : nKvRt120::iTypeSafeResource<Primitive>(primitive),
          strategy_(std::forward<Arguments>(arguments)...) {}

    u32 reserve(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        return strategy_.reserve(identifier, status);
    }
    void release(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        strategy_.release(identifier, status);
    }
    u32 isReserved(nKvDiag100::tStatus2& status) override { return strategy_.isReserved(status); }

  private:
    Strategy strategy_;
};

}  // namespace nKvRt100
