#pragma once

#include "kvvarox/triggers/tTriggerExpert.h"

// The three triggers of a task. Each has one operation for the compile, whose `terminal` is the timing
// engine's input for it ("ai/StartTrigger"). `isAnalogAvailable`: the analog-trigger sub-expert is not
// disabled.
namespace nSylX100 {

class tStartTriggerExpert final : public tAnalogEdgeTriggerExpert {
  public:
    // The counter that delays the first sample.
    struct tDelayCounter {
        f64k sampleClockRate, timebaseRate;
        const tAttribute<tName>* externalClock;  // the source of one: there can be no delay then
        nSylRLP100::tLimits ticks;
    };

    tStartTriggerExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                        const iRouteSpecifierStrategyParamBlock* parameters, bool isAnalogAvailable,
                        tStatus2& status);

    // The rate whose period is the delay; unknown for a delay in ticks.
    f64k getDelayRate(f64k sampleClockRate, tStatus2& status) const;
    // Compiles the trigger and answers its delay in ticks, rounded up.
    u32 resolveDelay(const tTriggerContext& context, const tName& terminal, const tDelayCounter& counter,
                     tStatus2& status);

  private:
    tAttributeList* getOwnAttributes() override { return &attributes_; }
    void refuseDelay(const tAttribute<tName>& externalClock, tStatus2& status) const;

    tAttribute<f64> delay_{kStartTriggerDelay};
    tAttributeEnum<tDigitalWidthUnits> delayUnits_{kStartTriggerDelayUnits};
    tAttributeList attributes_{{&delay_, &delayUnits_}};
};

class tReferenceTriggerExpert final : public tAnalogEdgeTriggerExpert {
  public:
    tReferenceTriggerExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                            const iRouteSpecifierStrategyParamBlock* parameters, bool isAnalogAvailable,
                            tStatus2& status);

    // Compiles the trigger and answers how many samples come before it; 0 without one.
    u64 resolvePretriggerSamples(const tTriggerContext& context, const tName& terminal,
                                 const tAttribute<i32>& sampleMode, tStatus2& status);

  private:
    tAttributeList* getOwnAttributes() override { return &attributes_; }

    tAttribute<u32> preTriggerSamples_{kPreTriggerSamples};
    tAttributeList attributes_{&preTriggerSamples_};
};

class tPauseTriggerExpert final : public tAnalogLevelTriggerExpert {
  public:
    tPauseTriggerExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                        const iRouteSpecifierStrategyParamBlock* parameters, bool isAnalogAvailable,
                        tStatus2& status);

    void commit(const tTriggerContext& context, const tName& terminal, tStatus2& status) {
        compileTrigger(context, terminal, status);
    }
    tOutputRouteExpert& getOutputRouteExpert() override { return nullExportRoute_; }

  private:
    // No board can export its pause trigger: the destinations are neither found nor written out.
    class tNullOutputRouteExpert final : public tOutputRouteExpert {
      public:
        void compileExport(const tName&, u32, const tName*, tStatus2&) override {}
        void getCommitControlOperation(tControlAdder&, tStatus2&) override {}
        void getUncommitControlOperation(tControlAdder&, tStatus2&) override {}
    };

    tNullOutputRouteExpert nullExportRoute_;
};

}  // namespace nSylX100
