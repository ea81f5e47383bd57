#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "kvhostp/tPlatformClock.h"
#include "simulation/blocks/tSettlingBit.h"
#include "simulation/registerKeys.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

// How images get into the two FPGAs of an older board, and which registers wait for one.
class tFPGALoader {
  public:
    enum tWindow : u32 { kNoWindow, kInputWindow, kOutputWindow };  // the second FPGA's program modes

    tFPGALoader(const tModelRecord& model, const tBoardTime& time)
        : model_(model), time_(time), isFirstReady_(time), isFirstComplete_(time), isSecondReady_(time) {}

    std::optional<u32> readLocal(u32 key) const;  // of the DMA chip
    bool writeLocal(u32 key, u32 value);
    bool showsPins() const { return local470_ == 0x373; }
    std::optional<u32> readPins(u32 key);
    bool writePins(u32 key, u32 value);
    std::optional<u32> read(u32 key);  // of the board
    bool write(u32 key, u32 value);
    void hold(u32 offset, bool on);

    void coldStart();
    bool answers(u32 offset) const;  // else the register reads all ones and takes no store
    std::vector<u8> getImage(u32 number) const {
        return number < imageCount_ ? images_[number] : std::vector<u8>();
    }

    // take(channel, data, bytes) answers the bytes that it gave. The result is the window that has got a new
    // image.
    bool isLoading() const { return isFirstLoading_ || (bit(secondControl_, 7) && secondChannel_); }
    tWindow takeImage(const std::function<u32(u32, u8*, u32)>& take);
    u64 getNextTake() const { return nextTake_ > time_.now ? nextTake_ : tPlatformClock::kNever; }

  private:
    static constexpr u32 kMostBytes = 4096;  // that it takes at once

    u32 drawPart();
    u64 drawNextTake();

    const tModelRecord& model_;
    const tBoardTime& time_;
    u32 localC0_ = 0x80, localC4_ = 0, localF4_ = 1, local470_ = 0;
    tSettlingBit isFirstReady_, isFirstComplete_, isSecondReady_;
    bool isFirstLoading_ = false, isImageNew_ = true;
    u32 secondControl_ = 0;
    std::optional<u32> secondChannel_;
    bool hasFirst_ = true, hasInputWindow_ = true, hasOutputWindow_ = true;
    // Their room outlasts a cold start, so that a board takes none of the memory that a test refuses its
    // host.
    std::vector<std::vector<u8>> images_;
    u32 imageCount_ = 0;
    u64 nextTake_ = 0;
};

}  // namespace nSimulation
