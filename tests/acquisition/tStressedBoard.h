#pragma once

#include "support/tAcquisition.h"
#include "tSurroundings.h"

namespace nAcquisition {

// A simulated board and a task on it that go through random acquisitions. What comes of each of them is known
// beforehand, whatever happens to it.
class tStressedBoard {
  public:
    tStressedBoard(u32 accessTime, tRandom random, tJournal& journal);  // nanoseconds for each register
    void run();

  private:
    enum tFault { kNone, kOverflow, kOverrun, kStop, kStuckFIFO, kAbandonment, kCancel, kRemoval };

    // clang-format off
    static constexpr i32 kOverflowed = -200010, kOverran = -200019, kRefused = -200222, kTooMuchAtOnce = -200322,
                         kRunHasEnded = -200278, kTimedOut = -200474, kCancelled = -88709, kGone = -88708,
                         kStoppedEarly = 200010, kRateTooHigh = 200012, kNotEmptied = -224609,
                         kOlderNotEmptied = -50400;
    // clang-format on

    tRequest chooseRequest();
    bool configure();
    void runOnce();
    bool start();
    void readOnDemand();
    void readRun(const tSurroundings& surroundings);
    i32 read(u32 scans, u32 timeout);
    void checkLag();
    std::vector<u32> takeEvents();
    void checkEvents(const std::vector<u32>& events);
    void checkEnd();
    void checkRecord(tSurroundings& surroundings, i32 stopCode);
    void cause(tFault fault);
    void finish();

    template <class Step>
    i32 take(const char* name, Step step);
    template <class... Parts>
    void note(const Parts&... parts) {
        journal_.note(descriptor_.name.substr(descriptor_.name.size() - 4), "  ", parts...);
    }
    bool mayBeCancelled() const { return fault_ >= kCancel; }
    bool hasFailed() const { return endCode_ < 0 && endCode_ != kRunHasEnded; }
    bool isOnDemand() const { return request_.transfer == tTransfer::kOnDemand; }
    bool isComplete() const { return request_.scans != 0 && delivered_ == request_.scans; }
    // Each access to a register brings two samples. But for a buffer below half the FIFO they are fetched in
    // small portions, with a look at the status before each. A late interrupt may find more than an eighth of
    // the FIFO filled.
    bool isTooFastForInterrupts() const {
        const f64 samplesPerAccess = request_.bufferScans == 0 && fifo_.inputWindow == nullptr ? 1 : 0.3;
        return request_.transfer == tTransfer::kInterrupt &&
               (request_.rate * request_.channels * accessTime_ > samplesPerAccess * 1e9 ||
                getScansOfLatency() * request_.channels * 8 > getHalfLevel());
    }
    u32 getHalfLevel() const {  // bytes
        return fifo_.inputWindow != nullptr ? fifo_.inputWindow->halfLevelInBytes : fifo_.sizeInBytes / 2;
    }
    u64 getScansOfLatency() const {
        return static_cast<u64>(request_.rate * latency_ / 1e9) + (latency_ != 0);
    }
    bool isOlder() const { return descriptor_.qrtRecord != nullptr; }
    // After so many scans the inputs count from the beginning.
    u64 getPeriod() const { return u64{1} << descriptor_.aiRecord->converter->parameters->resolution; }
    u64 getConverted() const;
    u32 getScansInBlock() const;
    bool mayEndWith(i32 loss) const;
    i32 getRateWarning() const;
    f64 getDuration() const;

    const u32 accessTime_;
    tRandom random_;
    tJournal& journal_;
    tStatus2 status_;
    const nSylRLP100::tBoardDescriptor& descriptor_;
    const nSylRLP100::tAIFIFORecord& fifo_;
    const u32 lag_;  // scans in the converters
    tSimulatedDevice device_;
    tRequest request_;
    std::optional<tAcquisition> acquisition_;

    // Of the present run
    bool isConfigured_ = true;
    u64 latency_ = 0;  // of the interrupts, in nanoseconds
    tFault fault_ = kNone;
    std::atomic<bool> hasFaultBegun_ = false, hasFaultCome_ = false;
    std::atomic<u64> scansAtFault_ = 0;
    std::atomic<i32> otherStopCode_ = 0;
    std::vector<i16> samples_;
    u64 first_ = 0;      // scan that was delivered first
    u64 delivered_ = 0;  // scans
    i32 endCode_ = 0;    // of the read that found the run ended
};

}  // namespace nAcquisition
