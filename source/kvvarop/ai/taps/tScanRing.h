#pragma once

#include <atomic>

#include "kvhostp/tMemBlockReferenceBase.h"

namespace nSylP100 {

// The memory in which a DMA channel leaves scans for a reader: a header, a ring of 16-bit samples behind it,
// and a chain of links, one for each scan of the ring. Scans are counted from the start of the ring.
class tScanRing {
  public:
    struct tHeader {
        u32 hasEnded = 1;
        i32 endCode = 0;  // the status code with which the run has ended
        u32 newestOnly = 0;
        u32 waitsForInterrupt = 0;
        u32 yields = 0;
        u32 checksLateness = 0;
        u32 exemptReads = 0;
        u32 exemptReadsDone = 0;
        u32 latenessIsWarning = 0;
        u32 scanCount = 0;
        u32 samplesPerScan = 0;
    };
    static_assert(sizeof(tHeader) == 44);

    void allocate(u32 scanCount, u32 samplesPerScan, i32* code);
    tHeader& getHeader() { return *static_cast<tHeader*>(data_.getPointer()); }

    // Each read after the end answers the same code.
    void begin();
    void end(i32 code);
    bool hasEnded(i32& code);

    u32 getNext(u32 scan) const { return scan + 1 < scanCount_ ? scan + 1 : 0; }
    u32 getPrevious(u32 scan) const { return (scan > 0 ? scan : scanCount_) - 1; }
    // The number of scans from one place to another; a whole round when both are the same.
    u32 getDistance(u32 from, u32 to) const { return to > from ? to - from : to + scanCount_ - from; }
    void copyScan(u32 scan, u16* destination) const;

    // For a reader that does not ask where the channel stands: a code that no sample has marks both ends of
    // the scans that have not come yet.
    void mark(u32 scan);
    void markAll();
    bool hasBegun(u32 scan) const;
    bool isWhole(u32 scan) const;

    // Addresses in the ring, as the DMA channel counts them.
    u32 getChainAddress() const { return chain_.getPhysicalAddress(0); }
    u32 getAddress(u32 scan) const { return start_ + scan * scanBytes_; }
    u32 getLastAddress(u32 scan) const { return getAddress(scan) + scanBytes_ - sizeof(u16); }
    // Before the first transfer and behind the last link the channel's address lies outside the ring, and
    // stands for its start.
    u32 placeInRing(u32 address) const {
        return address - start_ < scanCount_ * scanBytes_ ? address : start_;
    }
    u32 findScan(u32 address) const { return (placeInRing(address) - start_) / scanBytes_; }

  private:
    struct tLink {
        u32 bytes, address, next;
    };

    std::uintptr_t getSample(u32 scan, u32 offset = 0) const;

    tMemBlockReferenceBase data_;
    tMemBlockReferenceBase chain_;
    u32 scanCount_ = 0;
    u32 scanBytes_ = 0;
    u32 start_ = 0;
};

}  // namespace nSylP100
