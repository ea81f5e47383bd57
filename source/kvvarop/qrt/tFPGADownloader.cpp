/*
 * Streams an FPGA image from host memory to the board by DMA and finds out how much memory lies
 * behind the FIFOs. download() sets up the channel and the memory block, then calls the subclass's
 * prepare(), streams, and calls finish() and restore(). The first FPGA is configured through pins
 * that the DMA chip shows in place of the board, the second through registers of the board. The
 * two memory functions are separate: one reads a measured size, the other a reported one, and both
 * pass it through the same range check.
 */
#include "kvvarop/qrt/tFPGADownloader.h"

#include "kvhostp/tMemBlockReferenceBase.h"
#include "kvvarop/pollUntil.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"
#include "kvvarop/tSettleTime.h"
#include "kvvarorlp/registers/tCDIO.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nQRT;
using namespace nSylRLP100::nVELT;

namespace {

// The address spaces of the DMA chip.
constexpr u32 kDMAChip = 1, kLocalSpace = 2, kBoardSpace = 3;

// Attributes of a DMA channel, and the choices of the enumerated ones.
constexpr u32 kMemoryUnit = 0, kDeviceUnit = 1, kDeviceAddressAttribute = 0x10001;
constexpr u32 kDirection = 0x10001, kToBoard = 0x10006;
constexpr u32 kPacing = 0x10002, kUnpaced = 0x10007, kPacedByBoard = 0x1000B;
constexpr u32 kAddressing = 0x10017, kFixedAddress = 0x10040;

// The first FPGA's pins, while the DMA chip shows them in place of the board.
constexpr u32 kConfigurationPins = 0, kResetPins = 2;
constexpr u16 kIsImageComplete = 1, kIsReadyForImage = 2;

u32 checkMemorySize(u64 bytes, tStatus2& status) {
    // Zero is tested first because bytes - 1 would wrap. The comparison is with the last byte's
    // offset, so a size of exactly mask() + 1 still passes.
    if (bytes == 0 || bytes - 1 > kInputLastByteOffset.mask())
        raise(status, kStatusBoardMemoryFault);
    return status.code < 0 ? 0 : static_cast<u32>(bytes);
}

}  // namespace

tFPGADownloader::tFPGADownloader(iDevice& node, const tFPGAImage& parameters, tStatus2& status)
    : parameters_(parameters), node_(node) {
    // Without a bus both windows stay unmapped, and the destructor has no bus to give back.
    bus_ = status.code < 0 ? nullptr : node.getBus(&status.code);
    if (bus_ == nullptr) {
        raise(status, kStatusWindowNotFound);
        return;
    }
    localWindow_ = tMemMappedAddressSpace(*bus_, kDMAChip, kLocalSpace, 0, 0, &status);
    boardWindow_ = tMemMappedAddressSpace(*bus_, kDMAChip, kBoardSpace, 0, 0, &status);
}

tFPGADownloader::~tFPGADownloader() {
    // The windows lie on the bus, so they are unmapped before it is released.
    boardWindow_.unmap();
    localWindow_.unmap();
    if (bus_ != nullptr)
        node_.releaseBus(bus_, nullptr);
}

void tFPGADownloader::download(std::span<const u8> image, tStatus2& status) {
    constexpr u32 kAlignment = 8;
    if (status.code < 0)
        return;
    iDMAChannel* const channel =
        bus_->acquireDMAChannel(parameters_.dmaEngine, parameters_.dmaChannel, &status.code);
    if (channel == nullptr)
        return;
    configure(*channel, status);
    const auto size = static_cast<u32>(image.size());
    // The block lives until download() returns, so the channel has been stopped and released
    // before its memory goes.
    tMemBlockReferenceBase block;
    block.allocate(size, tMemBlockReferenceBase::kReachable, kAlignment, &status.code);
    block.copy(image.data(), size, &status.code);
    channel->set(block, &status.code);

    // Remembers whether the board is about to be touched. A failure before this point skips
    // restore(), while one in prepare(), stream() or finish() does not.
    const bool hasBegun = status.code >= 0;
    if (hasBegun) {
        prepare(*channel, status);
        stream(*channel, size, status);
        finish(status);
    }
    // Each clean-up step runs on a status of its own, so an earlier error does not keep the
    // channel from being released.
    runMerged(status, [&](tStatus2& own) { channel->control(kDMARelease, &own.code); });
    runMerged(status, [&](tStatus2& own) { bus_->releaseDMAChannel(channel, &own.code); });
    if (hasBegun)
        runDropped([this](tStatus2& own) { restore(own); });
}

void tFPGADownloader::configure(iDMAChannel& channel, tStatus2& status) const {
    channel.setAttribute(kMemoryUnit, parameters_.transferUnit, &status.code);
    channel.setAttribute(kDeviceUnit, parameters_.transferUnit, &status.code);
    channel.setAttribute(kDeviceAddressAttribute, 0, &status.code);
    channel.setEnumeratedAttribute(kPacing, kUnpaced, &status.code);
    channel.setEnumeratedAttribute(kDirection, kToBoard, &status.code);
    // The whole image goes to one device address, the 0 set above; only the memory side advances.
    channel.setEnumeratedAttribute(kAddressing, kFixedAddress, &status.code);
}

void tFPGADownloader::stream(iDMAChannel& channel, u32 bytes, tStatus2& status) const {
    constexpr u32 kTimeout = 5000;
    channel.control(kDMAStart, &status.code);
    // The channel counts transfers, not bytes: with a unit of 2, an image of 1000 bytes is
    // complete at 500.
    const u64 expected = bytes / parameters_.transferUnit;
    if (!pollUntil([&] { return channel.getTransferCount(&status.code) == expected; }, kTimeout,
                   kMilliseconds, status))
        raise(status, kStatusHardwareTimeout, {"tFPGADownloader", tReportID{162}});
    // Stops the channel after a time-out too, before finish() looks at the FPGA.
    runMerged(status, [&](tStatus2& own) { channel.control(kDMAStop, &own.code); });
}

// ---- The first FPGA

void tSylvarFPGADownloader::prepare(iDMAChannel&, tStatus2& status) {
    constexpr u32 kWindowOf4KiB = 11;
    // The extra window is laid on the bus address of the board space, so that boardWindow_ reaches
    // the configuration pins without being mapped again. The main window is therefore disabled
    // before the extra one is enabled.
    const u32 address = bus_->getBusAddress(kDMAChip, kBoardSpace, &status.code);
    const u32 pinMode = local_.readRegister(kPinMode, nullptr);
    // Finding kDownloadPins here means the mode was left over from a download, so restoring it
    // would keep the pins in that state; 0 is restored instead.
    usualPinMode_ = pinMode != kDownloadPins ? pinMode : 0;  // a process may have died during a download
    local_.writeField(kMainWindowEnable, 0, &status);
    local_.setField(kExtraWindowBase, address >> kExtraWindowBase.low, &status);
    local_.setField(kExtraWindowSize, kWindowOf4KiB, &status);
    local_.writeField(kExtraWindowEnable, 1, &status);
    local_.writeField(kWindowOption30, 1, &status);
    local_.writeField(kWindowOption0, 0, &status);
    local_.writeRegister(kPinMode, kDownloadPins, &status);
    boardWindow_.write16(kConfigurationPins, 1, &status);
    if (!awaitPin(kIsReadyForImage, status))
        raise(status, kStatusHardwareNotReady, {"tSylvarFPGADownloader", tReportID{83}});
}

void tSylvarFPGADownloader::finish(tStatus2& status) {
    // The last transfer may be counted before the FPGA reports completion, hence a short wait and
    // not a single look.
    if (!awaitPin(kIsImageComplete, status))
        raise(status, kStatusFPGANotDone, {"tSylvarFPGADownloader", tReportID{105}});
}

bool tSylvarFPGADownloader::awaitPin(u16 pin, tStatus2& status) const {
    constexpr u32 kTimeout = 10;
    return pollUntil([&] { return (boardWindow_.read16(kConfigurationPins, &status) & pin) != 0; }, kTimeout,
                     kMilliseconds, status);
}

void tSylvarFPGADownloader::restore(tStatus2& status) {
    // The pins are written while the extra window still shows them. Only then do the pin mode and
    // the main window come back, after which the same offsets reach the board again.
    boardWindow_.write16(kConfigurationPins, 0, &status);
    boardWindow_.write16(kResetPins, 1, &status);
    boardWindow_.write16(kResetPins, 0, &status);
    local_.writeRegister(kPinMode, usualPinMode_, &status);
    local_.writeField(kWindowOption0, 1, &status);
    local_.writeField(kExtraWindowEnable, 0, &status);
    local_.writeField(kMainWindowEnable, 1, &status);
}

// ---- The second FPGA

// A process that has died may have left an output running by DMA, which would take bytes of the image. The
// resets of the two maps end that.
tSylvarPellumDownloader::tSylvarPellumDownloader(iDevice& node, const tFPGAImage& parameters, u32 programMode,
                                                 tStatus2& status)
    : tFPGADownloader(node, parameters, status),
      board_(bus_, boardWindow_.handle, &status),
      programMode_(programMode) {
    // A temporary, made only for what its constructor does to the hardware.
    tCDIO(bus_, boardWindow_.handle, &status);
}

void tSylvarPellumDownloader::prepare(iDMAChannel& channel, tStatus2& status) {
    // Replaces the unpaced setting of configure(), which download() has called before.
    channel.setEnumeratedAttribute(kPacing, kPacedByBoard, &status.code);
    board_.writeField(kFPGAProgramMode, programMode_, &status);
    board_.writeField(kFPGAConfiguration, 1, &status);
    driveProgram(true, status);
    driveProgram(false, status);
    // The channel is connected last, when the program signal has gone on and off and the FPGA can
    // take data.
    board_.writeField(kFPGADMAChannel, getDMAChannelBit(static_cast<u32>(parameters_.dmaChannel)), &status);
}

// The FPGA forgets its image while the signal is on, and is ready for the next when it has gone.
void tSylvarPellumDownloader::driveProgram(bool on, tStatus2& status) {
    constexpr u32 kTimeout = 5;
    board_.writeField(kFPGAProgram, on, &status);
    // One condition serves both edges: with the signal on it waits for kIsFPGADone to read 0, with
    // the signal off for it to read nonzero.
    if (!pollUntil([&] { return (board_.readField(kIsFPGADone, &status) == 0) == on; }, kTimeout,
                   kMilliseconds, status))
        raise(status, kStatusHardwareNotReady, {"tSylvarPellumDownloader", tReportID{141}});
}

void tSylvarPellumDownloader::finish(tStatus2& status) {
    if (board_.readField(kIsFPGADone, &status) == 0)
        raise(status, kStatusFPGANotDone, {"tSylvarPellumDownloader", tReportID{103}});
}

void tSylvarPellumDownloader::restore(tStatus2& status) {
    board_.writeField(kFPGADMAChannel, 0, &status);
    board_.writeField(kFPGAConfiguration, 0, &status);
}

// ---- Memory

u32 detectFPGAMemory(u32 deviceID, const tFPGAWindow& window, tStatus2& status) {
    constexpr u32 kMeasuringTime = 150'000;
    tPellumMemDetect detector(deviceID, u64{window.offset}, &status);
    tSettleTime::waitFor(kMeasuringTime, status);
    // The product is formed in 64 bits: 65536 units of 65536 bytes would come out as 0 in 32 bits,
    // but here stay 4 GiB for the check to judge.
    return checkMemorySize(u64{detector.readRegister(kDetectedMemory, &status)} * window.unitSizeInBytes,
                           status);
}

u32 awaitReportedMemory(u32 deviceID, tStatus2& status) {
    constexpr u32 kTimeout = 50;
    tQRT_Sylvar board(deviceID, u64{0}, &status);
    if (!pollUntil([&] { return board.readField(kIsMemoryDetected, &status) != 0; }, kTimeout, kMilliseconds,
                   status))
        raise(status, kStatusHardwareNotReady);
    if (board.getField(kHasMemoryError, &status) != 0)
        raise(status, kStatusBoardMemoryFault);
    // The size is reported as a power of two, so 24 means 16777216 bytes. An earlier error gives 0
    // without using the field.
    return status.code < 0 ? 0 : checkMemorySize(u64{1} << board.getField(kMemorySizeLog2, &status), status);
}

}  // namespace nSylP100
