/*
 * Registers the attributes of a channel's coupling, bridge, filter and resistance settings and
 * turns them into codes for the front end. Each class needs its initialize call to enter its
 * attributes in the map of the channel. The codes are then worked out anew from the coerced
 * attributes at each call, and a value that does not fit is reported through the status.
 */
#include "kvvarox/ai/channel/smallSubExperts.h"

#include <algorithm>

#include "kvvarox/rangeDescriptions.h"

namespace nSylX100 {

void tAICouplingSubExpert::initialize(tVaroAttributeMap& attributes, tStatus2& status) {
    attributes.registerAttribute(coupling_, status);
}

nSylP100::tAICoupling tAICouplingSubExpert::getCode(tStatus2& status) const {
    // The method still answers a code after the error, namely DC, so callers must look at the
    // status.
    if (getCoupling() != kCouplingAC && getCoupling() != kCouplingDC)
        raise(status, kStatusInconsistent, {"tAICouplingSubExpert", tReportID{87}});
    return getCoupling() == kCouplingAC ? nSylP100::kAICoupledAC : nSylP100::kAICoupledDC;
}

void tAIBridgeSubExpert::initialize(tVaroAttributeMap& attributes, tStatus2& status) {
    attributes.registerAttributes({&gageType_, &configuration_, &attribute148_, &shuntCal_, &attribute6124_},
                                  status);
}

void tAIFilterSubExpert::initialize(tVaroAttributeMap& attributes, tStatus2& status) {
    attributes.registerAttributes({&enable_, &cutoff_}, status);
}

u32 tAIFilterSubExpert::getIndex() const {
    const std::span<const f64> cutoffs = context_.getFrontEnd().filterCutoffs;
    // With filters at 2000, 10000 and 100000 Hz, a cutoff of 5000 picks the second and gives 2. A
    // cutoff of 200000 finds none and gives 0, as does a filter that is switched off. The first
    // match is the closest one only if the list ascends.
    const auto found =
        std::ranges::find_if(cutoffs, [&](f64 cutoff) { return cutoff >= cutoff_.getCoercedValue(); });
    return isEnabled() && found != cutoffs.end() ? static_cast<u32>(found - cutoffs.begin()) + 1 : 0;
}

void tAIFilterSubExpert::checkShared(tSharedValue<u32>& enable, tStatus2& status) const {
    // Without a multiplexer the channels may differ, so it is only noted whether any of them has
    // set the attribute.
    if (context_.getFrontEnd().isMultiplexed)
        enable.require(enable_, status);
    else
        enable.isSet = enable.isSet || enable_.isSet(status);
}

void tAIResistanceSubExpert::initialize(tVaroAttributeMap& attributes, tStatus2& status) {
    attributes.registerAttribute(configuration_, status);
}

i32 tAIResistanceSubExpert::getCode(const nSylRLP100::tAIResistanceMode& mode, i32 measurementType,
                                    tStatus2& status) const {
    if (measurementType != kMeasureResistance && measurementType != kAIUsage10301)
        raise(status, kStatusInconsistent);
    // The board lists the permitted configurations separately for the two kinds of measurement, so
    // one that suits the first may fail for the other.
    const std::span<const i32> allowed =
        measurementType == kMeasureResistance ? mode.configurations : mode.configurationsOf10301;
    const i32 value = configuration_.getCoercedValue();
    if (std::ranges::count(allowed, value) == 0)
        raise(status, kStatusValueOutOfRange,
              tDiscreteRangeErrorDescription<i32>(value, kAIResistanceConfiguration, allowed));
    return value;
}

}  // namespace nSylX100
