#pragma once

#include "kvhostp/hostTypes.h"

namespace nKvHostSim {

// How far a simulated board, its bus and its host stray from exact ones, as real ones do. Each member is a
// limit: every access, burst or interrupt draws its own value up to it, from the seed. 0 is exact; in
// brackets stands what real machines reach. Times are in nanoseconds. The board loses no sample that a real
// one would keep: what has to wait stays in its FIFO.
struct tImperfections {
    u64 seed = 0;

    // A register access takes so much longer than one step of the clock (20 us).
    u64 accessTime = 0;
    // A store reaches the board so much later, but before the next read or test hook (5 us).
    u64 storeDelay = 0;

    // An interrupt is served so long after its line has risen, together with what comes meanwhile (10 ms).
    u64 interruptDelay = 0;
    // Another device on the line has the resolvers called, each time so long after the last (500 us).
    u64 foreignInterval = 0;

    // DMA moves from 4 to so many bytes of a channel at a time (4,096).
    u32 burstBytes = 0;
    // The next of these bursts comes so much later (50 us).
    u64 burstPause = 0;
    // Now and then no burst comes for so long; so also before the first of an output (5 ms).
    u64 outage = 0;
    // So many bytes that have left the board's FIFO are still in the DMA chip. They reach memory by
    // themselves, some microseconds later (64).
    u32 bytesInChip = 0;
    // So many bytes that have moved are missing in the channel's count, for some microseconds (32).
    u32 uncountedBytes = 0;
    // A single point reaches memory sample by sample, each so long after the last or its conversion (50 us).
    u64 pointDelay = 0;

    // A status bit takes so long to settle, in place of two reads (4 ms).
    u64 settlingTime = 0;
    // An EEPROM is busy for so long after a write, always, in place of 2 ms or two reads (10 ms).
    u64 programmingTime = 0;
    // An FPGA takes at most so many bytes of its image at a time (4,096).
    u32 imageBytes = 0;
    // The board's clock, by which its hooks tell and take times, is so many ppm fast; drawn once (100).
    u32 clockError = 0;
    // An input reads up to so many codes too high or too low (some).
    u32 noise = 0;

    // A thread that asks for the time now and then loses the processor first, for so long (30 ms). This holds
    // for every thread of the process, so boards that work side by side need the same limit.
    u64 holdUp = 0;
};

// Draws within the limits: the same values for the same seed and the same order of events.
class tChance {
  public:
    void setLimits(const tImperfections& limits) {
        limits_ = limits;
        state_ = limits.seed;
        limits_.clockError = draw(&tImperfections::clockError);
    }
    template <class T>
    T getLimit(T tImperfections::* limit) const {
        return limits_.*limit;
    }
    template <class T>
    bool isExact(T tImperfections::* limit) const {
        return limits_.*limit == 0;
    }

    u32 draw(u32 tImperfections::* limit) { return static_cast<u32>(drawUpTo(limits_.*limit)); }
    u64 draw(u64 tImperfections::* time) { return drawTime(limits_.*time); }
    // Three of four values lie in the lowest eighth, as most delays on a bus are short.
    u64 drawTime(u64 most) { return most == 0 ? 0 : drawUpTo(most >> drawUpTo(7)); }
    // From the negative limit to the positive one.
    f64 drawAround(u32 tImperfections::* limit) {
        constexpr f64 kSteps = 1 << 16;
        return limits_.*limit * (static_cast<f64>(drawUpTo(2 * kSteps)) / kSteps - 1);
    }
    bool isOneIn(u32 count) { return drawUpTo(count - 1) == 0; }

  private:
    u64 drawUpTo(u64 most) {
        if (most == 0)
            return 0;
        u64 number = (state_ += 0x9E3779B97F4A7C15);
        number = (number ^ number >> 32) * 0xD6E8FEB86659FD93;
        number = (number ^ number >> 32) * 0xD6E8FEB86659FD93;
        return (number >> 8) % (most + 1);
    }

    tImperfections limits_;
    u64 state_ = 0;
};

}  // namespace nKvHostSim
