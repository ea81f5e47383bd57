/*
 * Moves port lines and PFI10 between the tasks and the chassis, and runs the link through register
 * fields. The routing primitive reserves the lines before it routes them and gives them back only
 * after the routing is undone. The other classes set levels, choose the timing and start
 * transfers, and a transfer needs the timing enabled first. They meet in the register map, whose
 * shadows hold state that one class sets and another tests, such as the timing enable.
 */
#include "kvvarop/dio/tarsel/tarselChassisLink.h"

namespace nSylP100 {

using namespace nKvDigP100;
using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

namespace {

constexpr u32 kLinkGroup = kChassisOutputGroup;
constexpr u32 kLine0 = 0x01, kLine1 = 0x02, kLine2 = 0x04, kLine4 = 0x10;
constexpr u32 kLinesToChassis = kLine0 | kLine1 | kLine2, kLinkPortLines = kLinesToChassis | kLine4;
constexpr u32 kLinkPFILine = kPFI10Direction.mask();
constexpr nTarsel::tField kPFI10Output = kPFILineOutput[10 % 3] + 10 / 3;
constexpr u32 kChassisLinkSignal = 11;

void writeLinkField(tTarsel& map, nTarsel::tField field, u32 value, tStatus2& status) {
    const tGroupGuard guard(map, kLinkGroup, &status);
    map.writeField(field, value, &status);
}

}  // namespace

// ---- Routing

tTarselCommRoutingPrim::tTarselCommRoutingPrim(tTarsel& map, iImmedDigPrim& port, tStatus2& status)
    : map_(map), port_(port) {
    // holdsLines_ is still false here, so this switches off the chassis outputs but leaves the
    // port and PFI10 as they are.
    unrouteAll(status);
}

void tTarselCommRoutingPrim::route(u32 kind, tStatus2& status) {
    // Both reservers must be set first, even if only the chassis outputs are asked for.
    if (portReserver_ == nullptr || pfiReserver_ == nullptr)
        return raise(status, kStatusObjectMissing);
    if ((kind & kRouteCommunicationLines) != 0) {
        reserveLines(status);
        port_.configureLines(kLine4, kLineModeInput, status);
        switchLines(true, status);
        port_.configureLines(kLinesToChassis, kLineModeOutput, status);
        switchPFI(true, status);
    }
    if ((kind & kRouteChassisOutputs) != 0)
        switchOutputs(true, status);
    map_.synchronize(&status);
}

void tTarselCommRoutingPrim::unroute(u32 kind, tStatus2& status) {
    // Lines that are not held may belong to a task, so they are left alone.
    const bool givesLinesBack = (kind & kRouteCommunicationLines) != 0 && holdsLines_;
    if (givesLinesBack) {
        // Each step has a status of its own, so an earlier error does not keep the later ones from
        // running. The lines become inputs before the link lets go of them, or they would go on
        // driving with their static levels.
        runMerged(status,
                  [this](tStatus2& own) { port_.configureLines(kLinkPortLines, kLineModeInput, own); });
        runMerged(status, [this](tStatus2& own) { switchLines(false, own); });
        runMerged(status, [this](tStatus2& own) { switchPFI(false, own); });
    }
    if ((kind & kRouteChassisOutputs) != 0)
        runMerged(status, [this](tStatus2& own) { switchOutputs(false, own); });
    runMerged(status, [this](tStatus2& own) { map_.synchronize(&own); });
    // The lines go back last, as a task that got them sooner could have its settings overwritten
    // by the steps above.
    if (givesLinesBack)
        releaseLines(status);
}

void tTarselCommRoutingPrim::unrouteAll(tStatus2& status) {
    unroute(kRouteCommunicationLines | kRouteChassisOutputs, status);
}

void tTarselCommRoutingPrim::reserveLines(tStatus2& status) {
    if (holdsLines_)
        return;
    portReserver_->reserve(kLinkPortLines, status);
    if (status.code < 0)
        return;
    pfiReserver_->reserve(kLinkPFILine, status);
    // If PFI10 cannot be had, the port lines are given back, so a failed call leaves nothing
    // reserved.
    undoOnError(status, [this](tStatus2& own) { portReserver_->release(kLinkPortLines, own); });
    holdsLines_ = status.code >= 0;
}

// Without reservers there is nothing to release: the device is being deleted, and its reservations with it.
void tTarselCommRoutingPrim::releaseLines(tStatus2& status) {
    holdsLines_ = false;
    if (portReserver_ != nullptr)
        portReserver_->release(kLinkPortLines, status);
    if (pfiReserver_ != nullptr)
        pfiReserver_->release(kLinkPFILine, status);
}

void tTarselCommRoutingPrim::switchLines(bool on, tStatus2& status) {
    writeLinkField(map_, kChassisLinesRouted, on, status);
    map_.writeRegister(kChassisRouting, on ? kLinesToChassis : 0, &status);
}

void tTarselCommRoutingPrim::switchPFI(bool on, tStatus2& status) {
    const tGroupGuard guard(map_, kPFIGroup, &status);
    // The signal is chosen before the line drives. Switching off leaves the choice in place,
    // because tTarselPFIDigController selects the static levels itself when it makes the line an
    // output.
    if (on)
        map_.writeField(kPFI10Output, kChassisLinkSignal, &status);
    map_.writeField(kPFI10Direction, on, &status);
}

void tTarselCommRoutingPrim::switchOutputs(bool on, tStatus2& status) {
    writeLinkField(map_, kChassisOutputsRouted, on, status);
    writeLinkField(map_, kEnableChassisOutputs, on, status);
}

// ---- The communication lines

tTarselCNDXDigController::tTarselCNDXDigController(tTarsel& map) : map_(map) {
    map_.writeRegister(kChassisOutput, 1, nullptr, nKvChip100::kForced);
    map_.writeField(kChassisLine1, 0, nullptr, nKvChip100::kForced);
    map_.writeField(kChassisLine2, 0, nullptr, nKvChip100::kForced);
}

u32 tTarselCNDXDigController::read(u32 mask, u32& value, tStatus2& status) {
    u32 levels =
        map_.getField(kChassisLine1, &status) * kLine1 | map_.getField(kChassisLine2, &status) * kLine2;
    if ((mask & kLine4) != 0)
        levels |= map_.readField(kChassisLine4, &status) * kLine4;
    value = status.code >= 0 ? levels & mask : 0;
    return status.code >= 0;
}

u32 tTarselCNDXDigController::write(u32 mask, u32 value, tStatus2& status) {
    const tGroupGuard guard(map_, kLinkGroup, &status);
    if ((mask & kLine0) != 0)
        map_.writeRegister(kChassisOutput, value & kLine0, &status);
    if ((mask & kLine1) != 0)
        map_.writeField(kChassisLine1, (value & kLine1) != 0, &status);
    if ((mask & kLine2) != 0)
        map_.writeField(kChassisLine2, (value & kLine2) != 0, &status);
    return status.code >= 0;
}

// ---- Timing

tTarselHWTimingController::tTarselHWTimingController(tTarsel& map, tStatus2& status) : map_(map) {
    // setField changes only the shadow; the forced write of the enable field then carries these
    // settings to the board, with the timing still off.
    map_.setField(kChassisSoftwareTiming, 1, &status);
    map_.setField(kChassisHardwareTiming, 1, &status);
    map_.writeField(kChassisTimingEnable, 0, &status, nKvChip100::kForced);
    map_.synchronize(&status);
}

void tTarselHWTimingController::enable(tStatus2& status) {
    writeLinkField(map_, kChassisTimingEnable, 1, status);
}

void tTarselHWTimingController::disable(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) { writeLinkField(map_, kChassisTimingEnable, 0, own); });
}

void tTarselHWTimingController::setMode(u32 mode, tStatus2& status) {
    // Other modes are ignored without an error.
    if (mode <= 1)
        writeLinkField(map_, kChassisHardwareTiming, mode, status);
}

void tTarselHWTimingController::start(tStatus2& status) {
    if (map_.getField(kChassisTimingEnable, &status) == 0)
        return raise(status, kStatusWrongState);
    writeLinkField(map_, kStartChassisTransfer, 1, status);
    isStarted_ |= status.code >= 0;
}

u8 tTarselHWTimingController::readStatus(tStatus2& status) {
    return status.code >= 0 ? static_cast<u8>(map_.readRegister(kChassisStatus, &status)) : 0;
}

void tTarselHWTimingController::writeControl(u8 value, tStatus2& status) {
    const tGroupGuard guard(map_, kLinkGroup, &status);
    map_.writeRegister(kChassisOutput, value, &status);
}

u32 tTarselHWTimingController::isBusy(tStatus2& status) {
    if (status.code < 0)
        return 0;
    // The first reading that is not busy clears isStarted_; from then on the answer is 0 without
    // an access, until the next start.
    isStarted_ = isStarted_ && map_.readField(kChassisBusy, &status) != 0;
    return isStarted_;
}

void tTarselSWTimingController::setMode(u32 mode, tStatus2& status) {
    // The lock covers both the test and the store, so that enable, which takes the same group,
    // cannot come between them.
    const tGroupGuard guard(map_, kLinkGroup, &status);
    if (map_.getField(kChassisTimingEnable, &status) != 0)
        return raise(status, kStatusWrongState);
    map_.writeField(kChassisSoftwareTiming, mode == 1, &status);
}

}  // namespace nSylP100
