#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvvarorlp/statusHelpers.h"

// The registers of the newer boards around their ASIC: analog-input front end and FIFO, calibration
// constants, thermometer and fixed outputs.
namespace nSylRLP100::nTarsel {

using nKvChip100::operator+;

// clang-format off
enum class tBoardRegisterID : u16 {
    kScanEntryChannel,             // 0
    kScanEntry,                    // 1
    kScanListStatus,               // 2
    kScanListReset,                // 3
    kBoardUnused4,                 // 4
    kAIFIFODataLevel,              // 5
    kAIFIFODMALevels,              // 6
    kBoardUnused7,                 // 7
    kAIFIFOCommand,                // 8
    kAIFIFOStatus,                 // 9
    kAIFIFOData,                   // 10
    kBoardUnused11,                // 11 to 15
    kInputMode = 16,               // 16
    kInputModeStatus,              // 17
    kBoardUnused18,                // 18
    kCalibrationConstant,          // 19 to 28
    kFixedOutputControl = 29,      // 29
    kBoardUnused30,                // 30
    kBoardUnused31,                // 31
    kAIFIFOInterruptCommand,       // 32
    kAIFIFOInterruptStatus,        // 33
    kThermometer,                  // 34
    kBoardUnused35,                // 35 to 37
    kBoardUnused38 = 38,           // 38
};
using enum tBoardRegisterID;
constexpr u32 kBoardRegisterCount = 39;
constexpr u32 kCalibrationConstantCount = 10;

constexpr u8 kFixedOutputGroup = 1;

constexpr auto kBoardRegisters = [] {
    using enum tAccess;
    using enum tReset;
    constexpr tRegisterRow<tBoardRegisterID> kRows[] = {
        // register                offset     bits access      keep        group              reset    value    count  step
        {kScanEntryChannel,        0x410,     32,  kDirect},
        {kScanEntry,               0x414,     32,  kWrite,     kKeepAll,   0,                 kStore},
        {kScanListStatus,          0x414,     32,  kRead,      kKeepAll,   0,                 kClear},
        {kScanListReset,           0x418,     32,  kDirect},
        {kBoardUnused4,            0x41C,     32,  kWrite,     kKeepAll,   0,                 kStore},
        {kAIFIFODataLevel,         0x440,     32,  kWrite,     kKeepAll,   0,                 kStore,  1},
        {kAIFIFODMALevels,         0x444,     32,  kWrite,     kKeepAll,   0,                 kStore,  0x30000},
        {kBoardUnused7,            0x448,     32,  kWrite,     kKeepAll,   0,                 kStore,  3},
        {kAIFIFOCommand,           0x44C,     32,  kWrite,     0xFFFFFFFE, 0,                 kStore},
        {kAIFIFOStatus,            0x44C,     32,  kRead,      kKeepAll,   0,                 kClear},
        {kAIFIFOData,              0x450,     32,  kRead,      kKeepAll,   0,                 kClear},
        {kBoardUnused11,           kNoOffset, 32,  kSetOnly,   kKeepAll,   0,                 kSet,    0,       5,     0},
        {kInputMode,               0x480,     32,  kWrite,     0xFFFF1FFF, 0,                 kStore},
        {kInputModeStatus,         0x480,     32,  kRead,      kKeepAll,   0,                 kClear},
        {kBoardUnused18,           kNoOffset, 32,  kSetOnly,   kKeepAll,   0,                 kSet},
        {kCalibrationConstant,     0x700,     32,  kWrite,     kKeepAll,   0,                 kStore,  0,       10,    4},
        {kFixedOutputControl,      0x470,     32,  kWrite,     kKeepAll,   kFixedOutputGroup, kStore},
        {kBoardUnused30,           kNoOffset, 32,  kNeverRead, kKeepAll,   0,                 kClear},
        {kBoardUnused31,           0x464,     32,  kWrite,     kKeepAll,   0,                 kStore},
        {kAIFIFOInterruptCommand,  0x468,     32,  kDirect},
        {kAIFIFOInterruptStatus,   0x468,     32,  kRead,      kKeepAll,   0,                 kClear},
        {kThermometer,             0x46C,     32,  kRead,      kKeepAll,   0,                 kClear},
        {kBoardUnused35,           kNoOffset, 32,  kNeverRead, kKeepAll,   0,                 kClear,  0,       3,     0},
        {kBoardUnused38,           0x40C,     32,  kWrite,     kKeepAll,   0,                 kStore},
    };
    return expandRows<kBoardRegisterCount>(kRows);
}();

using tBoardField = tRegisterField<tBoardRegisterID>;

constexpr tBoardField kScanEntryRange             {kScanEntry, 0, 2};
constexpr tBoardField kIsScanListBusy             {kScanListStatus, 15, 1};

constexpr tBoardField kAIFIFODataWords            {kAIFIFODataLevel, 0, 12};
constexpr tBoardField kAIFIFOLowLevel             {kAIFIFODMALevels, 0, 16};
constexpr tBoardField kAIFIFOHighLevel            {kAIFIFODMALevels, 16, 16};
constexpr tBoardField kTakeSingleSample           {kAIFIFOCommand, 0, 1};  // makes a word of a sample that waits alone
constexpr tBoardField kEmptyAIFIFO                {kAIFIFOCommand, 4, 1};
constexpr tBoardField kOneSamplePerWord           {kAIFIFOCommand, 5, 1};
constexpr tBoardField kHasSingleSample            {kAIFIFOStatus, 0, 1};
constexpr tBoardField kHasWords                   {kAIFIFOStatus, 2, 1};
constexpr tBoardField kIsEmptying                 {kAIFIFOStatus, 4, 1};
constexpr tBoardField kWordCount                  {kAIFIFOStatus, 16, 16};
constexpr tBoardField kSecondSample               {kAIFIFOData, 0, 16};
constexpr tBoardField kFirstSample                {kAIFIFOData, 16, 16};

constexpr tBoardField kInputCode                  {kInputMode, 0, 4};
constexpr tBoardField kLeaveInputModes            {kInputMode, 13, 1};
constexpr tBoardField kEnterOwnOutputMode         {kInputMode, 14, 1};     // each input sees the output of its number
constexpr tBoardField kEnterInternalMode          {kInputMode, 15, 1};     // all inputs see what the code selects
constexpr tBoardField kIsInputModeBusy            {kInputModeStatus, 12, 1};
constexpr tBoardField kIsInOwnOutputMode          {kInputModeStatus, 14, 1};
constexpr tBoardField kIsInInternalMode           {kInputModeStatus, 15, 1};

constexpr tBoardField kFixedOutputsDrive          {kFixedOutputControl, 0, 1};
constexpr tBoardField kTemperature                {kThermometer, 0, 10};

// Each 1 that is written here acts.
constexpr tBoardField kAcknowledgeAIFIFOData      {kAIFIFOInterruptCommand, 8, 1};
constexpr tBoardField kAcknowledgeAIFIFOOverflow  {kAIFIFOInterruptCommand, 9, 1};
constexpr tBoardField kSwitchAIFIFODataOff        {kAIFIFOInterruptCommand, 16, 1};
constexpr tBoardField kSwitchAIFIFOOverflowOff    {kAIFIFOInterruptCommand, 17, 1};
constexpr tBoardField kSwitchAIFIFOInterruptsOff  {kAIFIFOInterruptCommand, 23, 1};
constexpr tBoardField kSwitchAIFIFODataOn         {kAIFIFOInterruptCommand, 24, 1};
constexpr tBoardField kSwitchAIFIFOOverflowOn     {kAIFIFOInterruptCommand, 25, 1};
constexpr tBoardField kSwitchAIFIFOInterruptsOn   {kAIFIFOInterruptCommand, 31, 1};
constexpr tBoardField kHasAIFIFOOverflowed        {kAIFIFOInterruptStatus, 1, 1};
constexpr tBoardField kIsAIFIFODataPending        {kAIFIFOInterruptStatus, 8, 1};
constexpr tBoardField kIsAIFIFOOverflowPending    {kAIFIFOInterruptStatus, 9, 1};
constexpr tBoardField kIsAIFIFOInterruptPending   {kAIFIFOInterruptStatus, 15, 1};
constexpr tBoardField kIsAIFIFODataEnabled        {kAIFIFOInterruptStatus, 24, 1};
constexpr tBoardField kIsAIFIFOOverflowEnabled    {kAIFIFOInterruptStatus, 25, 1};
constexpr tBoardField kAreAIFIFOInterruptsEnabled {kAIFIFOInterruptStatus, 31, 1};
// clang-format on

struct tTarselSylvarChip : tChipDefaults<tBoardRegisterID> {
    static constexpr std::string_view kUnit = "tTarselSylvar";
    static constexpr auto& kRegisters = kBoardRegisters;
    static constexpr u32 kGroupCount = 1;
};

using tTarselSylvar = tRegisterMap<tTarselSylvarChip>;

}  // namespace nSylRLP100::nTarsel

namespace nSylRLP100 {
using nTarsel::tTarselSylvar;
}  // namespace nSylRLP100
