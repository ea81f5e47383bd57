#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/channels/tAnalogTriggerSourceInfo.h"
#include "kvvarox/expertInterfaces.h"

namespace nSylX100 {

// Turns the thresholds that a user asks for on one signal into the codes of the comparator's two DACs, and
// writes what these achieve back into the attributes.
class tThresholdConverter {
  public:
    // A level or window as the comparator sees it: in codes, which may fall where the user's units rise.
    struct tLevelCodes {
        bool isAbove = true;
        u16 level = 0, hysteresis = 0;
        bool hasHysteresis = false;
    };
    struct tWindowCodes {
        bool isExchanged = false;  // the upper code is that of the bottom
        u16 upper = 0, lower = 0;
    };

    // The retriever is needed for coarse and fine DACs; the name goes into errors.
    tThresholdConverter(const nSylRLP100::tAnalogTriggerRecord& record,
                        iAnalogTriggerCalibrationDataRetriever* retriever,
                        const tAnalogTriggerSourceInfo& source, const tName& sourceName, tStatus2& status);

    tLevelCodes computeLevelCodes(bool isAbove, tAttribute<f64>& level, tAttribute<f64>& hysteresis,
                                  tStatus2& status) const;
    tWindowCodes computeWindowCodes(tAttribute<f64>& top, tAttribute<f64>& bottom, tStatus2& status) const;

  private:
    struct tThreshold {
        u16 code = 0;
        f64 volts = 0;  // that the code really stands for
    };

    f64 toVolts(f64 value, u32* reversed, tStatus2& status) const;
    f64 toUsableVolts(const tAttribute<f64>& level, u32* reversed, tStatus2& status) const;
    tThreshold toDacCode(f64 volts, const tRange& span, bool isUpper, tStatus2& status) const;
    tThreshold twoDacCode(const tThreshold& coarse, f64 volts, const tRange& span, bool isUpper,
                          tStatus2& status) const;
    tRange getUsableInUserUnits(u32* reversed, tStatus2& status) const;
    void reportLevelOutOfRange(const tAttribute<f64>& attribute, const tRange& allowed,
                               tStatus2& status) const;

    const nSylRLP100::tAnalogTriggerRecord& record_;
    iAnalogTriggerCalibrationDataRetriever* const retriever_;
    const tAnalogTriggerSourceInfo& source_;
    const tName& sourceName_;
    const f64 codeCount_;
    const tRange codeRange_;  // of the low and the high end of the volts
    f64 lowest_, highest_;    // volts of the first and the last code
};

}  // namespace nSylX100
