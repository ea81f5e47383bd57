/*
 * Keeps up to two controllers, one for the trims of the inputs and one for those of the outputs,
 * and sends them controls. An ID of kNoPrimitiveID marks a controller that is absent or not
 * reserved: write() refuses it, while the switches for loading pass over it.
 */
#include "kvvaror/calibration/qrt/tRefVoltageManager.h"

#include "kvvaror/settings/calibrationSettings.h"

namespace nSylR100 {

using nKvRt100::kNoPrimitiveID;

// A second call does nothing. Without input trims no controller is added, even if the record has
// output trims. Controllers are added first, then reserved together, then committed; an error on
// the way releases them all.
void tRefVoltageManager::reserve(tStatus2& status) {
    const nSylRLP100::tCalRecord& record = *target_.descriptor->calRecord;
    if (status.code < 0 || isReserved() || record.aiCaldacs == nullptr)
        return;
    inputsID_ = addController("AIRefVoltageController", status);
    if (record.aoCaldacs != nullptr)
        outputsID_ = addController("AORefVoltageController", status);
    runtime_.reserve(status);
    for (const u32 primitiveID : {inputsID_, outputsID_})
        if (primitiveID != kNoPrimitiveID)
            runtime_.commit(primitiveID, status);
    undoOnError(status, [this](tStatus2& own) { release(own); });
}

u32 tRefVoltageManager::addController(std::string_view pool, tStatus2& status) {
    return runtime_.addPooled<tRefVoltageControllerSettings>(
        target_.deviceGUID, pool, target_.descriptor->calRecord->refVoltageSupervisorName, status);
}

void tRefVoltageManager::release(tStatus2& status) {
    runtime_.release(status);
    inputsID_ = outputsID_ = kNoPrimitiveID;
}

void tRefVoltageManager::write(const tTrim& trim, u32 value, tStatus2& status) {
    const u32 primitiveID = trim.section == nSylP100::kInputSection ? inputsID_ : outputsID_;
    if (primitiveID == kNoPrimitiveID)
        return raise(status, kStatusNoSuchItem);
    // The section is not sent, because it has already chosen the controller.
    const u32 words[] = {trim.kind, trim.channel, value};
    nKvRt100::tFixedSizeControlParameterBlock in(sizeof words, status);
    for (const u32 word : words)
        in.writeU32(word, &status.code);
    runtime_.control(primitiveID, kControlWriteCaldac, &in, nullptr, status);
}

void tRefVoltageManager::disableLoading(tStatus2& status) {
    disableAILoading(status);
    tell(outputsID_, kControlDisableLoading, status);
}

void tRefVoltageManager::enableLoading(tStatus2& status) {
    // Each controller gets its own status, so that loading is enabled again for the outputs even
    // if the inputs fail.
    for (const u32 primitiveID : {inputsID_, outputsID_})
        runMerged(status, [&](tStatus2& own) { tell(primitiveID, kControlEnableLoading, own); });
}

void tRefVoltageManager::tell(u32 primitiveID, u32 code, tStatus2& status) {
    if (primitiveID != kNoPrimitiveID)
        runtime_.control(primitiveID, code, nullptr, nullptr, status);
}

}  // namespace nSylR100
