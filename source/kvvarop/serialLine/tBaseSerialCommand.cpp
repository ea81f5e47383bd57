/*
 * Holds the parts of the serial line that need no registers: the lock, the spinning delay and the
 * assembly of whole bytes from single bits, which a derived class reads.
 */
#include "kvvarop/serialLine/tBaseSerialCommand.h"

#include "kvhostp/timebase.h"

namespace nSylP100 {

void delayFor(u64 nanoseconds) {
    tTimerTimeWasterSpin().sleep(nanoseconds);
}

bool tBaseSerialCommand::acquireBus(tStatus2& status) {
    return status.code >= 0 && lock_.take(tPlatformClock::kNever);
}

void tBaseSerialCommand::releaseBus() {
    lock_.giveBack();
}

void tBaseSerialCommand::strobeDevice(u32 deviceLine, tStatus2& status) {
    selectDevice(deviceLine, status);
    deselectDevices(status);
}

void tBaseSerialCommand::readBytes(u8* bytes, u32 bitCount, u32 delay, tStatus2& status) {
    // Only whole bytes are read: a count of 20 fills two bytes, and the last four bits are not
    // clocked.
    collect(&tBaseSerialCommand::readBitAfterClock, {bytes, bitCount / 8}, delay, status);
}

void tBaseSerialCommand::readBytesBeforeClock(u8* bytes, u32 bitCount, u32 delay, tStatus2& status) {
    collect(&tBaseSerialCommand::readBitBeforeClock, {bytes, bitCount / 8}, delay, status);
}

void tBaseSerialCommand::collect(tBitReader readBit, std::span<u8> bytes, u32 delay, tStatus2& status) {
    if (status.code < 0)
        return;
    // Eight shifts push out a byte's old content, so the buffer needs no clearing.
    for (u8& byte : bytes)
        for (u32 bit = 0; bit < 8; ++bit)
            byte = static_cast<u8>(byte << 1 | (this->*readBit)(delay, status));
}

}  // namespace nSylP100
