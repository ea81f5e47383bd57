#pragma once

#include <array>

#include "kvvarop/eeprom/iBaseEEPROM.h"
#include "kvvarop/serialLine/tBaseSerialCommand.h"

namespace nSylP100 {

struct tSerialEEPROMType {
    u32 size, pageSize;
    u32 addressBytes;  // with one, address bit 8 travels in the instruction
    u32 stepDelay;     // nanoseconds
    u8 protectedStatus;
    bool isProtectedWhenClosed;  // its status is written after a write enable, so the protection takes hold
    bool cachesDirectReads;
};

// clang-format off
//                                           size  page address step status protected caches
inline constexpr tSerialEEPROMType kX25040 { 512,  1,   1,      500, 0x0C,  true,     true};
inline constexpr tSerialEEPROMType kX25080 {1024,  32,  2,      100, 0x8C,  false,    false};
// clang-format on

// The SPI EEPROM of an older board. Its cache fills as bytes are asked for. A write has ended when the chip
// has finished it; one that it does not finish gives kStatusHardwareTimeout.
class tSerialEEPROM final : public iBaseEEPROM {
  public:
    tSerialEEPROM(const tSerialEEPROMType& type, tBaseSerialCommand& line) : type_(type), line_(line) {}
    ~tSerialEEPROM() override;

    void openForRead(tStatus2&) override {}
    void openForWrite(tStatus2& status) override;
    void close(tStatus2& status) override;

    void readDirect(u32 address, std::span<u8> bytes, tStatus2& status) override;
    void writeDirect(u32 address, std::span<const u8> bytes, tStatus2& status) override;
    void readCached(u32 address, std::span<u8> bytes, tStatus2& status) override;
    void writeCached(u32 address, std::span<const u8> bytes, tStatus2& status) override;
    void commit(tStatus2& status) override;
    void invalidateCache(tStatus2& status) override;
    void abandon(tStatus2& status) override;

  private:
    enum class tState : u8 { kUnknown, kClean, kDirty };

    bool admits(u32 address, std::size_t count, tStatus2& status) const;
    void remember(u32 address, std::span<const u8> bytes, tState state);
    void readChip(u32 address, std::span<u8> bytes, tStatus2& status);
    void writePage(u32 address, std::span<const u8> bytes, tStatus2& status);
    void writeStatus(u8 value, tStatus2& status);
    bool waitUntilReady(tStatus2& status);
    void requireReady(tStatus2& status);
    void exchangeAt(u8 instruction, u32 address, std::span<const u8> sent, std::span<u8> received,
                    tStatus2& status);
    void exchange(std::span<const u8> command, std::span<const u8> sent, std::span<u8> received,
                  tStatus2& status);

    const tSerialEEPROMType& type_;
    tBaseSerialCommand& line_;
    bool isOpenForWrite_ = false;
    std::array<u8, kX25080.size> cache_{};
    std::array<tState, kX25080.size> states_{};
};

}  // namespace nSylP100
