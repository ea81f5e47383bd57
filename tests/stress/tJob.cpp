/*
 * Runs each job on a thread of its own and keeps the thread for later jobs. A job takes an idle
 * thread or makes one, and its destructor waits for the work and gives the thread back.
 */
#include "stress/tJob.h"

#include <vector>

#include "kvhostp/tPlatformClock.h"
#include "kvhostp/tWaitPoint.h"
#include "support/tWorker.h"

namespace nStress {

class tJob::tThread {
  public:
    ~tThread() {
        const std::lock_guard lock(mutex_);
        isEnding_ = true;
        changed_.notifyAll();
    }

    void begin(std::function<void()> work) {
        const std::lock_guard lock(mutex_);
        work_ = std::move(work);
        changed_.notifyAll();
    }
    void awaitEnd() {
        std::unique_lock lock(mutex_);
        // The work stays set until it has run, so null means done.
        while (work_ != nullptr)
            changed_.wait(lock, tPlatformClock::kNever);
    }

    static inline std::mutex idleMutex;
    static inline std::vector<std::unique_ptr<tThread>> idle;

  private:
    void serve() {
        std::unique_lock lock(mutex_);
        while (!isEnding_) {
            if (work_ == nullptr) {
                changed_.wait(lock, tPlatformClock::kNever);
                continue;
            }
            // The work runs without the lock, so it does not block those who wait for it.
            lock.unlock();
            work_();
            lock.lock();
            work_ = nullptr;
            changed_.notifyAll();
        }
    }

    std::mutex mutex_;
    tWaitPoint changed_;
    std::function<void()> work_;
    bool isEnding_ = false;
    // Declared last: the thread uses the members above, which must exist before it starts.
    const tWorker worker_{[this] { serve(); }};
};

tJob::tJob(std::function<void()> work) {
    const std::lock_guard lock(tThread::idleMutex);
    if (tThread::idle.empty()) {
        thread_ = std::make_unique<tThread>();
    } else {
        thread_ = std::move(tThread::idle.back());
        tThread::idle.pop_back();
    }
    thread_->begin(std::move(work));
}

tJob::~tJob() {
    // Waits before taking the lock, so that other jobs can begin meanwhile.
    thread_->awaitEnd();
    const std::lock_guard lock(tThread::idleMutex);
    tThread::idle.push_back(std::move(thread_));
}

void tJob::endIdleThreads() {
    // Takes no lock, so no job may begin or end meanwhile.
    tThread::idle.clear();
}

}  // namespace nStress
