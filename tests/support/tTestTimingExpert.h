#pragma once

#include "kvvarox/timing/tTimingExpert.h"
#include "kvvarox/triggers/triggerExperts.h"

namespace nTest {

using nKvDiag100::tStatus2;

// The timing of tTestExpert: an analog-input task's clocks, triggers and exports, all by routes. Unlike the
// boards' own defaults it starts with a sample clock, and allows a pause trigger on every model.
class tTestTimingExpert final : public nSylX100::tTimingExpert {
  public:
    void initialize(nKvExpert200::iTaskFacade* task, const IkelmObjectEZPtr& device,
                    const nSylRLP100::tBoardDescriptor& board, tStatus2& status);

    nKvExpert200::iAttribute* queryAttribute(i32 id, tStatus2& status) override;
    void exportUserDesiredValues(nKvBroker100::iObjectWriter& writer, tStatus2& status) override;
    void addCommitControlOperations(nSylX100::tControlAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(nSylX100::tControlAdder& adder, tStatus2& status) override;

    // Whether an analog trigger has this channel as its source.
    bool watches(const nSylX100::tName& channel, tStatus2& status);
    void compile(const nSylX100::tAnalogTriggerSourceInfo* channel,
                 nSylR100::tAITimingControllerSettings& settings, tStatus2& status);

    i32 getSampleMode() const { return sampleMode_.getCoercedValue(); }
    u64 getSamples() const { return samples_.getCoercedValue(); }
    f64 getRate() const { return rate_.getCoercedValue(); }

  private:
    std::array<nSylX100::tTriggerExpert*, 3> getTriggers() { return {&*start_, &*reference_, &*pause_}; }
    nSylX100::tStartTriggerExpert::tDelayCounter compileClocks(tStatus2& status);

    std::unique_ptr<nSylX100::iTerminalUtilities> ownTerminals_;
    nSylX100::tAnalogTriggerSubExpert analogTrigger_;
    std::optional<nSylX100::tStartTriggerExpert> start_;
    std::optional<nSylX100::tReferenceTriggerExpert> reference_;
    std::optional<nSylX100::tPauseTriggerExpert> pause_;
    nSylX100::tRouteExpert convertTimebase_, convertClock_, sampleStop_;
    std::unique_ptr<nSylX100::tOutputRouteExpert> sampleOutput_;

    nSylX100::tAttribute<i32> sampleMode_{nKvAttributes::kSampleMode};
    nSylX100::tAttribute<u64> samples_{nKvAttributes::kSamplesPerChannel};
    nSylX100::tAttribute<i32> timingType_{nKvAttributes::kSampleTimingType};
    nSylX100::tAttributeList attributes_{{&sampleMode_, &samples_, &timingType_}};
};

}  // namespace nTest
