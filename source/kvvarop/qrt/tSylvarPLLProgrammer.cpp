/*
 * Loads a PLL over the serial line and moves the board's clock onto it in the constructor, then
 * moves the clock back in the destructor. Construction resets the chip, sends its register words
 * and switches the clock only if the board reports the PLL as fitted and no error has occurred.
 * Each sequence holds the line through its own tSerialLineGuard; the clock registers are written
 * outside it.
 */
#include "kvvarop/qrt/tSylvarPLLProgrammer.h"

#include "kvvarop/tSettleTime.h"

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using nKvDiag100::tStatus2;

namespace {

constexpr u32 kPLLDeviceLine = 3;
constexpr u32 kPLLClockPhase = 200, kPLLSelectTime = 400;  // nanoseconds

}  // namespace

tSylvarPLLProgrammer::tSylvarPLLProgrammer(const nSylRLP100::tBoardDescriptor& descriptor, tQRT_Sylvar& board,
                                           tBaseSerialCommand& line, tStatus2& status)
    : hasPLL_(descriptor.hasPLL), board_(board), line_(line) {
    line_.deselectDevices(status);
    if (!hasPLL_ || status.code < 0)
        return;
    resetSequence(status);
    programSequence(status);
    if (isFitted(status))
        switchClock(true, status);
}

tSylvarPLLProgrammer::~tSylvarPLLProgrammer() {
    tStatus2 dropped;
    if (!hasPLL_ || !isFitted(dropped))
        return;
    switchClock(false, dropped);
    resetSequence(dropped);
}

bool tSylvarPLLProgrammer::isFitted(tStatus2& status) {
    // A failed read counts as not fitted, so that neither the constructor nor the destructor
    // switches the clock on a doubtful answer.
    return board_.readField(kIsPLLFitted, &status) != 0 && status.code >= 0;
}

// The PLL has locked, or let go, before the board's clock changes over.
void tSylvarPLLProgrammer::switchClock(bool toPLL, tStatus2& status) {
    constexpr u32 kLockTime = 100'000;  // microseconds
    board_.writeField(kPLLClockEnable, toPLL, &status, nKvChip100::kForced);
    tSettleTime::waitFor(kLockTime, status);
    board_.writeField(kPLLClockSelect, toPLL, &status, nKvChip100::kForced);
}

void tSylvarPLLProgrammer::resetSequence(tStatus2& status) {
    constexpr u32 kIdlePulses = 4;
    // Bits leave from bit 7 of the first byte, so these five go out as 00010.
    constexpr tWord kReset{{0x10}, 5};
    const tSerialLineGuard guard(line_, status);
    line_.deselectEEPROM(status);
    line_.deselectDevices(status);
    delayFor(kPLLSelectTime);
    line_.setClockLow(kPLLClockPhase, status);
    for (u32 pulse = 0; pulse < kIdlePulses; ++pulse) {
        line_.setClockHigh(kPLLClockPhase, status);
        line_.setClockLow(kPLLClockPhase, status);
    }
    send(kReset, status);
    delayFor(kPLLSelectTime);
    line_.deselectDevices(status);
}

// The chip tells its registers apart by the length of the word.
void tSylvarPLLProgrammer::programSequence(tStatus2& status) {
    // In the word of 15 bits the lowest bit of 0x14 is not sent: after eight zeros come 0001010.
    constexpr tWord kProgram[] = {{{0x20}, 8}, {{0x00, 0x14}, 15}, {{0x00, 0x3C}, 16}};
    const tSerialLineGuard guard(line_, status);
    for (const tWord& word : kProgram) {
        send(word, status);
        line_.deselectDevices(status);
    }
}

// Leaves the device selected, so the caller has to deselect it before another word begins.
void tSylvarPLLProgrammer::send(const tWord& word, tStatus2& status) {
    line_.selectDevice(kPLLDeviceLine, status);
    delayFor(kPLLSelectTime);
    line_.writeBytes(word.bytes.data(), word.bitCount, kPLLClockPhase, status);
}

}  // namespace nSylP100
