#include "kvvaror/tDoneObserver.h"

#include "kvvarorlp/statusHelpers.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

void tDoneObserver::done(const tStatus2& result, tStatus2& status) {
    if (result.code < 0) {
        nSylRLP100::runMerged(status, [&](tStatus2& own) {
            events_.post(nKvRt110::tSoftwareActionForStatusEvent(result, own), own);
        });
    }
    nSylRLP100::runMerged(
        status, [&](tStatus2& own) { events_.post(nKvRt110::tSoftwareActionForIsDoneEvent(own), own); });
}

void tDoneObserver::done() {
    tStatus2 dropped;
    done({}, dropped);
}

}  // namespace nSylR100
