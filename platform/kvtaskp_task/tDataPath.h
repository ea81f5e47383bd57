#pragma once

#include "kvtaskp/scaling.h"

namespace nKvExpert200 {

class tTaskExperts;

// Where a task's samples of one direction pass, and how each channel's stand in the frames. One thread at a
// time moves samples through it.
class tDataPath {
  public:
    enum tDirection { kInput, kOutput };

    explicit tDataPath(tDirection direction) : direction_(direction) {}

    // Asks the experts, once after each compile. kStatusNotSupported unless they have exactly one stream of
    // the direction.
    void prepare(const tTaskExperts& experts, nKvDiag100::tStatus2& status);
    void forget() { isPrepared_ = false; }
    u32 getPrimitiveID() const { return primitiveID_; }
    u32 getFrameWidth() const { return frameWidth_; }

    // Room for so many frames. It allocates only for more than ever before.
    u8* getFrames(u32 count, nKvDiag100::tStatus2& status);
    // Between those frames and the values of all channels.
    void scaleInput(u32 count, f64* values, nKvDiag100::tStatus2& status) const;
    void scaleOutput(const f64* values, u32 count, nKvDiag100::tStatus2& status);

  private:
    void findStream(const tTaskExperts& experts, nKvDiag100::tStatus2& status);
    void findExpressions(const tTaskExperts& experts, nKvDiag100::tStatus2& status);

    const tDirection direction_;
    bool isPrepared_ = false;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
    u32 frameWidth_ = 0;
    std::vector<const nKvScale200::iInputExpression*> inputs_;  // by channel
    std::vector<const nKvScale200::iOutputExpression*> outputs_;
    std::vector<u8> frames_;
};

}  // namespace nKvExpert200
