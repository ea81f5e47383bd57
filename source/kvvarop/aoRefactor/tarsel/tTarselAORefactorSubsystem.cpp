/*
 * Builds the analog output of a board from its record, in the order in which the parts need each
 * other: one DAC for each channel, the FIFO, then the timing, which is handed that FIFO. The
 * outputs are released last, through the first DAC.
 */
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorSubsystem.h"

#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorDAC.h"
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorFIFO.h"
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorTiming.h"

namespace nSylP100 {

tTarselAORefactorSubsystem::tTarselAORefactorSubsystem(const nSylRLP100::tBoardDescriptor& descriptor,
                                                       const tTarselSylvarBus& bus,
                                                       nKvDiag100::tStatus2& status) {
    // A board without an aoRecord is no error: the status stays as it is and no part is made.
    if (status.code < 0 || descriptor.aoRecord == nullptr)
        return;
    const nSylRLP100::tTarselAOOptions& options = *descriptor.aoRecord->tarselOptions;
    nSylRLP100::nTarsel::tTarsel& map = *bus.getMap();
    // The DACs are all given the same groundRequests_ object.
    for (u32 channel = 0; channel < descriptor.aoRecord->channelCount; ++channel)
        dacs_.push_back(std::make_unique<tTarselAORefactorDAC>(map, channel, options.hasReferenceDivider,
                                                               groundRequests_, status));
    fifo_ = std::make_unique<tTarselAORefactorFIFO>(map, *bus.getDispatcher(), status);
    timing_ = std::make_unique<tTarselAORefactorTiming>(map, options, *bus.getDispatcher(), *fifo_, status);
    // The board has held its outputs at 0 V until the DACs had their codes.
    dacs_.front()->setGlobalControl(false, status);
}

}  // namespace nSylP100
