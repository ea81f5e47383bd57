/*
 * Takes one of the chip's counters through commit, arm, disarm and uncommit, and wraps it in a
 * pool for one holder at a time. Settings and handlers are only stored until commit resets the
 * counter, writes them and loads it. Three flags record what is attached, armed or moved by DMA,
 * so the undoing steps act only on what was done and may be repeated. Undoing runs backwards:
 * disarm, detach the handler, then drop the DMA path.
 */
#include "kvqrtrp/tQRTCounter.h"

#include "kvhostp/hostMemory.h"

namespace nKvQrtR100 {

using namespace nKvQrt200;

namespace {

// Pairs a field, given for counter 0, with the setting that fills it. The one table serves the
// width check, the setting and the flush, so a new setting needs a single row here.
struct tCounterSetting {
    tField field;
    u32 tQRTCounterSettings::* value;
};
// clang-format off
constexpr tCounterSetting kCounterSettings[] = {
    {kCountsUp,              &tQRTCounterSettings::countUp},
    {kCounterGateMode,       &tQRTCounterSettings::gateMode},
    {kAlternatesLoads,       &tQRTCounterSettings::alternateLoads},
    {kTogglesOutput,         &tQRTCounterSettings::toggleOutput},
    {kStopsAtTerminalCount,  &tQRTCounterSettings::stopAtTerminalCount},
    {kCounterSource,         &tQRTCounterSettings::source},
    {kCounterGate,           &tQRTCounterSettings::gate},
    {kCounterGatePolarity,   &tQRTCounterSettings::gatePolarity},
    {kCounterSourcePolarity, &tQRTCounterSettings::sourcePolarity},
    {kCounterLoadValueA,     &tQRTCounterSettings::loadA},
    {kCounterLoadValueB,     &tQRTCounterSettings::loadB},
};
// clang-format on

}  // namespace

tQRTCounter::~tQRTCounter() {
    // A destructor has no caller to report to, so errors from the cleanup are dropped.
    nKvDiag100::runDropped([this](tStatus2& dropped) { uncommit(dropped); });
}

void tQRTCounter::setSettings(const tQRTCounterSettings& settings, tStatus2& status) {
    for (const tCounterSetting& setting : kCounterSettings) {
        // A one-bit field takes 0 and 1 and refuses 2. One value too wide leaves all the former
        // settings in place.
        if (settings.*setting.value > nKvChip100::widthMask(setting.field.width))
            raise(status, kStatusFieldValueTooWide);
    }
    if (status.code >= 0)
        settings_ = settings;
}

void tQRTCounter::setHandlers(nKvRtkit100::iInterruptHandler* primary,
                              nKvRtkit100::iSecondaryInterruptHandler* secondary) {
    primary_ = primary;
    secondary_ = secondary;
}

void tQRTCounter::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    // Disarms a running counter and removes the handlers of the former commit, before the reset
    // and before new ones are attached.
    detach(status);
    // Counter 1 has the bit next above that of counter 0.
    map_.writeDirect(kJointStrobe, kResetCounter0 << number_, &status);
    for (const tCounterSetting& setting : kCounterSettings)
        map_.setField(own(setting.field), settings_.*setting.value, &status);
    // A second pass, so that a register holding several of these fields goes out with all of them
    // set.
    for (const tCounterSetting& setting : kCounterSettings)
        map_.flush(own(setting.field).id, &status);
    // Has to follow the flushes, since it loads the counter from the values they write.
    map_.writeField(own(kLoadCounter), 1, &status);
    map_.synchronize(&status);
    // Without a primary handler nothing is attached, even if there is a secondary one, and arm
    // then leaves the source disabled.
    if (primary_ != nullptr) {
        dispatcher_.attachHandler(getSource(), primary_, secondary_, status);
        isAttached_ = status.code >= 0;
    }
}

void tQRTCounter::arm(tStatus2& status) {
    if (status.code < 0)
        return;
    // Set before the first step that can fail, because disarm, which undoes a failed arm, returns
    // at once while this is false.
    isArmed_ = true;
    // Clears a terminal count left from an earlier run, which would otherwise interrupt as soon as
    // the source is enabled. The counter is armed last, so that its first terminal count finds the
    // source ready.
    dispatcher_.acknowledge(getSource(), status);
    if (isAttached_)
        dispatcher_.enableSource(getSource(), status);
    map_.writeField(own(kArmCounter), 1, &status);
    map_.synchronize(&status);
    undoOnError(status, [this](tStatus2& undo) { disarm(undo); });
}

u32 tQRTCounter::read(tStatus2& status) {
    return map_.readField(own(kCounterValue), &status);
}

void tQRTCounter::disarm(tStatus2& status) {
    if (!std::exchange(isArmed_, false))
        return;
    // Stops the counter under a status of its own, so that an earlier error, such as the one that
    // made arm fail, does not keep it running.
    runMerged(status, [this](tStatus2& step) {
        map_.writeField(own(kDisarmCounter), 1, &step);
        map_.synchronize(&step);
    });
    dispatcher_.disableSource(getSource(), status);
}

void tQRTCounter::detach(tStatus2& status) {
    disarm(status);
    if (std::exchange(isAttached_, false))
        dispatcher_.detachHandler(getSource(), status);
}

void tQRTCounter::uncommit(tStatus2& status) {
    detach(status);
    disableDMA(&status);
}

void tQRTCounter::enableDMA(u32 dmaChannel, tStatus2& status) {
    constexpr u32 kUseSelector = 1;
    dmaTap_.enable(number_, dmaChannel, kUseSelector, status);
    // Set on success only, and a later failure leaves it set, so disableDMA still closes a path
    // that was opened before.
    movesByDMA_ |= status.code >= 0;
}

void tQRTCounter::disableDMA(tStatus2* status) {
    if (std::exchange(movesByDMA_, false))
        dmaTap_.disable(number_, status);
}

// ---- The pool

std::unique_ptr<tQRTCounterResource> tQRTCounterResource::createQRTCounterResource(
    tMemMappedQRT& map, iQRTCounterDMATap& dmaTap, tInterruptDispatcher& dispatcher, std::string_view name,
    tStatus2& status) {
    if (name != kQRTCounter0Name && name != kQRTCounter1Name)
        raise(status, kStatusInconsistent);
    // Any name but that of counter 0 would select 1 here; the check above is what makes this
    // right.
    return tryMake<tQRTCounterResource>(&status.code, name == kQRTCounter0Name ? 0u : 1u, map, dmaTap,
                                        dispatcher);
}

void tQRTCounterResource::release(nKvRt100::iResourceIdentifier* identifier, tStatus2& status) {
    counter_.uncommit(status);
    counter_.setHandlers(nullptr, nullptr);
    // setSettings stores nothing under a failed status, so a fresh one is needed to restore the
    // defaults after an error in uncommit. The reservation is given up last, when the counter is
    // as new.
    runMerged(status, [this](tStatus2& step) { counter_.setSettings({}, step); });
    strategy_.release(identifier, status);
}

}  // namespace nKvQrtR100
