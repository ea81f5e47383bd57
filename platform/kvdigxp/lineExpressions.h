#pragma once

#include "kvdigxp/tLineTree.h"
#include "kvtaskp/scaling.h"

// The value of a channel is the number whose bit i is the level of its line i.
namespace nKvDigX100 {

// Where a channel's lines stand in a frame: line n of the port at position p is bit 32 p + n.
class tLinePlaces {
  public:
    void locate(const std::vector<tDigLine>& lines, const tLineTree& tree, tStatus2& status);

    // Lines that are neighbours in the channel's value and also in one byte of the frame. They are moved
    // together.
    struct tRun {
        u32 byte, firstBitInByte, firstBitInValue, mask;
    };
    const std::vector<tRun>& getRuns() const { return runs_; }
    u32 getLargestValue() const { return largest_; }
    bool fitInto(u32 frameWidth, tStatus2& status) const;  // else kStatusInconsistent

  private:
    std::vector<tRun> runs_;
    u32 largest_ = 0;
};

class tLineInputExpression final : public nKvScale200::tInputBlockExpression {
  public:
    explicit tLineInputExpression(const tLinePlaces& places) : places_(places) {}
    void evaluateBlock(nKvScale200::tFrames<const u8> frames, f64* values, u32 stride,
                       tStatus2& status) const override;

  private:
    const tLinePlaces& places_;
};

// Leaves the other bits of a frame alone. Anything but a whole number that the lines can hold is
// kStatusValueOutOfRange.
class tLineOutputExpression final : public nKvScale200::tOutputBlockExpression {
  public:
    explicit tLineOutputExpression(const tLinePlaces& places) : places_(places) {}
    void evaluateBlock(f64* values, nKvScale200::tFrames<u8> frames, tStatus2& status) const override;

  private:
    const tLinePlaces& places_;
};

}  // namespace nKvDigX100
