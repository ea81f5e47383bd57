/*
 * Finds out which sources of a board raised an interrupt and has them served, and switches,
 * queries and acknowledges single sources for the rest of the driver. Both jobs run on the same
 * tables, in which a row ties a source number to its status, enable, disable and acknowledge
 * fields, with functions where plain fields do not suffice. At interrupt level the status word of
 * a group is read once and handed to the rows of that group. Commands look up the row by number
 * instead, and record in requested_ what was asked for, since some sources share one enable bit.
 */
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"

#include <span>

namespace nSylRLP100 {

using namespace nTarsel;

namespace {

using tRow = tTarselSourceRow;
using tDispatcher = tTarselInterruptDispatcher;

// A width of zero marks a row that has no such field.
constexpr tField kNoField{kGroupAStatus, 0, 0};
constexpr tField kAIFIFOLevel{kGroupAStatus, 12, 3};  // empty, half full, full
// The level field is three bits wide with the empty flag lowest, so a word of 0x1000 gives 1 and
// means no data. A level of 0, neither empty nor half full, already counts as data.
constexpr u32 kAIFIFOIsEmpty = 1;
constexpr u32 kAllLines = 0xFFFFFFFF;

// A counter's interrupt is on when two bits are set together. Its former enable, in the register of the
// group, stays off.
template <u32 Counter>
bool isCounterOn(tDispatcher& dispatcher, u32) {
    tTarsel& map = dispatcher.getMap();
    return map.getField(kCounterInterruptEnable1 + Counter, nullptr) != 0 &&
           map.getField(kCounterInterruptEnable2 + Counter, nullptr) != 0;
}

// The former enable is written as 0 both when switching on and when switching off, so that it
// cannot raise the interrupt a second way.
template <u32 Counter>
void switchCounter(tDispatcher& dispatcher, bool on, tStatus2* status) {
    tTarsel& map = dispatcher.getMap();
    map.setField(kCounterInterruptEnable1 + Counter, on, status);
    map.writeField(kCounterInterruptEnable2 + Counter, on, status);
    map.writeField(Counter == 0 ? kEnableCounter0Status : kEnableCounter1Status, 0, status);
}

bool isAIDataReady(tDispatcher&, u32 word) {
    return kAIFIFOLevel.extract(word) != kAIFIFOIsEmpty;
}

// A request is ignored while the FIFO is full, as there is no room to write. Full counts only if
// the other flags agree: request 1, full 1, above level 1 and empty 0 give false, but with empty 1
// the same request stands.
bool isAODataRequested(tDispatcher&, u32 word) {
    const bool isFull = kAOFIFOFull.extract(word) != 0 && kAOFIFOAboveLevel.extract(word) != 0 &&
                        kAOFIFOEmpty.extract(word) == 0;
    return kAODataRequest.extract(word) != 0 && !isFull;
}

// Reads a status bit that does not stand in the status word of its group.
template <tField Field>
bool isAssertedNow(tDispatcher& dispatcher, u32) {
    return dispatcher.getMap().readField(Field, nullptr) != 0;
}

// The overflow register is read only when no line shows a change, so a lost change alone is enough
// to count.
bool hasChanged(tDispatcher& dispatcher, u32 word) {
    return word != 0 || dispatcher.getMap().readRegister(kChangeOverflow, nullptr) != 0;
}

// Enabling and disabling are separate registers, so no former value has to be merged in. This
// switches all 32 lines; enableChangeDetection is the way to choose some of them.
void switchChange(tDispatcher& dispatcher, bool on, tStatus2* status) {
    dispatcher.getMap().writeDirect(on ? kChangeEnable : kChangeDisable, kAllLines, status);
}

void acknowledgeChange(tDispatcher& dispatcher, tStatus2* status) {
    tTarsel& map = dispatcher.getMap();
    map.writeDirect(kChangeAcknowledge, kAllLines, status);
    // Read after the first acknowledge, on every call, so that the register's latest value
    // reflects this event even if hasChanged did not need to look at it.
    if (map.readRegister(kChangeOverflow, status) != 0)
        map.writeDirect(kChangeOverflowAcknowledge, kAllLines, status);
}

// The acknowledge of a sample's end also acknowledges its start, unless the interrupt of the start is on and
// does so itself.
void acknowledgeSampleEnd(tDispatcher& dispatcher, tStatus2* status) {
    tTarsel& map = dispatcher.getMap();
    // With the start interrupt on, its bit is left out, so a start that arrived after its row was
    // served stays pending instead of vanishing with the end.
    const u32 start = map.getField(kEnableSampleStart, status) != 0 ? 0 : kAcknowledgeSampleStart.mask();
    map.writeDirect(kGroupAAcknowledge, kAcknowledgeSampleEnd.mask() | start, status);
}

// clang-format off

// Each table stands in the order of service.
constexpr std::array<tRow, 3> kAIFIFORows{{
    // source                     asserted                 enable                  disable                 acknowledge
    {kAIFIFOOverflowSource,       kAIFIFOOverflow,         kEnableAIErrors,        kEnableAIErrors,        kAcknowledgeAIErrors,       kConverterOverrunSource},
    {kConverterOverrunSource,     kConverterOverrun,       kEnableAIErrors,        kEnableAIErrors,        kAcknowledgeAIErrors,       kAIFIFOOverflowSource},
    {kAIFIFODataSource,           kAIFIFOLevel,            kEnableAIFIFOData,      kEnableAIFIFOData,      kNoField, kTarselSourceCount,
        isAIDataReady},
}};

// The status of counter 0 has neither an enable field nor a place in the group's word, which is
// why its row brings functions to test, query and switch it. The terminal count of the same
// counter is an ordinary row.
constexpr std::array<tRow, 7> kAITimingRows{{
    {kRecordEndSource,            kRecordEnd,              kEnableRecordEnd,       kEnableRecordEnd,       kAcknowledgeRecordEnd},
    {4,                           {kGroupAStatus, 7, 1},   {kGroupAEnable, 1, 1},  {kGroupAEnable, 1, 1},  {kGroupAAcknowledge, 9, 1}},
    {5,                           {kGroupAStatus, 8, 1},   {kGroupAEnable, 2, 1},  {kGroupAEnable, 2, 1},  {kGroupAAcknowledge, 10, 1}},
    {kSampleStartSource,          kSampleStart,            kEnableSampleStart,     kEnableSampleStart,     kAcknowledgeSampleStart},
    {kSampleEndSource,            kSampleEnd,              kEnableSampleEnd,       kEnableSampleEnd,       kAcknowledgeSampleEnd, kTarselSourceCount,
        nullptr, nullptr, nullptr, acknowledgeSampleEnd},
    {kCounter0StatusSource,       kCounterAsserted,        kNoField,               kNoField,               kAcknowledgeCounter0Status, kTarselSourceCount,
        isAssertedNow<kCounterAsserted>, isCounterOn<0>, switchCounter<0>},
    {kCounter0TerminalCountSource, kCounter0TerminalCount, kEnableCounter0TC,      kEnableCounter0TC,      kAcknowledgeCounter0TC},
}};

// Source 17 has its status in kJointStatus2, so it reads that register itself; testing bit 2 of
// the group's word would look at something else. The status of counter 1 is read separately for
// the same reason.
constexpr std::array<tRow, 10> kGroupB{{
    {kBufferCountSource,          kBCTerminalCount,        kEnableBCTerminalCount, kEnableBCTerminalCount, kAcknowledgeBCTerminalCount},
    {kAOFIFOErrorSource,          kAOFIFOError,            kEnableAOFIFOError,     kEnableAOFIFOError,     kAcknowledgeAOFIFOError},
    {kAODataRequestSource,        kAODataRequest,          kEnableAODataRequest,   kEnableAODataRequest,   kNoField, kTarselSourceCount,
        isAODataRequested},
    {15,                          {kGroupBStatus, 8, 1},   {kGroupBEnable, 1, 1},  {kGroupBEnable, 1, 1},  {kGroupBAcknowledge, 9, 1}},
    {16,                          {kGroupBStatus, 10, 1},  {kGroupBEnable, 3, 1},  {kGroupBEnable, 3, 1},  {kGroupBAcknowledge, 11, 1}},
    {17,                          {kJointStatus2, 2, 1},   {kGroupBEnable, 4, 1},  {kGroupBEnable, 4, 1},  {kGroupBAcknowledge, 12, 1}, kTarselSourceCount,
        isAssertedNow<tField{kJointStatus2, 2, 1}>},
    {18,                          {kGroupBStatus, 6, 1},   {kGroupBEnable, 6, 1},  {kGroupBEnable, 6, 1},  {kGroupBAcknowledge, 7, 1}},
    {kAOUpdateSource,             kAOUpdate,               kEnableAOUpdate,        kEnableAOUpdate,        kAcknowledgeAOUpdate},
    {kCounter1StatusSource,       kCounterAsserted + 1,    kNoField,               kNoField,               kAcknowledgeCounter1Status, kTarselSourceCount,
        isAssertedNow<kCounterAsserted + 1>, isCounterOn<1>, switchCounter<1>},
    {kCounter1TerminalCountSource, kCounter1TerminalCount, kEnableCounter1TC,      kEnableCounter1TC,      kAcknowledgeCounter1TC},
}};

// Enable and disable are different command bits here, and switching either way means writing a 1.
// The errors come in pairs that share their enable, disable and acknowledge bits, so each row
// names the other as its partner. Requests and the empty state have nothing to acknowledge.
constexpr std::array<tRow, 7> kGroupC{{
    {kCDOUnderflowSource,         kCDOUnderflow,           kEnableCDOErrors,       kDisableCDOErrors,      kAcknowledgeCDOErrors,      kCDOOverrunSource},
    {kCDOOverrunSource,           kCDOOverrun,             kEnableCDOErrors,       kDisableCDOErrors,      kAcknowledgeCDOErrors,      kCDOUnderflowSource},
    {kCDIOverflowSource,          kCDIOverflow,            kEnableCDIErrors,       kDisableCDIErrors,      kAcknowledgeCDIErrors,      kCDIOverrunSource},
    {kCDIOverrunSource,           kCDIOverrun,             kEnableCDIErrors,       kDisableCDIErrors,      kAcknowledgeCDIErrors,      kCDIOverflowSource},
    {kCDIRequestSource,           kCDITransferRequest,     kEnableCDIRequest,      kDisableCDIRequest,     kNoField},
    {kCDORequestSource,           kCDOTransferRequest,     kEnableCDORequest,      kDisableCDORequest,     kNoField},
    {kCDOEmptySource,             kCDOEmpty,               kEnableCDOEmpty,        kDisableCDOEmpty,       kNoField},
}};

// Shares the assertion flag of group C but has its own status register. The source numbers are
// consecutive from kAOFaultSource, one for each status bit.
constexpr std::array<tRow, 4> kAOFaultRows{{
    {kAOFaultSource + 0,          {kAOFaultStatus, 0, 1},  kEnableAOFault[0],      kEnableAOFault[0],      kNoField},
    {kAOFaultSource + 1,          {kAOFaultStatus, 1, 1},  kEnableAOFault[1],      kEnableAOFault[1],      kNoField},
    {kAOFaultSource + 2,          {kAOFaultStatus, 2, 1},  kEnableAOFault[2],      kEnableAOFault[2],      kNoField},
    {kAOFaultSource + 3,          {kAOFaultStatus, 3, 1},  kEnableAOFault[3],      kEnableAOFault[3],      kNoField},
}};

// The asserted field spans the whole register, one bit per line, so all 32 lines count as one
// source.
constexpr std::array<tRow, 1> kChangeDetection{{
    {kChangeDetectionSource,      {kChangeStatus, 0, 32},  kNoField,               kNoField,               kNoField, kTarselSourceCount,
        hasChanged, nullptr, switchChange, acknowledgeChange},
}};
// clang-format on

}  // namespace

// What commands have switched on survives the reset of the map, and a process that has died may have left it
// on.
tTarselInterruptDispatcher::tTarselInterruptDispatcher(tTarsel& map, u32 interruptNumber, tStatus2& status)
    : tBusDispatcher(map.getBus(), interruptNumber, status), map_(map) {
    // Besides the interrupts this stops the CDI and CDO engines themselves.
    for (const tField& command : {kDisableCDIRequest, kDisableCDIErrors, kDisableCDORequest,
                                  kDisableCDOErrors, kDisableCDOEmpty, kStopCDI, kStopCDO})
        map.writeField(command, 1, &status);
    // Switched off before it is acknowledged; the other way round, a change between the two steps
    // could remain pending.
    switchChange(*this, false, &status);
    acknowledgeChange(*this, &status);
}

tTarselInterruptDispatcher::~tTarselInterruptDispatcher() {
    // Done here because the members of this class are gone by the time the base destructor runs.
    shutDown();
}

void tTarselInterruptDispatcher::enableInterrupts(tStatus2& status) {
    // Opens the three group enables and leaves those of the sources as they are. The primary stage
    // looks at the same bits and skips a group that is off.
    for (const tField& enable : {kEnableGroupA, kEnableGroupB, kEnableGroupC})
        map_.writeField(enable, 1, &status);
}

void tTarselInterruptDispatcher::disableInterrupts(tStatus2& status) {
    for (const tField& enable : {kEnableGroupA, kEnableGroupB, kEnableGroupC})
        map_.writeField(enable, 0, &status);
}

// ---- Primary stage, at interrupt level

u32 tTarselInterruptDispatcher::runPrimaryStage() {
    // An answer from one group does not end the search: several groups may be asserted at once,
    // and their answers are ORed. Register access passes no status here, so errors at this level
    // go unreported.
    u32 answers = serviceGroupA();
    if (map_.getField(kEnableGroupB, nullptr) != 0) {
        const u32 word = map_.readRegister(kGroupBStatus, nullptr);
        if (kGroupBAsserted.extract(word) != 0)
            answers |= serveRows<kGroupB>(word);
    }
    // Unlike in groups A and B, the assertion flag is not taken from the status word but read on
    // its own first.
    if (map_.getField(kEnableGroupC, nullptr) != 0 && map_.readField(kGroupCAsserted, nullptr) != 0) {
        answers |= serveRows<kGroupC>(map_.readRegister(kGroupCStatus, nullptr));
        answers |= serveRows<kAOFaultRows>(map_.readRegister(kAOFaultStatus, nullptr));
    }
    // Change detection is tested apart from the group flags and does not depend on a group being
    // enabled.
    if (isRequested(kChangeDetectionSource))
        answers |= serviceChangeDetection();
    return answers;
}

u32 tTarselInterruptDispatcher::serviceGroupA() {
    if (map_.getField(kEnableGroupA, nullptr) == 0)
        return kNotItsEvent;
    // One read serves both tables, so the FIFO rows and the timing rows judge the same moment. The
    // FIFO rows go first.
    const u32 word = map_.readRegister(kGroupAStatus, nullptr);
    if (kGroupAAsserted.extract(word) == 0)
        return kNotItsEvent;
    const u32 answers = serveRows<kAIFIFORows>(word);
    return answers | serviceAITiming(word);
}

u32 tTarselInterruptDispatcher::serviceAITiming(u32 word) {
    return serveRows<kAITimingRows>(word);
}

// Acknowledges the changes before the handler looks at the lines. A later acknowledge could take away an edge
// that the handler has not seen. What was found of lost changes stays in the shadow of kChangeOverflow.
u32 tTarselInterruptDispatcher::serviceChangeDetection() {
    constexpr u32 kAnyLine = 1;
    if (!hasChanged(*this, map_.readRegister(kChangeStatus, nullptr)))
        return kNotItsEvent;
    acknowledgeChange(*this, nullptr);
    // The lines are acknowledged by now, so the status register can no longer tell what happened.
    // Any nonzero word means a change to hasChanged, and 1 is passed for that reason.
    return serve(kChangeDetection[0], kAnyLine);
}

// Switches off a source that nobody waits for, because it would hold the interrupt line.
u32 tTarselInterruptDispatcher::dismiss(const tRow& row) {
    // Partners share an enable bit. If nobody waits for the CDO underflow but somebody waits for
    // the overrun, switching off the first would silence the second, so the bit stays on.
    if (row.partner == kTarselSourceCount || !isAwaited(row.partner, row.source))
        switchRow(row, false, nullptr);
    return kHandled;
}

// ---- Sources

const tRow* tTarselInterruptDispatcher::findRow(u32 source, tStatus2* status) const {
    // The rows have static storage, so the pointer returned stays valid. A source that stands in
    // no table gives null and kStatusInconsistent.
    static constexpr std::span<const tRow> kTables[] = {kAIFIFORows, kAITimingRows, kGroupB,
                                                        kGroupC,     kAOFaultRows,  kChangeDetection};
    for (const std::span<const tRow> rows : kTables) {
        for (const tRow& row : rows) {
            if (row.source == source)
                return &row;
        }
    }
    raise(status, kStatusInconsistent);
    return nullptr;
}

u32 tTarselInterruptDispatcher::readStatusWord(const tRow& row, tStatus2* status) {
    // Takes the register from the row rather than from the group: for source 17 this reads
    // kJointStatus2, not kGroupBStatus.
    return map_.readRegister(row.asserted.id, status);
}

void tTarselInterruptDispatcher::switchRow(const tRow& row, bool on, tStatus2* status) {
    // A row's own function takes precedence, since such a row may have kNoField as its enable.
    if (row.switchTo != nullptr) {
        row.switchTo(*this, on, status);
    } else if (row.enable.id == kGroupCCommand) {
        map_.writeField(on ? row.enable : row.disable, 1, status);
        // commands_ remembers what is on by the enable bit in both directions. Disabling clears
        // that bit and not the disable bit, which is a different one.
        commands_ = on ? commands_ | row.enable.mask() : commands_ & ~row.enable.mask();
    } else {
        // In these groups one field does both, written as 1 or 0.
        map_.writeField(row.enable, on, status);
    }
}

void tTarselInterruptDispatcher::switchSource(u32 source, bool on, tStatus2& status) {
    const tRow* const row = findRow(source, &status);
    if (row == nullptr)
        return;
    switchRow(*row, on, &status);
    // A 64-bit one is needed so that source numbers from 32 upward still have a bit of their own;
    // source 17, for example, is 0x20000.
    const u64 bit = u64{1} << source;
    requested_ = on ? requested_ | bit : requested_ & ~bit;
}

void tTarselInterruptDispatcher::enableChangeDetection(u32 lines, tStatus2& status) {
    if (status.code < 0)
        return;
    // The enable and the note in requested_ belong together. Without the atomic section an
    // interrupt could come between them, when the lines are on but the source does not yet count
    // as requested.
    runAtomically(getBus(), status, [&] {
        map_.writeDirect(kChangeEnable, lines, &status);
        requested_ = requested_ | u64{1} << kChangeDetectionSource;
    });
}

bool tTarselInterruptDispatcher::isEnabled(u32 source, tStatus2& status) {
    if (status.code < 0)
        return false;
    const tRow* const row = findRow(source, &status);
    if (row == nullptr)
        return false;
    const u32 word = readStatusWord(*row, &status);
    // A shared enable bit cannot tell partners apart. If only the CDO overrun was switched on, the
    // bit is set for the underflow too, and requested_ is what makes the answer for the underflow
    // false.
    return status.code >= 0 && isSwitchedOn(*row, word) &&
           (row->partner == kTarselSourceCount || isRequested(source));
}

bool tTarselInterruptDispatcher::isAsserted(u32 source, tStatus2& status) {
    if (status.code < 0)
        return false;
    const tRow* const row = findRow(source, &status);
    if (row == nullptr)
        return false;
    const u32 word = readStatusWord(*row, &status);
    // The word counts only if the read succeeded. Warnings have positive codes and do not spoil
    // the answer.
    return status.code >= 0 && isAsserted(*row, word);
}

void tTarselInterruptDispatcher::acknowledge(u32 source, tStatus2& status) {
    if (status.code < 0)
        return;
    // For an unknown source findRow has already put the error into status, so nothing more is
    // done.
    if (const tRow* const row = findRow(source, &status))
        acknowledge(*row, &status);
}

}  // namespace nSylRLP100
