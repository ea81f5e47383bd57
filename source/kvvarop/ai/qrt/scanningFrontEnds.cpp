/*
 * Writes the scan list of an older board, one entry for each channel, and waits until the input
 * has settled. programChannels is the frame: it empties the list, finds out for each entry whether
 * it sees a connector or an internal source, hands it to the board's own programEntry, then
 * finishes the list and waits. Whatever the steps switch is noted in settling_, so a note has to
 * come before waitSettle. Remembered ranges, couplings and filters keep a repeated setting from
 * asking for settling time again.
 */
#include "kvvarop/ai/qrt/scanningFrontEnds.h"

#include <limits>

#include "kvrtkit/driverParameters.h"
#include "kvvarop/calibration/qrt/tRefVoltageController.h"
#include "kvvarop/enumTranslators.h"
#include "kvvarop/pollUntil.h"
#include "kvvarorlp/boards/boardLookups.h"

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using enum nSylRLP100::tInputPoint;
using nKvDiag100::tStatus2;
using nSylRLP100::tAIRecord;

namespace {

// isProgrammedForEachRun takes a positive selection from this number on for an internal source,
// and a lower one for a channel.
constexpr i32 kFirstInternalSelection = kPointOutputGround;

// clang-format off
constexpr tSylvarBaseAIScanningFrontEndPrimitive::tInternalInput kLegacyInputs[] = {
    {kPointOutputGround, kPointOutputGround,  0},
    {kPointOutputGround, kPointGround,        1},
    {kPointGround,       kPointGround,        0},
    {kPointReference,    kPointGround,        5},
    {kPointReference,    kPointReference,     4},
    {kPointOutput0,      kPointOutputGround,  2},
    {kPointOutput0,      kPointReference,     6},
    {kPointOutput1,      kPointOutputGround,  3},
    {kPointOutput1,      kPointReference,     7},
};
// The flag on the thermometer's row means that its positive selection with another negative one
// does not make an entry internal. For the other sources the positive selection is enough.
constexpr tSylvarBaseAIScanningFrontEndPrimitive::tInternalInput kNonLegacyInputs[] = {
    {kPointGround,      kPointGround,   0},
    {kPointGround,      kPointHighPWM, 14},
    {kPointReference,   kPointGround,   2},
    {kPointReference,   kPointHighPWM, 10},
    {kPointThermometer, kPointGround,   1, true},
    {kPointMiddlePWM,   kPointGround,   4},
    {kPointMiddlePWM,   kPointHighPWM, 12},
    {kPointHighPWM,     kPointGround,   5},
    {kPointHighPWM,     kPointHighPWM, 13},
};
// clang-format on

}  // namespace

// ---- All older boards

tSylvarBaseAIScanningFrontEndPrimitive::tSylvarBaseAIScanningFrontEndPrimitive(
    const tAIRecord& record, std::span<const tInternalInput> inputs, const tSylvarRegisterMaps& maps,
    tRefVoltageController& trims)
    : converter_(*record.converter),
      times_(*converter_.frontEnd->settleTimes),
      chip_(*maps.chip),
      board_(*maps.board),
      inputs_(inputs),
      trims_(trims) {
    // Nothing has been written to the board yet.
    state_.set(tPrimitiveState::kChanged);
}

void tSylvarBaseAIScanningFrontEndPrimitive::uncommit(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) { board_.synchronize(&own); });
    state_.set(tPrimitiveState::kChanged);
}

// The epoch differs when trims have been loaded since programChannels last took it, so those that
// belong to this list may have been replaced.
bool tSylvarBaseAIScanningFrontEndPrimitive::hasHardwareForgotten() const {
    return trims_.getLoadingEpoch() != trimEpoch_;
}

bool tSylvarBaseAIScanningFrontEndPrimitive::isFIFOFull(tStatus2& status) {
    return chip_.getMap().readField(nKvQrt200::kIsAIFIFOFull, &status) != 0;
}

void tSylvarBaseAIScanningFrontEndPrimitive::programChannels(tStatus2& status) {
    // Without channels the old list and the stored epoch stay as they are, and nothing is waited
    // for.
    if (getChannels().empty())
        return;
    // Taken before the entries load their trims: if the epoch moves while the list is being
    // written, it differs from the stored one and hasHardwareForgotten reports it.
    trimEpoch_ = trims_.getLoadingEpoch();
    clearList(status);
    // One selection lives through the whole loop, because select leaves alone what an entry does
    // not decide. finishList gets it as the last entry left it.
    tSelection selection;
    for (const tAIChannelEntry& entry : getChannels()) {
        select(entry, selection);
        if (status.code >= 0)
            programEntry(entry, selection, status);
    }
    if (status.code >= 0)
        finishList(selection, status);
    waitSettle(status);
}

void tSylvarBaseAIScanningFrontEndPrimitive::clearList(tStatus2& status) {
    chip_.strobeSync(nKvQrt200::tQRTHelper::kEmptyScanList, status);
}

// Searches the board's table. A row with the entry's positive selection makes the entry internal,
// unless the row needs both; the code is taken from a full pair alone. An internal source with an
// unlisted negative selection therefore keeps the code of the entry before it.
void tSylvarBaseAIScanningFrontEndPrimitive::select(const tAIChannelEntry& entry,
                                                    tSelection& selection) const {
    bool isInternal = false;
    for (const tInternalInput& input : inputs_) {
        if (input.positive != entry.positiveInput)
            continue;
        const bool isPair = input.negative == entry.negativeInput;
        isInternal |= isPair || !input.needsBoth;
        if (isPair)
            selection.code = input.code;
    }
    if (isInternal) {
        selection.seesConnector = false;
        return;
    }
    // The positive selection is the channel itself: 3 gives code 3, and 11 as the negative one
    // makes the entry see the connector. With another negative selection the flag stays as the
    // entry before left it.
    selection.code = static_cast<u32>(entry.positiveInput);
    selection.seesConnector |=
        i64{entry.negativeInput} == i64{entry.positiveInput} + 8;  // i64, because any numbers may come
}

// A channel that the board does not have fails here.
void tSylvarBaseAIScanningFrontEndPrimitive::loadTrims(const tAIChannelEntry& entry,
                                                       const tSelection& selection, u32 filter,
                                                       tStatus2& status) {
    // A connector's channel comes from the selection. An internal source has none there, so it is
    // measured with the trims of entry.channel.
    trims_.applyCalibration(kSelfCalibrationArea, getChannel(entry, selection), &entry.range, 0, filter,
                            status);
}

// The channel is a field of the scan entry and goes out with it in appendEntry. The connector flag
// lies outside the entry and is written at once, so it is in place before the entry is appended.
void tSylvarBaseAIScanningFrontEndPrimitive::describeInput(u32 channelOrCode, const tSelection& selection,
                                                           tStatus2& status) {
    board_.setField(kScanEntryChannel, channelOrCode, &status);
    board_.writeField(kSeesConnector, selection.seesConnector, &status, nKvChip100::kForced);
}

void tSylvarBaseAIScanningFrontEndPrimitive::setRange(const tAIChannelEntry& entry, tStatus2& status) {
    u16 gainCode = 0, auxCode = 0;
    // The lookup yields two codes, of which the scan entry takes the gain code.
    nSylRLP100::findRangeCodes(*converter_.frontEnd, &entry.range, gainCode, auxCode, status);
    board_.setField(kScanEntryRange, gainCode, &status);
}

// Comes after all fields of the entry have been set. The write is forced because each one adds to
// the list: two equal entries in a row still need two writes.
void tSylvarBaseAIScanningFrontEndPrimitive::appendEntry(tStatus2& status) {
    board_.flush(kScanEntry, &status, nKvChip100::kForced);
}

// ---- Boards with relays

tLegacyAIScanningFrontEndPrimitive::tLegacyAIScanningFrontEndPrimitive(const tAIRecord& record,
                                                                       const tSylvarRegisterMaps& maps,
                                                                       tRefVoltageController& trims)
    : tSylvarBaseAIScanningFrontEndPrimitive(record, kLegacyInputs, maps, trims) {}

void tLegacyAIScanningFrontEndPrimitive::switchRelays(const tAIChannelEntry& entry,
                                                      const tSelection& selection, tBoardField coupling,
                                                      tStatus2& status) {
    const u32 code = nTranslators::kCoupling(static_cast<u32>(entry.coupling), status);
    board_.setField(coupling, code, &status);
    // The remainder keeps the shift inside the 32 bits, whatever number came as a selection: 35
    // uses bit 3. One bit is then replaced: couplings 0b0101 with code 1 at place 1 become 0b0111.
    // The code has to be 0 or 1, or it would spill into its neighbours.
    const u32 place = selection.code % std::numeric_limits<u32>::digits;
    couplings_ = (couplings_ & ~(1u << place)) | code << place;

    // The two high ranges count as one group, so a change between them asks for no settling time,
    // while a change between the group and a lower range does.
    const bool isHigh = nSylRLP100::rangesEqual(&entry.range, &nSylRLP100::k50V, status) ||
                        nSylRLP100::rangesEqual(&entry.range, &nSylRLP100::k20V, status);
    // Codes from 8 on have no place in the array and are passed over.
    if (selection.code < isHighRange_.size() && std::exchange(isHighRange_[selection.code], isHigh) != isHigh)
        settling_.note(times_.highRangeChange);
}

// An internal source asks for its settling time at every call, the connector only when an internal
// source came before it. wasInternal_ starts as true, so the very first connector waits too.
void tLegacyAIScanningFrontEndPrimitive::noteSource(const tSelection& selection) {
    if (!selection.seesConnector)
        settling_.note(times_.toInternalSource);
    else if (wasInternal_)
        settling_.note(times_.toConnector);
    wasInternal_ = !selection.seesConnector;
}

void tLegacyAIScanningFrontEndPrimitive::finishList(const tSelection&, tStatus2&) {
    // The couplings are compared as a whole with those of the last finished list, so several
    // switched relays are noted once. A list that fails does not get here, and its change is still
    // noted by the next one that succeeds.
    if (std::exchange(settledCouplings_, couplings_) != couplings_)
        settling_.note(times_.couplingChange);
}

// ---- " leg"

// A conversion between two clearings pushes out what the converters still hold.
void tLegacyNPAIScanningFrontEndPrimitive::clearList(tStatus2& status) {
    tLegacyAIScanningFrontEndPrimitive::clearList(status);
    // The pulses borrow the convert output and its source for a while, so no other access may come
    // in between.
    nKvChip100::runAtomically(chip_.getMap().getBus(), status, [&] { issueConvert(status); });
    tLegacyAIScanningFrontEndPrimitive::clearList(status);
}

// Makes pulses by hand: while the source of the convert output is held low, its polarity is turned round and
// back.
void tLegacyNPAIScanningFrontEndPrimitive::issueConvert(tStatus2& status) {
    using nKvQrt200::kOutputActiveHigh, nKvQrt200::kOutputActiveLow;
    constexpr u32 kPulses = 2;
    nKvQrt200::tMemMappedQRT& map = chip_.getMap();
    const u32 output = map.getField(nKvQrt200::kConvertOutput, &status);
    // The whole register is kept, so that one write at the end puts the source and polarity of the
    // convert signal back.
    const u32 mode = map.getRegister(nKvQrt200::kAIMode1, &status);
    map.setField(nKvQrt200::kConvertSource, nKvQrt200::kConstantLow, &status);
    map.writeField(nKvQrt200::kConvertPolarity, 0, &status);
    for (u32 pulse = 0; pulse < kPulses; ++pulse) {
        // One round is one pulse. An output that was active low goes high and back to low; one
        // with another setting goes to active low and back.
        map.writeField(nKvQrt200::kConvertOutput,
                       output == kOutputActiveLow ? kOutputActiveHigh : kOutputActiveLow, &status,
                       nKvChip100::kForced);
        map.writeField(nKvQrt200::kConvertOutput, output, &status, nKvChip100::kForced);
    }
    map.writeRegister(nKvQrt200::kAIMode1, mode, &status);
}

void tLegacyNPAIScanningFrontEndPrimitive::programEntry(const tAIChannelEntry& entry,
                                                        const tSelection& selection, tStatus2& status) {
    switchRelays(entry, selection, kScanEntryLegCoupling, status);
    // For an internal source the entry carries the input code in place of the channel, so the
    // channel is told to the board separately.
    if (!selection.seesConnector)
        board_.writeField(kLegInputChannel, entry.channel, &status, nKvChip100::kForced);
    loadTrims(entry, selection, 0, status);
    describeInput(selection.code, selection, status);
    setRange(entry, status);
    if (!selection.seesConnector)
        board_.setField(kScanEntryLegInternal, 1, &status);
    appendEntry(status);
    // Each entry of this board can have an internal source of its own, so the change of source is
    // noted entry by entry.
    noteSource(selection);
}

// ---- " lpl"

tLegacyPellumAIScanningFrontEndPrimitive::tLegacyPellumAIScanningFrontEndPrimitive(
    const tAIRecord& record, const tSylvarRegisterMaps& maps, tRefVoltageController& trims, tStatus2& status)
    : tLegacyAIScanningFrontEndPrimitive(record, maps, trims),
      filterDelay_(nKvRtkit100::getDriverParameter(u"MicrosecondFilterDelay", times_.filterDelay, status)),
      settlesPrecisely_(nKvRtkit100::getDriverParameter(u"LegacyOldAcqStyleTimerEnable", 0, status) != 0) {}

bool tLegacyPellumAIScanningFrontEndPrimitive::isProgrammedForEachRun(tStatus2& status) {
    // The FIFO is asked last, so the chip is read only when neither a lag nor an internal source
    // in the first entry has decided already.
    return !getChannels().empty() &&
           (lags() || getChannels().front().positiveInput >= kFirstInternalSelection || isFIFOFull(status));
}

void tLegacyPellumAIScanningFrontEndPrimitive::programEntry(const tAIChannelEntry& entry,
                                                            const tSelection& selection, tStatus2& status) {
    constexpr u32 kLastFilter = 2;
    switchRelays(entry, selection, kScanEntryCoupling, status);
    const u32 channel = getChannel(entry, selection);
    // A board without a table of cutoffs gets filter 0, whatever the entry asks for.
    const u32 filter = converter_.frontEnd->filterCutoffs.empty() ? 0 : entry.filter;
    if (filter <= kLastFilter)
        board_.setField(kScanEntryFilter, filter, &status);
    // The remembered filters start at 0, so a first list with filter 0 asks for no delay, while a
    // channel going from 0 to 2 does.
    if (channel < filters_.size() && std::exchange(filters_[channel], filter) != filter)
        settling_.note(filterDelay_);
    loadTrims(entry, selection, filter, status);
    // Here the entry carries the channel for an internal source too; the input code is written
    // once for the list, in finishList.
    describeInput(channel, selection, status);
    setRange(entry, status);
    appendEntry(status);
}

// All entries with an internal source see the same one.
void tLegacyPellumAIScanningFrontEndPrimitive::finishList(const tSelection& last, tStatus2& status) {
    constexpr u32 kLongSettling = 20'000;
    if (board_.readField(kNeedsLongSettling, &status) != 0)
        settling_.note(kLongSettling);
    if (!last.seesConnector)
        board_.writeField(kInputCode, last.code, &status, nKvChip100::kForced);
    // The input code is shared by the list, so the last entry alone tells which source has to
    // settle.
    noteSource(last);
    tLegacyAIScanningFrontEndPrimitive::finishList(last, status);
}

void tLegacyPellumAIScanningFrontEndPrimitive::waitSettle(tStatus2& status) {
    if (settlesPrecisely_)
        settling_.waitPrecisely(status);
    else
        settling_.wait(status);
}

// ---- "pell" and "  np"

tNonLegacyAIScanningFrontEndPrimitive::tNonLegacyAIScanningFrontEndPrimitive(const tAIRecord& record,
                                                                             const tSylvarRegisterMaps& maps,
                                                                             tRefVoltageController& trims)
    : tSylvarBaseAIScanningFrontEndPrimitive(record, kNonLegacyInputs, maps, trims),
      hasFPGA_(record.fifo->inputWindow != nullptr) {}

void tNonLegacyAIScanningFrontEndPrimitive::programEntry(const tAIChannelEntry& entry,
                                                         const tSelection& selection, tStatus2& status) {
    const u32 channel = getChannel(entry, selection);
    loadTrims(entry, selection, 0, status);
    if (channel < ranges_.size() && !nSylRLP100::rangesEqual(ranges_[channel], &entry.range, status)) {
        // Keeps the pointer that the lookup in the board's ranges gives, not the address of
        // entry.range, because the comparison for a later list must not depend on this entry's
        // lifetime.
        ranges_[channel] = nSylRLP100::findSupportedRange(*converter_.frontEnd, &entry.range, status);
        settling_.note(times_.rangeChange);
    }
    describeInput(channel, selection, status);
    setRange(entry, status);
    appendEntry(status);
    connect(selection, status);
}

// Brings the board's input mode in line with the entry and notes settling time for what has
// changed. The mode is the board's and not the entry's, so a later entry can turn it round again.
void tNonLegacyAIScanningFrontEndPrimitive::connect(const tSelection& selection, tStatus2& status) {
    if (selection.seesConnector) {
        // Forgets the code, so that the next internal source settles anew even if it is the same
        // one as before.
        inputCode_ = -1;
        if (board_.readField(kIsInInternalMode, &status) != 0)
            changeMode(kLeaveInternalMode, times_.toConnector, status);
        return;
    }
    // The code goes out before the mode is entered, so that the board already has the right source
    // when it switches.
    board_.writeField(kInputCode, selection.code, &status, nKvChip100::kForced);
    if (board_.readField(kIsInInternalMode, &status) == 0)
        changeMode(kEnterInternalMode, times_.toInternalSource, status);
    // A wider type than the code lets -1 differ from every code. From 2 to 2 nothing is noted,
    // from 2 to 4 or from -1 to 2 the change is.
    if (std::exchange(inputCode_, selection.code) != selection.code)
        settling_.note(times_.configurationChange);
}

// Entering and leaving are separate commands, each started by writing a 1. The board is then
// polled until it is no longer busy, for at most 150 milliseconds; after that the status gets a
// timeout.
void tNonLegacyAIScanningFrontEndPrimitive::changeMode(tBoardField command, u32 settleTime,
                                                       tStatus2& status) {
    constexpr u32 kTimeout = 150;
    board_.writeField(command, 1, &status);
    if (!pollUntil([&] { return board_.readField(kIsInputModeBusy, &status) == 0; }, kTimeout, kMilliseconds,
                   status))
        raise(status, kStatusHardwareTimeout, {"tNonLegacyAIScanningFrontEndPrimitive"});
    settling_.note(settleTime);
}

}  // namespace nSylP100
