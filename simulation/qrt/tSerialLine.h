#pragma once

#include <array>

#include "simulation/blocks/analog/tAnalogTrigger.h"
#include "simulation/qrt/serialChips.h"

namespace nSimulation {

// The bit-serial line of the older boards with what hangs on it: EEPROM, thermometer, and three AD8804 whose
// outputs trim the converters and set the comparator's thresholds.
class tSerialLine {
  public:
    tSerialLine(const tModelRecord& model, u32 productID, tEEPROMCells& cells, tAnalogModel& analog,
                tAnalogTrigger& trigger);

    void write(u32 value);
    u32 read() const { return u32{eeprom_.getOutput()} | u32{thermometer_.getOutput()} << 6; }
    u8 getTrim(u32 line, u32 output) const;

  private:
    static constexpr u32 kLines = 5, kOutputs = 12;

    void load(u32 line);
    void applyTrims();
    void applyThresholds();

    const tModelRecord& model_;
    tAnalogModel& analog_;
    tAnalogTrigger& trigger_;
    tSerialEEPROM eeprom_;
    tSerialThermometer thermometer_;
    u32 wires_ = 0, shifted_ = 0;
    std::array<u8, kLines * kOutputs> trims_;  // line by line
};

}  // namespace nSimulation
