#pragma once

#include "kvvarop/ai/tAIDataRegister.h"
#include "kvvarop/ai/tBaseAIDeviceFIFO.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

// The FIFO in the memory of the second FPGA: a ring that is written in blocks. The samples of a block that is
// not full yet are its single samples: they come out only when the block is filled up with zeros.
class tAIDeviceFIFOWPellum final : public tBaseAIDeviceFIFO {
  public:
    // The geometry's size is that of the memory that the board really has.
    tAIDeviceFIFOWPellum(const tGeometry& geometry, const nSylRLP100::tFPGAWindow& window,
                         const tSylvarRegisterMaps& maps, bool isSimulated, nKvDiag100::tStatus2& status);

    u32 read(u16* destination, u32 count, nKvDiag100::tStatus2& status) override;
    u32 readWords(u16* destination, u32 count, nKvDiag100::tStatus2& status) override;
    u32 countReady(nKvDiag100::tStatus2& status) override;
    u32 countSingleSamples(nKvDiag100::tStatus2& status) override {
        const u32 pending = isSimulated_ ? 0 : ask(nSylRLP100::nQRT::kInputPendingSamples, status);
        return status.code < 0 ? 0 : pending;
    }
    bool isEmpty(nKvDiag100::tStatus2& status, bool countsSingleSample) override;
    bool isFull(nKvDiag100::tStatus2&) override { return false; }
    bool isHalfFull(nKvDiag100::tStatus2& status) override {
        return countBytes(status) >= window_.halfLevelInBytes;
    }
    bool isStatusBitSet(nKvDiag100::tStatus2& status) override {
        return chip_.isAsserted(nKvQrt200::kAIOverflow, status);
    }
    void clear(nKvDiag100::tStatus2& status) override;
    void releaseLastWords(nKvDiag100::tStatus2& status) override;
    void keepLastSamples(u64 samples, nKvDiag100::tStatus2& status) override;
    u32 getLeastAtOverflow() const override { return getCapacity() - kBlockSamples; }
    u32 getMostPerInterrupt() const override;

    tAIFIFOCondition getDataInterruptCondition(nKvDiag100::tStatus2& status) override {
        return status.code < 0 ? tAIFIFOCondition::kUnknown : condition_;
    }
    void setDataInterruptCondition(tAIFIFOCondition condition, nKvDiag100::tStatus2& status,
                                   bool flushesNow) override;
    void flushLevels(nKvDiag100::tStatus2& status) override;

  private:
    static constexpr u32 kBlockSamples = tAIDataRegister::kMostHeld;

    bool overwrites() const override { return condition_ == tAIFIFOCondition::kHeld; }
    u64 countRest() override;
    void program(nKvDiag100::tStatus2& status) override;
    void setRunning(bool on, nKvDiag100::tStatus2& status) override;
    void control(nSylRLP100::nQRT::tInputField field, u32 value, nKvDiag100::tStatus2& status);

    u32 ask(nSylRLP100::nQRT::tInputField field, nKvDiag100::tStatus2& status);
    u32 countBytes(nKvDiag100::tStatus2& status);

    const nSylRLP100::tFPGAWindow& window_;
    nSylRLP100::tPellumInput& fpga_;
    nKvQrt200::tInterruptDispatcher& chip_;
    tAIDataRegister words_;
    const bool isSimulated_;
    tAIFIFOCondition condition_ = tAIFIFOCondition::kNotEmpty;
};

}  // namespace nSylP100
