#pragma once

#include <utility>

#include "kvchipp/tTwoStageDispatcher.h"

namespace nKvChip100 {

// The dispatcher that owns a board's interrupt: the bus calls its two stages while it has a handler.
template <u32 Count>
class tBusDispatcher : public tTwoStageDispatcher<Count> {
  protected:
    tBusDispatcher(iBus* bus, u32 interruptNumber, tStatus2& status)
        : tTwoStageDispatcher<Count>(bus, status), interruptNumber_(interruptNumber) {}

    // Runs at interrupt level. Answers what the handlers of all sources have answered, joined bit by bit.
    virtual u32 runPrimaryStage() = 0;
    // The master enables. Each runs as an atomic sequence.
    virtual void enableInterrupts(tStatus2& status) = 0;
    virtual void disableInterrupts(tStatus2& status) = 0;

  private:
    static constexpr u32 kNotThisBoard = 0, kRunSecondaryStage = 1, kServed = 2;  // what the bus is told

    struct tPrimaryInterruptResolver final : iBusInterruptResolver {
        explicit tPrimaryInterruptResolver(tBusDispatcher& owner) : owner(owner) {}
        u32 resolve() override {
            const u32 answers = owner.runPrimaryStage();
            if ((answers & tBusDispatcher::kSecondaryWanted) != 0)
                return kRunSecondaryStage;
            return answers != tBusDispatcher::kNotItsEvent ? kServed : kNotThisBoard;
        }
        tBusDispatcher& owner;
    };
    struct tSecondaryInterruptResolver final : iBusInterruptResolver {
        explicit tSecondaryInterruptResolver(tBusDispatcher& owner) : owner(owner) {}
        u32 resolve() override {
            owner.runSecondaryStage();
            return 1;
        }
        tBusDispatcher& owner;
    };

    void connect(tStatus2& status) final {
        attachment_ = this->getBus()->attachInterrupt(interruptNumber_, primary_, &secondary_, &status.code);
        runAtomically(this->getBus(), status, [&] { enableInterrupts(status); });
    }
    void disconnect(tStatus2& status) final {
        runMerged(status, [&](tStatus2& own) {
            runAtomically(this->getBus(), own, [&] { disableInterrupts(own); });
        });
        this->getBus()->detachInterrupt(std::exchange(attachment_, 0), &status.code);
    }

    const u32 interruptNumber_;
    u32 attachment_ = 0;
    tPrimaryInterruptResolver primary_{*this};
    tSecondaryInterruptResolver secondary_{*this};
};

}  // namespace nKvChip100
