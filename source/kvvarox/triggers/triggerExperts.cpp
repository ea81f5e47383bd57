#include "kvvarox/triggers/triggerExperts.h"

#include <algorithm>

namespace nSylX100 {

namespace {

// clang-format off
//                                              digital        analog        inverts   upward       plain window  idle
constexpr tTriggerSensitivity kEdgeSensitive   {kDigitalEdge,  kAnalogEdge,  kFalling, kRising,     kWindowEdge,  nTerminal::kSoftware, false};
// The timing engines run while their gate is high; a pause is the opposite.
constexpr tTriggerSensitivity kPauseSensitive  {kDigitalLevel, kAnalogLevel, kLow,     kAboveLevel, kWindowLevel, nTerminal::kHigh,     true};

constexpr tTriggerAttributeIDs kStartTriggerIDs{
    kStartTriggerType, kStartTriggerDestinations, kStartTriggerDigitalSource, kStartTriggerDigitalEdge,
    kStartTriggerAnalogSource, kStartTriggerSlope, kStartTriggerLevel, kStartTriggerHysteresis, kStartTriggerCoupling,
    kStartTriggerWindowSource, kStartTriggerWindowCondition, kStartTriggerWindowTop, kStartTriggerWindowBottom, kStartTriggerWindowCoupling};
constexpr tTriggerAttributeIDs kReferenceTriggerIDs{
    kReferenceTriggerType, kReferenceTriggerDestinations, kReferenceTriggerDigitalSource, kReferenceTriggerDigitalEdge,
    kReferenceTriggerAnalogSource, kReferenceTriggerSlope, kReferenceTriggerLevel, kReferenceTriggerHysteresis, kReferenceTriggerCoupling,
    kReferenceTriggerWindowSource, kReferenceTriggerWindowCondition, kReferenceTriggerWindowTop, kReferenceTriggerWindowBottom, kReferenceTriggerWindowCoupling};
constexpr tTriggerAttributeIDs kPauseTriggerIDs{
    kPauseTriggerType, kPauseTriggerDestinations, kPauseTriggerDigitalSource, kPauseTriggerDigitalLevel,
    kPauseTriggerAnalogSource, kPauseTriggerActiveLevel, kPauseTriggerLevel, kPauseTriggerHysteresis, kPauseTriggerCoupling,
    kPauseTriggerWindowSource, kPauseTriggerWindowCondition, kPauseTriggerWindowTop, kPauseTriggerWindowBottom, kPauseTriggerWindowCoupling};
// clang-format on

}  // namespace

// ---- Start

tStartTriggerExpert::tStartTriggerExpert(iTaskFacade* owner, iTerminalUtilities* terminals,
                                         const tGUID& device,
                                         const iRouteSpecifierStrategyParamBlock* parameters,
                                         bool isAnalogAvailable, tStatus2& status)
    : tTriggerExpert(owner, terminals, device, parameters, isAnalogAvailable, kEdgeSensitive,
                     kStartTriggerIDs, status) {
    attributes_.setOwner(owner);
}

f64k tStartTriggerExpert::getDelayRate(f64k sampleClockRate, tStatus2& status) const {
    const i32 units = delayUnits_.getUserValue();
    if (status.code >= 0 && units == kInSeconds)
        return 1.0 / delay_.getUserValue();
    if (status.code >= 0 && units == kInSampleClockPeriods && sampleClockRate.isSet())
        return sampleClockRate.get(status) / delay_.getUserValue();
    return {};
}

u32 tStartTriggerExpert::resolveDelay(const tTriggerContext& context, const tName& terminal,
                                      const tDelayCounter& counter, tStatus2& status) {
    constexpr f64 kNoise = 1e-8;  // ticks; what the conversion of the units may leave
    compileTrigger(context, terminal, status);
    if (counter.externalClock != nullptr)
        refuseDelay(*counter.externalClock, status);
    const i32 units = delayUnits_.getUserValue();
    if (units != kInTicks && !counter.timebaseRate.isSet())
        raise(status, kStatusDelayNeedsTimebaseRate);
    const f64 ticksPerSecond = units != kInTicks ? counter.timebaseRate.getOr(0.0) : 1.0;
    const f64 unitsPerSecond = units == kInSampleClockPeriods ? counter.sampleClockRate.get(status) : 1.0;
    if (status.code < 0)
        return 0;

    const auto toUnits = [&](f64 ticks) { return asDouble(ticks * unitsPerSecond) / ticksPerSecond; };
    const auto [minimum, maximum] = counter.ticks;
    const f64 exact = delay_.getUserValue() * ticksPerSecond / unitsPerSecond;
    if (!lessOrApproxEqualTol(minimum, exact, kNoise))
        raise(status, kStatusDelayTooShort, tReport().attribute(delay_).add(kItemMinimum, toUnits(minimum)));
    else if (definitelyLess(maximum, exact, kNoise))
        raise(status, kStatusDelayTooLong, tReport().attribute(delay_).add(kItemMaximum, toUnits(maximum)));
    const u32 ticks =
        std::clamp(ceilToUnsigned32(std::min(roundDownToMultiple(exact, kNoise), exact)), minimum, maximum);
    delay_.setCoercedValue(toUnits(ticks), status);
    return ticks;
}

void tStartTriggerExpert::refuseDelay(const tAttribute<tName>& externalClock, tStatus2& status) const {
    if (!isAskedFor(delay_) && !isAskedFor(delayUnits_))
        return;
    tReport report;
    report.attribute(externalClock);
    if (isAskedFor(delay_))
        report.attribute(delay_);
    if (isAskedFor(delayUnits_))
        report.attribute(delayUnits_);
    raise(status, kStatusDelayNotPossible, report);
}

// ---- Reference

tReferenceTriggerExpert::tReferenceTriggerExpert(iTaskFacade* owner, iTerminalUtilities* terminals,
                                                 const tGUID& device,
                                                 const iRouteSpecifierStrategyParamBlock* parameters,
                                                 bool isAnalogAvailable, tStatus2& status)
    : tTriggerExpert(owner, terminals, device, parameters, isAnalogAvailable, kEdgeSensitive,
                     kReferenceTriggerIDs, status) {
    attributes_.setOwner(owner);
}

u64 tReferenceTriggerExpert::resolvePretriggerSamples(const tTriggerContext& context, const tName& terminal,
                                                      const tAttribute<i32>& sampleMode, tStatus2& status) {
    compileTrigger(context, terminal, status);
    if (status.code < 0 || getType() == kNoTrigger)
        return 0;
    if (sampleMode.getCoercedValue() != kFinite)
        raise(status, kStatusReferenceTriggerNeedsFinite, tReport().attribute(type_).attribute(sampleMode));
    return preTriggerSamples_.getCoercedValue();
}

// ---- Pause

tPauseTriggerExpert::tPauseTriggerExpert(iTaskFacade* owner, iTerminalUtilities* terminals,
                                         const tGUID& device,
                                         const iRouteSpecifierStrategyParamBlock* parameters,
                                         bool isAnalogAvailable, tStatus2& status)
    : tTriggerExpert(owner, terminals, device, parameters, isAnalogAvailable, kPauseSensitive,
                     kPauseTriggerIDs, status) {}

}  // namespace nSylX100
