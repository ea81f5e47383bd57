/*
 * Queues converted samples in a ring of 32-bit words, two to a word unless single mode is on. An
 * odd sample waits in `single_`, outside `count_`, until its partner comes or a command pushes it.
 * Samples leave as whole words through the data register or one by one through `getFirstSample`
 * and `dropFirstSample`. Levels and `count_` are in words, but the `getSamplesTo` family answers
 * in samples.
 */
#include "simulation/tarsel/tTarselAIFIFO.h"

#include <algorithm>

#include "simulation/registerKeys.h"

namespace nSimulation {

std::optional<u32> tTarselAIFIFO::read(u32 key) {
    switch (key) {
        case r32(0x450): return takeWord();
        case r32(0x44C):
            return u32{single_.has_value()} | u32{count_ > 0} << 2 | u32{emptyRequest_.read()} << 4 |
                   count_ << 16;
        case r32(0x468):
            return u32{hasOverflowed_} << 1 | u32{isDataAsserted()} << 8 | u32{hasOverflowed_} << 9 |
                   u32{isAnyAsserted()} << 15 | u32{isDataEnabled_} << 24 | u32{isOverflowEnabled_} << 25 |
                   u32{isMasterOn_} << 31;
        default: return std::nullopt;
    }
}

bool tTarselAIFIFO::write(u32 key, u32 value) {
    switch (key) {
        case r32(0x440): dataLevel_ = bits(value, 0, 12); return true;
        case r32(0x444): dmaLevel_ = bits(value, 0, 16); return true;
        case r32(0x44C): command(value); return true;
        case r32(0x468): setInterrupts(value); return true;
        default: return false;
    }
}

void tTarselAIFIFO::put(u16 sample) {
    // Lost samples count too.
    ++sampleNumber_;
    // When full, the new sample is lost and the words already held stay. The flag lasts until
    // `setInterrupts` clears it.
    if (count_ >= depth_) {
        hasOverflowed_ = true;
    } else if (isSingleInWord_) {
        putWord(sample);
    } else if (single_) {
        // The earlier sample goes to the low half: 0x1111, then 0x2222 make 0x22221111.
        putWord(*single_ | u32{sample} << 16);
        single_.reset();
    } else {
        single_ = sample;
    }
}

u64 tTarselAIFIFO::getSamplesTo(u32 level) const {
    if (count_ >= level)
        return 0;
    // With level 4, one word held and a sample waiting, 2 * 3 - 1 = 5 more are needed.
    return isSingleInWord_ ? level - count_ : 2 * u64{level - count_} - single_.has_value();
}

u64 tTarselAIFIFO::getSamplesToInterrupt() const {
    // 0 means that no interrupt is to come, either because none is enabled or because it is up
    // already.
    u64 samples = 0;
    if (isMasterOn_ && isDataEnabled_ && !isDataAsserted())
        samples = getSamplesTo(atLeastOne(dataLevel_));
    if (isMasterOn_ && isOverflowEnabled_ && !hasOverflowed_) {
        // Filling the last word is no overflow yet; the sample after it is, hence the 1.
        const u64 samplesToOverflow = getSamplesTo(depth_) + 1;
        // A plain minimum would let the 0 for "none" win.
        samples = samples == 0 ? samplesToOverflow : std::min(samples, samplesToOverflow);
    }
    return samples;
}

u64 tTarselAIFIFO::getSamplesToTransfer() const {
    return getSamplesTo(atLeastOne(dmaLevel_));
}

u16 tTarselAIFIFO::getFirstSample() const {
    // `bytesGone_` is 0 or 2, so the shift is 0 for the low half and 16 for the high one.
    return static_cast<u16>(words_[first_] >> 8 * bytesGone_);
}

void tTarselAIFIFO::dropFirstSample() {
    // A packed word goes only after its second half; the first drop just marks the low half as
    // gone.
    if (isSingleInWord_ || bytesGone_ != 0)
        drop(1);
    else
        bytesGone_ = 2;
}

void tTarselAIFIFO::putWord(u32 word) {
    words_[(first_ + count_) % kSize] = word;
    ++count_;
}

u32 tTarselAIFIFO::takeWord() {
    if (count_ == 0)
        return 0;
    const u32 word = words_[first_];
    drop(1);
    // The halves are swapped for the reader: 0x22221111 is read as 0x11112222, the earlier sample
    // on top.
    return word << 16 | word >> 16;
}

void tTarselAIFIFO::drop(u32 words) {
    first_ = (first_ + words) % kSize;
    count_ -= words;
    // The mark belonged to the word that has just gone; kept, it would skip half of the next one.
    bytesGone_ = 0;
}

void tTarselAIFIFO::command(u32 value) {
    // Pushes an odd last sample with a high half of 0, as it could not be read or transferred
    // otherwise.
    if (bit(value, 0) && single_) {
        putWord(*single_);
        single_.reset();
    }
    // Only the change from 0 to 1 empties the FIFO; writing 1 again does not.
    if (bit(value, 4) && !isEmptyRequested_)
        empty();
    isEmptyRequested_ = bit(value, 4);
    emptyRequest_.follow(isEmptyRequested_);
    isSingleInWord_ = bit(value, 5);
}

void tTarselAIFIFO::setInterrupts(u32 value) {
    if (bit(value, 9))
        hasOverflowed_ = false;
    // Each switch has a bit to set and one to clear it. With neither it stays as it is; with both,
    // clearing wins.
    isDataEnabled_ = (isDataEnabled_ || bit(value, 24)) && !bit(value, 16);
    isOverflowEnabled_ = (isOverflowEnabled_ || bit(value, 25)) && !bit(value, 17);
    isMasterOn_ = (isMasterOn_ || bit(value, 31)) && !bit(value, 23);
}

// The overflow flag, levels and switches are kept.
void tTarselAIFIFO::empty() {
    single_.reset();
    drop(count_);
    sampleNumber_ = 0;
}

}  // namespace nSimulation
