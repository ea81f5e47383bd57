/*
 * Passes samples from the board's FIFO through words_, which can hold some back, to the caller's
 * buffer, so a question about what is left has to look at both places. Two units meet here: the
 * hardware and getDepth() count words, while the reads, countReady and getCapacity() count
 * samples. The board's register map is borrowed and must outlive the object.
 */
#pragma once

#include "kvvarop/ai/tAIDataRegister.h"
#include "kvvarop/ai/tBaseAIDeviceFIFO.h"
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"
#include "kvvarorlp/registers/tTarselSylvar.h"

namespace nSylP100 {

class tTarselSylvarAIDeviceFIFO final : public tBaseAIDeviceFIFO {
  public:
    tTarselSylvarAIDeviceFIFO(const tGeometry& geometry, nSylRLP100::nTarsel::tTarselSylvar& board,
                              nSylRLP100::tTarselInterruptDispatcher& dispatcher,
                              nKvDiag100::tStatus2& status);

    u32 read(u16* destination, u32 count, nKvDiag100::tStatus2& status) override;
    // Returns fewer than count when the whole words run out.
    u32 readWords(u16* destination, u32 count, nKvDiag100::tStatus2& status) override;
    bool isEmpty(nKvDiag100::tStatus2& status, bool countsSingleSample) override;
    bool isFull(nKvDiag100::tStatus2& status) override;
    bool isHalfFull(nKvDiag100::tStatus2& status) override;
    bool isStatusBitSet(nKvDiag100::tStatus2& status) override;
    u32 countReady(nKvDiag100::tStatus2& status) override;
    void clear(nKvDiag100::tStatus2& status) override;
    // Lowers the DMA levels, so that a rest too small for the usual level is still fetched.
    void releaseLastWords(nKvDiag100::tStatus2& status) override;
    // For example, 4096 bytes in words of 4 bytes are 1024 words: 2048 samples when packed, 1024
    // with one in each word.
    u32 getCapacity() const override { return getDepth() * (settings.isOneSamplePerWord ? 1 : 2); }

    tAIFIFOCondition getDataInterruptCondition(nKvDiag100::tStatus2& status) override;
    void setDataInterruptCondition(tAIFIFOCondition condition, nKvDiag100::tStatus2& status,
                                   bool flushesNow) override;
    void flushLevels(nKvDiag100::tStatus2& status) override;

  private:
    u64 countRest() override { return holdRest(words_); }
    void program(nKvDiag100::tStatus2& status) override;
    void checkCount(u32 words, nKvDiag100::tStatus2& status) const;
    u32 countWords(nKvDiag100::tStatus2& status);
    void requestEmpty(bool on, nKvDiag100::tStatus2& status);
    u32 getDepth() const { return geometry_.size / geometry_.wordSize; }

    nSylRLP100::nTarsel::tTarselSylvar& board_;
    tAIDataRegister words_;
    // The condition last set without an error, kept here and not read back from the board.
    tAIFIFOCondition condition_ = tAIFIFOCondition::kNotEmpty;
};

}  // namespace nSylP100
