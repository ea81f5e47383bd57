/*
 * Packs offset and width of a register into one constant that can be a case label, and picks
 * fields out of register values.
 */
#pragma once

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// Offset and width together name a register.
constexpr u32 registerKey(u32 offset, u32 width) {
    // The width fills the low 8 bits: r16(0x42) is 0x4210 and r8(0x42) is 0x4208, so they stay
    // apart.
    return offset << 8 | width;
}
constexpr u32 r8(u32 offset) {
    return registerKey(offset, 8);
}
constexpr u32 r16(u32 offset) {
    return registerKey(offset, 16);
}
constexpr u32 r32(u32 offset) {
    return registerKey(offset, 32);
}

constexpr u32 bits(u32 value, u32 first, u32 count) {
    // The 64-bit one lets `count` be 32. bits(0x5C0, 8, 4) is 5.
    return value >> first & ((u64{1} << count) - 1);
}
constexpr bool bit(u32 value, u32 position) {
    return (value >> position & 1) != 0;
}

}  // namespace nSimulation
