#include "kvcondp/protocol.h"

#include "kvdiagp/statusHelpers.h"

namespace nKvCond100 {

void tAccessoryControlOperationSequence::clear(tStatus2& status) {
    if (status.code >= 0)
        operations_.clear();
}

void tAccessoryControlOperationSequence::append(tStage stage, const nKvRt100::tControlOperation& operation,
                                                tStatus2& status) {
    tryAllocate(&status.code, [&] { operations_.emplace_back(stage, operation); });
}

void tAccessoryControlOperationSequence::addOperations(tStage stage, tAdder& adder, tStatus2& status) {
    for (const auto& [itsStage, operation] : operations_)
        if (itsStage == stage && status.code >= 0)
            adder.addItem(operation, status);
}

void tSynchronousScanningProtocol::setChannelName(const tName& name, tStatus2& status) {
    tryAllocate(&status.code, [&] { channelName_ = name; });
}

void tSynchronousScanningProtocol::setDataFormat(u32 format, tStatus2& status) {
    if (status.code >= 0)
        dataFormat_ = format;
}

void tSynchronousScanningProtocol::setByteOffset(u32 offset, tStatus2& status) {
    if (status.code >= 0)
        byteOffset_ = offset;
}

void tSynchronousScanningProtocol::setScanned(bool scanned, const tName& moduleName,
                                              const tName& followedModuleName, tStatus2& status) {
    tryAllocate(&status.code, [&] {
        moduleName_ = moduleName;
        followedModuleName_ = followedModuleName;
        isScanned_ = scanned;
    });
}

void tTrackHoldProtocol::setTimes(f64 holdTime, f64 trackTime) {
    holdTime_ = holdTime;
    trackTime_ = trackTime;
    isSet_ = true;
}

void tSynchronousScanningMaster::initialize(const nKvBroker100::tGUID& device, tStatus2& status) {
    if (status.code >= 0)
        device_ = device;
}

void tSynchronousScanningMaster::setAdvanceOutputTerminalAttribute(i32 attributeID, tStatus2& status) {
    if (status.code >= 0)
        advanceTerminalAttribute_ = attributeID;
}

void tSynchronousScanningMaster::setAdvancePulsePolarityAttribute(i32 attributeID, tStatus2& status) {
    if (status.code >= 0)
        advancePolarityAttribute_ = attributeID;
}

void tSynchronousScanningMaster::setCommunicationPins(u32 mode, std::u16string_view advance,
                                                      std::u16string_view sync,
                                                      std::u16string_view trackAndHold, tStatus2& status) {
    if (mode >= pins_.size())
        raise(status, kStatusInconsistent);
    tryAllocate(&status.code, [&] {
        pins_[mode] = {std::u16string(advance), std::u16string(sync), std::u16string(trackAndHold)};
    });
}

void tSynchronousScanningMaster::setScanningProtocolPtrVtr(
    const std::vector<iSynchronousScanningProtocol*>& protocols, tStatus2& status) {
    tryAllocate(&status.code, [&] { protocols_ = protocols; });
}

void tSynchronousScanningMaster::addScannedAccessory(iScannedAccessory* accessory, tStatus2& status) {
    tryAllocate(&status.code, [&] { accessories_.push_back(accessory); });
}

}  // namespace nKvCond100
