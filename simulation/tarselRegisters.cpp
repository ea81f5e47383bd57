/*
 * Decides by a search through a constant table whether the board takes an access that no block
 * acts on. A row has to match in width and direction as well as in offset, so a register may be
 * accepted for writing and refused for reading. A row can stand for a run of evenly spaced
 * registers. The order of the rows has no effect on the answer.
 */
#include "simulation/tarselRegisters.h"

namespace nSimulation {
namespace {

enum tDirection { kWrite, kRead };

// The width is in bits. One offset can need several rows: 0x110 is listed for reads of 32 and of
// 16 bits, and 0x10C for reading and for writing.
struct tRow {
    u32 offset, width;
    tDirection direction;
    // The defaults describe a single register. A count of 4 with a step of 2 at 0x1B0 covers
    // 0x1B0, 0x1B2, 0x1B4 and 0x1B6. A larger count needs a step, or the row would only repeat its
    // first offset.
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

    // References: a test looks at them in the log.
    {0x048, 16, kWrite, 5, 2}, {0x700, 32, kWrite, 10, 4},

    // Analog output.
    {0x0C0, 32, kWrite, 16, 4}, {0x0C2, 8, kWrite, 16, 4}, {0x0C3, 8, kWrite, 4, 4}, {0x264, 8, kWrite, 4, 1},
    {0x0A3, 8, kWrite},  {0x0A4, 32, kWrite}, {0x1A8, 16, kWrite}, {0x009, 8, kWrite},  {0x184, 16, kWrite},
    {0x14C, 16, kWrite}, {0x14E, 16, kWrite}, {0x1AC, 16, kWrite}, {0x18C, 16, kWrite}, {0x19C, 16, kWrite},
    {0x186, 16, kWrite}, {0x150, 32, kWrite}, {0x154, 32, kWrite}, {0x160, 32, kWrite}, {0x158, 32, kWrite},
    {0x112, 16, kWrite}, {0x10A, 16, kWrite},
    {0x10C, 16, kRead},  {0x124, 32, kRead},  {0x128, 32, kRead},  {0x13A, 16, kRead},

    // Interrupts of blocks to come.
    {0x088, 8, kRead},   {0x088, 8, kWrite},  {0x0A0, 8, kWrite},  {0x0A1, 8, kRead},   {0x0A1, 8, kWrite},

    // Correlated digital I/O, static port lines, change detection.
    {0x220, 32, kRead},  {0x220, 32, kWrite}, {0x224, 32, kRead},  {0x224, 32, kWrite},
    {0x228, 32, kWrite}, {0x22C, 32, kWrite}, {0x007, 8, kWrite},
    {0x024, 32, kRead},  {0x024, 32, kWrite}, {0x028, 32, kWrite}, {0x230, 32, kWrite}, {0x234, 32, kWrite},
    {0x240, 32, kRead},  {0x240, 32, kWrite}, {0x244, 32, kRead},  {0x244, 32, kWrite},
    {0x248, 32, kWrite}, {0x24C, 32, kWrite}, {0x250, 32, kWrite}, {0x254, 32, kWrite},

    // Counters and frequency output.
    {0x10C, 16, kWrite}, {0x10E, 16, kWrite}, {0x134, 16, kWrite}, {0x136, 16, kWrite},
    {0x148, 16, kWrite}, {0x14A, 16, kWrite}, {0x138, 32, kWrite, 4, 4},
    {0x110, 32, kRead},  {0x114, 32, kRead},  {0x1B8, 16, kWrite}, {0x1BA, 16, kWrite},
    {0x1B8, 16, kRead},  {0x1BA, 16, kRead},  {0x00B, 8, kWrite},  {0x170, 16, kWrite},
    {0x108, 16, kRead},  {0x112, 16, kRead},  {0x116, 16, kRead, 5, 2}, {0x110, 16, kRead}, {0x114, 16, kRead},
    {0x118, 32, kRead},  {0x11C, 32, kRead},

    // Filters, PLL, chassis link.
    {0x0B0, 32, kWrite}, {0x0B4, 32, kWrite}, {0x1C4, 16, kWrite}, {0x1C6, 16, kWrite}, {0x1C8, 16, kRead},
    {0x013, 8, kWrite},  {0x011, 8, kWrite},  {0x015, 8, kWrite},  {0x21C, 8, kWrite},
    {0x009, 8, kRead},   {0x007, 8, kRead},
};
// clang-format on

}  // namespace

// An 8-bit write to 0x0C6 is accepted by the row at 0x0C2 with step 4, at i = 1. An 8-bit write to
// 0x0C4 falls between the steps and is refused.
bool isAcceptedByTarsel(u32 offset, u32 width, bool isWrite) {
    for (const tRow& row : kRows) {
        if (row.width != width || (row.direction == kWrite) != isWrite)
            continue;
        for (u32 i = 0; i < row.count; ++i) {
            // Only the start of a register matches, so a 16-bit write to 0x15E does not count as
            // the upper half of the 32-bit one at 0x15C.
            if (row.offset + i * row.step == offset)
                return true;
        }
    }
    return false;
}

}  // namespace nSimulation
