/*
 * Checks the volatile access functions on a window made directly over a register file, on plain
 * memory and on windows mapped through a device's bus. The calls are the same each time, and the
 * address alone decides where they lead. The register file also logs accesses, which shows their
 * order, width and direction.
 */
#include <gtest/gtest.h>

#include <array>
#include <memory>

#include "kvhostp/hostLog.h"
#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvhostp/volatileAccess.h"
#include "support/tTestDevice.h"

namespace {

using nKvHostSim::busSpace, nKvHostSim::tRegisterFile;

TEST(Window, ASimulatedAddressReachesItsRegister) {
    tRegisterFile board;
    auto window = std::make_unique<nKvHostSim::tSimulatedWindow>(board, busSpace(1, 3), nullptr);
    const std::uintptr_t base = window->getAddress();
    board.setLogging(true);
    // The bytes overlap in little-endian order: 11 22 33 44 from 0x10 on, then 55 66 over the
    // upper two, which leaves 0x66552211.
    volatileWrite32(base + 0x10, 0x44332211);
    volatileWrite16(base + 0x12, 0x6655);
    volatileWrite8(base + 0xFFFF, 0x77);
    // An input replaces what reads see, not what was written: byte 0x11 reads 0xAA until
    // clearInput, then 0x22 again, and getOutput still gives 0x66552211.
    board.setInput(busSpace(1, 3), 0x11, 8, 0xAA);
    EXPECT_EQ(volatileRead32(base + 0x10), 0x6655AA11u);
    EXPECT_EQ(volatileRead16(base + 0x10), 0xAA11u);
    EXPECT_EQ(volatileRead8(base + 0xFFFF), 0x77u);
    board.clearInput(busSpace(1, 3), 0x11, 8);
    EXPECT_EQ(volatileRead8(base + 0x11), 0x22u);
    EXPECT_EQ(board.getOutput(busSpace(1, 3), 0x10, 32), 0x66552211u);
    EXPECT_EQ(board.getOutput(busSpace(0, 0), 0x10, 32), 0u);

    struct tExpected {
        u32 offset, width, value;
        bool isWrite;
    };
    constexpr tExpected expected[] = {
        {0x10, 32, 0x44332211, true},  {0x12, 16, 0x6655, true},  {0xFFFF, 8, 0x77, true},
        {0x10, 32, 0x6655AA11, false}, {0x10, 16, 0xAA11, false}, {0xFFFF, 8, 0x77, false},
        {0x11, 8, 0x22, false},
    };
    // Only the seven accesses through the window are logged; setInput, clearInput and getOutput
    // leave no entry. Taking the log also empties it.
    const auto log = board.takeLog();
    ASSERT_EQ(log.size(), std::size(expected));
    for (std::size_t i = 0; i < log.size(); ++i) {
        EXPECT_EQ(log[i].space, busSpace(1, 3));
        EXPECT_EQ(log[i].offset, expected[i].offset);
        EXPECT_EQ(log[i].width, expected[i].width);
        EXPECT_EQ(log[i].value, expected[i].value);
        EXPECT_EQ(log[i].isWrite, expected[i].isWrite);
    }
    EXPECT_TRUE(board.takeLog().empty());

    // Drops earlier failures so that the count below covers three accesses: a 32-bit read at
    // 0xFFFE that runs past the last offset 0xFFFF, and a write and a read after the window is
    // gone. Failed reads give all ones in their width.
    nKvHostSim::takeFailures();
    EXPECT_EQ(volatileRead32(base + 0xFFFE), 0xFFFFFFFFu);
    window.reset();
    volatileWrite8(base, 1);
    EXPECT_EQ(volatileRead16(base), 0xFFFFu);
    EXPECT_EQ(nKvHostSim::takeFailures().size(), 3u);
    EXPECT_TRUE(board.takeLog().empty());
}

TEST(Window, APlainAddressTouchesExactlyItsBytes) {
    alignas(4) std::array<u8, 8> memory{1, 2, 3, 4, 5, 6, 7, 8};
    const auto address = reinterpret_cast<std::uintptr_t>(memory.data());
    volatileWrite8(address + 1, 0xA1);
    volatileWrite16(address + 2, 0xB2B1);
    volatileWrite32(address + 4, 0xC4C3C2C1);
    EXPECT_EQ(memory, (std::array<u8, 8>{1, 0xA1, 0xB1, 0xB2, 0xC1, 0xC2, 0xC3, 0xC4}));
    EXPECT_EQ(volatileRead8(address + 1), 0xA1u);
    EXPECT_EQ(volatileRead16(address + 2), 0xB2B1u);
    EXPECT_EQ(volatileRead32(address + 4), 0xC4C3C2C1u);
}

// The same with a board and with plain memory behind the windows.
TEST(Window, WindowsOfTheBusLieOverTheirSpace) {
    tRegisterFile board;
    for (tRegisterFile* behind : {&board, static_cast<tRegisterFile*>(nullptr)}) {
        const tTestDevice device(behind);
        iBus& bus = *device.getBus();
        i32 code = 0;
        // A length of 0 does not mean an empty window: this one is read at 0x106 below.
        const u32 whole = bus.mapWindow(0, 0, 0, 0, &code);
        const u32 part = bus.mapWindow(0, 0, 0x100, 0x10, &code);
        const u32 other = bus.mapWindow(1, 3, 0, 0x10000, &code);
        // Offset 4 of the window at 0x100 is 0x104 of the space, so the upper half 0x1234 lies at
        // 0x106 of the whole window, while 0x104 in space (1, 3) stays 0.
        volatileWrite32(bus.getWindowAddress(part, &code) + 4, 0x12345678);
        EXPECT_EQ(volatileRead16(bus.getWindowAddress(whole, &code) + 0x106), 0x1234u);
        EXPECT_EQ(volatileRead32(bus.getWindowAddress(other, &code) + 0x104), 0u);

        // The space ends at 0x10000. Refused are a start at the end, a window one byte too long,
        // and a length whose sum wraps in 64 bits: 8 + (2^64 - 1) gives 7, which a plain
        // comparison with the end would accept.
        EXPECT_EQ(bus.mapWindow(0, 0, 0x10000, 0, &code), 0u);
        EXPECT_EQ(bus.mapWindow(0, 0, 0xFFFF, 2, &code), 0u);
        EXPECT_EQ(bus.mapWindow(0, 0, 8, ~u64{0}, &code), 0u);
        EXPECT_NE(bus.getBusAddress(0, 0, &code), bus.getBusAddress(1, 3, &code));
        EXPECT_EQ(code, 0);
        // The handles 0 and 99 were never given out; unmapWindow has to take them too, here
        // without a status.
        for (const u32 window : {whole, part, other, 0u, 99u})
            bus.unmapWindow(window, nullptr);
        EXPECT_EQ(bus.getWindowAddress(part, &code), 0u);
        EXPECT_EQ(code, kStatusObjectMissing);
    }
}

}  // namespace
