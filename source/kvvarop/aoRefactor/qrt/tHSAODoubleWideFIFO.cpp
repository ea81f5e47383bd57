#include "kvvarop/aoRefactor/qrt/tHSAODoubleWideFIFO.h"

#include <algorithm>

#include "kvvarop/enumTranslators.h"

namespace nSylP100 {

using namespace nKvQrt200;
using namespace nSylRLP100::nQRT;
using nKvChip100::runAtomically;
using nKvChip100::tGroupGuard;

tHSAODoubleWideFIFO::tHSAODoubleWideFIFO(const nSylRLP100::tAOCapabilityRecord& outputs,
                                         const tSylvarRegisterMaps& maps, tStatus2& status)
    : tQRT_AO_FIFO(outputs, maps, sourceOf(*maps.chipDispatcher, kAOFIFO), status) {}

// The data register does not stand behind the address port, so a write needs no lock.
u32 tHSAODoubleWideFIFO::write(const u16* samples, u32 bytes, tStatus2& status) {
    tMemMappedHSAO& block = *maps_.highSpeedAO;
    if (status.code < 0 || !block.getAddressSpace().isMapped(&status))
        return 0;
    const std::uintptr_t data =
        block.getAddressSpace().base + kHSAORegisters[static_cast<u32>(kHSAOFIFOData)].offset;
    u32 count = bytes / u32{sizeof(u16)};
    if (paddedScan_) {
        const u32 scan = *paddedScan_;
        count = scan != 0 ? count - count % scan : 0;
        for (u32 done = 0; done < count; done += scan)
            storeWords(data, samples + done, scan);
    } else {
        storeSamples(data, samples, count);
    }
    block.synchronize(&status);
    return count * u32{sizeof(u16)};
}

bool tHSAODoubleWideFIFO::hasSamplesLeft(tStatus2& status) {
    return maps_.chip->getField(kAOFIFORepeats, &status) == 0 && !isEmpty(status);
}

void tHSAODoubleWideFIFO::clear(tStatus2& status) {
    const tGroupGuard ports(*maps_.highSpeedAO, kHSAOPortGroup, &status);
    runAtomically(maps_.chip->getBus(), status, [&] { empty(status); });
}

void tHSAODoubleWideFIFO::empty(tStatus2& status) {
    constexpr u32 kEmptySamplePath = 6;
    tMemMappedHSAO& block = *maps_.highSpeedAO;
    maps_.chip->writeField(kClearAOFIFO, 1, &status);
    block.writeRegister(kHSAOFIFOClear, kEmptySamplePath, &status, nKvChip100::kForced);
    block.writeDirect(kHSAOAddressPort, 0, &status);
    block.synchronize(&status);
}

// A fetch of zeros takes the block back to the first entry of its list, wherever the last run has left it.
void tHSAODoubleWideFIFO::clearAndPrime(tStatus2& status) {
    tMemMappedHSAO& block = *maps_.highSpeedAO;
    {
        const tGroupGuard ports(block, kHSAOPortGroup, &status);
        runAtomically(maps_.chip->getBus(), status, [&] {
            beginSamples();
            empty(status);
            for (u32 word = 0; word < channelCount_; ++word)
                block.writeDirect(kHSAOFIFOData, 0, &status);
            block.synchronize(&status);
            dacWrite_->fetchWithoutUpdate(status);
        });
    }
    dacWrite_->awaitDACWrites(status);
    clear(status);
}

// ---- For the timing engine

// A FIFO that is not full has room for one sample, and a store brings two. So where each update takes an odd
// number of samples, the FIFO asks for more no sooner than when it is below half full.
void tHSAODoubleWideFIFO::commitFIFO(tStatus2& status) {
    u32 request = nTranslators::kAOFIFOMode(record_->requestCondition, status);
    if (dmaChannel_ == kNoChannel && record_->padsOddScans == 0 && record_->channels.size() % 2 != 0)
        request = std::min(request, u32{kAORequestBelowHalf});
    maps_.chip->setField(kAOFIFORequest, request, &status);
    maps_.chip->setField(kAOFIFORepeats, record_->regeneratesFromFIFO, &status);
    routeRequests(status);
}

void tHSAODoubleWideFIFO::commitChannels(tStatus2& status) {
    paddedScan_.reset();
    if (record_->padsOddScans != 0)
        paddedScan_ = static_cast<u32>(record_->channels.size());
    listChannels(paddedScan_.has_value(), status);
}

}  // namespace nSylP100
