#pragma once

#include "kvvarox/ai/channel/tAIChannelContext.h"
#include "kvvarox/channels/tScalingChannelExpert.h"

namespace nSylX100 {

// Turns a channel's minimum and maximum, or the range that its user has named, into the input range of the
// board that they fill best.
class tAIIntervalSubExpert : public nKvExpert200::iAttributeCommittalStrategy {
  public:
    explicit tAIIntervalSubExpert(const tAIChannelContext& context) : context_(context) {}
    void initialize(tVaroAttributeMap& attributes, tStatus2& status);

    // Starts from the user's values each time. If the low end is not below the high one, it gives
    // kStatusMaximumNotAboveMinimum. If no range holds them, it gives kStatusValueOutOfRange or what the
    // owner makes of it.
    void verify(const tAIChannelKeys& keys, const tRatiometricScaling& scaling, tScalingChannelExpert& owner,
                tStatus2& status);
    bool equals(const tAIIntervalSubExpert& other) const;

    // What the last verify, or a change in the running task, has chosen.
    const tScaledRange& getChosenRange() const { return *chosen_; }
    tRange getRange() const { return {chosen_->minimum.toDouble(), chosen_->maximum.toDouble()}; }
    f64 getLSB() const;
    const tRatiometricScaling& getScaling() const { return scaling_; }

    // Switches a running task to another range.
    u32 commit(iAttribute& attribute, tStatus2& status) override;

  private:
    using tSpan = nSylRLP100::tVoltageSpan;
    struct tChoice {
        const tScaledRange* range = nullptr;  // null: none holds the request
        tSpan widest = {};
    };

    tSpan getLimits() const;
    i16 unitsCode() const;
    tSpan getRequest(tStatus2& status) const;
    std::vector<const tScaledRange*> listCandidates(tStatus2& status) const;
    tChoice chooseRange(const tSpan& request, tStatus2& status) const;
    tSpan toChannelUnits(const tSpan& span, f64 factor) const;
    void takeRange(const tScaledRange& range, tStatus2& status);

    const tAIChannelContext& context_;
    tAttribute<f64> minimum_{kAIMinimum};
    tAttribute<f64> maximum_{kAIMaximum};
    tAttributeEnum<tVoltageUnits> units_{kAIVoltageUnits};
    tAttribute<f64> limitLow_{kAIDeviceLimitLow};
    tAttribute<f64> limitHigh_{kAIDeviceLimitHigh};
    tAttribute<f64> rangeLow_{kAIRangeLow};
    tAttribute<f64> rangeHigh_{kAIRangeHigh};
    tAttributeEnum<tResolutionType> resolutionType_{kAIResolutionType};
    tAttribute<f64> resolution_{kAIResolution};
    tAIChannelKeys keys_;
    tRatiometricScaling scaling_;
    const tScaledRange* chosen_ = &nSylRLP100::kNoRange;
};

}  // namespace nSylX100
