#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "simulation/blocks/tSettlingBit.h"
#include "simulation/blocks/tSparseArray.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

// The input FIFO of an older board: beside the timing chip, where two samples make a word, or a ring in the
// FPGA's memory, which is written in blocks of 16.
class tQRTAIFIFO {
  public:
    tQRTAIFIFO(const tModelRecord& model, const tBoardTime& time);

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value);
    void holdEmptyRequest(bool on) { emptyRequest_.hold(on); }

    // The timing chip's side.
    void setRequestMode(u32 mode) { request_ = static_cast<tRequest>(mode); }
    void emptyByChip();
    u32 getStatus() const;  // its bits of status word A
    bool isRequesting() const { return !hasFPGA_ && getSamplesToRequest() == 0; }
    u64 getSamplesToRequest() const;
    u64 getSamplesToOverflow() const;  // 0: never
    bool takeOverflow() { return std::exchange(hasOverflowed_, false); }
    void forceOverflow() { hasOverflowed_ = true; }
    bool isSampleWaiting() const { return pending_ != 0; }

    // The FPGA's side.
    void setMemory(u32 bytes) { memory_ = std::min(bytes / 2, 2 * model_.inputFIFOWords); }
    u32 getMemoryBytes() const { return 2 * memory_; }
    void reload();  // an image has come
    bool isLineUp() const { return isInterruptOn_ && getSamplesToLevel() == 0; }
    u64 getSamplesToInterrupt() const { return isInterruptOn_ ? getSamplesToLevel() : 0; }

    void put(u16 sample);
    u64 getSampleNumber() const { return sampleNumber_; }  // since the FIFO was emptied

    bool isDMAOn() const { return !hasFPGA_ || isFPGADMAOn_; }
    u64 getSamplesToTransfer() const;  // still to come until everything goes by DMA
    u32 getCount() const { return count_; }
    u32 getDepth() const { return size_; }
    bool isEmpty() const { return count_ == 0; }
    u16 getFirstSample() const { return samples_[read_]; }
    void dropFirstSample() { drop(1); }
    template <class F>
    void transfer(F&& give) {  // give(data, bytes) answers the bytes taken
        while (count_ > 0) {
            const u32 toEnd = size_ - read_;
            const u16 acrossEnd[]{samples_[read_], samples_[0]};  // a word need not begin at an even place
            const u32 run = std::min(count_, toEnd == 1 ? 2 : toEnd & ~1u);
            const u32 gone = give(toEnd == 1 ? acrossEnd : &samples_[read_], 2 * run) / 2;
            drop(gone);
            if (gone < run)
                return;
        }
    }

  private:
    enum tRequest { kNotEmpty, kHalfFull, kFull, kHalfFullUntilEmpty };

    std::optional<u32> readFPGA(u32 key);
    bool writeFPGA(u32 key, u32 value);
    void command(u32 value);
    void finishBlock();
    void padBlock();
    u32 takePair(bool isEarlierLow);
    u32 takeLegacyWord();
    void drop(u32 samples);
    void empty();
    u64 getSamplesTo(u32 count) const;
    u64 getSamplesToLevel() const { return getSamplesTo(level_); }
    u32 getHalf() const {
        return model_.variant == tVariant::kWithoutFPGA ? std::max(level_, 1u) : size_ / 2;
    }

    const tModelRecord& model_;
    const bool hasFPGA_;
    const u32 blockSize_;

    // All in samples.
    tSparseArray<u16> samples_;
    u32 memory_, size_;
    u32 read_ = 0, write_ = 0;
    u32 count_ = 0;  // readable
    std::array<u16, 16> block_{};
    u32 pending_ = 0;  // in the unfinished block
    u32 level_ = 0, dmaLevel_ = 0;
    u64 sampleNumber_ = 0;
    bool hasOverflowed_ = false;

    tRequest request_ = kNotEmpty;
    bool isDraining_ = false;  // since it was half full
    bool isEarlierLow_ = false;
    bool isEmptyRequested_ = false;
    tSettlingBit emptyRequest_;

    bool showsMemory_ = true, isOverwriting_ = false, isFPGADMAOn_ = false, isTaking_ = false,
         isInterruptOn_ = false;
};

}  // namespace nSimulation
