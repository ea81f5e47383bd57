#pragma once

#include <cmath>
#include <initializer_list>

#include "kvhostp/hostTypes.h"

namespace nStress {

// Each bit of the answer depends on all bits of the number.
constexpr u64 scramble(u64 number) {
    number = (number + 1) * 0x9E3779B97F4A7C15;
    number = (number ^ number >> 32) * 0xD6E8FEB86659FD93;
    return (number ^ number >> 32) * 0xD6E8FEB86659FD93;
}

// The same numbers for the same seed, on every machine.
class tRandom {
  public:
    explicit tRandom(u64 seed) : state_(scramble(seed)) {}

    u32 below(u64 end) { return static_cast<u32>((next() >> 32) % end); }
    bool oneIn(u32 count) { return below(count) == 0; }
    // As often between 10 and 100 as between 100 and 1000.
    f64 spread(f64 least, f64 most) {
        return least * std::pow(most / least, static_cast<f64>(next() >> 11) * 0x1p-53);
    }
    u32 spreadCount(u32 least, u32 most) { return static_cast<u32>(spread(least, most + 0.999)); }
    template <class T>
    T choose(std::initializer_list<T> values) {
        return values.begin()[below(values.size())];
    }
    u64 next() { return scramble(state_++); }
    tRandom fork() { return tRandom(next()); }

  private:
    u64 state_;
};

}  // namespace nStress
