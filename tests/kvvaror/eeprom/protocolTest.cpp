#include <cstring>

#include "kvrtkit/reservers.h"
#include "kvvaror/eeprom/eepromExports.h"
#include "support/allocations.h"
#include "support/loadedModule.h"
#include "support/tEEPROMRig.h"
#include "support/tWorker.h"

using namespace nTest;
using namespace nSylP100;
using enum nSylR100::tEEPROMCode;

namespace {

using tWords = std::vector<u32>;

class Protocol : public testing::TestWithParam<const char*> {
  protected:
    void SetUp() override {
        rig.board->setLogging(true);
        ASSERT_EQ(rig.start(), 0);
        eeprom = rig.hold();
    }

    // Blocks of exactly these sizes.
    i32 send(u32 code, const tWords& words, std::optional<u32> inSize, std::optional<u32> outSize) {
        nKvRt100::tFixedSizeControlParameterBlock in(inSize.value_or(0), status),
            out(outSize.value_or(0), status);
        std::copy_n(reinterpret_cast<const u8*>(words.data()),
                    std::min<std::size_t>(in.getSize(), 4 * words.size()), in.getBufferPtr());
        std::fill_n(out.getBufferPtr(), out.getSize(), untouched);
        eeprom->control(code, inSize ? &in : nullptr, outSize ? &out : nullptr, status);
        answer.assign(out.getBufferPtr(), out.getBufferPtr() + out.getSize());
        return rig.takeCode();
    }
    i32 send(u32 code, const tWords& words = {}, u32 outSize = 0) {
        return send(code, words, static_cast<u32>(4 * words.size()), outSize);
    }
    static tWords item(u32 channel, const tWords& rest) {  // the gain at +-5 V
        tWords words = {17, 1, channel, static_cast<u32>(-5), 0x10000, 5, 0x10000, 0};
        words.insert(words.end(), rest.begin(), rest.end());
        return words;
    }

    tEEPROMRig rig{{.host = GetParam()}};
    tStatus2& status = rig.status;
    std::unique_ptr<nSylR100::tVaroEEPROMRuntimeManager> eeprom;
    tBytes answer;
    const u8 untouched = *GetParam() == 0 ? 0xEE : 0;  // another host answers into a block of its own
};
INSTANTIATE_TEST_SUITE_P(, Protocol, testing::Values("", "target7"));

TEST_P(Protocol, EachWriteCodeHasItsReadCode) {
    const struct {
        u32 code;  // write; then cached, read, read cached
        tWords head;
        u32 address;
        tBytes stored;
    } kFamilies[] = {
        {kEEPROMWriteBytes, {1000, 4}, 1000, {4, 3, 2, 1}},
        {kEEPROMWriteCoefficient, item(2, {4}), 384 + 140, {4, 3, 2, 1}},
        {kEEPROMWriteFixedItem, {kReferenceVoltageItem, 4}, 384 + 12, {4, 3, 2, 1}},
        {kEEPROMWriteStringItem, {kSecondPasswordItem, 4}, 90, {2, 1, 4, 3, 0, 0, 0, 0, 0, 0}},
    };
    EXPECT_EQ(send(kEEPROMSetArea, {kExternalCalibrationArea}), 0);
    EXPECT_EQ(send(kEEPROMOpenForWrite), 0);
    for (const auto& [code, head, address, stored] : kFamilies) {
        SCOPED_TRACE(code);
        const auto with = [&](u32 value) {
            tWords words = head;
            words.push_back(value);
            return words;
        };
        tBytes expected = rig.getChip();
        std::ranges::copy(stored, expected.begin() + address);
        EXPECT_EQ(send(code, with(0x04030201)), 0);
        EXPECT_EQ(rig.getChip(), expected);

        EXPECT_EQ(send(code + 1, with(0x08070605)), 0);
        EXPECT_EQ(send(code + 3, head, 4), 0);
        EXPECT_EQ(answer, (tBytes{5, 6, 7, 8}));
        EXPECT_EQ(send(code + 2, head, 5), 0);  // asks the chip, which ends the cached value
        EXPECT_EQ(answer, (tBytes{1, 2, 3, 4, untouched}));
        EXPECT_EQ(send(kEEPROMCommit), 0);
        EXPECT_EQ(rig.getChip(), expected);
    }
    EXPECT_EQ(send(kEEPROMClose), 0);
    EXPECT_TRUE(rig.isAtRest());
}

TEST_P(Protocol, AnswersAboutTheLayout) {
    EXPECT_EQ(send(kEEPROMSetArea, {kExternalCalibrationArea}) + send(kEEPROMReloadLayout) +
                  send(kEEPROMGetArea, {}, 4),
              0);
    EXPECT_EQ(answer, (tBytes{0x66, 0x39, 0, 0}));
    EXPECT_EQ(send(kEEPROMGetAreaBounds, {kExternalCalibrationArea}, 8), 0);
    EXPECT_EQ(answer, (tBytes{240, 0, 0, 0, 0x80, 1, 0, 0}));
    EXPECT_EQ(send(kEEPROMGetLayoutDescriptorSize, {}, 4), 0);
    EXPECT_EQ(answer, (tBytes{20, 0, 0, 0}));
    EXPECT_EQ(send(kEEPROMReadLayoutDescriptor, {3}, 4), 0);
    EXPECT_EQ(answer, (tBytes{128, 0, 0x80, untouched}));
    EXPECT_EQ(send(kEEPROMReadRecords, {640, 4, 2}, 8), 0);
    EXPECT_EQ(answer, (tBytes{1, 0, 0, 0, 2, 0, 0, 0}));
    EXPECT_EQ(send(kEEPROMReadStringItem, {kPasswordItem, 3}, 3), 0);
    EXPECT_EQ(answer, (tBytes{'t', 0, untouched}));
    EXPECT_EQ(send(kEEPROMQueryExtension, {}, 4), kStatusNotSupported);
    EXPECT_EQ(answer, tBytes(4));
    eeprom->queryExtension(status);
    EXPECT_EQ(rig.takeCode(), kStatusNotSupported);
}

TEST_P(Protocol, WhatIsRefusedChangesNothing) {
    constexpr u32 kHuge = 0xFFFFFFF9;
    const tBytes before = rig.getChip();
    const struct {
        u32 code;
        tWords words;
        u32 outSize;
        i32 refusal;
    } kCases[] = {
        {271, {}, 4, kStatusInconsistent},
        {300, {}, 4, kStatusInconsistent},
        {kEEPROMReadLayoutDescriptor, {kHuge}, 20, kStatusInconsistent},
        {kEEPROMWriteBytes, {0, kHuge, 1}, 0, kStatusInconsistent},
        {kEEPROMWriteBytesCached, {1022, 4, 1}, 0, kStatusWriteBeyondEnd},
        {kEEPROMWriteBytes, {1022, 4, 1}, 0, kStatusWriteBeyondEnd},
        {kEEPROMWriteBytesCached, {0xFFFFFFFE, 4, 1}, 0, kStatusWriteBeyondEnd},
        {kEEPROMReadBytes, {0, kHuge}, 8, kStatusInconsistent},
        {kEEPROMReadBytes, {1022, 4}, 4, kStatusReadBeyondEnd},
        {kEEPROMReadBytesCached, {0xFFFFFFFE, 4}, 4, kStatusReadBeyondEnd},
        {kEEPROMReadRecords, {0, 0x10000, 0x10000}, 8, kStatusInconsistent},
        {kEEPROMReadRecords, {1016, 4, 3}, 12, kStatusReadBeyondEnd},
        {kEEPROMReadRecords, {0, 0, kHuge}, 4, 0},
        {kEEPROMWriteCoefficientCached, item(0, {kHuge, 1}), 0, kStatusInconsistent},
        {kEEPROMWriteCoefficientCached, item(0, {2, 1}), 0, kStatusFieldValueTooWide},
        {kEEPROMWriteCoefficientCached, item(0x10000000, {4, 1}), 0,
         kStatusWriteBeyondEnd},  // would wrap round to channel 0
        {kEEPROMWriteFixedItemCached, {kUserInformationItem, 4, 1}, 0, kStatusNoSuchItem},
        {kEEPROMWriteStringItemCached, {kUserInformationItem, 12, 1, 2, 3}, 0, kStatusFieldValueTooWide},
        {kEEPROMReadStringItemCached, {kUserInformationItem, 12}, 12, kStatusFieldValueTooWide},
        {kEEPROMInvalidateCache, {}, 0, kStatusRegisterNotReadable},
    };
    eeprom->openForWrite(status);
    for (const auto& [code, words, outSize, refusal] : kCases) {
        EXPECT_EQ(send(code, words, outSize), refusal) << code;
        EXPECT_EQ(answer, tBytes(outSize, untouched)) << code;
    }

    // Every block that is shorter than a good one, and none at all.
    const struct {
        tWords codes, words;
        u32 outSize;
    } kGood[] = {
        {{kEEPROMSetArea}, {kSelfCalibrationArea}, 0},
        {{kEEPROMGetArea, kEEPROMGetLayoutDescriptorSize, kEEPROMQueryExtension}, {}, 4},
        {{kEEPROMGetAreaBounds}, {kSelfCalibrationArea}, 8},
        {{kEEPROMReadLayoutDescriptor}, {20}, 20},
        {{kEEPROMWriteBytes, kEEPROMWriteBytesCached}, {1000, 4, 1}, 0},
        {{kEEPROMReadBytes, kEEPROMReadBytesCached}, {0, 4}, 4},
        {{kEEPROMReadRecords}, {0, 2, 2}, 4},
        {{kEEPROMWriteCoefficient, kEEPROMWriteCoefficientCached}, item(0, {4, 1}), 0},
        {{kEEPROMReadCoefficient, kEEPROMReadCoefficientCached}, item(0, {4}), 4},
        {{kEEPROMWriteFixedItem, kEEPROMWriteFixedItemCached}, {kCalibrationTemperatureItem, 4, 1}, 0},
        {{kEEPROMReadFixedItem, kEEPROMReadFixedItemCached}, {kCalibrationTemperatureItem, 4}, 4},
        {{kEEPROMWriteStringItem, kEEPROMWriteStringItemCached}, {kUserInformationItem, 4, 1}, 0},
        {{kEEPROMReadStringItem, kEEPROMReadStringItemCached}, {kUserInformationItem, 4}, 4},
    };
    for (const auto& [codes, words, outSize] : kGood) {
        const u32 inSize = static_cast<u32>(4 * words.size());
        for (const u32 code : codes) {
            SCOPED_TRACE(code);
            for (u32 size = 0; size < inSize; ++size)
                EXPECT_EQ(send(code, words, size, outSize), kStatusInconsistent);
            for (u32 size = 0; size < outSize; ++size) {
                EXPECT_EQ(send(code, words, inSize, size), kStatusInconsistent);
                EXPECT_EQ(answer, tBytes(size, untouched));
            }
            EXPECT_EQ(send(code, words, std::nullopt, std::nullopt), kStatusObjectMissing);
        }
    }
    eeprom->commit(status);
    EXPECT_EQ(rig.getChip(), before);
}

TEST_P(Protocol, EachOperationNeedsItsMode) {
    EXPECT_EQ(send(kEEPROMWriteBytes, {1000, 1, 7}), kStatusRegisterNotWritable);
    EXPECT_EQ(send(kEEPROMWriteBytesCached, {1000, 1, 7}), 0);
    EXPECT_EQ(send(kEEPROMReadBytes, {1000, 1}, 1), kStatusRegisterNotReadable);
    EXPECT_EQ(send(kEEPROMOpenForRead), 0);
    EXPECT_EQ(send(kEEPROMCommit), kStatusRegisterNotWritable);
    EXPECT_EQ(send(kEEPROMOpenForWrite) + send(kEEPROMCommit) + send(kEEPROMWriteBytesCached, {1000, 1, 8}) +
                  send(kEEPROMClose),
              0);
    EXPECT_EQ(rig.board->getEEPROM(1000), 7);
    EXPECT_TRUE(rig.isAtRest());  // although it was opened twice

    EXPECT_EQ(send(kEEPROMOpenForRead) + send(kEEPROMInvalidateCache) + send(kEEPROMOpenForWrite), 0);
    rig.isAtRest();
    EXPECT_EQ(send(kEEPROMCommit) + send(kEEPROMWriteBytes, {1000, 1, 7}), 0);
    EXPECT_TRUE(rig.board->takeLog().empty());
}

TEST_P(Protocol, TheManagerMovesTextsAndItems) {
    using enum tEEPROMPath;
    EXPECT_EQ(eeprom->readStringItem(kPasswordItem, 5, status), u"test");
    eeprom->openForWrite(status);
    eeprom->writeStringItem(kUserInformationItem, u"ABCDEF", status);
    EXPECT_EQ(eeprom->readStringItem(kUserInformationItem, 5, status), u"ABCDE");
    eeprom->writeStringItemCached(kUserInformationItem, u"\u20AC", status);
    EXPECT_EQ(eeprom->readStringItemCached(kUserInformationItem, 5, status), u"\u20AC");
    EXPECT_EQ(rig.getChip(100, 2), (tBytes{0, 'A'}));

    const tCalibrationItem offset{kCoefficient0, kOutputSection, 1, nSylRLP100::k10V};
    f32 value = 0;
    eeprom->readFixedItem(kDirect, kCalibrationTemperatureItem, bytesOf(value), status);
    eeprom->writeCoefficient(kCached, offset, bytesOf(value), status);
    eeprom->writeFixedItem(kCached, kCalibrationTemperatureItem, bytesOf(-1.0f), status);
    eeprom->commit(status);
    EXPECT_EQ(rig.getChip(128 + 216, 4), (tBytes{0x41, 0xC8, 0, 0}));
    EXPECT_EQ(rig.getChip(128 + 8, 2), (tBytes{0xBF, 0x80}));
    value = 0;
    eeprom->readCoefficient(kDirect, offset, bytesOf(value), status);
    EXPECT_EQ(value, 25);
}

TEST_P(Protocol, ReservationsNestAndTheLastTakesTheUncommittedAlong) {
    eeprom->setArea(kExternalCalibrationArea, status);
    eeprom->openForWrite(status);
    eeprom->writeByteCached(1000, 7, status);
    eeprom->reserve(status);
    eeprom->setArea(kSelfCalibrationArea, status);
    eeprom->release(status);
    EXPECT_EQ(eeprom->getArea(status), kExternalCalibrationArea);
    eeprom->commit(status);
    eeprom->writeByteCached(1001, 8, status);
    rig.hold();
    EXPECT_EQ(status.code, kStatusHeldByOther);

    eeprom->release(status);
    EXPECT_EQ(rig.takeCode(), kStatusHeldByOther);
    EXPECT_TRUE(rig.isAtRest());
    EXPECT_EQ(send(kEEPROMOpenForRead), kStatusObjectMissing);
    eeprom->reserve(status);
    eeprom->openForWrite(status);
    eeprom->commit(status);
    EXPECT_EQ(send(kEEPROMReadRecords, {1000, 1, 2}, 2), 0);
    EXPECT_EQ(answer, (tBytes{7, 0}));
    EXPECT_EQ(rig.getChip(1000, 2), answer);
}

TEST_P(Protocol, AReleaseNeedsNoMemory) {
    eeprom->writeByteCached(1000, 7, status);
    {
        const tRefusedAllocation refusal(0);
        eeprom->release(status);
    }
    EXPECT_EQ(rig.takeCode(), 0);
    eeprom->reserve(status);
    eeprom->openForWrite(status);
    eeprom->commit(status);
    EXPECT_EQ(rig.takeCode(), 0);
    EXPECT_EQ(rig.board->getEEPROM(1000), 0);
}

TEST_P(Protocol, AHolderOutlivesItsDevice) {
    eeprom->openForWrite(status);
    eeprom->writeByteCached(1000, 7, status);
    rig.remove();
    EXPECT_TRUE(rig.isAtRest());
    EXPECT_EQ(send(kEEPROMCommit), kStatusCancelled);
    eeprom->release(status);
    EXPECT_EQ(rig.takeCode(), 0);

    ASSERT_EQ(rig.start(), 0);
    eeprom->reserve(status);
    EXPECT_EQ(send(kEEPROMReadBytesCached, {1000, 1}, 1), 0);
    EXPECT_EQ(answer, tBytes{0});
}

TEST(Exports, ReachTheChipByTheDevicesName) {
    tEEPROMRig rig;
    rig.board->setLogging(true);
    ASSERT_EQ(rig.start(), 0);
    const auto atRest = [&](i32 code) { return rig.isAtRest() ? code : 1; };
    const u8 four[] = {1, 2, 3, 4};
    tBytes read(6, 0xEE);
    EXPECT_EQ(atRest(writeEEPROM("Dev1", 1018, 9)), 0);
    EXPECT_EQ(atRest(writeEEPROM_MultiByte("dev1", 1019, four, 3)), 0);
    EXPECT_EQ(atRest(setEEPROM("Dev1", 1023, four + 3)), 0);
    EXPECT_EQ(atRest(readEEPROM_MultiByte("Dev1", 1018, read.data(), 6)), 0);
    EXPECT_EQ(read, (tBytes{9, 1, 2, 3, 0, 4}));
    EXPECT_EQ(rig.getChip(1018, 6), read);
    EXPECT_EQ(atRest(readEEPROM("Dev1", 0, read.data())), 0);
    EXPECT_EQ(read[0], 0x77);

    const tBytes before = rig.getChip(), kept = read;
    EXPECT_EQ(atRest(readEEPROM("Dev1", 1024, read.data())), kStatusReadBeyondEnd);
    EXPECT_EQ(atRest(readEEPROM_MultiByte("Dev1", 0, read.data(), 0xFFFFFFF9)), kStatusReadBeyondEnd);
    EXPECT_EQ(atRest(writeEEPROM("Dev1", 1024, 1)), kStatusWriteBeyondEnd);
    EXPECT_EQ(atRest(setEEPROM("Dev1", 1024, four)), kStatusWriteBeyondEnd);
    EXPECT_EQ(atRest(writeEEPROM_MultiByte("Dev1", 1022, four, 4)), kStatusWriteBeyondEnd);
    EXPECT_EQ(readEEPROM("Dev2", 0, read.data()), kStatusNotInStore);
    EXPECT_EQ(readEEPROM(nullptr, 0, read.data()), kStatusObjectMissing);
    EXPECT_EQ(setEEPROM("Dev1", 0, nullptr), kStatusObjectMissing);
    const auto holder = rig.hold();
    EXPECT_EQ(atRest(writeEEPROM("Dev1", 1000, 1)), kStatusHeldByOther);
    holder->openForWrite(rig.status);
    holder->commit(rig.status);
    EXPECT_EQ(rig.getChip(), before);
    EXPECT_EQ(read, kept);
}

TEST(Exports, AFailedWriteIsNotBelieved) {
    tEEPROMRig rig;
    rig.board->setLogging(true);
    ASSERT_EQ(rig.start(), 0);
    rig.board->breakEEPROM(0);
    EXPECT_EQ(writeEEPROM("Dev1", 1000, 5), kStatusHardwareTimeout);
    EXPECT_TRUE(rig.isAtRest());
    u8 byte = 0;
    EXPECT_EQ(readEEPROM("Dev1", 1000, &byte), 0);
    EXPECT_EQ(byte, 0xFF);

    // The chip comes back while the next write waits for it.
    const tWorker mender([&] {
        tThreadUtility::sleep(20);
        rig.board->mendEEPROM();
    });
    EXPECT_EQ(writeEEPROM("Dev1", 1000, 5), 0);
    EXPECT_EQ(rig.board->getEEPROM(1000), 5);
}

// Cuts the copy of an external calibration, whose every byte is new, after so many bytes.
class CutCopy : public testing::Test {
  protected:
    CutCopy() {
        for (u32 offset = 0; offset < 240; ++offset)
            rig.board->setEEPROM(384 + offset, static_cast<u8>(rig.board->getEEPROM(128 + offset) + 1));
        before = whole = rig.getChip();
        std::ranges::copy(rig.getChip(384, 240), whole.begin() + 128);
    }
    void cut(u32 bytes) {
        rig.setChip(0, before);
        ASSERT_EQ(rig.start(), 0);
        rig.board->breakEEPROM(bytes);
        copy();
        ASSERT_EQ(rig.takeCode(), kStatusHardwareTimeout);
        ASSERT_EQ(rig.getChip(), getTorn(bytes));
    }
    tBytes getTorn(u32 bytes) const {
        tBytes torn = before;
        std::copy_n(whole.begin() + 128, bytes, torn.begin() + 128);
        torn[128 + bytes] = 0xFF;
        return torn;
    }
    void copy() {
        eeprom = rig.hold();
        eeprom->openForWrite(rig.status);
        eeprom->copyArea(rig.status);
    }

    tEEPROMRig rig;
    std::unique_ptr<nSylR100::tVaroEEPROMRuntimeManager> eeprom;
    tBytes before, whole;
};

// Each commit gets one byte further than the one before, so the chip fails at every byte once.
TEST_F(CutCopy, GoesOnWithEachFurtherCommit) {
    ASSERT_NO_FATAL_FAILURE(cut(0));
    for (u32 bytes = 1; bytes <= 240; ++bytes) {
        rig.board->mendEEPROM();
        rig.board->breakEEPROM(1);
        eeprom->commit(rig.status);
        ASSERT_EQ(rig.takeCode(), bytes < 240 ? kStatusHardwareTimeout : 0) << bytes;
        ASSERT_EQ(rig.getChip(), bytes < 240 ? getTorn(bytes) : whole) << bytes;
    }
}

TEST_F(CutCopy, IsRepairedAfterARestart) {
    for (const u32 bytes : {0, 17, 141, 239}) {
        ASSERT_NO_FATAL_FAILURE(cut(bytes));
        rig.remove();
        rig.board->mendEEPROM();
        EXPECT_EQ(rig.start(), 0);
        EXPECT_EQ(rig.verify(), 0);
        copy();
        EXPECT_EQ(rig.getChip(), whole) << bytes;
    }
}

TEST(SoleUse, AndAClientExcludeEachOther) {
    tEEPROMRig rig;
    ASSERT_EQ(rig.start(), 0);
    const nKvRt100::tGeneralIdentifier identifier(rig.kGUID, "tEEPROM", 0);
    tEEPROM& eeprom = *nKvRtkit100::reserveTyped<tEEPROM>(identifier, nullptr, rig.status);
    nKvRt100::tResourcePool::instance(rig.status)->releaseResource(identifier, nullptr, rig.status);

    auto holder = rig.hold();
    holder->openForWrite(rig.status);
    holder->writeByteCached(1000, 7, rig.status);
    tEEPROM::tSoleUse(eeprom, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusHeldByOther);
    holder->commit(rig.status);
    EXPECT_EQ(rig.board->getEEPROM(1000), 7);
    holder.reset();

    u8 seen = 0;
    std::optional<tEEPROM::tSoleUse> use(std::in_place, eeprom, rig.status);
    tWorker client([&] { EXPECT_EQ(readEEPROM("Dev1", 959, &seen), 0); });
    tThreadUtility::sleep(10);
    eeprom.openForWrite(rig.status);
    eeprom.writeTableItemCached(kFirstStateTable, 1, bytesOf(u8{0x5A}), rig.status);
    eeprom.commit(rig.status);
    use.reset();
    client.waitForEnd();
    EXPECT_EQ(seen, 0x5A);
}

}  // namespace
