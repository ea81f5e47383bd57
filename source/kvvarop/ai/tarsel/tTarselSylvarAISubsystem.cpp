/*
 * Builds the analog input of a board from its descriptor and its bus. The hardware is reset and
 * its outputs are set up first, then the parts are made, and the taps come last. The parts share
 * the register maps and the interrupt dispatcher of the bus, so these must outlive the subsystem.
 * One status runs through the whole construction, which does not stop between the parts at an
 * error.
 */
#include "kvvarop/ai/tarsel/tTarselSylvarAISubsystem.h"

#include "kvvarop/ai/tarsel/tTarselAIDataPath.h"
#include "kvvarop/ai/tarsel/tTarselAITimingControllerPrimitive.h"
#include "kvvarop/ai/tarsel/tTarselSylvarAIDeviceFIFO.h"
#include "kvvarop/ai/tarsel/tTarselSylvarAIScanningFrontEndPrimitive.h"
#include "kvvarop/ai/tarsel/tTarselSylvarAI_ADC.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;

tTarselSylvarAISubsystem::tTarselSylvarAISubsystem(const nSylRLP100::tBoardDescriptor& descriptor,
                                                   const tTarselSylvarBus& bus, tStatus2& status) {
    // With an earlier error neither the descriptor nor the bus is touched, and no part is made.
    if (status.code < 0)
        return;
    const nSylRLP100::tAIRecord& record = *descriptor.aiRecord;
    tTarsel& map = *bus.getMap();
    tTarselSylvar& board = *bus.getBoardMap();
    nSylRLP100::tTarselInterruptDispatcher& dispatcher = *bus.getDispatcher();
    // Has to come before the parts, because the constructors of the front end and the FIFO already
    // write to the board.
    initializeHardware(record, map, status);

    dataPath = std::make_unique<tTarselAIDataPath>(map);
    // Fixed directions of the digital lines decide which table of internal inputs is used.
    frontEnd = std::make_unique<tTarselSylvarAIScanningFrontEndPrimitive>(
        record,
        descriptor.dioRecord->hasFixedDirections() ? tTarselInputs::kIsolated : tTarselInputs::kStandard, map,
        board, status);
    converter = std::make_unique<tTarselSylvarAI_ADC>(map, dispatcher, status);
    engine = std::make_unique<tTarselAITimingControllerPrimitive>(map, dispatcher, status);
    fifo = std::make_unique<tTarselSylvarAIDeviceFIFO>(
        tBaseAIDeviceFIFO::tGeometry{record.fifo->sizeInBytes, record.fifo->wordSizeInBytes,
                                     record.fifo->sampleSizeInBytes},
        board, dispatcher, status);
    createTaps(bus.getDeviceGUID(), record, bus.getWindows(), {}, tBaseAIInterruptTap::kUnit, status);
}

void tTarselSylvarAISubsystem::initializeHardware(const nSylRLP100::tAIRecord& record, tTarsel& map,
                                                  tStatus2& status) {
    constexpr u32 kOff = 0, kActiveLow = 2, kActiveHigh = 3;
    const nSylRLP100::tAIConverterParameters& converterRecord = *record.converter->parameters;
    const u32 kind = converterRecord.convertOutputKind;
    nSylRLP100::tTarselHelper helper(map);
    helper.resetAI(status);
    {
        // Lives only in this block, which ties the output settings to its lifetime; the writes
        // below come after its end.
        const nSylRLP100::tTarselHelper::tConfiguration configuration(map, status);
        // Kind 0 gives active low and kind 1 active high. Any other kind ends at off, so an
        // unknown value does not drive the output.
        helper.setOutputControl(kind == 0   ? kActiveLow
                                : kind == 1 ? kActiveHigh
                                            : kOff,
                                record.timing->outputOption, status);
        map.writeField(kAIOutputFlag, converterRecord.convertPulseKind == 1, &status);
    }
    map.writeField(kAIOutputOption, record.timing->clockOption, &status);
    map.synchronize(&status);
}

}  // namespace nSylP100
