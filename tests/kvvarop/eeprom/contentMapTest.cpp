/*
 * Checks where the content maps place calibration items, areas, strings and table entries in the
 * EEPROM, without any chip. The older maps are made for a product and given a stored header, while
 * the newer one follows a layout descriptor. In both, the area selected beforehand decides where a
 * calibration item is looked for. A place that can't be found is reported through the status and
 * has size 0.
 */
#include <gtest/gtest.h>

#include "kvvarop/eeprom/qrt/contentMaps.h"
#include "kvvarop/eeprom/tarsel/tTarselSylvarEEPROMContentMap.h"
#include "kvvarorlp/boards/productIDs.h"

using namespace nSylP100;
using namespace nSylRLP100;
using namespace nSylRLP100::nProductID;
using nKvDiag100::tStatus2;

namespace {

// The address, or the error.
template <class Ask>
i64 locate(Ask ask, u32 size) {
    // A new status for each question, so that an expected error can't affect the next one.
    tStatus2 status;
    const tEEPROMPlace place = ask(status);
    EXPECT_EQ(place.size, status.code < 0 ? 0 : size);
    // The result is 64 bits wide so that the address 0xFFFFFFFF stays positive and can't be taken
    // for a negative error code.
    return status.code < 0 ? i64{status.code} : place.address;
}

// Areas at 64 and 208, as on the boards.
std::unique_ptr<iEEPROMContentMap> makeOlderMap(u32 productID, u32 damaged = 0, u8 bits = 0) {
    tStatus2 status;
    auto map = createQRTContentMap(*findBoardDescriptor(productID, status), status);
    // The header is the same for each product. Only some maps take their areas from it: kPCI_R773
    // has them at 64 and 208, while kPCI_R745 has its self-calibration area at 154 whatever is
    // stored here.
    std::array<u8, 64> stored{0, 0, 3};
    std::ranges::copy(std::array<u8, 16>{1, 96, 0, 20, 0, 208, 0, 142, 0, 64, 0, 142, 1, 116, 0, 10},
                      &stored[16]);
    // Flips the given bits in one byte to damage the header; the default of 0 leaves it as it is.
    stored[damaged] ^= bits;
    map->loadHeader(tEEPROMHeader(stored));
    return map;
}

TEST(OlderMaps, FindCalibrationItems) {
    // kMillivolts is ten volts written as 10000 * 10^-3 and must match like k10V, so ranges are
    // compared by value and not by how they are written. kNoUnit has the same numbers but another
    // unit, and must not match.
    constexpr tScaledRange kMillivolts{{-10000, -3}, {10000, -3}}, kNoUnit{{-10, 0, 0}, {10, 0, 0}};
    const struct {
        u32 productID, area;
        tCalibrationItem item;
        // An address or a negative error code, as locate() returns them. A channel as large as
        // 0x80000000 is no error here: its address comes out as 0xFFFFFFFF instead of wrapping
        // around to a place that exists.
        i64 address;
        // The trims take one byte, the trigger offsets four.
        u32 size = 1;
    } kCases[] = {
        {kPCI_R745, kSelfCalibrationArea, {kGainTrim, kInputSection, 0, k10V}, 235},
        {kPCI_R745, kSelfCalibrationArea, {kOffsetTrim, kInputSection, 0, kMillivolts}, 234},
        {kPCI_R745, kSelfCalibrationArea, {kOffsetTrim, kInputSection, 3, k200mV}, 170},
        {kPCI_R745, kSelfCalibrationArea, {kMode1OffsetTrim, kInputSection, 1, k50V}, 159},
        {kPCI_R745, kSelfCalibrationArea, {kMode2OffsetTrim, kInputSection, 3, k1V}, 154},
        {kPCI_R745, 7, {7, 2, 1, kNoRange}, 388},
        {kPCI_R745, kSelfCalibrationArea, {kGainTrim, kInputSection, 0, kNoUnit}, kStatusNoSuchItem},
        {kPCI_R745, kSelfCalibrationArea, {kFineGainTrim, kInputSection, 0, k10V}, kStatusNoSuchItem},
        {kPCI_R745, kSelfCalibrationArea, {kMode1OffsetTrim, kInputSection, 0, k2500mV}, kStatusNoSuchItem},
        {kPCI_R745, kSelfCalibrationArea, {kGainTrim, kOutputSection, 0, k5V}, kStatusNoSuchItem},
        {kPCI_R745, kSelfCalibrationArea, {kGainTrim, kTriggerSection, 0, k10V}, kStatusNoSuchItem},
        {kPCI_R745, kSelfCalibrationArea, {kGainTrim, kInputSection, 0x80000000, k10V}, 0xFFFFFFFF},
        {kPCI_R750, kSelfCalibrationArea, {kFineOffsetTrim, kInputSection, 2, k50V}, 162},
        {kPCI_R750, kExternalCalibrationArea, {kFineOffsetTrim, kOutputSection, 1, k10V}, 316},
        {kPCI_R750, kSelfCalibrationArea, {kMode1OffsetTrim, kInputSection, 3, k5V}, 83},
        {kPCI_R750, kSelfCalibrationArea, {kMode2OffsetTrim, kInputSection, 0, k5V}, kStatusNoSuchItem},
        {kPCI_R741, kSelfCalibrationArea, {kOffsetTrim, kOutputSection, 1, k10V}, 166},
        {kPCI_R741, kSelfCalibrationArea, {kMode1OffsetTrim, kInputSection, 0, k10V}, kStatusNoSuchItem},
        {kPCI_R753, kSelfCalibrationArea, {kGainTrim, kInputSection, 5, k5V}, 164},
        {kPCI_R753, kExternalCalibrationArea, {kFineOffsetTrim, kInputSection, 0, k10V}, 223},
        {kPCI_R753, kExternalCalibrationArea, {kSecondTriggerOffset, kTriggerSection, 7, k1250mV}, 1020, 4},
        {kPCI_R753, kSelfCalibrationArea, {kFirstTriggerOffset, kTriggerSection, 1, k5V}, 660, 4},
        {kPCI_R753, kSelfCalibrationArea, {59, kTriggerSection, 0, k10V}, kStatusNoSuchItem},
        {kPCI_R753, kSelfCalibrationArea, {kGainTrim, kOutputSection, 0, k10V}, kStatusNoSuchItem},
        {kPCI_R773, kSelfCalibrationArea, {kGainTrim, kInputSection, 3, k5V}, 84},
        {kPCI_R773, kSelfCalibrationArea, {kR77xOutputOffsetTrim, kOutputSection, 3, k5V}, 85},
        {kPCI_R773, kSelfCalibrationArea, {kR77xOutputGainTrim, kInputSection, 3, k5V}, kStatusNoSuchItem},
    };
    for (const auto& c : kCases) {
        const auto map = makeOlderMap(c.productID);
        // Has to come before the question, as the same item has one place in each area.
        map->selectArea(c.area);
        // The difference of the pointers prints the index of the row that failed.
        EXPECT_EQ(locate([&](tStatus2& status) { return map->getCalibrationItem(c.item, status); }, c.size),
                  c.address)
            << &c - kCases;
    }
}

TEST(OlderMaps, FindAreasAndNamedItems) {
    const struct {
        u32 productID, area;
        tEEPROMPlace bounds;
        std::array<tEEPROMPlace, 6> items;  // the fixed ones, then the strings
    } kCases[] = {
        {kPCI_R745,
         kSelfCalibrationArea,
         {154, 90},
         {{{272, 6}, {268, 4}, {242, 2}, {258, 10}, {288, 10}, {298, 10}}}},
        {kPCI_R750,
         kExternalCalibrationArea,
         {308, 162},
         {{{282, 6}, {278, 4}, {468, 2}, {258, 10}, {288, 10}, {298, 10}}}},
        {kPCI_R741,
         kSelfCalibrationArea,
         {202, 42},
         {{{272, 6}, {268, 4}, {242, 2}, {258, 10}, {288, 10}, {298, 10}}}},
        {kPCI_R773,
         kExternalCalibrationArea,
         {208, 142},
         {{{208, 6}, {214, 4}, {218, 4}, {372, 10}, {362, 10}, {352, 10}}}},
    };
    for (const auto& [productID, area, bounds, items] : kCases) {
        tStatus2 status;
        const auto map = makeOlderMap(productID);
        map->selectArea(area);
        EXPECT_EQ(map->getArea(area), bounds);
        // kPCI_R773 reports the 3 that makeOlderMap() stored; the other products report 510
        // although they were given the same header.
        EXPECT_EQ(map->getLayoutFormat(), productID == kPCI_R773 ? 3u : 510u);
        for (u32 i = 0; i < 3; ++i) {
            // Both loops rely on the item numbers being consecutive. On kPCI_R773 the fixed items
            // follow each other from the start of the area: 208, 208 + 6 = 214, 214 + 4 = 218.
            EXPECT_EQ(map->getFixedItem(kCalibrationTimeItem + i, status), items[i]);
            EXPECT_EQ(map->getStringItem(kUserInformationItem + i, status), items[3 + i]);
        }
        EXPECT_EQ(status.code, 0);
        // The two kinds don't mix: a string's number is unknown to getFixedItem(), and a fixed
        // item's number to getStringItem().
        EXPECT_EQ(locate([&](tStatus2& own) { return map->getFixedItem(kUserInformationItem, own); }, 0),
                  kStatusNoSuchItem);
        EXPECT_EQ(locate([&](tStatus2& own) { return map->getStringItem(kReferenceVoltageItem, own); }, 0),
                  kStatusNoSuchItem);
    }
}

TEST(OlderMaps, KnowAnAreaThatCannotBeTrue) {
    const struct {
        u32 productID, address;
        // Bits to flip in the byte at that address. Byte 25 holds 64, the start of the
        // self-calibration area: flipping 64 moves it to 0, into the header, and flipping 8 moves
        // it to 72, from where 142 bytes reach 214 and so run into the other area at 208.
        u8 bits;
        // A size of 0 marks an area that must not be used. Where two areas collide, neither can be
        // believed and both get 0; otherwise the intact one keeps its 142 bytes.
        u32 selfSize, externalSize;
    } kCases[] = {
        {kPCI_R753, 25, 64, 0, 142},    // in the header
        {kPCI_R753, 25, 8, 0, 0},       // on each other
        {kPCI_R753, 20, 2, 142, 0},     // on the trigger's lines
        {kPCI_R753, 21, 32, 142, 0},    // on the passwords
        {kPCI_R753, 23, 2, 142, 0},     // too short
        {kPCI_R773, 23, 128, 142, 0},   // too short
        {kPCI_R753, 27, 64, 206, 142},  // too long, which leads nothing astray
    };
    for (const auto& c : kCases) {
        const auto map = makeOlderMap(c.productID, c.address, c.bits);
        EXPECT_EQ(map->getArea(kSelfCalibrationArea).size, c.selfSize) << &c - kCases;
        EXPECT_EQ(map->getArea(kExternalCalibrationArea).size, c.externalSize) << &c - kCases;
    }
}

TEST(NewerMap, FollowsItsLayout) {
    tStatus2 status;
    tTarselSylvarEEPROMContentMap map;
    const auto find = [&](const tCalibrationItem& item, u32 size = 4) {
        return locate([&](tStatus2& own) { return map.getCalibrationItem(item, own); }, size);
    };
    // Before a layout is set, the map answers without an error but with size 0.
    EXPECT_EQ(find({17, 2, 3, k10V}, 0), 16);

    const std::array<u8, 20> descriptor = {100, 0, 0x58, 2, 0xE0, 1, 0xE0, 1, 4, 2,
                                           4,   4, 4,    4, 2,    1, 4,    1, 4, 4};
    map.selectArea(kExternalCalibrationArea);
    map.setLayoutDescriptor(descriptor, status);
    std::array<u8, 20> again{};
    map.getLayoutDescriptor(again);
    EXPECT_EQ(again, descriptor);
    // The external area was selected before the layout was set, yet the address counts from 100
    // and not from 600: setting a layout also resets the selection, which is why the area is
    // selected again below.
    EXPECT_EQ(find({17, 1, 1, k5V}), 100 + 164);
    map.selectArea(kExternalCalibrationArea);
    EXPECT_EQ(find({15, 1, 0, kNoRange, 2}), 600 + 44);

    // From here on, addresses are given without the start of the selected area, so 416 and 440
    // stand alone.
    map.setAreaRelative(false);
    EXPECT_EQ(find({18, 2, 0, k10V}), 416);
    EXPECT_EQ(find({16, 2, 1, kNoRange, 1}), 440);
    // Items near to ones that exist: {18, 2, 0, k10V} was found above, but not with k5V or with a
    // last member of 2.
    for (const tCalibrationItem& unknown : {tCalibrationItem{14, 1, 0, k10V},
                                            {18, 3, 0, k10V},
                                            {18, 1, 0, k20V},
                                            {18, 1, 0, k10V, 5},
                                            {18, 2, 0, k5V},
                                            {18, 2, 0, k10V, 2}})
        EXPECT_EQ(find(unknown), kStatusNoSuchItem);

    EXPECT_EQ(map.getTableItem(2, 0, status), (tEEPROMPlace{908, 4}));
    EXPECT_EQ(map.getTableItem(0, 2, status), (tEEPROMPlace{958, 1}));
    // Entry 2 of table 0 exists and entry 3 does not, while table 1 lacks even its first entry.
    EXPECT_EQ(locate([&](tStatus2& own) { return map.getTableItem(0, 3, own); }, 0), kStatusNoSuchItem);
    EXPECT_EQ(locate([&](tStatus2& own) { return map.getTableItem(1, 0, own); }, 0), kStatusNoSuchItem);
    EXPECT_EQ(status.code, 0);
    // One byte short of the 20 that were accepted above.
    map.setLayoutDescriptor(std::span(descriptor).first(19), status);
    EXPECT_EQ(status.code, kStatusInconsistent);
}

}  // namespace
