#pragma once

#include <cmath>
#include <random>
#include <span>

#include "kvhostp/hostTypes.h"

namespace nAcquisition {

// The same numbers for the same seed, on every machine.
class tRandom {
  public:
    explicit tRandom(u64 seed) : numbers_(seed) {}

    u64 below(u64 end) { return numbers_() % end; }
    bool oneIn(u64 count) { return below(count) == 0; }
    // As often between 10 and 100 as between 100 and 1000.
    f64 spread(f64 least, f64 most) {
        return least * std::pow(most / least, static_cast<f64>(numbers_() >> 11) * 0x1p-53);
    }
    u32 spreadCount(u32 least, u32 most) { return static_cast<u32>(spread(least, most + 0.999)); }
    template <class T, std::size_t kCount>
    const T& choose(const T (&values)[kCount]) {
        return values[below(kCount)];
    }
    tRandom fork() { return tRandom(numbers_()); }

  private:
    std::mt19937_64 numbers_;
};

}  // namespace nAcquisition
