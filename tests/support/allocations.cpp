#include "support/allocations.h"

#include <atomic>
#include <cstdlib>
#include <new>

#include "kvhostp/threading/tInterruptLevel.h"

namespace nTest {

namespace {

constexpr u64 kNoAllocation = ~u64{0};

thread_local u64 allocations = 0;
thread_local u64 refused = kNoAllocation;
std::atomic<u64> allocationsAtInterruptLevel = 0;

}  // namespace

u64 countAllocations() {
    return allocations;
}

u64 countAllocationsAtInterruptLevel() {
    return allocationsAtInterruptLevel;
}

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
    return nTest::allocations++ == nTest::refused ? nullptr : std::malloc(size);
}

[[gnu::noinline]] void* operator new(std::size_t size) {
    if (void* const memory = operator new(size, std::nothrow))
        return memory;
    throw std::bad_alloc();
}

[[gnu::noinline]] void operator delete(void* memory) noexcept {
    std::free(memory);
}

[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}
