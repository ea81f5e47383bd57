/*
 * Programs the scan list and switches the front end between its connector and internal points.
 * programChannels resets the list, writes its entries and gathers from them one selection for the
 * whole board, which connect or returnToConnector carries out after the loop. Changes of range,
 * input code and mode are noted in settling_ on the way, and a single wait at the end covers them.
 * ranges_ and inputCode_ remember what was set, so that a list with nothing new need not wait for
 * the signal again.
 */
#include "kvvarop/ai/tarsel/tTarselSylvarAIScanningFrontEndPrimitive.h"

#include <algorithm>

#include "kvrtkit/driverParameters.h"
#include "kvvarop/pollUntil.h"
#include "kvvarorlp/boards/boardLookups.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using enum nSylRLP100::tInputPoint;
using nKvDiag100::tStatus2;

namespace {

// clang-format off
constexpr tTarselInputs::tInternal kStandardInputs[] = {
    {kPointGround,    kPointGround,        3},
    {kPointGround,    kPointHighPWM,      11},
    {kPointReference, kPointGround,        2},
    {kPointReference, kPointHighPWM,      10},
    {kPointMiddlePWM, kPointGround,        4},
    {kPointHighPWM,   kPointGround,        5},
    {kPointOutput0,   kPointOutputGround,  1},
    {kPointOutput1,   kPointOutputGround,  0},
};
// The same pair can have another code than in the standard table: ground against ground is 0 here
// and 3 there. A table therefore fits only its own kind of board.
constexpr tTarselInputs::tInternal kIsolatedInputs[] = {
    {kPointGround,      kPointGround,   0},
    {kPointGround,      kPointHighPWM,  5},
    {kPointReference,   kPointGround,   2},
    {kPointReference,   kPointHighPWM,  7},
    {kPointThermometer, kPointGround,   1},
    {kPointHighPWM,     kPointGround,   4},
    {kPointHighPWM,     kPointHighPWM,  6},
};
// clang-format on

}  // namespace

constexpr tTarselInputs tTarselInputs::kStandard{.internal = kStandardInputs, .hasIdleCode = true};
// The own output has no row in the table, because it is reached through a mode of its own. There
// is no idle code either, so setIdleConfiguration only leaves the modes.
constexpr tTarselInputs tTarselInputs::kIsolated{.internal = kIsolatedInputs, .ownOutput = kPointOwnOutput};

// The front end's capabilities, the input table and both register maps are kept as references and
// must outlive this object.
tTarselSylvarAIScanningFrontEndPrimitive::tTarselSylvarAIScanningFrontEndPrimitive(
    const nSylRLP100::tAIRecord& record, const tTarselInputs& inputs, tTarsel& map, tTarselSylvar& board,
    tStatus2& status)
    : caps_(*record.converter->frontEnd),
      inputs_(inputs),
      map_(map),
      board_(board),
      ranges_(record.channelCount, nullptr),
      skipsSettling_(nKvRtkit100::getDriverParameter(u"BypassProgramConfigFIFODelay", 0, status) != 0) {
    state_.set(tPrimitiveState::kChanged);
    setIdleConfiguration(status);
}

void tTarselSylvarAIScanningFrontEndPrimitive::uncommit(tStatus2& status) {
    // Synchronizes under a status of its own, so an earlier error does not hold this back. The
    // state becomes changed whatever comes of it.
    nSylRLP100::runMerged(status, [this](tStatus2& own) { board_.synchronize(&own); });
    state_.set(tPrimitiveState::kChanged);
}

void tTarselSylvarAIScanningFrontEndPrimitive::programChannels(tStatus2& status) {
    constexpr u32 kSetup = 0x41C0;
    map_.writeRegister(kAIFrontEndStart, 1, &status);
    map_.writeRegister(kAIFrontEndSetup, kSetup, &status);
    board_.writeDirect(kScanListReset, 1, &status);
    // The reset takes time, and entries written while the list is still busy with it could be
    // lost.
    waitForScanList(status);

    tSelection selection;
    for (const tAIChannelEntry& entry : getChannels()) {
        lookupConfigurationCode(entry, selection);
        programChannel(entry, status);
    }
    if (selection.isInternal)
        connect(selection, status);
    else
        returnToConnector(status);
    waitForScanList(status);
    // Stands behind the last possible note of this list. A driver parameter other than zero leaves
    // the wait out.
    if (!skipsSettling_)
        settling_.wait(status);
}

// Tries the own output first, then the table, then the connector. With the standard table,
// reference against ground gives code 2, and channel 3 with 11 as its negative input means the
// connector. An entry that fits none of these leaves the selection as it was.
void tTarselSylvarAIScanningFrontEndPrimitive::lookupConfigurationCode(const tAIChannelEntry& entry,
                                                                       tSelection& selection) const {
    const i32 positive = entry.positiveInput;
    const i32 negative = entry.negativeInput;
    // Without the test for kNone, a positive input of -1 would match a front end that has no own
    // output.
    if (inputs_.ownOutput != tTarselInputs::kNone && positive == inputs_.ownOutput) {
        selection.isInternal = true;
        selection.isOwnOutput = true;
        return;
    }
    bool isInternal = false;
    for (const tTarselInputs::tInternal& input : inputs_.internal) {
        if (input.positive != positive)
            continue;
        // The search goes on, because a positive point can have several rows; ground has two, told
        // apart by the negative input.
        isInternal = true;
        if (input.negative == negative)
            selection.code = input.code;
    }
    if (isInternal)
        selection.isInternal = true;
    else if (i64{negative} == i64{positive} + 8)  // i64, because any numbers may come
        selection.isInternal = false;
}

void tTarselSylvarAIScanningFrontEndPrimitive::programChannel(const tAIChannelEntry& entry,
                                                              tStatus2& status) {
    if (status.code < 0)
        return;
    // The channel is an index into ranges_: with 16 channels, 15 is the last one accepted.
    if (entry.channel >= ranges_.size()) {
        raise(status, kStatusInconsistent);
        return;
    }
    u16 gainCode = 0;
    u16 auxCode = 0;
    nSylRLP100::findRangeCodes(caps_, &entry.range, gainCode, auxCode, status);
    const nSylRLP100::tScaledRange*& current = ranges_[entry.channel];
    if (!nSylRLP100::rangesEqual(current, &entry.range, status)) {
        // Keeps the range found among the capabilities and not the address inside the entry, which
        // may not last as long as this object.
        current = nSylRLP100::findSupportedRange(caps_, &entry.range, status);
        settling_.note(caps_.settleTimes->rangeChange);
    }
    board_.writeDirect(kScanEntryChannel, entry.channel, &status);
    // Channel and range together make one list entry. The write is forced, because neighbouring
    // channels often share a range and an unchanged value must still reach the list.
    board_.writeField(kScanEntryRange, gainCode, &status, nKvChip100::kForced);
}

// ---- What the channels see

void tTarselSylvarAIScanningFrontEndPrimitive::connect(const tSelection& selection, tStatus2& status) {
    if (selection.code != inputCode_)
        settling_.note(caps_.settleTimes->configurationChange);
    // Not known while the switch is under way. If a step fails, it stays at -1, which no code
    // equals, and the next call counts as a change.
    inputCode_ = -1;
    if (!selection.isOwnOutput && board_.readField(kIsInOwnOutputMode, &status) != 0)
        leaveModes(status);
    if (board_.readField(kIsInInternalMode, &status) == 0)
        enterMode(kEnterInternalMode, status);
    // Comes on top of the internal mode, so that one has to be entered first.
    if (selection.isOwnOutput && board_.readField(kIsInOwnOutputMode, &status) == 0)
        enterMode(kEnterOwnOutputMode, status);
    board_.writeField(kInputCode, selection.code, &status);
    if (status.code >= 0)
        inputCode_ = selection.code;
}

void tTarselSylvarAIScanningFrontEndPrimitive::returnToConnector(tStatus2& status) {
    inputCode_ = -1;
    // A front end that already sees its connector is left alone and needs no settling time.
    if (board_.readField(kIsInInternalMode, &status) != 0)
        leaveModes(status);
}

void tTarselSylvarAIScanningFrontEndPrimitive::enterMode(tBoardField mode, tStatus2& status) {
    board_.writeField(mode, 1, &status);
    waitForMode(status);
    // Noted after the wait, since the signal can settle only once the switch is complete.
    settling_.note(caps_.settleTimes->toInternalSource);
}

void tTarselSylvarAIScanningFrontEndPrimitive::leaveModes(tStatus2& status) {
    setIdleConfiguration(status);
    waitForMode(status);
    settling_.note(caps_.settleTimes->toConnector);
}

void tTarselSylvarAIScanningFrontEndPrimitive::setIdleConfiguration(tStatus2& status) {
    // The code of ground against ground in kStandardInputs. No row of kIsolatedInputs has a 3, and
    // hasIdleCode keeps it from being written there.
    constexpr u32 kIdleCode = 3;  // both inputs at ground
    board_.writeField(kLeaveInputModes, 1, &status);
    if (inputs_.hasIdleCode)
        board_.writeField(kInputCode, kIdleCode, &status);
}

// ---- What the hardware takes its time for

void tTarselSylvarAIScanningFrontEndPrimitive::waitForScanList(tStatus2& status) {
    constexpr u32 kTimeout = 10;
    if (!pollUntil([&] { return board_.readField(kIsScanListBusy, &status) == 0; }, kTimeout, kMilliseconds,
                   status))
        raise(status, kStatusHardwareTimeout);
}

void tTarselSylvarAIScanningFrontEndPrimitive::waitForMode(tStatus2& status) {
    // In milliseconds, thirty times what the scan list is given.
    constexpr u32 kTimeout = 300;
    if (!pollUntil([&] { return board_.readField(kIsInputModeBusy, &status) == 0; }, kTimeout, kMilliseconds,
                   status))
        raise(status, kStatusHardwareTimeout);
}

}  // namespace nSylP100
