/*
 * Computes the voltages of a ramp for each output and checks a board's recorded updates against
 * the same ramp. Both take their values from getCode, so what is written and what is expected
 * agree.
 */
#include "support/waveforms.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace nTest {

tWaveform::tWaveform(const nSylRLP100::tBoardDescriptor& board, std::vector<u32> outputs)
    : codesPerVolt((1 << board.aoRecord->resolution) / (board.qrtRecord != nullptr ? 20.0 : 20.2)),
      outputs(std::move(outputs)) {}

// Values are interleaved by update in the order of the channels: outputs {1, 0} begin with the
// voltages of codes -1300 and -2000.
std::vector<f64> tWaveform::getVolts(u64 first, u32 count) const {
    std::vector<f64> volts;
    volts.reserve(count * outputs.size());
    for (u64 update = first; update < first + count; ++update)
        for (const u32 output : outputs)
            volts.push_back(getCode(update, output) / codesPerVolt);
    return volts;
}

// Expects the outputs of one update in ascending order, whatever the order of the channels, and
// needs at least one output.
std::vector<u64> tWaveform::check(std::span<const nSimulation::tUpdate> updates, u64 period) const {
    std::vector<u32> ascending = outputs;
    std::ranges::sort(ascending);
    std::vector<u64> times;
    for (std::size_t index = 0; index < updates.size(); ++index) {
        const u64 update = index / ascending.size();
        const u32 output = ascending[index % ascending.size()];
        // The first output of a group sets the time that the others must share.
        if (update == times.size())
            times.push_back(updates[index].time);
        const auto [time, channel, code] = updates[index];
        if (channel != output || code != getCode(update % period, output) || time != times.back()) {
            ADD_FAILURE() << "update " << update << " has code " << code << " on ao" << channel << ", not "
                          << getCode(update % period, output) << " on ao" << output << " with the others";
            // After one wrong update the following ones would mostly fail as well, so the first is
            // the only one reported.
            break;
        }
    }
    // The last update must be complete, with a value for each output.
    EXPECT_EQ(updates.size() % ascending.size(), 0u);
    return times;
}

}  // namespace nTest
