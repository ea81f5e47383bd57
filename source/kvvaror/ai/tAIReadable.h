#pragma once

#include "kvbufp/serial.h"
#include "kvvarop/ai/tBaseAIDeviceFIFO.h"

namespace nSylR100 {

// The samples of a FIFO as a stream of bytes. It reads whole samples only, into a buffer that is aligned for
// them.
class tAIReadable final : public nKvSerial100::iReadable<u8> {
  public:
    nSylP100::tBaseAIDeviceFIFO* fifo = nullptr;

    u32 read(u8* target, u32 count, nKvDiag100::tStatus2& status) override;
    u32 getReadableCount(nKvDiag100::tStatus2& status) override;
};

// Stands for a FIFO that only DMA empties: there is nothing to read.
class tDummyReadable final : public nKvSerial100::iReadable<u8> {
  public:
    u32 read(u8*, u32, nKvDiag100::tStatus2&) override { return 0; }
};

}  // namespace nSylR100
