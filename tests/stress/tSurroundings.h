#pragma once

#include <optional>
#include <vector>

#include "kvhostp/tWaitPoint.h"
#include "stress/tJob.h"

namespace nStress {

void sleepFor(f64 nanoseconds);

// What happens around a task while this lives, on a thread of its own.
class tSurroundings {
  public:
    // Answers in how many nanoseconds it happens again.
    using tEvent = std::function<f64()>;

    ~tSurroundings();

    void add(f64 delay, tEvent event);  // before the beginning
    void begin();

  private:
    struct tEntry {
        u64 due;
        tEvent event;
    };

    void run();

    std::vector<tEntry> entries_;
    std::mutex mutex_;
    tWaitPoint over_;
    bool isOver_ = false;
    std::optional<tJob> job_;
};

}  // namespace nStress
