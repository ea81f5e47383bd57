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
    explicit tDMAPace(nKvHostSim::tChance& chance) : chance_(chance) { turns_.fill(kNotAsked); }

    bool isExact() const {
        return chance_.isExact(&tImperfections::burstBytes) && chance_.isExact(&tImperfections::burstPause) &&
               chance_.isExact(&tImperfections::outage);
    }
    u64 getNext() const { return next_; }  // the next turn of a channel that waits
    void run(u64 now) {
        next_ = tPlatformClock::kNever;
        for (const u64 turn : turns_)
            next_ = turn > now ? std::min(next_, turn) : next_;
    }

    // move(bytes) answers how many it has moved. A channel that found nothing to move keeps its turn.
    template <class F>
    u32 moveBurst(u32 channel, u32 bytes, u64 now, F&& move) {
        if (isExact())
            return move(bytes);
        if (!hasTurn(channel, now, &tImperfections::burstPause))
            return 0;
        if (!chance_.isExact(&tImperfections::burstBytes))
            bytes = std::min(bytes, std::max(chance_.draw(&tImperfections::burstBytes) / 4 * 4, 4u));
        const u32 moved = move(bytes);
        if (moved != 0)
            turns_[channel] = kNotAsked;
        return moved;
    }
    // put() answers whether there was room for a sample.
    template <class F>
    bool movePoint(u32 channel, u64 now, F&& put) {
        if (chance_.isExact(&tImperfections::pointDelay))
            return put();
        if (!hasTurn(channel, now, &tImperfections::pointDelay) || !put())
            return false;
        turns_[channel] = kNotAsked;
        return true;
    }

  private:
    static constexpr u64 kNotAsked = tPlatformClock::kNever;

    bool hasTurn(u32 channel, u64 now, u64 tImperfections::* pause) {
        u64& turn = turns_[channel];
        if (turn == kNotAsked) {
            const bool isOut = !chance_.isExact(&tImperfections::outage) && chance_.isOneIn(100);
            turn = now + chance_.draw(isOut ? &tImperfections::outage : pause);
            next_ = turn > now ? std::min(next_, turn) : next_;
        }
        return turn <= now;
    }

    nKvHostSim::tChance& chance_;
    std::array<u64, 16> turns_;  // by channel
    u64 next_ = tPlatformClock::kNever;
};

}  // namespace nSimulation
