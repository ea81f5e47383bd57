#pragma once

#include "kvvarop/aoRefactor/qrt/tQRT_AO_FIFO.h"

namespace nSylP100 {

// The output FIFO in the second FPGA: a ring in its memory, or in a window of it that the task names. Sizes
// and positions count entries of two samples. A full ring has the same positions as an empty one, and counts
// as empty here, because not isEmpty but the request decides about a refill.
class tR7xxAOPellumFIFO final : public tQRT_AO_FIFO {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    tR7xxAOPellumFIFO(const nSylRLP100::tAOCapabilityRecord& outputs, const tSylvarRegisterMaps& maps,
                      u32 memoryInBytes, tStatus2& status);

    u32 write(const u16* samples, u32 bytes, tStatus2& status) override;
    bool isEmpty(tStatus2& status) override { return countFree(status) == size_ && status.code >= 0; }
    bool isFull(tStatus2& status) override { return countFree(status) == 0 && status.code >= 0; }
    bool isAboveRequestLevel(tStatus2& status) override {
        return countFree(status) < size_ - requestLevel_ && status.code >= 0;
    }
    bool isDataRequested(tStatus2& status) override;
    bool isAskingForDMA(tStatus2& status) override {
        return !isAboveRequestLevel(status) && (!isEmpty(status) || isDataRequested(status));
    }
    bool hasRepeatedRun() const override { return !regenerates_ && total_ && *total_ <= size_; }
    bool hasSamplesLeft(tStatus2& status) override { return !regenerates_ && holdsSamples(status); }

    void clear(tStatus2& status) override;
    void clearAndPrime(tStatus2& status) override;

    void setTimingContext(const tAOTimingRecord& record, iAO_DACWriteSignal& dacWrite,
                          tStatus2& status) override;
    void commitFIFO(tStatus2& status) override;
    void commitChannels(tStatus2& status) override { listChannels(kNotPadded, status); }

  private:
    bool holdsSamples(tStatus2& status) override { return !isEmpty(status) || !isDataRequested(status); }
    u32 countFree(tStatus2& status);
    void takeSizes(tStatus2& status);
    void setLimits(u32 lastWritten, u32 readLimit, tStatus2& status);

    nSylRLP100::tPellumOutput& ring_;
    const nSylRLP100::tFPGAWindow& window_;
    const u32 memory_;

    // As committed.
    u32 size_;
    u32 requestLevel_ = 0;      // the ring asks for data while it holds no more entries than that
    std::optional<u64> total_;  // entries that a run may bring; none: they come until the stop
    bool regenerates_ = false;
};

}  // namespace nSylP100
