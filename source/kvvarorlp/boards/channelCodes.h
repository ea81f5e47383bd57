#pragma once

#include "kvhostp/hostTypes.h"

namespace nKvDiag100 {
class tStatus2;
}

// Board records name terminal configurations, usages and bridges by small indices; the framework has codes of
// its own for them. An index or code that its table lacks gives kStatusUnknownIndex, and the answer is 0 or
// the index behind the table's end. So it is when the status holds an error already.
namespace nSylRLP100 {

inline constexpr u32 kNoBridgeIndex = 4;
inline constexpr u32 kNoTerminalConfigurationIndex = 5;  // 4 means none too, but is never answered
inline constexpr u32 kNoUsageTypeIndex = 33;

u32 bridgeConfigurationIndex(i32 code, const nKvDiag100::tStatus2& status);  // a code it lacks is no error
i32 terminalConfigurationCode(u32 index, nKvDiag100::tStatus2& status);
u32 findTerminalConfigurationIndex(i32 code, nKvDiag100::tStatus2& status);

// A usage type is the prefix of its channel type x 1,000,000 + its usage code.
i32 usageTypeCode(u32 index, nKvDiag100::tStatus2& status);
u32 findUsageTypeIndex(i32 channelType, i32 usage, nKvDiag100::tStatus2& status);

}  // namespace nSylRLP100
