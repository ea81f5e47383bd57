/*
 * Collects source and polarity settings for the AO timing engine and hands them over at the flush.
 * kAORoutes ties each attribute id to one setter of iAOTiming; a row's index is also the index of
 * its value in values_, so the table and that array must keep the same length.
 */
#include "kvvaror/routables/tAORoutable.h"

#include "kvvaror/topographies/routingIDs.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nSylP100::iAOTiming;

namespace {

struct tAORoute {
    u32 id;
    void (iAOTiming::*set)(u32 value, tStatus2& status);
};

// clang-format off
constexpr std::array<tAORoute, 8> kAORoutes{{
    {kAOSampleClockIDs.source,            &iAOTiming::setUpdateSelect},
    {kAOSampleClockIDs.polarity,          &iAOTiming::setUpdateOption},
    {kAOSampleClockTimebaseIDs.source,    &iAOTiming::setUpdateIntervalSelect},
    {kAOSampleClockTimebaseIDs.polarity,  &iAOTiming::setUpdateIntervalOption},
    {kAOStartTriggerIDs.source,           &iAOTiming::setStartTriggerSelect},
    {kAOStartTriggerIDs.polarity,         &iAOTiming::setStartTriggerOption},
    {kAOPauseTriggerIDs.source,           &iAOTiming::setGateSelect},
    {kAOPauseTriggerIDs.polarity,         &iAOTiming::setGateOption},
}};
// clang-format on

}  // namespace

void tAORoutable::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    for (std::size_t i = 0; i < kAORoutes.size() && status.code >= 0; ++i)
        if (id == kAORoutes[i].id)
            values_[i] = value;
}

// Calls the setters of all rows in table order, staged or not: an id that was never set hands over
// 0, and earlier values are handed over again.
void tAORoutable::flush(tStatus2& status) {
    for (std::size_t i = 0; i < kAORoutes.size(); ++i)
        (timing_.*kAORoutes[i].set)(values_[i], status);
}

}  // namespace nSylR100
