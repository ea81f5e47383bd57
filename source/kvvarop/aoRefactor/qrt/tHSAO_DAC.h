/*
 * Declares a DAC that owns only its channel number and a copy of its settings. The register maps,
 * calibration trims, counter tap and ground requests are held by reference, so they have to
 * outlive it.
 */
#pragma once

#include "kvvarop/aoRefactor/aoInterfaces.h"
#include "kvvarop/aoRefactor/tGroundRequests.h"
#include "kvvarop/calibration/qrt/tRefVoltageController.h"
#include "kvvarop/qrt/tCTRDMATap.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

// One analog output of the older boards' high-speed block.
class tHSAO_DAC final : public iAO_DAC {
  public:
    tHSAO_DAC(u32 channel, const nSylRLP100::tAOCapabilityRecord& outputs, const tSylvarRegisterMaps& maps,
              tRefVoltageController& trims, const tCTRDMATap& counterDMA, tGroundRequests& groundRequests)
        : channel_(channel),
          outputs_(outputs),
          maps_(maps),
          trims_(trims),
          counterDMA_(counterDMA),
          groundRequests_(groundRequests) {}

    void setSettings(const tAODACChannelRecord& record, nKvDiag100::tStatus2& status) override;
    void commit(nKvDiag100::tStatus2& status) override;
    void uncommit(nKvDiag100::tStatus2& status) override;
    u32 writeValue(const u16* code, nKvDiag100::tStatus2& status) override;
    void setGlobalControl(bool on, nKvDiag100::tStatus2& status) override;

  private:
    void programChannel(nKvDiag100::tStatus2& status);
    void setUpdateMode(nKvDiag100::tStatus2& status);
    // Does nothing unless the counter has its output request line; the code passed in decides how
    // the condition is reported.
    void reportCounterDMA(i32 code, nKvDiag100::tStatus2& status) const;

    const u32 channel_;
    const nSylRLP100::tAOCapabilityRecord& outputs_;
    const tSylvarRegisterMaps& maps_;
    tRefVoltageController& trims_;
    const tCTRDMATap& counterDMA_;
    // Has to be the same object for all DACs of a board, since a single field grounds all outputs.
    tGroundRequests& groundRequests_;
    // Before the first setSettings, a commit would use the defaults: update at once, bipolar, 10 V
    // reference, ground as offset.
    tAODACChannelRecord settings_;
};

}  // namespace nSylP100
