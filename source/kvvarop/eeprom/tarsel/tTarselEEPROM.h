#pragma once

#include <array>
#include <bitset>

#include "kvvarop/eeprom/iBaseEEPROM.h"
#include "kvvarorlp/registers/tTarsel.h"

namespace nSylP100 {

// The EEPROM of the newer boards, behind a window of the ASIC. All of it is read once, into an image that
// answers the reads; only an uncommitted byte is asked of the chip again.
class tTarselEEPROM final : public iBaseEEPROM {
  public:
    // A simulated device has an image of zeros and ignores direct writes.
    tTarselEEPROM(nSylRLP100::nTarsel::tTarsel& map, bool isSimulated, tStatus2& status);
    ~tTarselEEPROM() override;
    tTarselEEPROM(const tTarselEEPROM&) = delete;
    tTarselEEPROM& operator=(const tTarselEEPROM&) = delete;

    u32 getSize() const { return size_; }

    void openForRead(tStatus2& status) override;
    void openForWrite(tStatus2& status) override;
    void close(tStatus2& status) override;

    void readDirect(u32 address, std::span<u8> bytes, tStatus2& status) override;
    void writeDirect(u32 address, std::span<const u8> bytes, tStatus2& status) override;
    void readCached(u32 address, std::span<u8> bytes, tStatus2& status) override;
    void writeCached(u32 address, std::span<const u8> bytes, tStatus2& status) override;
    void commit(tStatus2& status) override;           // while open for writing
    void invalidateCache(tStatus2& status) override;  // while open for reading
    void abandon(tStatus2& status) override;

  private:
    static constexpr u32 kWindowSize = 1024;
    enum class tMode { kRead, kWrite, kClosed };

    bool admits(u32 address, std::size_t count, i32 refusal, tStatus2& status) const;
    void refresh(u32 address, tStatus2& status);
    void program(u32 address, tStatus2& status);
    void waitUntilReady(tStatus2& status);
    void prepareAccess(tStatus2& status);
    void restoreAccess(tStatus2& status);

    nSylRLP100::nTarsel::tTarsel& map_;
    const bool isSimulated_;
    nKvChip100::tMemMappedAddressSpace registers_, window_, switch_;
    tMode mode_ = tMode::kClosed;
    u32 savedWindowMap_ = 0, savedSecondWindowMap_ = 0, savedWindowControl_ = 0;
    bool mayBeBusy_ = false;  // the last wait ended before the chip was ready

    u32 size_ = kWindowSize;
    std::array<u8, kWindowSize> image_{}, stored_{};  // as clients see it, and as the chip has it
    std::bitset<kWindowSize> pending_;                // uncommitted in the image
};

}  // namespace nSylP100
