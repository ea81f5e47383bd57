#pragma once

#include <array>

#include "simulation/blocks/analog/tAnalogModel.h"
#include "simulation/blocks/tEEPROMCells.h"

namespace nSimulation {

// The chips on the serial line that answer. Each is told when it is selected and let go, takes a bit at the
// rising clock and puts one out at the falling clock.

// X25040 on the legacy boards, X25080 on the others; most significant bit first.
class tSerialEEPROM {
  public:
    tSerialEEPROM(const tModelRecord& model, u32 productID, tEEPROMCells& cells);

    void select() { bitsIn_ = 0; }
    void deselect();
    void shiftIn(bool bit);
    void shiftOut();
    bool getOutput() const { return output_; }

  private:
    enum tInstruction : u32 { kWriteStatus = 1, kWrite = 2, kRead = 3, kReadStatus = 5, kWriteEnable = 6 };

    void takeByte(u32 number);
    u32 getHeaderBytes() const { return isSmall_ ? 2 : 3; }
    bool isBusy() const { return busyReads_ > 0 || cells_.isBusy(); }

    const bool isSmall_;
    tEEPROMCells& cells_;
    u32 bitsIn_ = 0;
    u8 byteIn_ = 0, byteOut_ = 0;
    bool output_ = false;
    u32 instruction_ = 0, address_ = 0;
    std::array<u8, 32> page_{};  // what is to be written
    u8 status_ = 0;
    bool isWriteEnabled_ = false;
    u32 busyReads_ = 0;
};

// DS1620; least significant bit first.
class tSerialThermometer {
  public:
    explicit tSerialThermometer(const tAnalogModel& analog) : analog_(analog) {}

    void select() { bitsIn_ = shifted_ = answer_ = 0; }
    void shiftIn(bool bit);
    void shiftOut();
    bool getOutput() const { return output_; }

  private:
    const tAnalogModel& analog_;
    u32 bitsIn_ = 0, shifted_ = 0, answer_ = 0;
    u32 configuration_ = 1 << 6;
    bool isConverting_ = false, output_ = false;
};

}  // namespace nSimulation
