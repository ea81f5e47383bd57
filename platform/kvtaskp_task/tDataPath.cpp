#include "kvtaskp_task/tDataPath.h"

#include <algorithm>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp/tReport.h"
#include "kvtaskp/terminals.h"
#include "kvtaskp_task/tTaskExperts.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2;

void tDataPath::prepare(const tTaskExperts& experts, tStatus2& status) {
    if (isPrepared_ || status.code < 0)
        return;
    findStream(experts, status);
    if (!hasStream() || frameWidth_ > std::tuple_size_v<tPiece>)
        refuse(experts, status);
    findExpressions(experts, status);
    isPrepared_ = status.code >= 0;
}

// A provider may offer several terminals; its first one of this direction counts.
void tDataPath::findStream(const tTaskExperts& experts, tStatus2& status) {
    primitiveID_ = nKvRt100::kNoPrimitiveID;
    for (auto* const provider : experts.findOffers<nKvScale200::iTerminalProviderExpert>(status)) {
        tItemList<nKvScale200::tTerminal> terminals;
        u32 provided = 0;
        provider->addTerminals(terminals, provided, status);
        const auto terminal = std::ranges::find_if(terminals.items, [this](const auto& candidate) {
            const nKvScale200::iStreamFlavor* const flavor = candidate.getStreamFlavor();
            return flavor != nullptr && (flavor->isInput() != 0) == (direction_ == kInput);
        });
        if (terminal == terminals.items.end())
            continue;
        if (hasStream() && primitiveID_ != terminal->getPrimitiveID())
            return refuse(experts, status);
        primitiveID_ = terminal->getPrimitiveID();
        frameWidth_ = terminal->getRawDataWidth();
    }
}

void tDataPath::refuse(const tTaskExperts& experts, tStatus2& status) {
    tReport report;
    for (const auto& channel : experts.getChannels())
        report.channel(channel->getName());
    raise(status, kStatusNotSupported, report);
}

void tDataPath::findExpressions(const tTaskExperts& experts, tStatus2& status) {
    const auto& channels = experts.getChannels();
    if (!tryAllocate(&status.code, [&] {
            inputs_.assign(channels.size(), nullptr);
            outputs_.assign(channels.size(), nullptr);
        }))
        return;
    for (std::size_t index = 0; index < channels.size(); ++index) {
        u32 unused = 0;
        if (direction_ == kInput) {
            if (auto* input = queryTowardsParent<nKvScale200::iInputProviderExpert>(*channels[index], status))
                inputs_[index] = input->getScaledInputExpression(unused, status);
        } else if (auto* output =
                       queryTowardsParent<nKvScale200::iOutputProviderExpert>(*channels[index], status)) {
            outputs_[index] = output->getScaledOutputExpression(unused, status);
        }
    }
}

// Compares the two sizes of a frame: the stream moves as many bytes as its settings say, but the caller's
// buffer is as long as the experts say.
bool tDataPath::fits(nKvStream100::iStream* stream, tStatus2& status) const {
    if (stream == nullptr)
        raise(status, kStatusObjectMissing);
    else if (stream->getSampleSizeInBytes() != frameWidth_)
        raise(status, kStatusInconsistent);
    return status.code >= 0;
}

u32 tDataPath::getPieceLength() const {
    return static_cast<u32>(std::tuple_size_v<tPiece>) / std::max(frameWidth_, 1u);
}

// Calls move(first, length, timeout) until all has moved or a piece falls short. The pieces share the time.
template <class Move>
u32 tDataPath::moveInPieces(u32 count, u32 timeout, const tStatus2& status, Move move) const {
    constexpr u64 kMillisecond = 1'000'000;
    const u32 most = getPieceLength();
    if (count <= most)
        return move(0, count, timeout);
    const u64 begin = tPlatformClock::now();
    u32 done = 0;
    for (bool isWhole = true; isWhole && done < count && status.code >= 0;) {
        const u64 spent = timeout == kWaitForever ? 0 : (tPlatformClock::now() - begin) / kMillisecond;
        const u32 length = std::min(count - done, most);
        const u32 moved = move(done, length, timeout - static_cast<u32>(std::min<u64>(spent, timeout)));
        done += moved;
        isWhole = moved == length;
    }
    return done;
}

// A stream answers a call as a whole, so it gets a single call wherever the frames fit into the memory for
// the values.
u32 tDataPath::read(nKvStream100::iInputStream& stream, f64* values, u32 count, u32 timeout,
                    tStatus2& status) const {
    alignas(f64) tPiece piece;
    const auto readAtOnce = [&](std::size_t first, u32 length, u32 left) {
        f64* const place = values + first * inputs_.size();
        u8* const frames = length <= getPieceLength() ? piece.data() : reinterpret_cast<u8*>(place);
        const u32 moved = stream.read(length, left, frames, nullptr, nullptr, status);
        tStatus2 scaling;  // the samples that came before an error of the stream count
        scaleInput(frames, moved, piece, place, scaling);
        status.mergeStatus(scaling);
        return scaling.code >= 0 ? moved : 0;
    };
    const bool hasRoom = frameWidth_ <= inputs_.size() * sizeof(f64);
    return hasRoom ? readAtOnce(0, count, timeout) : moveInPieces(count, timeout, status, readAtOnce);
}

// Scales the last piece first, so that no value overwrites a frame that still waits.
void tDataPath::scaleInput(const u8* frames, u32 count, tPiece& piece, f64* values, tStatus2& status) const {
    while (count != 0 && status.code >= 0) {
        const u32 length = std::min(count, getPieceLength());
        count -= length;
        if (frames != piece.data())
            std::copy_n(frames + std::size_t{count} * frameWidth_, length * frameWidth_, piece.data());
        nKvScale200::evaluateFrames(inputs_, {piece.data(), frameWidth_, length},
                                    values + count * inputs_.size(), status);
    }
}

// One refused value leaves all unwritten, so a call of several pieces is first scaled on trial.
u32 tDataPath::write(const tTaskExperts& experts, nKvStream100::iOutputStream& stream, const f64* values,
                     u32 count, u32 timeout, tStatus2& status) const {
    alignas(f64) tPiece piece;
    const auto scale = [&](std::size_t first, u32 length) {
        const std::size_t refusing = nKvScale200::evaluateFrames(outputs_, values + first * outputs_.size(),
                                                                 {piece.data(), frameWidth_, length}, status);
        if (status.code < 0)
            nameChannel(experts.getChannels()[refusing]->getName(), status);
        return status.code >= 0;
    };
    if (count > getPieceLength())
        moveInPieces(count, kWaitForever, status,
                     [&](u32 first, u32 length, u32) { return scale(first, length) ? length : 0; });
    return moveInPieces(count, timeout, status, [&](u32 first, u32 length, u32 left) {
        if (!scale(first, length))
            return 0u;
        return first == 0 ? stream.write(length, left, piece.data(), 0, status)
                          : stream.continueWrite(length, left, piece.data(), status);
    });
}

}  // namespace nKvExpert200
