#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <mutex>
#include <vector>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tWaitPoint.h"
#include "kvhostp/tWorker.h"
#include "support/tRequest.h"
#include "tJournal.h"
#include "tRandom.h"

namespace nAcquisition {

// What is wired to the lines that a request names: they change at random moments while this lives, and each
// change looks whether the board's scans keep to them.
class tSurroundings {
  public:
    tSurroundings(tSimulatedDevice& device, const tRequest& request, f64 duration, tRandom random,
                  tJournal& journal);
    ~tSurroundings();

    // The number of the scan that came first after the reference trigger; `preTriggerScans` must have come
    // before the edge that counts.
    u64 getReferenceScan(u32 preTriggerScans);
    bool isAnyLineUsed() const { return !lines_.empty(); }

  private:
    enum tRole { kStart, kReference, kPause, kClock };
    struct tLine {
        tRole role;
        u32 pfi;
        bool activeLevel;
        f64 interval;  // nanoseconds between two changes, on average
        bool isActive;
        u64 nextChange;
    };

    void add(tRole role, const std::optional<tTrigger>& trigger, f64 interval);
    void run();
    void change(tLine& line);

    tSimulatedDevice& device_;
    tRandom random_;
    tJournal& journal_;
    std::vector<tLine> lines_;
    std::mutex mutex_;
    tWaitPoint over_;
    bool isOver_ = false;
    bool hasStarted_ = false;
    u64 scansAtPause_ = 0;
    std::vector<u64> references_;  // the scans that had begun at each edge
    std::optional<tWorker> worker_;
};

}  // namespace nAcquisition
