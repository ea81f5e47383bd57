/*
 * Runs the expert for the start trigger by itself and checks that its release withdraws the
 * settings that resolving it filed, even where the release reports an error.
 */
#include "kvvarox/triggers/triggerExperts.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {
namespace {

struct TriggerAlone : testing::Test, tTaskRig {};

TEST_F(TriggerAlone, ACompileWithoutTheTimingEngineGivesItsRoutesUp) {
    using namespace nSylX100;
    const auto terminals = createTerminalUtilities(task.get(), status);
    const tRTGRouteSpecifierStrategyParamBlock parameters{};
    tStartTriggerExpert trigger(task.get(), terminals.get(), device.getGUID(), &parameters, false, status);
    // Sets an attribute as a user would. The type is deduced from the identifier alone, which lets
    // a braced list or a literal convert to it.
    const auto setOwn = [&]<class T>(nKvExpert200::tAttributeId<T> id, const std::type_identity_t<T>& value) {
        nKvExpert200::castToAttribute<T>(trigger.queryAttribute(id, status))
            ->setValue(kStateUserSet, value, status);
    };
    setOwn(kStartTriggerDelayUnits, kInTicks);
    setOwn(kStartTriggerDigitalSource, u"PFI1");
    setOwn(kStartTriggerDestinations, {u"PFI2"});
    tAttribute<i32> timingType{kSampleTimingType};
    tAnalogTriggerSubExpert noComparator;

    // Both cases must end with nothing filed, though the digital edge also has to report that it
    // needs a clock.
    for (const auto& [type, code] :
         {std::pair(kNoTrigger, 0), std::pair(kDigitalEdge, kStatusTriggerNeedsClock)}) {
        setOwn(kStartTriggerType, type);
        timingType.setDefault(kSampleClock, status);
        trigger.resolveDelay({timingType, noComparator}, u"ao/StartTrigger", {{}, {}, nullptr, {0, 1}},
                             status);
        EXPECT_EQ(task->getFiledSettings().size(), 2u);
        // The timing changes between resolving and releasing, so the release meets a task without
        // a sample clock while the two settings still stand.
        timingType.setDefault(kOnDemand, status);
        trigger.release(timingType, status);
        EXPECT_EQ(takeCode(), code);
        EXPECT_EQ(task->getFiledSettings().size(), 0u);
    }
}

}  // namespace
}  // namespace nTest
