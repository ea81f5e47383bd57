/*
 * Maps a channel's physical name and terminal settings to inputs of the front end and derives the
 * keys for lookups in the board's tables. initialize takes name and device from the configuration,
 * verify settles on a name that the board knows, and commit moves a running task to another
 * physical channel. selectInputs finds the positive and negative input for a name. The mode, the
 * table entry and the comparison of terminals all use name_, so they follow the last verify or
 * commit that succeeded.
 */
#include "kvvarox/ai/channel/tAITerminalSubExpert.h"

#include "kvdevcfgp/configuration.h"
#include "kvvarorlp/boards/boardLookups.h"
#include "kvvarox/channels/tChannelExpert.h"

namespace nSylX100 {

void tAITerminalSubExpert::initialize(tVaroAttributeMap& attributes,
                                      const tPhysicalChannelConfiguration& configuration, tStatus2& status) {
    attributes.registerAttributes({&configuration_, &inputSource_, &physicalChannel_, &measurementType_},
                                  status);
    tryAllocate(&status.code, [&] {
        // name_ follows later changes, while firstName_ stays as configured, so that
        // getRequestedName can return to it when the user has not set a physical channel.
        name_ = firstName_ = getPhysicalName(configuration);
        deviceIdentifier_ = configuration.deviceIdentifier;
        // An endpoint gets device and channel as its default, such as Dev1/ai0; other
        // configurations get an empty text.
        physicalChannel_.setDefault(
            configuration.isEndpoint() ? deviceIdentifier_.str() + u'/' + name_.str() : u"", status);
    });
}

void tAITerminalSubExpert::verify(tStatus2& status) {
    // On these two models a differential setting made by the user is replaced. Only the coerced
    // value changes, and it is the one that selectNegativeInput and terminalConfigurationKey read.
    if (configuration_.isUserSet(status) && configuration_.getUserValue() == kDifferentialTerminal) {
        const std::string_view model = context_.board->routingRecord->modelText;
        if (model == "W513")
            configuration_.setCoercedValue(kPseudodifferentialTerminal, status);
        else if (model == "W527")
            configuration_.setCoercedValue(kGroundReferencedTerminal, status);
    }
    // commit passes the change to this handler without a test for null.
    if (context_.changeHandler != nullptr)
        physicalChannel_.setCommittalStrategy(this);

    tName requested = getRequestedName(status);
    // An unknown name has been reported by the lookup and leaves name_ as it was.
    if (findFrontEndRecord(requested, status) != nullptr)
        name_ = std::move(requested);
}

tName tAITerminalSubExpert::getRequestedName(tStatus2& status) const {
    tName device, channel;
    if (!physicalChannel_.isUserSet(status)) {
        tryAllocate(&status.code, [&] { channel = firstName_; });
        return channel;
    }
    // On a board without changes at run time, setting this attribute is answered as if it did not
    // exist.
    if (!context_.board->aiRecord->allowsRuntimeChanges)
        raise(status, kStatusUnknownAttribute, tReport().attribute(kPhysicalChannel));
    nKvDevCfg100::splitPhysicalChannelName(physicalChannel_.getUserValue(), device, channel, status);
    // A name without a device is taken to be on this one; a different device is refused, since the
    // change can only switch inputs within the board.
    if (!device.empty() && device != deviceIdentifier_)
        raise(status, kStatusNoSuchChannel,
              tReport()
                  .add(kItemPhysicalChannel, physicalChannel_.getUserValue())
                  .add(kItemDevice, deviceIdentifier_));
    return channel;
}

u32 tAITerminalSubExpert::commit(iAttribute&, tStatus2& status) {
    tName requested = getRequestedName(status);
    if (status.code >= 0 && context_.task->isControlAllowed(status) == 0)
        nKvExpert200::reportRefusedChange(kPhysicalChannel, status);
    // Asking for the channel already in use succeeds with 0 and does not touch the front end. A
    // failure answers 1.
    if (status.code < 0 || requested == name_)
        return status.code < 0;

    // The inputs are worked out before anything changes, and name_ is replaced only after the
    // handler has succeeded, so a failure leaves name_ at the channel still connected. A simulated
    // device skips the handler.
    const tInputSelections inputs = selectInputs(requested, status);
    if (status.code >= 0 && !context_.isSimulated)
        context_.changeHandler->handleInputSourceChange(*context_.channelName, inputs.positive,
                                                        inputs.negative, status);
    if (status.code >= 0) {
        name_ = std::move(requested);
        context_.afterRuntimeChange(status);
    }
    return status.code < 0;
}

void tAITerminalSubExpert::checkShared(tSharedValue<tName>& inputSource, tStatus2& status) const {
    // After an earlier error the shared value is not touched.
    if (status.code >= 0 && !inputSource.admit(inputSource_))
        raise(status, kStatusInputSourcesDisagree,
              tReport()
                  .attribute(kAIInputSource, inputSource.value)
                  .add(kItemValue, inputSource_.getCoercedValue()));
}

bool tAITerminalSubExpert::sharesSource(tStatus2& status) const {
    using enum nSylRLP100::tSourceSwitching;
    // With kOneInternal, channels on their own terminals are not bound to each other; only one
    // whose source overrides its terminals has to share.
    const nSylRLP100::tSourceSwitching switching = context_.getFrontEnd().sourceSwitching;
    return switching == kOneForAll ||
           (switching == kOneInternal && findInputSourceOverride(status) != nullptr);
}

bool tAITerminalSubExpert::sameTerminal(const tAITerminalSubExpert& other) const {
    return configuration_.getCoercedValue() == other.configuration_.getCoercedValue() &&
           inputSource_.getCoercedValue() == other.inputSource_.getCoercedValue() && name_ == other.name_;
}

tMeasurementMode tAITerminalSubExpert::measurementMode() const {
    // The start of the name decides before the measurement type is looked at, so a cold-junction
    // channel is one whatever its type says.
    if (nKvTaskS100::startsWithIgnoreCase(name_.str(), nTerminal::kColdJunctionChannel))
        return tMeasurementMode::kColdJunction;
    switch (getMeasurementType()) {
        case kMeasureCurrent: return tMeasurementMode::kCurrent;
        case kMeasureResistance:
        case kAIUsage10301:
        case kAIUsage10302: return tMeasurementMode::kResistance;
        case kAIUsage10300:
        case kMeasureBridge: return tMeasurementMode::kBridge;
        default: return tMeasurementMode::kOther;
    }
}

u32 tAITerminalSubExpert::measurementKey(tStatus2& status) const {
    const bool isColdJunction = measurementMode() == tMeasurementMode::kColdJunction;
    // The type attribute does not show a cold junction, so its usage is put in here; otherwise the
    // lookup would give the key of the type that was set.
    return nSylRLP100::findUsageTypeIndex(
        kAnalogInput, isColdJunction ? kMeasureColdJunction : getMeasurementType(), status);
}

u32 tAITerminalSubExpert::terminalConfigurationKey(tStatus2& status) const {
    return nSylRLP100::findTerminalConfigurationIndex(configuration_.getCoercedValue(), status);
}

const tPhysicalChannelEntry* tAITerminalSubExpert::physicalChannelEntry(tStatus2& status) const {
    return findFrontEndRecord(name_, status);
}

const tPhysicalChannelEntry* tAITerminalSubExpert::findFrontEndRecord(const tName& name,
                                                                      tStatus2& status) const {
    const auto* input =
        nSylRLP100::findPhysicalChannelRecord(*context_.board->routingRecord, name.str(), status);
    // An error from the lookup itself is kept; only a null without an error becomes
    // kStatusNoSuchChannel.
    if (input == nullptr && status.code >= 0)
        raise(status, kStatusNoSuchChannel,
              tReport().add(kItemDevice, deviceIdentifier_).add(kItemPhysicalChannel, name));
    return input;
}

tInputSelections tAITerminalSubExpert::selectInputs(const tName& name, tStatus2& status) const {
    // With a scanned protocol the selections stay at their defaults and the name is not looked up.
    if (protocol_ != nullptr && protocol_->isScanned())
        return {};
    const tPhysicalChannelEntry* input = findFrontEndRecord(name, status);
    if (input == nullptr)
        return {};
    // A multiplexed front end has its one converter at 0; otherwise the channel's positive input
    // number is its converter's number too. An override below replaces both inputs but not the
    // converter.
    const u32 converter = context_.getFrontEnd().isMultiplexed ? 0 : static_cast<u32>(input->keyA);
    if (const nSylRLP100::tInputSource* source = findInputSourceOverride(status))
        return {source->positiveSelection, source->negativeSelection, converter};
    return {input->keyA, selectNegativeInput(*input), converter};
}

i32 tAITerminalSubExpert::selectNegativeInput(const tPhysicalChannelEntry& input) const {
    constexpr i32 kAbsent = -1, kByConfiguration = -2, kToSecondTerminal = 8;
    // Any other keyB is a fixed partner and is used whatever the terminal configuration says. The
    // two marks leave the choice to the switch.
    if (input.keyB != kAbsent && input.keyB != kByConfiguration)
        return input.keyB;
    const tAIFrontEndCaps& frontEnd = context_.getFrontEnd();
    switch (configuration_.getCoercedValue()) {
        case kTerminalConfiguration10078:
            // Ground is selected only if there is an alternative input and the board has an
            // isolated ground; otherwise the alternative is passed on, even if it is kAbsent.
            return input.alternativeKeyB != kAbsent && context_.board->routingRecord->hasIsolatedGround
                       ? nSylRLP100::kPointGround
                       : input.alternativeKeyB;
        case kGroundReferencedTerminal: return nSylRLP100::kPointGround;
        case kDifferentialTerminal:
        case kPseudodifferentialTerminal:
            // Input 2 pairs with 18 on a multiplexed front end whose offset is 16, and with 10 on
            // one that is not multiplexed.
            return input.keyA +
                   (frontEnd.isMultiplexed ? frontEnd.differentialInputOffset : kToSecondTerminal);
        default: return nSylRLP100::kPointNone;
    }
}

// Null for the source that stands for the channel's own terminals.
const nSylRLP100::tInputSource* tAITerminalSubExpert::findInputSourceOverride(tStatus2& status) const {
    const tAIFrontEndCaps& frontEnd = context_.getFrontEnd();
    // Without selectable sources the channel's own terminals are the only choice, so null is no
    // error here.
    if (frontEnd.isMultiplexed || frontEnd.sources.empty())
        return nullptr;
    for (const nSylRLP100::tInputSource& source : frontEnd.sources)
        if (nKvTaskS100::compareIgnoreCase(source.name, inputSource_.getCoercedValue().str()) == 0)
            return source.positiveSelection < 0 && source.negativeSelection < 0 ? nullptr : &source;
    // Reached when no entry has the name of the source. Null alone also means the channel's own
    // terminals, so callers have to look at the status to tell the two apart.
    raise(status, kStatusInconsistent);
    return nullptr;
}

}  // namespace nSylX100
