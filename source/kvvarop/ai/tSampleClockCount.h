#pragma once

#include <atomic>

#include "kvhostp/hostTypes.h"

namespace nSylP100 {

// What the wait for the sample clock and the reader of single points tell each other. To find the newest scan
// takes a reader some microseconds, which a fast loop does not have. It need not search when exactly one scan
// has begun since it knew the newest, and a wait that has time lets it pass over older ones.
class tSampleClockCount {
  public:
    class iReader {
      public:
        virtual ~iReader() = default;
        // Passes over all scans that have begun. False when there was nothing to do.
        virtual bool passOldScans() = 0;
        // Whether it has read each scan that has begun.
        virtual bool hasReadAll() = 0;
    };

    // For the wait. After a clock that may have been missed the reader has to search.
    void count() { ++clocks_; }
    void miss() { clocks_ += 2; }
    bool passOldScans() {
        iReader* const reader = reader_;
        return reader != nullptr && reader->passOldScans();
    }
    bool hasReadAll() {
        iReader* const reader = reader_;
        return reader != nullptr && reader->hasReadAll();
    }

    // For the reader.
    void setReader(iReader* reader) { reader_ = reader; }
    u32 get() const { return clocks_; }
    void setNewestKnown(u32 clocks) { clocksAtNewest_ = clocks; }
    u32 getSinceNewest() const { return clocks_ - clocksAtNewest_; }

  private:
    std::atomic<iReader*> reader_ = nullptr;
    std::atomic<u32> clocks_ = 0;
    std::atomic<u32> clocksAtNewest_ = 0;
};

}  // namespace nSylP100
