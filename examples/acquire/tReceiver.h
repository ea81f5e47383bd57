#pragma once

#include <chrono>
#include <csignal>
#include <optional>

#include "tCSVFile.h"
#include "tOptions.h"
#include "tTable.h"

// Takes the scans as they come, into a file or a table, and shows on a terminal how far a long acquisition
// is. Throws std::system_error for what can't be written.
class tReceiver {
  public:
    tReceiver(const tOptions& options, const volatile std::sig_atomic_t& endingSignal);
    ~tReceiver() { hideProgress(); }

    void begin(f64 rate);
    u32 countWanted() const { return endingSignal_ != 0 ? 0 : options_.scans - scans_; }
    // Sample: f64 for volts, i16 for codes.
    template <class Sample>
    void take(const Sample* samples, u32 scans) {
        if (file_)
            file_->write(samples, scans);
        else
            table_.add(samples, scans);
        count(scans);
    }
    void finish();  // completes the file or prints the table, and sums up

  private:
    using tClock = std::chrono::steady_clock;

    void count(u32 scans);
    void hideProgress();

    const tOptions& options_;
    const volatile std::sig_atomic_t& endingSignal_;
    std::optional<tCSVFile> file_;
    tTable table_;
    f64 rate_ = 0;
    u32 scans_ = 0;
    tClock::time_point begin_, end_;
    bool showsProgress_ = false;
};
