/*
 * Drives the EEPROM code of the older boards against a simulated board and compares what the
 * driver reports, what the chip holds and which frames went over the line. Direct calls reach the
 * chip at once; cached writes wait for commit(), and abandon() drops them. Each test works through
 * a tOlderHardware, whose destructor expects a status of 0, so each expected error has to be
 * fetched with takeCode().
 */
#include <numeric>

#include "kvvarop/eeprom/tOlderHardware.h"

using namespace nSylP100;
using enum tEEPROMPath;

namespace {

tBytes countFrom(u8 first, u32 count) {
    tBytes bytes(count);
    // The values wrap around after 255, so a pattern is free of repeats up to 256 bytes.
    std::iota(bytes.begin(), bytes.end(), first);
    return bytes;
}

// How many frames begin with these bits.
std::size_t countFrames(const std::string& traffic, const std::string& beginning) {
    std::size_t count = 0;
    // The traffic marks the end of a frame with E. Putting an E in front of both strings makes the
    // first frame count too, and keeps the same bits in the middle of a frame from matching.
    for (std::size_t at = 0; (at = ("E" + traffic).find("E" + beginning, at)) != std::string::npos; ++at)
        ++count;
    return count;
}

TEST(SerialEEPROM, KeepsWhatIsWrittenAcrossItsSeamsAndRefusesItsEnd) {
    const struct {
        tModel model;
        u32 address, count, size;
        // The beginnings of the expected write frames: instruction, then address. On kR745 bytes
        // 255 and 256 need a frame each, and the ninth address bit travels inside the instruction.
        // On kR753 the 40 bytes from 20 are split at 32, into 12 and 28.
        std::vector<std::string> writes;
    } kChips[] = {
        {tModel::kR745, 255, 2, 512, {"0000001011111111", "0000101000000000"}},
        {tModel::kR753, 20, 40, 1024, {"000000100000000000010100", "000000100000000000100000"}},
    };
    for (const auto& [model, address, count, size, writes] : kChips) {
        tOlderHardware rig(model);
        iBaseEEPROM& chip = *rig.parts->chip;
        // The whole chip is compared, so bytes that land outside the intended range show up as
        // well.
        tBytes expected = rig.getChip(0, size), read(size);
        std::ranges::copy(countFrom(1, count), expected.begin() + address);
        chip.openForWrite(rig.status);
        // Discards what opening has sent, so that only the frames of the write are counted.
        rig.takeTraffic();
        chip.writeDirect(address, countFrom(1, count), rig.status);
        const std::string traffic = rig.takeTraffic();
        // 00000110 enables writing, and the chip needs it anew before each write frame.
        EXPECT_EQ(countFrames(traffic, "00000110"), writes.size());
        for (const std::string& write : writes)
            EXPECT_EQ(countFrames(traffic, write), 1u);
        chip.readDirect(0, read, rig.status);
        EXPECT_EQ(read, expected);

        rig.takeTraffic();
        // Four bytes from size - 3 end one byte past the chip. From 0xFFFFFFFE the sum wraps
        // around to 2 in 32 bits, so a check of the end alone would let it pass.
        for (const u32 outside : {size - 3, 0xFFFFFFFE}) {
            tBytes four(4);
            for (const auto write : {&iBaseEEPROM::writeDirect, &iBaseEEPROM::writeCached}) {
                (chip.*write)(outside, four, rig.status);
                EXPECT_EQ(rig.takeCode(), kStatusAddressOutsideChip);
            }
            for (const auto readBytes : {&iBaseEEPROM::readDirect, &iBaseEEPROM::readCached}) {
                (chip.*readBytes)(outside, four, rig.status);
                EXPECT_EQ(rig.takeCode(), kStatusAddressOutsideChip);
            }
        }
        // The refused cached writes must have left nothing behind that a commit would send.
        chip.commit(rig.status);
        EXPECT_EQ(rig.takeTraffic(), "");
        EXPECT_EQ(rig.getChip(0, size), expected);
    }
}

TEST(SerialEEPROM, TheSmallChipIsProtectedWhileItIsClosed) {
    tOlderHardware rig(tModel::kR740);
    iBaseEEPROM& chip = *rig.parts->chip;
    // Sends the frames over the serial line itself, around the driver's own checks, so only the
    // chip's protection can stop the write.
    const auto writePastTheDriver = [&](u8 value) {
        tBaseSerialCommand& line = *rig.parts->serialLine;
        // Enable writing, then write the value to address 10. Each needs its own selection, as the
        // chip acts on a write when it is deselected.
        for (const tBytes& frame : {tBytes{6}, {2, 10, value}}) {
            line.selectEEPROM(rig.status);
            line.writeBytes(frame.data(), bitsOf(frame), 0, rig.status);
            line.deselectEEPROM(rig.status);
        }
        return rig.board->getEEPROM(10);
    };
    chip.openForWrite(rig.status);
    EXPECT_EQ(writePastTheDriver(1), 1);
    chip.close(rig.status);
    EXPECT_EQ(writePastTheDriver(2), 1);
    chip.writeDirect(10, tBytes{3}, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusRegisterNotWritable);

    chip.openForWrite(rig.status);
    // Abandoning must restore the protection just as closing does, so the byte keeps its 1.
    chip.abandon(rig.status);
    EXPECT_EQ(writePastTheDriver(4), 1);
}

TEST(SerialEEPROM, ACachedReadMixesCacheAndChip) {
    for (const tModel model : {tModel::kR745, tModel::kR753}) {
        tOlderHardware rig(model);
        iBaseEEPROM& chip = *rig.parts->chip;
        for (u8 i = 0; i < 5; ++i)
            rig.board->setEEPROM(400 + i, 10 + i);
        const auto read = [&](u32 address, u32 count) {
            tBytes bytes(count);
            chip.readCached(address, bytes, rig.status);
            return bytes;
        };
        // The chip isn't opened: cached writes don't need that, as nothing reaches the chip yet.
        chip.writeCached(401, tBytes{1}, rig.status);
        chip.writeCached(403, tBytes{3}, rig.status);
        EXPECT_EQ(read(401, 2), (tBytes{1, 12}));
        EXPECT_EQ(read(400, 5), (tBytes{10, 1, 12, 3, 14}));
        rig.takeTraffic();
        // The read before has filled the gaps at 400, 402 and 404, so this one is served without
        // any traffic.
        EXPECT_EQ(read(400, 5), (tBytes{10, 1, 12, 3, 14}));
        EXPECT_EQ(rig.takeTraffic(), "");

        chip.abandon(rig.status);
        EXPECT_EQ(read(400, 5), countFrom(10, 5));
        // Changes the chip behind the driver's back; the cached byte has to be invalidated before
        // the 9 can be seen.
        rig.board->setEEPROM(400, 9);
        chip.invalidateCache(rig.status);
        EXPECT_EQ(read(400, 1), tBytes{9});
    }
}

TEST(SerialEEPROM, AChipThatStaysBusyFailsTheWriteEvenAtItsLastByte) {
    for (const tModel model : {tModel::kR745, tModel::kR753}) {
        tOlderHardware rig(model);
        rig.board->setLogging(false);
        iBaseEEPROM& chip = *rig.parts->chip;
        chip.openForWrite(rig.status);
        chip.writeCached(400, countFrom(1, 3), rig.status);
        // The chip takes two more bytes and then stays busy, so the third of the three keeps its
        // 0xFF.
        rig.board->breakEEPROM(2);
        chip.commit(rig.status);
        EXPECT_EQ(rig.takeCode(), kStatusHardwareTimeout);
        EXPECT_EQ(rig.getChip(400, 3), (tBytes{1, 2, 0xFF}));

        rig.board->mendEEPROM();
        rig.board->breakEEPROM(1);  // only the last one is still to be written
        chip.commit(rig.status);
        EXPECT_EQ(rig.getChip(400, 3), countFrom(1, 3));
        rig.board->mendEEPROM();
    }
}

TEST(SerialEEPROM, AFailedDirectWriteIsNotBelieved) {
    tOlderHardware rig(tModel::kR745);
    rig.board->setLogging(false);
    iBaseEEPROM& chip = *rig.parts->chip;
    tBytes read(1);
    // Puts the old byte into the cache, where a failed write could leave a wrong value.
    chip.readCached(400, read, rig.status);
    chip.openForWrite(rig.status);
    rig.board->breakEEPROM(0);
    chip.writeDirect(400, tBytes{1}, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusHardwareTimeout);
    // Closing has to talk to the chip that is still busy, so it times out as well and its error
    // must be fetched too.
    chip.close(rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusHardwareTimeout);
    chip.readCached(400, read, rig.status);
    // The 1 never arrived. The cache must show the chip's 0xFF and not what the failed write was
    // meant to store.
    EXPECT_EQ(read, tBytes{0xFF});
    rig.board->mendEEPROM();
}

TEST(OlderItems, AStringReadsBackOnEveryMap) {
    for (const tModel model : {tModel::kR740, tModel::kR745, tModel::kR750, tModel::kR753, tModel::kR773}) {
        tOlderHardware rig(model);
        tEEPROM& eeprom = *rig.parts->eeprom;
        using tText = std::array<char16_t, 5>;
        tText text{};
        eeprom.readStringItem(kDirect, kPasswordItem, bytesOf(text), rig.status);
        EXPECT_EQ(text, (tText{u't', u'e', u's', u't'}));

        eeprom.openForWrite(rig.status);
        // Five bytes are two characters and a half; the half is dropped and the rest of the 10
        // bytes is filled with zeros.
        eeprom.writeStringItem(kDirect, kPasswordItem, bytesOf(tText{0x0102, 0x0304, 0x0506}).first(5),
                               rig.status);
        // The older maps store the string from back to front, the newer ones forwards with the
        // high byte first.
        if (model < tModel::kR752)
            EXPECT_EQ(rig.getChip(298, 10), (tBytes{0, 0, 0, 0, 0, 0, 3, 4, 1, 2}));
        else
            EXPECT_EQ(rig.getChip(352, 10), (tBytes{1, 2, 3, 4, 0, 0, 0, 0, 0, 0}));
        // Six bytes hold three characters, so the fourth keeps the t from the first read.
        eeprom.readStringItem(kDirect, kPasswordItem, bytesOf(text).first(6), rig.status);
        EXPECT_EQ(text, (tText{0x0102, 0x0304, 0, u't'}));
    }
}

TEST(OlderItems, CopyAreaTakesEveryTrimAlong) {
    const struct {
        tModel model;
        // On kR741 the copy begins at 166, which is 36 bytes before the self-calibration area at
        // 202, because output trims lie there too. Both end at 244.
        u32 from, to, size;
    } kCases[] = {
        {tModel::kR741, 392, 166, 78}, {tModel::kR750, 308, 82, 162}, {tModel::kR773, 208, 64, 142}};
    for (const auto& [model, from, to, size] : kCases) {
        tOlderHardware rig(model);
        rig.board->setLogging(false);
        for (u32 i = 0; i < size; ++i)
            rig.board->setEEPROM(from + i, static_cast<u8>(i + 1));
        tBytes expected = rig.getChip(0, 512);
        std::ranges::copy(countFrom(1, size), expected.begin() + to);
        tEEPROM& eeprom = *rig.parts->eeprom;
        eeprom.selectArea(kExternalCalibrationArea);
        eeprom.openForWrite(rig.status);
        eeprom.copyArea(rig.status);
        // Compares 512 bytes, so the source and the surroundings of the target must be unchanged.
        EXPECT_EQ(rig.getChip(0, 512), expected);
        // Copying has to deal with both areas but must leave the caller's selection as it was.
        EXPECT_EQ(eeprom.getSelectedArea(), kExternalCalibrationArea);
    }
}

}  // namespace
