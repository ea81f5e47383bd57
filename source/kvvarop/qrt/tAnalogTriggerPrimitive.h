#pragma once

#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"
#include "kvvarop/tBaseAnalogTriggerPrimitive.h"

namespace nSylP100 {

// The analog trigger of the older boards: the board chooses the signal and holds the thresholds, the chip
// compares. Level 0 is the upper threshold.
class tAnalogTriggerPrimitive final : public tBaseAnalogTriggerPrimitive {
  public:
    // The DACs of one threshold; null where the board's thresholds have no such DAC.
    struct tThresholdDACs {
        iReferenceVoltage* coarse;
        iReferenceVoltage* fine;
    };

    tAnalogTriggerPrimitive(const nSylRLP100::tBoardDescriptor& descriptor, tThresholdDACs upper,
                            tThresholdDACs lower, const tSylvarRegisterMaps& maps,
                            nKvDiag100::tStatus2& status);
    ~tAnalogTriggerPrimitive() override { cancel(); }

    void commit(nKvDiag100::tStatus2& status) override;
    void uncommit(nKvDiag100::tStatus2& status) override;

  private:
    void selectSignal(nKvDiag100::tStatus2& status);
    void switchComparator(bool on, nKvDiag100::tStatus2& status);
    void setThresholds(nKvDiag100::tStatus2& status);
    void setDACs(const tThresholdDACs& dacs, u16 level, nKvDiag100::tStatus2& status) const;

    const nSylRLP100::tAnalogTriggerRecord& record_;
    const nSylRLP100::tVariantTag variant_;
    const tThresholdDACs upper_, lower_;
    nKvQrt200::tMemMappedQRT& chip_;
    nSylRLP100::tQRT_Sylvar& board_;
};

}  // namespace nSylP100
