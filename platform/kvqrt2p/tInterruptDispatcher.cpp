/*
 * Serves the chip's interrupt sources from one table that ties each source to its status bit,
 * enable bit and acknowledge bit. Construction clears the enables and leaves both group masters
 * off; the base class turns them on through enableInterrupts. At interrupt level runPrimaryStage
 * takes one snapshot of the two status registers, walks the table in tSource order, passes raised
 * sources to serve and then acknowledges them. The two AI errors share an enable and an
 * acknowledge bit, so the flags in isAIErrorWanted_ record which of them is wanted.
 */
#include "kvqrt2p/tInterruptDispatcher.h"

namespace nKvQrt200 {

namespace {

// Rows are indexed by tSource, so the table must keep the order of that enum.
struct tSourceRow {
    tField asserted, enable;
    tField acknowledge = {kAIAcknowledge, 0, 0};  // width 0: a level, which needs none
};

// clang-format off
constexpr std::array<tSourceRow, kSourceCount> kSources{{
    //                 asserted            enable                      acknowledge
    /* kAIOverflow  */ {kHasAIOverflowed,  {kInterruptAEnable, 5, 1},  {kAIAcknowledge, 13, 1}},
    /* kAIOverrun   */ {kHasAIOverrun,     {kInterruptAEnable, 5, 1},  {kAIAcknowledge, 13, 1}},
    /* kAIFIFO      */ {kIsAIFIFOEmpty,    {kInterruptAEnable, 7, 1}},  // as kAIFIFORequest says
    /* kAISCTC      */ {{kAIStatus, 6, 1}, {kInterruptAEnable, 0, 1},  {kAIAcknowledge, 8, 1}},
    /* kAIScanStart */ {kHasScanStarted,   {kInterruptAEnable, 3, 1},  kAcknowledgeScanStart},
    /* kAIScanStop  */ {{kAIStatus, 4, 1}, {kInterruptAEnable, 4, 1},  {kAIAcknowledge, 12, 1}},
    /* kCounter0TC  */ {{kAIStatus, 3, 1}, {kInterruptAEnable, 6, 1},  {kAIAcknowledge, 14, 1}},
    /* kPassThru0   */ {{kAIStatus, 0, 1}, {kInterruptAEnable, 9, 1}},
    /* kAOBCTC      */ {kHasBCTerminated,  {kInterruptBEnable, 0, 1},  kAcknowledgeBCTermination},
    /* kAOOverrun   */ {kHasAOUnderflowed, {kInterruptBEnable, 5, 1},  kAcknowledgeAOUnderflow},
    /* kAOFIFO      */ {kIsAOFIFORequesting, kEnableAOFIFOInterrupt},
    /* kAOUpdate    */ {kHasUpdated,       {kInterruptBEnable, 2, 1},  kAcknowledgeUpdate},
    /* kCounter1TC  */ {{kAOStatus, 3, 1}, {kInterruptBEnable, 9, 1},  {kAOAcknowledge, 14, 1}},
    /* kPassThru1   */ {{kAOStatus, 0, 1}, {kInterruptBEnable, 11, 1}},
}};
// clang-format on

bool isAIError(u32 source) {
    // Relies on the two errors being the first enumerators, 0 and 1, which also index
    // isAIErrorWanted_.
    return source <= kAIOverrun;
}

}  // namespace

tInterruptDispatcher::tInterruptDispatcher(u32 outputPolarity, u32 outputSelect, u32 passThru0Polarity,
                                           u32 passThru1Polarity, tMemMappedQRT& map, u32 interruptNumber,
                                           tStatus2& status)
    : tBusDispatcher(map.getBus(), interruptNumber, status), map_(map) {
    // The enables are cleared before the polarities change, so that a pass-through level that now
    // counts as asserted finds its source disabled.
    map.writeRegister(kInterruptAEnable, 0, &status);
    map.writeRegister(kInterruptBEnable, 0, &status);
    map.setField(kInterruptOutputPolarity, outputPolarity, &status);
    map.setField(kInterruptOutputSelect, outputSelect, &status);
    map.setField(kPassThru0Polarity, passThru0Polarity, &status);
    map.setField(kPassThru1Polarity, passThru1Polarity, &status);
    switchMasters(false, status);
}

tInterruptDispatcher::~tInterruptDispatcher() {
    // Must happen here: once the base destructor runs, calls no longer reach this class's
    // overrides.
    shutDown();
}

void tInterruptDispatcher::switchMasters(bool on, tStatus2& status) {
    map_.setField(kEnableGroupA, on, &status);
    map_.writeField(kEnableGroupB, on, &status);
}

// ---- Sources

void tInterruptDispatcher::switchSource(u32 source, bool on, tStatus2& status) {
    if (isAIError(source)) {
        // The flag is stored before the shared bit is worked out. Switching overflow off while
        // overrun is wanted gives false || true, so the bit stays on.
        isAIErrorWanted_[source] = on;
        on = isAIErrorWanted_[kAIOverflow] || isAIErrorWanted_[kAIOverrun];
    }
    map_.writeField(kSources[source].enable, on, &status);
}

bool tInterruptDispatcher::isEnabled(u32 source) const {
    if (isAIError(source))
        return isAIErrorWanted_[source];
    return source < kSourceCount && map_.getField(kSources[source].enable, nullptr) != 0;
}

bool tInterruptDispatcher::isAsserted(u32 source, tStatus2& status) {
    // The range is checked before the table is indexed. A status that already holds an error also
    // yields false, without a register read.
    if (source >= kSourceCount)
        raise(status, kStatusInconsistent);
    return status.code >= 0 && isAssertedIn(source, map_.readRegister(kSources[source].asserted.id, &status));
}

bool tInterruptDispatcher::isAssertedIn(u32 source, u32 word) const {
    // What counts as asserted for the FIFO follows its request mode: half full, full or, by
    // default, not empty. The table row supplies only the register to read.
    if (source != kAIFIFO)
        return kSources[source].asserted.extract(word) != 0;
    switch (map_.getField(kAIFIFORequest, nullptr)) {
        case kFromHalfFull: return kIsAIFIFOHalfFull.extract(word) != 0;
        case kWhileFull: return kIsAIFIFOFull.extract(word) != 0;
        default: return kIsAIFIFOEmpty.extract(word) == 0;
    }
}

void tInterruptDispatcher::acknowledge(u32 source, tStatus2& status) {
    if (source >= kSourceCount)
        raise(status, kStatusInconsistent);
    else if (const tField field = kSources[source].acknowledge; field.width != 0)
        map_.writeField(field, 1, &status);
}

// ---- Primary stage, at interrupt level

u32 tInterruptDispatcher::runPrimaryStage() {
    const u32 groupA = map_.readRegister(kAIStatus, nullptr);
    const u32 groupB = map_.readRegister(kAOStatus, nullptr);
    if (kIsGroupAAsserted.extract(groupA) == 0 && kIsGroupBAsserted.extract(groupB) == 0)
        return kNotItsEvent;

    const auto serveIfAsserted = [&](u32 source) {
        const tSourceRow& row = kSources[source];
        // Status bits are looked at whether enabled or not, so the enable bit decides if the
        // source takes part.
        const bool isRaised = isAssertedIn(source, row.asserted.id == kAIStatus ? groupA : groupB) &&
                              map_.getField(row.enable, nullptr) != 0;
        return isRaised ? serve(source) : kNotItsEvent;
    };
    u32 answers = kNotItsEvent;
    for (u32 source = 0; source < kSourceCount; ++source) {
        u32 answer = serveIfAsserted(source);
        // The increment also moves the loop past overrun. Both errors are served from the snapshot
        // before their common bit is written, once, through the overrun row.
        if (source == kAIOverflow)  // one acknowledge serves both errors
            answer |= serveIfAsserted(++source);
        if (answer != kNotItsEvent && kSources[source].acknowledge.width != 0)
            map_.writeField(kSources[source].acknowledge, 1, nullptr);
        answers |= answer;
    }
    return answers;
}

u32 tInterruptDispatcher::serve(u32 source) {
    // With only overrun wanted, an asserted overflow passes the shared enable bit but fails here;
    // switching it off then leaves the bit on for overrun.
    if (hasHandler(source) && isEnabled(source))
        return callPrimary(source);
    // No handler waits for this source, but it would hold the interrupt line up.
    nKvDiag100::runDropped([&](tStatus2& own) { switchSource(source, false, own); });
    return kHandled;
}

}  // namespace nKvQrt200
