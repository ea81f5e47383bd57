/*
 * Routes the AI DMA channel through the register maps and waits for conversions by time alone,
 * holding both the maps and the engine by reference, so they must outlive it.
 */
#pragma once

#include <algorithm>

#include "kvhostp/timebase.h"
#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"
#include "kvvarop/ai/taps/iAIDataPath.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

class tQRTAIDataPath final : public iAIDataPath {
  public:
    tQRTAIDataPath(const tSylvarRegisterMaps& maps, const tBaseAITimingControllerPrimitive& engine)
        : maps_(maps), engine_(engine) {}

    void selectDMAChannel(u32 channel, nKvDiag100::tStatus2& status) override {
        maps_.routeDMA(nSylRLP100::nQRT::kAIDMAChannel, channel, status);
    }

  private:
    // These boards do not tell when they convert; the slowest needs less than this for each conversion.
    void awaitConversion(u32) override {
        constexpr u64 kNanosecondsEach = 5000;
        // The divisor is read anew at each wait. A divisor of 8 gives 8 * 5000 = 40000 ns; 0
        // counts as one conversion, 5000 ns.
        const u16 conversions = std::max<u16>(static_cast<u16>(engine_.getSettings().divisor), 1);
        tTimerTimeWasterSpin().sleep(kNanosecondsEach * conversions);
    }

    const tSylvarRegisterMaps& maps_;
    const tBaseAITimingControllerPrimitive& engine_;
};

}  // namespace nSylP100
