#pragma once

#include "acquisition/tTaskSettings.h"
#include "kvhostp/tRecursiveLock.h"

namespace nAcquisition {

// An analog-input task on the way through its life, as the framework leads it:
//     configure -> commit -> start -> read ... -> stop -> start ... -> uncommit
// A step that fails takes the task back to before its commit.
class tAcquisition {
  public:
    tAcquisition(const nSylRLP100::tBoardDescriptor& board, const nKvBroker100::tGUID& device,
                 const tRequest& request, tStatus2& status);

    // Ends what goes on and takes what the new request needs of the board. Necessary too when the board was
    // away meanwhile.
    void configure(const tRequest& request, tStatus2& status);

    void commit(tStatus2& status);
    void start(tStatus2& status);
    // Scans in the order of acquisition, one sample of each channel in each. Answers how many came within the
    // time-out (ms); fewer than wanted always come with a code that says why.
    u32 read(i16* samples, u32 scans, u32 timeout, tStatus2& status);
    void stop(tStatus2& status);
    void uncommit(tStatus2& status);

    // Ends the run and whatever waits for it, from any thread. Commit comes next; a start is refused until
    // then.
    void cancel(tStatus2& status);

    f64 getRate() const { return rate_; }  // the board's own, nearest to the one requested
    nKvRt110::iRuntime& getRuntime() { return *runtime_; }

  private:
    void runForward(std::span<const nKvRt100::tControlOperation> operations, tStatus2& status);
    void runBackward(std::span<const nKvRt100::tControlOperation> operations, tStatus2& status);

    const nSylRLP100::tBoardDescriptor& board_;
    const nKvBroker100::tGUID device_;
    tRecursiveLock steps_;  // one at a time
    enum { kConfigured, kCommitted, kStarted } state_ = kConfigured;
    std::unique_ptr<nKvRt110::iRuntime> runtime_;
    tRequest request_;
    f64 rate_ = 0;
};

}  // namespace nAcquisition
