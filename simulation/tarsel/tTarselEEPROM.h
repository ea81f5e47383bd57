#pragma once

#include <optional>

#include "simulation/blocks/tEEPROMCells.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

// The EEPROM of the newer boards behind its window: opened by one register, seen past the DMA chip when that
// chip's local block has the right values.
class tTarselEEPROM {
  public:
    tTarselEEPROM(const tModelRecord& model, u32 productID, tEEPROMCells& cells);

    void writeOpener(u32 value) { isOpen_ = value == 0xF; }
    std::optional<u32> readLocal(u32 key) const;  // of the DMA chip
    bool writeLocal(u32 key, u32 value);
    std::optional<u32> readWindow(u32 key) const;
    bool writeWindow(u32 key, u32 value, u64 now);
    void writeKey(u32 value) { key_ = value; }
    bool isBusy(u64 now) const { return now < busyUntil_ || bytes_.isBusy(); }

  private:
    bool isAnswering() const;
    void putArea(u32 address);

    const tModelRecord& model_;
    tEEPROMCells& bytes_;
    bool isOpen_ = false;
    u32 localC0_ = 0x80, localC4_ = 0, localF4_ = 1;
    u32 key_ = 0;
    u64 busyUntil_ = 0;
};

}  // namespace nSimulation
