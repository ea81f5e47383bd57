#include "kvvarop/ai/qrt/tAIDeviceFIFO.h"

#include <algorithm>

#include "kvvarop/pollUntil.h"

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using nKvDiag100::tStatus2;

namespace {

// The levels, in words, of a FIFO that is to hand over whatever it has.
constexpr u32 kEagerHalfFull = 8, kEagerDMALevel = 1, kEagerHighLevel = 3;
constexpr u32 kUsualLevelOption = 3;

}  // namespace

tAIDeviceFIFO::tAIDeviceFIFO(const tGeometry& geometry, nSylRLP100::tVariantTag variant,
                             const tSylvarRegisterMaps& maps, bool isSimulated, tStatus2& status)
    : tBaseAIDeviceFIFO(geometry, sourceOf(*maps.chipDispatcher, nKvQrt200::kAIOverflow),
                        sourceOf(*maps.chipDispatcher, nKvQrt200::kAIFIFO), status),
      chip_(*maps.chip),
      board_(*maps.board),
      isPlain_(variant == nSylRLP100::tVariantTag::kLeg),
      isSimulated_(isSimulated),
      words_(board_.getAddressSpace().base +
                 kBoardRegisters[static_cast<u32>(kAIFIFOData + (isPlain_ ? 0 : 1))].offset,
             tAIDataRegister::kUpperHalfFirst, getCapacity()),
      halfFullWords_(isPlain_ ? getDepth() / 2 : kEagerHalfFull) {}

// ---- Samples

// No flag is set with an error in the status. A chip that has gone answers all ones.
u32 tAIDeviceFIFO::readFlags(tStatus2& status) {
    constexpr u32 kNoAnswer = 0xFFFF;
    const u32 flags = chip_.getMap().readRegister(nKvQrt200::kAIStatus, &status);
    if (flags == kNoAnswer)
        raise(status, kStatusHardwareTimeout);
    return status.code < 0 ? 0 : flags;
}

// The words that are surely there. The one that makes the FIFO half full may still lack its second sample.
u32 tAIDeviceFIFO::countWords(tStatus2& status) {
    const u32 word = readFlags(status);
    if (status.code < 0 || isSimulated_ || nKvQrt200::kIsAIFIFOEmpty.extract(word) != 0)
        return 0;
    return nKvQrt200::kIsAIFIFOHalfFull.extract(word) != 0 && halfFullWords_ > 1 ? halfFullWords_ - 1 : 1;
}

u32 tAIDeviceFIFO::countReady(tStatus2& status) {
    return std::max(2 * countWords(status) + words_.countHeld(), 1u);
}

u32 tAIDeviceFIFO::readWords(u16* destination, u32 count, tStatus2& status) {
    return words_.read(destination, count, [&] { return countWords(status); });
}

u32 tAIDeviceFIFO::read(u16* destination, u32 count, tStatus2& status) {
    u32 done = readWords(destination, count, status);
    while (done < count && !isEmpty(status, kCountsSingleSample) && status.code >= 0) {
        if (isEmpty(status, kWholeWords)) {  // a single sample, whose partner has not come meanwhile
            if (!isPlain_)
                board_.writeField(kTakeSingleSample, 1, &status);
            destination[done++] = words_.takeSample();
            if (isPlain_)  // its next words have their halves in the other order
                words_.swapHalves();
        }
        done += readWords(destination + done, count - done, status);
    }
    return done;
}

bool tAIDeviceFIFO::isEmpty(tStatus2& status, bool countsSingleSample) {
    if (isSimulated_)
        return true;
    if (words_.countHeld() != 0 || !isSet(nKvQrt200::kIsAIFIFOEmpty, status))
        return false;
    return !countsSingleSample ||
           board_.readField(isPlain_ ? kHasLegSingleSample : kHasSingleSample, &status) == 0;
}

void tAIDeviceFIFO::clear(tStatus2& status) {
    if (status.code < 0)
        return;
    words_.clear();
    if (isPlain_)
        return chip_.strobeSync(nKvQrt200::tQRTHelper::kEmptyAIFIFO, status);
    if (!isEmpty(status, kCountsSingleSample))
        board_.writeField(kTakeSingleSample, 1, &status);
    board_.writeField(kEmptyAIFIFO, 0, &status);
    requestEmpty(true, status);
    runMerged(status, [this](tStatus2& own) { requestEmpty(false, own); });
}

// The hardware confirms both the request and its end.
void tAIDeviceFIFO::requestEmpty(bool on, tStatus2& status) {
    constexpr u32 kTimeout = 30;
    board_.writeField(kEmptyAIFIFO, on, &status);
    if (!pollUntil([&] { return (board_.readField(kIsEmptying, &status) != 0) == on; }, kTimeout,
                   kMilliseconds, status))
        raise(status, kStatusHardwareTimeout);
}

// ---- Levels

// Without levels of its own the FIFO knows only the conditions that the chip has.
tAIFIFOCondition tAIDeviceFIFO::getDataInterruptCondition(tStatus2& status) {
    if (status.code < 0)
        return tAIFIFOCondition::kUnknown;
    return settings.usesDualLevels || condition_ <= tAIFIFOCondition::kFull ? condition_
                                                                            : tAIFIFOCondition::kNotEmpty;
}

void tAIDeviceFIFO::setDataInterruptCondition(tAIFIFOCondition condition, tStatus2& status, bool flushesNow) {
    if (status.code < 0)
        return;
    condition_ = condition;
    stageRequest(status);
    if (flushesNow)
        flushLevels(status);
}

u32 tAIDeviceFIFO::getRequest() const {
    switch (condition_) {
        case tAIFIFOCondition::kHalfFull:
            return waitsForLevel() ? nKvQrt200::kFromHalfFull : nKvQrt200::kFromHalfFullUntilEmpty;
        case tAIFIFOCondition::kFull: return nKvQrt200::kWhileFull;
        default: return nKvQrt200::kWhileNotEmpty;
    }
}

// Only sets the field. The timing engine has the same register, and its commit, which comes first, writes it.
void tAIDeviceFIFO::stageRequest(tStatus2& status) {
    chip_.getMap().setField(nKvQrt200::kAIFIFORequest, getRequest(), &status);
}

void tAIDeviceFIFO::flushLevels(tStatus2& status) {
    chip_.configure(status,
                    [&] { chip_.getMap().writeField(nKvQrt200::kAIFIFORequest, getRequest(), &status); });
    const u32 level = condition_ == tAIFIFOCondition::kHalfFull ? (getDepth() + 1) / 2
                      : condition_ == tAIFIFOCondition::kFull   ? getDepth()
                      : condition_ == tAIFIFOCondition::kCustom ? settings.customDataLevel
                                                                : kHalfFullWords.mask();
    const bool isEager = condition_ == tAIFIFOCondition::kNotEmpty;
    if (!isPlain_) {
        board_.writeField(kHalfFullWords, isEager ? kEagerHalfFull : level, &status);
        halfFullWords_ = board_.getField(kHalfFullWords, nullptr);
    }
    if (settings.usesDualLevels) {
        board_.setField(kDMAWords, isEager ? kEagerDMALevel : level, &status);
        board_.setField(kHighLevelWords, isEager ? kEagerHighLevel : level, &status);
        board_.writeField(kLevelOption, kUsualLevelOption, &status);
    } else {
        releaseLastWords(status);  // DMA must not wait for the level of an earlier task
    }
    board_.synchronize(&status);
}

void tAIDeviceFIFO::releaseLastWords(tStatus2& status) {
    if (!settings.usesDualLevels && board_.getField(kDMAWords, &status) <= kEagerDMALevel)
        return;
    board_.setField(kDMAWords, kEagerDMALevel, &status);
    board_.writeField(kHighLevelWords, kEagerHighLevel, &status);
    board_.synchronize(&status);
}

}  // namespace nSylP100
