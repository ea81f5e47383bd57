#include "kvvarop/ai/qrt/tAIDeviceFIFOWPellum.h"

#include <algorithm>

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using nKvDiag100::tStatus2;

tAIDeviceFIFOWPellum::tAIDeviceFIFOWPellum(const tGeometry& geometry, const nSylRLP100::tFPGAWindow& window,
                                           const tSylvarRegisterMaps& maps, bool isSimulated,
                                           tStatus2& status)
    : tBaseAIDeviceFIFO(geometry, sourceOf(*maps.chipDispatcher, nKvQrt200::kAIOverflow),
                        sourceOf(*maps.fpgaDispatcher, kPellumAIFIFO), status),
      window_(window),
      fpga_(*maps.fpgaInput),
      chip_(*maps.chipDispatcher),
      words_(fpga_.getAddressSpace().base + kPellumInputRegisters[static_cast<u32>(kInputData)].offset,
             tAIDataRegister::kLowerHalfFirst),
      isSimulated_(isSimulated) {
    if (window.blockSizeInBytes != kBlockSamples * sizeof(u16))
        raise(status, kStatusInconsistent);
    fpga_.writeRegister(kInputControl, 0, &status, nKvChip100::kForced);
    fpga_.writeField(kInputOption, 1, &status);
    fpga_.writeField(kInputLevelInBytes, geometry.size, &status);
    fpga_.writeField(kInputSizeInBytes, geometry.size, &status);
    fpga_.writeField(kInputLastByteOffset, geometry.size - 1, &status);
    fpga_.writeDirect(kSetInputWritePosition, 0, &status);
    fpga_.writeDirect(kSetInputReadPosition, 0, &status);
}

// ---- A run

// Interrupt handlers switch their enable bit in the same register, so each change is an atomic sequence.
void tAIDeviceFIFOWPellum::control(tInputField field, u32 value, tStatus2& status) {
    nKvChip100::runAtomically(fpga_.getBus(), status, [&] { fpga_.writeField(field, value, &status); });
}

void tAIDeviceFIFOWPellum::program(tStatus2& status) {
    control(kInputOverwrites, overwrites(), status);
    flushLevels(status);
}

// A record that is held goes by DMA only when it is complete.
void tAIDeviceFIFOWPellum::setRunning(bool on, tStatus2& status) {
    if (on && settings.mode == tAIFIFOMode::kByDMA && !overwrites())
        control(kInputDMA, 1, status);
    control(kInputRuns, on, status);
    if (!on)
        control(kInputDMA, 0, status);
}

void tAIDeviceFIFOWPellum::clear(tStatus2& status) {
    if (status.code < 0)
        return;
    words_.clear();
    for (const tPellumInputID id : {kSetInputPending, kSetInputWritePosition, kSetInputReadPosition})
        fpga_.writeDirect(id, 0, &status);
    flushLevels(status);  // restores the level, which the end of the last record has lowered
}

void tAIDeviceFIFOWPellum::releaseLastWords(tStatus2& status) {
    fpga_.writeField(kInputLevelInBytes, 0, &status);
}

// The last block, or the last word, is filled up behind the record. The filling must not reach round the ring
// to the beginning of the record.
void tAIDeviceFIFOWPellum::keepLastSamples(u64 samples, tStatus2& status) {
    const u32 size = geometry_.size;
    const u64 bytes = samples * sizeof(u16);
    if (bytes + window_.blockSizeInBytes > size)
        return raise(status, kStatusRecordExceedsOnboardMemory);
    const u32 pending = countSingleSamples(status);
    const u64 end = fpga_.readField(kInputWriteByte, &status) + u64{pending} * sizeof(u16);
    fpga_.writeDirect(kSetInputPending, 0, &status);
    if (pending == 0 && samples % 2 != 0)
        fpga_.writeDirect(kSetInputWritePosition, static_cast<u32>((end + sizeof(u16)) % size), &status);
    fpga_.writeDirect(kSetInputReadPosition, static_cast<u32>((end + size - bytes) % size), &status);
    control(kInputDMA, 1, status);
}

// ---- Samples

// An FPGA that has lost its image answers all ones.
u32 tAIDeviceFIFOWPellum::ask(tInputField field, tStatus2& status) {
    const u32 word = fpga_.readRegister(field.id, &status);
    if (word == ~u32{0})
        raise(status, kStatusHardwareTimeout);
    return field.extract(word);
}

// No FPGA stands behind a simulated device, whose quiet memory would read as a full ring.
u32 tAIDeviceFIFOWPellum::countBytes(tStatus2& status) {
    if (isSimulated_ || ask(kIsInputEmpty, status) != 0)
        return 0;
    const u32 read = fpga_.readField(kInputReadByte, &status);
    const u32 written = fpga_.readField(kInputWriteByte, &status);
    return status.code < 0 ? 0 : read < written ? written - read : geometry_.size - read + written;
}

// A broken FPGA may tell anything, and its memory is too large to look through first. So the level is asked
// as well: there must be about as many bytes as the positions tell. The next clear restores it. The first
// read tries a ring that seems full.
u64 tAIDeviceFIFOWPellum::countRest() {
    tStatus2 dropped;
    const u32 bytes = countBytes(dropped), block = window_.blockSizeInBytes;
    const auto isReached = [&](u32 level) {
        fpga_.writeField(kInputLevelInBytes, level, &dropped);
        return ask(kIsInputLevelReached, dropped) != 0;
    };
    if (bytes % geometry_.size != 0 && (!isReached(bytes - std::min(bytes, block)) ||
                                        isReached(std::min(bytes + block, geometry_.size) - 1)))
        return 0;
    return bytes / sizeof(u16) + words_.countHeld() + countSingleSamples(dropped);
}

u32 tAIDeviceFIFOWPellum::countReady(tStatus2& status) {
    return std::max<u32>(countBytes(status) / sizeof(u32) * 2 + words_.countHeld(), 1);
}

// Equal positions mean a full ring, or an empty one that does not know it. So less than a block is taken
// then, which makes no room for another, and after that the positions must differ.
u32 tAIDeviceFIFOWPellum::readWords(u16* destination, u32 count, tStatus2& status) {
    bool isInDoubt = false;
    const auto countWords = [&] {
        const u32 bytes = countBytes(status);
        const bool isFull = bytes == geometry_.size;
        if (isFull && isInDoubt)
            raise(status, kStatusFIFONotEmptied);
        isInDoubt = isFull && status.code >= 0;
        return status.code < 0 ? 0 : (isFull ? window_.blockSizeInBytes / 2 : bytes) / u32{sizeof(u32)};
    };
    const u32 done = words_.read(destination, count, countWords);
    if (isInDoubt)
        countWords();
    return status.code < 0 ? 0 : done;
}

u32 tAIDeviceFIFOWPellum::read(u16* destination, u32 count, tStatus2& status) {
    u32 done = readWords(destination, count, status);
    if (done == count)
        return done;
    const u32 pending = countSingleSamples(status);
    if (pending != 0 && isEmpty(status, kWholeWords) && status.code >= 0) {  // else whole words come first
        fpga_.writeDirect(kSetInputPending, 0, &status);
        words_.hold(kBlockSamples / 2, pending);
    }
    return done + readWords(destination + done, count - done, status);
}

bool tAIDeviceFIFOWPellum::isEmpty(tStatus2& status, bool countsSingleSample) {
    if (status.code < 0 || isSimulated_)
        return true;
    return words_.countHeld() == 0 && ask(kIsInputEmpty, status) != 0 &&
           !(countsSingleSample && countSingleSamples(status) != 0);
}

// ---- Levels

void tAIDeviceFIFOWPellum::setDataInterruptCondition(tAIFIFOCondition condition, tStatus2& status,
                                                     bool flushesNow) {
    if (status.code < 0)
        return;
    condition_ = condition;
    if (flushesNow)
        flushLevels(status);
}

void tAIDeviceFIFOWPellum::flushLevels(tStatus2& status) {
    const u32 level = condition_ == tAIFIFOCondition::kNotEmpty || condition_ == tAIFIFOCondition::kHeld ? 0
                      : condition_ == tAIFIFOCondition::kHalfFull ? window_.halfLevelInBytes
                                                                  : kInputLevelInBytes.mask();
    fpga_.writeField(kInputLevelInBytes, level, &status);
}

// The memory holds seconds of samples; one interrupt must not take as long.
u32 tAIDeviceFIFOWPellum::getMostPerInterrupt() const {
    constexpr u32 kSmallBlocks = 512, kLargeBlocks = 4;
    const u32 block = std::max(settings.transferBlock, 1u);
    if (block <= kBlockSamples)
        return kSmallBlocks * block;
    return std::min(kLargeBlocks * block, tBaseAIDeviceFIFO::getMostPerInterrupt());
}

}  // namespace nSylP100
