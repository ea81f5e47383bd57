#pragma once

#include <optional>

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// Where a FIFO's select code leads; nothing: no channel.
std::optional<u32> findDMAChannel(u32 selectCode);
std::optional<u32> findOlderDMAChannel(u32 selectCode);  // one bit for each channel

// The board's own block of one DMA channel: writes single samples along a chain of links in memory.
class tDMAChannelBlock {
  public:
    using tMemory = u8* (*)(u32 address, u32 bytes);

    explicit tDMAChannelBlock(tMemory memory) : memory_(memory) {}

    std::optional<u32> read(u32 key);  // offset in the block
    bool write(u32 key, u32 value);

    bool isRunning() const { return isRunning_; }
    bool isLineUp() const { return isInterruptOn_ && isLinkDone_; }
    bool put(u16 sample);  // false: the ring has no room

  private:
    void command(u32 value);
    void beginLink(u32 link);

    tMemory memory_;
    u32 control_ = 0, firstLink_ = 0, lastAddress_ = 0;
    u32 kept_[4] = {};  // 0x0C, 0x14, 0x18, 0x1C
    u32 address_ = 0, bytesLeft_ = 0, nextLink_ = 0;
    bool isRunning_ = false;
    bool isAtEnd_ = false;  // the last address that may be written is written
    bool isLinkDone_ = false, hasOverrun_ = false, isInterruptOn_ = false;
};

}  // namespace nSimulation
