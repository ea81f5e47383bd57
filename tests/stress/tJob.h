#pragma once

#include <functional>
#include <memory>

namespace nStress {

// Runs a function on another thread; its end waits for it. Unlike a tWorker it leaves its thread to the next
// job, for to make one costs more than most jobs do.
class tJob {
  public:
    explicit tJob(std::function<void()> work);
    ~tJob();

    static void endIdleThreads();

  private:
    class tThread;

    std::unique_ptr<tThread> thread_;
};

}  // namespace nStress
