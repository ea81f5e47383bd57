/*
 * Replaces the program's global allocation functions so that a request made while tInterruptLevel
 * reports entered is counted. A gtest environment reads the count at tear-down and fails the run
 * if it is not zero.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "kvhostp/tInterruptLevel.h"

// Whatever a task does, nothing asks for memory at interrupt level.
namespace {

std::atomic<u32> allocations = 0;

class tNoInterruptAllocations : public testing::Environment {
  public:
    void TearDown() override { EXPECT_EQ(allocations, 0u); }
};
const auto* const kNoInterruptAllocations = testing::AddGlobalTestEnvironment(new tNoInterruptAllocations);

}  // namespace

void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    if (tInterruptLevel::isEntered())
        ++allocations;
    return std::malloc(size);
}

void* operator new(std::size_t size) {
    // Going through the nothrow form keeps the counting in one place.
    if (void* const memory = operator new(size, std::nothrow))
        return memory;
    throw std::bad_alloc();
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}
