#pragma once

#include "kvtaskp/attributeNames.h"
#include "kvtaskp/typedAttributes.h"

namespace nTest {

// Gives an exported value to its attribute. An input exports also what its board lacks and what it therefore
// does not answer: with null such a value is passed over. False for null and any other id.
inline bool importExported(nKvExpert200::iAttribute* attribute, i32 id, nKvBroker100::iObjectReader& reader,
                           nKvDiag100::tStatus2& status) {
    using namespace nKvAttributes;
    if (attribute != nullptr) {
        attribute->importUserDesiredValue(reader, status);
        return true;
    }
    const auto passOver = [&]<class T>(nKvExpert200::tAttributeId<T> lacking) {
        if (id == lacking)
            nKvExpert200::tAttribute<T>(id).importUserDesiredValue(reader, status);
        return id == lacking;
    };
    const auto passOverOneOf = [&](auto... lacking) { return (passOver(lacking) || ...); };
    return passOverOneOf(kAITransferThreshold, kAIFilterCutoff, kAIResistanceConfiguration,
                         kAIBridgeConfiguration, kAIBridgeAttribute148, kAIBridgeAttribute6124,
                         kAIShuntCalSelect, kAIExcitationSource, kAIExcitationValue,
                         kAIExcitationValueForScaling, kAIExcitationVoltageOrCurrent, kAIExcitationDCorAC,
                         kAIExcitationAttribute6140);
}

}  // namespace nTest
