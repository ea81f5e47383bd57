#pragma once

#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/calibration/iTemperatureSensor.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/registers/tTarselSylvar.h"

// The references and the thermometer of the newer boards: one register each.
namespace nSylP100 {

// The calibration source. The low half of the value is its high time, the high half its low time, in ticks of
// 40 MHz.
class tTarselCalibrationPWM final : public iReferenceVoltage {
  public:
    explicit tTarselCalibrationPWM(nSylRLP100::nTarsel::tTarsel& map) : map_(map) {}
    void setValue(u32 value, nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
};

// A threshold of the analog trigger, 16 bits: 0 the lower, 1 the upper.
class tTarselGeneralPWM final : public iReferenceVoltage {
  public:
    tTarselGeneralPWM(nSylRLP100::nTarsel::tTarsel& map, u8 index) : map_(map), index_(index) {}
    void setValue(u32 value, nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
    const u8 index_;
};

// Ten bits, in quarters of a degree.
class tAD7814TemperatureSensor final : public iTemperatureSensor {
  public:
    tAD7814TemperatureSensor(nSylRLP100::tTarselSylvar& boardMap, nKvDiag100::tStatus2& status);
    bool readRaw(u32& value, nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::tTarselSylvar& boardMap_;
};

}  // namespace nSylP100
