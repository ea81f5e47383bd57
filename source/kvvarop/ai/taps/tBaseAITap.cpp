#include "kvvarop/ai/taps/tBaseAITap.h"

#include "kvvarorlp/deviceStatus.h"

using nKvDiag100::tStatus2;

namespace nSylP100 {

struct tBaseAITap::tStep {
    void (tBaseAITap::*up)(tStatus2&);
    void (tBaseAITap::*down)(tStatus2&);
};

const tBaseAITap::tStep& tBaseAITap::getStepTo(u32 state) {
    static constexpr tStep kSteps[] = {
        {&tBaseAITap::onReserve, &tBaseAITap::onRelease},
        {&tBaseAITap::onAttach, &tBaseAITap::onDetach},
        {&tBaseAITap::onCommit, &tBaseAITap::onUncommit},
        {&tBaseAITap::onArm, &tBaseAITap::onDisarm},
    };
    return kSteps[state - kReserved];
}

class tBaseAITap::tNoReader {
  public:
    explicit tNoReader(tBaseAITap& tap) : reading_(tap.reading_) {
        if (reading_.tryTake())
            return;
        tap.endReading();
        reading_.take(tPlatformClock::kNever);
    }
    ~tNoReader() { reading_.giveBack(); }

  private:
    tRecursiveLock& reading_;
};

void tBaseAITap::stepUp(tState state, tStatus2& status) {
    if (status.code < 0)
        return;
    if (state_ < state - 1)
        return raise(status, kStatusInconsistent);
    const tNoReader here(*this);
    const auto goBelow = [&](tStatus2& own) { stepDown(state - 1, own); };
    nSylRLP100::runDropped(goBelow);
    (this->*getStepTo(state).up)(status);
    state_ = state;
    nSylRLP100::undoOnError(status, goBelow);
}

void tBaseAITap::stepDown(u32 state, tStatus2& status) {
    const tNoReader here(*this);
    for (; state_ > state; --state_)
        nSylRLP100::runMerged(status, [&](tStatus2& own) { (this->*getStepTo(state_).down)(own); });
}

tBaseAITap::tReadersTurn::tReadersTurn(tBaseAITap& tap, u32 timeout, u32 timeUnit,
                                       const nKvBroker100::tGUID& device, tStatus2& status) {
    deadline_.setTimeout(timeout, timeUnit, &status.code);
    if (status.code < 0)
        return;
    reading_.emplace(tap.reading_, [this] {
        constexpr u64 kMillisecond = 1'000'000;
        deadline_.startIfFinite(nullptr);
        const u32 left = deadline_.waitTimeout(nullptr);
        return left == tDeadline::kNever ? tPlatformClock::kNever
                                         : tPlatformClock::now() + left * kMillisecond;
    });
    // Perhaps nobody reads, and another thread only acts between two reads. That takes microseconds, so a
    // reader whose time is over, or who has none, waits for its end.
    if (!reading_->isHeld()) {
        const tRecursiveLockGuard nobodyActs(tap.acting_);
        reading_.emplace(tap.reading_, [] { return u64{0}; });
    }
    if (!reading_->isHeld())
        nSylRLP100::raiseWithDevice(status, kStatusTimeout, device);
}

void tBaseAITap::unwind() {
    nSylRLP100::runDropped([this](tStatus2& own) { release(own); });
}

}  // namespace nSylP100
