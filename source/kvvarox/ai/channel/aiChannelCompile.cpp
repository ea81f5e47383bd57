/*
 * Checks the attributes of one analog-input channel and turns them into a front-end entry, a raw
 * sample width and a scaling expression. computeGainAndOffset comes first both in a compile and
 * when a single value is scaled, because it verifies the range that the rest reads from interval_.
 * A compile runs from beginCompile through compileChannel, which decides isSkipped_, and
 * getRawSampleWidth, which stores rawSampleWidth_, to buildInputExpression, which uses both to
 * place the channel in the sample stream. getScaledInputExpression then hands out the result.
 */
#include "kvvarox/ai/channel/tAIChannelExpert.h"
#include "kvvarox/rangeDescriptions.h"

// From a channel's attributes to numbers: its range, its entry in the front end's list, its expression.
namespace nSylX100 {

// ---- Codes and volts

tAIChannelKeys tAIChannelExpert::computeGainAndOffset(tStatus2& status) {
    // The measurements below read the board's records, so without a board the method ends here
    // with empty keys.
    if (context_.board == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return {};
    const tAIChannelKeys keys{
        .mode = terminal_.measurementMode(),
        .input = terminal_.physicalChannelEntry(status),
        .measurement = terminal_.measurementKey(status),
        .terminalConfiguration = terminal_.terminalConfigurationKey(status),
        .bridge = nSylRLP100::bridgeConfigurationIndex(bridge_.getConfiguration(), status),
        .isQuarterBridge = bridge_.getConfiguration() == kQuarterBridge};
    // The excitation is verified first, as an argument, because the choice of the range depends on
    // its result.
    interval_.verify(keys, excitation_.verify(keys, status), *this, status);
    return keys;
}

// A left-justified sample has its lowest bits empty.
f64 tAIChannelExpert::getVoltsPerCode() const {
    const nSylRLP100::tAIRecord& ai = *context_.board->aiRecord;
    // A 12-bit converter with samples of 2 bytes leaves 16 - 12 = 4 bits empty. If the data is
    // left-justified, each code is then worth a sixteenth of the LSB.
    const u32 emptyBits = 8 * ai.fifo->sampleSizeInBytes - ai.converter->parameters->resolution;
    return interval_.getLSB() / (ai.fifo->isLeftJustified ? 1u << emptyBits : 1u);
}

// Without clamping, a value out of range comes back unchanged together with an error.
f64 tAIChannelExpert::clampOrFail(f64 volts, bool clamps, tStatus2& status) const {
    const tRange range = interval_.getRange();
    if (range.contains(volts))
        return volts;
    // The value is known to lie outside, so one that is not below the low end must be above the
    // high end. In a range of -10 to 10, 12 becomes 10 and -12 becomes -10.
    if (clamps)
        return range.getLow(status) <= volts ? range.getHigh(status) : range.getLow(status);
    raise(status, kStatusValueOutOfRange, {"tAIChannelExpert", tReportID{474}});
    return volts;
}

// Turns a code into volts, then checks the volts against the range: at 0.0005 volts per code, 1000
// gives 0.5. If the attributes do not verify, the value comes back unscaled.
f64 tAIChannelExpert::scaleForward(f64 value, u32, u32 clamp, u32*, tStatus2& status) {
    computeGainAndOffset(status);
    if (status.code >= 0)
        value = clampOrFail(value * getVoltsPerCode(), clamp != 0, status);
    addChannelToStatus(status);
    return value;
}

f64 tAIChannelExpert::scaleReverse(f64 value, u32, u32 clamp, u32*, tStatus2& status) {
    computeGainAndOffset(status);
    // Clamped before the division, because the range is in volts and not in codes.
    if (status.code >= 0)
        value = clampOrFail(value, clamp != 0, status) / getVoltsPerCode();
    addChannelToStatus(status);
    return value;
}

// ---- The entry

void tAIChannelExpert::beginCompile(tStatus2& status) {
    // Coerced values from the last compile must go before anything is verified, or they could pass
    // for results of this one.
    attributes_.forgetCoercions(status);
    terminal_.verify(status);
    addChannelToStatus(status);
}

// Answers a default entry if a check has failed. The same shared object has to be passed for all
// channels that are to be compared, since it carries the values from one channel to the next.
nSylP100::tAIChannelEntry tAIChannelExpert::compileChannel(tAISharedValues& shared, tStatus2& status) {
    const tAIChannelKeys keys = computeGainAndOffset(status);
    checkSharedSettings(shared, status);
    nSylP100::tAIChannelEntry entry;
    if (status.code >= 0) {
        const tInputSelections inputs = terminal_.inputSelections(status);
        const tExcitationRecord& excitation = excitation_.getChosen();
        entry.interval = attribute104_.getCoercedValue();
        entry.range = interval_.getChosenRange();
        entry.negativeInput = inputs.negative;
        entry.positiveInput = inputs.positive;
        // A bridge measurement is entered as DC-coupled without looking at the coupling attribute.
        entry.coupling = measuresBridge() ? nSylP100::kAICoupledDC : coupling_.getCode(status);
        entry.channel = inputs.converter;
        entry.filter = filter_.getIndex();
        entry.autoZero = getAutoZeroCode(status);
        entry.excitation = {static_cast<i32>(excitation.kind), excitation.value};
        entry.measurement = static_cast<i32>(keys.measurement);
        if (measuresResistance())
            entry.resistance = resistance_.getCode(*context_.getFrontEnd().resistance,
                                                   terminal_.getMeasurementType(), status);
        // An entry that yields no sample takes up no room in the stream: its width is 0 and it
        // gets no expression.
        isSkipped_ = !entry.producesSample();
    }
    attributes_.markAllVerified(status);
    addChannelToStatus(status);
    return entry;
}

// Scanned channels are exempt from all of these comparisons.
void tAIChannelExpert::checkSharedSettings(tAISharedValues& shared, tStatus2& status) const {
    if (status.code < 0 || isScanned())
        return;
    if (crossChannelCheck_.getCoercedValue() != 0) {
        shared.mechanism.require(mechanism_, status, {"tAIChannelExpert", tReportID{683}});
        shared.memoryOnly.require(memoryOnly_, status, {"tAIChannelExpert", tReportID{695}});
        filter_.checkShared(shared.filterEnable, status);
        shared.condition.require(condition_, status, {"tAIChannelExpert", tReportID{711}});
        excitation_.checkShared(shared.excitation, status);
        if (context_.board->aiRecord->hasProgrammableThreshold)
            checkThreshold(shared.threshold, status);
        terminal_.checkShared(shared.inputSource, status);
    }
    // Stands outside the switch above: channels on a common source are compared even when the
    // cross-channel check is off.
    if (terminal_.sharesSource(status))
        terminal_.checkShared(shared.switchedSource, status);
}

void tAIChannelExpert::checkThreshold(tSharedValue<u32>& threshold, tStatus2& status) const {
    threshold.require(threshold_, status, {"tAIChannelExpert", tReportID{758}});
    const nSylRLP100::tAIFIFORecord& fifo = *context_.board->aiRecord->fifo;
    // The limit is in samples, not bytes: a FIFO of 4096 bytes with samples of 2 bytes allows a
    // threshold of 2048.
    const u32 limit = fifo.sizeInBytes / fifo.sampleSizeInBytes;
    if (threshold.value > limit)
        raise(status, kStatusValueOutOfRange,
              tReport()
                  .channel(getName())
                  .newLine()
                  .attribute(kAITransferThreshold)
                  .add(kItemRequestedValue, threshold.value)
                  .add(kItemMaximum, limit),
              {"tAIChannelExpert", tReportID{753}});
}

u32 tAIChannelExpert::getAutoZeroCode(tStatus2& status) {
    static constexpr i32 kOfInternalChannels[]{kNoAutoZero};
    const i32 mode = autoZero_.getUserValue();
    if (getPhysicalChannelName() == nTerminal::kColdJunctionChannel ||
        getPhysicalChannelName() == nTerminal::kGroundChannel) {
        // Only a mode that the user has set is an error on these internal channels. A default is
        // quietly replaced by no auto-zero, and the coerced value shows that.
        if (autoZero_.isUserSet(status) && mode != kNoAutoZero)
            raise(status, kStatusValueOutOfRange,
                  tDiscreteRangeErrorDescription<i32>(mode, kAIAutoZeroMode, kOfInternalChannels),
                  {"tAIChannelExpert", tReportID{36}});
        autoZero_.setCoercedValue(kNoAutoZero, status);
        return 0;
    }
    switch (mode) {
        case kNoAutoZero: return 0;
        case kAutoZero10244: return 1;
        case kAutoZeroEveryScan: return kEveryScanCode;
        default: raise(status, kStatusInconsistent, {"tAIChannelExpert", tReportID{64}}); return 0;
    }
}

// The result points to this expert and into interval_, so it is valid only as long as the expert
// lives, and the range must have been verified before.
tAnalogTriggerSourceInfo tAIChannelExpert::getTriggerSource(tStatus2& status) {
    return {.range = interval_.getRange(),
            .scaler = getChildScaler(status),
            .channel = this,
            .channelIndex = terminal_.inputSelections(status).converter,
            .coupling = getCoupling(),
            .inputRange = &interval_.getChosenRange()};
}

// ---- The samples

u32 tAIChannelExpert::getRawSampleWidth(bool isBuffered, i32 mechanism, tStatus2& status) {
    if (status.code < 0 || isSkipped_)
        return 0;
    const nSylRLP100::tAIRecord& ai = *context_.board->aiRecord;
    // Only unbuffered DMA on a real device uses the alternative sample size.
    const bool isSinglePointDMA = !context_.isSimulated && !isBuffered && mechanism == kDMA;
    // Kept because the byte offsets and the data format depend on it later.
    return rawSampleWidth_ = isSinglePointDMA ? ai.alternativeSampleSizeInBytes : ai.fifo->sampleSizeInBytes;
}

void tAIChannelExpert::setTransferValues(const tAITransferValues& values, tStatus2& status) {
    mechanism_.setCoercedValue(values.mechanism, status);
    memoryOnly_.setCoercedValue(values.memoryOnly, status);
    condition_.setCoercedValue(values.condition, status);
    threshold_.setCoercedValue(values.threshold, status);
}

void tAIChannelExpert::storeExpertValue8552(f64k value, tStatus2& status) {
    // A hold time that has been set takes precedence over the value passed in. If neither exists,
    // 0 is stored.
    const bool isHeld = trackHold_ != nullptr && trackHold_->isHoldTimeSet();
    attribute8552_.commitValue(kStateExpertSet, isHeld ? trackHold_->getHoldTime() : value.getOr(0), status);
}

// The caller hands the same byteOffset to one channel after another in stream order. With widths
// of 2, none for a skipped channel, and 4, the samples start at 0 and 2, and the offset ends at 6.
// getRawSampleWidth must have run before.
void tAIChannelExpert::buildInputExpression(u32 streamPrimitiveID, u32& byteOffset, tStatus2& status) {
    if (status.code >= 0 && !isSkipped_) {
        updateExpression(streamPrimitiveID, byteOffset, status);
        coefficients_.commitValue(kStateExpertSet, conversion_.coefficients, status);
        byteOffset += rawSampleWidth_;
    }
    addChannelToStatus(status);
}

u32 tAIChannelExpert::getDataFormat() const {
    using namespace nKvScale200;
    const nSylRLP100::tAIRecord& ai = *context_.board->aiRecord;
    // A range that reaches below zero has signed codes, unless a real board delivers unsigned
    // data. Simulated data does not follow that board property.
    const bool isSigned =
        interval_.getRange().reachesBelowZero() && (context_.isSimulated || !ai.hasUnsignedData);
    // Both the resolution and the stored width must fit: a 16-bit converter whose samples arrive
    // in 4 bytes is read in a 32-bit format.
    if (ai.converter->parameters->resolution <= 8 * sizeof(u16) && rawSampleWidth_ <= sizeof(u16))
        return isSigned ? kFormatI16 : kFormatU16;
    return isSigned ? kFormatI32 : kFormatU32;
}

// The expression is touched only when it would come out different.
void tAIChannelExpert::updateExpression(u32 streamPrimitiveID, u32 byteOffset, tStatus2& status) {
    const tRatiometricScaling& scaling = interval_.getScaling();
    // Gathers everything on which the expression depends, so that one comparison with conversion_
    // tells whether it must be rebuilt. A new input to the expression has to be added here, or its
    // changes would go unnoticed.
    tConversion wanted{{},
                       scaling.isOn ? std::optional(scaling.actual) : std::nullopt,
                       streamPrimitiveID,
                       byteOffset,
                       getDataFormat()};
    const bool isMoved = userOffset_.isSet(status);
    // The user's offset counts in codes and is turned into volts here.
    retriever_->setNominalLine(getVoltsPerCode(),
                               isMoved ? getVoltsPerCode() * userOffset_.getCoercedValue() : 0, isMoved);
    retriever_->getCoefficients(wanted.coefficients, interval_.getChosenRange(),
                                filter_.isEnabled() ? retriever_->kFiltered : retriever_->kUnfiltered,
                                getPhysicalChannelName(), status);
    // Done before the early return, so the accessory gets its offset and format even if the
    // expression stays as it is.
    if (scanning_ != nullptr) {
        scanning_->setByteOffset(byteOffset, status);
        scanning_->setDataFormat(wanted.format, status);
    }
    if (status.code < 0 || wanted == conversion_)
        return;

    polynomial_.setScalingValues(wanted.coefficients, status);
    polynomial_.setInputPtr(&sample_, status);
    sample_.setStreamPrimitiveID(streamPrimitiveID, status);
    sample_.setByteOffset(byteOffset, status);
    sample_.setDataFormat(wanted.format, status);
    // The chain runs from the raw sample through the polynomial to the ratio. The ratio is linked
    // with a factor of 1 even when it is not needed, but expression_ then points to the polynomial
    // and bypasses it.
    ratio_.setInputPtr(&polynomial_, status);
    ratio_.setScalingValues(wanted.factor.value_or(1), 0, status);
    if (status.code < 0)
        return;
    expression_ = wanted.factor ? static_cast<nKvScale200::iInputExpression*>(&ratio_) : &polynomial_;
    // Recorded only after every setter has succeeded, so a failed build does not match next time
    // and is tried again.
    conversion_ = std::move(wanted);
    isExpressionChanged_ = true;
}

nKvScale200::iInputExpression* tAIChannelExpert::getScaledInputExpression(u32& changed, tStatus2& status) {
    if (status.code < 0 || isSkipped_)
        return nullptr;
    // Reports a change once and then clears the flag. changed is set but not reset here, so one
    // variable can gather the answers of several channels.
    if (std::exchange(isExpressionChanged_, false))
        changed = 1;
    return expression_;
}

}  // namespace nSylX100
