/*
 * Gives tests their handle on a simulated board and sorts the driver's register accesses. Methods
 * for tests first obtain a guard, from change() if they alter the board and from look() if they
 * ask it something, and then pass the call on to the analog model, the signals or the EEPROM
 * cells. Register accesses go to the derived board; what it does not know is noted with its time,
 * for a test to collect.
 */
#include "simulation/tBoard.h"

#include <utility>

#include "simulation/qrt/tQRTBoard.h"
#include "simulation/tarsel/tTarselBoard.h"

namespace nSimulation {

// The record decides on the class, and the caller owns the board. The record is in a static table,
// so the reference that the board keeps stays valid.
std::unique_ptr<tBoard> tBoard::create(tModel model, u32 productID) {
    const tModelRecord& record = getModel(model);
    if (record.isOlder())
        return std::make_unique<tQRTBoard>(record, productID);
    return std::make_unique<tTarselBoard>(record, productID);
}

tBoard::tBoard(const tModelRecord& model) : model_(model), analog_(model, chance_), signals_(*this, now_) {}

void tBoard::setInput(u32 channel, f64 volts) {
    // The guard needs a name: it then lasts until the method returns, while an unnamed temporary
    // would be gone before the next line. The same holds for the other methods here.
    auto changing = change();
    analog_.setInput(channel, volts);
}

void tBoard::setInput(u32 channel, std::function<f64(u64 time)> volts) {
    auto changing = change();
    analog_.setInput(channel, std::move(volts));
}

void tBoard::setInputError(u32 channel, f64 gain, f64 offset) {
    auto changing = change();
    analog_.setInputError(channel, gain, offset);
}

void tBoard::setRangeError(u32 channel, f64 rangeEnd, f64 gain, f64 offset) {
    auto changing = change();
    analog_.setRangeError(channel, rangeEnd, gain, offset);
}

void tBoard::setBow(u32 channel, f64 codes) {
    auto changing = change();
    analog_.setBow(channel, codes);
}

void tBoard::setOutputError(u32 channel, f64 gain, f64 offset) {
    auto changing = change();
    analog_.setOutputError(channel, gain, offset);
}

void tBoard::setSourceErrors(f64 reference, f64 pwm) {
    auto changing = change();
    analog_.setSourceErrors(reference, pwm);
}

void tBoard::setRamp(bool on) {
    auto changing = change();
    analog_.setRamp(on);
}

void tBoard::setDither(bool on) {
    auto changing = change();
    analog_.setDither(on);
}

f64 tBoard::getOutput(u32 channel) {
    auto looking = look();
    // The result is made before `looking` is destroyed, so it is read under the guard.
    return analog_.getOutput(channel);
}

void tBoard::setTemperature(f64 celsius) {
    auto changing = change();
    analog_.setTemperature(celsius);
}

void tBoard::setLine(tLines lines, u32 line, bool level) {
    auto changing = change();
    signals_.setLevel(tSignals::getLine(lines, line), level);
    // settle() comes after the new level, so that it works with that level, and still under the
    // same guard.
    signals_.settle();
}

bool tBoard::getLine(tLines lines, u32 line) {
    auto looking = look();
    return signals_.getPin(tSignals::getLine(lines, line));
}

u64 tBoard::takePulses(tLines lines, u32 line) {
    auto looking = look();
    // The take methods are looks too, so a function given to setInput() may call them.
    return signals_.takePulses(tSignals::getLine(lines, line));
}

void tBoard::setLineClock(tLines lines, u32 line, u64 period) {
    auto changing = change();
    signals_.setClock(tSignals::getLine(lines, line), period);
}

u64 tBoard::getLineClock(tLines lines, u32 line) {
    auto looking = look();
    return signals_.getClock(tSignals::getLine(lines, line));
}

void tBoard::connect(tLines from, u32 fromLine, tLines to, u32 toLine) {
    auto changing = change();
    signals_.connect(tSignals::getLine(from, fromLine), tSignals::getLine(to, toLine));
    // Settles once the connection exists, so that the connection is taken into account.
    signals_.settle();
}

u8 tBoard::getEEPROM(u32 address) {
    auto looking = look();
    return eepromCells_[address];
}

void tBoard::setEEPROM(u32 address, u8 value) {
    auto changing = change();
    eepromCells_[address] = value;
}

void tBoard::misreadEEPROM(u32 address, u8 bits) {
    auto changing = change();
    eepromCells_.misreadOnce(address, bits);
}

void tBoard::breakEEPROM(u32 bytes) {
    auto changing = change();
    eepromCells_.breakAfter(bytes);
}

void tBoard::mendEEPROM() {
    auto changing = change();
    eepromCells_.mend();
}

std::vector<nKvHostSim::tRegisterAccess> tBoard::takeUnknownAccesses() {
    auto looking = look();
    // Leaves an empty list behind, so an access is reported once.
    return std::exchange(unknown_, {});
}

u32 tBoard::read(u32 space, u32 offset, u32 width) {
    // The optional keeps a register that holds 0 apart from an unknown one: the driver reads 0
    // from both, but the unknown one is noted.
    if (const std::optional<u32> value = readRegister(space, offset, width))
        return *value;
    // A read has no value to note, hence the 0; the false marks it as a read.
    unknown_.push_back({space, offset, width, 0, false, now_});
    return 0;
}

void tBoard::write(u32 space, u32 offset, u32 width, u32 value) {
    // The refused value is kept with the access, and true marks it as a write.
    if (!writeRegister(space, offset, width, value))
        unknown_.push_back({space, offset, width, value, true, now_});
}

}  // namespace nSimulation
