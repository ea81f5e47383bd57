/*
 * Carries analog input samples from put to the registers or DMA that read them. put gathers
 * samples in block_, and finishBlock copies a whole block into the ring, where its samples first
 * become readable; takePair and the DMA transfer then remove them at read_. count_ tells a full
 * ring from an empty one, since read_ and write_ are equal in both cases. Forecasts for requests,
 * interrupts and DMA rest on getSamplesTo, which has to round to blocks just as finishBlock
 * delivers them.
 */
#include "simulation/qrt/tQRTAIFIFO.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

tQRTAIFIFO::tQRTAIFIFO(const tModelRecord& model, const tBoardTime& time)
    : model_(model),
      hasFPGA_(model.hasFPGA()),
      blockSize_(hasFPGA_ ? 16 : 2),
      samples_(2 * model.inputFIFOWords),
      memory_(2 * model.inputFIFOWords),
      size_(memory_),
      emptyRequest_(time) {}

std::optional<u32> tQRTAIFIFO::read(u32 key) {
    if (hasFPGA_)
        return readFPGA(key);
    if (model_.variant == tVariant::kLegacy)
        return key == r32(0x1C) ? std::optional(takeLegacyWord()) : std::nullopt;
    switch (key) {
        case r32(0x8C): return takePair(false);
        case r32(0x88): return u32{isSampleWaiting()} | u32{emptyRequest_.read()} << 4;
        default: return std::nullopt;
    }
}

bool tQRTAIFIFO::write(u32 key, u32 value) {
    if (hasFPGA_)
        return writeFPGA(key, value);
    if (model_.variant == tVariant::kLegacy)
        return false;
    switch (key) {
        case r32(0x84): level_ = 2 * bits(value, 0, 10); return true;
        case r32(0x90): dmaLevel_ = 2 * bits(value, 0, 10); return true;
        case r32(0x88): command(value); return true;
        default: return false;
    }
}

void tQRTAIFIFO::command(u32 value) {
    if (bit(value, 0))
        padBlock();
    // Only a change of bit 4 from 0 to 1 empties the FIFO, so repeated stores of 1 leave newer
    // samples alone. Padding comes first, so with both bits set the padded word goes too.
    if (bit(value, 4) && !isEmptyRequested_)
        empty();
    isEmptyRequested_ = bit(value, 4);
    emptyRequest_.follow(isEmptyRequested_);
}

std::optional<u32> tQRTAIFIFO::readFPGA(u32 key) {
    switch (key) {
        case r32(0x204):
            // After reload this shows the memory in words of two samples, until the first store to
            // 0x208 turns it into flags.
            return showsMemory_ ? memory_ / 2 : u32{isEmpty()} << 2 | u32{getSamplesToLevel() == 0} << 3;
        case r32(0x20C): return takePair(true);
        case r32(0x210): return 2 * read_;
        case r32(0x214): return pending_;
        case r32(0x218): return 2 * write_;
        default: return std::nullopt;
    }
}

bool tQRTAIFIFO::writeFPGA(u32 key, u32 value) {
    const u32 bytes = bits(value, 0, 26);
    // Adding size_ first keeps the unsigned difference from wrapping: with size_ 64, read_ 48 and
    // write_ 16 it gives 32.
    const auto getDistance = [this] { return (write_ + size_ - read_) % size_; };
    switch (key) {
        case r32(0x208):
            showsMemory_ = false;
            isOverwriting_ = bit(value, 0);
            isFPGADMAOn_ = bit(value, 1);
            isTaking_ = bit(value, 2);
            isInterruptOn_ = bit(value, 6);
            return true;
        case r32(0x210):  // a full ring has equal positions too
            read_ = bytes / 2 % size_;
            count_ = read_ == write_ && count_ == size_ ? size_ : getDistance();
            return true;
        case r32(0x214): padBlock(); return true;
        case r32(0x218):
            write_ = bytes / 2 % size_;
            count_ = getDistance();
            sampleNumber_ = 0;
            return true;
        case r32(0x21C): return true;
        case r32(0x220): level_ = (bytes + 1) / 2; return true;
        case r32(0x224):
            // A ring smaller than a block could never accept one. It is emptied because the old
            // positions may lie beyond the new end.
            size_ = std::clamp((bytes + 1) / 2, blockSize_, memory_);
            empty();
            return true;
        default: return false;
    }
}

void tQRTAIFIFO::reload() {
    size_ = memory_;
    level_ = 0;
    empty();
    showsMemory_ = true;
    isOverwriting_ = isFPGADMAOn_ = isTaking_ = isInterruptOn_ = false;
}

void tQRTAIFIFO::emptyByChip() {
    if (!hasFPGA_)
        empty();
}

u32 tQRTAIFIFO::getStatus() const {
    if (hasFPGA_)
        return 1 << 12;
    return u32{isEmpty()} << 12 | u32{count_ >= getHalf()} << 13 | u32{count_ >= size_} << 14;
}

u64 tQRTAIFIFO::getSamplesTo(u32 count) const {
    // A level of 0 counts as 1, so an empty FIFO never meets it. What is missing is rounded up to
    // whole blocks, less the samples already pending: with blocks of 16, count_ 32, pending_ 5 and
    // a count of 40, 8 are missing, which makes 16 - 5 = 11.
    count = std::max(count, 1u);
    if (count_ >= count)
        return 0;
    return (u64{count} - count_ + blockSize_ - 1) / blockSize_ * blockSize_ - pending_;
}

u64 tQRTAIFIFO::getSamplesToRequest() const {
    switch (request_) {
        case kNotEmpty: return getSamplesTo(1);
        case kHalfFull: return getSamplesTo(getHalf());
        case kFull: return getSamplesTo(size_);
        case kHalfFullUntilEmpty: break;
    }
    return isDraining_ ? 0 : getSamplesTo(getHalf());
}

u64 tQRTAIFIFO::getSamplesToOverflow() const {
    // Counts to the point where no further block fits, which is never later than the overflow.
    // From there on the answer is 1, because 0 means never.
    return isOverwriting_ ? 0 : std::max<u64>(getSamplesTo(size_ - blockSize_ + 1), 1);
}

u64 tQRTAIFIFO::getSamplesToTransfer() const {
    if (hasFPGA_)
        return getSamplesToLevel();
    return model_.variant == tVariant::kLegacy ? getSamplesToRequest() : getSamplesTo(dmaLevel_);
}

void tQRTAIFIFO::put(u16 sample) {
    if (hasFPGA_ && !isTaking_)
        return;
    // Samples lost to a full FIFO are numbered too, but not those that come while isTaking_ is
    // off.
    ++sampleNumber_;
    if (!hasFPGA_ && count_ >= size_) {
        hasOverflowed_ = true;
        return;
    }
    block_[pending_++] = sample;
    if (pending_ == blockSize_)
        finishBlock();
}

void tQRTAIFIFO::padBlock() {
    if (pending_ == 0)
        return;
    std::fill(block_.begin() + pending_, block_.end(), 0);
    finishBlock();
}

void tQRTAIFIFO::finishBlock() {
    // Cleared before the check, so a block that does not fit is lost as a whole.
    pending_ = 0;
    if (count_ + blockSize_ > size_ && !isOverwriting_) {
        hasOverflowed_ = true;
        return;
    }
    for (u32 i = 0; i < blockSize_; ++i) {
        samples_[write_] = block_[i];
        write_ = write_ + 1 == size_ ? 0 : write_ + 1;
    }
    count_ = std::min(count_ + blockSize_, size_);
    // Stays set below half full until drop takes the last sample, which keeps kHalfFullUntilEmpty
    // requesting all the way down.
    isDraining_ |= count_ >= getHalf();
}

u32 tQRTAIFIFO::takePair(bool isEarlierLow) {
    u32 samples[2] = {};
    for (u32& sample : samples) {
        if (!isEmpty()) {
            sample = getFirstSample();
            drop(1);
        }
    }
    return isEarlierLow ? samples[0] | samples[1] << 16 : samples[0] << 16 | samples[1];
}

// Reading a half-filled word takes its sample, and the next word begins with the other half.
u32 tQRTAIFIFO::takeLegacyWord() {
    // With only sample A waiting, the first read gives A in the high half and 0 below. The order
    // then flips, so B and C come next as B low and C high.
    if (!isEmpty() || !isSampleWaiting())
        return takePair(isEarlierLow_);
    padBlock();
    return takePair(std::exchange(isEarlierLow_, !isEarlierLow_));
}

void tQRTAIFIFO::drop(u32 samples) {
    read_ = (read_ + samples) % size_;
    count_ -= samples;
    isDraining_ &= count_ > 0;
}

void tQRTAIFIFO::empty() {
    // hasOverflowed_ is left as it is, so an overflow before the emptying still reaches
    // takeOverflow.
    read_ = write_ = count_ = pending_ = 0;
    sampleNumber_ = 0;
    isDraining_ = isEarlierLow_ = false;
}

}  // namespace nSimulation
