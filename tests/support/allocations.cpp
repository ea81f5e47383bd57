/*
 * Replaces the global operator new and delete so that tests can count allocations and make a
 * chosen one fail. The throwing form goes through the nothrow one, where the counting and refusing
 * are done. The count of calls and the refusal belong to a thread; held blocks and calls at
 * interrupt level are counted over all threads.
 */
#include "support/allocations.h"

#include <atomic>
#include <cstdlib>
#include <new>

#include "kvhostp/threading/tInterruptLevel.h"
#include "support/heldBlocks.h"

namespace nTest {

namespace {

constexpr u64 kNoAllocation = ~u64{0};

thread_local u64 allocations = 0;
thread_local u64 refused = kNoAllocation;
std::atomic<u64> allocationsAtInterruptLevel = 0;
std::atomic<i64> heldBlocks = 0;

}  // namespace

u64 countAllocations() {
    return allocations;
}

u64 countAllocationsAtInterruptLevel() {
    return allocationsAtInterruptLevel;
}

i64 countHeldBlocks() {
    return heldBlocks;
}

// With 5 allocations behind it and 2 granted, number_ is 7: the calls that find the count at 5 and
// 6 succeed, and the one that finds 7 fails but is still counted.
tRefusedAllocation::tRefusedAllocation(u64 granted) : number_(allocations + granted) {
    refused = number_;
}

tRefusedAllocation::~tRefusedAllocation() {
    refused = kNoAllocation;
}

}  // namespace nTest

[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    if (tInterruptLevel::isEntered())
        ++nTest::allocationsAtInterruptLevel;
    if (nTest::allocations++ == nTest::refused)
        return nullptr;
    nTest::heldBlocks.fetch_add(1, std::memory_order_relaxed);
    return std::malloc(size);
}

[[gnu::noinline]] void* operator new(std::size_t size) {
    if (void* const memory = operator new(size, std::nothrow))
        return memory;
    throw std::bad_alloc();
}

[[gnu::noinline]] void operator delete(void* memory) noexcept {
    // Deleting null is allowed and subtracts 0.
    nTest::heldBlocks.fetch_sub(memory != nullptr, std::memory_order_relaxed);
    std::free(memory);
}

[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
    operator delete(memory);
}
