#include "simulation/blocks/idleRegisters.h"

namespace nSimulation {
namespace {

enum tDirection { kWrite, kRead };

struct tRow {
    u32 offset, width;
    tDirection direction;
    u32 count = 1, step = 0;
};

// clang-format off
constexpr tRow kRows[] = {
    // Stored without effect.
    {0x15C, 32, kWrite}, {0x164, 32, kWrite}, {0x12C, 32, kWrite}, {0x130, 32, kWrite}, {0x218, 32, kWrite},
    {0x40C, 32, kWrite}, {0x41C, 32, kWrite}, {0x448, 32, kWrite}, {0x464, 32, kWrite},
    {0x05E, 16, kWrite}, {0x19A, 16, kWrite}, {0x1A4, 16, kWrite}, {0x1A6, 16, kWrite},
    {0x188, 16, kWrite}, {0x18A, 16, kWrite}, {0x1B0, 16, kWrite, 4, 2}, {0x1C0, 16, kWrite, 2, 2},
    {0x00F, 8, kWrite},  {0x064, 8, kWrite},  {0x0BC, 8, kWrite},
    {0x261, 8, kWrite, 3, 1}, {0x269, 8, kWrite, 3, 1},

    // The chassis link's data and lines; the lines of correlated input, which takes all.
    {0x011, 8, kWrite},  {0x015, 8, kWrite},  {0x21C, 8, kWrite},  {0x230, 32, kWrite},

    // References: a test looks at them in the log.
    {0x048, 16, kWrite, 5, 2}, {0x700, 32, kWrite, 10, 4},

    // Read without effect.
    {0x108, 16, kRead},  {0x112, 16, kRead},  {0x116, 16, kRead, 5, 2}, {0x110, 16, kRead},  {0x114, 16, kRead},
    {0x118, 32, kRead},  {0x11C, 32, kRead},
};
// clang-format on

}  // namespace

bool isIdleRegister(u32 offset, u32 width, bool isWrite) {
    for (const tRow& row : kRows) {
        if (row.width != width || (row.direction == kWrite) != isWrite)
            continue;
        for (u32 i = 0; i < row.count; ++i) {
            if (row.offset + i * row.step == offset)
                return true;
        }
    }
    return false;
}

}  // namespace nSimulation
