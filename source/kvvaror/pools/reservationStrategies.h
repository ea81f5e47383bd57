#pragma once

#include "kvhostp/tSyncAtomicU32.h"
#include "kvrtp/resourcePools.h"
#include "kvvarorlp/statusHelpers.h"

// Who gets a primitive. The pool root calls them one at a time, so none needs a lock.
namespace nSylR100 {

class iReservationStrategy2 : public virtual nKvRt100::iReservationStrategy {
  public:
    // Whether what is held stands in the way of reserving the whole device.
    virtual u32 isReserved(nKvDiag100::tStatus2& status) = 0;
};

// A library's strategy, asked for its own words: the one holder, or the lines and the holders without a line.
template <class Strategy>
class tVirtualReservationStrategy2 : public iReservationStrategy2 {
  public:
    u32 reserve(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        return strategy_.reserve(identifier, status);
    }
    void release(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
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

using tSingularReservationStrategy = tVirtualReservationStrategy2<nKvRt100::tExclusiveReservationStrategy>;

// One holder, who may reserve the whole device beside it: calibration does.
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

// Leaves the decision to a strategy that several pools share, and counts what it has granted here.
template <class Strategy>
class tSharedReservationStrategy : public iReservationStrategy2 {
  public:
    explicit tSharedReservationStrategy(Strategy* strategy, tSyncAtomicU32* useCounter = nullptr)
        : strategy_(strategy), useCounter_(useCounter) {}

    u32 reserve(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        const u32 isGranted = strategy_->reserve(identifier, status);
        if (isGranted != 0 && useCounter_ != nullptr)
            useCounter_->increment();
        return isGranted;
    }
    void release(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override {
        nSylRLP100::runMerged(status, [&](nKvDiag100::tStatus2& own) {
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

}  // namespace nSylR100
