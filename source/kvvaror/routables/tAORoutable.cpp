#include "kvvaror/routables/tAORoutable.h"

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
    {0x40000019, &iAOTiming::setUpdateSelect},          // ao/SampleClock
    {0x28000019, &iAOTiming::setUpdateOption},
    {0x38000019, &iAOTiming::setUpdateIntervalSelect},  // ao/SampleClockTimebase
    {0x20000019, &iAOTiming::setUpdateIntervalOption},
    {0x0800001E, &iAOTiming::setStartTriggerSelect},    // ao/StartTrigger
    {0x3000001E, &iAOTiming::setStartTriggerOption},
    {0x3000001B, &iAOTiming::setGateSelect},            // ao/PauseTrigger
    {0x1800001B, &iAOTiming::setGateOption},
}};
// clang-format on

}  // namespace

void tAORoutable::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    for (std::size_t i = 0; i < kAORoutes.size() && status.code >= 0; ++i)
        if (id == kAORoutes[i].id)
            values_[i] = value;
}

void tAORoutable::flush(tStatus2& status) {
    for (std::size_t i = 0; i < kAORoutes.size(); ++i)
        (timing_.*kAORoutes[i].set)(values_[i], status);
}

}  // namespace nSylR100
