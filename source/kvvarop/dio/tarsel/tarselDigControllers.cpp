/*
 * Reads, writes and configures the static lines of the port, the PFI connector and the boards with
 * fixed directions. A write merges the masked bits into the word in the register's shadow, so the
 * group must stay locked from the look at the shadow to the store. For a PFI line, the choice of
 * signal and the direction are separate settings, and the choice is made first so that the line
 * does not start with a foreign signal. applyPowerUpState brings shadows and board to a known
 * state; on fixed outputs it also holds back the drivers until a first write.
 */
#include "kvvarop/dio/tarsel/tarselDigControllers.h"

namespace nSylP100 {

using namespace nKvDigP100;
using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;
using nKvPwrupR000::tPowerupState;

namespace {

constexpr u32 kPFILineCount = 16, kAllPFILines = 0xFFFF;
// The inputs are bits 0 to 5 (0x003F) and the outputs bits 6 to 9 (0x03C0), so mask 0x5 of the
// outputs is placed at 0x0140, which is PFI6 and PFI8.
constexpr nTarsel::tField kFixedInputs{kPFIInput, 0, 6}, kFixedOutputs{kPFIOutput, 6, 4};

// Bits outside the mask keep their value: word 0b1100, mask 0b0110 and bits 0b0011 give 0b1010.
constexpr u32 replaceBits(u32 word, u32 mask, u32 bits) {
    return (word & ~mask) | (bits & mask);
}

// A missing entry counts as one that makes all its lines inputs, so callers need not check how
// many entries there are.
tPowerupState getEntry(std::span<const tPowerupState> states, std::size_t index) {
    return index < states.size() ? states[index] : tPowerupState{.inputMask = kAllLines};
}

// Makes these PFI lines carry their static levels in place of any other signal. The caller holds the group of
// the PFI lines.
void selectStaticLevels(tTarsel& map, u32 lines, tStatus2& status, bool force = false) {
    constexpr u32 kPerRegister = kPFILineOutput.size();
    for (u32 line = 0; line < kPFILineCount; ++line) {
        if ((lines >> line & 1) != 0)
            map.setField(kPFILineOutput[line % kPerRegister] + line / kPerRegister, kPFIStaticOutput,
                         &status);
    }
    // Storing after all selections are made lets lines that share a register change together. The
    // steps 0, 3 and so on to 15 cover six registers, and with force they are stored even if no
    // line was selected.
    for (u32 line = 0; line < kPFILineCount; line += kPerRegister)
        map.flush(kPFIOutputSelect + line / kPerRegister, &status, force);
}

// A store for each half of the register that has a line of the mask.
void writeHalves(tTarsel& map, nTarsel::tField low, nTarsel::tField high, u32 mask, u32 bits,
                 tStatus2& status) {
    // The word starts from the shadow, so lines outside the mask are stored with the levels or
    // directions they had. Mask 0x0100 touches only the high half.
    const u32 word = replaceBits(map.getRegister(low.id, &status), mask, bits);
    for (const nTarsel::tField half : {low, high}) {
        if (half.extract(mask) != 0)
            map.writeField(half, half.extract(word), &status, nKvChip100::kForced);
    }
}

}  // namespace

u32 tTarselBaseDigController::readDirect(u32 mask, u32& value, tStatus2& status) {
    const u32 levels = readLevels(status);
    // A failed reading gives 0 and returns 0, by which tImmedDigLatchingPrim::latch knows to keep
    // its earlier levels.
    value = status.code >= 0 ? levels & mask : 0;
    return status.code >= 0;
}

// ---- The port

u32 tTarselDigController::readLevels(tStatus2& status) {
    return map_.readRegister(kPortInput, &status);
}

u32 tTarselDigController::write(u32 mask, u32 value, tStatus2& status) {
    // The new word depends on the old one, so without the lock a concurrent write to other lines
    // could be lost.
    const tGroupGuard guard(map_, kStaticDigitalGroup, &status);
    map_.writeRegister(kPortOutput, replaceBits(map_.getRegister(kPortOutput, &status), mask, value),
                       &status);
    map_.synchronize(&status);
    return status.code >= 0;
}

// A line that becomes an input stops driving before its mode changes; one that becomes an output has its mode
// before it drives.
void tTarselDigController::configureLines(u32 mask, u32 mode, tStatus2& status) {
    const tGroupGuard guard(map_, kStaticDigitalGroup, &status);
    u32 outputs = map_.getRegister(kPortDirection, &status);
    const u32 sampled = map_.getRegister(kPortMode6Lines, &status);
    const u32 played = map_.getRegister(kPortMode7Lines, &status);
    // The named lines leave both correlated modes here; a correlated case then replaces one of the
    // sets with the mask as a whole.
    u32 nextSampled = sampled & ~mask, nextPlayed = played & ~mask;
    switch (mode) {
        case kLineModeInput:
            if ((outputs & mask) == 0)
                return;
            outputs &= ~mask;
            break;
        case kLineModeOutput: outputs |= mask; break;
        case kLineModeCorrelatedInput:
            outputs &= ~mask;
            nextSampled = mask;
            break;
        case kLineModeCorrelatedOutput:
            outputs |= mask;
            nextPlayed = mask;
            if (const u32 leaving = played & ~mask)  // they keep their levels, as static outputs
                write(leaving, readLevels(status), status);
            break;
        default: return raise(status, kStatusInconsistent);
    }
    if (mode == kLineModeInput || mode == kLineModeCorrelatedInput)
        map_.writeRegister(kPortDirection, outputs, &status);
    map_.writeRegister(kPortMode7Lines, nextPlayed, &status);
    map_.writeRegister(kPortMode6Lines, nextSampled, &status);
    // For the two output modes, this is the store that starts the driving; for the input modes, it
    // repeats the value stored above.
    map_.writeRegister(kPortDirection, outputs, &status);
    map_.synchronize(&status);
}

void tTarselDigController::applyPowerUpState(std::span<const tPowerupState> states, tStatus2& status) {
    const tPowerupState state = getEntry(states, 0);
    const tGroupGuard guard(map_, kStaticDigitalGroup, &status);
    // Inputs get their present level as output value, outputs the configured one: values 0x05,
    // input mask 0xF0 and levels 0xA3 give 0xA5. This comes before the direction, so that no
    // output starts with an old level.
    map_.writeRegister(kPortOutput, replaceBits(state.outputValues, state.inputMask, readLevels(status)),
                       &status, nKvChip100::kForced);
    map_.writeRegister(kPortMode7Lines, 0, &status, nKvChip100::kForced);
    map_.writeRegister(kPortMode6Lines, 0, &status, nKvChip100::kForced);
    map_.writeRegister(kPortDirection, ~state.inputMask, &status, nKvChip100::kForced);
    map_.synchronize(&status);
}

// ---- The PFI lines

u32 tTarselPFIDigController::readLevels(tStatus2& status) {
    return map_.readRegister(kPFIInput, &status);
}

u32 tTarselPFIDigController::write(u32 mask, u32 value, tStatus2& status) {
    const tGroupGuard guard(map_, kStaticDigitalGroup, &status);
    writeHalves(map_, kPFIOutputLow, kPFIOutputHigh, mask, value, status);
    map_.synchronize(&status);
    return status.code >= 0;
}

void tTarselPFIDigController::configureLines(u32 mask, u32 mode, tStatus2& status) {
    // These lines have no correlated modes, and the refusal comes before anything is changed.
    if (mode != kLineModeInput && mode != kLineModeOutput)
        return raise(status, kStatusInconsistent);
    const tGroupGuard guard(map_, kPFIGroup, &status);
    // Needed only for outputs, and before the direction: the line may still be set to carry
    // another signal from a route.
    if (mode == kLineModeOutput)
        selectStaticLevels(map_, mask, status);
    writeHalves(map_, kPFIDirectionLow, kPFIDirectionHigh, mask, mode == kLineModeOutput ? kAllPFILines : 0,
                status);
    map_.synchronize(&status);
}

void tTarselPFIDigController::applyPowerUpState(std::span<const tPowerupState> states, tStatus2& status) {
    // Joins the bytes of two entries into one word for sixteen lines: 0x0F and 0x01 become 0x010F.
    const auto join = [&](u32 tPowerupState::* word) {
        return kPFIOutputLow.place(getEntry(states, 0).*word) |
               kPFIOutputHigh.place(getEntry(states, 1).*word);
    };
    const u32 inputs = join(&tPowerupState::inputMask);
    // Levels belong to one group and directions and signals to the other, so both are held until
    // the lines are complete.
    const tGroupGuard guard(map_, {kStaticDigitalGroup, kPFIGroup}, &status);
    map_.writeRegister(kPFIOutput,
                       replaceBits(join(&tPowerupState::outputValues), inputs, readLevels(status)), &status,
                       true);
    selectStaticLevels(map_, ~inputs, status, nKvChip100::kForced);
    map_.writeRegister(kPFIDirection, ~inputs, &status, nKvChip100::kForced);
    map_.synchronize(&status);
}

// ---- Lines with fixed directions

u32 tTarselFixedInputDigController::readLevels(tStatus2& status) {
    return map_.readField(kFixedInputs, &status);
}

u32 tTarselSylvarFixedOutputDigController::readLevels(tStatus2& status) {
    // Taken from the shadow, without an access to the board; write builds its new word on this
    // value.
    return map_.getField(kFixedOutputs, &status);
}

u32 tTarselSylvarFixedOutputDigController::write(u32 mask, u32 value, tStatus2& status) {
    const tGroupGuard guard(map_, {kStaticDigitalGroup, kPFIGroup}, &status);
    map_.writeField(kFixedOutputs, replaceBits(readLevels(status), mask, value), &status);
    map_.synchronize(&status);
    // The status is tested first, so a failed write leaves awaitsFirstWrite_ set and the next one
    // can still switch the drivers on. By now the levels are synchronized, so the outputs start
    // with what was written. If no output is waiting, configureLines switches the drivers later.
    if (status.code >= 0 && std::exchange(awaitsFirstWrite_, false) && isOutputWaiting_)
        switchDrivers(true, status);
    return status.code >= 0;
}

// Selects the static levels now, while the task holds its lines. At the first write, which may be another
// task's, the lines may belong to a route.
void tTarselSylvarFixedOutputDigController::configureLines(u32 mask, u32 mode, tStatus2& status) {
    const tGroupGuard guard(map_, kPFIGroup, &status);
    if (status.code < 0 || mode != kLineModeOutput || mask == 0)
        return;
    selectStaticLevels(map_, kFixedOutputs.place(mask), status);
    // Before the first write this only leaves a note for write; after it, the levels are known and
    // the drivers go on at once.
    if (awaitsFirstWrite_)
        isOutputWaiting_ = true;
    else
        switchDrivers(true, status);
}

void tTarselSylvarFixedOutputDigController::applyPowerUpState(std::span<const tPowerupState>,
                                                              tStatus2& status) {
    const tGroupGuard guard(map_, {kStaticDigitalGroup, kPFIGroup}, &status);
    if (status.code < 0)
        return;
    map_.writeRegister(kPFIOutput, 0, &status, nKvChip100::kForced);
    selectStaticLevels(map_, kFixedOutputs.mask(), status, nKvChip100::kForced);
    // Keeps the directions of the other PFI lines. The outputs' directions then stay on, and
    // configureLines does not touch them: whether they drive is left to the drivers' switch.
    map_.writeRegister(kPFIDirection, map_.getRegister(kPFIDirection, &status) | kFixedOutputs.mask(),
                       &status);
    switchDrivers(false, status);
    awaitsFirstWrite_ = true;
    isOutputWaiting_ = false;
}

// The four outputs have one switch.
void tTarselSylvarFixedOutputDigController::switchDrivers(bool on, tStatus2& status) {
    // The callers hold the group of the PFI lines already. Code that takes both must keep this
    // order, or two threads could block each other. Switching on for one line makes all four
    // drive.
    const tGroupGuard guard(board_, kFixedOutputGroup, &status);
    board_.writeField(kFixedOutputsDrive, on, &status);
    board_.synchronize(&status);
}

}  // namespace nSylP100
