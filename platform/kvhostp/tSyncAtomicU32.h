#pragma once

#include <atomic>

#include "kvhostp/hostTypes.h"

// An ISR-safe counter. Exchange, increment and decrement answer the value BEFORE the change: the first
// increment answers 0, the decrement that reaches 0 answers 1.
class tSyncAtomicU32 {
  public:
    u32 get() const { return value_.load(); }
    void set(u32 value) { value_.store(value); }
    u32 exchange(u32 value) { return value_.exchange(value); }
    u32 increment() { return value_.fetch_add(1); }
    u32 decrement() { return value_.fetch_sub(1); }

  private:
    std::atomic<u32> value_{0};
};
