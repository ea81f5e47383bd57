/*
 * Builds the register maps and interrupt dispatchers of a board from its descriptor, and resets
 * the hardware when they go. The chip and board maps come first, and the other dispatchers stand
 * on the chip's own; optional blocks are made only where the descriptor has a record or window for
 * them. Errors stay in the status, so a failed construction still ends in the destructor, with
 * some pointers null. routeDMA works on the finished board map.
 */
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

#include "kvhostp/hostMemory.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nQRT;

tSylvarRegisterMaps::tSylvarRegisterMaps(iDevice& node, const tBoardDescriptor& descriptor,
                                         const nKvBroker100::tGUID& deviceGUID, tStatus2& status)
    : deviceGUID(deviceGUID), windows(node, *descriptor.busRecord, status) {
    constexpr u32 kInterruptNumber = 1, kDeviceID = 0;
    iBus* const bus = windows.getBus();
    const u32 window = windows.getWindow();
    chip = tryMake<nKvQrt200::tMemMappedQRT>(&status.code, bus, window, &status);
    board = tryMake<tQRT_Sylvar>(&status.code, bus, window, &status);
    // The dispatcher below dereferences chip, which may be null after an error.
    if (status.code < 0)
        return;
    const tQRTRecord& wiring = *descriptor.qrtRecord;
    chipDispatcher = tryMake<nKvQrt200::tInterruptDispatcher>(
        &status.code, wiring.outputPolarity, wiring.outputSelect, wiring.passThru0Polarity,
        wiring.passThru1Polarity, *chip, kInterruptNumber, status);
    if (descriptor.cdioRecord != nullptr)
        cdio = tryMake<tCDIO>(&status.code, bus, window, &status);
    // The dispatcher takes a reference to cdio, which is null on a board without the block.
    if (cdio != nullptr && status.code >= 0)
        cdioDispatcher = tryMake<tCDIOQRTDispatcher>(&status.code, *chipDispatcher, *cdio, status);
    if (descriptor.aoRecord != nullptr)
        highSpeedAO = tryMake<tMemMappedHSAO>(&status.code, bus, window, &status);
    if (descriptor.aiRecord->fifo->inputWindow != nullptr)
        createFPGAMaps(node.getAttribute(kDeviceID, &status.code), descriptor, status);
}

void tSylvarRegisterMaps::createFPGAMaps(u32 deviceID, const tBoardDescriptor& descriptor, tStatus2& status) {
    const u64 inputOffset = descriptor.aiRecord->fifo->inputWindow->offset;
    fpgaInput = tryMake<tPellumInput>(&status.code, deviceID, inputOffset, &status);
    if (status.code < 0)
        return;
    fpgaInput->writeField(kResetInput, 1, &status);
    // An analog output may have no window here; fpgaOutput then stays null, and the dispatcher is
    // handed that null pointer.
    if (descriptor.aoRecord != nullptr && descriptor.aoRecord->outputWindow != nullptr) {
        const u64 outputOffset = descriptor.aoRecord->outputWindow->offset;
        fpgaOutput = tryMake<tPellumOutput>(&status.code, deviceID, outputOffset, &status);
        if (status.code < 0)
            return;
        fpgaOutput->writeField(kResetOutput, 1, &status);
    }
    fpgaDispatcher =
        tryMake<tPellumQRTDispatcher>(&status.code, *chipDispatcher, *fpgaInput, fpgaOutput.get(), status);
}

// Quiets the board before its interrupt is taken away, and deletes the dispatchers before the maps that they
// write.
tSylvarRegisterMaps::~tSylvarRegisterMaps() {
    if (chip != nullptr)
        chip->reset(nullptr);
    if (board != nullptr)
        board->reset(nullptr);
    if (cdio != nullptr)
        cdio->reset(nullptr);
}

void tSylvarRegisterMaps::routeDMA(tBoardField field, u32 channel, tStatus2& status) const {
    // Channel 1 writes 1 << 1 = 2; a channel at or beyond the width of kAIDMAChannel writes 0, so
    // the same call also ends a route.
    runAtomically(board->getBus(), status,
                  [&] { board->writeField(field, getDMAChannelBit(channel), &status, nKvChip100::kForced); });
    board->synchronize(&status);
}

}  // namespace nSylP100
