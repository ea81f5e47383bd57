/*
 * Takes a counter through its life: settings and handlers are first collected in memory, commit
 * writes them out, arm enables the interrupts and starts the counting, and disarm and uncommit
 * take those steps back. One flag for committed and one for armed decide what a call may do. A
 * pool around it lends the counter to one holder at a time and returns it to rest in between.
 * Routing fields of the pair go straight to the register map.
 */
#include "kvvctrp/counters.h"

#include <utility>

#include "kvdiagp/statusHelpers.h"

namespace nKvVctR100 {

using nKvDiag100::tStatus2;
using nKvRtkit100::iInterruptHandler;
using nKvRtkit100::iSecondaryInterruptHandler;

namespace {

// Generic fields of a counter.
enum tIndex : u32 { kArmCommand = 1, kLoadCommand = 3, kDisarmCommand = 4, kCountIndex = 60 };

struct tSettingRow {
    u32 index;
    u32 tVCTCounterSettings::* setting;
};

// clang-format off
constexpr tSettingRow kSettingRows[] = {
    {28, &tVCTCounterSettings::source},
    {29, &tVCTCounterSettings::gate},
    {31, &tVCTCounterSettings::gatePolarity},
    {33, &tVCTCounterSettings::sourcePolarity},
    {36, &tVCTCounterSettings::gateMode},
    {37, &tVCTCounterSettings::countUp},
    {39, &tVCTCounterSettings::stopAtTerminalCount},
    {40, &tVCTCounterSettings::alternateLoads},
    {41, &tVCTCounterSettings::toggleOutput},
    {34, &tVCTCounterSettings::loadA},
    {35, &tVCTCounterSettings::loadB},
};
// clang-format on

void refuse(tStatus2& status, i32 code, std::source_location place = std::source_location::current()) {
    // The default argument is evaluated where refuse is called, so the report points at the
    // refusing method and not at this helper.
    raise(status, code, {"counters", place, "kvvctp"});
}

}  // namespace

void tVCTCounter::setSettings(const tVCTCounterSettings& settings, tStatus2& status) {
    if (isCommitted_)
        refuse(status, kStatusWrongState);
    if (status.code >= 0)
        settings_ = settings;
}

void tVCTCounter::setHandlers(iInterruptHandler* primary, iSecondaryInterruptHandler* secondary) {
    // Ignored without an error once committed, because the interrupt side already holds the
    // earlier pair.
    if (!isCommitted_)
        terminalCountHandlers_ = {primary, secondary};
}

void tVCTCounter::setDataHandlers(iInterruptHandler* primary, iSecondaryInterruptHandler* secondary) {
    if (!isCommitted_)
        dataHandlers_ = {primary, secondary};
}

void tVCTCounter::commit(tStatus2& status) {
    if (isArmed_)
        refuse(status, kStatusWrongState);
    program(status);
    // Committing again while disarmed rewrites the registers but keeps the handlers, which cannot
    // have changed since. After an error the flag keeps its old value.
    if (status.code >= 0 && !std::exchange(isCommitted_, true))
        handOver(terminalCountHandlers_, dataHandlers_);
}

void tVCTCounter::program(tStatus2& status) {
    if (status.code >= 0)
        registers_->lockConfiguration(counter_, status);
    if (status.code < 0)
        return;
    for (const tSettingRow& row : kSettingRows)
        registers_->write(counter_, row.index, settings_.*row.setting, registers_->kIfChanged, status);
    // A command writes the same 1 every time, so unforced it could be left out as unchanged. It
    // follows the loop so that the load values are in place.
    registers_->write(counter_, kLoadCommand, 1, registers_->kForced, status);
    // Runs with a status of its own, so that a failed write above does not leave the configuration
    // locked.
    runMerged(status, [this](tStatus2& own) { registers_->unlockConfiguration(counter_, own); });
}

void tVCTCounter::handOver(const tHandlers& terminalCount, const tHandlers& data) {
    interrupts_->setKindAHandlers(counter_, terminalCount.primary, terminalCount.secondary);
    interrupts_->setKindBHandlers(counter_, data.primary, data.secondary);
}

void tVCTCounter::arm(tStatus2& status) {
    if (!isCommitted_)
        refuse(status, kStatusWrongState);
    if (status.code < 0)
        return;
    isArmed_ = true;  // the first terminal count may come before the command has returned
    // Decided here and kept, so that disarm switches off what was enabled. With a DMA channel,
    // kind B stays off even if data handlers are set.
    isDataEnabled_ = dataHandlers_.primary != nullptr && !dmaChannel_;
    if (terminalCountHandlers_.primary != nullptr)
        interrupts_->enableKindA(counter_, status);
    if (isDataEnabled_)
        interrupts_->enableKindB(counter_, status);
    registers_->write(counter_, kArmCommand, 1, registers_->kForced, status);
    undoOnError(status, [this](tStatus2& own) { disarm(own); });
}

void tVCTCounter::disarm(tStatus2& status) {
    // The exchange lets one caller through when a handler and another thread disarm together. On a
    // counter that is not armed this does nothing.
    if (!isArmed_.exchange(false))
        return;
    runMerged(status, [this](tStatus2& own) {
        registers_->write(counter_, kDisarmCommand, 1, registers_->kForced, own);
    });
    interrupts_->disableKindA(counter_, status);
    if (isDataEnabled_)  // else its enable bit may be that of the DMA requests
        interrupts_->disableKindB(counter_, status);
}

void tVCTCounter::uncommit(tStatus2& status) {
    // Must come first: handlers may change only while their kind is disabled.
    disarm(status);
    disableDMA(status);
    if (isCommitted_)
        handOver({}, {});
    isCommitted_ = false;
}

u32 tVCTCounter::read(tStatus2& status) {
    return status.code >= 0 ? registers_->read(counter_, kCountIndex, status) : 0;
}

void tVCTCounter::enableDMA(u32 dmaChannel, tStatus2& status) {
    if (dmaChannel_ || isArmed_)
        refuse(status, dmaChannel_ ? kStatusHeldByOther : kStatusWrongState);
    if (status.code < 0)
        return;
    // Stored before connecting, so that disableDMA finds a channel to disconnect if connecting
    // fails.
    dmaChannel_ = dmaChannel;
    dmaTap_->connect(dmaChannel, counter_, status);
    undoOnError(status, [this](tStatus2& own) { disableDMA(own); });
}

void tVCTCounter::disableDMA(tStatus2& status) {
    if (const auto channel = std::exchange(dmaChannel_, std::nullopt))
        runMerged(status, [&](tStatus2& own) { dmaTap_->disconnect(*channel, counter_, own); });
}

tVCTCounterResource::tVCTCounterResource(tSyncAtomicU32* useCount, u32 counter,
                                         nKvVct100::iVCTCtrRegisters* registers,
                                         nKvVct100::iVCTCtrInterrupts* interrupts, iVCTDMATap* dmaTap,
                                         tStatus2& status)
    : iTypeSafeResource(&counter_), useCount_(useCount), counter_(counter, registers, interrupts, dmaTap) {
    // The refusal is kept as well as reported, so that reserve goes on refusing a counter that was
    // built with wrong arguments.
    if (counter > 1)
        refusal_ = kStatusInconsistent;
    else if (registers == nullptr || interrupts == nullptr || dmaTap == nullptr)
        refusal_ = kStatusObjectMissing;
    refuse(status, refusal_);
}

tVCTCounterResource::~tVCTCounterResource() {
    nKvDiag100::runDropped([this](tStatus2& own) { counter_.uncommit(own); });
}

u32 tVCTCounterResource::reserve(nKvRt100::iResourceIdentifier* identifier, tStatus2& status) {
    refuse(status, refusal_);
    if (status.code < 0 || strategy_.reserve(identifier, status) == 0)
        return 0;
    if (useCount_ != nullptr)
        useCount_->increment();
    return 1;
}

// The next holder must not inherit handlers that may be gone.
void tVCTCounterResource::release(nKvRt100::iResourceIdentifier* identifier, tStatus2& status) {
    // A second release must not lower the shared use count again.
    if (strategy_.holder == 0)
        return;
    // Uncommit goes first because the setters below do nothing on a committed counter. The
    // strategy lets go only after the cleaning, so the next holder finds the counter at rest.
    counter_.uncommit(status);
    counter_.setHandlers(nullptr, nullptr);
    counter_.setDataHandlers(nullptr, nullptr);
    // setSettings stores nothing on a failed status, so an error from uncommit would otherwise
    // leave the old settings in place.
    runMerged(status, [this](tStatus2& own) { counter_.setSettings({}, own); });
    strategy_.release(identifier, status);
    if (useCount_ != nullptr)
        useCount_->decrement();
}

void tRoutableCtrPair::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    if (status.code >= 0)
        map_->writeFieldLocked(id, value, status);
}

void tRoutableCtrPair::setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                                            tStatus2& status) {
    // After a failure the remaining pairs are skipped, while those before it stay written.
    for (const auto& [id, value] : pairs)
        setRoutingAttribute(id, value, status);
}

}  // namespace nKvVctR100
