#pragma once

#include "kvhostp/hostTypes.h"

// The tests' own operator new, which counts and can refuse.
namespace nTest {

u64 countAllocations();  // of the calling thread, since it began
u64 countAllocationsAtInterruptLevel();

// While it lives, one allocation of the calling thread fails: the one after `granted` others.
class tRefusedAllocation {
  public:
    explicit tRefusedAllocation(u64 granted);
    tRefusedAllocation(const tRefusedAllocation&) = delete;
    ~tRefusedAllocation();

    bool hasHappened() const { return countAllocations() > number_; }

  private:
    const u64 number_;
};

}  // namespace nTest
