/*
 * Describes the board registers of the older boards as one constexpr table plus named bit fields,
 * and makes the tQRT_Sylvar map from them. A row gives a register its offset, width, access, keep
 * mask, group and reset; expandRows fills the array, which tQRT_SylvarChip passes on to
 * tRegisterMap. Registers that several parts of the driver change carry a group number, the rest
 * carry 0. Some offsets take a command when written and give a status when read, and these have
 * two IDs. Fields marked with a board family, such as " leg" or " lpl", have that meaning on those
 * boards only.
 */
#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvvarorlp/statusHelpers.h"

// The registers of the older boards beside their timing-controller chip: serial line, analog-input front end
// and FIFO, trigger, DMA routing, FPGA download.
namespace nSylRLP100::nQRT {

using nKvChip100::operator+;

// clang-format off
enum class tBoardRegisterID : u16 {
    kSerialLine,                   // 0
    kAnalogTriggerInput,           // 1
    kBoardOptions,                 // 2
    kBoardStatus,                  // 3
    kConverterSetup,               // 4
    kReferenceVoltage,             // 5
    kLegInput,                     // 6
    kInputMode,                    // 7
    kInputModeStatus,              // 8
    kPWMHighTime, kPWMLowTime,     // 9, 10
    // Stands for two IDs, 11 and 12, because its row has a count of 2. The second one has no name
    // of its own and is reached as kAIFIFOData + 1.
    kAIFIFOData,                   // 11, 12: of " leg" and of "  np" boards
    // The explicit 13 steps over ID 12, which belongs to the second kAIFIFOData register. Without
    // it this ID and all that follow would be one too low for the table.
    kBoardUnused13 = 13,           // 13
    kScanEntry,                    // 14
    kScanEntryInput,               // 15
    kAIFIFOCommand,                // 16
    kAIFIFOStatus,                 // 17
    kAIFIFOHalfFull,               // 18
    kAIFIFOLevels,                 // 19
    kBoardUnused20,                // 20
    kScanLag,                      // 21
    kConverterOption,              // 22
    kTriggerLowerLevel,            // 23
    kTriggerUpperLevel,            // 24
    kDMARouting,                   // 25
    kCounterDMARouting,            // 26
    kFPGAControl,                  // 27
    kFPGAStatus,                   // 28
    kFPGARoute,                    // 29
    kBoardUnused30,                // 30
    kMemoryStatus,                 // 31
    kPLLControl,                   // 32
    kPLLStatus,                    // 33
};
using enum tBoardRegisterID;
constexpr u32 kBoardRegisterCount = 34;

// Groups count from 1, as 0 in the table stands for no group. The enum is unscoped so that its
// values fit the group column without a cast. The highest value has to agree with kGroupCount in
// the chip struct.
enum tBoardGroupID : u8 {
    kDMARoutingGroup = 1,          // AI and AO
    kCounterDMARoutingGroup,       // 2: both counters
    // Covers kAnalogTriggerInput, which holds the trigger's channel and source but also
    // kLegPFI7Driver. The trigger code and the routing code both change that register, so neither
    // may overwrite the other's bits.
    kAnalogTriggerGroup,           // 3: trigger and routing
};

constexpr auto kBoardRegisters = [] {
    using enum tAccess;
    using enum tReset;
    // Four offsets serve a written and a read register: 0x05, 0x40, 0x42 and 0x88. Reading there
    // gives a status and not the value last written, so that value has to be remembered by
    // software. The keep masks leave out command bits: 0x3FFF drops bits 14 and 15 of kInputMode,
    // 0xFFFFFFFE drops kTakeSingleSample. The kAIFIFOData row has a count of 2 and a step of 0x70,
    // which gives the offsets 0x1C and 0x8C. The value 8 in the kAIFIFOHalfFull row is a level of
    // 8 words.
    constexpr tRegisterRow<tBoardRegisterID> kRows[] = {
        // register             offset     bits access      keep        group                    reset    value count step
        {kSerialLine,           0x0D,      8,   kWrite,     kKeepAll,   0,                       kStore},
        {kAnalogTriggerInput,   0x0F,      8,   kWrite,     kKeepAll,   kAnalogTriggerGroup,     kStore},
        {kBoardOptions,         0x19,      8,   kWrite,     kKeepAll,   0,                       kStore},
        {kBoardStatus,          0x01,      8,   kReadOnce},
        {kConverterSetup,       0x24,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kReferenceVoltage,     0x05,      8,   kWrite,     kKeepAll,   0,                       kStore},
        {kLegInput,             0x1A,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kInputMode,            0x42,      16,  kWrite,     0x3FFF,     0,                       kSet},
        {kInputModeStatus,      0x42,      16,  kReadOnce},
        {kPWMHighTime,          0x20,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kPWMLowTime,           0x22,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kAIFIFOData,           0x1C,      32,  kRead,      kKeepAll,   0,                       kClear,  0,    2,    0x70},
        {kBoardUnused13,        kNoOffset, 8,   kNeverRead, kKeepAll,   0,                       kClear},
        {kScanEntry,            0x10,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kScanEntryInput,       0x12,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kAIFIFOCommand,        0x88,      32,  kWrite,     0xFFFFFFFE, 0,                       kStore},
        {kAIFIFOStatus,         0x88,      32,  kRead,      kKeepAll,   0,                       kClear},
        {kAIFIFOHalfFull,       0x84,      32,  kWrite,     kKeepAll,   0,                       kStore,  8},
        {kAIFIFOLevels,         0x90,      32,  kWrite,     kKeepAll,   0,                       kStore},
        {kBoardUnused20,        kNoOffset, 32,  kNeverRead, kKeepAll,   0,                       kClear},
        {kScanLag,              0x1F,      8,   kWrite,     kKeepAll,   0,                       kStore},
        {kConverterOption,      0x1D,      8,   kWrite,     kKeepAll,   0,                       kStore},
        {kTriggerLowerLevel,    0x44,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kTriggerUpperLevel,    0x46,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kDMARouting,           0x09,      8,   kWrite,     kKeepAll,   kDMARoutingGroup,        kStore},
        {kCounterDMARouting,    0x0B,      8,   kWrite,     kKeepAll,   kCounterDMARoutingGroup, kStore},
        {kFPGAControl,          0x11,      8,   kWrite,     kKeepAll,   0,                       kStore},
        {kFPGAStatus,           0x05,      8,   kRead,      kKeepAll,   0,                       kClear},
        {kFPGARoute,            0x07,      8,   kWrite,     kKeepAll,   0,                       kStore},
        {kBoardUnused30,        0x14,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kMemoryStatus,         0x1B,      8,   kRead,      kKeepAll,   0,                       kClear},
        {kPLLControl,           0x40,      16,  kWrite,     kKeepAll,   0,                       kStore},
        {kPLLStatus,            0x40,      16,  kRead,      kKeepAll,   0,                       kClear},
    };
    // The 33 rows give 34 entries, as the kAIFIFOData row counts twice.
    return expandRows<kBoardRegisterCount>(kRows);
}();

using tBoardField = tRegisterField<tBoardRegisterID>;

// Clock, data and all selects share one 8-bit register, so each clock edge writes the selects
// again. They have to keep their values for the whole transfer.
constexpr tBoardField kSerialClock           {kSerialLine, 0, 1};
constexpr tBoardField kSerialDataOut         {kSerialLine, 1, 1};
constexpr tBoardField kEEPROMSelect          {kSerialLine, 2, 1};
constexpr tBoardField kDeviceSelect          {kSerialLine, 3, 5};          // one bit for each device line
// The answer comes back in another register than the one that drives the clock, and the
// thermometer has a data bit of its own, kSensorDataIn.
constexpr tBoardField kSerialDataIn          {kBoardStatus, 0, 1};         // EEPROM
constexpr tBoardField kNeedsLongSettling     {kBoardStatus, 1, 1};         // " lpl"
constexpr tBoardField kSensorDataIn          {kBoardStatus, 6, 1};         // thermometer
constexpr tBoardField kHasLegSingleSample    {kBoardStatus, 7, 1};         // " leg": a sample waits alone

constexpr tBoardField kLegPFI7Driver         {kAnalogTriggerInput, 1, 1};  // " leg": goes with the direction of PFI7
constexpr tBoardField kTriggerChannel        {kAnalogTriggerInput, 3, 3};
constexpr tBoardField kTriggerOption         {kAnalogTriggerInput, 6, 1};
constexpr tBoardField kTriggerSource         {kAnalogTriggerInput, 7, 1};  // 0 PFI0, 1 the channel
// Both levels are 12-bit codes, 0 to 4095.
constexpr tBoardField kTriggerLower          {kTriggerLowerLevel, 0, 12};
constexpr tBoardField kTriggerUpper          {kTriggerUpperLevel, 0, 12};

constexpr tBoardField kCounter0DMA           {kBoardOptions, 1, 1};
constexpr tBoardField kCounter1DMA           {kBoardOptions, 2, 1};
constexpr tBoardField kHas16BitConverter     {kBoardOptions, 3, 1};

constexpr tBoardField kIsConvertActiveLow    {kConverterSetup, 0, 1};
constexpr tBoardField kSampleJustification   {kConverterSetup, 1, 2};      // 1: 14 bits, left-justified
constexpr tBoardField kScanLagCount          {kScanLag, 0, 6};
constexpr tBoardField kScanLagOption         {kScanLag, 7, 1};

constexpr tBoardField kLegInputChannel       {kLegInput, 0, 4};
constexpr tBoardField kInputCode             {kInputMode, 0, 4};
// Entering and leaving are two separate commands: clearing the enter bit does not leave the mode.
// Whether the mode has changed is seen in kInputModeStatus, through kIsInputModeBusy and
// kIsInInternalMode.
constexpr tBoardField kLeaveInternalMode     {kInputMode, 14, 1};
constexpr tBoardField kEnterInternalMode     {kInputMode, 15, 1};
constexpr tBoardField kIsInputModeBusy       {kInputModeStatus, 13, 1};
constexpr tBoardField kIsInInternalMode      {kInputModeStatus, 15, 1};
constexpr tBoardField kScanEntryRange        {kScanEntry, 0, 4};
// This is the top bit of the four in kScanEntryRange. A range written afterwards overwrites it, so
// set it last or include 8 in the range: range 2 with this bit is 10.
constexpr tBoardField kScanEntryLegInternal  {kScanEntry, 3, 1};           // " leg": set for every internal source
constexpr tBoardField kScanEntryFilter       {kScanEntry, 6, 2};
constexpr tBoardField kScanEntryCoupling     {kScanEntry, 11, 1};          // " lpl"
constexpr tBoardField kScanEntryChannel      {kScanEntryInput, 0, 3};      // or an input code
// Bit 11 again, as in kScanEntryCoupling, but of the other scan-entry register.
constexpr tBoardField kScanEntryLegCoupling  {kScanEntryInput, 11, 1};     // " leg"
constexpr tBoardField kSeesConnector         {kScanEntryInput, 12, 1};     // else an internal source

// A FIFO word holds two samples, so an odd number leaves one over: 5 samples make 2 words and one
// that waits. kHasSingleSample, or kHasLegSingleSample on " leg" boards, tells that it is there;
// this command then makes it readable as a word.
constexpr tBoardField kTakeSingleSample      {kAIFIFOCommand, 0, 1};       // makes a word of a sample that waits alone
// Unlike kTakeSingleSample, this bit is inside the keep mask, so it stays in the remembered value
// until it is written as 0.
constexpr tBoardField kEmptyAIFIFO           {kAIFIFOCommand, 4, 1};
constexpr tBoardField kHasSingleSample       {kAIFIFOStatus, 0, 1};
constexpr tBoardField kIsEmptying            {kAIFIFOStatus, 4, 1};
constexpr tBoardField kHalfFullWords         {kAIFIFOHalfFull, 0, 10};
// Three levels of 10 bits share the register, each at most 1023. 16 words here and 512 in
// kHighLevelWords make (512 << 10) + 16 = 524304.
constexpr tBoardField kDMAWords              {kAIFIFOLevels, 0, 10};
constexpr tBoardField kHighLevelWords        {kAIFIFOLevels, 10, 10};
constexpr tBoardField kLevelOption           {kAIFIFOLevels, 20, 10};

// One bit for each DMA channel.
constexpr tBoardField kAIDMAChannel          {kDMARouting, 0, 4};
// AI and AO share the register, which is why both belong to kDMARoutingGroup. AI on channel 1 and
// AO on channel 2 give 0x42: 1 << 1 in the low half, 1 << 2 in the high half. A field of 0 routes
// to no channel.
constexpr tBoardField kAODMAChannel          {kDMARouting, 4, 4};
constexpr tBoardField kCounter0DMAChannel    {kCounterDMARouting, 0, 4};
constexpr tBoardField kCounter1DMAChannel    {kCounterDMARouting, 4, 4};
constexpr tBoardField kFPGADMAChannel        {kFPGARoute, 0, 4};

constexpr tBoardField kFPGAProgramMode       {kFPGAControl, 0, 3};
constexpr tBoardField kFPGAProgram           {kFPGAControl, 6, 1};
constexpr tBoardField kFPGAConfiguration     {kFPGAControl, 7, 1};
constexpr tBoardField kIsFPGADone            {kFPGAStatus, 0, 1};
// Five bits, 0 to 31. Size, error and detection stand in one register, so a single read gives all
// three from the same moment.
constexpr tBoardField kMemorySizeLog2        {kMemoryStatus, 0, 5};
constexpr tBoardField kHasMemoryError        {kMemoryStatus, 6, 1};
constexpr tBoardField kIsMemoryDetected      {kMemoryStatus, 7, 1};

constexpr tBoardField kPLLClockEnable        {kPLLControl, 0, 1};
constexpr tBoardField kPLLClockSelect        {kPLLControl, 1, 1};
constexpr tBoardField kIsPLLFitted           {kPLLStatus, 0, 1};
// clang-format on

struct tQRT_SylvarChip : tChipDefaults<tBoardRegisterID> {
    static constexpr std::string_view kUnit = "tQRT_Sylvar";
    static constexpr auto& kRegisters = kBoardRegisters;
    static constexpr u32 kGroupCount = 3;
    // The last register, kAIFIFOLevels, ends at 0x90 + 4 = 148, within the 152 bytes.
    static constexpr u32 kWindowSize = 152;
};

using tQRT_Sylvar = tRegisterMap<tQRT_SylvarChip>;

}  // namespace nSylRLP100::nQRT

namespace nSylRLP100 {
using nQRT::tQRT_Sylvar;
}
