#pragma once

#include <array>
#include <optional>
#include <string_view>
#include <utility>

#include "simulation/blocks/tBoardTime.h"

namespace nSimulation {

// The bytes of an EEPROM, and what a failing chip does to them.
class tEEPROMCells {
  public:
    static constexpr u32 kSize = 1024;

    struct tItem {
        u32 address, bytes;
        u64 value;
    };

    explicit tEEPROMCells(const tBoardTime& time) : time_(time) {}

    u8& operator[](u32 address) { return bytes_[address % kSize]; }

    // What the board's end of the line gets.
    u8 read(u32 address) {
        const bool isMisread = misread_.address == address % kSize;
        return (*this)[address] ^ (isMisread ? std::exchange(misread_, {}).bits : u8{0});
    }
    void misreadOnce(u32 address, u8 bits) { misread_ = {address, bits}; }

    // The factory's side; most significant byte first.
    void put(tItem item) {
        for (u32 i = item.bytes; i-- > 0; item.value >>= 8)
            (*this)[item.address + i] = static_cast<u8>(item.value);
    }
    void putText(u32 address, std::string_view text, i32 step = 2) {
        for (const char unit : text)
            put({std::exchange(address, address + step), 2, static_cast<u8>(unit)});
    }

    void program(u32 address, u8 value) {
        if (isBroken_)
            return;
        isBroken_ = bytesToFailure_ && (*bytesToFailure_)-- == 0;
        (*this)[address] = isBroken_ ? 0xFF : value;
        busyUntil_ = time_.now + time_.chance.getLimit(&tImperfections::programmingTime);
    }
    void breakAfter(u32 bytes) { bytesToFailure_ = bytes; }
    void mend() {
        bytesToFailure_.reset();
        isBroken_ = false;
    }
    bool isBusy() const { return isBroken_ || time_.now < busyUntil_; }  // beyond what an exact chip takes

  private:
    std::array<u8, kSize> bytes_{};
    struct {
        u32 address = kSize;  // none
        u8 bits = 0;
    } misread_;
    std::optional<u32> bytesToFailure_;
    bool isBroken_ = false;
    const tBoardTime& time_;
    u64 busyUntil_ = 0;
};

// What the factory has stored in every board.
inline constexpr std::string_view kFactoryPassword = "test", kFactorySecondPassword = "Sim-2";
inline constexpr u32 kFactoryDate = 0xDA319180;  // 2020-01-01, in seconds since 1904

}  // namespace nSimulation
