/*
 * Works out where each value lies in an EEPROM whose header and layout block describe it. A
 * calibration item is found by counting coefficients: whole channels, then entries, then the place
 * within an entry; the count becomes bytes at the end. Calibration and fixed items are offsets
 * into the selected area, while strings, tables and header words are looked up without regard to
 * the selection. A layout descriptor can replace the areas and the layout after construction.
 */
#include "kvvarop/eeprom/tarsel/tTarselSylvarEEPROMContentMap.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace nSylP100 {

namespace {

using nSylRLP100::tScaledRange;
using tMap = tTarselSylvarEEPROMContentMap;

// In host byte order.
struct tLayoutDescriptor {
    u16 selfStart, externalStart, selfSize, externalSize;
    tMap::tLayoutBlock layout;
};
// Four 2-byte numbers and two sections of 6 bytes make 8 + 12 = 20. Padding would break both the
// bit_cast and the memcpy below.
static_assert(sizeof(tLayoutDescriptor) == tMap::kLayoutDescriptorSize);

constexpr tScaledRange kInputEntries[] = {nSylRLP100::k10V, nSylRLP100::k5V, nSylRLP100::k2V,
                                          nSylRLP100::k1V};
constexpr tScaledRange kOutputEntries[] = {nSylRLP100::k10V};
// Mode 0 stands for the range entries; modes from 1 up to these have an entry each.
constexpr u32 kLastInputMode = 4, kLastOutputMode = 1;

// clang-format off
constexpr struct { tTableKind kind; std::array<tEEPROMPlace, 3> rows; } kTables[] = {
    {kFirstStateTable,  {{{916, 4}, {959, 1}, {958, 1}}}},
    {kSecondStateTable, {{{908, 4}, {931, 1}, {930, 1}}}},
    {kFirstMarkTable,   {{{915, 1}, {957, 1}, {957, 1}}}},
    {kSecondMarkTable,  {{{907, 1}, {929, 1}, {929, 1}}}},
};
// clang-format on
constexpr tEEPROMPlace kTablesPlace{907, 53};  // from their first byte to their last
constexpr u32 kWordSize = sizeof(u32);

// Counted in coefficients.
i64 sizeOfModes(const tMap::tSectionLayout& section) {
    return section.modeEntries * section.modeCoefficients;
}
// With 4 mode entries of 2 coefficients and 4 range entries of 3, a channel has 8 + 12 = 20.
i64 sizeOfChannel(const tMap::tSectionLayout& section) {
    return sizeOfModes(section) + section.rangeEntries * section.rangeCoefficients;
}

// Needs 64 bits: if every field is 255, the product is about 8.5 billion.
i64 bytesOfSection(const tMap::tSectionLayout& section) {
    return section.channels * sizeOfChannel(section) * section.coefficientSize;
}

}  // namespace

tMap::tTarselSylvarEEPROMContentMap(const tEEPROMHeader& header, const tLayoutBlock& layout)
    : header_(header), layout_(layout) {
    const i64 needed = kFixedItemsSize + bytesOfSection(layout.inputs) + bytesOfSection(layout.outputs);
    // The size in the header just tells whether there are words; the room they take is 10 * 4 = 40
    // bytes.
    const tEEPROMPlace words{header.headerWords.address, hasHeaderWords() ? kHeaderWordCount * kWordSize : 0};
    header_.dropFalsePlaces(
        needed,
        {{0, tEEPROMHeader::kSize}, {header.layoutBlock.address, sizeof layout}, words, kTablesPlace});
}

void tMap::getLayoutDescriptor(std::span<u8> destination) const {
    const tEEPROMPlace &self = header_.selfArea, &external = header_.externalArea;
    const auto bytes = std::bit_cast<std::array<u8, kLayoutDescriptorSize>>(
        tLayoutDescriptor{static_cast<u16>(self.address), static_cast<u16>(external.address),
                          static_cast<u16>(self.size), static_cast<u16>(external.size), layout_});
    // A shorter destination gets the first bytes, and the rest of a longer one is left alone.
    std::copy_n(bytes.begin(), std::min(bytes.size(), destination.size()), destination.begin());
}

void tMap::setLayoutDescriptor(std::span<const u8> source, tStatus2& status) {
    if (source.size() < kLayoutDescriptorSize)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;
    tLayoutDescriptor descriptor;
    // Copied bytewise, because the source need not be aligned for 2-byte numbers.
    std::memcpy(&descriptor, source.data(), sizeof descriptor);
    header_.selfArea = {descriptor.selfStart, descriptor.selfSize};
    header_.externalArea = {descriptor.externalStart, descriptor.externalSize};
    layout_ = descriptor.layout;
    selectArea(kSelfCalibrationArea);
}

// Take inputs with 20 coefficients a channel, 8 of them for modes, 3 to a range entry, 4 bytes
// each. Channel 1, kind 1, mode 0 and range entry 2 give 20 + 1 + 8 + 2 * 3 = 35, so the offset is
// 16 + 35 * 4 = 156. Outputs begin after the whole input section.
tEEPROMPlace tMap::getCalibrationItem(const tCalibrationItem& item, tStatus2& status) const {
    const bool isInput = item.section == kInputSection;
    if ((!isInput && item.section != kOutputSection) ||
        item.mode > (isInput ? kLastInputMode : kLastOutputMode))
        return refuse(status);
    const tSectionLayout& section = isInput ? layout_.inputs : layout_.outputs;

    i64 coefficient = item.channel * sizeOfChannel(section) + findKind(item.kind, kCoefficientKinds, status);
    if (item.mode != 0) {
        coefficient += (item.mode - 1) * section.modeCoefficients;
    } else {
        const u32 entry = isInput ? findRange(item.range, kInputEntries, status)
                                  : findRange(item.range, kOutputEntries, status);
        coefficient += sizeOfModes(section) + entry * section.rangeCoefficients;
    }
    const i64 before = isInput ? 0 : bytesOfSection(layout_.inputs);
    return placeInArea(kFixedItemsSize + before + coefficient * section.coefficientSize,
                       section.coefficientSize, status);
}

tEEPROMPlace tMap::getFixedItem(u32 item, tStatus2& status) const {
    // The three items fill the 16 bytes of kFixedItemsSize without a gap, so a new one would move
    // the calibration items.
    switch (item) {
        case kCalibrationTimeItem: return placeInArea(0, sizeof(i64), status);
        case kCalibrationTemperatureItem: return placeInArea(8, sizeof(f32), status);
        case kReferenceVoltageItem: return placeInArea(12, sizeof(f32), status);
        default: return refuse(status);
    }
}

tEEPROMPlace tMap::getStringItem(u32 item, tStatus2& status) const {
    return header_.getStringItem(item, status);
}

// The rows are addresses in the chip, so neither the selected area nor setAreaRelative() changes
// them.
tEEPROMPlace tMap::getTableItem(u32 kind, u32 index, tStatus2& status) const {
    for (const auto& table : kTables)
        if (table.kind == kind && index < table.rows.size())
            return table.rows[index];
    return refuse(status);
}

// Has no status to report with: an index of 10 or more gives word 0. Ask hasHeaderWords() first,
// since the place has a size even when the header names no words.
tEEPROMPlace tMap::getHeaderWordItem(u32 index) const {
    return {header_.headerWords.address + (index < kHeaderWordCount ? index : 0) * kWordSize, kWordSize};
}

// Takes the status as const: it passes on an error of the searches before it and adds none itself.
tEEPROMPlace tMap::placeInArea(i64 offset, u32 size, const tStatus2& status) const {
    return place(offset + (addsAreaStart_ ? getArea(getSelectedArea()).address : 0), size, status);
}

}  // namespace nSylP100
