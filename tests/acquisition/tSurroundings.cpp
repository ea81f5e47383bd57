/*
 * Moves the trigger and clock lines of a request from a worker thread and checks at each change
 * that the board's scan count agrees. The constructor puts the lines at rest, run() waits for the
 * one that is due first, and change() flips it and compares the counts. The edges of the reference
 * trigger are kept for getReferenceScan(), and mutex_ guards all this between the two threads.
 */
#include "tSurroundings.h"

namespace nAcquisition {

tSurroundings::tSurroundings(tSimulatedDevice& device, const tRequest& request, f64 duration, tRandom random,
                             tJournal& journal)
    : device_(device), random_(random), journal_(journal) {
    constexpr f64 kSlowestConversion = 4000;
    add(kStart, request.startTrigger, duration / 4);
    add(kReference, request.referenceTrigger, duration / 4);
    add(kPause, request.pauseTrigger, duration / 6);
    // Half a period for each change: 50,000 ns at 10,000 Hz.
    add(kClock, request.sampleClock, std::max(0.5e9 / request.rate, kSlowestConversion));
    // The worker reads lines_ at once, so all of them must be in place before it starts.
    if (!lines_.empty())
        worker_.emplace([this] { run(); });
}

tSurroundings::~tSurroundings() {
    // The lock is released before the members go. worker_ is declared last and goes first, while
    // the mutex and the wait point it uses still exist.
    const std::lock_guard lock(mutex_);
    isOver_ = true;
    over_.notifyAll();
}

void tSurroundings::add(tRole role, const std::optional<tTrigger>& trigger, f64 interval) {
    if (!trigger)
        return;
    tLine line{role, trigger->pfi, !trigger->isInverted, interval, role == kPause, 0};
    // An inverted line at rest is high, since false equals false. A pause line begins active, so
    // scans may run from the start.
    device_.getBoard().setLine(nSimulation::tLines::kPFI, line.pfi, line.activeLevel == line.isActive);
    line.nextChange = tPlatformClock::now() + static_cast<u64>(interval);
    lines_.push_back(line);
}

void tSurroundings::run() {
    std::unique_lock lock(mutex_);
    while (!isOver_) {
        tLine& line = *std::ranges::min_element(lines_, {}, &tLine::nextChange);
        if (tPlatformClock::now() < line.nextChange) {
            over_.wait(lock, line.nextChange);
            continue;
        }
        change(line);
        const f64 factor = line.role == kClock ? 1 : random_.spread(0.1, 3);
        line.nextChange = tPlatformClock::now() + static_cast<u64>(line.interval * factor);
    }
}

// Time stands still meanwhile, so the numbers of scans are exact.
void tSurroundings::change(tLine& line) {
    line.isActive = !line.isActive;
    const u64 before = device_.getScanCount();
    device_.getBoard().setLine(nSimulation::tLines::kPFI, line.pfi, line.activeLevel == line.isActive);
    const u64 after = device_.getScanCount();
    switch (line.role) {
        case kStart:
            // Only the first edge matters; later ones find scans under way.
            if (line.isActive && !hasStarted_) {
                EXPECT_EQ(after, 0u) << "before the start trigger";
            }
            hasStarted_ |= line.isActive;
            break;
        case kReference:
            if (line.isActive)
                references_.push_back(after);
            break;
        case kPause:
            if (line.isActive) {
                EXPECT_EQ(after, scansAtPause_) << "in a pause";
            }
            scansAtPause_ = after;
            break;
        case kClock: EXPECT_LE(after, before + line.isActive) << "without a clock"; break;
    }
    if (line.role != kClock)
        journal_.note(device_.getDescriptor().name, "    PFI", line.pfi,
                      line.isActive ? " active" : " inactive", " at scan ", after);
}

u64 tSurroundings::getReferenceScan(u32 preTriggerScans) {
    const std::lock_guard lock(mutex_);
    // With edges at 50 and 300 scans and 100 wanted before the trigger, 300 counts. Without a
    // fitting edge the answer is a number that no scan has.
    const auto edge = std::ranges::find_if(references_, [&](u64 scans) { return scans >= preTriggerScans; });
    return edge != references_.end() ? *edge : ~u64{0};
}

}  // namespace nAcquisition
