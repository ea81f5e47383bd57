#include "kvvarop/aoRefactor/qrt/tQRT_AO_FIFO.h"

#include <algorithm>
#include <limits>

namespace nSylP100 {

using namespace nKvQrt200;
using namespace nSylRLP100::nQRT;
using nKvChip100::tGroupGuard;

namespace {

void storePair(std::uintptr_t data, u16 earlier, u16 later) {
    volatileWrite32(data, earlier | u32{later} << std::numeric_limits<u16>::digits);
}

}  // namespace

tQRT_AO_FIFO::tQRT_AO_FIFO(const nSylRLP100::tAOCapabilityRecord& outputs, const tSylvarRegisterMaps& maps,
                           std::unique_ptr<iInterruptSource> request, tStatus2& status)
    : tBaseAO_FIFO({std::move(request), sourceOf(*maps.chipDispatcher, kAOOverrun), {}}, status),
      maps_(maps),
      channelCount_(outputs.channelCount) {}

void tQRT_AO_FIFO::acknowledgeErrors(tStatus2& status) {
    maps_.chip->writeField(kAcknowledgeAOUnderflow, 1, &status);
}

void tQRT_AO_FIFO::setRequestEnable(bool on, tStatus2& status) {
    tMemMappedQRT& chip = *maps_.chip;
    nKvChip100::runAtomically(chip.getBus(), status,
                              [&] { chip.writeField(kEnableAODMARequest, on, &status); });
    chip.synchronize(&status);
}

// ---- Commit and uncommit

void tQRT_AO_FIFO::routeRequests(tStatus2& status) {
    if (dmaChannel_ == kNoChannel || status.code < 0)
        return;
    isRouted_ = true;
    maps_.routeDMA(kAODMAChannel, dmaChannel_, status);
}

// The list may be empty. Then software writes the codes to the DACs, and the count means nothing.
void tQRT_AO_FIFO::listChannels(bool isPadded, tStatus2& status) {
    const std::vector<u32>& channels = record_->channels;
    if (channels.size() > channelCount_ ||
        std::ranges::any_of(channels, [this](u32 channel) { return channel >= channelCount_; }))
        return raise(status, kStatusInconsistent);
    const u32 count = static_cast<u32>(channels.size());
    const u32 entries = isPadded ? count + count % 2 : count;
    maps_.chip->setField(kHasSeveralAOChannels, entries > 1, &status);
    maps_.chip->setField(kAOLastChannel, entries - 1, &status);

    tMemMappedHSAO& block = *maps_.highSpeedAO;
    const tGroupGuard ports(block, kHSAOPortGroup, &status);
    block.writeField(kClearHSAOChannelList, 1, &status);
    for (u32 entry = 0; entry < entries; ++entry)
        block.writeField(kHSAOListChannel, channels[std::min(entry, count - 1)], &status,
                         nKvChip100::kForced);
}

void tQRT_AO_FIFO::uncommitFIFO(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) {
        const tGroupGuard ports(*maps_.highSpeedAO, kHSAOPortGroup, &own);
        maps_.highSpeedAO->writeField(kClearHSAOChannelList, 1, &own);
    });
    if (std::exchange(isRouted_, false))
        runMerged(status, [this](tStatus2& own) { maps_.routeDMA(kAODMAChannel, kNoChannel, own); });
}

// ---- Samples

// Samples that the FIFO repeats by itself are written in one piece, so the last of them waits for no partner.
void tQRT_AO_FIFO::beginSamples() {
    const tAOTimingRecord& record = *record_;
    const u64 later = record.laterBufferUpdates != 0 ? record.laterBufferUpdates : record.firstBufferUpdates;
    const u64 updates = record.firstBufferUpdates + later * (record.buffers - 1);
    samplesToEnd_ = record.regeneratesFromFIFO != 0            ? 0
                    : record.stopMode == kAOEndsWithLastBuffer ? updates * record.channels.size()
                                                               : std::numeric_limits<u64>::max();
    waitingSample_.reset();
}

// A store takes two samples, so a single one must be doubled. That does no harm only behind the last sample
// of a run. Any other single sample, as at the end of a buffer of odd length, waits for the next write.
void tQRT_AO_FIFO::storeSamples(std::uintptr_t data, const u16* samples, u32 count) {
    samplesToEnd_ -= std::min<u64>(samplesToEnd_, count);
    if (waitingSample_ && count > 0) {
        storePair(data, *waitingSample_, *samples++);
        waitingSample_.reset();
        --count;
    }
    if (count % 2 != 0 && samplesToEnd_ > 0)
        waitingSample_ = samples[--count];
    storeWords(data, samples, count);
}

void tQRT_AO_FIFO::storeWords(std::uintptr_t data, const u16* samples, u32 count) {
    for (const u16* const end = samples + (count - count % 2); samples != end; samples += 2)
        storePair(data, samples[0], samples[1]);
    if (count % 2 != 0)
        storePair(data, *samples, *samples);
}

}  // namespace nSylP100
