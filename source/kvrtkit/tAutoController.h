#pragma once

#include "kvrtkit/tSupStateTracker.h"
#include "kvvarorlp/statusHelpers.h"

namespace nKvRtkit100 {

// What the standard control codes do with a primitive; null does nothing.
template <class Primitive>
struct tControlOperations {
    using tOperation = void (Primitive::*)(nKvDiag100::tStatus2&);
    tOperation commit = nullptr, arm = nullptr, start = nullptr;
    tOperation stop = nullptr, disarm = nullptr, uncommit = nullptr;
};

// Runs a standard control code on a primitive. If the status holds an error when the controller is deleted, a
// step forward is taken back.
template <class Primitive>
class tAutoController {
  public:
    using tOperations = tControlOperations<Primitive>;

    tAutoController(const tOperations& operations, u32 code, Primitive* primitive,
                    const tSupStateTracker& tracker, nKvDiag100::tStatus2& status)
        : primitive_(primitive), status_(status) {
        if (primitive == nullptr)
            raise(status, kStatusObjectMissing, {"tAutoController", nKvDiag100::tReportID{30}});
        if (status.code >= 0)
            control(operations, code, tracker);
    }
    ~tAutoController() {
        if (undo_ != nullptr)
            nSylRLP100::undoOnError(status_, [this](auto& own) { run(undo_, own); });
    }
    tAutoController(const tAutoController&) = delete;
    tAutoController& operator=(const tAutoController&) = delete;

  private:
    using tOperation = typename tOperations::tOperation;

    void control(const tOperations& operations, u32 code, const tSupStateTracker& tracker) {
        switch (code) {
            case nKvRt100::kControlCommit:
                return goForward(operations.commit, operations.uncommit, tracker.can(kSupCanUncommit));
            case nKvRt100::kControlArm:
                return goForward(operations.arm, operations.disarm, tracker.can(kSupCanDisarm));
            case nKvRt100::kControlStart:
                return goForward(operations.start, operations.stop, tracker.can(kSupCanStop));
            case nKvRt100::kControlStop: return goBack(operations.stop);
            case nKvRt100::kControlDisarm: return goBack(operations.disarm);
            case nKvRt100::kControlUncommit: return goBack(operations.uncommit);
        }
    }
    void run(tOperation operation, nKvDiag100::tStatus2& status) {
        if (operation != nullptr)
            (primitive_->*operation)(status);
    }
    void goForward(tOperation operation, tOperation undo, bool canUndo) {
        run(operation, status_);
        if (status_.code >= 0 && canUndo)
            undo_ = undo;
    }
    void goBack(tOperation operation) {
        nSylRLP100::runMerged(status_, [&](auto& own) { run(operation, own); });
    }

    Primitive* const primitive_;
    nKvDiag100::tStatus2& status_;
    tOperation undo_ = nullptr;
};

}  // namespace nKvRtkit100
