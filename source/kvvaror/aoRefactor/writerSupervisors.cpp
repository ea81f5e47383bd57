/*
 * Sets up the supervisor for output without a buffer: the reservers and linkers it lists, what the
 * settings decide about done events and timing, and how a stop becomes a done event.
 */
#include "kvvaror/aoRefactor/writerSupervisors.h"

namespace nSylR100 {

tAOImmedWriterSupervisor::tAOImmedWriterSupervisor() {
    reservers_.members = {&events_, &primitive_};
    linkers_.members = {&dacs_, &timing_};
}

void tAOImmedWriterSupervisor::acceptSettings() {
    events_.want(settings_.noDoneEvents == 0, events_.kNoErrorEvents);
    timingID_ = settings_.softwareUpdate != 0 ? settings_.timingSupervisorID : kNoPrimitiveID;
}

bool tAOImmedWriterSupervisor::controlOwn(u32 code, iControlParameterBlock*, iControlParameterBlock*,
                                          tStatus2& status) {
    if (code != nKvRt100::kControlStop)
        return false;
    // The stop counts as handled here too; there is just no event to post.
    if (settings_.noDoneEvents != 0)
        return true;
    if (events_.getStream() == nullptr)
        raise(status, kStatusObjectMissing, {kAOImmedWriterTraits.unit});
    else
        events_.getStream()->post(nKvRt110::tSoftwareActionForIsDoneEvent(status), status);
    return true;
}

}  // namespace nSylR100
