/*
 * Reads samples out of the board's FIFO and sets the levels at which it interrupts and asks for
 * DMA. Samples come through readWords as long as there are whole words; read then adds a last
 * sample that fills no word. A fresh look at the hardware (readField, refresh) also serves the
 * getField calls after it, which see only the shadow, so their order matters. Levels are likewise
 * put into the shadow first and reach the board with flushLevels.
 */
#include "kvvarop/ai/tarsel/tTarselSylvarAIDeviceFIFO.h"

#include <algorithm>

#include "kvvarop/pollUntil.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;

namespace {

// The levels, in words, at which DMA takes whatever there is.
constexpr u32 kEagerDMALevel = 0, kEagerHighLevel = 3;

}  // namespace

// getCapacity() can be called while words_ is being built, because the base with the geometry and
// the settings is complete by then.
tTarselSylvarAIDeviceFIFO::tTarselSylvarAIDeviceFIFO(const tGeometry& geometry, tTarselSylvar& board,
                                                     nSylRLP100::tTarselInterruptDispatcher& dispatcher,
                                                     tStatus2& status)
    : tBaseAIDeviceFIFO(geometry, sourceOf(dispatcher, nSylRLP100::kAIFIFOOverflowSource),
                        sourceOf(dispatcher, nSylRLP100::kAIFIFODataSource), status),
      board_(board),
      words_(board.getAddressSpace().base + kBoardRegisters[static_cast<u32>(kAIFIFOData)].offset,
             tAIDataRegister::kUpperHalfFirst, getCapacity()) {
    // One word is the level of kNotEmpty, with which condition_ starts, so the register and the
    // member agree from the outset.
    board_.writeField(kAIFIFODataWords, 1, &status);
}

// ---- Samples

// A board that has gone answers all ones, which are more words than any FIFO holds.
void tTarselSylvarAIDeviceFIFO::checkCount(u32 words, tStatus2& status) const {
    // A count equal to the depth is a full FIFO and passes.
    if (words > getDepth())
        raise(status, kStatusHardwareTimeout);
}

u32 tTarselSylvarAIDeviceFIFO::countWords(tStatus2& status) {
    const u32 words = board_.readField(kWordCount, &status);
    checkCount(words, status);
    // After an error, even one from before the call, the answer is no words, which ends the loop
    // in readWords.
    return status.code < 0 ? 0 : words;
}

u32 tTarselSylvarAIDeviceFIFO::readWords(u16* destination, u32 count, tStatus2& status) {
    // With two samples in a word, words_ takes the words apart and asks for the count through the
    // lambda.
    if (!settings.isOneSamplePerWord)
        return words_.read(destination, count, [&] { return countWords(status); });
    u32 done = 0;
    for (u32 words; done < count && (words = countWords(status)) != 0;) {
        // The batch is limited by the words that are ready and by the room left. For a count of 10
        // with 4 words ready, the first batch takes 4 and the next at most 6; the count is read
        // again in between because words keep coming.
        for (const u32 end = done + std::min(words, count - done); done < end; ++done)
            destination[done] = words_.takeSample();
    }
    return done;
}

u32 tTarselSylvarAIDeviceFIFO::read(u16* destination, u32 count, tStatus2& status) {
    u32 done = readWords(destination, count, status);
    // isEmpty refreshes the status register, and the getField calls below judge by that same look.
    // It answers false after an error, so the check of the status behind it is what ends the loop
    // then.
    while (done < count && !isEmpty(status, kCountsSingleSample) && status.code >= 0) {
        if (board_.getField(kHasWords, &status) == 0) {  // else a word has come meanwhile
            // The request must come before the read: a sample without a partner forms no word that
            // could be read in the usual way.
            board_.writeField(kTakeSingleSample, 1, &status);
            destination[done++] = words_.takeSample();
        } else if (board_.getField(kWordCount, &status) == 0) {  // the board is broken
            // The two fields contradict each other within one look. Without the error the loop
            // could go round forever, as no sample would come.
            raise(status, kStatusFIFONotEmptied);
        }
        done += readWords(destination + done, count - done, status);
    }
    return done;
}

bool tTarselSylvarAIDeviceFIFO::isEmpty(tStatus2& status, bool countsSingleSample) {
    if (status.code < 0)
        return false;
    board_.refresh(kAIFIFOStatus, &status);
    checkCount(board_.getField(kWordCount, &status), status);
    // Samples held in words_ have left the hardware but not yet reached a reader, so they count as
    // content. A single sample counts only for a caller that is going to fetch it.
    return words_.countHeld() == 0 && board_.getField(kHasWords, &status) == 0 &&
           !(countsSingleSample && board_.getField(kHasSingleSample, &status) != 0);
}

bool tTarselSylvarAIDeviceFIFO::isFull(tStatus2& status) {
    return board_.readField(kWordCount, &status) == getDepth();
}

bool tTarselSylvarAIDeviceFIFO::isHalfFull(tStatus2& status) {
    // Both sides are in words, so the packing of the samples has no influence.
    return countWords(status) >= getDepth() / 2;
}

bool tTarselSylvarAIDeviceFIFO::isStatusBitSet(tStatus2& status) {
    return board_.readField(kHasAIFIFOOverflowed, &status) != 0;
}

// Counts by the status register's shadow, which the last look at the FIFO has refreshed.
u32 tTarselSylvarAIDeviceFIFO::countReady(tStatus2& status) {
    const u32 samplesPerWord = settings.isOneSamplePerWord ? 1 : 2;
    // For example, 5 packed words and 1 held sample make 11. The answer is at least 1, even when
    // the shadow shows nothing.
    return std::max(board_.getField(kWordCount, &status) * samplesPerWord + words_.countHeld(), 1u);
}

// The hardware confirms both the request and its end.
void tTarselSylvarAIDeviceFIFO::clear(tStatus2& status) {
    if (status.code < 0)
        return;
    // Held samples belong to the data that is thrown away; left here, they would come out ahead of
    // the next run's samples.
    words_.clear();
    board_.writeField(kTakeSingleSample, 1, &status);
    requestEmpty(true, status);
    // The request is taken back under a status of its own, so that a timeout in the line above
    // does not leave it standing.
    nSylRLP100::runMerged(status, [this](tStatus2& own) { requestEmpty(false, own); });
    nSylRLP100::runMerged(status, [this](tStatus2& own) {
        board_.writeField(kAcknowledgeAIFIFOData, 1, &own);
        board_.writeField(kAcknowledgeAIFIFOOverflow, 1, &own);
    });
}

void tTarselSylvarAIDeviceFIFO::requestEmpty(bool on, tStatus2& status) {
    constexpr u32 kTimeout = 30;
    board_.writeField(kEmptyAIFIFO, on, &status);
    // One poll serves both directions: with on it waits until the emptying has begun, without it
    // until the emptying has ended, up to 30 ms each time.
    if (!pollUntil([&] { return (board_.readField(kIsEmptying, &status) != 0) == on; }, kTimeout,
                   kMilliseconds, status))
        raise(status, kStatusFIFONotEmptied);
}

// ---- Levels

tAIFIFOCondition tTarselSylvarAIDeviceFIFO::getDataInterruptCondition(tStatus2& status) {
    return status.code < 0 ? tAIFIFOCondition::kUnknown : condition_;
}

// Without flushesNow the levels stay in the shadow until flushLevels or program runs, yet
// getDataInterruptCondition already answers the new condition.
void tTarselSylvarAIDeviceFIFO::setDataInterruptCondition(tAIFIFOCondition condition, tStatus2& status,
                                                          bool flushesNow) {
    struct {
        u32 interrupt, dma, second;
    } level;
    switch (condition) {
        case tAIFIFOCondition::kNotEmpty: level = {1, kEagerDMALevel, kEagerHighLevel}; break;
        // A depth of 1024 words, for example, gives 512 for each of the three levels.
        case tAIFIFOCondition::kHalfFull: level = {getDepth() / 2, getDepth() / 2, getDepth() / 2}; break;
        case tAIFIFOCondition::kCustom:
            level = {settings.customDataLevel, settings.customDataLevel, settings.customDataLevel};
            break;
        default: level = {0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF}; break;
    }
    board_.setField(kAIFIFODataWords, level.interrupt, &status);
    if (settings.usesDualLevels) {
        board_.setField(kAIFIFOLowLevel, level.dma, &status);
        board_.setField(kAIFIFOHighLevel, level.second, &status);
    }
    if (flushesNow)
        flushLevels(status);
    // After an error the former condition stays on record.
    if (status.code >= 0)
        condition_ = condition;
}

void tTarselSylvarAIDeviceFIFO::flushLevels(tStatus2& status) {
    board_.flush(kAIFIFODataLevel, &status);
    if (settings.usesDualLevels)
        board_.flush(kAIFIFODMALevels, &status);
    else
        releaseLastWords(status);  // DMA must not wait for the level of an earlier task
    board_.synchronize(&status);
}

void tTarselSylvarAIDeviceFIFO::releaseLastWords(tStatus2& status) {
    // Without dual levels, a low level that is already eager in the shadow means that there is
    // nothing left to change. With dual levels the shadow may hold levels not yet flushed, so the
    // registers are written in any case.
    if (!settings.usesDualLevels && board_.getField(kAIFIFOLowLevel, &status) == kEagerDMALevel)
        return;
    // Only put into the shadow; the write of the high level that follows takes it along.
    board_.setField(kAIFIFOLowLevel, kEagerDMALevel, &status);
    board_.writeField(kAIFIFOHighLevel, kEagerHighLevel, &status);
    board_.synchronize(&status);
}

void tTarselSylvarAIDeviceFIFO::program(tStatus2& status) {
    flushLevels(status);
    // The board must pack as the settings say, because readWords, countReady and getCapacity count
    // by the same setting.
    board_.writeField(kOneSamplePerWord, settings.isOneSamplePerWord, &status);
}

}  // namespace nSylP100
