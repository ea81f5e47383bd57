#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <stdexcept>
#include <utility>

#include "kvhostp/hostTypes.h"

void* _memNewUsingCRT(std::size_t size, u32 flags,
                      i32* code);  // aligned for every type; null with kStatusNoMemory
void _memDelete(void* memory);     // accepts null

namespace nKvHostSim {

// While it lives, _memNewUsingCRT and tryAllocate succeed `allowed` more times on its thread and then fail.
class tAllocationLimit {
  public:
    explicit tAllocationLimit(u32 allowed);
    ~tAllocationLimit();
    tAllocationLimit(const tAllocationLimit&) = delete;
    tAllocationLimit& operator=(const tAllocationLimit&) = delete;

    static bool take();  // one allocation of the calling thread; false when none is left

  private:
    const i64 previous_;
};

}  // namespace nKvHostSim

// Runs `grow`, which makes a list or text larger, and turns a lack of memory into false and kStatusNoMemory.
template <class F>
bool tryAllocate(i32* code, F&& grow) {
    if (hasFailed(code))
        return false;
    if (nKvHostSim::tAllocationLimit::take()) {
        try {
            std::forward<F>(grow)();
            return true;
        } catch (const std::bad_alloc&) {
        } catch (const std::length_error&) {
        }
    }
    setCode(code, kStatusNoMemory);
    return false;
}

// A new T, or null with kStatusNoMemory.
template <class T, class... Arguments>
std::unique_ptr<T> tryMake(i32* code, Arguments&&... arguments) {
    std::unique_ptr<T> object;
    tryAllocate(code, [&] { object = std::make_unique<T>(std::forward<Arguments>(arguments)...); });
    return object;
}
