#include "kvvarop/eeprom/tEEPROM.h"

#include <algorithm>
#include <array>
#include <bit>
#include <vector>

#include "kvhostp/hostMemory.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

static_assert(std::endian::native == std::endian::little, "values are turned round, not converted");

namespace {

void reverseEach(std::span<u8> records, std::size_t recordSize) {
    for (; recordSize != 0 && records.size() >= recordSize; records = records.subspan(recordSize))
        std::ranges::reverse(records.first(recordSize));
}

std::size_t inWholeUnits(std::size_t bytes) {
    return bytes - bytes % sizeof(char16_t);
}

}  // namespace

// ---- Who uses it

tEEPROM::tSoleUse::tSoleUse(tEEPROM& eeprom, tStatus2& status) : eeprom_(eeprom), guard_(eeprom.lock_) {
    if (eeprom.isReserved_)
        raise(status, kStatusHeldByOther);
}

tEEPROM::tSoleUse::~tSoleUse() {
    if (!eeprom_.isReserved_)
        nKvDiag100::runDropped([this](tStatus2& own) { eeprom_.chip_.abandon(own); });
}

void tEEPROM::beginReservation() {
    const tRecursiveLockGuard guard(lock_);
    isReserved_ = true;
}

void tEEPROM::endReservation(tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    chip_.abandon(status);
    isReserved_ = false;
}

// ---- The map

void tEEPROM::load(tStatus2& status) {
    if (status.code < 0)
        return;
    const tRecursiveLockGuard guard(lock_);
    std::array<u8, tEEPROMHeader::kSize> header{};
    chip_.openForRead(status);
    chip_.readDirect(0, header, status);
    chip_.close(status);
    if (status.code >= 0)
        map_.loadHeader(tEEPROMHeader(header));
}

void tEEPROM::selectArea(u32 area) {
    const tRecursiveLockGuard guard(lock_);
    map_.selectArea(area);
}

u32 tEEPROM::getSelectedArea() {
    const tRecursiveLockGuard guard(lock_);
    return map_.getSelectedArea();
}

tEEPROMPlace tEEPROM::getArea(u32 area) {
    const tRecursiveLockGuard guard(lock_);
    return map_.getArea(area);
}

// ---- The chip

void tEEPROM::openForRead(tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    chip_.openForRead(status);
}

void tEEPROM::openForWrite(tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    chip_.openForWrite(status);
}

void tEEPROM::close(tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    chip_.close(status);
}

void tEEPROM::commit(tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    chip_.commit(status);
}

void tEEPROM::invalidateCache(tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    chip_.invalidateCache(status);
}

// Refuses the copy when a damaged header gives an empty source, or one that is larger than the destination.
void tEEPROM::copyArea(tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    const tEEPROMPlace source = map_.getAreaExtent(kExternalCalibrationArea);
    const tEEPROMPlace destination = map_.getAreaExtent(kSelfCalibrationArea);
    if (source.size == 0 || source.size > destination.size)
        raise(status, kStatusInconsistent);
    std::vector<u8> bytes;
    tryAllocate(&status.code, [&] { bytes.resize(source.size); });
    chip_.readDirect(source.address, bytes, status);
    chip_.writeCached(destination.address, bytes, status);
    chip_.commit(status);
}

void tEEPROM::readStored(tEEPROMPath path, u32 address, std::span<u8> bytes, tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    if (path == tEEPROMPath::kDirect)
        chip_.readDirect(address, bytes, status);
    else
        chip_.readCached(address, bytes, status);
}

void tEEPROM::writeStored(tEEPROMPath path, u32 address, std::span<const u8> bytes, tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    if (path == tEEPROMPath::kDirect)
        chip_.writeDirect(address, bytes, status);
    else
        chip_.writeCached(address, bytes, status);
}

// ---- Values

void tEEPROM::readBytes(tEEPROMPath path, u32 address, std::span<u8> value, tStatus2& status) {
    readStored(path, address, value, status);
    if (status.code >= 0 && !storesAsGiven())
        std::ranges::reverse(value);
}

void tEEPROM::writeBytes(tEEPROMPath path, u32 address, std::span<const u8> value, tStatus2& status) {
    if (storesAsGiven())
        return writeStored(path, address, value, status);
    std::vector<u8> stored;
    tryAllocate(&status.code, [&] { stored.assign(value.rbegin(), value.rend()); });
    writeStored(path, address, stored, status);
}

void tEEPROM::readRecordsCached(u32 address, std::span<u8> records, u32 recordSize, tStatus2& status) {
    if (records.empty())
        return;
    readStored(tEEPROMPath::kCached, address, records, status);
    if (status.code >= 0 && !storesAsGiven())
        reverseEach(records, recordSize);
}

// ---- Items

void tEEPROM::readItem(tEEPROMPath path, const tEEPROMPlace& place, std::span<u8> value, tStatus2& status) {
    if (value.size() != place.size)
        raise(status, kStatusFieldValueTooWide);
    readBytes(path, place.address, value, status);
}

void tEEPROM::writeItem(tEEPROMPath path, const tEEPROMPlace& place, std::span<const u8> value,
                        tStatus2& status) {
    if (value.size() != place.size)
        raise(status, kStatusFieldValueTooWide);
    writeBytes(path, place.address, value, status);
}

void tEEPROM::readCalibrationItem(tEEPROMPath path, const tCalibrationItem& item, std::span<u8> value,
                                  tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    readItem(path, map_.getCalibrationItem(item, status), value, status);
}

void tEEPROM::writeCalibrationItem(tEEPROMPath path, const tCalibrationItem& item, std::span<const u8> value,
                                   tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    writeItem(path, map_.getCalibrationItem(item, status), value, status);
}

void tEEPROM::readCalibrationItemOfArea(u32 area, const tCalibrationItem& item, std::span<u8> value,
                                        tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    const u32 selected = map_.getSelectedArea();
    map_.selectArea(area);
    readCalibrationItem(tEEPROMPath::kCached, item, value, status);
    map_.selectArea(selected);
}

void tEEPROM::readFixedItem(tEEPROMPath path, u32 item, std::span<u8> value, tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    readItem(path, map_.getFixedItem(item, status), value, status);
}

void tEEPROM::writeFixedItem(tEEPROMPath path, u32 item, std::span<const u8> value, tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    writeItem(path, map_.getFixedItem(item, status), value, status);
}

void tEEPROM::readTableItemCached(u32 kind, u32 index, std::span<u8> value, tStatus2& status) {
    readItem(tEEPROMPath::kCached, map_.getTableItem(kind, index, status), value, status);
}

void tEEPROM::writeTableItemCached(u32 kind, u32 index, std::span<const u8> value, tStatus2& status) {
    writeItem(tEEPROMPath::kCached, map_.getTableItem(kind, index, status), value, status);
}

// ---- Strings

// Turns a text from the caller's byte order into that of the chip, or back. A unit is always stored most
// significant byte first. In a chip that stores numbers as given, the text runs downward from the top of its
// item.
void tEEPROM::turnText(std::span<u8> text) const {
    reverseEach(text, storesAsGiven() ? text.size() : sizeof(char16_t));
}

void tEEPROM::readStringItem(tEEPROMPath path, u32 item, std::span<u8> text, tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    const tEEPROMPlace place = map_.getStringItem(item, status);
    if (text.size() > place.size)
        raise(status, kStatusFieldValueTooWide);
    text = text.first(inWholeUnits(text.size()));
    const u32 skipped = storesAsGiven() ? place.size - static_cast<u32>(text.size()) : 0;
    readStored(path, place.address + skipped, text, status);
    if (status.code >= 0)
        turnText(text);
}

void tEEPROM::writeStringItem(tEEPROMPath path, u32 item, std::span<const u8> text, tStatus2& status) {
    const tRecursiveLockGuard guard(lock_);
    const tEEPROMPlace place = map_.getStringItem(item, status);
    if (text.size() > place.size)
        raise(status, kStatusFieldValueTooWide);
    std::vector<u8> stored;
    if (!tryAllocate(&status.code, [&] { stored.resize(inWholeUnits(place.size)); }))
        return;
    std::copy_n(text.begin(), inWholeUnits(text.size()), stored.begin());
    turnText(stored);
    writeStored(path, place.address, stored, status);
}

}  // namespace nSylP100
