#pragma once

#include <utility>
#include <vector>

#include "kvhostp/hostTypes.h"

namespace nStress {

// What two calls have moved side by side: the samples of each in their order, but mixed anyhow.
class tMixture {
  public:
    struct tPart {
        u64 first, count;
    };

    tMixture(tPart one, tPart other) : one_(one), other_(other) {}

    // The mixed samples stand where the first call began.
    bool holds(u64 position) const {
        return position >= one_.first && position - one_.first < one_.count + other_.count;
    }
    // Whether the next one can be a sample of either call. While both have equal ones, it remembers each way
    // to share them out.
    template <class IsNext>
    bool take(IsNext isNext) {
        std::vector<u64> taken;  // of the first call's samples, ascending
        for (const u64 ones : taken_) {
            const u64 others = position_ - ones;
            if (others < other_.count && isNext(other_.first + others) &&
                (taken.empty() || taken.back() != ones))
                taken.push_back(ones);
            if (ones < one_.count && isNext(one_.first + ones))
                taken.push_back(ones + 1);
        }
        if (taken.empty())
            return false;
        taken_ = std::move(taken);
        ++position_;
        return true;
    }

  private:
    tPart one_, other_;
    u64 position_ = 0;
    std::vector<u64> taken_{0};
};

}  // namespace nStress
