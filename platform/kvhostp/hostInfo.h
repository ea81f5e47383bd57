#pragma once

#include <array>
#include <string>
#include <string_view>

#include "kvhostp/hostTypes.h"

// Signed 64.64 fixed point: whole seconds since 1904-01-01 00:00 UTC in words 2 and 3, the fraction below.
// All zero means "no time".
struct tHostTimeAbsolute {
    std::array<u32, 4> words{};  // least significant first

    static tHostTimeAbsolute fromCount(i64 count, u32 unitCode, i32* code);
    // Rounds to nearest, ties to even. What does not fit is clamped and gives kStatusValueExceeds32Bits.
    i64 toCount(u32 unitCode, i32* code) const;
    tHostTimeAbsolute getLater(const tHostTimeAbsolute& step, u32 steps) const;
};

constexpr u32 kTimeNanoseconds = 0x36CAD7C0;
constexpr u32 kTimeMicroseconds = 0x36CAD7C3;
constexpr u32 kTimeMilliseconds = 0x36CAD7C6;
constexpr u32 kTimeSeconds = 0x36CAD7C9;
constexpr u32 kTimeMinutes = 0x36CAD7CB;
constexpr u32 kTimeHours = 0x36CAD7CD;
constexpr u32 kTimeDays = 0x36CAD7CF;

struct tHostSysInfo {
    static tHostTimeAbsolute getTime();
    static u32 getProcessID();
};

struct tHostGUID {
    u32 data1 = 0;
    u16 data2 = 0, data3 = 0;
    std::array<u8, 8> data4{};
    bool operator==(const tHostGUID&) const = default;
};

tHostGUID generateGUID(i32* code);  // random, version 4

// From the top: major 8 bits, minor 4, update 4, phase 2 (development, alpha, beta, final), build 14. The
// numeric order is the version order.
struct tHostVersion {
    u32 packed = 0;
    void toString(std::array<char, 16>& text) const;  // "2.4.0f12"
};

namespace nKvHostSim {

// Sets the calling thread's current host while it lives; empty, as at first, is this machine. The name
// must live as long as the scope.
class tHostScope {
  public:
    explicit tHostScope(std::string_view hostName);
    ~tHostScope();
    tHostScope(const tHostScope&) = delete;
    tHostScope& operator=(const tHostScope&) = delete;

    static std::string_view getCurrentHost();

  private:
    const std::string_view previous_;
};

}  // namespace nKvHostSim
