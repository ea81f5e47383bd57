#include "kvvarop/tarsel/tTarselSylvarInterruptDispatcher.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

namespace {

tTarselSylvar& boardOf(tTarselInterruptDispatcher& dispatcher) {
    return static_cast<tTarselSylvarInterruptDispatcher&>(dispatcher).getBoardMap();
}

// A source at the board's interrupt register, whose status the primary stage has read already.
template <tBoardField Pending, tBoardField Enabled, tBoardField SwitchOn, tBoardField SwitchOff,
          tBoardField Acknowledge>
void moveToBoard(tTarselSourceRow& row) {
    row = {.source = row.source,
           .asserted = row.asserted,
           .enable = row.enable,
           .disable = row.disable,
           .acknowledge = row.acknowledge,
           .isAsserted = [](tTarselInterruptDispatcher& dispatcher,
                            u32) { return boardOf(dispatcher).getField(Pending, nullptr) != 0; },
           .isSwitchedOn =
               [](tTarselInterruptDispatcher& dispatcher) {
                   return boardOf(dispatcher).getField(Enabled, nullptr) != 0;
               },
           .switchTo =
               [](tTarselInterruptDispatcher& dispatcher, bool on, tStatus2* status) {
                   boardOf(dispatcher).writeField(on ? SwitchOn : SwitchOff, 1, status);
               },
           .acknowledgeBy = [](tTarselInterruptDispatcher& dispatcher,
                               tStatus2* status) { boardOf(dispatcher).writeField(Acknowledge, 1, status); }};
}

}  // namespace

tTarselSylvarInterruptDispatcher::tTarselSylvarInterruptDispatcher(tTarsel& asicMap, tTarselSylvar& boardMap,
                                                                   u32 interruptNumber, tStatus2& status)
    : tTarselInterruptDispatcher(asicMap, interruptNumber, status), boardMap_(boardMap) {
    for (tTarselSourceRow& row : groupA_) {
        if (row.source == kAIFIFODataSource)
            moveToBoard<kIsAIFIFODataPending, kIsAIFIFODataEnabled, kSwitchAIFIFODataOn, kSwitchAIFIFODataOff,
                        kAcknowledgeAIFIFOData>(row);
        if (row.source == kAIFIFOOverflowSource)
            moveToBoard<kIsAIFIFOOverflowPending, kIsAIFIFOOverflowEnabled, kSwitchAIFIFOOverflowOn,
                        kSwitchAIFIFOOverflowOff, kAcknowledgeAIFIFOOverflow>(row);
        if (row.source == kConverterOverrunSource)
            row.partner = kTarselSourceCount;
    }
}

tTarselSylvarInterruptDispatcher::~tTarselSylvarInterruptDispatcher() {
    shutDown();
}

bool tTarselSylvarInterruptDispatcher::isEnabled(u32 source, tStatus2& status) {
    boardMap_.readRegister(kAIFIFOInterruptStatus, &status);
    return tTarselInterruptDispatcher::isEnabled(source, status);
}

bool tTarselSylvarInterruptDispatcher::isAsserted(u32 source, tStatus2& status) {
    boardMap_.readRegister(kAIFIFOInterruptStatus, &status);
    return tTarselInterruptDispatcher::isAsserted(source, status);
}

void tTarselSylvarInterruptDispatcher::acknowledge(u32 source, tStatus2& status) {
    if (source == kAIFIFOOverflowSource)
        getMap().writeField(kAcknowledgeAIErrors, 1, &status);
    tTarselInterruptDispatcher::acknowledge(source, status);
}

bool tTarselSylvarInterruptDispatcher::readGroupA(u32& word) {
    const u32 board = boardMap_.readRegister(kAIFIFOInterruptStatus, nullptr);
    if (getMap().getField(kEnableGroupA, nullptr) == 0 && kAreAIFIFOInterruptsEnabled.extract(board) == 0)
        return false;
    word = getMap().readRegister(kGroupAStatus, nullptr);
    return kGroupAAsserted.extract(word) != 0 || kIsAIFIFOInterruptPending.extract(board) != 0;
}

void tTarselSylvarInterruptDispatcher::enableInterrupts(tStatus2& status) {
    tTarselInterruptDispatcher::enableInterrupts(status);
    boardMap_.writeField(kSwitchAIFIFOInterruptsOn, 1, &status);
}

void tTarselSylvarInterruptDispatcher::disableInterrupts(tStatus2& status) {
    boardMap_.writeField(kSwitchAIFIFOInterruptsOff, 1, &status);
    tTarselInterruptDispatcher::disableInterrupts(status);
}

}  // namespace nSylP100
