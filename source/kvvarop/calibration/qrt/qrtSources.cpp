/*
 * Drives the calibration and trigger references of the older boards and reads their thermometer.
 * The references turn a value into one or two writes. The thermometer sends each of its commands
 * through exchange, which does not lock the serial line itself: the constructor and readRaw hold
 * the guard over their whole sequence, and a new caller must do the same.
 */
#include "kvvarop/calibration/qrt/qrtSources.h"

#include "kvvarop/pollUntil.h"

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using nKvDiag100::tStatus2;

void tTriggerDAC::setValue(u32 value, tStatus2& status) {
    // lastValue_ starts at 0xFFFF, beyond the 8 bits of an AD8804, so the first real code from 0
    // to 255 is sent. A value is remembered only after a write without error; a failed one is
    // tried again.
    if (value == lastValue_)
        return;
    output_.write(value, status);
    if (status.code >= 0)
        lastValue_ = static_cast<u16>(value);
}

void tR77xCalPwm::setValue(u32 value, tStatus2& status) {
    // The value 0x00300010 gives a high time of 0x0010 and a low time of 0x0030.
    map_.writeRegister(kPWMHighTime, static_cast<u16>(value), &status);
    map_.writeRegister(kPWMLowTime, value >> 16, &status);
}

void tR7xxNoPellumCalRefVoltage::setValue(u32 value, tStatus2& status) {
    map_.writeRegister(kReferenceVoltage, value, &status);
}

// ---- The thermometer

namespace {

constexpr u32 kSensorLine = 2;
constexpr u8 kWriteConfiguration = 0x0C, kReadTemperature = 0xAA, kReadConfiguration = 0xAC,
             kStartConversions = 0xEE;
constexpr u8 kModeBits = 0x03, kFreeRunning = 0x02, kIsMemoryBusy = 0x10;
constexpr u32 kTemperatureBits = 9;
constexpr u64 kMemoryMilliseconds = 100;

// Nanoseconds.
constexpr u32 kPhase = 500, kPollPhase = 300, kAfterSelect = 100, kBeforeAnswer = 300, kAfterDeselect = 125;

}  // namespace

// The configuration is kept in the sensor's own EEPROM, so it is written only when it is wrong. If that
// memory stays busy, the board comes up all the same.
tDS1620TemperatureSensor::tDS1620TemperatureSensor(tBaseSerialCommand& line, tStatus2& status) : line_(line) {
    const tSerialLineGuard guard(line_, status);
    // Only the two mode bits are compared: 0x8A has the mode 2 and is left alone, 0x8B has the
    // mode 3 and is rewritten. Once the status holds an error, the configuration reads as 0, but
    // exchange then sends nothing.
    if ((readConfiguration(kPhase, status) & kModeBits) != kFreeRunning) {
        exchange(kWriteConfiguration, kPhase, {&kFreeRunning, 1}, {}, status);
        pollUntil([&] { return (readConfiguration(kPollPhase, status) & kIsMemoryBusy) == 0; },
                  kMemoryMilliseconds, kMilliseconds, status);
        readConfiguration(kPhase, status);
    }
    exchange(kStartConversions, kPhase, {}, {}, status);
}

// The bits come least significant first.
bool tDS1620TemperatureSensor::readRaw(u32& value, tStatus2& status) {
    const tSerialLineGuard guard(line_, status);
    std::array<u8, 2> received{};
    exchange(kReadTemperature, kPhase, {}, received, status);
    if (status.code < 0)
        return false;
    // Reached only after a good exchange, so a failed one leaves the caller's value untouched.
    // With bits 1, 4 and 5 set the result is 2 + 16 + 32 = 50, which is 25 degrees; 0x1FF is half
    // a degree below zero.
    value = 0;
    for (u32 bit = 0; bit < kTemperatureBits; ++bit)
        value |= u32{bitAt(received.data(), bit)} << bit;
    return true;
}

u8 tDS1620TemperatureSensor::readConfiguration(u32 commandDelay, tStatus2& status) {
    u8 configuration = 0;
    exchange(kReadConfiguration, commandDelay, {}, {&configuration, 1}, status);
    return configuration;
}

void tDS1620TemperatureSensor::exchange(u8 command, u32 commandDelay, std::span<const u8> sent,
                                        std::span<u8> received, tStatus2& status) {
    // The status is checked only here. If a later step fails, the sequence still runs on to
    // deselectDevices, so the sensor is not left selected.
    if (status.code < 0)
        return;
    line_.selectDevice(kSensorLine, status);
    delayFor(kAfterSelect);
    line_.writeBytesReversed(&command, bitsOf({&command, 1}), commandDelay, status);
    if (!sent.empty())
        line_.writeBytes(sent.data(), bitsOf(sent), kPhase, status);
    if (!received.empty())
        delayFor(kBeforeAnswer);
    line_.readBytesBeforeClock(received.data(), bitsOf(received), kPhase, status);
    line_.deselectDevices(status);
    delayFor(kAfterDeselect);
}

}  // namespace nSylP100
