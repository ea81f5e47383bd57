#pragma once

#include "kvvarox/ao/tDACSourceSubExpert.h"
#include "kvvarox/channels/tScalingChannelExpert.h"

namespace nSylX100 {

// Chooses reference, offset and polarity of one DAC. The user may give the reference, or the ends of the
// DAC's range, or only the limits of the values to come; what is left open follows from the rest.
class tDACRangeSubExpert {
  public:
    tDACRangeSubExpert(const tAOBoard* device, u32 channel);

    // Starts from the user's values each time. `channel` explains a limit in the user's units.
    void verify(tScalingChannelExpert& channel, tStatus2& status);

    // What verify has found.
    bool isBipolar() const { return isBipolar_; }
    const tRange& getDACRange() const { return dacRange_; }  // with the offset
    const tRange& getOutputRange() const { return outputRange_; }

    tAttribute<f64> minimum{kAOMinimum}, maximum{kAOMaximum};
    tAttribute<f64> rangeLow{kAORangeLow}, rangeHigh{kAORangeHigh};  // without the offset
    tDACSourceSubExpert reference, offset;

  private:
    bool resolveDACRange(tStatus2& status);
    void fitHighEndToReference(f64 volts, tStatus2& status);
    void fitLowEndToReference(f64 volts, tStatus2& status);
    void takeFixedRange(const tRange& available, const tRange& wanted, tStatus2& status);
    void chooseReferenceFor(const tRange& wanted, tStatus2& status);

    void verifyOutputRange(tScalingChannelExpert& channel, tStatus2& status);
    tRange choosePolarity(tStatus2& status);
    std::optional<tRange> chooseReference(tStatus2& status);
    tRange chooseOffset(tStatus2& status);
    tRange chooseReferenceAndOffset(tStatus2& status);
    void checkAgainstReference(tStatus2& status) const;
    void checkAgainstRange(tStatus2& status) const;

    static constexpr bool kUnipolar = false, kBipolar = true;
    void setRange(bool isBipolar, f64 low, f64 high, f64 referenceVolts, tStatus2& status);
    const nSylRLP100::tAOCapabilityRecord& getRecord() const { return device_->getOutput(); }
    const nSylRLP100::tAOFixedRangeRecord* getFixedRange() const;
    f64 getFixedLowOr(f64 otherwise) const;
    f64 getFixedHighOr(f64 otherwise) const;
    f64 getUnipolarLow() const { return getRecord().unipolarRange.low; }
    bool asksForUnipolar() const;
    tRange getRequest() const { return {minimum.getUserValue(), maximum.getUserValue()}; }
    tRange getOffsetRange() const;
    tConflicts& addLimits(tConflicts&& report) const;
    tConflicts& addGivenEnds(tConflicts& report) const;

    const tAOBoard* const device_;
    bool isBipolar_ = true;
    tRange dacRange_, outputRange_;
};

}  // namespace nSylX100
