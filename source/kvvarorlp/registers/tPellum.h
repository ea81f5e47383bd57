/*
 * Builds three register maps, for an input FIFO, an output FIFO and memory detection. For each, a
 * constexpr table ties register IDs to offsets, widths, access kinds and reset behaviour,
 * expandRows turns the table into the array that a chip struct hands to tRegisterMap, and the
 * field constants name the bits inside the registers. A position that can be both set and read has
 * two IDs at one offset. The using enum declarations put the IDs straight into nQRT, which the
 * other older-board headers fill as well, so an ID name used here must not be used there.
 */
#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvvarorlp/statusHelpers.h"

// The FIFOs in the second FPGA of the older boards, and what tells the size of its memory. Each map finds its
// window through the device tree.
namespace nSylRLP100::nQRT {

using nKvChip100::operator+;

// clang-format off
enum class tPellumInputID : u16 {
    kInputUnused0,                 // 0
    kInputStatus,                  // 1
    kInputControl,                 // 2
    kInputData,                    // 3
    // Shares offset 0x10 with kInputReadPosition: one ID is for writing, the other for reading. A
    // FIFO moves its positions by itself, so a remembered copy of the last write would not tell
    // where it stands now.
    kSetInputReadPosition,         // 4
    kInputReadPosition,            // 5
    kSetInputPending,              // 6
    kInputPending,                 // 7
    kSetInputWritePosition,        // 8
    kInputWritePosition,           // 9
    kInputSize,                    // 10
    kInputLevel,                   // 11
    kInputLastByte,                // 12
    kInputUnused13, kInputUnused14, // 13, 14
};
using enum tPellumInputID;
// The last ID plus one, 14 + 1. A new ID needs a row in the table and a new count here, or enum
// and table no longer agree.
constexpr u32 kPellumInputCount = 15;

enum class tPellumOutputID : u16 {
    kOutputUnused0,                // 0
    kOutputStatus,                 // 1
    kOutputControl,                // 2
    kOutputData,                   // 3
    kSetOutputReadPosition,        // 4
    kOutputReadPosition,           // 5
    kOutputReadLimit,              // 6
    kSetOutputWritePosition,       // 7
    kOutputWritePosition,          // 8
    kOutputWriteLimit,             // 9
    kOutputRequestLevel,           // 10
    kOutputTotalLow, kOutputTotalHigh, // 11, 12
};
using enum tPellumOutputID;
constexpr u32 kPellumOutputCount = 13;

enum class tPellumMemDetectID : u16 {
    kMemDetectUnused0,             // 0
    kDetectedMemory,               // 1
};
using enum tPellumMemDetectID;
constexpr u32 kPellumMemDetectCount = 2;

constexpr auto kPellumInputRegisters = [] {
    using enum tAccess;
    using enum tReset;
    // The keep mask of kInputControl, 0xFFFFF3FF, leaves out bits 10 and 11. Bit 11 is
    // kResetInput, a command that must not go out again when another field of the register is
    // changed. Unused IDs have rows too, without an offset, so that all 15 IDs are covered.
    constexpr tRegisterRow<tPellumInputID> kRows[] = {
        // register               offset     bits access      keep        group reset
        {kInputUnused0,           kNoOffset, 32,  kNeverRead, kKeepAll,   0,    kClear},
        {kInputStatus,            0x04,      32,  kRead,      kKeepAll,   0,    kClear},
        {kInputControl,           0x08,      32,  kWrite,     0xFFFFF3FF, 0,    kStore},
        {kInputData,              0x0C,      32,  kRead,      kKeepAll,   0,    kClear},
        {kSetInputReadPosition,   0x10,      32,  kDirect},
        {kInputReadPosition,      0x10,      32,  kRead,      kKeepAll,   0,    kClear},
        {kSetInputPending,        0x14,      32,  kDirect},
        {kInputPending,           0x14,      32,  kRead,      kKeepAll,   0,    kClear},
        {kSetInputWritePosition,  0x18,      32,  kDirect},
        {kInputWritePosition,     0x18,      32,  kRead,      kKeepAll,   0,    kClear},
        {kInputSize,              0x1C,      32,  kWrite,     kKeepAll,   0,    kStore},
        {kInputLevel,             0x20,      32,  kWrite,     kKeepAll,   0,    kStore},
        {kInputLastByte,          0x24,      32,  kWrite,     kKeepAll,   0,    kStore},
        {kInputUnused13,          kNoOffset, 32,  kNeverRead, kKeepAll,   0,    kClear},
        {kInputUnused14,          kNoOffset, 32,  kNeverRead, kKeepAll,   0,    kClear},
    };
    return expandRows<kPellumInputCount>(kRows);
}();

constexpr auto kPellumOutputRegisters = [] {
    using enum tAccess;
    using enum tReset;
    // The keep mask 0xFFFFF27F leaves out bits 7, 8, 10 and 11. Three of them are the commands
    // kLoadOutputTotal, kRestartOutput and kResetOutput, which must not be repeated when, say,
    // kOutputRuns is changed. A new command bit in this register has to be taken out of the mask
    // as well.
    constexpr tRegisterRow<tPellumOutputID> kRows[] = {
        // register               offset     bits access      keep        group reset
        {kOutputUnused0,          kNoOffset, 32,  kNeverRead, kKeepAll,   0,    kClear},
        {kOutputStatus,           0x04,      32,  kRead,      kKeepAll,   0,    kClear},
        {kOutputControl,          0x08,      32,  kWrite,     0xFFFFF27F, 0,    kStore},
        {kOutputData,             0x0C,      32,  kWrite,     kKeepAll,   0,    kStore},
        {kSetOutputReadPosition,  0x10,      32,  kDirect},
        {kOutputReadPosition,     0x10,      32,  kRead,      kKeepAll,   0,    kClear},
        {kOutputReadLimit,        0x14,      32,  kWrite,     kKeepAll,   0,    kStore},
        {kSetOutputWritePosition, 0x18,      32,  kDirect},
        {kOutputWritePosition,    0x18,      32,  kRead,      kKeepAll,   0,    kClear},
        {kOutputWriteLimit,       0x1C,      32,  kWrite,     kKeepAll,   0,    kStore},
        {kOutputRequestLevel,     0x20,      32,  kWrite,     kKeepAll,   0,    kStore},
        {kOutputTotalLow,         0x24,      32,  kWrite,     kKeepAll,   0,    kStore},
        {kOutputTotalHigh,        0x28,      32,  kWrite,     kKeepAll,   0,    kStore},
    };
    return expandRows<kPellumOutputCount>(kRows);
}();

constexpr auto kPellumMemDetectRegisters = [] {
    using enum tAccess;
    using enum tReset;
    constexpr tRegisterRow<tPellumMemDetectID> kRows[] = {
        {kMemDetectUnused0,       kNoOffset, 32,  kNeverRead, kKeepAll,   0,    kClear},
        {kDetectedMemory,         0x04,      32,  kRead,      kKeepAll,   0,    kClear},
    };
    return expandRows<kPellumMemDetectCount>(kRows);
}();

using tInputField = tRegisterField<tPellumInputID>;
using tOutputField = tRegisterField<tPellumOutputID>;

constexpr tInputField kIsInputEmpty            {kInputStatus, 2, 1};
constexpr tInputField kIsInputLevelReached     {kInputStatus, 3, 1};
constexpr tInputField kInputOverwrites         {kInputControl, 0, 1};   // instead of overflowing
constexpr tInputField kInputDMA                {kInputControl, 1, 1};
constexpr tInputField kInputRuns               {kInputControl, 2, 1};
constexpr tInputField kInputOption             {kInputControl, 3, 2};
constexpr tInputField kEnableInputInterrupt    {kInputControl, 6, 1};
constexpr tInputField kResetInput              {kInputControl, 11, 1};
// One 32-bit word carries two samples, the earlier one in the low half: 0x00020001 is sample 1
// followed by sample 2.
constexpr tInputField kEarlierInputSample      {kInputData, 0, 16};
constexpr tInputField kLaterInputSample        {kInputData, 16, 16};
// Positions are byte offsets of 26 bits, so the largest is 67,108,863. In a ring the write
// position falls below the read position after a wrap: with a size of 4096, read at 4000 and write
// at 100, the fill level is 100 - 4000 + 4096 = 196 bytes.
constexpr tInputField kInputReadByte           {kInputReadPosition, 0, 26};
constexpr tInputField kInputWriteByte          {kInputWritePosition, 0, 26};
// Counts samples, at most 15, while the positions count bytes: 5 pending samples of 16 bits are 10
// bytes.
constexpr tInputField kInputPendingSamples     {kInputPending, 0, 4};   // of the block that is not full yet
constexpr tInputField kInputSizeInBytes        {kInputSize, 0, 26};
constexpr tInputField kInputLevelInBytes       {kInputLevel, 0, 26};
// An offset and not a length: for 4096 bytes from offset 0 it is 4095.
constexpr tInputField kInputLastByteOffset     {kInputLastByte, 0, 26};

constexpr tOutputField kIsOutputLevelFree      {kOutputStatus, 3, 1};
constexpr tOutputField kOutputRuns             {kOutputControl, 0, 1};
constexpr tOutputField kOutputIsCommitted      {kOutputControl, 1, 1};
constexpr tOutputField kOutputDMA              {kOutputControl, 3, 1};
constexpr tOutputField kOutputOption           {kOutputControl, 4, 1};
constexpr tOutputField kEnableOutputInterrupt  {kOutputControl, 6, 1};
// The total is split over kOutputTotalLow and kOutputTotalHigh, so both halves have to be in place
// before this bit loads them. A total of 0x100000005 is 5 in the low and 1 in the high register.
constexpr tOutputField kLoadOutputTotal        {kOutputControl, 7, 1};
constexpr tOutputField kRestartOutput          {kOutputControl, 8, 1};  // reads from the beginning again
constexpr tOutputField kResetOutput            {kOutputControl, 11, 1};
// Counted in entries and 24 bits wide, unlike the input's level, which is in bytes and has 26
// bits.
constexpr tOutputField kOutputRequestEntries   {kOutputRequestLevel, 0, 24};
// clang-format on

struct tPellumInputChip : tChipDefaults<tPellumInputID> {
    static constexpr std::string_view kUnit = "tPellumInput";
    static constexpr auto& kRegisters = kPellumInputRegisters;
    // The last register ends at 0x24 + 4 = 40, so the window reaches 8 bytes past it.
    static constexpr u32 kWindowSize = 48;
};
struct tPellumOutputChip : tChipDefaults<tPellumOutputID> {
    static constexpr std::string_view kUnit = "tPellumOutput";
    static constexpr auto& kRegisters = kPellumOutputRegisters;
    // Ends exactly with kOutputTotalHigh: 0x28 + 4 = 44. A register added behind it needs a larger
    // window.
    static constexpr u32 kWindowSize = 44;
};
struct tPellumMemDetectChip : tChipDefaults<tPellumMemDetectID> {
    static constexpr std::string_view kUnit = "tPellumMemDetect";
    static constexpr auto& kRegisters = kPellumMemDetectRegisters;
    static constexpr u32 kWindowSize = 8;
};

using tPellumInput = tRegisterMap<tPellumInputChip>;
using tPellumOutput = tRegisterMap<tPellumOutputChip>;
using tPellumMemDetect = tRegisterMap<tPellumMemDetectChip>;

}  // namespace nSylRLP100::nQRT

namespace nSylRLP100 {
using nQRT::tPellumInput;
using nQRT::tPellumMemDetect;
using nQRT::tPellumOutput;
}  // namespace nSylRLP100
