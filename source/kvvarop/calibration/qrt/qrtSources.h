#pragma once

#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/calibration/iTemperatureSensor.h"
#include "kvvarop/calibration/qrt/tCaldac.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"

// The references and the thermometer of the older boards.
namespace nSylP100 {

// A threshold of the analog trigger: an output of an AD8804. The same value again is not sent.
class tTriggerDAC final : public iReferenceVoltage {
  public:
    tTriggerDAC(tBaseSerialCommand& line, u32 deviceLine, u32 address)
        : output_(line, {address, deviceLine, kAD8804}) {}
    void setValue(u32 value, nKvDiag100::tStatus2& status) override;

  private:
    const tCaldac output_;
    u16 lastValue_ = 0xFFFF;
};

// The calibration source of the R752 to R773. The low half of the value is its high time, the high half its
// low time.
class tR77xCalPwm final : public iReferenceVoltage {
  public:
    explicit tR77xCalPwm(nSylRLP100::tQRT_Sylvar& map) : map_(map) {}
    void setValue(u32 value, nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::tQRT_Sylvar& map_;
};

// The calibration source of the R740 to R750, in two-hundredths of the board's reference.
class tR7xxNoPellumCalRefVoltage final : public iReferenceVoltage {
  public:
    explicit tR7xxNoPellumCalRefVoltage(nSylRLP100::tQRT_Sylvar& map) : map_(map) {}
    void setValue(u32 value, nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::tQRT_Sylvar& map_;
};

// Nine bits, in halves of a degree. From its construction on it converts by itself.
class tDS1620TemperatureSensor final : public iTemperatureSensor {
  public:
    tDS1620TemperatureSensor(tBaseSerialCommand& line, nKvDiag100::tStatus2& status);
    bool readRaw(u32& value, nKvDiag100::tStatus2& status) override;

  private:
    u8 readConfiguration(u32 commandDelay, nKvDiag100::tStatus2& status);
    void exchange(u8 command, u32 commandDelay, std::span<const u8> sent, std::span<u8> received,
                  nKvDiag100::tStatus2& status);

    tBaseSerialCommand& line_;
};

}  // namespace nSylP100
