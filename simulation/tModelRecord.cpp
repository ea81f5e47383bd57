/*
 * Holds the fixed properties of each model in one table and finds the row for a model. Other code
 * sizes its FIFOs, scales its codes and picks its variant by these rows, so a changed number
 * changes the behaviour of the simulated board.
 */
#include "simulation/tModelRecord.h"

#include <algorithm>

namespace nSimulation {

// Every tModel passed in needs a row: without one the search returns the end of the table, which
// must not be dereferenced. The table is static because callers keep the reference; a local one
// would be gone on return.
const tModelRecord& getModel(tModel model) {
    using enum tModel;
    using enum tVariant;
    // 2^20, so 16 * kMi is 16777216. The columns fill tModelRecord by position, so their order has
    // to match its fields.
    constexpr u32 kMi = 1 << 20;
    // clang-format off
    static constexpr tModelRecord kModels[] = {
        //                        input                       output             port        trigger
        // model variant          n  bits ticks lag FIFO      n  bits FIFO       n  FIFO     bits
        {kR740, kLegacy,          4, 12,  4,    3,  4096,     2, 16,  2048,      8, 0,       8 },
        {kR741, kLegacy,          2, 12,  4,    3,  4096,     2, 16,  2048,      8, 0,       8 },
        {kR745, kLegacyWithFPGA,  4, 12,  2,    2,  16 * kMi, 2, 12,  32 * kMi,  8, 2044,    8 },
        {kR750, kLegacyWithFPGA,  4, 16,  25,   0,  16 * kMi, 2, 16,  32 * kMi,  8, 2044,    12},
        {kR752, kWithFPGA,        4, 16,  40,   0,  8 * kMi,  0, 16,  0,         8, 2044,    8 },
        {kR753, kWithFPGA,        8, 16,  40,   0,  16 * kMi, 0, 16,  0,         8, 2044,    8 },
        {kR762, kWithFPGA,        4, 14,  8,    0,  8 * kMi,  0, 16,  0,         8, 2044,    8 },
        {kR763, kWithFPGA,        8, 14,  8,    0,  16 * kMi, 0, 16,  0,         8, 2044,    8 },
        {kR773, kWithoutFPGA,     8, 16,  80,   0,  1020,     0, 16,  0,         8, 0,       0 },
        {kR784, kIsolatedTarsel,  4, 16,  80,   0,  4095,     4, 16,  8191,      0, 2047,    0 },
        {kR754, kTarsel,          4, 16,  5,    0,  8191,     2, 16,  8191,      8, 2047,    10},
    };
    // clang-format on
    return *std::ranges::find(kModels, model, &tModelRecord::model);
}

}  // namespace nSimulation
