#pragma once

#include <condition_variable>
#include <mutex>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "kvhostp/tPlatformClock.h"

namespace nAcquisition {

// What has happened so far, from all threads: the last words of a test that fails or hangs.
class tJournal {
  public:
    void clear() {
        const std::lock_guard lock(mutex_);
        lines_.clear();
    }
    template <class... Parts>
    void note(const Parts&... parts) {
        std::ostringstream line;
        line.setf(std::ios::fixed);
        line.precision(6);
        line << "  " << static_cast<f64>(tPlatformClock::now()) / 1e6 << " ms  ";
        line.precision(0);
        (line << ... << parts);
        const std::lock_guard lock(mutex_);
        lines_.push_back(line.str());
    }
    std::string getText() {
        const std::lock_guard lock(mutex_);
        std::string text;
        for (const std::string& line : lines_)
            text += line + '\n';
        return text;
    }

  private:
    std::mutex mutex_;
    std::vector<std::string> lines_;
};

// Ends the process with its journal when a test makes no headway for so many seconds. Real ones, on a thread
// that the platform's clock does not know.
class tWatchdog {
  public:
    tWatchdog(u32 seconds, tJournal& journal)
        : limit_(seconds), thread_([this, &journal] { watch(journal); }) {}
    ~tWatchdog() {
        {
            const std::lock_guard lock(mutex_);
            isOver_ = true;
        }
        changed_.notify_one();
        thread_.join();
    }
    void restart() {
        const std::lock_guard lock(mutex_);
        ++rounds_;
    }

  private:
    void watch(tJournal& journal) {
        std::unique_lock lock(mutex_);
        while (!isOver_) {
            const u64 seen = rounds_;
            const bool isLate = changed_.wait_for(lock, limit_) == std::cv_status::timeout;
            if (!isLate || isOver_ || seen != rounds_)
                continue;
            std::fprintf(stderr, "it hangs, and this is how it came there:\n%s", journal.getText().c_str());
            std::abort();
        }
    }

    const std::chrono::seconds limit_;
    std::mutex mutex_;
    std::condition_variable changed_;
    u64 rounds_ = 0;
    bool isOver_ = false;
    std::thread thread_;
};

}  // namespace nAcquisition
