#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <sstream>
#include <string>

#include "kvhostp/hostTypes.h"

namespace nStress {

template <class... Parts>
std::string join(const Parts&... parts) {
    std::ostringstream text;
    (text << ... << parts);
    return std::move(text).str();
}

// What has happened in this seed, from all threads: the last words of one that fails or hangs. And how often
// each thing has happened in all seeds.
class tJournal {
  public:
    void beginSeed(u64 seed);
    void note(const std::string& line);
    void fail(const std::string& line);
    bool hasFailed() const { return hasFailed_; }
    std::string getText();
    u64 countNotes() const { return notes_; }  // of all seeds

    void count(const std::string& group, const std::string& item, u64 times = 1);
    std::string getTally();

  private:
    std::mutex mutex_;
    std::string text_;
    std::atomic<bool> hasFailed_ = false;
    std::atomic<u64> notes_ = 0;
    std::map<std::string, std::map<std::string, u64>> tally_;
};

}  // namespace nStress
