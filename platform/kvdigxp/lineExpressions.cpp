#include "kvdigxp/lineExpressions.h"

#include <algorithm>
#include <bit>
#include <climits>

#include "kvtaskp/tReport.h"

namespace nKvDigX100 {

void tLinePlaces::locate(const std::vector<tDigLine>& lines, const tLineTree& tree, tStatus2& status) {
    if (lines.empty() || lines.size() > kMostLinesOfAPort)
        raise(status, kStatusInconsistent);
    tryAllocate(&status.code, [&] {
        runs_.clear();
        largest_ = ~0u >> (kMostLinesOfAPort - lines.size());
        for (u32 index = 0; index < lines.size(); ++index) {
            const auto position = static_cast<u32>(tree.findSubdevice(lines[index].port) - tree.begin());
            const u32 place = kMostLinesOfAPort * position + lines[index].line;
            const u32 byte = place / CHAR_BIT, bit = place % CHAR_BIT;
            tRun* const last = runs_.empty() ? nullptr : &runs_.back();
            if (last != nullptr && last->byte == byte &&
                last->firstBitInByte + std::popcount(last->mask) == bit)
                last->mask = last->mask << 1 | 1;
            else
                runs_.push_back({byte, bit, index, 1});
        }
    });
}

bool tLinePlaces::fitInto(u32 frameWidth, tStatus2& status) const {
    if (runs_.empty() || std::ranges::any_of(runs_, [=](const tRun& run) { return run.byte >= frameWidth; }))
        raise(status, kStatusInconsistent);
    return status.code >= 0;
}

void tLineInputExpression::evaluateBlock(nKvScale200::tFrames<const u8> frames, f64* values, u32 stride,
                                         tStatus2& status) const {
    if (!places_.fitInto(frames.width, status))
        return;
    for (const tLinePlaces::tRun run : places_.getRuns()) {
        const u8* const bytes = frames.first + run.byte;
        const auto pick = [&](std::size_t index) {
            return u32{bytes[index * frames.width]} >> run.firstBitInByte & run.mask;
        };
        if (run.firstBitInValue == 0)
            for (std::size_t index = 0; index < frames.count; ++index)
                values[index * stride] = pick(index);
        else
            for (std::size_t index = 0; index < frames.count; ++index)
                values[index * stride] += pick(index) << run.firstBitInValue;
    }
}

void tLineOutputExpression::evaluateBlock(f64* values, nKvScale200::tFrames<u8> frames,
                                          tStatus2& status) const {
    using enum nKvDiag100::tItemNumber;
    if (!places_.fitInto(frames.width, status))
        return;
    const f64 largest = places_.getLargestValue();
    for (const f64 value : std::span(values, frames.count)) {
        if (!(0 <= value && value <= largest && value == static_cast<u32>(value)))
            return raise(status, kStatusValueOutOfRange,
                         nKvExpert200::tReport()
                             .add(kItemRequestedValue, value)
                             .add(kItemMaximum, largest)
                             .add(kItemMinimum, 0.0));
    }
    for (const tLinePlaces::tRun run : places_.getRuns()) {
        for (std::size_t index = 0; index < frames.count; ++index) {
            u8& byte = frames.first[index * frames.width + run.byte];
            const u32 levels = static_cast<u32>(values[index]) >> run.firstBitInValue & run.mask;
            byte = static_cast<u8>((byte & ~(run.mask << run.firstBitInByte)) | levels << run.firstBitInByte);
        }
    }
}

}  // namespace nKvDigX100
