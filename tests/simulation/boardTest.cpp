/*
 * Checks the parts of the simulated board that belong to no measurement: the EEPROM behind its
 * memory window, the record of unknown register accesses and the thermometer. The EEPROM test goes
 * through the mapped regions directly, since several registers outside the usual block must be set
 * before the window answers. A closed window reads as 0xFF.
 */
#include <bit>

#include "simulation/tRig.h"

namespace nSimulation {
namespace {

TEST(board, theEEPROMAnswersWhileItsWindowIsOpenAndTakesBytesWithTheKey) {
    tRig rig;
    const std::uintptr_t chip = rig.map(1, 2), window = rig.map(1, 3) + 0x400, opener = rig.map(3, 1) + 0x30;
    EXPECT_EQ(volatileRead8(window + 2), 0xFF);
    volatileWrite32(opener, 0xF);
    EXPECT_EQ(volatileRead32(chip + 0xC0), 0x80u);
    EXPECT_EQ(volatileRead32(chip + 0xF4), 1u);
    volatileWrite32(chip + 0xC0, 0);
    volatileWrite32(chip + 0xC4, volatileRead32(chip + 0x314) | 0x8A);
    EXPECT_EQ(volatileRead8(window + 2), 0xFF);
    volatileWrite32(chip + 0xF4, 0);

    // Joins bytes with the most significant first, so 0x12 followed by 0x34 gives 0x1234. A plain
    // 16-bit read of the window takes the host's byte order instead.
    const auto readNumber = [&](u32 address, u32 bytes) {
        u32 value = 0;
        for (u32 i = 0; i < bytes; ++i)
            value = value << 8 | volatileRead8(window + address + i);
        return value;
    };
    EXPECT_EQ(readNumber(0, 2), 0x1234u);
    EXPECT_EQ(volatileRead16(window + 6), 1024);
    EXPECT_EQ(readNumber(64, 4), 0x04010404u);
    EXPECT_EQ(readNumber(68, 4), 0x02040200u);
    EXPECT_EQ(readNumber(72, 4), 0x00010204u);
    EXPECT_EQ(readNumber(82, 2), u32{'e'});
    EXPECT_EQ(readNumber(640 + 36, 4), 10u);
    // Volts from a code at +-10 V, by the coefficients of channel 3 in the external area.
    const f32 gain = std::bit_cast<f32>(readNumber(384 + 16 + 48 * 3 + 20, 4));
    EXPECT_NEAR(gain * 16222, 5, 1e-4);

    // Without the key the write is dropped and the byte stays 0.
    volatileWrite8(window + 700, 7);
    EXPECT_EQ(volatileRead8(window + 700), 0);
    rig.write16(0x082, 0xB3A6);
    volatileWrite8(window + 700, 7);
    EXPECT_EQ(rig.read16(0x084), 1);
    rig.time.advance(2 * kMillisecond);
    EXPECT_EQ(rig.read16(0x084), 0);
    EXPECT_EQ(rig.board->getEEPROM(700), 7);
    rig.board->setImperfections({.programmingTime = 10 * kMillisecond});
    // The key written above still holds, so this write starts programming too. It stays busy until
    // exactly 10 ms have passed.
    volatileWrite8(window + 700, 7);
    rig.time.advance(10 * kMillisecond - 1);
    EXPECT_EQ(rig.read16(0x084), 1);
    rig.time.advance(1);
    EXPECT_EQ(rig.read16(0x084), 0);
    volatileWrite32(opener, 0);
    EXPECT_EQ(volatileRead8(window + 700), 0xFF);
}

TEST(board, anAccessThatNoTableNamesIsKept) {
    tRig rig;
    EXPECT_EQ(rig.read32(0x104), 0u);  // a 16-bit register
    rig.write16(0x136, 5);             // of a counter: another register than the one that is read
    rig.write16(0x600, 5);
    const auto unknown = rig.board->takeUnknownAccesses();
    // The write to 0x136 is missing from the list, because a write there is known; an access is
    // judged by its offset, width and direction together.
    ASSERT_EQ(unknown.size(), 2u);
    EXPECT_EQ(unknown[0].offset, 0x104u);
    EXPECT_FALSE(unknown[0].isWrite);
    EXPECT_EQ(unknown[1].offset, 0x600u);
    EXPECT_EQ(unknown[1].value, 5u);
}

TEST(board, theThermometerCountsQuartersOfADegree) {
    tRig rig;
    EXPECT_EQ(rig.read32(0x46C), 100u);
    rig.board->setTemperature(-10.25);
    // -10.25 degrees are -41 quarters, which the register shows in 10 bits of two's complement as
    // 0x3D7.
    EXPECT_EQ(rig.read32(0x46C), 0x3FFu & static_cast<u32>(-41));
}

}  // namespace
}  // namespace nSimulation
