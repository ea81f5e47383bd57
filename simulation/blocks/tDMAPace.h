#pragma once

#include <algorithm>
#include <array>

#include "kvhostp/tPlatformClock.h"
#include "simulation/blocks/tBoardTime.h"

namespace nSimulation {

// When the DMA channels of a board have the bus. On an exact one that is always; else each asks for every
// burst and waits for its turn.
class tDMAPace {
  public:
    explicit tDMAPace(const tBoardTime& time) : time_(time) { turns_.fill(kNotAsked); }

    // The limit of the time between two bursts; null: there is none.
    using tPause = u64 tImperfections::*;

    bool isExact(tPause pause) const {
        return (pause == nullptr || time_.chance.isExact(pause)) &&
               time_.chance.isExact(&tImperfections::burstBytes) &&
               time_.chance.isExact(&tImperfections::outage);
    }
    // move(bytes) answers how many it has moved. A channel that found nothing to move keeps its turn. One
    // whose burst was too short for all of it asks again at once, because nobody may look at the board
    // meanwhile.
    template <class F>
    u32 move(u32 channel, u32 bytes, tPause pause, F&& move) {
        if (isExact(pause))
            return move(bytes);
        if (!hasTurn(channel, pause))
            return 0;
        u32 burst = bytes;
        if (!time_.chance.isExact(&tImperfections::burstBytes))
            burst = std::min(bytes, std::max(time_.chance.draw(&tImperfections::burstBytes) / 4 * 4, 4u));
        const u32 moved = move(burst);
        if (moved != 0)
            turns_[channel] = kNotAsked;
        if (moved == burst && burst < bytes)
            expect(time_.now + 1);
        return moved;
    }

    u64 getNext() const { return next_; }  // the next turn of a channel that waits
    void run() {
        next_ = tPlatformClock::kNever;
        std::ranges::for_each(turns_, [this](u64 turn) { expect(turn); });
    }

  private:
    static constexpr u64 kNotAsked = tPlatformClock::kNever;

    bool hasTurn(u32 channel, tPause pause) {
        u64& turn = turns_[channel];
        if (turn == kNotAsked) {
            const bool isOut = !time_.chance.isExact(&tImperfections::outage) && time_.now >= nextOutage_ &&
                               time_.chance.isOneIn(100);
            if (isOut)
                pause = &tImperfections::outage;
            turn = pause != nullptr ? time_.drawEnd(pause) : time_.now;
            if (isOut)
                nextOutage_ = turn + (turn - time_.now);
            expect(turn);
        }
        return turn <= time_.now;
    }
    void expect(u64 turn) {
        if (turn > time_.now)
            next_ = std::min(next_, turn);
    }

    const tBoardTime& time_;
    std::array<u64, 16> turns_;  // by channel
    u64 nextOutage_ = 0;         // not before: after one, the channels have as long to catch up
    u64 next_ = tPlatformClock::kNever;
};

}  // namespace nSimulation
