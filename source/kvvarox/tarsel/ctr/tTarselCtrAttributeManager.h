#pragma once

#include "kvvarox/tAttributeList.h"
#include "kvvarox/timing/tRefClkSubExpert.h"

namespace nSylX100 {

// A route to the one terminal at which a counter's output shall appear.
class tTarselCtrOutputRouteExpert final : public tRouteExpert {
  public:
    tTarselCtrOutputRouteExpert(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                                i32 terminalID, const iRouteSpecifierStrategyParamBlock* parameters,
                                tStatus2& status);
    void routeFromSource(const tName& source, u32 modifiers, tStatus2& status);

  private:
    tAttribute<tName> terminal_;
};

// The attributes of a counter output and the routes that belong to them, for its experts to share.
class tTarselCtrAttributeManager {
    std::unique_ptr<iTerminalUtilities> terminalUtilities_;  // outlives the routes

  public:
    void initialize(iTaskFacade* task, const tGUID& device, const nSylRLP100::tTimebaseRecord& timebase,
                    tStatus2& status);

    tAttribute<i32> timingType{kSampleTimingType}, acquisitionType{kSampleMode};
    tAttribute<u64> samplesPerChannel{kSamplesPerChannel};
    tAttributeList timingAttributes{{&timingType, &acquisitionType, &samplesPerChannel}};
    // Both null on a board without a reference clock.
    std::unique_ptr<tRefClkSubExpert> referenceClock;
    std::unique_ptr<tOutputRouteExpert> referenceClockExport;

    tAttribute<i32> channelType{kChannelType}, usageType{kCOUsageType};
    tAttribute<tName> attribute6438{kChannelAttribute6438};
    tAttributeList channelAttributes{{&channelType, &usageType, &attribute6438}};
    std::unique_ptr<tTarselCtrOutputRouteExpert> outputRoute;
    tAttribute<i32> level{kCOLevel}, frequencyUnits{kCOFrequencyUnits};
    tAttribute<f64> frequency{kCOFrequency};
    tAttribute<f64> attribute4470{kCOChannelAttribute4470}, attribute665{kCOChannelAttribute665};
    tAttributeList pulseAttributes{{&level, &frequencyUnits, &frequency, &attribute4470, &attribute665}};
};

}  // namespace nSylX100
