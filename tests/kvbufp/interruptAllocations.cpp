/*
 * Replaces the global operators new and delete with malloc and free and counts the requests made
 * while tInterruptLevel::isEntered() holds. The throwing new goes through the nothrow one, so a
 * request is counted once.
 */
#include "interruptAllocations.h"

#include <cstdlib>
#include <new>

#include "kvhostp/tInterruptLevel.h"

std::atomic<u32> interruptAllocations = 0;

void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    if (tInterruptLevel::isEntered())
        ++interruptAllocations;
    return std::malloc(size);
}

void* operator new(std::size_t size) {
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
