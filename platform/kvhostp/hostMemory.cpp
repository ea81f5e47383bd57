#include "kvhostp/hostMemory.h"

#include <cstdlib>

namespace {

constexpr i64 kUnlimited = -1;
thread_local i64 allowedAllocations = kUnlimited;

}  // namespace

void* _memNewUsingCRT(std::size_t size, u32, i32* code) {
    if (hasFailed(code))
        return nullptr;
    void* memory = nKvHostSim::tAllocationLimit::take() ? std::malloc(size) : nullptr;
    if (memory == nullptr)
        setCode(code, kStatusNoMemory);
    return memory;
}

void _memDelete(void* memory) {
    std::free(memory);
}

namespace nKvHostSim {

tAllocationLimit::tAllocationLimit(u32 allowed) : previous_(allowedAllocations) {
    allowedAllocations = allowed;
}

tAllocationLimit::~tAllocationLimit() {
    allowedAllocations = previous_;
}

bool tAllocationLimit::take() {
    if (allowedAllocations > 0)
        --allowedAllocations;
    else if (allowedAllocations == 0)
        return false;
    return true;
}

}  // namespace nKvHostSim
