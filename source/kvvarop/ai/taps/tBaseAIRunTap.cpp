#include "kvvarop/ai/taps/tBaseAIRunTap.h"

using nKvDiag100::tStatus2;

namespace nSylP100 {

void tBaseAIRunTap::onAttach(tStatus2& status) {
    fifo_.addOverflowObserver(*this, status);
    converter_.addObserver(*this, status);
    engine_.addLastConvertObserver(*this, status);
}

void tBaseAIRunTap::onDetach(tStatus2&) {
    engine_.removeLastConvertObserver(*this);
    converter_.removeObserver(*this);
    fifo_.removeOverflowObserver(*this);
}

u32 tBaseAIRunTap::noteLoss(i32 code) {
    watch_.note(code);
    onLoss();
    return 1;
}

void tBaseAIRunTap::reportLoss(i32 code, tStatus2& status, std::source_location place) {
    tStatus2 result;
    raise(result, code, {unit_, place});
    endRun(result, status);
}

void tBaseAIRunTap::endRun(const tStatus2& result, tStatus2& status) {
    if (result.code < 0)
        nSylRLP100::runMerged(status, [&](tStatus2& own) { engine_.hammerStop(own); });
    if (!takeEnd())
        return;
    tStatus2 end = result;
    // Any number of scans may come before a reference trigger, so their number does not tell a whole record.
    if (engine_.getSettings().preTriggerScans != 0 && !engine_.hasWholeRecord())
        raise(end, kWarningStoppedEarly, {unit_});
    reportEnd(end, status);
}

}  // namespace nSylP100
