/*
 * Stages the sources and polarities of the AI timing engine by attribute id and passes the changed
 * ones to the engine at the flush. A row of kRoutes pairs the two ids of a terminal with a
 * function that calls the engine's setter, and the same index finds its staged values in sources_.
 */
#include "kvvaror/routables/tRoutableAI.h"

#include <type_traits>

#include "kvvaror/topographies/routingIDs.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using tEngine = nSylP100::tBaseAITimingControllerPrimitive;

namespace {

// Gives setters of three different signatures one common type, so that a table of plain function
// pointers can hold them. The signature decides at compile time what is passed on.
template <auto kSetter>
void select(tEngine& engine, u32 source, u32 polarity, tStatus2& status) {
    using tSetter = decltype(kSetter);
    // A setter that takes the source alone drops the staged polarity; the longest form gets
    // kNotSet for its two further arguments.
    if constexpr (std::is_invocable_v<tSetter, tEngine&, u32, tStatus2&>)
        (engine.*kSetter)(source, status);
    else if constexpr (std::is_invocable_v<tSetter, tEngine&, u32, u32, tStatus2&>)
        (engine.*kSetter)(source, polarity, status);
    else
        (engine.*kSetter)(source, polarity, tEngine::kNotSet, tEngine::kNotSet, status);
}

struct tRoute {
    tRoutingIDs ids;
    void (*select)(tEngine& engine, u32 source, u32 polarity, tStatus2& status);
};

// The engine's setters bear the names of a task's settings, the ids those of the terminals. The same register
// bits stand behind both.
// clang-format off
constexpr std::array<tRoute, 8> kRoutes{{
    {kAIConvertClockIDs,         select<&tEngine::setConvertSource>},
    {kAISampleClockIDs,          select<&tEngine::setStartTrigger>},
    {kAISampleStopIDs,           select<&tEngine::setReferenceTrigger>},
    {kAIStartTriggerIDs,         select<&tEngine::setSampleClock>},
    {kAIReferenceTriggerIDs,     select<&tEngine::setStopSource>},
    {kAISampleClockTimebaseIDs,  select<&tEngine::setSITimebase>},
    {kAIConvertClockTimebaseIDs, select<&tEngine::setSIClockOverride>},
    {kAIPauseTriggerIDs,         select<&tEngine::setPauseTrigger>},
}};
// clang-format on

}  // namespace

void tRoutableAI::setRoutingAttribute(u32 id, u32 value, tStatus2&) {
    for (std::size_t i = 0; i < kRoutes.size(); ++i) {
        // Without the check for kNoAttribute, that id would set the polarity of each row that has
        // none.
        if (id == kRoutes[i].ids.source)
            sources_[i].code = value;
        else if (id == kRoutes[i].ids.polarity && id != nKvRoute210::kNoAttribute)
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
        // Cleared whatever the status says, so the next flush passes on only what was staged
        // since.
        sources_[i].isChanged = false;
    }
}

}  // namespace nSylR100
