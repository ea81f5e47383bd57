#pragma once

#include <span>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/threading/tRecursiveLock.h"

namespace nSylP100 {

// Waits without giving up the processor.
void delayFor(u64 nanoseconds);

inline u32 bitsOf(std::span<const u8> bytes) {
    return 8 * static_cast<u32>(bytes.size());
}

// The bit at this position, counted from bit 7 of the first byte.
inline bool bitAt(const u8* bytes, u32 position) {
    return (bytes[position / 8] >> (7 - position % 8) & 1) != 0;
}

// The one serial line of an older board, on which the driver moves every bit itself: EEPROM, trimming and
// trigger DACs, thermometer and PLL. It knows nothing of them; each holds the line for a whole transaction.
// A delay is the nanoseconds of one clock phase. Devices take a bit at the rising clock.
class tBaseSerialCommand {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    virtual ~tBaseSerialCommand() = default;

    // Takes the line, however long that lasts. With an error in the status it answers false and takes
    // nothing. tSerialLineGuard takes the line and gives it back.
    bool acquireBus(tStatus2& status);
    void releaseBus();

    virtual void selectEEPROM(tStatus2& status) = 0;
    virtual void deselectEEPROM(tStatus2& status) = 0;
    virtual void selectDevice(u32 deviceLine, tStatus2& status) = 0;  // 0 to 4
    virtual void deselectDevices(tStatus2& status) = 0;
    void strobeDevice(u32 deviceLine, tStatus2& status);  // loads the word that was shifted in before
    virtual void setClockHigh(u32 delay, tStatus2& status) = 0;
    virtual void setClockLow(u32 delay, tStatus2& status) = 0;

    virtual void writeBitsMSBFirst(u32 bitCount, u16 word, u32 delay, tStatus2& status) = 0;
    virtual void writeBitsLSBFirst(u32 bitCount, u16 word, u32 delay, tStatus2& status) = 0;
    // The first begins with bit 7 of the first byte; the second sends the same bits, the last one first.
    virtual void writeBytes(const u8* bytes, u32 bitCount, u32 delay, tStatus2& status) = 0;
    virtual void writeBytesReversed(const u8* bytes, u32 bitCount, u32 delay, tStatus2& status) = 0;

    virtual u16 readBits(u32 bitCount, tStatus2& status) = 0;          // most significant first
    virtual bool readBitAfterClock(u32 delay, tStatus2& status) = 0;   // for the EEPROM
    virtual bool readBitBeforeClock(u32 delay, tStatus2& status) = 0;  // for the thermometer
    // Whole bytes, from bit 7 of the first on.
    void readBytes(u8* bytes, u32 bitCount, u32 delay, tStatus2& status);
    void readBytesBeforeClock(u8* bytes, u32 bitCount, u32 delay, tStatus2& status);

  private:
    using tBitReader = bool (tBaseSerialCommand::*)(u32, tStatus2&);
    void collect(tBitReader readBit, std::span<u8> bytes, u32 delay, tStatus2& status);

    tRecursiveLock lock_;
};

// Holds the line for a scope, and gives back only what it took.
class tSerialLineGuard {
  public:
    tSerialLineGuard(tBaseSerialCommand& line, nKvDiag100::tStatus2& status)
        : line_(line.acquireBus(status) ? &line : nullptr) {}
    ~tSerialLineGuard() {
        if (line_ != nullptr)
            line_->releaseBus();
    }
    tSerialLineGuard(const tSerialLineGuard&) = delete;
    tSerialLineGuard& operator=(const tSerialLineGuard&) = delete;

  private:
    tBaseSerialCommand* const line_;
};

}  // namespace nSylP100
