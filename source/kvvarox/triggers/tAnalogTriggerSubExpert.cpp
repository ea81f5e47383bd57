/*
 * Gathers the comparator settings that the analog triggers of a task ask for and hands the agreed
 * result to a settings block and a chip-specific helper. claimSource has to come first, because
 * claimLevel and claimWindow need the signal it returns and the source name it has claimed. These
 * two let a tThresholdConverter compute DAC codes, which wait in claims_ until commit fills the
 * block from them. A null record_ marks the object as disabled, and the methods test for that
 * before they use the record or the helper.
 */
#include "kvvarox/triggers/tAnalogTriggerSubExpert.h"

#include <algorithm>

namespace nSylX100 {

using nKvBroker100::createByName;

// A board without an analog trigger record is no error: the method returns with the status
// untouched and the object stays disabled. Calibration data is looked up only where the board
// names a retriever, so retriever_ may stay null on a working board.
void tAnalogTriggerSubExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr configuration,
                                         iTerminalUtilities* terminals, const tGUID& device,
                                         iRouteSpecifierStrategyParamBlock* parameters,
                                         const nSylRLP100::tBoardDescriptor& board, tStatus2& status) {
    const nSylRLP100::tAnalogTriggerRecord* const record = board.aiRecord->analogTrigger;
    if (status.code < 0 || record == nullptr)
        return;
    device_ = device;
    terminals_ = terminals;
    chip_ = createByName<iChipAnalogTriggerSubExpert>(record->chipExpertName, &status.code);
    if (chip_ != nullptr)
        chip_->initialize(task, terminals, device_, parameters, status);
    if (const std::string_view name = board.calRecord->analogTriggerRetrieverName; !name.empty())
        retriever_ = createByName<iAnalogTriggerCalibrationDataRetriever>(name, &status.code);
    if (retriever_ != nullptr)
        retriever_->initialize(std::move(configuration), board, status);
    block_.initialize(task, getBoardEnvironment(), {device, "AnalogTrigger", 0}, record->supervisorName,
                      status);
    externalInput_.range = {record->externalRange.low, record->externalRange.high};
    // Set last and only on success, so that a failure in a step above leaves isDisabled() true,
    // even though chip_ may exist by then.
    if (status.code >= 0)
        record_ = record;
}

// Also returns false for a status that had failed before, so this one test is enough before
// record_ and chip_ are used.
bool tAnalogTriggerSubExpert::isUsable(tStatus2& status) const {
    if (isDisabled())
        raise(status, kStatusInconsistent);
    return status.code >= 0;
}

// Names are compared as terminals and not as text. Errors of a comparison are dropped, since the
// caller only asks whether one of the inputs matches.
bool tAnalogTriggerSubExpert::isSourceAllowed(const tName& source) const {
    tStatus2 dropped;
    return !isDisabled() && std::ranges::any_of(record_->sources, [&](const tName& input) {
        return terminals_->namesSameTerminal(source, input, device_, dropped) != 0;
    });
}

// ---- Claims

void tAnalogTriggerSubExpert::resetClaims() {
    claims_ = {};
    // Tests chip_ and not isDisabled(), because a failed initialize can leave a helper behind
    // without a record_.
    if (chip_ != nullptr)
        nKvDiag100::runDropped([&](tStatus2& own) { chip_->resetClaims(own); });
}

// The returned reference is to the caller's channel or to externalInput_, so it lives only as long
// as they do. It refers to a real object even after a failure, and claimLevel and claimWindow
// check the status themselves.
const tAnalogTriggerSourceInfo& tAnalogTriggerSubExpert::claimSource(tAttribute<tName>& source,
                                                                     tAttribute<i32>& coupling,
                                                                     const tAnalogTriggerSourceInfo* channel,
                                                                     tClaimant& trigger, tStatus2& status) {
    if (!isUsable(status))
        return externalInput_;
    if (channel == nullptr) {
        takeExternalSource(source, trigger, status);
    } else {
        claims_.sourceSelector = kCompareChannel;
        claims_.channelIndex = channel->channelIndex;
        // The coupling is a property of the channel, so the trigger cannot choose another. The
        // user's value is compared before the channel's value is written as the coerced one.
        if (coupling.isSet(status) && coupling.getUserValue() != channel->coupling)
            raise(status, kStatusTriggersDisagree,
                  tReport().attribute(source).attribute(coupling).addValueOf(
                      kItemOtherValue, coupling.getID(), channel->coupling));
        coupling.setCoercedValue(channel->coupling, status);
    }
    // The coerced values are claimed, so this must follow both branches: takeExternalSource has by
    // now replaced the user's spelling by the expanded name, on which two triggers can agree.
    claims_.source.claim(source.getCoercedValue(), trigger, &tClaimant::describeSource, status);
    claims_.coupling.claim(coupling.getCoercedValue(), trigger, &tClaimant::describeCoupling, status);
    return channel != nullptr ? *channel : externalInput_;
}

void tAnalogTriggerSubExpert::takeExternalSource(tAttribute<tName>& source, tClaimant& trigger,
                                                 tStatus2& status) {
    tName fullName;
    terminals_->expandTerminalName(source.getUserValue(), device_, fullName, status);
    if (!isSourceAllowed(source.getUserValue())) {
        const std::vector<tName> allowed(record_->sources.begin(), record_->sources.end());
        raise(status, kStatusInvalidAnalogTriggerSource,
              tReport().attribute(source).add(kItemAllowedSources, allowed));
    }
    source.setCoercedValue(fullName, status);
    chip_->claimAnalogSource(fullName, trigger, status);
    claims_.sourceSelector = chip_->getSourceSelector(status);
}

// Equal codes mean equal thresholds only on the same signal range: of 4096 codes, 3072 is 5 V on
// -10 to 10 V but 2.5 V on -5 to 5 V. Hence the range is claimed along with the codes.
void tAnalogTriggerSubExpert::claimKind(bool isWindow, const tAnalogTriggerSourceInfo& signal,
                                        tClaimant& trigger, tStatus2& status) {
    claims_.isWindow.claim(isWindow, trigger, &tClaimant::describeTriggerType, status);
    claims_.sourceRange.claim({signal.range.getLow(status), signal.range.getHigh(status)}, trigger,
                              &tClaimant::describeSourceRange, status);
}

// Thresholds are claimed as codes: two that fall on the same code agree.
void tAnalogTriggerSubExpert::claimLevel(tActiveLevel condition, tAttribute<f64>& level,
                                         tAttribute<f64>& hysteresis, const tAnalogTriggerSourceInfo& signal,
                                         tClaimant& trigger, tStatus2& status) {
    if (!isUsable(status))
        return;
    const tThresholdConverter converter(*record_, retriever_.get(), signal, claims_.source.get(), status);
    const auto codes = converter.computeLevelCodes(condition == kAboveLevel, level, hysteresis, status);
    claimKind(kLevel, signal, trigger, status);
    claims_.isAbove.claim(codes.isAbove, trigger, &tClaimant::describeCondition, status);
    claims_.levelCode.claim(codes.level, trigger, &tClaimant::describeLevel, status);
    claims_.hysteresisCode.claim(codes.hysteresis, trigger, &tClaimant::describeHysteresis, status);
    claims_.hasHysteresis = codes.hasHysteresis;
}

void tAnalogTriggerSubExpert::claimWindow(tAttribute<f64>& top, tAttribute<f64>& bottom,
                                          const tAnalogTriggerSourceInfo& signal, tClaimant& trigger,
                                          tStatus2& status) {
    if (!isUsable(status))
        return;
    const tThresholdConverter converter(*record_, retriever_.get(), signal, claims_.source.get(), status);
    const auto codes = converter.computeWindowCodes(top, bottom, status);
    // If the codes are exchanged, the upper one belongs to the bottom attribute. The describers
    // are swapped with them, or a disagreement would be reported with the wrong attribute.
    auto describeUpper = &tClaimant::describeWindowTop, describeLower = &tClaimant::describeWindowBottom;
    if (codes.isExchanged)
        std::swap(describeUpper, describeLower);
    claimKind(kWindow, signal, trigger, status);
    claims_.isWindowExchanged.claim(codes.isExchanged, trigger, &tClaimant::describeWindowCondition, status);
    claims_.upperCode.claim(codes.upper, trigger, describeUpper, status);
    claims_.lowerCode.claim(codes.lower, trigger, describeLower, status);
}

void tAnalogTriggerSubExpert::claimDigitalSource(const tName& source, tClaimant& trigger, tStatus2& status) {
    if (!isDisabled())
        chip_->claimDigitalSource(source, trigger, status);
}

// ---- The block

void tAnalogTriggerSubExpert::commit(tStatus2& status) {
    // After a failure neither block nor helper is touched, and the claims stay until the next
    // resetClaims.
    if (status.code < 0 || isDisabled())
        return;
    // claimKind claims isWindow for levels and windows alike, so this asks whether there was any
    // such claim, not whether it was a window. Withdrawal takes block and helper in the reverse
    // order.
    if (claims_.isWindow.isClaimed()) {
        fillSettings(block_.settings);
        chip_->commit(status);
        block_.commit(kLinksKept, status);
    } else {
        block_.uncommit(status);
        chip_->uncommit(status);
    }
    resetClaims();
}

void tAnalogTriggerSubExpert::fillSettings(nSylR100::tAnalogTriggerSettings& settings) const {
    const auto compare = [&](tComparatorMode mode, const tClaimedSetting<u16>& upper,
                             const tClaimedSetting<u16>& lower) {
        settings.triggerMode = mode;
        settings.upperThreshold = upper.get();
        settings.lowerThreshold = lower.get();
    };
    // The firing threshold is the upper one for above and the lower one for below; the rearming
    // threshold takes the other place. Level code 3000 with hysteresis code 2900 gives upper 3000
    // and lower 2900 for above; with hysteresis code 3100, below gives upper 3100 and lower 3000.
    // This must match the isUpper that computeLevelCodes passes on, because calibration is looked
    // up per DAC.
    if (claims_.isWindow.get())
        compare(kCompareWindow, claims_.upperCode, claims_.lowerCode);
    else if (claims_.isAbove.get())
        compare(claims_.hasHysteresis ? kCompareAboveWithHysteresis : kCompareAbove, claims_.levelCode,
                claims_.hysteresisCode);
    else
        compare(claims_.hasHysteresis ? kCompareBelowWithHysteresis : kCompareBelow, claims_.hysteresisCode,
                claims_.levelCode);
    settings.sourceSelector = static_cast<tComparatorSource>(claims_.sourceSelector);
    settings.channel = claims_.channelIndex;
    settings.coupling = claims_.coupling.get() == kCouplingAC ? kCompareAC : kCompareDC;
}

// Arming switches the comparator of the newer boards on.
void tAnalogTriggerSubExpert::getCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    if (isDisabled())
        return;
    // The helper's operations go in before those of the block; getUncommitControlOperations adds
    // them in the opposite order.
    chip_->getCommitControlOperations(adder, status);
    block_.addToChangeList(nKvRt100::kControlCommit, adder, status);
    block_.addToChangeList(nKvRt100::kControlArm, adder, status);
}

void tAnalogTriggerSubExpert::getUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    if (isDisabled())
        return;
    block_.addToChangeList(nKvRt100::kControlUncommit, adder, status);
    chip_->getUncommitControlOperations(adder, status);
}

}  // namespace nSylX100
