#pragma once

#include <span>
#include <vector>

#include "kvvarorlp/boards/boardDescriptor.h"
#include "simulation/tBoard.h"

namespace nTest {

// A ramp for each output, in codes that every DAC has: whatever is lost, doubled or swapped shows in it.
class tWaveform {
  public:
    // The outputs stand in the order of the task's channels.
    tWaveform(const nSylRLP100::tBoardDescriptor& board, std::vector<u32> outputs);

    static i32 getCode(u64 update, u32 output) {
        return static_cast<i32>((update + 700 * output) % 4001) - 2000;
    }
    std::vector<f64> getVolts(u64 first, u32 count) const;
    // When each update came; the values begin anew after `period`. The test fails at a wrong one.
    std::vector<u64> check(std::span<const nSimulation::tUpdate> updates, u64 period = ~u64{0}) const;

    const f64 codesPerVolt;  // of a board without errors
    std::vector<u32> outputs;
};

}  // namespace nTest
