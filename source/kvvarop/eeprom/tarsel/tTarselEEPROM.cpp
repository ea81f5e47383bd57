/*
 * Reads and programs an EEPROM that shows up in a window of the ASIC once the bus interface is set
 * for it. The constructor copies the chip into an image. Cached calls work on that image alone,
 * and a cached write leaves its bytes pending until program() has put them on the chip. Opening
 * saves three bus interface registers and changes them, closing puts them back, and the mode in
 * between decides whether direct writes, commits and refreshes are admitted. A wait for the chip
 * hands the registers back for its duration.
 */
#include "kvvarop/eeprom/tarsel/tTarselEEPROM.h"

#include <algorithm>

#include "kvhostp/iThread.h"
#include "kvvarop/eeprom/iEEPROMContentMap.h"

namespace nSylP100 {

using nKvChip100::tMemMappedAddressSpace;
using nKvDiag100::tStatus2;

namespace {

struct tSpace {
    u32 selector0, selector1;
};
constexpr tSpace kBusInterfaceSpace{1, 2}, kWindowSpace{1, 3}, kSwitchSpace{3, 1};

// The bus interface shows the EEPROM in place of what its windows usually show.
constexpr u32 kWindowMap = 0xC0, kSecondWindowMap = 0xC4, kWindowControl = 0xF4, kWindowAddress = 0x314;
constexpr u32 kSecondWindowOn = 0x8A;
constexpr u32 kWindowSwitch = 0x30, kWindowOpen = 0xF, kWindowClosed = 0;

// What stands in the window: the register for the write key, and the bytes of the chip.
constexpr u32 kWriteKeyRegister = 0x82, kWriteKey = 0xB3A6;
constexpr u32 kFirstByte = 0x400;
constexpr u32 kSizeWordAddress = 6;  // the one number that is stored low byte first

constexpr u32 kIsProgramming = 1;
constexpr u32 kProgrammingMilliseconds = 51;

tMemMappedAddressSpace mapSpace(iBus& bus, const tSpace& space, tStatus2& status) {
    return {bus, space.selector0, space.selector1, 0, 0, &status};
}

}  // namespace

// The chip stores its own size. When that cannot be true, as in a blank chip, the size of the window counts,
// so that the chip can be programmed.
tTarselEEPROM::tTarselEEPROM(nSylRLP100::nTarsel::tTarsel& map, bool isSimulated, tStatus2& status)
    : map_(map),
      isSimulated_(isSimulated),
      registers_(mapSpace(*map.getBus(), kBusInterfaceSpace, status)),
      window_(mapSpace(*map.getBus(), kWindowSpace, status)),
      switch_(mapSpace(*map.getBus(), kSwitchSpace, status)) {
    if (isSimulated_)
        return;
    openForRead(status);
    // The size must be known before the loop, which copies that many bytes. A stored 0xFFFF is
    // above 1024, so size_ keeps its initial 1024 and the whole window is copied.
    const u32 storedSize = window_.read16(kFirstByte + kSizeWordAddress, &status);
    if (storedSize >= tEEPROMHeader::kSize && storedSize <= kWindowSize)
        size_ = storedSize;
    for (u32 address = 0; address < size_; ++address)
        refresh(address, status);
    close(status);
}

tTarselEEPROM::~tTarselEEPROM() {
    // Comes before the unmapping, since close() may still write through all three spaces. Bytes
    // not committed by now are lost with the image.
    nKvDiag100::runDropped([this](tStatus2& own) { close(own); });
    switch_.unmap();
    window_.unmap();
    registers_.unmap();
}

// ---- Opening and closing

void tTarselEEPROM::openForRead(tStatus2& status) {
    // A chip open for writing stays in that mode: it can be read directly, but invalidateCache()
    // refuses it.
    if (status.code < 0 || mode_ != tMode::kClosed)
        return;
    // Set before the first access, because close() does nothing in kClosed and so could not undo a
    // half-done opening.
    mode_ = tMode::kRead;
    prepareAccess(status);
    switch_.write32(kWindowSwitch, kWindowOpen, &status);
    undoOnError(status, [this](tStatus2& own) { close(own); });
}

void tTarselEEPROM::openForWrite(tStatus2& status) {
    if (status.code < 0 || mode_ == tMode::kWrite)
        return;
    // Puts the usual values back before they are saved again. Otherwise prepareAccess() would save
    // its own settings, such as 0 for kWindowMap, and close() would leave those in force.
    if (mode_ == tMode::kRead)
        restoreAccess(status);
    mode_ = tMode::kWrite;
    // The key is written while the windows show their usual content: before prepareAccess() here,
    // after restoreAccess() in close().
    window_.write16(kWriteKeyRegister, kWriteKey, &status);
    prepareAccess(status);
    switch_.write32(kWindowSwitch, kWindowOpen, &status);
    undoOnError(status, [this](tStatus2& own) { close(own); });
}

void tTarselEEPROM::close(tStatus2& status) {
    const tMode was = std::exchange(mode_, tMode::kClosed);
    if (was == tMode::kClosed)
        return;
    // Uses a status of its own, so that an error the caller already has does not keep the
    // registers from being put back.
    runMerged(status, [&](tStatus2& own) {
        restoreAccess(own);
        if (was == tMode::kWrite)
            window_.write16(kWriteKeyRegister, 0, &own);
        switch_.write32(kWindowSwitch, kWindowClosed, &own);
    });
}

// Restores the image from memory and not from the chip, whose window would take the place of registers that a
// running task uses.
void tTarselEEPROM::abandon(tStatus2& status) {
    close(status);
    // A byte that is 0x12 on the chip and 0x34 in the cache is 0x12 again after this.
    for (u32 address = 0; address < size_; ++address)
        if (pending_[address])
            image_[address] = stored_[address];
    pending_.reset();
}

// There is one saved value per register, so a second call needs a restoreAccess() before it.
void tTarselEEPROM::prepareAccess(tStatus2& status) {
    if (status.code < 0)
        return;
    savedWindowMap_ = registers_.read32(kWindowMap, &status);
    registers_.write32(kWindowMap, 0, &status);
    savedSecondWindowMap_ = registers_.read32(kSecondWindowMap, &status);
    registers_.write32(kSecondWindowMap, registers_.read32(kWindowAddress, &status) | kSecondWindowOn,
                       &status);
    savedWindowControl_ = registers_.read32(kWindowControl, &status);
    registers_.write32(kWindowControl, 0, &status);
    map_.synchronize(&status);
}

void tTarselEEPROM::restoreAccess(tStatus2& status) {
    registers_.write32(kSecondWindowMap, savedSecondWindowMap_, &status);
    registers_.write32(kWindowMap, savedWindowMap_, &status);
    registers_.write32(kWindowControl, savedWindowControl_, &status);
    map_.synchronize(&status);
}

// ---- Transfers

bool tTarselEEPROM::admits(u32 address, std::size_t count, i32 refusal, tStatus2& status) const {
    // Subtracts instead of adding, so that a huge count cannot wrap around. With a size of 1024,
    // address 1020 admits 4 bytes and refuses 5, and address 1024 admits just an empty transfer.
    if (address > size_ || count > size_ - address)
        raise(status, refusal);
    return status.code >= 0;
}

void tTarselEEPROM::readDirect(u32 address, std::span<u8> bytes, tStatus2& status) {
    if (!admits(address, bytes.size(), kStatusReadBeyondEnd, status))
        return;
    if (isSimulated_) {
        std::ranges::fill(bytes, 0);
        return;
    }
    // An uncommitted byte is fetched from the chip, which also gives up its cached value. The
    // others come from the image, so a range without pending bytes can be read while the chip is
    // closed.
    for (u32 at = address; at < address + bytes.size(); ++at) {
        if (pending_[at] && mode_ == tMode::kClosed)
            return raise(status, kStatusRegisterNotReadable);
        if (pending_[at])
            refresh(at, status);
    }
    readCached(address, bytes, status);
}

void tTarselEEPROM::writeDirect(u32 address, std::span<const u8> bytes, tStatus2& status) {
    if (!admits(address, bytes.size(), kStatusWriteBeyondEnd, status) || isSimulated_)
        return;
    if (mode_ != tMode::kWrite)
        return raise(status, kStatusRegisterNotWritable);
    for (const u8& byte : bytes) {
        // An equal byte still has to be programmed when it is pending, because then the chip may
        // not have it. After an error the later bytes are neither cached nor programmed.
        if (image_[address] != byte || pending_[address]) {
            writeCached(address, {&byte, 1}, status);
            program(address, status);
        }
        ++address;
    }
}

void tTarselEEPROM::readCached(u32 address, std::span<u8> bytes, tStatus2& status) {
    if (admits(address, bytes.size(), kStatusReadBeyondEnd, status))
        std::copy_n(image_.begin() + address, bytes.size(), bytes.begin());
}

void tTarselEEPROM::writeCached(u32 address, std::span<const u8> bytes, tStatus2& status) {
    if (!admits(address, bytes.size(), kStatusWriteBeyondEnd, status))
        return;
    for (const u8 byte : bytes) {
        image_[address] = byte;
        pending_.set(address++);
    }
}

void tTarselEEPROM::commit(tStatus2& status) {
    // No return is needed, as program() does nothing on a failed status. If a byte fails midway,
    // it and the later pending ones stay pending, and another commit takes them up.
    if (mode_ != tMode::kWrite)
        raise(status, kStatusRegisterNotWritable);
    for (u32 address = 0; address < size_; ++address)
        if (pending_[address])
            program(address, status);
}

void tTarselEEPROM::invalidateCache(tStatus2& status) {
    if (mode_ != tMode::kRead)
        raise(status, kStatusRegisterNotReadable);
    for (u32 address = 0; address < size_; ++address)
        if (pending_[address])
            refresh(address, status);
}

// ---- One byte of the chip

void tTarselEEPROM::refresh(u32 address, tStatus2& status) {
    const u8 byte = window_.read8(kFirstByte + address, &status);
    // A failed read leaves the image and the pending mark as they were.
    if (status.code < 0)
        return;
    image_[address] = stored_[address] = byte;
    pending_.reset(address);
}

// A chip that is still busy would drop the byte without a sign.
void tTarselEEPROM::program(u32 address, tStatus2& status) {
    if (mayBeBusy_)
        waitUntilReady(status);
    if (status.code < 0)
        return;
    window_.write8(kFirstByte + address, image_[address], &status);
    waitUntilReady(status);
    if (status.code >= 0) {
        stored_[address] = image_[address];
        pending_.reset(address);
    } else {  // the chip may have taken it, kept the old one, or neither
        // Asks the chip, so that abandon() can go back to what it holds. The byte stays pending,
        // and the read has its own status because the caller's has already failed.
        nKvDiag100::runDropped(
            [&](tStatus2& own) { stored_[address] = window_.read8(kFirstByte + address, &own); });
    }
}

// While it waits, the bus interface is as its other users know it.
void tTarselEEPROM::waitUntilReady(tStatus2& status) {
    if (status.code < 0 || isSimulated_)
        return;
    const auto isBusy = [&] {
        return (map_.readRegister(nSylRLP100::nTarsel::kEEPROMStatus, &status) & kIsProgramming) != 0;
    };
    restoreAccess(status);
    // Asks before each sleep and once after the last, so 51 sleeps allow 52 questions. A chip
    // found ready at the last one is no timeout.
    for (u32 slept = 0; (mayBeBusy_ = isBusy()) && slept < kProgrammingMilliseconds; ++slept)
        tThreadUtility::sleep(1);
    if (mayBeBusy_)
        raise(status, kStatusHardwareTimeout);
    // Saves the registers afresh, so that close() puts back what others wrote to them during the
    // wait. A timeout must not prevent this, since mode_ still says the chip is open.
    runMerged(status, [this](tStatus2& own) { prepareAccess(own); });
}

}  // namespace nSylP100
