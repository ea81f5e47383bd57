/*
 * Keeps the attributes of one analog output and turns them into a record for its DAC and a chain
 * of expressions that leads from volts to codes. The constructor applies the defaults of the board
 * and then takes over from the first channel what all channels must share. Each compile verifies
 * the range first, because the polarity, the codes per volt and the limits all follow from it. The
 * transfer values come back from the device expert at the end, when the plan for the whole task is
 * settled.
 */
#include "kvvarox/ao/tAORefactorChannelExpert.h"

#include <algorithm>
#include <cmath>

#include "kvvarox/ao/committalStrategies.h"
#include "kvvarox/defaults/modelDefaults.h"

namespace nSylX100 {

tAORefactorChannelExpert::tAORefactorChannelExpert(const tAOBoard& device,
                                                   iAOCalibrationDataRetriever& retriever, const tName& name,
                                                   const tName& physicalName, u32 number,
                                                   iChannelExpert* parent,
                                                   const tAORefactorChannelExpert* firstChannel,
                                                   tStatus2& status)
    : tScalingChannelExpert(name, device.task, parent, status),
      device_(&device),
      retriever_(&retriever),
      number_(number) {
    attributes_.setOwner(device.task);
    applyAOChannelDefaults(*device.board, *this, status);
    // With no more than one internal offset voltage there is nothing to choose, so
    // queryChannelAttributePtr() hides the three offset attributes.
    showsOffset_ = range_.offset.getInternalVoltages().size() > 1;
    coefficients_.setDefault({}, status);
    tryAllocate(&status.code,
                [&] { physicalChannel_.setDefault(device.name.str() + u'/' + physicalName.str(), status); });
    if (firstChannel == nullptr)
        return;
    // These five are the values that joinSharedValues() compares. One that is added there needs a
    // line here too, or later channels start without the first channel's value and can disagree
    // with it.
    inheritValue<i32>(mechanism_, firstChannel->mechanism_, status);
    inheritValue<i32>(condition_, firstChannel->condition_, status);
    inheritValue(option6287_, firstChannel->option6287_, status);
    inheritValue(allowsGrounding_, firstChannel->allowsGrounding_, status);
    inheritValue(onlyOnboard_, firstChannel->onlyOnboard_, status);
}

// ---- Queries

iAttribute* tAORefactorChannelExpert::queryChannelAttributePtr(i32 id, tStatus2& status) {
    if (!showsOffset_ && (id == kAOOffsetSource || id == kAOExternalOffsetSource || id == kAOOffsetValue))
        return nullptr;
    // The channel's own list goes first; the base class is asked only for what the list doesn't
    // have.
    iAttribute* const own = attributes_.getAttributePtr(id, status);
    return own != nullptr ? own : tChannelExpert::queryChannelAttributePtr(id, status);
}

void tAORefactorChannelExpert::exportChannelAttributes(iObjectWriter& writer, tStatus2& status) {
    attributes_.exportAttributes(writer, status);
}

nKvBroker100::tObject* tAORefactorChannelExpert::queryOwnInterface(const nKvBroker100::tClass& interfaceClass,
                                                                   tStatus2& status) {
    return nKvExpert200::isClassOf<iOutputProviderExpert>(interfaceClass)
               ? this
               : tScalingChannelExpert::queryOwnInterface(interfaceClass, status);
}

nKvScale200::iOutputExpression* tAORefactorChannelExpert::getScaledOutputExpression(u32& count,
                                                                                    tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    // The head of the chain stands for all its steps. configureOutputScaling() sets their values
    // and links them, so the expression is of use only after a compile.
    count = 1;
    return &limitCheck_;
}

// Divides a code by the codes per volt. With 16 bits over a DAC range of -10 V to 10 V there are
// 65536 / 20 = 3276.8 codes per volt, so code 16384 gives 5 V, and scaleReverse() turns 5 V back
// into 16384. Both verify the range themselves and thus don't depend on an earlier compile.
f64 tAORefactorChannelExpert::scaleForward(f64 value, u32, u32, u32*, tStatus2& status) {
    verifyRange(status);
    const f64 codesPerVolt = getCodesPerVolt(status);
    // After an error the codes per volt are 0, so the division must not take place.
    return status.code >= 0 ? value / codesPerVolt : 0;
}

f64 tAORefactorChannelExpert::scaleReverse(f64 value, u32, u32, u32*, tStatus2& status) {
    verifyRange(status);
    return value * getCodesPerVolt(status);
}

// ---- The compile

void tAORefactorChannelExpert::verifyChannel(tStatus2& status) {
    if (status.code < 0)
        return;
    attributes_.forgetCoercions(status);
    verifyRange(status);
    if (status.code < 0)
        return;
    resolution_.setCoercedValue(device_->getOutput().resolution, status);
    const i32 mechanism = mechanism_.getCoercedValue();
    // Only interrupts and DMA exclude the option. Any other value of the mechanism passes here.
    if (option6287_.getCoercedValue() != 0 && (mechanism == kInterrupts || mechanism == kDMA))
        raise(status, kStatusOutputOptionNeedsProgrammedIO,
              tConflicts().addConflict(option6287_).addConflict(mechanism_));
    addChannelToStatus(status);
}

void tAORefactorChannelExpert::verifyRange(tStatus2& status) {
    if (device_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return;
    range_.verify(*this, status);
    addChannelToStatus(status);
}

// The shared values grow from channel to channel: the caller starts with an empty set and passes
// the same one to each channel in turn.
void tAORefactorChannelExpert::joinSharedValues(tAOSharedValues& shared, tStatus2& status) const {
    const auto join = [&](auto& value, const auto& attribute) {
        if (!value.admit(attribute))
            raise(status, kStatusChannelsDisagree,
                  tReport().device(device_->guid).newLine().attribute(attribute.getID()));
    };
    join(shared.mechanism, mechanism_);
    join(shared.condition, condition_);
    join(shared.option6287, option6287_);
    join(shared.allowsGrounding, allowsGrounding_);
    join(shared.onlyOnboard, onlyOnboard_);
}

void tAORefactorChannelExpert::attachGroundSwitch(nKvExpert200::iAttributeCommittalStrategy& strategy,
                                                  tStatus2& status) {
    // Refuses at compile time a wish that the strategy would otherwise refuse only when the value
    // is committed.
    if (isGrounded_.getUserValue() != 0 && allowsGrounding_.getCoercedValue() == 0)
        refuseGroundReference(status);
    if (status.code >= 0)
        isGrounded_.setCommittalStrategy(&strategy);
}

nSylR100::tAO_DACChannelRecord tAORefactorChannelExpert::getDACChannelRecord(
    nSylP100::tDACUpdateMode updateMode) const {
    // The range must be verified before this, as polarity and source codes are read from it. The
    // last part identifies the DAC by its board and number.
    return {{.channel = number_,
             .updateMode = updateMode,
             .polarity = range_.isBipolar() ? nSylP100::kDACBipolar : nSylP100::kDACUnipolar,
             .reserved = option307_.getCoercedValue() != 0,
             .referenceSource = range_.reference.getCode(),
             .offsetSource = range_.offset.getCode()},
            {device_->guid, "AODAC", number_}};
}

void tAORefactorChannelExpert::configureOutputScaling(u32 streamPrimitiveID, u32 byteOffset,
                                                      tStatus2& status) {
    if (status.code < 0)
        return;
    std::vector<f64> calibration;
    // All channels of the device share one retriever, so each must set its own line and offset
    // voltage before it asks for coefficients. The line given here is the uncalibrated one,
    // through zero.
    retriever_->setCoefficientPair(getCodesPerVolt(status), 0);
    retriever_->setReference(range_.offset.value.getCoercedValue());
    retriever_->getCoefficients(calibration, range_.reference.getCode(), number_, status);
    const f64 gain = retriever_->getGain(status), offset = retriever_->getOffset(status);
    // Both an intercept, calibration[0], and a slope, calibration[1], are read below.
    if (calibration.size() < 2)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return addChannelToStatus(status);

    const f64 low = range_.getOutputRange().getLow(status);
    limitCheck_.setScaledLimits(low, range_.getOutputRange().getHigh(status), status);
    // The coerced upper limit can lie below the one asked for, because the highest code may not
    // reach the top of the range.
    limitCheck_.setCoercedScaledLimits(low, getHighestVoltage(status), status);
    limitCheck_.setOutputPtr(&calibrationLine_, status);
    calibrationLine_.setScalingValues(calibration[1], calibration[0], status);
    calibrationLine_.setOutputPtr(&codeLine_, status);
    codeLine_.setScalingValues(gain, offset, status);
    codeLine_.setOutputPtr(&layout_, status);
    layout_.setStreamPrimitiveID(streamPrimitiveID, status);
    layout_.setByteOffset(byteOffset, status);
    layout_.setDataFormat(range_.isBipolar() ? nKvScale200::kFormatI16 : nKvScale200::kFormatU16, status);

    tryAllocate(&status.code, [&] {
        // The two lines merged into one, intercept first. With calibration {0.01, 1.001}, gain
        // 3276.8 and offset 0 this gives {32.768, 3280.0768}; 1 V becomes code 3312.8448, the same
        // as by way of 1.011 V.
        coefficients_.setValue(kStateExpertSet, {gain * calibration[0] + offset, gain * calibration[1]},
                               status);
    });
    addChannelToStatus(status);
}

f64 tAORefactorChannelExpert::getCodesPerVolt(tStatus2& status) const {
    const f64 span = range_.getDACRange().getSpan(status);
    // The device pointer is null in a channel without a board. verifyRange() has then failed the
    // status, so the pointer is not touched.
    return status.code >= 0 ? std::ldexp(1, device_->getOutput().resolution) / span : 0;
}

// A DAC without headroom ends one code below the top of its range.
f64 tAORefactorChannelExpert::getHighestVoltage(tStatus2& status) const {
    const nSylRLP100::tAOCapabilityRecord& record = device_->getOutput();
    const f64 high = range_.getOutputRange().getHigh(status);
    if (!record.clipsCodes && !range_.reference.isExternal())
        return high;
    // Counts the codes from zero to the top of the range: 32768 for 16 bits bipolar, 65536
    // unipolar. A bipolar 10 V range thus ends at 10 * (1 - 1 / 32768), about 9.9997 V; an output
    // range that ends lower keeps its own limit.
    const f64 topCode = std::ldexp(1, record.resolution - (range_.isBipolar() ? 1 : 0));
    return std::min(high, range_.getDACRange().getHigh(status) * (1 - 1 / topCode));
}

void tAORefactorChannelExpert::setTransferValues(i32 mechanism, i32 condition, tStatus2& status) {
    mechanism_.setCoercedValue(mechanism, status);
    condition_.setCoercedValue(condition, status);
    option6287_.setCoercedValue(0, status);  // no way of writing makes use of it
    attributes_.markAllVerified(status);
}

}  // namespace nSylX100
