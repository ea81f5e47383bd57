/*
 * Builds the analog output of a board from the bottom up: a DAC object for each channel, then the
 * FIFO that the capability record calls for, and last the timing engine, which needs a reference
 * to that FIFO.
 */
#include "kvvarop/aoRefactor/qrt/tSylvarAOSubsystem.h"

#include "kvvarop/aoRefactor/qrt/tHSAODoubleWideFIFO.h"
#include "kvvarop/aoRefactor/qrt/tHSAO_DAC.h"
#include "kvvarop/aoRefactor/qrt/tQRT_AOTiming.h"
#include "kvvarop/aoRefactor/qrt/tR7xxAOPellumFIFO.h"

namespace nSylP100 {

tSylvarAOSubsystem::tSylvarAOSubsystem(const nSylRLP100::tAOCapabilityRecord& outputs,
                                       const tSylvarRegisterMaps& maps, const tCTRDMATap& counterDMA,
                                       bool skipInitialWrite, tRefVoltageController& trims, u32 memoryInBytes,
                                       nKvDiag100::tStatus2& status) {
    constexpr u16 kZero = 0;
    // An error on entry leaves the subsystem unbuilt and writes no DAC.
    if (status.code < 0)
        return;
    for (u32 channel = 0; channel < outputs.channelCount; ++channel) {
        dacs_.push_back(
            std::make_unique<tHSAO_DAC>(channel, outputs, maps, trims, counterDMA, groundRequests_));
        if (!skipInitialWrite)
            dacs_.back()->writeValue(&kZero, status);
    }
    // Without an output window the double-wide FIFO is made, and memoryInBytes has no effect.
    if (outputs.outputWindow != nullptr)
        fifo_ = std::make_unique<tR7xxAOPellumFIFO>(outputs, maps, memoryInBytes, status);
    else
        fifo_ = std::make_unique<tHSAODoubleWideFIFO>(outputs, maps, status);
    timing_ = std::make_unique<tQRT_AOTiming>(maps, *outputs.qrtOptions, counterDMA, *fifo_, status);
}

}  // namespace nSylP100
