#pragma once

#include <atomic>
#include <source_location>

#include "kvhostp/iSync.h"
#include "kvvarop/aoRefactor/aoInterfaces.h"

namespace nSylR100 {

// What the writers of buffered output share: they find out how a run has ended, and report it once. The end
// is the terminal count, an error of the board, or the task's stop, whichever comes first.
class tBaseAOBufferedWriter : private nSylP100::iAO_FIFO::iAOErrorHandler,
                              private nSylP100::iAO_BC_TCHandler {
  public:
    ~tBaseAOBufferedWriter() override = default;

    void setTiming(nSylP100::iAOTiming* timing);

    void commit(nKvDiag100::tStatus2& status);
    void stop(nKvDiag100::tStatus2& status);
    void uncommit(nKvDiag100::tStatus2& status);

  protected:
    // Whether the FIFO has got enough samples for all updates of a finite run. With kSpare it has got those
    // of one more update, for the fetch that follows the last one.
    enum class tSupply { kTooLittle, kExact, kSpare };

    tBaseAOBufferedWriter(std::string_view unit, nKvDiag100::tStatus2& status);

    // Called when the writer is armed: forgets the previous run. Returns false, with an error, when the
    // writer is not committed.
    bool beginRun(bool isContinuous, nKvDiag100::tStatus2& status);
    bool isCommitted(nKvDiag100::tStatus2& status) const;
    // ISR-safe. The first error of a run counts, and is reported with the line of this call.
    void recordError(i32 code, std::source_location place = std::source_location::current());

    nSylP100::iAOTiming* timing_ = nullptr;

  private:
    // What a kind of writer adds to commit and uncommit. detach is also called when attach has failed.
    virtual void attach(nKvDiag100::tStatus2& status) = 0;
    virtual void detach(nKvDiag100::tStatus2& status) = 0;
    virtual void haltRefill() {}      // ISR-safe
    virtual tSupply getSupply() = 0;  // ISR-safe; called at the terminal count
    virtual void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) = 0;

    u32 onError(nSylP100::iAO_FIFO::tErrorKind kind) final;
    u32 onTerminalCount() final;
    void onErrorDeferred() final { reportIfEnded(); }
    void onTerminalCountDeferred() final { reportIfEnded(); }

    // These read the board, and record the error that they find.
    static constexpr bool kNoUnderflow = false, kUnderflow = true;
    bool judgeAtTerminalCount(bool hasUnderflowed);
    void judgeAtError(nSylP100::iAO_FIFO::tErrorKind kind);
    bool judgeAtStop();
    void reportIfEnded();
    static constexpr bool kNotCutOff = false;
    void report(bool isCutOff, nKvDiag100::tStatus2& status);

    struct alignas(u64) tFoundError {  // so aligned, it is atomic without a library
        i32 code, line;
    };

    const std::string_view unit_;
    bool isCommitted_ = false;
    bool hasErrorLatches_ = false;            // false on a simulated device: its errors never clear
    std::atomic<bool> isContinuous_ = false;  // this and the next two describe the present run
    std::atomic<bool> hasEnded_ = false;
    std::atomic<tFoundError> error_;
    tSyncPointer lock_;  // guards the report
    bool isReported_ = true;
};

}  // namespace nSylR100
