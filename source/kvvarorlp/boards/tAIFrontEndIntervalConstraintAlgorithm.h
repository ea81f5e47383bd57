#pragma once

#include <vector>

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/boards/channelCodes.h"

namespace nSylRLP100 {

// The units of input ranges beside volts and amperes.
inline constexpr i16 kResistanceUnit = 5, kBridgeUnit = -2;

// The input ranges that are allowed for one configuration of a channel: all that the front end supports,
// narrowed by its constraints. Inputs that were not given stand for "not known yet" and match no constraint.
class tAIFrontEndIntervalConstraintAlgorithm {
  public:
    explicit tAIFrontEndIntervalConstraintAlgorithm(const tAIRangeTable& rangeTable)
        : rangeTable_(rangeTable) {}

    void setBridgeIndex(u32 index, const nKvDiag100::tStatus2& status);
    void setTerminalIndex(u32 index, const nKvDiag100::tStatus2& status);
    void setUsageIndex(u32 index, const nKvDiag100::tStatus2& status);
    void setKeys(const tPhysicalChannelEntry& channel, const nKvDiag100::tStatus2& status);

    // Constraints act in the order of their table and never bring a range back. One of an unknown kind ends
    // the narrowing with kStatusInconsistent.
    void compute(nKvDiag100::tStatus2& status);
    const std::vector<const tScaledRange*>& getAllowedRanges() const { return allowedRanges_; }

  private:
    bool matches(const tIntervalConstraint& constraint) const;

    const tAIRangeTable& rangeTable_;
    u32 bridgeIndex_ = kNoBridgeIndex;
    i32 keyA_ = -1;
    i32 keyB_ = -1;
    u32 terminalIndex_ = kNoTerminalConfigurationIndex;
    u32 usageIndex_ = kNoUsageTypeIndex;
    std::vector<const tScaledRange*> allowedRanges_;
};

}  // namespace nSylRLP100
