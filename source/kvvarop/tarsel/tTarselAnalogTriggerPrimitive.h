/*
 * Declares an analog trigger that sets its levels through two reference voltages, and a variant
 * that uses the channel number itself as the source code. Commit, arm and uncommit are shared; the
 * variant replaces only the choice and the release of the source.
 */
#pragma once

#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/tBaseAnalogTriggerPrimitive.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/registers/tTarsel.h"

namespace nSylP100 {

// The ASIC's comparator. Its thresholds come from two PWM references, which take time to settle.
class tTarselAnalogTriggerPrimitive : public tBaseAnalogTriggerPrimitive {
  public:
    tTarselAnalogTriggerPrimitive(iReferenceVoltage& upper, iReferenceVoltage& lower,
                                  const nSylRLP100::tAnalogTriggerRecord& record,
                                  nSylRLP100::nTarsel::tTarsel& map, nKvDiag100::tStatus2& status);
    // Called here because the base class's destructor could no longer reach the overrides of this
    // class.
    ~tTarselAnalogTriggerPrimitive() override { cancel(); }

    void commit(nKvDiag100::tStatus2& status) override;
    void arm(nKvDiag100::tStatus2& status) override;
    void uncommit(nKvDiag100::tStatus2& status) override;

  protected:
    // The code must fit the source field, or commit fails with kStatusFieldValueTooWide.
    virtual u32 getSourceCode(nKvDiag100::tStatus2& status) const;
    virtual void resetSource(nKvDiag100::tStatus2& status);

  private:
    void reset(nKvDiag100::tStatus2& status);
    void setThresholds(u32 upper, u32 lower, nKvDiag100::tStatus2& status);

    // The references and the map belong to others and must outlive this object.
    iReferenceVoltage& upper_;
    iReferenceVoltage& lower_;
    const u32 settlingTime_;  // microseconds
    nSylRLP100::nTarsel::tTarsel& map_;
};

// On the Sylvar boards it watches one of the analog inputs.
class tTarselSylvarAnalogTriggerPrimitive final : public tTarselAnalogTriggerPrimitive {
  public:
    using tTarselAnalogTriggerPrimitive::tTarselAnalogTriggerPrimitive;

  private:
    u32 getSourceCode(nKvDiag100::tStatus2&) const override { return channel_; }
    void resetSource(nKvDiag100::tStatus2&) override {}
};

}  // namespace nSylP100
