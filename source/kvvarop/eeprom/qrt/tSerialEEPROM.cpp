#include "kvvarop/eeprom/qrt/tSerialEEPROM.h"

#include <algorithm>

#include "kvvarop/pollUntil.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

namespace {

constexpr u8 kWriteStatus = 1, kWriteData = 2, kReadData = 3, kReadStatus = 5, kEnableWrite = 6;
constexpr u32 kAddressBit8Shift = 3;  // in the instruction
constexpr u8 kIsWriting = 1, kUnprotectedStatus = 0;
constexpr u64 kWriteMilliseconds = 100;

}  // namespace

// The chip is left without protection, as it was before the driver came.
tSerialEEPROM::~tSerialEEPROM() {
    tStatus2 dropped;
    const tSerialLineGuard guard(line_, dropped);
    if (type_.isProtectedWhenClosed)
        writeStatus(kUnprotectedStatus, dropped);
    else
        waitUntilReady(dropped);
}

// ---- Opening and closing

void tSerialEEPROM::openForWrite(tStatus2& status) {
    if (status.code < 0)
        return;
    writeStatus(kUnprotectedStatus, status);
    isOpenForWrite_ = status.code >= 0;
}

void tSerialEEPROM::close(tStatus2& status) {
    isOpenForWrite_ = false;
    runMerged(status, [this](tStatus2& own) { writeStatus(type_.protectedStatus, own); });
}

void tSerialEEPROM::abandon(tStatus2& status) {
    std::ranges::replace(states_, tState::kDirty, tState::kUnknown);
    if (isOpenForWrite_)
        close(status);
}

// ---- Transfers

bool tSerialEEPROM::admits(u32 address, std::size_t count, tStatus2& status) const {
    if (address > type_.size || count > type_.size - address)
        raise(status, kStatusAddressOutsideChip);
    return status.code >= 0;
}

void tSerialEEPROM::remember(u32 address, std::span<const u8> bytes, tState state) {
    std::ranges::copy(bytes, cache_.begin() + address);
    std::fill_n(states_.begin() + address, bytes.size(), state);
}

void tSerialEEPROM::readDirect(u32 address, std::span<u8> bytes, tStatus2& status) {
    if (!admits(address, bytes.size(), status))
        return;
    readChip(address, bytes, status);
    if (type_.cachesDirectReads && status.code >= 0)
        remember(address, bytes, tState::kClean);
}

void tSerialEEPROM::writeDirect(u32 address, std::span<const u8> bytes, tStatus2& status) {
    if (!admits(address, bytes.size(), status))
        return;
    if (type_.isProtectedWhenClosed && !isOpenForWrite_)
        return raise(status, kStatusRegisterNotWritable);
    const tSerialLineGuard guard(line_, status);
    requireReady(status);
    while (!bytes.empty() && status.code >= 0) {
        const u32 count = std::min(static_cast<u32>(bytes.size()), type_.pageSize - address % type_.pageSize);
        writePage(address, bytes.first(count), status);
        address += count;
        bytes = bytes.subspan(count);
    }
}

// Each run of bytes that the cache lacks is one transfer.
void tSerialEEPROM::readCached(u32 address, std::span<u8> bytes, tStatus2& status) {
    if (!admits(address, bytes.size(), status))
        return;
    const u32 end = address + static_cast<u32>(bytes.size());
    for (u32 first = address; first < end; ++first) {
        u32 count = 0;
        while (first + count < end && states_[first + count] == tState::kUnknown)
            ++count;
        readChip(first, std::span(cache_).subspan(first, count), status);
        if (status.code < 0)
            return;
        std::fill_n(states_.begin() + first, count, tState::kClean);
    }
    std::copy_n(cache_.begin() + address, bytes.size(), bytes.begin());
}

void tSerialEEPROM::writeCached(u32 address, std::span<const u8> bytes, tStatus2& status) {
    if (admits(address, bytes.size(), status))
        remember(address, bytes, tState::kDirty);
}

void tSerialEEPROM::commit(tStatus2& status) {
    for (u32 address = 0; address < type_.size; ++address) {
        const u8 byte = cache_[address];
        if (states_[address] == tState::kDirty)
            writeDirect(address, {&byte, 1}, status);
    }
}

void tSerialEEPROM::invalidateCache(tStatus2& status) {
    if (status.code >= 0)
        states_.fill(tState::kUnknown);
}

// ---- Instructions

// A chip that stays busy is read all the same: only a write can get lost.
void tSerialEEPROM::readChip(u32 address, std::span<u8> bytes, tStatus2& status) {
    if (bytes.empty())
        return;
    const tSerialLineGuard guard(line_, status);
    waitUntilReady(status);
    exchangeAt(kReadData, address, {}, bytes, status);
}

// After a failure nobody knows what the chip holds there.
void tSerialEEPROM::writePage(u32 address, std::span<const u8> bytes, tStatus2& status) {
    exchange({&kEnableWrite, 1}, {}, {}, status);
    exchangeAt(kWriteData, address, bytes, {}, status);
    requireReady(status);
    if (status.code >= 0)
        remember(address, bytes, tState::kClean);
    else
        std::ranges::replace(std::span(states_).subspan(address, bytes.size()), tState::kClean,
                             tState::kUnknown);
}

void tSerialEEPROM::writeStatus(u8 value, tStatus2& status) {
    const tSerialLineGuard guard(line_, status);
    requireReady(status);
    if (type_.isProtectedWhenClosed)
        exchange({&kEnableWrite, 1}, {}, {}, status);
    exchange({&kWriteStatus, 1}, {&value, 1}, {}, status);
    requireReady(status);
}

bool tSerialEEPROM::waitUntilReady(tStatus2& status) {
    const auto isReady = [&] {
        u8 chipStatus = 0;
        exchange({&kReadStatus, 1}, {}, {&chipStatus, 1}, status);
        return (chipStatus & kIsWriting) == 0;
    };
    return pollUntil(isReady, kWriteMilliseconds, kMilliseconds, status);
}

void tSerialEEPROM::requireReady(tStatus2& status) {
    if (!waitUntilReady(status))
        raise(status, kStatusHardwareTimeout);
}

void tSerialEEPROM::exchangeAt(u8 instruction, u32 address, std::span<const u8> sent, std::span<u8> received,
                               tStatus2& status) {
    const u8 high = static_cast<u8>(address >> 8), low = static_cast<u8>(address);
    if (type_.addressBytes == 1)
        exchange(std::array{static_cast<u8>(instruction | high << kAddressBit8Shift), low}, sent, received,
                 status);
    else
        exchange(std::array{instruction, high, low}, sent, received, status);
}

// Exchanges one frame with the chip, which acts on a write when it is deselected.
void tSerialEEPROM::exchange(std::span<const u8> command, std::span<const u8> sent, std::span<u8> received,
                             tStatus2& status) {
    const u32 step = type_.stepDelay;
    line_.selectEEPROM(status);
    delayFor(step);
    line_.writeBytes(command.data(), bitsOf(command), step, status);
    delayFor(step);
    if (!sent.empty())
        line_.writeBytes(sent.data(), bitsOf(sent), step, status);
    line_.readBytes(received.data(), bitsOf(received), step, status);
    delayFor(step);
    line_.deselectEEPROM(status);
    delayFor(step);
}

}  // namespace nSylP100
