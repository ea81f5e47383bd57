#include "kvvarop/ai/taps/tScanRing.h"

#include <algorithm>

#include "kvhostp/volatileAccess.h"

namespace nSylP100 {

namespace {
constexpr u16 kUnwrittenSample = 0xAAAA;
}

void tScanRing::allocate(u32 scanCount, u32 samplesPerScan, i32* code) {
    constexpr u32 kFlags = 40, kAlignment = 8, kSpare = 3;
    scanCount_ = scanCount;
    scanBytes_ = samplesPerScan * sizeof(u16);
    const u32 ringBytes = scanCount * scanBytes_;
    data_.allocate(sizeof(tHeader) + ringBytes + kSpare, kFlags, kAlignment, code);
    chain_.allocate(scanCount * sizeof(tLink), kFlags, kAlignment, code);
    if (hasFailed(code))
        return;
    getHeader() = {.scanCount = scanCount, .samplesPerScan = samplesPerScan};
    std::fill_n(reinterpret_cast<u16*>(getSample(0)), scanCount * samplesPerScan, kUnwrittenSample);

    start_ = data_.getPhysicalAddress(sizeof(tHeader));
    auto* const links = static_cast<tLink*>(chain_.getPointer());
    for (u32 scan = 0; scan < scanCount; ++scan)
        links[scan] = {scanBytes_, getAddress(scan),
                       chain_.getPhysicalAddress(getNext(scan) * static_cast<u32>(sizeof(tLink)))};
}

void tScanRing::begin() {
    tHeader& header = getHeader();
    header.exemptReadsDone = 0;
    std::atomic_ref(header.endCode).store(0);
    std::atomic_ref(header.hasEnded).store(0);
}

void tScanRing::end(i32 code) {
    std::atomic_ref(getHeader().endCode).store(code);
    std::atomic_ref(getHeader().hasEnded).store(1);
}

bool tScanRing::hasEnded(i32& code) {
    if (std::atomic_ref(getHeader().hasEnded).load() == 0)
        return false;
    code = std::atomic_ref(getHeader().endCode).load();
    return true;
}

std::uintptr_t tScanRing::getSample(u32 scan, u32 offset) const {
    return reinterpret_cast<std::uintptr_t>(data_.getPointer()) + sizeof(tHeader) + scan * scanBytes_ +
           offset;
}

void tScanRing::copyScan(u32 scan, u16* destination) const {
    const std::uintptr_t source = getSample(scan);
    for (u32 offset = 0; offset < scanBytes_; offset += sizeof(u16))
        *destination++ = volatileRead16(source + offset);
}

void tScanRing::mark(u32 scan) {
    volatileWrite16(getSample(scan), kUnwrittenSample);
    volatileWrite16(getSample(scan, scanBytes_ - sizeof(u16)), kUnwrittenSample);
}

void tScanRing::markAll() {
    for (u32 scan = 0; scan < scanCount_; ++scan)
        mark(scan);
}

bool tScanRing::hasBegun(u32 scan) const {
    return volatileRead16(getSample(scan)) != kUnwrittenSample;
}

bool tScanRing::isWhole(u32 scan) const {
    return volatileRead16(getSample(scan, scanBytes_ - sizeof(u16))) != kUnwrittenSample;
}

}  // namespace nSylP100
