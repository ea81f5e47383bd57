#pragma once

#include "acquisition/boardLimits.h"
#include "kvtaskp_task/task.h"
#include "support/handMade/tRequest.h"

namespace nAcquisition {

using nKvDiag100::tStatus2;

// One analog-input task that is set up anew for each request, and led through its life step by step:
//     configure -> commit -> start -> read ... -> stop -> start ... -> uncommit
class tAcquisition {
  public:
    tAcquisition(const nSylRLP100::tBoardDescriptor& board, const nKvBroker100::tGUID& device,
                 const tRequest& request, tStatus2& status);

    // Ends what goes on, changes the attributes and reserves what they need.
    void configure(const tRequest& request, tStatus2& status);

    void commit(tStatus2& status) { task_.commit(status); }
    void start(tStatus2& status) { task_.start(status); }
    // Codes, straight from the stream: unlike the task's read it starts nothing, and so finds what a stop has
    // left.
    u32 read(i16* samples, u32 scans, u32 timeout, tStatus2& status);
    void stop(tStatus2& status) { task_.stop(status); }
    void uncommit(tStatus2& status) { task_.uncommit(status); }
    void cancel(tStatus2& status) { task_.abort(status); }  // from any thread

    nKvExpert200::tTask& getTask() { return task_; }

  private:
    void setChannels(const tRequest& request, tStatus2& status);
    void setTiming(const tRequest& request, tStatus2& status);
    void setTriggers(const tRequest& request, tStatus2& status);
    void setTransfer(const tRequest& request, tStatus2& status);
    // Back to its default without a value.
    template <class T>
    void setOrReset(nKvExpert200::tAttributeId<T> id, bool isSet, const std::type_identity_t<T>& value,
                    tStatus2& status);

    const nSylRLP100::tBoardDescriptor& board_;
    nKvExpert200::tTask task_;
    std::u16string deviceName_;
    u32 channels_ = 0;
    u32 streamID_ = nKvRt100::kNoPrimitiveID;
};

// The newer boards have a pause trigger, but their defaults allow no task to ask for it.
void allowPauseTrigger(nKvExpert200::tTask& task);

}  // namespace nAcquisition
