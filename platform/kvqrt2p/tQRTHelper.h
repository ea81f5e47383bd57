#pragma once

#include "kvchipp/runAtomically.h"
#include "kvqrt2p/tInterruptDispatcher.h"

namespace nKvQrt200 {

// How the chip is wired to a board's converters.
struct tAIPersonality {
    u32 convertOutputSelect, localMuxClockOutputSelect, scanInProgressOutputSelect;
    u32 scTerminalCountOutputSelect;
    u32 aiFreqPolarity, convertPulseTimebase, convertPulseWidth;
    std::array<u32, std::size(kAIOptions)> options;
};

// Operations on the chip's analog input that take more than one store.
class tQRTHelper {
  public:
    enum tStrobe : u32 { kEmptyScanList, kEmptyAIFIFO };

    explicit tQRTHelper(tMemMappedQRT& map) : map_(map) {}
    tMemMappedQRT& getMap() const { return map_; }

    // Frames a change of the AI configuration; all of it is one atomic sequence.
    template <class Change>
    void configure(tStatus2& status, Change&& change) {
        nKvChip100::runAtomically(map_.getBus(), status, [&] {
            map_.writeDirect(kJointStrobe, kBeginAIConfiguration, &status);
            change();
            map_.writeDirect(kJointStrobe, kEndAIConfiguration, nullptr);
        });
    }

    // These are called inside a configuration. With load source 0 a counter starts from A and goes on from B.
    void aiWritePersonality(const tAIPersonality& personality, tStatus2& status);
    void aiLoadSI(u32 loadA, u32 loadB, u32 initialLoadSource, u32 reloadMode, tStatus2& status);
    void aiLoadSI2(u16 loadA, u16 loadB, u32 initialLoadSource, u32 reloadMode, tStatus2& status);
    void aiLoadDIV(u16 value, tStatus2& status);

    // When one of these returns, the chip has done it.
    void aiReset(tInterruptDispatcher& dispatcher, tStatus2& status);
    void aiStrobeConvertSync(tStatus2& status);  // one conversion
    void strobeSync(u32 strobe, tStatus2& status);

  private:
    struct tCounter {
        tRegisterID loadA, loadB;
        tField initialLoad, load, reloadMode;
    };
    void load(const tCounter& counter, u32 loadA, u32 loadB, u32 initialLoadSource, u32 reloadMode,
              tStatus2& status);
    void strobe(tField field, tStatus2& status);

    tMemMappedQRT& map_;
};

}  // namespace nKvQrt200
