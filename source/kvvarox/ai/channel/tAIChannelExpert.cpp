/*
 * Gives one analog input of a task its attributes and answers the questions asked of it. The
 * constructor registers the attributes in one map, lays the model's and the accessory's defaults
 * over them, and then takes some transfer values from the device's first channel. A query for an
 * attribute goes to the wiring sub-expert, to the map or to the parent, depending on the id, the
 * board and what is being measured. The accessory protocols are made when first asked for, and
 * their presence then affects which channels count as compatible.
 */
#include "kvvarox/ai/channel/tAIChannelExpert.h"

#include "kvvarox/defaults/modelDefaults.h"

// The channel's life and what it answers. Its compile stands in aiChannelCompile.cpp.
namespace nSylX100 {

tAIChannelExpert::tAIChannelExpert(const tDevice& device, const tName& name,
                                   const tPhysicalChannelConfiguration& physicalChannel,
                                   iChannelExpert* parent, const tAIChannelExpert* firstChannel,
                                   tStatus2& status)
    : tScalingChannelExpert(name, device.task, parent, status),
      context_{device.task,
               &device.board,
               device.changeHandler,
               &getName(),
               device.isSimulated,
               [this](tStatus2& changing) {
                   // Until an expression has been built there is nothing to update. Afterwards the
                   // stored stream and byte offset are reused, because a change of meaning does
                   // not move the sample within the scan.
                   if (expression_ != nullptr)
                       updateExpression(conversion_.streamPrimitiveID, conversion_.byteOffset, changing);
               }},
      retriever_(&device.retriever) {
    // The map comes first, since each sub-expert is handed it, and the defaults need the
    // attributes that are registered below.
    attributes_.initialize(device.task, getAIChannelExpertAttributeHash(), status);
    terminal_.initialize(attributes_, physicalChannel, status);
    coupling_.initialize(attributes_, status);
    resistance_.initialize(attributes_, status);
    bridge_.initialize(attributes_, status);
    filter_.initialize(attributes_, status);
    excitation_.initialize(attributes_, status);
    interval_.initialize(attributes_, status);
    attributes_.registerAttributes(
        {&autoZero_,      &userOffset_,    &registryKey_,       &mechanism_,     &condition_,
         &threshold_,     &memoryOnly_,    &crossChannelCheck_, &coefficients_,  &attribute104_,
         &attribute8552_, &cjcChannel_,    &sensorInitializer_, &cjcCapability_, &channelType_,
         &nativeUnits_,   &justification_, &attribute6438_,     &attribute6168_, &kind_,
         &attribute6392_, &attribute8922_, &attribute9048_},
        status);
    applyDefaults(status);
    // This follows applyDefaults, so the values of the first channel are not replaced by those of
    // the model.
    if (firstChannel != nullptr) {
        inheritValue<i32>(mechanism_, firstChannel->mechanism_, status);
        inheritValue(memoryOnly_, firstChannel->memoryOnly_, status);
        inheritValue<i32>(condition_, firstChannel->condition_, status);
    }
    addChannelToStatus(status);
}

// The registry is borrowed and must still exist here if one was set. Errors stay inside
// runDropped, because a destructor has no status to hand them to.
tAIChannelExpert::~tAIChannelExpert() {
    nKvDiag100::runDropped([&](tStatus2& status) {
        if (nameRegistry_ != nullptr &&
            nameRegistry_->containsName(registryKey_.getCoercedValue(), status) != 0)
            nameRegistry_->removeName(registryKey_.getCoercedValue(), getName(), status);
    });
}

// The accessory's setter runs after the model's on the same map, as it knows the particular input.
// Either may be missing, and then its step is left out.
void tAIChannelExpert::applyDefaults(tStatus2& status) {
    if (const tExpertDefaultsGroup* model = findAIDefaultsGroup(*context_.board))
        model->channel(attributes_, status);
    const tPhysicalChannelEntry* input = terminal_.physicalChannelEntry(status);
    if (const tDefaultsSetter* setter = input != nullptr ? findAccessoryAIChannelDefaults(*input) : nullptr)
        (*setter)(attributes_, status);
    coefficients_.setDefault({}, status);
}

iAttribute* tAIChannelExpert::queryChannelAttributePtr(i32 id, tStatus2& status) {
    // A channel that was default-constructed has no board, and isAvailable would dereference it,
    // so such a query goes straight to the parent.
    if (status.code < 0 || context_.board == nullptr)
        return tScalingChannelExpert::queryChannelAttributePtr(id, status);
    iAttribute* own = nullptr;
    if (tAIWiringSubExpert::owns(id)) {
        if (tAIWiringSubExpert* wiring = ensureWiringSubExpert(status))
            own = wiring->queryAttribute(id, status);
        addChannelToStatus(status);
    } else if (isAvailable(id)) {
        own = attributes_.getAttributePtr(id, status);
    }
    // A null result, be it from an unavailable id or from wiring that failed, ends at the parent
    // as well.
    return own != nullptr ? own : tScalingChannelExpert::queryChannelAttributePtr(id, status);
}

// The map holds attributes that this board may lack, and this switch hides them. With an empty
// filterCutoffs, for example, kAIFilterCutoff is left to the parent. The bridge and resistance
// answers also depend on the current measurement mode.
bool tAIChannelExpert::isAvailable(i32 id) const {
    switch (id) {
        case kAITransferThreshold: return context_.board->aiRecord->hasProgrammableThreshold;
        case kAIFilterCutoff: return !context_.getFrontEnd().filterCutoffs.empty();
        case kAIResistanceConfiguration: return measuresResistance();
        case kAIBridgeConfiguration:
        case kAIBridgeAttribute148:
        case kAIBridgeAttribute6124:
        case kAIShuntCalSelect: return measuresBridge();
        case kAIExcitationSource:
        case kAIExcitationValue:
        case kAIExcitationValueForScaling:
        case kAIExcitationVoltageOrCurrent:
        case kAIExcitationDCorAC:
        case kAIExcitationAttribute6140: return context_.getFrontEnd().excitation != nullptr;
        default: return true;
    }
}

bool tAIChannelExpert::measuresBridge() const {
    return context_.getFrontEnd().bridge != nullptr &&
           terminal_.measurementMode() == tMeasurementMode::kBridge;
}

bool tAIChannelExpert::measuresResistance() const {
    return context_.getFrontEnd().resistance != nullptr &&
           terminal_.measurementMode() == tMeasurementMode::kResistance;
}

tAIWiringSubExpert* tAIChannelExpert::ensureWiringSubExpert(tStatus2& status) {
    if (wiring_ == nullptr) {
        auto wiring = tryMake<tAIWiringSubExpert>(&status.code, context_, attributes_, status);
        // A sub-expert whose construction failed is dropped here, so the next query tries again
        // and wiring_ does not hold a half-made one.
        if (status.code < 0)
            return nullptr;
        wiring_ = std::move(wiring);
    }
    // Computed anew at each call, so that the answers follow the terminal's present selections.
    wiring_->compute(terminal_.inputSelections(status), status);
    return status.code >= 0 ? wiring_.get() : nullptr;
}

void tAIChannelExpert::exportChannelAttributes(iObjectWriter& writer, tStatus2& status) {
    attributes_.exportAttributes(writer, status);
    tScalingChannelExpert::exportChannelAttributes(writer, status);
}

nKvBroker100::tObject* tAIChannelExpert::queryOwnInterface(const nKvBroker100::tClass& interfaceClass,
                                                           tStatus2& status) {
    using nKvExpert200::isClassOf;
    if (isClassOf<nKvScale200::iInputProviderExpert>(interfaceClass))
        return this;
    if (isClassOf<nKvCond100::iSynchronousScanningProtocol>(interfaceClass)) {
        if (scanning_ == nullptr)
            scanning_ = tryMake<nKvCond100::tSynchronousScanningProtocol>(&status.code, status);
        if (scanning_ != nullptr)
            scanning_->setChannelName(getName(), status);
        // The terminal borrows the protocol, which scanning_ owns for the rest of the channel's
        // life.
        terminal_.setScanningProtocol(scanning_.get());
        return status.code >= 0 ? scanning_.get() : nullptr;
    }
    if (isClassOf<nKvCond100::iTrackHoldProtocol>(interfaceClass)) {
        if (trackHold_ == nullptr)
            trackHold_ = tryMake<nKvCond100::tTrackHoldProtocol>(&status.code);
        return trackHold_.get();
    }
    return tScalingChannelExpert::queryOwnInterface(interfaceClass, status);
}

// Once either channel is scanned, that alone decides: two scanned ones match whatever their
// settings, and a scanned one does not match a direct one. The digitizer relies on this when it
// folds runs of equal channels into one entry.
bool tAIChannelExpert::isCompatibleWith(const tAIChannelExpert& other) const {
    if (isScanned() || other.isScanned())
        return isScanned() == other.isScanned();
    return interval_.equals(other.interval_) &&
           attribute104_.getCoercedValue() == other.attribute104_.getCoercedValue() &&
           getCoupling() == other.getCoupling() && terminal_.sameTerminal(other.terminal_);
}

}  // namespace nSylX100
