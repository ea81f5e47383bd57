#pragma once

#include "kvhostp/threading/tRecursiveLock.h"
#include "kvvarop/eeprom/iBaseEEPROM.h"
#include "kvvarop/eeprom/iEEPROMContentMap.h"

namespace nSylP100 {

// Whether a transfer goes to the chip at once or through its cache.
enum class tEEPROMPath { kDirect, kCached };

// The EEPROM as the rest of the driver sees it: a content map bound to a chip. Values are in host byte order;
// one whose size is not that of its item gives kStatusFieldValueTooWide. No thread sees an operation of
// another half done, because tasks load their trims while a client holds the EEPROM.
class tEEPROM {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    // Makes the driver itself the only user for a scope: kStatusHeldByOther while a client holds the EEPROM,
    // and a client that comes meanwhile waits. At its end the chip is closed, and what was not committed is
    // dropped.
    class tSoleUse {
      public:
        tSoleUse(tEEPROM& eeprom, tStatus2& status);
        ~tSoleUse();

      private:
        tEEPROM& eeprom_;
        const tRecursiveLockGuard guard_;
    };

    tEEPROM(iEEPROMContentMap& map, iBaseEEPROM& chip) : map_(map), chip_(chip) {}

    // Hands the header to the map. Leaves the chip closed.
    void load(tStatus2& status);

    // A client's reservation. Uncommitted bytes end with it, and the chip is closed.
    void beginReservation();
    void endReservation(tStatus2& status);

    void selectArea(u32 area);
    u32 getSelectedArea();
    tEEPROMPlace getArea(u32 area);
    u32 getLayoutDescriptorSize() const { return map_.getLayoutDescriptorSize(); }
    void getLayoutDescriptor(std::span<u8> destination) const { map_.getLayoutDescriptor(destination); }

    void openForRead(tStatus2& status);
    void openForWrite(tStatus2& status);
    void close(tStatus2& status);  // whatever the status holds
    void commit(tStatus2& status);
    void invalidateCache(tStatus2& status);
    // Copies the external calibration over the constants in use, and commits them.
    void copyArea(tStatus2& status);

    // The bytes are one value.
    void readBytes(tEEPROMPath path, u32 address, std::span<u8> value, tStatus2& status);
    void writeBytes(tEEPROMPath path, u32 address, std::span<const u8> value, tStatus2& status);
    // The bytes are values of one size.
    void readRecordsCached(u32 address, std::span<u8> records, u32 recordSize, tStatus2& status);

    void readCalibrationItem(tEEPROMPath path, const tCalibrationItem& item, std::span<u8> value,
                             tStatus2& status);
    void writeCalibrationItem(tEEPROMPath path, const tCalibrationItem& item, std::span<const u8> value,
                              tStatus2& status);
    // Reads from the cache. No other thread sees a change of the selected area.
    void readCalibrationItemOfArea(u32 area, const tCalibrationItem& item, std::span<u8> value,
                                   tStatus2& status);

    void readFixedItem(tEEPROMPath path, u32 item, std::span<u8> value, tStatus2& status);
    void writeFixedItem(tEEPROMPath path, u32 item, std::span<const u8> value, tStatus2& status);

    // UTF-16 units, as many as the item holds or fewer; a write fills the rest with zeros. An odd last byte
    // is left alone.
    void readStringItem(tEEPROMPath path, u32 item, std::span<u8> text, tStatus2& status);
    void writeStringItem(tEEPROMPath path, u32 item, std::span<const u8> text, tStatus2& status);

    void readTableItemCached(u32 kind, u32 index, std::span<u8> value, tStatus2& status);
    void writeTableItemCached(u32 kind, u32 index, std::span<const u8> value, tStatus2& status);

  private:
    void readItem(tEEPROMPath path, const tEEPROMPlace& place, std::span<u8> value, tStatus2& status);
    void writeItem(tEEPROMPath path, const tEEPROMPlace& place, std::span<const u8> value, tStatus2& status);
    void readStored(tEEPROMPath path, u32 address, std::span<u8> bytes, tStatus2& status);
    void writeStored(tEEPROMPath path, u32 address, std::span<const u8> bytes, tStatus2& status);
    bool storesAsGiven() const { return map_.getByteOrderMode() == tByteOrder::kAsGiven; }
    void turnText(std::span<u8> text) const;

    iEEPROMContentMap& map_;
    iBaseEEPROM& chip_;
    tRecursiveLock lock_;  // taken before the serial line's lock
    bool isReserved_ = false;
};

// The bytes of a number, for a transfer.
template <class T>
std::span<u8> bytesOf(T& value) {
    return {reinterpret_cast<u8*>(&value), sizeof value};
}
template <class T>
std::span<const u8> bytesOf(const T& value) {
    return {reinterpret_cast<const u8*>(&value), sizeof value};
}

}  // namespace nSylP100
