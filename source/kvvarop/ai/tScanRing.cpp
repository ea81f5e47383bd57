#include "kvvarop/ai/tScanRing.h"

#include <algorithm>

#include "kvhostp/volatileAccess.h"

namespace nSylP100 {

void tScanRing::allocate(u32 scanCount, u32 samplesPerScan, i32* code) {
    constexpr u32 kFlags = 40, kAlignment = 8, kSpare = 3;
    constexpr u8 kUnwritten = 0xAA;
    scanCount_ = scanCount;
    scanBytes_ = samplesPerScan * sizeof(u16);
    const u32 ringBytes = scanCount * scanBytes_;
    data_.allocate(sizeof(tHeader) + ringBytes + kSpare, kFlags, kAlignment, code);
    chain_.allocate(scanCount * sizeof(tLink), kFlags, kAlignment, code);
    if (hasFailed(code))
        return;
    getHeader() = {.scanCount = scanCount, .samplesPerScan = samplesPerScan};
    std::fill_n(static_cast<u8*>(data_.getPointer()) + sizeof(tHeader), ringBytes, kUnwritten);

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

void tScanRing::copyScan(u32 scan, u16* destination) const {
    const auto source =
        reinterpret_cast<std::uintptr_t>(data_.getPointer()) + sizeof(tHeader) + scan * scanBytes_;
    for (u32 offset = 0; offset < scanBytes_; offset += sizeof(u16))
        *destination++ = volatileRead16(source + offset);
}

}  // namespace nSylP100
