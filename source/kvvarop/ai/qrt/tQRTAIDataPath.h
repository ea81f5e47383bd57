#pragma once

#include <algorithm>

#include "kvhostp/timebase.h"
#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"
#include "kvvarop/ai/taps/iAIDataPath.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

class tQRTAIDataPath final : public iAIDataPath {
  public:
    tQRTAIDataPath(const tSylvarRegisterMaps& maps, const tBaseAITimingControllerPrimitive& engine,
                   u64 conversionTime)  // nanoseconds
        : maps_(maps), engine_(engine), conversionTime_(conversionTime) {}

    void selectDMAChannel(u32 channel, nKvDiag100::tStatus2& status) override {
        maps_.routeDMA(nSylRLP100::nQRT::kAIDMAChannel, channel, status);
    }

  private:
    // These boards do not tell when they convert.
    void awaitConversion(u32) override {
        const u16 conversions = std::max<u16>(static_cast<u16>(engine_.getSettings().divisor), 1);
        tTimerTimeWasterSpin().sleep(conversionTime_ * conversions);
    }

    const tSylvarRegisterMaps& maps_;
    const tBaseAITimingControllerPrimitive& engine_;
    const u64 conversionTime_;
};

}  // namespace nSylP100
