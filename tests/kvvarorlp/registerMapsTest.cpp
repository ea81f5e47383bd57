/*
 * Builds the register map of each listed chip on a simulated board and compares the logged bus
 * traffic with the chip's own kRegisters table. The typed fixture does the building, so a test
 * body starts with a finished map and the accesses its constructor made. The first typed test
 * derives the expected accesses from the rows, and the second writes through the numbered fields
 * of kNumberedFields. A separate plain test turns the group column round and holds it against
 * lists written out by hand.
 */
#include <gtest/gtest.h>

#include <vector>

#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvvarorlp/registers/tCDIO.h"
#include "kvvarorlp/registers/tCtrPair.h"
#include "kvvarorlp/registers/tMemMappedHSAO.h"
#include "kvvarorlp/registers/tPellum.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/registers/tTarselSylvar.h"
#include "kvvarorlp/registers/tVELT.h"
#include "support/tTestDevice.h"

// Every register map, row by row: what construction does to the board, and what numbered fields accept.
namespace {

using namespace nSylRLP100;

struct tChange {
    u32 offset, width, value;
    bool isWrite;
    bool operator==(const tChange&) const = default;
    // googletest finds this by argument lookup when a comparison fails. The width is printed
    // before the switch to hex, so a 16-bit write of 31 at offset 32 reads "write16 0x20 = 0x1f";
    // the closing std::dec keeps later numbers on the stream decimal.
    friend void PrintTo(const tChange& change, std::ostream* out) {
        *out << (change.isWrite ? "write" : "read") << change.width << " 0x" << std::hex << change.offset
             << " = 0x" << change.value << std::dec;
    }
};

template <class Chip>
class tRegisterMapsTest : public testing::Test {
  public:
    using tMap = tRegisterMap<Chip>;

    // Logging has to be on before the map exists, or the accesses of its constructor would be
    // missing from construction.
    tRegisterMapsTest() {
        board.setLogging(true);
        map = makeMap();
        construction = takeChanges();
    }
    // The fixture's status gathers errors from construction and from the test body, so a test that
    // expects an error must use a status of its own.
    ~tRegisterMapsTest() override { EXPECT_EQ(status.code, 0); }

    // Chips with a window size are built from a device ID and a start address, the others from a
    // bus and a window. The discarded branch is not instantiated, so a map needs just the
    // constructor that fits its chip.
    std::unique_ptr<tMap> makeMap() {
        if constexpr (Chip::kWindowSize != 0)
            return std::make_unique<tMap>(tTestDevice::kID, 0x100, &status);
        else
            return std::make_unique<tMap>(device.getBus(), device.getWindow(), &status);
    }
    std::vector<tChange> takeChanges() {
        // Windowed chips sit at 0x100 here, and subtracting that makes offsets comparable with the
        // table: an access at 0x104 becomes offset 4.
        constexpr u32 kStart = Chip::kWindowSize != 0 ? 0x100 : 0;
        std::vector<tChange> changes;
        for (const nKvHostSim::tRegisterAccess& access : board.takeLog())
            changes.push_back({access.offset - kStart, access.width, access.value, access.isWrite});
        return changes;
    }

    // Declared ahead of device, which takes its address, and so destroyed after it.
    nKvHostSim::tRegisterFile board;
    tTestDevice device{&board};
    nKvDiag100::tStatus2 status;
    std::unique_ptr<tMap> map;
    std::vector<tChange> construction;
};

using tChips = testing::Types<nTarsel::tTarselChip, nTarsel::tTarselSylvarChip, nKvVct100::tCtrPairChip,
                              nVELT::tVELTChannelChip, nVELT::tVELTLocalChip, nQRT::tPellumInputChip,
                              nQRT::tPellumOutputChip, nQRT::tPellumMemDetectChip, nQRT::tQRT_SylvarChip,
                              nQRT::tCDIOChip, nQRT::tMemMappedHSAOChip>;
TYPED_TEST_SUITE(tRegisterMapsTest, tChips);

TYPED_TEST(tRegisterMapsTest, ConstructionStoresTheResetValuesAndLeavesTheRestDirty) {
    std::vector<tChange> expected;
    for (const auto& row : TypeParam::kRegisters) {
        const bool isStored = row.reset == tReset::kStore;
        // A windowed register is reached in two 16-bit steps, first its offset into the address
        // port and then the value into the data port. Swapping the two lines would fail the
        // comparison, which respects order.
        if (isStored && row.access == tAccess::kWindowed) {
            expected.push_back({TypeParam::kAddressPort, 16, row.offset, true});
            expected.push_back({TypeParam::kDataPort, 16, row.resetValue, true});
        } else if (isStored || row.reset == tReset::kRefresh) {
            // A refreshed register is expected as a read that yields the reset value, a stored one
            // as a write of it.
            expected.push_back({row.offset, row.width, row.resetValue, isStored});
        }
        // Dirty after construction means stored or explicitly set. A refreshed register is clean,
        // and a chip without dirty flags reports clean for all its rows.
        EXPECT_EQ(this->map->isDirty(row.id),
                  TypeParam::kHasDirtyFlags && (isStored || row.reset == tReset::kSet))
            << "register " << static_cast<u32>(row.id);
    }
    EXPECT_EQ(this->construction, expected);
}

TYPED_TEST(tRegisterMapsTest, NumberedFieldsTakeWhatFitsAndNothingElse) {
    for (const auto& row : TypeParam::kNumberedFields) {
        for (u32 number = row.first; number < u32{row.first} + row.count; ++number) {
            SCOPED_TRACE(testing::Message()
                         << "register " << static_cast<u32>(row.id) << " field " << number);
            auto found = this->map->findRegister(static_cast<u32>(row.id), &this->status);
            const u32 mask = decltype(found)::getFieldMask(row.id, number, &this->status);
            const u32 shift = decltype(found)::getFieldShift(row.id, number, &this->status);
            // The mask must be one unbroken run of bits starting at the shift: a 3-bit field at
            // shift 4 has mask 0x70, and 0x70 >> 4 is 7.
            ASSERT_EQ(mask >> shift, widthMask(row.width));
            ASSERT_EQ(mask & ~widthMask(TypeParam::kRegisters[static_cast<u32>(row.id)].width), 0u);
            if (TypeParam::kRegisters[static_cast<u32>(row.id)].access == tAccess::kDirect)
                continue;

            // Hides the fixture's status, so that the refusals expected below don't trip the check
            // in the destructor.
            nKvDiag100::tStatus2 status;
            // Field 0 stands for the whole register. Clearing it first means that reading it back
            // later must give exactly the field's mask, or 0 if the field was refused.
            found.setField(0, 0, &status);
            found.setField(number, mask >> shift, &status);
            EXPECT_EQ(status.code, row.isReachable ? 0 : kStatusRegisterIdOutOfRange);
            EXPECT_EQ(found.getField(0, &this->status), row.isReachable ? mask : 0);
            // At 32 bits the maximum plus one would wrap to 0 and be a legal value. For a 3-bit
            // field this tries 8 after 7, and the 7 must survive the refusal.
            if (row.isReachable && row.width < 32) {
                found.setField(number, (mask >> shift) + 1, &status);
                EXPECT_EQ(status.code, kStatusFieldValueTooWide);
                EXPECT_EQ(found.getField(number, &this->status), mask >> shift);
            }
        }
    }
}

// Membership seen from the groups, against the rows' group column.
using tGroups = std::vector<std::vector<u32>>;

template <class Chip>
tGroups getMembers() {
    tGroups members(Chip::kGroupCount);
    for (const auto& row : Chip::kRegisters) {
        // Groups count from 1 and 0 means no group, hence the shift by one. A number above
        // kGroupCount makes at() throw.
        if (row.group != 0)
            members.at(row.group - 1u).push_back(static_cast<u32>(row.id));
    }
    return members;
}

TEST(registerGroupsTest, HoldTheirMembers) {
    // The list at position n is group n + 1, with register IDs in row order, so register 5 is
    // alone in group 2. A group without members would show up as an empty list.
    EXPECT_EQ(getMembers<nTarsel::tTarselChip>(),
              (tGroups{{0, 1, 2, 3, 4, 6, 7, 9, 10, 12, 13, 14, 17, 58, 59},
                       {5},
                       {18,  19,  22,  24,  26,  27,  32,  33,  35,  36,  121, 122, 123, 124, 125,
                        126, 127, 128, 129, 130, 131, 132, 133, 134, 135, 136, 137, 138, 139, 140},
                       {23, 25, 28},
                       {21},
                       {104},
                       {105},
                       {65, 67, 93},
                       {39, 40, 41, 42, 43},
                       {16},
                       {38, 96, 97},
                       {48, 49, 50, 51},
                       {45},
                       {44, 86, 87, 88, 89, 90, 91, 94, 95},
                       {63},
                       {78},
                       {75},
                       {80},
                       {76},
                       {83},
                       {56},
                       {165, 166, 167, 168, 169, 170, 171, 172}}));
    EXPECT_EQ(getMembers<nTarsel::tTarselSylvarChip>(), (tGroups{{29}}));
    EXPECT_EQ(getMembers<nQRT::tQRT_SylvarChip>(), (tGroups{{25}, {26}, {1}}));
    EXPECT_EQ(getMembers<nQRT::tCDIOChip>(), (tGroups{{4}, {1}}));
    EXPECT_EQ(getMembers<nQRT::tMemMappedHSAOChip>(),
              (tGroups{{2}, {3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17}}));
    EXPECT_EQ(getMembers<nKvVct100::tCtrPairChip>(),
              (tGroups{{2, 3, 5, 8, 9, 10}, {14, 15, 17, 20, 21, 22}, {11}}));
}

}  // namespace
