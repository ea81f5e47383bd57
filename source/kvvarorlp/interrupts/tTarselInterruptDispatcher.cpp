#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"

namespace nSylRLP100 {

using namespace nTarsel;

namespace {

using tRow = tTarselSourceRow;
using tDispatcher = tTarselInterruptDispatcher;

constexpr tField kNoField{kGroupAStatus, 0, 0};
constexpr u32 kAllLines = 0xFFFFFFFF;

// The counter's own status needs two bits together, and its former enable in the group's register off.
template <u32 Counter>
bool isCounterOn(tDispatcher& dispatcher) {
    tTarsel& map = dispatcher.getMap();
    return map.getField(kCounterInterruptEnable1 + Counter, nullptr) != 0 &&
           map.getField(kCounterInterruptEnable2 + Counter, nullptr) != 0;
}

template <u32 Counter>
void switchCounter(tDispatcher& dispatcher, bool on, tStatus2* status) {
    tTarsel& map = dispatcher.getMap();
    map.setField(kCounterInterruptEnable1 + Counter, on, status);
    map.writeField(kCounterInterruptEnable2 + Counter, on, status);
    map.writeField(Counter == 0 ? kEnableCounter0Status : kEnableCounter1Status, 0, status);
}

bool isAIDataReady(tDispatcher&, u32 word) {
    return (word & 0x7000) != 0x1000;
}

bool isAODataRequested(tDispatcher&, u32 word) {
    return kAODataRequest.extract(word) != 0 && (word & 0x7000) != 0x6000;
}

// Status bits that do not stand in the group's word.
template <tField Field>
bool isAssertedNow(tDispatcher& dispatcher, u32) {
    return dispatcher.getMap().readField(Field, nullptr) != 0;
}

bool hasChanged(tDispatcher& dispatcher, u32 word) {
    return word != 0 || dispatcher.getMap().readRegister(kChangeOverflow, nullptr) != 0;
}

void switchChange(tDispatcher& dispatcher, bool on, tStatus2* status) {
    dispatcher.getMap().writeDirect(on ? kChangeEnable : kChangeDisable, kAllLines, status);
}

void acknowledgeChange(tDispatcher& dispatcher, tStatus2* status) {
    tTarsel& map = dispatcher.getMap();
    map.writeDirect(kChangeAcknowledge, kAllLines, status);
    if (map.readRegister(kChangeOverflow, status) != 0)
        map.writeDirect(kChangeOverflowAcknowledge, kAllLines, status);
}

// The acknowledge of a sample's end takes its start along when nobody else will.
void acknowledgeSampleEnd(tDispatcher& dispatcher, tStatus2* status) {
    tTarsel& map = dispatcher.getMap();
    const u32 start = map.getField(kEnableSampleStart, status) != 0 ? 0 : kAcknowledgeSampleStart.mask();
    map.writeDirect(kGroupAAcknowledge, kAcknowledgeSampleEnd.mask() | start, status);
}

// clang-format off

// Each table stands in the order of service; partners stand together.
constexpr std::array<tRow, 10> kGroupA{{
    // source                     asserted                 enable                  disable                 acknowledge
    {kAIFIFOOverflowSource,       kAIFIFOOverflow,         kEnableAIErrors,        kEnableAIErrors,        kAcknowledgeAIErrors,       kConverterOverrunSource},
    {kConverterOverrunSource,     kConverterOverrun,       kEnableAIErrors,        kEnableAIErrors,        kAcknowledgeAIErrors,       kAIFIFOOverflowSource},
    {kAIFIFODataSource,           {kGroupAStatus, 12, 3},  kEnableAIFIFOData,      kEnableAIFIFOData,      kNoField, kTarselSourceCount,
        isAIDataReady},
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

constexpr std::array<tRow, 7> kGroupC{{
    {kCDOUnderflowSource,         kCDOUnderflow,           kEnableCDOErrors,       kDisableCDOErrors,      kAcknowledgeCDOErrors,      kCDOOverrunSource},
    {kCDOOverrunSource,           kCDOOverrun,             kEnableCDOErrors,       kDisableCDOErrors,      kAcknowledgeCDOErrors,      kCDOUnderflowSource},
    {kCDIOverflowSource,          kCDIOverflow,            kEnableCDIErrors,       kDisableCDIErrors,      kAcknowledgeCDIErrors,      kCDIOverrunSource},
    {kCDIOverrunSource,           kCDIOverrun,             kEnableCDIErrors,       kDisableCDIErrors,      kAcknowledgeCDIErrors,      kCDIOverflowSource},
    {kCDIRequestSource,           kCDITransferRequest,     kEnableCDIRequest,      kDisableCDIRequest,     kNoField},
    {kCDORequestSource,           kCDOTransferRequest,     kEnableCDORequest,      kDisableCDORequest,     kNoField},
    {kCDOEmptySource,             kCDOEmpty,               kEnableCDOEmpty,        kDisableCDOEmpty,       kNoField},
}};

constexpr std::array<tRow, 4> kAOFaultRows{{
    {kAOFaultSource + 0,          {kAOFaultStatus, 0, 1},  kEnableAOFault[0],      kEnableAOFault[0],      kNoField},
    {kAOFaultSource + 1,          {kAOFaultStatus, 1, 1},  kEnableAOFault[1],      kEnableAOFault[1],      kNoField},
    {kAOFaultSource + 2,          {kAOFaultStatus, 2, 1},  kEnableAOFault[2],      kEnableAOFault[2],      kNoField},
    {kAOFaultSource + 3,          {kAOFaultStatus, 3, 1},  kEnableAOFault[3],      kEnableAOFault[3],      kNoField},
}};

constexpr std::array<tRow, 1> kChangeDetection{{
    {kChangeDetectionSource,      {kChangeStatus, 0, 32},  kNoField,               kNoField,               kNoField, kTarselSourceCount,
        hasChanged, nullptr, switchChange, acknowledgeChange},
}};
// clang-format on

}  // namespace

tTarselInterruptDispatcher::tTarselInterruptDispatcher(tTarsel& map, u32 interruptNumber, tStatus2& status)
    : tTwoStageDispatcher(map.getBus(), status),
      groupA_(kGroupA),
      map_(map),
      interruptNumber_(interruptNumber) {
    for (const tField& command :
         {kDisableCDIRequest, kDisableCDIErrors, kDisableCDORequest, kDisableCDOErrors, kDisableCDOEmpty})
        map.writeField(command, 1, &status);
}

tTarselInterruptDispatcher::~tTarselInterruptDispatcher() {
    shutDown();
}

void tTarselInterruptDispatcher::connect(tStatus2& status) {
    attachment_ = getBus()->attachInterrupt(interruptNumber_, primary_, &secondary_, &status.code);
    runAtomically(getBus(), status, [&] { enableInterrupts(status); });
}

void tTarselInterruptDispatcher::disconnect(tStatus2& status) {
    runMerged(status, [&](tStatus2& own) { runAtomically(getBus(), own, [&] { disableInterrupts(own); }); });
    getBus()->detachInterrupt(attachment_, &status.code);
    attachment_ = 0;
}

void tTarselInterruptDispatcher::enableInterrupts(tStatus2& status) {
    for (const tField& enable : {kEnableGroupA, kEnableGroupB, kEnableGroupC})
        map_.writeField(enable, 1, &status);
}

void tTarselInterruptDispatcher::disableInterrupts(tStatus2& status) {
    for (const tField& enable : {kEnableGroupA, kEnableGroupB, kEnableGroupC})
        map_.writeField(enable, 0, &status);
}

// ---- Primary stage, at interrupt level

u32 tTarselInterruptDispatcher::runPrimaryStage() {
    u32 word = 0;
    u32 result = 0;
    if (readGroupA(word))
        result |= serve(groupA_, word);
    if (map_.getField(kEnableGroupB, nullptr) != 0) {
        word = map_.readRegister(kGroupBStatus, nullptr);
        if (kGroupBAsserted.extract(word) != 0)
            result |= serve(kGroupB, word);
    }
    if (map_.getField(kEnableGroupC, nullptr) != 0 && (map_.readRegister(kGroupCSummary, nullptr) & 1) != 0) {
        result |= serve(kGroupC, map_.readRegister(kGroupCStatus, nullptr));
        result |= serve(kAOFaultRows, map_.readRegister(kAOFaultStatus, nullptr));
    }
    if (isRequested(kChangeDetectionSource))
        result |= serveChange();
    return (result & 1) != 0 ? 1 : result;
}

// The acknowledge comes before the handler's look at the lines: after it, it would take an edge away that the
// handler has not seen. What it has found of lost changes stays in the shadow of kChangeOverflow.
u32 tTarselInterruptDispatcher::serveChange() {
    constexpr u32 kAnyLine = 1;
    if (!hasChanged(*this, map_.readRegister(kChangeStatus, nullptr)))
        return 0;
    acknowledgeChange(*this, nullptr);
    return serve(kChangeDetection[0], kAnyLine);
}

bool tTarselInterruptDispatcher::readGroupA(u32& word) {
    if (map_.getField(kEnableGroupA, nullptr) == 0)
        return false;
    word = map_.readRegister(kGroupAStatus, nullptr);
    return kGroupAAsserted.extract(word) != 0;
}

// Answers 2 when something was handled, with bit 0 when a handler wants the secondary stage.
u32 tTarselInterruptDispatcher::serve(std::span<const tRow> rows, u32 word) {
    u32 result = 0;
    for (std::size_t n = 0; n < rows.size(); ++n) {
        const tRow& row = rows[n];
        u32 answer = serve(row, word);
        if (n + 1 < rows.size() && row.partner == rows[n + 1].source)
            answer |= serve(rows[++n], word);
        if (answer != 0)
            acknowledge(row, nullptr);
        result |= answer;
    }
    return result;
}

u32 tTarselInterruptDispatcher::serve(const tRow& row, u32 word) {
    // A bit of the word is looked at first, being at hand; other conditions may need a register.
    if (row.isAsserted == nullptr && row.asserted.extract(word) == 0)
        return 0;
    if (!isSwitchedOn(row) || !isAsserted(row, word))
        return 0;
    const bool isShared = row.partner < kTarselSourceCount;
    const auto isAwaited = [&](u32 source) {
        return hasHandler(source) && (!isShared || isRequested(source));
    };
    if (!isAwaited(row.source)) {
        // Nobody waits for it, but it would hold the line up.
        if (!isShared || !isAwaited(row.partner))
            switchRow(row, false, nullptr);
        return 2;
    }
    const u32 answer = callPrimary(row.source);
    return answer == 2 ? 3 : answer == 1 ? 2 : 0;
}

// ---- Sources

const tRow* tTarselInterruptDispatcher::findRow(u32 source, tStatus2* status) const {
    for (std::span<const tRow> rows :
         {std::span<const tRow>(groupA_), std::span<const tRow>(kGroupB), std::span<const tRow>(kGroupC),
          std::span<const tRow>(kAOFaultRows), std::span<const tRow>(kChangeDetection)}) {
        for (const tRow& row : rows) {
            if (row.source == source)
                return &row;
        }
    }
    raise(status, kStatusInconsistent);
    return nullptr;
}

bool tTarselInterruptDispatcher::isSwitchedOn(const tRow& row) {
    if (row.isSwitchedOn != nullptr)
        return row.isSwitchedOn(*this);
    if (row.enable.width == 0)
        return isRequested(row.source);
    if (row.enable.id == kGroupCCommand)
        return (commands_ & row.enable.mask()) != 0;
    return map_.getField(row.enable, nullptr) != 0;
}

bool tTarselInterruptDispatcher::isAsserted(const tRow& row, u32 word) {
    return row.isAsserted != nullptr ? row.isAsserted(*this, word) : row.asserted.extract(word) != 0;
}

void tTarselInterruptDispatcher::switchRow(const tRow& row, bool on, tStatus2* status) {
    if (row.switchTo != nullptr) {
        row.switchTo(*this, on, status);
    } else if (row.enable.id == kGroupCCommand) {
        map_.writeField(on ? row.enable : row.disable, 1, status);
        commands_ = on ? commands_ | row.enable.mask() : commands_ & ~row.enable.mask();
    } else {
        map_.writeField(row.enable, on, status);
    }
}

void tTarselInterruptDispatcher::acknowledge(const tRow& row, tStatus2* status) {
    if (row.acknowledgeBy != nullptr)
        row.acknowledgeBy(*this, status);
    else if (row.acknowledge.width != 0)
        map_.writeField(row.acknowledge, 1, status);
}

void tTarselInterruptDispatcher::switchSource(u32 source, bool on, tStatus2& status) {
    const tRow* const row = findRow(source, &status);
    if (row == nullptr)
        return;
    switchRow(*row, on, &status);
    const u64 bit = u64{1} << source;
    requested_ = on ? requested_ | bit : requested_ & ~bit;
}

void tTarselInterruptDispatcher::enableChangeDetection(u32 lines, tStatus2& status) {
    if (status.code < 0)
        return;
    runAtomically(getBus(), status, [&] {
        map_.writeDirect(kChangeEnable, lines, &status);
        requested_ = requested_ | u64{1} << kChangeDetectionSource;
    });
}

bool tTarselInterruptDispatcher::isEnabled(u32 source, tStatus2& status) {
    if (status.code < 0)
        return false;
    const tRow* const row = findRow(source, &status);
    return row != nullptr && isSwitchedOn(*row) &&
           (row->partner == kTarselSourceCount || isRequested(source));
}

bool tTarselInterruptDispatcher::isAsserted(u32 source, tStatus2& status) {
    if (status.code < 0)
        return false;
    const tRow* const row = findRow(source, &status);
    if (row == nullptr)
        return false;
    const u32 word = map_.readRegister(row->asserted.id, &status);
    return status.code >= 0 && isAsserted(*row, word);
}

void tTarselInterruptDispatcher::acknowledge(u32 source, tStatus2& status) {
    if (status.code < 0)
        return;
    if (const tRow* const row = findRow(source, &status))
        acknowledge(*row, &status);
}

}  // namespace nSylRLP100
