/*
 * Answers questions about the counters' abilities from constants, chosen by attribute id, without
 * touching the hardware. One successful initialize must come first; until then a question is
 * refused with the same status as an unknown id.
 */
#include "kvvctrp/tAttributeReflector.h"

#include "kvdiagp/statusHelpers.h"
#include "kvtaskp/attributeNames.h"

namespace nKvVctR100 {

using nKvDiag100::tStatus2;

void tAttributeReflector::initialize(u32 productID, tStatus2& status) {
    // The product is checked for zero and not used further, so the answers are the same for every
    // product.
    if (productID == 0)
        raise(status, kStatusInconsistent);
    // An error already in the status on entry also keeps the reflector uninitialized.
    if (status.code >= 0)
        isInitialized_ = true;
}

void tAttributeReflector::getDeviceAttribute(const nKvTaskA100::tAttributeID& id,
                                             const nKvTaskS100::tCaseInsensitiveWString&,
                                             nKvValue100::iValue& value, tStatus2& status) {
    using namespace nKvAttributes;
    using tIntegers = nKvValue100::tValue<std::vector<i32>>;
    using nKvValue100::tValue;
    constexpr u32 kBits = 32;
    constexpr f64 kFastTimebase = 80e6, kMasterTimebase = 20e6, kSlowTimebase = 100e3;

    if (!isInitialized_)
        return raise(status, kStatusAttributeNotSupported);
    const auto answer = [&](const nKvValue100::iValue& given) { value.assign(given, status); };
    // Some answers build vectors, which allocate, so the whole switch runs inside the wrapper that
    // is given the status code.
    tryAllocate(&status.code, [&] {
        switch (id) {
            case kDeviceCounterTimebases:
                // The element type follows from the constants, which makes this a list of f64,
                // fastest first.
                return answer(tValue(std::vector{kFastTimebase, kMasterTimebase, kSlowTimebase}));
            case kDeviceCounterWidth:
            case kDeviceCIWidth:
            case kDeviceCOWidth: return answer(tValue(kBits));
            case kDeviceCounterAttribute9506: return answer(tValue<i32>(kCounterValue13590));
            case kDeviceCITriggers: return answer(tIntegers(std::vector<i32>{kUsagePauseTrigger}));
            // An output can have a start trigger too, while an input has the pause trigger alone.
            case kDeviceCOTriggers:
                return answer(tIntegers(std::vector<i32>{kUsageStartTrigger, kUsagePauseTrigger}));
            case kDeviceCounterAttribute10654:
            case kDeviceCounterAttribute12123: return answer(tValue<u32>(1));
            case kDeviceCounterAttribute12138: return answer(tValue<u32>(0));
            case kDeviceCIFastestTimebase:
            case kDeviceCOFastestTimebase: return answer(tValue(kFastTimebase));
            case kDeviceCISampleModes:
                return answer(tIntegers(std::vector<i32>{kFinite, kContinuous, kHardwareTimedSinglePoint}));
            case kDeviceCOSampleModes: return answer(tIntegers(std::vector<i32>{kHardwareTimedSinglePoint}));
            default: return raise(status, kStatusAttributeNotSupported);
        }
    });
}

}  // namespace nKvVctR100
