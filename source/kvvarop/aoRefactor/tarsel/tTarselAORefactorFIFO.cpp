/*
 * Fills, clears and watches the output FIFO of the board, and routes its data requests to a DMA
 * channel. The timing engine first hands over its record through setTimingContext, because
 * clearAndPrime, commitFIFO and commitChannels read it without a check. Its commit then sets the
 * FIFO mode and the channel order, and uncommitFIFO ends the DMA route. The interrupt sources made
 * here go to the base class, which attaches and detaches them.
 */
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorFIFO.h"

#include <algorithm>

#include "kvvarop/enumTranslators.h"
#include "kvvarop/lookupSelectCode.h"
#include "kvvarop/tDeadline.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvChip100::tGroupGuard;
using nKvDiag100::tStatus2;

namespace {

// 15 is also the place of a sixteenth channel. The two don't clash, because a full list of 16
// different channels leaves no output out of the sequence.
constexpr u32 kOutputPlaces = 16, kNotInSequence = 15;
constexpr u32 kRoutableDMAChannels = 16;

tBaseAO_FIFO::tSources getFIFOSources(nSylRLP100::tTarselInterruptDispatcher& dispatcher) {
    tBaseAO_FIFO::tSources sources;
    sources.request = sourceOf(dispatcher, nSylRLP100::kAODataRequestSource);
    sources.error = sourceOf(dispatcher, nSylRLP100::kAOFIFOErrorSource);
    // The sources of the faults are numbered in a row from kAOFaultSource, one for each
    // acknowledge field.
    for (u32 fault = 0; fault < kAcknowledgeAOFault.size(); ++fault)
        sources.furtherErrors.push_back(sourceOf(dispatcher, nSylRLP100::kAOFaultSource + fault));
    return sources;
}

}  // namespace

tTarselAORefactorFIFO::tTarselAORefactorFIFO(tTarsel& map, nSylRLP100::tTarselInterruptDispatcher& dispatcher,
                                             tStatus2& status)
    : tBaseAO_FIFO(getFIFOSources(dispatcher), status), map_(map) {}

// The data register keeps nothing, so the samples go past its shadow.
u32 tTarselAORefactorFIFO::write(const u16* samples, u32 bytes, tStatus2& status) {
    // The loop below writes to the address directly and not through the map, so the mapping has to
    // be checked here.
    if (status.code < 0 || !map_.getAddressSpace().isMapped(&status))
        return 0;
    const std::uintptr_t data =
        map_.getAddressSpace().base + kRegisters[static_cast<u32>(kAOFIFOData)].offset;
    // An odd last byte is left out: 5 bytes give 2 samples, and the answer is 4. The loop does not
    // look at isFull, so the caller must offer no more than fits.
    const u32 count = bytes / u32{sizeof(u16)};
    for (u32 i = 0; i < count; ++i)
        volatileWrite32(data, samples[i]);
    map_.synchronize(&status);
    return count * u32{sizeof(u16)};
}

bool tTarselAORefactorFIFO::isEmpty(tStatus2& status) {
    return isSet(kAOFIFOEmpty, status);
}

bool tTarselAORefactorFIFO::isFull(tStatus2& status) {
    return isSet(kAOFIFOFull, status);
}

bool tTarselAORefactorFIFO::isAboveRequestLevel(tStatus2& status) {
    return isSet(kAOFIFOAboveLevel, status);
}

bool tTarselAORefactorFIFO::isDataRequested(tStatus2& status) {
    return isSet(kAODataRequest, status);
}

bool tTarselAORefactorFIFO::hasSamplesLeft(tStatus2& status) {
    // A FIFO that regenerates keeps its samples for the next round, so it reports none left even
    // when it is not empty.
    return map_.getField(kAOFIFOOption, &status) == 0 && !isEmpty(status);
}

bool tTarselAORefactorFIFO::hasUnderflowed(tStatus2& status) {
    return isSet(kAOFIFOError, status);
}

bool tTarselAORefactorFIFO::hasError(tStatus2& status) {
    return hasUnderflowed(status) || isSet(kAOFaults, status);
}

void tTarselAORefactorFIFO::acknowledgeErrors(tStatus2& status) {
    // Acknowledges the underflow and each further fault, since enableErrorInterrupt resumes the
    // sources of both right after this.
    map_.writeField(kAcknowledgeAOFIFOError, 1, &status);
    for (const tField& fault : kAcknowledgeAOFault)
        map_.writeField(fault, 1, &status);
}

void tTarselAORefactorFIFO::clear(tStatus2& status) {
    map_.writeField(kClearAOFIFO, 1, &status);
    map_.synchronize(&status);
}

void tTarselAORefactorFIFO::clearAndPrime(tStatus2& status) {
    constexpr u32 kRecoveryNanoseconds = 700;
    clear(status);
    // Pushes one zero for each channel of the record, none for an empty list. The second clear
    // drops them again, so the FIFO ends up empty, and the recovery time starts only after that
    // clear.
    for (std::size_t i = 0; i < record_->channels.size(); ++i)
        map_.writeRegister(kAOFIFOData, 0, &status, nKvChip100::kForced);
    clear(status);
    tTimeLimit recovery;
    recovery.arm(kRecoveryNanoseconds, kNanoseconds, &status.code);
    recovery.start(&status.code);
    recovery.waitUntilExpired(&status.code);
}

void tTarselAORefactorFIFO::setRequestEnable(bool on, tStatus2& status) {
    {
        // The inner block releases the register group before the synchronize that follows it.
        const tGroupGuard guard(map_, kAOConfigurationGroup, &status);
        map_.writeField(kAOFIFORequestEnable, on, &status, nKvChip100::kForced);
    }
    map_.synchronize(&status);
}

void tTarselAORefactorFIFO::setDMAChannel(u32 channel, tStatus2& status) {
    // Only channels 0 to 15 can be routed. A refused number leaves the channel set before in
    // place.
    if (channel >= kRoutableDMAChannels)
        raise(status, kStatusInconsistent);
    tBaseAO_FIFO::setDMAChannel(channel, status);
}

// ---- For the timing engine

void tTarselAORefactorFIFO::commitFIFO(tStatus2& status) {
    map_.setField(kAOFIFOMode, nTranslators::kAOFIFOMode(record_->requestCondition, status), &status);
    map_.setField(kAOFIFOOption, record_->regeneratesFromFIFO, &status);
    // Without a DMA channel the requests stay unrouted. A refused request condition also stops
    // here, before a route is made.
    if (dmaChannel_ != kNoChannel && status.code >= 0)
        routeRequests(dmaChannel_, status);
}

// The list may be empty. Then software writes the codes to the DACs, and the count means nothing.
void tTarselAORefactorFIFO::commitChannels(tStatus2& status) {
    const std::vector<u32>& channels = record_->channels;
    if (channels.size() > kOutputPlaces ||
        std::ranges::any_of(channels, [](u32 channel) { return channel >= kOutputPlaces; }))
        return raise(status, kStatusInconsistent);
    const u32 count = static_cast<u32>(channels.size());
    map_.setField(kAOChannelOrderValid, 1, &status);
    map_.setField(kAOLastChannel, count - 1, &status);
    // Takes every output out of the sequence first, so that no place from an earlier list remains.
    // The list {3, 1} then gives output 3 place 0 and output 1 place 1, with 1 as the last
    // channel, and the other 14 outputs keep kNotInSequence.
    for (u32 channel = 0; channel < kOutputPlaces; ++channel)
        map_.setField(kAOChannelPosition + channel, kNotInSequence, &status);
    for (u32 place = 0; place < count; ++place)
        map_.setField(kAOChannelPosition + channels[place], place, &status);
}

void tTarselAORefactorFIFO::uncommitFIFO(tStatus2& status) {
    // Leaves the selection alone when this object has made no route.
    if (isRouted_)
        routeRequests(kNoChannel, status);
}

void tTarselAORefactorFIFO::routeRequests(u32 channel, tStatus2& status) {
    {
        const tGroupGuard guard(map_, kAODMAGroup, &status);
        map_.writeField(kAODMASelect, lookupSelectCode(channel), &status, nKvChip100::kForced);
    }
    map_.synchronize(&status);
    // Set even after an error, so that uncommitFIFO still takes back a route that may have been
    // made in part.
    isRouted_ = channel != kNoChannel;
}

}  // namespace nSylP100
