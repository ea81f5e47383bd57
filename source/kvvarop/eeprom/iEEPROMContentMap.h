#pragma once

#include <initializer_list>
#include <span>

#include "kvdiagp/statusHelpers.h"
#include "kvvarop/eeprom/eepromItems.h"

namespace nSylP100 {

// The first bytes of an EEPROM that describes its own layout. A place is two words, most significant byte
// first.
struct tEEPROMHeader {
    static constexpr u32 kSize = 64;

    tEEPROMHeader() = default;
    explicit tEEPROMHeader(std::span<const u8, kSize> stored);

    const tEEPROMPlace& getArea(u32 area) const {
        return area == kSelfCalibrationArea ? selfArea : externalArea;
    }
    tEEPROMPlace getStringItem(u32 item, nKvDiag100::tStatus2& status) const;

    // No checksum protects the header, so this compares its places with each other and with those that are
    // `taken`. An area or a text that overlaps another place is replaced by an empty place outside the chip;
    // if two of them overlap, both are. An area without room for `areaBytes` becomes empty.
    void dropFalsePlaces(i64 areaBytes, std::initializer_list<tEEPROMPlace> taken);

    u32 layoutFormat = 0;
    tEEPROMPlace passwords, externalArea, selfArea, userInformation;
    tEEPROMPlace layoutBlock, headerWords;  // newer boards
};

// Turns the name of an item into its place; never touches the chip. What a map does not know gives
// kStatusNoSuchItem and an empty place. Channel numbers are not checked: the chip refuses a place outside it.
class iEEPROMContentMap {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    virtual ~iEEPROMContentMap() = default;

    virtual void loadHeader(const tEEPROMHeader&) { selectArea(kSelfCalibrationArea); }
    virtual u32 getLayoutFormat() const = 0;
    virtual tByteOrder getByteOrderMode() const { return tByteOrder::kMostSignificantFirst; }

    // What a second map needs to find the items in a copy of an area; only the newer boards have one.
    virtual u32 getLayoutDescriptorSize() const { return 0; }
    virtual void getLayoutDescriptor(std::span<u8>) const {}  // as much as fits

    // Any id but that of the self-calibration area means the external one.
    void selectArea(u32 area) { selectedArea_ = area; }
    u32 getSelectedArea() const { return selectedArea_; }
    virtual tEEPROMPlace getArea(u32 area) const = 0;
    // The bytes that a copy of the area takes along.
    virtual tEEPROMPlace getAreaExtent(u32 area) const { return getArea(area); }

    // Calibration items and fixed items lie in the selected area.
    virtual tEEPROMPlace getCalibrationItem(const tCalibrationItem& item, tStatus2& status) const = 0;
    virtual tEEPROMPlace getFixedItem(u32 item, tStatus2& status) const = 0;
    virtual tEEPROMPlace getStringItem(u32 item, tStatus2& status) const = 0;
    virtual tEEPROMPlace getTableItem(u32, u32, tStatus2& status) const { return refuse(status); }

  protected:
    static tEEPROMPlace refuse(tStatus2& status);
    // A channel number from outside may lead anywhere. An address that does not fit 32 bits becomes one
    // outside the chip, and does not wrap round into it.
    static tEEPROMPlace place(i64 address, u32 size, const tStatus2& status);
    // The index of the first equal range; their count, with kStatusNoSuchItem, when there is none.
    static u32 findRange(const nSylRLP100::tScaledRange& range,
                         std::span<const nSylRLP100::tScaledRange> ranges, tStatus2& status);
    static u32 findKind(u32 kind, std::span<const tCalibrationKind> kinds, tStatus2& status);

  private:
    u32 selectedArea_ = kSelfCalibrationArea;
};

}  // namespace nSylP100
