/*
 * Works out from a board's descriptor which rates, scan counts and range a request may have.
 */
#include "acquisition/boardLimits.h"

#include <algorithm>

namespace nAcquisition {

tLimits getLimits(const nSylRLP100::tBoardDescriptor& board) {
    const nSylRLP100::tAIRecord& input = *board.aiRecord;
    const nSylRLP100::tAIConverterParameters& converter = *input.converter->parameters;
    const auto ranges = input.converter->frontEnd->ranges->supportedRanges;
    const bool has10V = std::ranges::count(ranges, &nSylRLP100::k10V) != 0;
    // A rate is the timebase over a divisor, so the least rate needs the greatest divisor that
    // both converter and timing take: of limits 1000 and 800, it is 800.
    return {.channels = input.channelCount,
            .minimumRate = board.timingRecord->rate /
                           std::min(converter.maximumDivisor, input.timing->sampleClockDivisor.maximum),
            .maximumRate = board.timingRecord->rate / converter.minimumDivisor,
            .minimumScans = input.timing->postTriggerCount.minimum,
            .maximumScans = input.timing->postTriggerCount.maximum - converter.scanCountOffset,
            .usualRange = has10V ? nSylRLP100::k10V : *ranges.front()};
}

}  // namespace nAcquisition
