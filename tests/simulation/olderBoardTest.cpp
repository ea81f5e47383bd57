/*
 * Drives an emulated board by register accesses and checks what its FIFOs, rings, EEPROM and FPGA
 * windows answer. The tests build a tOlderRig for a model, prepare the board and read back its
 * state. For input, settings and appendInput come before runRecord, which starts the scans and
 * advances virtual time past their end. Board state outlives a record, so a second one in the same
 * test carries on from the first.
 */
#include <cstring>
#include <numeric>

#include "kvhostp/tMemBlockReferenceBase.h"
#include "simulation/tStream.h"

namespace nSimulation {
namespace {

// An older board, whose timing chip lies behind an address port.
struct tOlderRig : tRig {
    using tRig::tRig;

    // The address goes in first, since the value lands where the address port points. write16
    // keeps the low 16 bits, which writeChip32 relies on for its lower half.
    void writeChip(u32 address, u32 value) const {
        write16(0x00, address);
        write16(0x02, value);
    }
    void writeChip32(u32 address, u32 value) const {
        writeChip(address, value >> 16);
        writeChip(address + 1, value);
    }
    void appendInput(u32 channel, u32 range) const {
        write16(0x12, 1 << 12 | channel);
        write16(0x10, range);
    }
    // Chip addresses match the registers of tRig::arm at 0x100 + 2 * address: 0x12 is its 0x124.
    // Counts are loaded before the chip is armed, and the start comes last. A scan takes 200
    // ticks, or 10 us; one more period lets the last one finish.
    void runRecord(u32 scans) {
        writeChip(0x0C, 1);
        writeChip32(0x10, 199);
        writeChip32(0x12, scans - 1);
        writeChip(0x08, 1 << 5);
        writeChip(0x08, 1 << 6 | 1 << 10);
        write16(0x08, 1);
        time.advance((scans + 1) * 10 * kMicrosecond);
    }

    // Most significant bit first; answers what the EEPROM has put out meanwhile.
    u32 shift(u32 select, u32 word, u32 count) const {
        u32 answer = 0;
        while (count-- > 0) {
            // Data settles on bit 1 while the clock, bit 0, is low; the answer is sampled with the
            // clock high. select stays up between bits, so the caller decides when to release the
            // chip.
            const u32 wires = select | (word >> count & 1) << 1;
            write8(0x0D, wires);
            write8(0x0D, wires | 1);
            answer = answer << 1 | (read8(0x01) & 1);
            write8(0x0D, wires);
        }
        return answer;
    }
    u32 tellEEPROM(u32 word, u32 count) const {
        const u32 answer = shift(4, word, count);
        // Dropping the select wire ends the command, so the next word starts a new one.
        write8(0x0D, 0);
        return answer;
    }
    void setTrim(u32 line, u32 output, u32 value) const {
        // Four bits of output, then eight of value: output 3 with 178 sends 0x3B2. select is 0 to
        // keep the EEPROM out of it, and the pulse afterwards picks the line.
        shift(0, output << 8 | value, 12);
        write8(0x0D, 8 << line);
        write8(0x0D, 0);
    }
};

TEST(OlderBoard, SamplesLagAndAHalfFilledWordTurnsTheHalvesRound) {
    tOlderRig rig(tModel::kR740);
    rig.board->setRamp(true);
    rig.appendInput(0, 1);
    rig.runRecord(6);
    // Six scans give only three samples, 0 to 2, as the converter lags by three. The first word
    // holds 0 above 1; sample 2 then sits alone in the upper half.
    EXPECT_EQ(rig.read32(0x1C), 0x0000'0001u);
    EXPECT_EQ(rig.read16(0x04) >> 12 & 1, 1);
    EXPECT_EQ(rig.read8(0x01) >> 7, 1);
    EXPECT_EQ(rig.read32(0x1C), 0x0002'0000u);
    rig.runRecord(2);
    // Samples 3 and 4 follow, but the single sample has shifted the pairing, so the earlier one is
    // now below.
    EXPECT_EQ(rig.read32(0x1C), 0x0004'0003u);
}

TEST(OlderBoard, RangesAndTrimsDecideTheCode) {
    // The two kR753 rows differ only in the channel: the trim moves channel 5 from 16384 to 16302
    // and leaves channel 4 alone. The input is constant, so either half of the FIFO word would do.
    const struct {
        tModel model;
        u32 channel, range;
        f64 volts;
        u32 line, output, trim;
        i16 code;
    } kCases[] = {
        {tModel::kR745, 0, 1, 5, 0, 0, 192, 1019},    {tModel::kR750, 1, 10, 25, 0, 3, 178, 16394},
        {tModel::kR753, 5, 4, 2.5, 1, 9, 192, 16302}, {tModel::kR753, 4, 4, 2.5, 1, 9, 192, 16384},
        {tModel::kR762, 2, 8, -5, 0, 2, 133, -4095},
    };
    for (const auto& each : kCases) {
        tOlderRig rig(each.model);
        rig.board->setInput(each.channel, each.volts);
        rig.setTrim(each.line, each.output, each.trim);
        EXPECT_EQ(rig.board->getTrim(each.line, each.output), each.trim);
        rig.write32(0x208, 4);
        rig.appendInput(each.channel, each.range);
        rig.runRecord(18);
        EXPECT_EQ(static_cast<i16>(rig.read32(0x20C)), each.code);
    }
}

TEST(OlderBoard, TheRingOverflowsOrKeepsTheLastSamples) {
    for (const bool overwrites : {false, true}) {
        tOlderRig rig(tModel::kR753);
        tStream stream(rig, 2);
        rig.board->setMemory(256);
        EXPECT_EQ(rig.read32(0x204), 64u);
        rig.board->setRamp(true);
        rig.write32(0x208, 4 | u32{overwrites});
        rig.write8(0x09, 1 << 2);
        rig.appendInput(0, 8);
        rig.runRecord(165);
        EXPECT_EQ(rig.read16(0x04) >> 10 & 1, !overwrites);
        EXPECT_EQ(rig.read32(0x214), 5u);
        std::vector<i16> expected(128);
        std::iota(expected.begin(), expected.end(), 0);
        if (overwrites) {  // the last 50, across the end of the ring
            rig.write32(0x214, 0);
            rig.write32(0x210, 2 * 115);
            // The 256 bytes hold 128 samples. Of the last 50, samples 115 to 127 lie at the ring's
            // end and 128 to 164 at its start, 13 + 37; the 11 after them are expected as zeros.
            expected.assign(61, 0);
            std::iota(expected.begin(), expected.begin() + 50, 115);
        }
        rig.write32(0x208, 6);
        EXPECT_EQ(stream.endpoint.take<i16>(), expected);
    }
}

// The FIFO hands its samples over in pairs, and the bus moves them one by one.
TEST(OlderBoard, ASinglePointReachesMemoryWholeBeforeTheNextIsThere) {
    constexpr u32 kChannels = 4;
    tOlderRig rig(tModel::kR773);
    rig.board->setImperfections({.pointDelay = 10 * kMicrosecond});
    tMemBlockReferenceBase memory;
    memory.allocate(64, tMemBlockReferenceBase::kReachable, 8, nullptr);
    const u32 address = memory.getPhysicalAddress(0);
    // One link that names itself as the next: 16 bytes at address + 32. Four samples fill only
    // half of it, so the position read below is 8 bytes on.
    const u32 link[] = {16, address + 32, address};
    std::memcpy(memory.getPointer(), link, sizeof link);
    const std::uintptr_t block = rig.map(1, 2) + 0x500;
    volatileWrite32(block + 0x20, address);
    volatileWrite32(block, 1);
    rig.write8(0x09, 1);
    rig.write32(0x90, 1);
    for (u32 channel = 0; channel < kChannels; ++channel)
        rig.appendInput(channel, 1);
    rig.runRecord(1);
    rig.time.advance(100 * kMicrosecond);
    EXPECT_EQ(volatileRead32(block + 0x10), address + 32 + kChannels * sizeof(i16));
    volatileWrite32(block, 4);
}

TEST(OlderBoard, TheOutputRingFetchesItsTotalAndRepeatsIt) {
    tOlderRig rig(tModel::kR745);
    tStream stream(rig, 0);
    for (const i16 code : {1024, -1024, 3, 4, 99, 99})
        stream.endpoint.add(code);
    rig.write16(0x16, 1 << 8 | 1);
    for (const auto& [address, value] : {std::pair{0x10, 2}, {0x15, 1}}) {
        rig.write16(0x18, address);
        rig.write16(0x1E, value);
    }
    // Two words are four samples, so 1024 must come again after 4 and the two 99s must not appear.
    rig.write32(0x254, 2);
    rig.write32(0x264, 2);
    rig.write32(0x248, 1 << 7 | 1 << 3 | 1);
    rig.write8(0x09, 1 << 4);
    rig.writeChip(0x42, 1 << 12);
    rig.writeChip(0x4E, 1 << 10);
    rig.writeChip(0x46, 4);
    rig.writeChip32(0x28, 199);
    rig.writeChip32(0x30, 5);
    rig.writeChip(0x09, 1 << 5 | 1 << 7 | 1 << 9);
    rig.writeChip(0x09, 1 << 6 | 1 << 8 | 1 << 10);
    rig.write16(0x0A, 1);
    rig.time.advance(kMillisecond);
    std::vector<i32> codes;
    for (const tUpdate& update : rig.board->takeUpdates())
        codes.push_back(update.code);
    EXPECT_EQ(codes, (std::vector{1024, -1024, 3, 4, 1024}));
    EXPECT_EQ(rig.board->getOutput(1), 5);
    EXPECT_EQ(rig.read16(0x06) & (1 << 7 | 1 << 9), 1 << 7);
}

TEST(OlderBoard, ClockedLinesRequestATransferFromHalfAFIFOOn) {
    constexpr u32 kHalf = 1022;
    tOlderRig rig(tModel::kR753);
    rig.write16(0x1A, 1 << 8 | 1 << 10 | 1 << 11);
    const auto hasRequest = [&](u32 bit) { return (rig.read16(0x1A) >> bit & 1) != 0; };
    rig.board->clock(tClock::kDI, kHalf - 1);
    EXPECT_FALSE(hasRequest(4));
    rig.board->clock(tClock::kDI, 1);
    EXPECT_TRUE(hasRequest(4));
    for (u32 sample = 0; sample < kHalf; ++sample)
        rig.write8(0x1C, 0);
    EXPECT_TRUE(hasRequest(5));
    // Input asks from 1022 samples up; output still asks at 1022 and stops at 1023.
    rig.write8(0x1C, 0);
    EXPECT_FALSE(hasRequest(5));
}

TEST(OlderBoard, TheEEPROMWritesOnlyWhenEnabledUnprotectedAndWhole) {
    tOlderRig rig(tModel::kR740);
    // Sends 6 first, without which a write has no effect, then counts the busy answers. The limit
    // of 9 ends the loop when the chip stays busy.
    const auto write = [&](u32 word, u32 count) {
        rig.tellEEPROM(6, 8);
        rig.tellEEPROM(word, count);
        u32 busyReads = 0;
        while (busyReads < 9 && (rig.tellEEPROM(0x0500, 16) & 1) != 0)
            ++busyReads;
        return busyReads;
    };
    EXPECT_EQ(rig.tellEEPROM(0x0BF100, 24) & 0xFF, 12u);  // address 497
    // Bit 3 of the first byte is address bit 8, so 0x0A and 0x00 mean 256. No 6 went before, so
    // the cell must stay 0.
    rig.tellEEPROM(0x0A0011, 24);
    EXPECT_EQ(rig.board->getEEPROM(256), 0);
    EXPECT_EQ(write(0x0A0022, 24), 2u);
    write(0x010C, 16);
    write(0x0A0033, 24);
    EXPECT_EQ(rig.board->getEEPROM(256), 0x22);
    write(0x0100, 16);
    rig.board->setImperfections({.programmingTime = 10 * kMillisecond});
    EXPECT_EQ(write(0x0A0033, 24), 9u);
    rig.time.advance(10 * kMillisecond);
    EXPECT_EQ(rig.tellEEPROM(0x0500, 16) & 1, 0u);
    rig.board->setImperfections({});
    rig.board->breakEEPROM(0);
    // Busy up to the limit, and the cell ends with neither the old 0x33 nor the new 0x44.
    EXPECT_EQ(write(0x0A0044, 24), 9u);
    EXPECT_EQ(rig.board->getEEPROM(256), 0xFF);
}

TEST(OlderBoard, AfterAColdStartTheWindowWaitsForItsImage) {
    tOlderRig rig(tModel::kR750);
    rig.board->coldStart();
    tStream stream(rig, 1);
    stream.endpoint.add(u16{0x0201});
    EXPECT_EQ(rig.read32(0x204), 0xFFFFFFFFu);
    rig.write8(0x11, 0xC1);
    rig.write8(0x11, 0x81);
    rig.write8(0x07, 2);
    EXPECT_EQ(rig.board->getImage(0), (std::vector<u8>{1, 2}));
    EXPECT_EQ(rig.read32(0x204), 1u << 24);
    EXPECT_EQ(rig.read32(0x244), 0xFFFFFFFFu);
}

TEST(OlderBoard, AnFPGACanTakeItsImageInParts) {
    constexpr u32 kBytes = 100'000;
    for (const u32 limit : {0u, 4096u}) {
        tOlderRig rig(tModel::kR750);
        rig.board->setImperfections({.imageBytes = limit});
        rig.board->coldStart();
        tStream stream(rig, 1);
        std::vector<u8> image(kBytes);
        std::iota(image.begin(), image.end(), 0);
        std::ranges::for_each(image, [&](u8 byte) { stream.endpoint.add(byte); });
        rig.write8(0x11, 0xC1);
        rig.write8(0x11, 0x81);
        rig.write8(0x07, 2);
        const std::size_t first = rig.board->getImage(0).size();
        EXPECT_GT(first, 0u);
        // A limit of 0 means none. With 4096 bytes at most in a part, 100,000 bytes need at least
        // 25 parts, which follow as time runs.
        EXPECT_LE(first, limit == 0 ? kBytes : limit);
        rig.time.advance(10 * kMillisecond);
        EXPECT_EQ(rig.board->getImage(0), image);
    }
}

}  // namespace
}  // namespace nSimulation
