/*
 * Builds the analog input of one board from its descriptor. The chip and the board's converter
 * registers are set up first; then the front end, converter, timing engine, FIFO, data path and
 * taps are created. The variant tag picks the front end, and the FIFO record picks the kind of
 * FIFO. Errors travel in the status, which is tested only at the start, so later steps still run
 * after one has failed.
 */
#include "kvvarop/ai/qrt/tAISubsystem.h"

#include "kvvarop/ai/qrt/scanningFrontEnds.h"
#include "kvvarop/ai/qrt/tAIADC.h"
#include "kvvarop/ai/qrt/tAIDeviceFIFO.h"
#include "kvvarop/ai/qrt/tAIDeviceFIFOWPellum.h"
#include "kvvarop/ai/qrt/tAITimingControllerPrimitive.h"
#include "kvvarop/ai/qrt/tQRTAIDataPath.h"
#include "kvvarorlp/deviceStatus.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nQRT;

// Maps and counters are kept by reference and must outlive this object.
tAISubsystem::tAISubsystem(const tBoardDescriptor& descriptor, const tSylvarRegisterMaps& maps,
                           const tCTRDMATap& counters, tRefVoltageController& trims, bool isSimulated,
                           u32 memorySize, tStatus2& status)
    : maps_(maps), counters_(counters) {
    // An earlier error ends the construction before the chip is reset or any part is created.
    if (status.code < 0)
        return;
    const tAIRecord& record = *descriptor.aiRecord;
    const tAIConverterParameters& parameters = *record.converter->parameters;
    initializeChip(record, status);
    initializeConverters(parameters, status);

    createFrontEnd(descriptor, trims, status);
    converter = std::make_unique<tAIADC>(*maps.chipDispatcher, status);
    engine = std::make_unique<tAITimingControllerPrimitive>(*maps.chipDispatcher, parameters.scanCountOffset,
                                                            status);
    createFIFO(descriptor, isSimulated, memorySize, status);
    // The data path takes a reference to the engine, so the engine must already exist here.
    dataPath = std::make_unique<tQRTAIDataPath>(maps, *engine);
    // A converter of fewer than 16 bits never gives the code that marks an unwritten sample.
    const tBaseAIImmediateDMATap::tPort port{.isWordWide = true, .usesMarkers = parameters.resolution < 16};
    createTaps(maps.deviceGUID, record, maps.windows, port, "tAIInterruptTap", status);
}

void tAISubsystem::initializeChip(const tAIRecord& record, tStatus2& status) {
    const tAIConverterParameters& parameters = *record.converter->parameters;
    const tAIChipOptions& options = *record.timing->chipOptions;
    // Kind 0 is active low, 1 is active high, and any other value, such as 2, switches the output
    // off. initializeConverters() reads the same parameter, so both ends agree on the polarity.
    const u32 kind = parameters.convertOutputKind;
    const nKvQrt200::tAIPersonality personality{
        .convertOutputSelect = kind == 0   ? nKvQrt200::kOutputActiveLow
                               : kind == 1 ? nKvQrt200::kOutputActiveHigh
                                           : nKvQrt200::kOutputOff,
        .localMuxClockOutputSelect = options.localMuxClockOutputSelect,
        .scanInProgressOutputSelect = options.scanInProgressOutputSelect,
        .scTerminalCountOutputSelect = options.scTerminalCountOutputSelect,
        .aiFreqPolarity = options.aiFreqPolarity,
        .convertPulseTimebase = options.convertPulseTimebase,
        .convertPulseWidth = parameters.convertPulseKind == 1,
        .options = options.options};
    nKvQrt200::tQRTHelper chip(*maps_.chip);
    // The reset goes before the personality, so that the personality is the state that stays.
    chip.aiReset(*maps_.chipDispatcher, status);
    chip.configure(status, [&] { chip.aiWritePersonality(personality, status); });
    maps_.chip->synchronize(&status);
}

// What the FPGAs have to know of the converters behind them.
void tAISubsystem::initializeConverters(const tAIConverterParameters& parameters, tStatus2& status) {
    constexpr u32 kNothingToSetUp = 0, kPellSetup = 1;
    // Kind 0 leaves these registers untouched, 1 takes the Pell branches, and any other value
    // takes the remaining ones.
    if (parameters.boardSetupKind == kNothingToSetUp)
        return;
    tQRT_Sylvar& board = *maps_.board;
    const bool isPell = parameters.boardSetupKind == kPellSetup;
    // setField only stages a value, and the writeField after it sends it. The same goes for
    // kScanLagCount and kScanLagOption below, so keep each pair in this order.
    if (isPell)
        board.setField(kSampleJustification, parameters.resolution == 14, &status);
    // A Pell setup is active low whatever the output kind; otherwise kind 0 gives 1 and kind 1
    // gives 0.
    board.writeField(kIsConvertActiveLow, isPell || parameters.convertOutputKind == 0, &status);
    board.setField(kScanLagCount, parameters.scanCountOffset, &status);
    board.writeField(kScanLagOption, 1, &status);
    board.writeRegister(kConverterOption, parameters.boardSetupValue, &status);
    if (!isPell)
        board.writeField(kHas16BitConverter, parameters.resolution == 16, &status);
}

// A variant other than kLeg and kLpl gets the non-legacy front end without an error, and so would
// a newly added tag.
void tAISubsystem::createFrontEnd(const tBoardDescriptor& descriptor, tRefVoltageController& trims,
                                  tStatus2& status) {
    const tAIRecord& record = *descriptor.aiRecord;
    if (descriptor.variantTag == tVariantTag::kLeg)
        frontEnd = std::make_unique<tLegacyNPAIScanningFrontEndPrimitive>(record, maps_, trims);
    else if (descriptor.variantTag == tVariantTag::kLpl)
        frontEnd = std::make_unique<tLegacyPellumAIScanningFrontEndPrimitive>(record, maps_, trims, status);
    else
        frontEnd = std::make_unique<tNonLegacyAIScanningFrontEndPrimitive>(record, maps_, trims);
}

void tAISubsystem::createFIFO(const tBoardDescriptor& descriptor, bool isSimulated, u32 memorySize,
                              tStatus2& status) {
    const tAIFIFORecord& record = *descriptor.aiRecord->fifo;
    // With a window, the caller's memorySize replaces the size in the record. Without one, 4096
    // bytes in words of 4 bytes, for example, make a depth of 1024 words, and a plain FIFO is half
    // full at 512.
    const tBaseAIDeviceFIFO::tGeometry geometry{
        record.inputWindow != nullptr ? memorySize : record.sizeInBytes, record.wordSizeInBytes,
        record.sampleSizeInBytes};
    // The FIFO keeps a reference to the window, so the record that holds it must outlive the FIFO.
    if (record.inputWindow != nullptr)
        fifo =
            std::make_unique<tAIDeviceFIFOWPellum>(geometry, *record.inputWindow, maps_, isSimulated, status);
    else
        fifo = std::make_unique<tAIDeviceFIFO>(geometry, descriptor.variantTag, maps_, isSimulated, status);
}

// Leaves the status as it was unless entry 0 of the counters is enabled.
void tAISubsystem::reportCounterDMA(i32 code, tStatus2& status) const {
    if (counters_.isEnabled(0))
        raiseWithDevice(status, code, maps_.deviceGUID);
}

}  // namespace nSylP100
