#pragma once

#include "kvvarox/routes/routeExperts.h"
#include "kvvarox/tAttributeList.h"
#include "kvvarox/triggers/tAnalogTriggerSubExpert.h"

namespace nSylX100 {

// What tells a trigger that fires at an edge from one that acts while a level lasts.
struct tTriggerSensitivity {
    tTriggerType digitalType, analogType;
    i32 invertingPolarity;  // of the digital source
    i32 upwardCondition;    // of the analog source
    i32 plainWindowCondition;
    nTerminal::tText idleSource;
    bool invertsAll;
};

struct tTriggerAttributeIDs {
    i32 type, destinations, digitalSource, digitalPolarity;
    i32 analogSource, condition, level, hysteresis, coupling;
    i32 windowSource, windowCondition, windowTop, windowBottom, windowCoupling;
};

// What the triggers of one task are compiled with.
struct tTriggerContext {
    const tAttribute<i32>& timingType;
    tAnalogTriggerSubExpert& analogTrigger;
    const tAnalogTriggerSourceInfo* channel = nullptr;  // where a channel of the task is the analog source
};

// The attributes of one trigger, and the routes that bring it to the timing engine and export it.
class tTriggerExpert : public iTriggerAttributeDescriptionSetter {
  public:
    iAttribute* queryAttribute(i32 id, tStatus2& status);
    void propagateToAttributes(iObjectWriter& writer, tStatus2& status);  // the export of the user's values

    i32 getType() const { return type_.getCoercedValue(); }
    // The source of an analog trigger, unless it is an external input: it names a channel of the task.
    tAttribute<tName>* getAnalogChannelSourceAttribute(const tAnalogTriggerSubExpert& analogTrigger,
                                                       tStatus2& status);

    // For a compile that leaves the timing engine out: gives up the routes, and refuses any type but none.
    void release(const tAttribute<i32>& timingType, tStatus2& status);

    tInvertableInputRouteExpert& getInputRouteExpert() { return inputRoute_; }
    virtual tOutputRouteExpert& getOutputRouteExpert() { return exportRoute_; }
    void addCommitControlOperations(tControlAdder& adder, tStatus2& status);  // of both routes
    void addUncommitControlOperations(tControlAdder& adder, tStatus2& status);

    void describeTriggerType(tReport& report) override;
    void describeSource(tReport& report) override;
    void describeCondition(tReport& report) override;
    void describeLevel(tReport& report) override;
    void describeHysteresis(tReport& report) override;
    void describeWindowCondition(tReport& report) override;
    void describeWindowTop(tReport& report) override;
    void describeWindowBottom(tReport& report) override;
    void describeSourceRange(tReport&) override {}
    void describeCoupling(tReport& report) override;

  protected:
    tTriggerExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                   const iRouteSpecifierStrategyParamBlock* parameters, bool isAnalogAvailable,
                   const tTriggerSensitivity& sensitivity, const tTriggerAttributeIDs& ids, tStatus2& status);

    // The attributes that only one of the three triggers has, or null.
    virtual tAttributeList* getOwnAttributes() { return nullptr; }
    // Checks the trigger, routes it to the engine's terminal, and exports it from there.
    void compileTrigger(const tTriggerContext& context, const tName& terminal, tStatus2& status);
    static bool isAskedFor(const tAttributeBase& attribute);

    nKvExpert200::tAttributeObservable<i32> type_;

  private:
    using tSourceAttribute =
        nKvExpert200::tAttributeObservable<tName, nKvExpert200::tChannelNameAttributeSerializationStrategy>;
    using tThresholdAttribute = nKvExpert200::tAttributeObservable<f64>;

    bool isDigital() const { return getType() == sensitivity_.digitalType; }
    bool isAnalog() const { return getType() == sensitivity_.analogType; }
    bool isWindow() const { return getType() == kAnalogWindow; }

    void forgetCoercions(tStatus2& status);
    void refuseAnalogAttributes(tStatus2& status) const;
    void refuseWithoutClock(const tAttribute<i32>& timingType, tStatus2& status) const;
    void routeLevel(const tTriggerContext& context, const tName& terminal, tStatus2& status);
    void routeWindow(const tTriggerContext& context, const tName& terminal, tStatus2& status);
    void routeDigitalSource(const tTriggerContext& context, const tName& terminal, tStatus2& status);

    const tTriggerSensitivity& sensitivity_;
    const bool isAnalogAvailable_;
    tInvertableInputRouteExpert inputRoute_;
    tOutputRouteExpert exportRoute_;

    tSourceAttribute analogSource_;
    tAttribute<i32> condition_;
    tThresholdAttribute level_, hysteresis_;
    tAttribute<i32> coupling_;
    tSourceAttribute windowSource_;
    tAttribute<i32> windowCondition_;
    tThresholdAttribute windowTop_, windowBottom_;
    tAttribute<i32> windowCoupling_;
    tAttributeList analogAttributes_{{&analogSource_, &condition_, &level_, &hysteresis_, &coupling_,
                                      &windowSource_, &windowCondition_, &windowTop_, &windowBottom_,
                                      &windowCoupling_}};
};

// One class serves all kinds of triggers; its tTriggerSensitivity says how they differ.
using tEdgeTriggerExpert = tTriggerExpert;
using tLevelTriggerExpert = tTriggerExpert;
using tAnalogEdgeTriggerExpert = tTriggerExpert;
using tAnalogLevelTriggerExpert = tTriggerExpert;

}  // namespace nSylX100
