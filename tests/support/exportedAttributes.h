#pragma once

#include "kvtaskp/attributeNames.h"
#include "kvtaskp/typedAttributes.h"

namespace nTest {

// Gives an exported value to its attribute. With null the value is passed over if it is of one of the
// `unanswered` attributes. False for null and any other id.
template <class... Ids>
bool importOrPassOver(nKvExpert200::iAttribute* attribute, i32 id, nKvBroker100::iObjectReader& reader,
                      nKvDiag100::tStatus2& status, Ids... unanswered) {
    if (attribute != nullptr) {
        attribute->importUserDesiredValue(reader, status);
        return true;
    }
    const auto passOver = [&]<class T>(nKvExpert200::tAttributeId<T> one) {
        if (id == one)
            nKvExpert200::tAttribute<T>(id).importUserDesiredValue(reader, status);
        return id == one;
    };
    return (passOver(unanswered) || ...);
}

// Analog channels export also what their board lacks and what they therefore do not answer.
inline bool importExported(nKvExpert200::iAttribute* attribute, i32 id, nKvBroker100::iObjectReader& reader,
                           nKvDiag100::tStatus2& status) {
    using namespace nKvAttributes;
    return importOrPassOver(attribute, id, reader, status, kAITransferThreshold, kAIFilterCutoff,
                            kAIResistanceConfiguration, kAIBridgeConfiguration, kAIBridgeAttribute148,
                            kAIBridgeAttribute6124, kAIShuntCalSelect, kAIExcitationSource,
                            kAIExcitationValue, kAIExcitationValueForScaling, kAIExcitationVoltageOrCurrent,
                            kAIExcitationDCorAC, kAIExcitationAttribute6140, kAOOffsetSource,
                            kAOExternalOffsetSource, kAOOffsetValue);
}

// Digital lines export the attributes of both directions, but answer only those of their own.
inline bool importExportedOfLines(bool isOutput, nKvExpert200::iAttribute* attribute, i32 id,
                                  nKvBroker100::iObjectReader& reader, nKvDiag100::tStatus2& status) {
    using namespace nKvAttributes;
    return isOutput
               ? importOrPassOver(attribute, id, reader, status, kInputBufferSize, kOverwriteMode,
                                  kReadWaitMode, kReadSleepTime, kDITristate, kDITransferMechanism,
                                  kDITransferCondition)
               : importOrPassOver(attribute, id, reader, status, kOutputBufferSize, kOutputOnboardBufferSize,
                                  kRegenerationMode, kWriteWaitMode, kWriteSleepTime, kDOTristate,
                                  kDOTransferMechanism, kDOTransferCondition, kDOOnlyOnboardMemory);
}

}  // namespace nTest
