#pragma once

#include <sys/mman.h>
#include <algorithm>
#include <new>
#include <vector>

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// A large array of zeros that takes memory of the machine only as far as it is used.
template <class T>
class tSparseArray {
  public:
    explicit tSparseArray(std::size_t size)
        : bytes_(std::max<std::size_t>(size, 1) * sizeof(T)),
          memory_(mmap(nullptr, bytes_, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE,
                       -1, 0)) {
        if (memory_ == MAP_FAILED)
            throw std::bad_alloc();
    }
    tSparseArray(const tSparseArray&) = delete;
    ~tSparseArray() { munmap(memory_, bytes_); }

    T& operator[](std::size_t index) const { return static_cast<T*>(memory_)[index]; }

  private:
    const std::size_t bytes_;
    void* const memory_;
};

// What a board has done, until a test takes it. Noting never allocates; only the last two million are kept.
template <class T>
class tRecording {
  public:
    void note(const T& item) { items_[count_++ % kCapacity] = item; }
    std::vector<T> take() {
        std::vector<T> taken;
        for (u64 i = count_ - std::min(count_, kCapacity); i < count_; ++i)
            taken.push_back(items_[i % kCapacity]);
        count_ = 0;
        return taken;
    }

  private:
    static constexpr u64 kCapacity = 1 << 21;

    tSparseArray<T> items_{kCapacity};
    u64 count_ = 0;
};

}  // namespace nSimulation
