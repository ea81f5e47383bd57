#pragma once

#include <array>

#include "kvtaskp/scaling.h"
#include "kvtaskp/streams.h"

namespace nKvExpert200 {

class tTaskExperts;

// Where a task's samples of one direction pass, and how each channel's stand in the frames. Several threads
// may move samples through it at once.
class tDataPath {
  public:
    enum tDirection { kInput, kOutput };

    explicit tDataPath(tDirection direction) : direction_(direction) {}

    // Asks the experts, once after each compile. kStatusNotSupported unless they have exactly one stream of
    // the direction.
    void prepare(const tTaskExperts& experts, nKvDiag100::tStatus2& status);
    void forget() { isPrepared_ = false; }
    // Only finds out whether there is a stream of the direction; several are refused.
    void findStream(const tTaskExperts& experts, nKvDiag100::tStatus2& status);
    bool hasStream() const { return primitiveID_ != nKvRt100::kNoPrimitiveID; }
    u32 getPrimitiveID() const { return primitiveID_; }

    // Whether the stream is there and moves frames of the size that the experts have told.
    bool fits(nKvStream100::iStream* stream, nKvDiag100::tStatus2& status) const;
    // The values of all channels are scaled a piece at a time, so that no length of a call needs more memory.
    u32 read(nKvStream100::iInputStream& stream, f64* values, u32 count, u32 timeout,
             nKvDiag100::tStatus2& status) const;
    u32 write(const tTaskExperts& experts, nKvStream100::iOutputStream& stream, const f64* values, u32 count,
              u32 timeout, nKvDiag100::tStatus2& status) const;

  private:
    // The memory for frames on their way. It stands on the stack of the call, so that calls at the same time
    // do not share it and none has to allocate.
    using tPiece = std::array<u8, 32 * 1024>;

    // Raises kStatusNotSupported and names the task's channels.
    static void refuse(const tTaskExperts& experts, nKvDiag100::tStatus2& status);
    void findExpressions(const tTaskExperts& experts, nKvDiag100::tStatus2& status);
    u32 getPieceLength() const;  // in frames
    void scaleInput(const u8* frames, u32 count, tPiece& piece, f64* values,
                    nKvDiag100::tStatus2& status) const;
    template <class Move>
    u32 moveInPieces(u32 count, u32 timeout, const nKvDiag100::tStatus2& status, Move move) const;

    const tDirection direction_;
    bool isPrepared_ = false;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
    u32 frameWidth_ = 0;
    std::vector<const nKvScale200::iInputExpression*> inputs_;  // by channel
    std::vector<const nKvScale200::iOutputExpression*> outputs_;
};

}  // namespace nKvExpert200
