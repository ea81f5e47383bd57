/*
 * Produces a board's frequency output: it picks a timebase and a divider for the wanted frequency,
 * files them in a settings block, routes the signal to a pin and lists the control steps. The
 * device expert holds the attribute manager that its timing expert and its single channel share.
 * Its initialize has to come first, then createChannel, then compile, and only then the control
 * steps. Without a channel, compile and the control steps do nothing.
 */
#include "kvvarox/tarsel/ctr/frequencyOutputExperts.h"

#include <algorithm>

#include "kvvarorlp/values/checkedConversion.h"
#include "kvvarox/defaults/modelDefaults.h"

namespace nSylX100 {

using nKvRt100::kControlCommit, nKvRt100::kControlStart, nKvRt100::kControlStop, nKvRt100::kControlUncommit;
using nSylP100::kFastFrequencyTimebase, nSylP100::kSlowFrequencyTimebase, nSylP100::tFrequencyTimebase;

// ---- Timing

iAttribute* tTarselFREQOUTTimingExpert::queryAttribute(i32 id, tStatus2& status) {
    // The manager arrives with the device expert's initialize; until then no id can be found.
    if (manager_ == nullptr)
        return nullptr;
    // The first hit wins: the timing attributes, then the reference clock, then its export. The
    // last two may be null.
    iAttribute* found = manager_->timingAttributes.getAttributePtr(id, status);
    if (found == nullptr && manager_->referenceClock != nullptr)
        found = manager_->referenceClock->getAttributePtr(id, status);
    if (found == nullptr && manager_->referenceClockExport != nullptr)
        found = manager_->referenceClockExport->queryAttribute(id, status);
    return found;
}

void tTarselFREQOUTTimingExpert::exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) {
    if (manager_ == nullptr)
        return;
    // The written order puts the clock before the timing attributes, unlike the search in
    // queryAttribute. Swapping these calls changes what the writer receives.
    if (manager_->referenceClock != nullptr)
        manager_->referenceClock->exportAttributes(writer, status);
    manager_->timingAttributes.exportAttributes(writer, status);
    if (manager_->referenceClockExport != nullptr)
        manager_->referenceClockExport->exportAttributes(writer, status);
}

// ---- Channel

namespace {

constexpr u32 kLargestDivider = 16;         // stored as 0 in the settings block
constexpr f64 kTimebaseDivisors[]{2, 200};  // of the master timebase, by tFrequencyTimebase

struct tDivision {
    tFrequencyTimebase timebase;
    u32 divider;
};

// Tries the fast timebase first. With a master rate of 20,000,000 the timebases run at 10,000,000
// and 100,000, so dividers 1 to 16 reach from 625,000 to 10,000,000 and from 6,250 to 100,000. A
// request for 200,000 lies in the gap and gets 625,000.
std::optional<tDivision> findDivision(f64 frequency, f64 masterRate) {
    for (const tFrequencyTimebase timebase : {kFastFrequencyTimebase, kSlowFrequencyTimebase}) {
        const f64 rate = masterRate / kTimebaseDivisors[timebase];
        const f64 ratio = 1 / frequency * rate;
        // The tolerance lets in a ratio that rounding has pushed just past 1 or 16.
        if (lessOrApproxEqualTol(1, ratio) && lessOrApproxEqualTol(ratio, kLargestDivider))
            return tDivision{
                // The fraction is dropped, so a ratio of 3.33 gives divider 3 and a frequency
                // above the wanted one. The added tolerance keeps a ratio just short of 4 from
                // falling to 3, and the maximum rules out a divider of 0.
                timebase, std::max(1u, nSylRLP100::clampToInteger<u32>(ratio + nSylRLP100::kUsualTolerance))};
        // A frequency that is too low for the fast timebase and too high for the slow one gets the lowest of
        // the fast one.
        if (timebase == kFastFrequencyTimebase && definitelyLess(frequency, rate / kLargestDivider) &&
            frequency > masterRate / kTimebaseDivisors[kSlowFrequencyTimebase])
            return tDivision{kFastFrequencyTimebase, kLargestDivider};
    }
    // Reached by a frequency above the fast timebase or below a sixteenth of the slow one, and by
    // zero or a negative one.
    return std::nullopt;
}

// The pin on which a board's connector has the frequency output. It depends on the widths of the digital
// ports.
tCounterOutputTerminal findUsualTerminal(const nSylRLP100::tDIORecord* lines) {
    constexpr u32 kNarrowPort = 2, kWholePort = 8;
    // Besides covering a board without a digital record, this guards the access to ports[1] below.
    if (lines == nullptr || lines->ports.size() < 2)
        return tCounterOutputTerminal::kPFI14;
    // Fixed directions decide before the port widths are looked at.
    if (lines->hasFixedDirections())
        return tCounterOutputTerminal::kPFI8;
    // Both widths must match: 2 lines on the first port and 8 on the second give PFI5, while 8 and
    // 8 give PFI14.
    const bool isSmall = lines->ports[0].lineCount == kNarrowPort && lines->ports[1].lineCount == kWholePort;
    return isSmall ? tCounterOutputTerminal::kPFI5 : tCounterOutputTerminal::kPFI14;
}

}  // namespace

tTarselFREQOUTChannelExpert::tTarselFREQOUTChannelExpert(iTaskFacade* task, const tName& name,
                                                         const tPhysicalChannelConfiguration& physicalChannel,
                                                         iChannelExpert* parent,
                                                         tTarselCtrAttributeManager& manager,
                                                         const nSylRLP100::tBoardDescriptor& board,
                                                         tStatus2& status)
    : tChannelExpert(name, task, parent, status),
      manager_(manager),
      device_(physicalChannel.getComponentGUIDRef()),
      masterTimebaseRate_(board.timingRecord->rate) {
    output_.initialize(task, getBoardEnvironment(), {device_, "FREQ OUT", 0},
                       "nSylR100::tTarselFREQOUTPrimitiveSupervisor", status);
    // The defaults are set through this expert, whose attributes live in the manager; the
    // initializer list has bound manager_ by now.
    tChannelExpertAttributeProvider attributes(*this);
    setCounterOutputChannelDefaults(findUsualTerminal(board.dioRecord), attributes, status);
    insistOnChannelInStatus(status);
}

void tTarselFREQOUTChannelExpert::compile(tStatus2& status) {
    if (status.code < 0)
        return;
    // Without this, a second compile would start from the frequency that the first one coerced
    // instead of the one the user asked for.
    manager_.frequency.forgetCoercion(status);
    if (const auto division = findDivision(manager_.frequency.getCoercedValue(), masterTimebaseRate_)) {
        // Reports the frequency that the divider really gives: for a wanted 3,000,000 at a master
        // rate of 20,000,000 this is 20,000,000 / 2 / 3, about 3,333,333.
        manager_.frequency.setCoercedValue(
            masterTimebaseRate_ / kTimebaseDivisors[division->timebase] / division->divider, status);
        output_.settings.clockSelectFlag = division->timebase;
        // The remainder turns 16 into 0 and leaves 1 to 15 as they are.
        output_.settings.divider = static_cast<u16>(division->divider % kLargestDivider);
    } else {
        raise(status, kStatusFrequencyNotPossible, tReport().device(device_));
    }
    // The commit comes after the flag and the divider are set, since it files the block that holds
    // them.
    output_.commit(kLinksKept, status);
    manager_.outputRoute->routeFromSource(nTerminal::kFrequencyOutput, kSignalUnchanged, status);
    insistOnChannelInStatus(status);
}

void tTarselFREQOUTChannelExpert::addControlOperation(u32 code,
                                                      nKvExpert200::iControlProviderExpert::tAdder& adder,
                                                      tStatus2& status) {
    if (status.code < 0)
        return;
    output_.addToChangeList(code, adder, status);
    insistOnChannelInStatus(status);
}

iAttribute* tTarselFREQOUTChannelExpert::queryChannelAttributePtr(i32 id, tStatus2& status) {
    // The two lists are searched before the route, and the first attribute with the id wins.
    for (tAttributeList* attributes : {&manager_.channelAttributes, &manager_.pulseAttributes})
        if (iAttribute* const found = attributes->getAttributePtr(id, status))
            return found;
    return manager_.outputRoute->queryAttribute(id, status);
}

void tTarselFREQOUTChannelExpert::exportChannelAttributes(iObjectWriter& writer, tStatus2& status) {
    if (status.code < 0)
        return;
    // The route's attributes are written between the two lists, so this order differs from the
    // search in queryChannelAttributePtr.
    manager_.channelAttributes.exportAttributes(writer, status);
    manager_.outputRoute->exportAttributes(writer, status);
    manager_.pulseAttributes.exportAttributes(writer, status);
    insistOnChannelInStatus(status);
}

// ---- Device

void tTarselFREQOUTDeviceExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) {
    const tGUID guid = device.getGUID(status);
    const nSylRLP100::tBoardDescriptor* const board =
        nSylRLP100::findBoardDescriptor(device.getU32Property(nKelm100::kProductID, status), status);
    // The board pointer is followed only past this check, since a failed search need not give one.
    if (status.code < 0)
        return;
    manager_.initialize(task, guid, *board->timingRecord, status);
    // The timing expert needs the manager before the defaults are set, because its queryAttribute
    // finds nothing without one.
    timing_.initialize(&manager_);
    tTimingExpertAttributeProvider attributes(timing_);
    setCounterOutputTimingDefaults(board->timingRecord->hasReferenceClock, attributes, status);
    if (status.code < 0)
        return;
    // These are set last, so a non-null board_ tells createChannel that the whole initialization
    // succeeded.
    task_ = task;
    board_ = board;
}

void tTarselFREQOUTDeviceExpert::setParentExpert(iDeviceExpert* parent, tStatus2& status) {
    if (status.code >= 0)
        parent_ = parent;
}

iChannelExpert* tTarselFREQOUTDeviceExpert::createChannel(
    const tName& name, const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
    tStatus2& status) {
    const tName& physicalName = getPhysicalName(*physicalChannel);
    // This and the next check only raise; the return for both stands further down, after the
    // parent's turn.
    if (board_ == nullptr)
        raise(status, kStatusObjectMissing);
    // The device has a single frequency output, so a second channel is refused, and the report
    // names both channels with their physical names.
    if (channel_ != nullptr)
        raise(status, kStatusOutputUsedTwice,
              tReport()
                  .channel(channel_->getName())
                  .add(kItemPhysicalChannelName, physicalName)
                  .channel(name)
                  .add(kItemPhysicalChannelName, physicalName));
    // The parent's channel has to exist first, because the constructor of this one takes it.
    iChannelExpert* const parentChannel =
        parent_ != nullptr
            ? parent_->createChannel(name, physicalChannel.getParentPhysicalChannelConfigurationItr(), status)
            : nullptr;
    if (status.code < 0)
        return nullptr;
    channel_ = tryMake<tTarselFREQOUTChannelExpert>(&status.code, task_, name, *physicalChannel,
                                                    parentChannel, manager_, *board_, status);
    if (parentChannel != nullptr)
        parentChannel->setChildChannelExpert(channel_.get(), status);
    // The undo works on a status of its own, since disableChannel returns at once on a failed one.
    // It also withdraws the parent's channel and empties channel_, so that the return below gives
    // null after a failure.
    nKvDiag100::undoOnError(status, [&](tStatus2& own) { disableChannel(name, own); });
    return channel_.get();
}

void tTarselFREQOUTDeviceExpert::disableChannel(const tName& name, tStatus2& status) {
    if (status.code < 0)
        return;
    // The name is not compared, as there is one channel at most; only the parent needs it.
    channel_.reset();
    if (parent_ != nullptr)
        parent_->disableChannel(name, status);
}

nKvBroker100::tObject* tTarselFREQOUTDeviceExpert::queryExpertInterface(const nKvBroker100::tClass& wanted,
                                                                        tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    // The answers for control and timing point into this expert and are valid only as long as it
    // lives. Other interfaces are left to the parent.
    if (nKvExpert200::isClassOf<iControlProviderExpert>(wanted))
        return this;
    if (nKvExpert200::isClassOf<nKvExpert200::iTimingExpert>(wanted))
        return &timing_;
    return parent_ != nullptr ? parent_->queryExpertInterface(wanted, status) : nullptr;
}

void tTarselFREQOUTDeviceExpert::compile(tStatus2& status) {
    if (channel_ == nullptr)
        return;
    channel_->compile(status);
    // The clock and its export come as a pair: this check on the clock alone also stands for the
    // export used below.
    if (manager_.referenceClock == nullptr)
        return;
    manager_.referenceClock->resolve(status);
    manager_.referenceClockExport->compileExport(nTerminal::k10MHzRefClock, kSignalUnchanged, nullptr,
                                                 status);
}

// clang-format off
void tTarselFREQOUTDeviceExpert::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    if (channel_ == nullptr || status.code < 0)
        return;
    // The output comes last, when the clock is attached and both routes are in place.
    addControlSteps({
        stepsOf<&tRefClkSubExpert::attach>(manager_.referenceClock.get()),
        stepsOf<&tRouteExpert::getCommitControlOperation>(manager_.referenceClockExport.get()),
        stepsOf<&tRouteExpert::getCommitControlOperation>(manager_.outputRoute.get()),
        {channel_->getOutput(), kControlCommit},
    }, adder, status);
    channel_->insistOnChannelInStatus(status);
}

void tTarselFREQOUTDeviceExpert::addStartControlOperations(tAdder& adder, tStatus2& status) {
    // Starting and stopping concern the output block alone; the routes and the clock stay as the
    // commit left them.
    if (channel_ != nullptr)
        channel_->addControlOperation(kControlStart, adder, status);
}

void tTarselFREQOUTDeviceExpert::addStopControlOperations(tAdder& adder, tStatus2& status) {
    if (channel_ != nullptr)
        channel_->addControlOperation(kControlStop, adder, status);
}

void tTarselFREQOUTDeviceExpert::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    if (channel_ == nullptr || status.code < 0)
        return;
    // The pin is released before the output is uncommitted, and the clock is detached last, after
    // its export and the output have gone.
    addControlSteps({
        stepsOf<&tRouteExpert::getUncommitControlOperation>(manager_.outputRoute.get()),
        {channel_->getOutput(), kControlUncommit},
        stepsOf<&tRouteExpert::getUncommitControlOperation>(manager_.referenceClockExport.get()),
        stepsOf<&tRefClkSubExpert::detach>(manager_.referenceClock.get()),
    }, adder, status);
    channel_->insistOnChannelInStatus(status);
}
// clang-format on

}  // namespace nSylX100
