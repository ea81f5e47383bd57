#pragma once

#include "kvvarop/eeprom/iEEPROMContentMap.h"

namespace nSylP100 {

// The newer boards' EEPROM describes itself: the header gives the areas, the layout block the size of
// everything in them. An area holds its fixed items, then a block for each input, then one for each output.
class tTarselSylvarEEPROMContentMap final : public iEEPROMContentMap {
  public:
    // A channel's block: its mode entries, then its range entries.
    struct tSectionLayout {
        u8 channels = 0;
        u8 modeEntries = 0, modeCoefficients = 0;
        u8 rangeEntries = 0, rangeCoefficients = 0;
        u8 coefficientSize = 0;
    };
    struct tLayoutBlock {  // as stored
        tSectionLayout inputs, outputs;
    };
    static constexpr u32 kLayoutDescriptorSize = 20;
    static constexpr u32 kFixedItemsSize = 16;
    static constexpr u32 kHeaderWordCount = 10;

    // Knows no layout: both areas are empty.
    tTarselSylvarEEPROMContentMap() = default;
    // An area is empty too if it has no room for the layout, or overlaps something else.
    tTarselSylvarEEPROMContentMap(const tEEPROMHeader& header, const tLayoutBlock& layout);

    void loadHeader(const tEEPROMHeader&) override {}  // the constructor has taken the header
    u32 getLayoutFormat() const override { return header_.layoutFormat; }

    u32 getLayoutDescriptorSize() const override { return kLayoutDescriptorSize; }
    void getLayoutDescriptor(std::span<u8> destination) const override;
    // Takes the first bytes of the source, kStatusInconsistent when they are too few, and selects the
    // self-calibration area.
    void setLayoutDescriptor(std::span<const u8> source, tStatus2& status);
    // False: calibration items and fixed items are offsets into a copy of the area, not addresses.
    void setAreaRelative(bool addsAreaStart) { addsAreaStart_ = addsAreaStart; }

    tEEPROMPlace getArea(u32 area) const override { return header_.getArea(area); }
    tEEPROMPlace getCalibrationItem(const tCalibrationItem& item, tStatus2& status) const override;
    tEEPROMPlace getFixedItem(u32 item, tStatus2& status) const override;
    tEEPROMPlace getStringItem(u32 item, tStatus2& status) const override;
    tEEPROMPlace getTableItem(u32 kind, u32 index, tStatus2& status) const override;

    // The constants for the board's own registers.
    bool hasHeaderWords() const { return header_.headerWords.size != 0; }
    tEEPROMPlace getHeaderWordItem(u32 index) const;

  private:
    tEEPROMPlace placeInArea(i64 offset, u32 size, const tStatus2& status) const;

    tEEPROMHeader header_;
    tLayoutBlock layout_;
    bool addsAreaStart_ = true;
};

}  // namespace nSylP100
