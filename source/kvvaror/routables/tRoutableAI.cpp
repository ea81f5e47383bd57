#include "kvvaror/routables/tRoutableAI.h"

#include <type_traits>

namespace nSylR100 {

using nKvDiag100::tStatus2;
using tEngine = nSylP100::tBaseAITimingControllerPrimitive;

namespace {

template <auto kSetter>
void select(tEngine& engine, u32 source, u32 polarity, tStatus2& status) {
    using tSetter = decltype(kSetter);
    if constexpr (std::is_invocable_v<tSetter, tEngine&, u32, tStatus2&>)
        (engine.*kSetter)(source, status);
    else if constexpr (std::is_invocable_v<tSetter, tEngine&, u32, u32, tStatus2&>)
        (engine.*kSetter)(source, polarity, status);
    else
        (engine.*kSetter)(source, polarity, tEngine::kNotSet, tEngine::kNotSet, status);
}

struct tRoute {
    u32 sourceID, polarityID;
    void (*select)(tEngine& engine, u32 source, u32 polarity, tStatus2& status);
};

constexpr u32 kNone = 0xFFFFFFFF;

// The engine's setters bear the names of a task's settings, the comments those of the terminals. The same
// register bits stand behind both.
// clang-format off
constexpr std::array<tRoute, 8> kRoutes{{
    // source     polarity
    {0x40000006,  0x30000006,  select<&tEngine::setConvertSource>},     // ai/ConvertClock
    {0x0800000A,  0x4000000A,  select<&tEngine::setStartTrigger>},      // ai/SampleClock
    {0x2000000A,  0x3800000A,  select<&tEngine::setReferenceTrigger>},  // ai/SampleStop
    {0x0800000B,  0x4000000B,  select<&tEngine::setSampleClock>},       // ai/StartTrigger
    {0x2000000B,  0x3800000B,  select<&tEngine::setStopSource>},        // ai/ReferenceTrigger
    {0x38000006,  0x28000006,  select<&tEngine::setSITimebase>},        // ai/SampleClockTimebase
    {0x38000009,  kNone,       select<&tEngine::setSIClockOverride>},   // ai/ConvertClockTimebase
    {0x08000009,  0x10000009,  select<&tEngine::setPauseTrigger>},      // ai/PauseTrigger
}};
// clang-format on

}  // namespace

void tRoutableAI::setRoutingAttribute(u32 id, u32 value, tStatus2&) {
    for (std::size_t i = 0; i < kRoutes.size(); ++i) {
        if (id == kRoutes[i].sourceID)
            sources_[i].code = value;
        else if (id == kRoutes[i].polarityID && id != kNone)
            sources_[i].polarity = value;
        else
            continue;
        sources_[i].isChanged = true;
    }
}

void tRoutableAI::flush(tStatus2& status) {
    for (std::size_t i = 0; i < kRoutes.size(); ++i) {
        if (sources_[i].isChanged)
            kRoutes[i].select(engine_, sources_[i].code, sources_[i].polarity, status);
        sources_[i].isChanged = false;
    }
}

}  // namespace nSylR100
