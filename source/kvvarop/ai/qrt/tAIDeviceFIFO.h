#pragma once

#include "kvqrt2p/tQRTHelper.h"
#include "kvvarop/ai/tAIDataRegister.h"
#include "kvvarop/ai/tBaseAIDeviceFIFO.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

// The FIFO beside the timing-controller chip, which shows its state and raises its interrupts: on the " leg"
// boards a plain one, on the "  np" boards one with levels and commands of its own.
class tAIDeviceFIFO final : public tBaseAIDeviceFIFO {
  public:
    tAIDeviceFIFO(const tGeometry& geometry, nSylRLP100::tVariantTag variant, const tSylvarRegisterMaps& maps,
                  bool isSimulated, nKvDiag100::tStatus2& status);

    u32 read(u16* destination, u32 count, nKvDiag100::tStatus2& status) override;
    u32 readWords(u16* destination, u32 count, nKvDiag100::tStatus2& status) override;
    u32 countReady(nKvDiag100::tStatus2& status) override;
    bool isEmpty(nKvDiag100::tStatus2& status, bool countsSingleSample) override;
    bool isFull(nKvDiag100::tStatus2& status) override { return isSet(nKvQrt200::kIsAIFIFOFull, status); }
    bool isHalfFull(nKvDiag100::tStatus2& status) override {
        return isSet(nKvQrt200::kIsAIFIFOHalfFull, status);
    }
    bool isStatusBitSet(nKvDiag100::tStatus2& status) override {
        return isSet(nKvQrt200::kHasAIOverflowed, status);
    }
    void clear(nKvDiag100::tStatus2& status) override;
    void releaseLastWords(nKvDiag100::tStatus2& status) override;

    tAIFIFOCondition getDataInterruptCondition(nKvDiag100::tStatus2& status) override;
    void setDataInterruptCondition(tAIFIFOCondition condition, nKvDiag100::tStatus2& status,
                                   bool flushesNow) override;
    void flushLevels(nKvDiag100::tStatus2& status) override;

  private:
    bool isSet(nKvQrt200::tField field, nKvDiag100::tStatus2& status) {
        return field.extract(readFlags(status)) != 0;
    }
    u32 readFlags(nKvDiag100::tStatus2& status);
    u32 countWords(nKvDiag100::tStatus2& status);
    u64 countRest() override { return holdRest(words_); }
    void requestEmpty(bool on, nKvDiag100::tStatus2& status);
    u32 getRequest() const;
    void stageRequest(nKvDiag100::tStatus2& status) override;
    u32 getDepth() const { return geometry_.size / geometry_.wordSize; }

    nKvQrt200::tQRTHelper chip_;
    nSylRLP100::tQRT_Sylvar& board_;
    const bool isPlain_;
    const bool isSimulated_;  // its quiet memory would read as a FIFO that never runs empty
    tAIDataRegister words_;
    tAIFIFOCondition condition_ = tAIFIFOCondition::kNotEmpty;
    u32 halfFullWords_;  // as the hardware has it
};

}  // namespace nSylP100
