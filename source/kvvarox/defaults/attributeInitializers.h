#pragma once

#include "kvvarox/expertBasics.h"

// Each initialiser finds one attribute through a provider, gives it its default and attaches what is allowed.
// It answers the attribute; null without an error for an id that the provider does not hold, so that one list
// serves experts that hold different parts of it. An attribute of another type is kStatusWrongClass. Defaults
// are not checked against their range, and a range must live as long as the program.
namespace nSylX100 {

using nKvExpert200::tContinuousRangeFlyweight;
using nKvExpert200::tDiscreteRangeFlyweight;

iAttribute* initU64Attribute(iAttributeProvider& provider, i32 id, u64 value, tStatus2& status);
// For signed and unsigned attributes; to the latter -1 is 0xFFFFFFFF.
iAttribute* initI32Attribute(iAttributeProvider& provider, i32 id, i32 value, tStatus2& status);
iAttribute* initF64Attribute(iAttributeProvider& provider, i32 id, f64 value, tStatus2& status);
iAttribute* initU32AttributeWithContinuousRange(iAttributeProvider& provider, i32 id, u32 value,
                                                const tContinuousRangeFlyweight<u32>& range,
                                                tStatus2& status);
iAttribute* initF64AttributeWithContinuousRange(iAttributeProvider& provider, i32 id, f64 value,
                                                const tContinuousRangeFlyweight<f64>& range,
                                                tStatus2& status);
iAttribute* initI32AttributeWithDiscreteRange(iAttributeProvider& provider, i32 id, i32 value,
                                              const tDiscreteRangeFlyweight<i32>& range, tStatus2& status);
iAttribute* initU32AttributeWithDiscreteRange(iAttributeProvider& provider, i32 id, u32 value,
                                              const tDiscreteRangeFlyweight<u32>& range, tStatus2& status);
iAttribute* initF64AttributeWithDiscreteRange(iAttributeProvider& provider, i32 id, f64 value,
                                              const tDiscreteRangeFlyweight<f64>& range, tStatus2& status);
iAttribute* initStringAttribute(iAttributeProvider& provider, i32 id, const char16_t* value,
                                tStatus2& status);
iAttribute* initStringAttributeWithDiscreteRange(iAttributeProvider& provider, i32 id, const char16_t* value,
                                                 const tDiscreteRangeFlyweight<const char16_t*>& range,
                                                 tStatus2& status);
iAttribute* initChannelNameAttribute(iAttributeProvider& provider, i32 id, const char16_t* value,
                                     tStatus2& status);
// The default is a list of this one text, also when that is empty.
iAttribute* initStringListAttribute(iAttributeProvider& provider, i32 id, const char16_t* value,
                                    tStatus2& status);

}  // namespace nSylX100
