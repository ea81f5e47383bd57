#include "interruptAllocations.h"

#include <cstdlib>
#include <new>

#include "kvhostp/tInterruptLevel.h"

std::atomic<u32> interruptAllocations = 0;

void* operator new(std::size_t size) {
    if (tInterruptLevel::isEntered())
        ++interruptAllocations;
    if (void* const memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}
