/*
 * Makes the primitives of a board in the order in which they depend on each other. The register
 * maps come first; calibration then supplies the serial line, threshold DACs and controllers that
 * the PLL, analog trigger, input and output work with. Errors collect in one status, and the
 * constructor returns early where the next steps would dereference a pointer that may be null.
 */
#include "kvvarop/devices/tSylvarDevice.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

tSylvarDevice::tSylvarDevice(iDevice& node, const nSylRLP100::tBoardDescriptor& descriptor,
                             const nKvBroker100::tGUID& deviceGUID, bool skipInitialWrite,
                             tMemorySizes memory, const tDeviceInfo& info, tStatus2& status)
    : descriptor(&descriptor),
      maps(tryMake<tSylvarRegisterMaps>(&status.code, node, descriptor, deviceGUID, status)) {
    if (status.code < 0)
        return;
    const bool isSimulated = info.simulated != 0;
    counterDMATap = tryMake<tCTRDMATap>(&status.code, *maps->board, descriptor.busRecord->selectsCounterDMA);
    calibration = tryMake<tCalSubsystem>(&status.code, descriptor, *maps->board, isSimulated, status);
    // The steps below dereference counterDMATap and calibration, which can be null after an error.
    if (status.code < 0)
        return;
    pll = tryMake<tSylvarPLLProgrammer>(&status.code, descriptor, *maps->board, *calibration->serialLine,
                                        status);
    if (descriptor.aiRecord->analogTrigger != nullptr) {
        using tDACs = tAnalogTriggerPrimitive::tThresholdDACs;
        // Each threshold has a coarse and a fine DAC. The trigger only borrows them, so
        // calibration has to outlive it.
        const auto& dacs = calibration->triggerDACs;
        analogTrigger = tryMake<tAnalogTriggerPrimitive>(
            &status.code, descriptor,
            tDACs{dacs[tCalSubsystem::kUpperCoarse].get(), dacs[tCalSubsystem::kUpperFine].get()},
            tDACs{dacs[tCalSubsystem::kLowerCoarse].get(), dacs[tCalSubsystem::kLowerFine].get()}, *maps,
            status);
    }
    ai = tryMake<tAISubsystem>(&status.code, descriptor, *maps, *counterDMATap, *calibration->aiController,
                               isSimulated, memory.ai, status);
    if (descriptor.aoRecord != nullptr)
        ao = tryMake<tSylvarAOSubsystem>(&status.code, *descriptor.aoRecord, *maps, *counterDMATap,
                                         skipInitialWrite, *calibration->aoController, memory.ao, status);
    if (descriptor.cdioRecord != nullptr)
        cdio = tryMake<tQRTCDIOSubsystem>(&status.code, *descriptor.cdioRecord, *maps, info, status);

    // The guard stays until the constructor ends, so both clock writes happen under it.
    const nKvChip100::tGroupGuard clocks(*maps->chip, nKvQrt200::kClockGroup, &status);
    maps->chip->setField(nKvQrt200::kBoardClockEnable1, 1, &status);
    maps->chip->writeField(nKvQrt200::kBoardClockEnable2, 1, &status);
}

}  // namespace nSylP100
