#pragma once

#include <algorithm>
#include <bit>
#include <vector>

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// A FIFO of samples that DMA can fill and empty. While it repeats, what is taken comes again at its end.
template <class T>
class tSampleFIFO {
  public:
    explicit tSampleFIFO(u32 depth) : depth_(depth), samples_(std::bit_ceil(depth + 1)) {}

    bool put(T sample) {
        if (isFull())
            return false;
        samples_[(first_ + count_++) % samples_.size()] = sample;
        return true;
    }
    T take() {  // not from an empty one
        const T sample = samples_[first_];
        first_ = (first_ + 1) % static_cast<u32>(samples_.size());
        --count_;
        if (isRepeating_)
            put(sample);
        return sample;
    }
    void clear() { first_ = count_ = 0; }  // so that no word of DMA lies across the end of the storage
    void setRepeating(bool on) { isRepeating_ = on; }

    u32 getCount() const { return count_; }
    u32 getDepth() const { return depth_; }
    bool isEmpty() const { return count_ == 0; }
    bool isFull() const { return count_ >= depth_; }

    // take(data, bytes) answers the bytes that it gave.
    template <class F>
    void fill(F&& take) {
        while (!isFull()) {
            const u32 end = (first_ + count_) % static_cast<u32>(samples_.size());
            const u32 room = std::min(depth_ - count_, static_cast<u32>(samples_.size()) - end);
            const u32 got = take(&samples_[end], room * u32{sizeof(T)}) / u32{sizeof(T)};
            count_ += got;
            if (got < room)
                return;
        }
    }

    // give(data, bytes) answers the bytes that it took.
    template <class F>
    void drain(F&& give) {
        while (!isEmpty()) {
            const u32 run = std::min(count_, static_cast<u32>(samples_.size()) - first_);
            const u32 gone = give(&samples_[first_], run * u32{sizeof(T)}) / u32{sizeof(T)};
            first_ = (first_ + gone) % static_cast<u32>(samples_.size());
            count_ -= gone;
            if (gone < run)
                return;
        }
    }

  private:
    const u32 depth_;
    std::vector<T> samples_;
    u32 first_ = 0;
    u32 count_ = 0;
    bool isRepeating_ = false;
};

}  // namespace nSimulation
