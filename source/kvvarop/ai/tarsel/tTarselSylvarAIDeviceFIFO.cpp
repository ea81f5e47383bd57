#include "kvvarop/ai/tarsel/tTarselSylvarAIDeviceFIFO.h"

#include <algorithm>

#include "kvvarop/pollUntil.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;

tTarselSylvarAIDeviceFIFO::tTarselSylvarAIDeviceFIFO(const tGeometry& geometry, tTarselSylvar& board,
                                                     nSylRLP100::tTarselInterruptDispatcher& dispatcher,
                                                     tStatus2& status)
    : tBaseAIDeviceFIFO(geometry, sourceOf(dispatcher, nSylRLP100::kAIFIFOOverflowSource),
                        sourceOf(dispatcher, nSylRLP100::kAIFIFODataSource), status),
      board_(board),
      dataAddress_(board.getAddressSpace().base + kBoardRegisters[static_cast<u32>(kAIFIFOData)].offset) {
    board_.writeField(kAIFIFODataWords, 1, &status);
}

// ---- Samples. A word holds the earlier one in its upper half

u32 tTarselSylvarAIDeviceFIFO::readWords(u16* destination, u32 count, tStatus2& status) {
    const std::uintptr_t data = dataAddress_;
    u16* next = destination;
    u16* const end = destination + count;
    if (holdsSample_ && count > 0) {
        *next++ = heldSample_;
        holdsSample_ = false;
    }
    while (next != end) {
        const u32 words = board_.readField(kWordCount, &status);
        if (status.code < 0 || words == 0)
            break;
        const std::size_t room = end - next;
        if (settings.isOneSamplePerWord) {
            for (std::size_t n = std::min<std::size_t>(words, room); n > 0; --n)
                *next++ = static_cast<u16>(volatileRead32(data) >> 16);
            continue;
        }
        const std::size_t pairs = std::min<std::size_t>(words, room / 2);
        for (std::size_t n = pairs; n > 0; --n, next += 2) {
            const u32 word = volatileRead32(data);
            next[0] = static_cast<u16>(word >> 16);
            next[1] = static_cast<u16>(word);
        }
        if (words > pairs && next != end) {
            const u32 word = volatileRead32(data);
            *next++ = static_cast<u16>(word >> 16);
            heldSample_ = static_cast<u16>(word);
            holdsSample_ = true;
        }
    }
    return static_cast<u32>(next - destination);
}

u32 tTarselSylvarAIDeviceFIFO::read(u16* destination, u32 count, tStatus2& status) {
    u32 done = readWords(destination, count, status);
    while (done < count && !isEmpty(status, true) && status.code >= 0) {
        board_.writeField(kTakeSingleSample, 1, &status);
        destination[done++] = static_cast<u16>(board_.readField(kFirstSample, &status));
        done += readWords(destination + done, count - done, status);
    }
    return done;
}

bool tTarselSylvarAIDeviceFIFO::isEmpty(tStatus2& status, bool countsSingleSample) {
    if (status.code < 0)
        return false;
    board_.refresh(kAIFIFOStatus, &status);
    return !holdsSample_ && board_.getField(kHasWords, &status) == 0 &&
           !(countsSingleSample && board_.getField(kHasSingleSample, &status) != 0);
}

bool tTarselSylvarAIDeviceFIFO::isFull(tStatus2& status) {
    return board_.readField(kWordCount, &status) == getDepth();
}

bool tTarselSylvarAIDeviceFIFO::isHalfFull(tStatus2& status) {
    return board_.readField(kWordCount, &status) >= getDepth() / 2;
}

bool tTarselSylvarAIDeviceFIFO::hasOverflowed(tStatus2& status) {
    return board_.readField(kHasAIFIFOOverflowed, &status) != 0;
}

// Of the status that the last look has left.
u32 tTarselSylvarAIDeviceFIFO::countReady(tStatus2& status) {
    const u32 samplesPerWord = settings.isOneSamplePerWord ? 1 : 2;
    return std::max(board_.getField(kWordCount, &status) * samplesPerWord + holdsSample_, 1u);
}

// The hardware confirms both the request and its end.
void tTarselSylvarAIDeviceFIFO::clear(tStatus2& status) {
    if (status.code < 0)
        return;
    holdsSample_ = false;
    board_.writeField(kTakeSingleSample, 1, &status);
    requestEmpty(true, status);
    nSylRLP100::runMerged(status, [this](tStatus2& own) { requestEmpty(false, own); });
    nSylRLP100::runMerged(status, [this](tStatus2& own) {
        board_.writeField(kAcknowledgeAIFIFOData, 1, &own);
        board_.writeField(kAcknowledgeAIFIFOOverflow, 1, &own);
    });
}

void tTarselSylvarAIDeviceFIFO::requestEmpty(bool on, tStatus2& status) {
    constexpr u32 kTimeout = 30;
    board_.writeField(kEmptyAIFIFO, on, &status);
    if (!pollUntil([&] { return (board_.readField(kIsEmptying, &status) != 0) == on; }, kTimeout,
                   kMilliseconds, status))
        raise(status, kStatusFIFONotEmptied);
}

// ---- Levels

u32 tTarselSylvarAIDeviceFIFO::getDataInterruptCondition(tStatus2& status) {
    return status.code < 0 ? 0xFFFFFFFF : condition_;
}

void tTarselSylvarAIDeviceFIFO::setDataInterruptCondition(u32 condition, tStatus2& status, bool flushesNow) {
    struct {
        u32 interrupt, dma, second;
    } level;
    switch (condition) {
        case kNotEmpty: level = {1, 0, 3}; break;
        case kHalfFull: level = {getDepth() / 2, getDepth() / 2, getDepth() / 2}; break;
        case kCustom:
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
    if (status.code >= 0)
        condition_ = condition;
}

void tTarselSylvarAIDeviceFIFO::flushLevels(tStatus2& status) {
    board_.flush(kAIFIFODataLevel, &status);
    if (settings.usesDualLevels)
        board_.flush(kAIFIFODMALevels, &status);
    board_.synchronize(&status);
}

void tTarselSylvarAIDeviceFIFO::releaseLastWords(tStatus2& status) {
    constexpr u32 kEagerHighLevel = 3;
    if (!settings.usesDualLevels)
        return;
    board_.setField(kAIFIFOLowLevel, 0, &status);
    board_.writeField(kAIFIFOHighLevel, kEagerHighLevel, &status);
    board_.synchronize(&status);
}

void tTarselSylvarAIDeviceFIFO::programMode(tStatus2& status) {
    board_.writeField(kOneSamplePerWord, settings.isOneSamplePerWord, &status);
}

}  // namespace nSylP100
