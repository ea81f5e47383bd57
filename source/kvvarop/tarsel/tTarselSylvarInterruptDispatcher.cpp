/*
 * Adds the sources in the board's own register to those that the base class serves at the ASIC.
 * findRow picks the row that describes a source, and readStatusWord reads the word that the row's
 * tests decode. serviceGroupA reads the status words of both chips itself and serves the errors
 * first, then the data, then the timing events. Board and ASIC have separate enables, which are
 * switched together.
 */
#include "kvvarop/tarsel/tTarselSylvarInterruptDispatcher.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

namespace {

tTarselSylvar& boardOf(tTarselInterruptDispatcher& dispatcher) {
    // The cast is unchecked. It holds because the board rows are handed out only by this class, so
    // their lambdas get a dispatcher of this class.
    return static_cast<tTarselSylvarInterruptDispatcher&>(dispatcher).getBoardMap();
}

// The row of a source whose bits stand in the board's own interrupt register, which is its status word.
template <tBoardField Pending, tBoardField Enabled, tBoardField SwitchOn, tBoardField SwitchOff,
          tBoardField Acknowledge>
constexpr tTarselSourceRow atBoard(u32 source) {
    return {
        .source = source,
        .asserted = {},
        .enable = {},
        .disable = {},
        .acknowledge = {},
        .isAsserted = [](tTarselInterruptDispatcher&, u32 word) { return Pending.extract(word) != 0; },
        .isSwitchedOn = [](tTarselInterruptDispatcher&, u32 word) { return Enabled.extract(word) != 0; },
        .switchTo =
            [](tTarselInterruptDispatcher& dispatcher, bool on, tStatus2* status) {
                // On and off are two separate fields, and each takes effect by writing a 1.
                boardOf(dispatcher).writeField(on ? SwitchOn : SwitchOff, 1, status);
            },
        .acknowledgeBy = [](tTarselInterruptDispatcher& dispatcher,
                            tStatus2* status) { boardOf(dispatcher).writeField(Acknowledge, 1, status); }};
}

constexpr std::array kOverflowRow{
    atBoard<kIsAIFIFOOverflowPending, kIsAIFIFOOverflowEnabled, kSwitchAIFIFOOverflowOn,
            kSwitchAIFIFOOverflowOff, kAcknowledgeAIFIFOOverflow>(kAIFIFOOverflowSource)};
constexpr std::array kDataRow{atBoard<kIsAIFIFODataPending, kIsAIFIFODataEnabled, kSwitchAIFIFODataOn,
                                      kSwitchAIFIFODataOff, kAcknowledgeAIFIFOData>(kAIFIFODataSource)};
// The overrun remains a source of the ASIC, where no other source shares the enable and the acknowledge of
// the errors.
constexpr std::array kOverrunRow{tTarselSourceRow{kConverterOverrunSource, kConverterOverrun, kEnableAIErrors,
                                                  kEnableAIErrors, kAcknowledgeAIErrors}};

}  // namespace

tTarselSylvarInterruptDispatcher::tTarselSylvarInterruptDispatcher(tTarsel& asicMap, tTarselSylvar& boardMap,
                                                                   u32 interruptNumber, tStatus2& status)
    : tTarselInterruptDispatcher(asicMap, interruptNumber, status), boardMap_(boardMap) {
    // The base class gets only the ASIC's map, so the board's two sources have to be switched off
    // here.
    for (const tBoardField command : {kSwitchAIFIFODataOff, kSwitchAIFIFOOverflowOff})
        boardMap.writeField(command, 1, &status);
}

tTarselSylvarInterruptDispatcher::~tTarselSylvarInterruptDispatcher() {
    // While this destructor runs, virtual calls still reach this class's overrides; from the base
    // class's destructor they would not.
    shutDown();
}

const tTarselSourceRow* tTarselSylvarInterruptDispatcher::findRow(u32 source, tStatus2* status) const {
    // The rows have static storage, so the returned pointers stay valid.
    switch (source) {
        case kAIFIFOOverflowSource: return kOverflowRow.data();
        case kConverterOverrunSource: return kOverrunRow.data();
        case kAIFIFODataSource: return kDataRow.data();
        default: return tTarselInterruptDispatcher::findRow(source, status);
    }
}

u32 tTarselSylvarInterruptDispatcher::readStatusWord(const tRow& row, tStatus2* status) {
    // Both FIFO sources stand in the same register. The overrun is not among them: its word comes
    // from the ASIC through the base class.
    if (row.source == kAIFIFOOverflowSource || row.source == kAIFIFODataSource)
        return boardMap_.readRegister(kAIFIFOInterruptStatus, status);
    return tTarselInterruptDispatcher::readStatusWord(row, status);
}

void tTarselSylvarInterruptDispatcher::acknowledge(u32 source, tStatus2& status) {
    // An overflow is acknowledged at both places: here at the ASIC, with the field that the
    // overrun's row also names, and then at the board through the source's own row.
    if (source == kAIFIFOOverflowSource)
        getMap().writeField(kAcknowledgeAIErrors, 1, &status);
    tTarselInterruptDispatcher::acknowledge(source, status);
}

// Uses the status words as read and not their shadows, because a task that looks for an overflow refreshes
// the shadows too.
u32 tTarselSylvarInterruptDispatcher::serviceGroupA() {
    u32 board = boardMap_.readRegister(kAIFIFOInterruptStatus, nullptr);
    // With both enables off, the event is declined before the ASIC's status is read.
    if (getMap().getField(kEnableGroupA, nullptr) == 0 && kAreAIFIFOInterruptsEnabled.extract(board) == 0)
        return kNotItsEvent;
    const u32 asic = getMap().readRegister(kGroupAStatus, nullptr);
    // One pending side is enough to go on, because the FIFO's sources do not show in the ASIC's
    // word.
    if (kGroupAAsserted.extract(asic) == 0 && kIsAIFIFOInterruptPending.extract(board) == 0)
        return kNotItsEvent;
    u32 answers = serveRows<kOverflowRow>(board);
    answers |= serveRows<kOverrunRow>(asic);
    // The data row decodes its enabled bit from this word, so with the old word a source that has
    // just been switched off would still look on.
    if (answers != kNotItsEvent)  // the handler of an error may have switched the data off
        board = boardMap_.readRegister(kAIFIFOInterruptStatus, nullptr);
    answers |= serveRows<kDataRow>(board);
    return answers | serviceAITiming(asic);
}

void tTarselSylvarInterruptDispatcher::enableInterrupts(tStatus2& status) {
    tTarselInterruptDispatcher::enableInterrupts(status);
    boardMap_.writeField(kSwitchAIFIFOInterruptsOn, 1, &status);
}

void tTarselSylvarInterruptDispatcher::disableInterrupts(tStatus2& status) {
    // The reverse of enableInterrupts: the board's switch goes on last and off first, so it is on
    // only while the base class's interrupts are.
    boardMap_.writeField(kSwitchAIFIFOInterruptsOff, 1, &status);
    tTarselInterruptDispatcher::disableInterrupts(status);
}

}  // namespace nSylP100
