#pragma once

#include <algorithm>
#include <vector>

#include "kvhostp/iThread.h"
#include "simulation/tBoard.h"

// What tests do to a simulated board from outside, and what they see of it.
namespace nTest {

using nSimulation::tLines;

// ---- The pins: the first `count` of their kind, one in each bit

inline u32 getLineLevels(nSimulation::tBoard& board, tLines lines = tLines::kPort, u32 count = 8) {
    u32 levels = 0;
    for (u32 line = 0; line < count; ++line)
        levels |= u32{board.getLine(lines, line)} << line;
    return levels;
}

// A line that drives does not follow.
inline void setLineLevels(nSimulation::tBoard& board, u32 levels, tLines lines, u32 count) {
    for (u32 line = 0; line < count; ++line)
        board.setLine(lines, line, (levels >> line & 1) != 0);
}

inline u64 takeAllPulses(nSimulation::tBoard& board, tLines lines = tLines::kPort, u32 count = 8) {
    u64 pulses = 0;
    for (u32 line = 0; line < count; ++line)
        pulses += board.takePulses(lines, line);
    return pulses;
}

// Lines 0 to 3 of the port to lines 4 to 7.
inline void wireLowLinesToHigh(nSimulation::tBoard& board) {
    for (u32 line = 0; line < 4; ++line)
        board.connect(tLines::kPort, line, tLines::kPort, line + 4);
}

// PFI1 as a clock in the test's hand. Interrupts have their turn after each burst.
inline void tickByHand(nSimulation::tBoard& board, u32 edges, u32 burst = 200) {
    for (u32 edge = 1; edge <= edges; ++edge) {
        board.setLine(tLines::kPFI, 1, true);
        board.setLine(tLines::kPFI, 1, false);
        if (edge % burst == 0 || edge == edges)
            tThreadUtility::sleep(1);
    }
}

// ---- The registers and the EEPROM

using tOffsetsAndValues = std::vector<std::pair<u32, u32>>;

// Since the log was taken.
inline tOffsetsAndValues takeStores(nKvHostSim::tSimulatedBoard& board,
                                    std::initializer_list<u32> ignored = {}) {
    tOffsetsAndValues stores;
    for (const nKvHostSim::tRegisterAccess& access : board.takeLog())
        if (access.isWrite && std::ranges::count(ignored, access.offset) == 0)
            stores.emplace_back(access.offset, access.value);
    return stores;
}

// Its value; -1: there was none.
inline i64 findLastWrite(u32 offset, const std::vector<nKvHostSim::tRegisterAccess>& log) {
    i64 value = -1;
    for (const nKvHostSim::tRegisterAccess& access : log)
        value = access.isWrite && access.offset == offset ? access.value : value;
    return value;
}

inline std::vector<u8> getEEPROMBytes(nSimulation::tBoard& board, u32 address, u32 count) {
    std::vector<u8> bytes(count);
    for (u8& byte : bytes)
        byte = board.getEEPROM(address++);
    return bytes;
}

}  // namespace nTest
