#include "kvvarorlp/interrupts/tVCTCtrInterruptDispatcher.h"

namespace nKvVct100 {
namespace {

// Generic fields of a counter.
constexpr u32 kStoredCountEnable = 23;
constexpr u32 kStoredCountInterrupt = 25;
constexpr u32 kAcknowledgeTerminalCount = 53;
constexpr u32 kTerminalCountEnable = 55;
constexpr u32 kFormerStoredCountEnable = 56;
constexpr u32 kIsTerminalCountPending = 67;

}  // namespace

u32 tVCTCtrInterruptDispatcher::handlePrimary(u32 counter) {
    nKvDiag100::tStatus2 own;
    u32 answer = kNotItsEvent;
    if (isEnabled_[kindA(counter)] && hasHandler(kindA(counter)) &&
        registers_.read(counter, kIsTerminalCountPending, own) != 0) {
        answer = callPrimary(kindA(counter));
        if (answer != kNotItsEvent)
            registers_.write(counter, kAcknowledgeTerminalCount, 1, registers_.kIfChanged, own);
    } else if (hasHandler(kindB(counter))) {
        answer = callPrimary(kindB(counter));
    }
    return answer == kSecondaryWanted ? kSecondaryWanted : kHandled;
}

void tVCTCtrInterruptDispatcher::switchSource(u32 source, bool on, nKvDiag100::tStatus2& status) {
    const u32 counter = source % 2;
    if (source == kindA(counter)) {
        registers_.write(counter, kTerminalCountEnable, on, registers_.kIfChanged, status);
    } else {
        registers_.write(counter, kStoredCountEnable, on, registers_.kIfChanged, status);
        registers_.write(counter, kStoredCountInterrupt, on, registers_.kIfChanged, status);
        registers_.write(counter, kFormerStoredCountEnable, 0, registers_.kIfChanged, status);
    }
    noteSwitched(source, on);
}

void tVCTCtrInterruptDispatcher::enable(u32 source, nKvDiag100::tStatus2& status) {
    if (attachCodes_[source] < 0)
        raise(status, attachCodes_[source]);
    enableSource(source, status);
}

void tVCTCtrInterruptDispatcher::setHandlers(u32 source, nKvRtkit100::iInterruptHandler* primary,
                                             nKvRtkit100::iSecondaryInterruptHandler* secondary) {
    nKvDiag100::tStatus2 status;
    if (primary != nullptr)
        attachHandler(source, primary, secondary, status);
    else
        detachHandler(source, status);
    attachCodes_[source] = primary != nullptr ? status.code : 0;
}

}  // namespace nKvVct100
