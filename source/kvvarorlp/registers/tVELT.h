#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvvarorlp/statusHelpers.h"

// The DMA and bus-interface chip: one block for each DMA channel, and the local block that the FPGA download
// uses. Its maps have no dirty flags: set fields, then flush once.
namespace nSylRLP100::nVELT {

using nKvChip100::operator+;

// clang-format off
enum class tChannelRegisterID : u16 {
    kChannelCommand,               // 0
    kChannelControl,               // 1
    kChannelStatus,                // 2
    kChannelIdle2C,                // 3
    kChannelIdle08,                // 4
    kChannelFIFOCount,             // 5
    kMemoryPort,                   // 6
    kDevicePort,                   // 7
    kLinkPort,                     // 8
    kLinkAddress,                  // 9
    kChannelIdle28,                // 10
    kMemoryAddress,                // 11
    kDeviceAddress,                // 12
    kMemoryLimit,                  // 13
    kChannelUnused14, kChannelUnused15, // 14, 15
};
using enum tChannelRegisterID;
constexpr u32 kChannelRegisterCount = 16;

enum class tLocalRegisterID : u16 {
    kLocalUnused0,                 // 0
    kMainWindow,                   // 1
    kExtraWindow,                  // 2
    kWindowOptions,                // 3
    kLocalUnused4,                 // 4
    kPinMode,                      // 5
};
using enum tLocalRegisterID;
constexpr u32 kLocalRegisterCount = 6;

// Values of kChannelCommand.
constexpr u32 kStartChannel    = 0x00000001;
constexpr u32 kStopChannel     = 0x00000004;
constexpr u32 kAcknowledgeLink = 0x00000020;
constexpr u32 kResetChannel    = 0x80000000;

// Values of a port's widthCode.
constexpr u32 kWidth16 = 2, kWidth32 = 3;

// Value of kPinMode while an FPGA is loaded.
constexpr u32 kDownloadPins = 0x373;

constexpr auto kChannelRegisters = [] {
    using enum tAccess;
    using enum tReset;
    constexpr tRegisterRow<tChannelRegisterID> kRows[] = {
        // register          offset     bits access      keep        group reset
        {kChannelCommand,    0x00,      32,  kDirect},
        {kChannelControl,    0x04,      32,  kReadWrite, 0x3CF0FFFF, 0,    kRefresh},
        {kChannelStatus,     0x3C,      32,  kRead,      kKeepAll,   0,    kClear},
        {kChannelIdle2C,     0x2C,      32,  kRead,      kKeepAll,   0,    kClear},
        {kChannelIdle08,     0x08,      32,  kRead,      kKeepAll,   0,    kClear},
        {kChannelFIFOCount,  0x40,      32,  kRead,      kKeepAll,   0,    kClear},
        {kMemoryPort,        0x0C,      32,  kReadWrite, kKeepAll,   0,    kRefresh},
        {kDevicePort,        0x14,      32,  kReadWrite, kKeepAll,   0,    kRefresh},
        {kLinkPort,          0x1C,      32,  kReadWrite, kKeepAll,   0,    kRefresh},
        {kLinkAddress,       0x20,      32,  kReadWrite, kKeepAll,   0,    kClear},
        {kChannelIdle28,     0x28,      32,  kRead,      kKeepAll,   0,    kClear},
        {kMemoryAddress,     0x10,      32,  kRead,      kKeepAll,   0,    kClear},
        {kDeviceAddress,     0x18,      32,  kReadWrite, kKeepAll,   0,    kClear},
        {kMemoryLimit,       0x30,      32,  kWrite,     kKeepAll,   0,    kClear},
        {kChannelUnused14,   kNoOffset, 32,  kNeverRead, kKeepAll,   0,    kClear},
        {kChannelUnused15},
    };
    return expandRows<kChannelRegisterCount>(kRows);
}();

constexpr auto kLocalRegisters = [] {
    using enum tAccess;
    using enum tReset;
    constexpr tRegisterRow<tLocalRegisterID> kRows[] = {
        {kLocalUnused0,      0x0B0,     32,  kRead,      kKeepAll,   0,    kRefresh},
        {kMainWindow,        0x0C0,     32,  kReadWrite, kKeepAll,   0,    kRefresh},
        {kExtraWindow,       0x0C4,     32,  kReadWrite, kKeepAll,   0,    kRefresh},
        {kWindowOptions,     0x0F4,     32,  kReadWrite, kKeepAll,   0,    kRefresh},
        {kLocalUnused4,      0x460,     32,  kRead,      kKeepAll,   0,    kRefresh},
        {kPinMode,           0x470,     32,  kReadWrite, kKeepAll,   0,    kRefresh},
    };
    return expandRows<kLocalRegisterCount>(kRows);
}();

using tChannelField = tRegisterField<tChannelRegisterID>;
using tLocalField = tRegisterField<tLocalRegisterID>;

constexpr tChannelField kTransferMode        {kChannelControl, 0, 3};
constexpr tChannelField kControlOption3      {kChannelControl, 3, 1};
constexpr tChannelField kControlOption4      {kChannelControl, 4, 2};
constexpr tChannelField kControlOption6      {kChannelControl, 6, 2};
constexpr tChannelField kControlOption14     {kChannelControl, 14, 1};
constexpr tChannelField kControlOption15     {kChannelControl, 15, 1};
// Act once. The interrupt is on after both "on" bits, off after any "off" bit.
constexpr tChannelField kClearInterrupt16    {kChannelControl, 16, 1};
constexpr tChannelField kLinkInterruptOff    {kChannelControl, 18, 1};
constexpr tChannelField kLinkInterruptOn     {kChannelControl, 19, 1};
constexpr tChannelField kClearInterrupt24    {kChannelControl, 24, 1};
constexpr tChannelField kInterruptsOff       {kChannelControl, 30, 1};
constexpr tChannelField kInterruptsOn        {kChannelControl, 31, 1};

constexpr tChannelField kIsLinkDone          {kChannelStatus, 19, 1};
constexpr tChannelField kHasOverrun          {kChannelStatus, 27, 1};
constexpr tChannelField kWaitingBytes        {kChannelFIFOCount, 0, 8};

// The three ports of a channel have one layout.
constexpr tChannelField keepsAddress(tChannelRegisterID port) { return {port, 6, 1}; }
constexpr tChannelField widthCode(tChannelRegisterID port)    { return {port, 8, 2}; }
constexpr tChannelField accessMode(tChannelRegisterID port)   { return {port, 10, 3}; }
constexpr tChannelField option13(tChannelRegisterID port)     { return {port, 13, 1}; }
constexpr tChannelField requestSource(tChannelRegisterID port) { return {port, 16, 3}; }
constexpr tChannelField burstLimit(tChannelRegisterID port)   { return {port, 21, 3}; }
constexpr tChannelField kLinkAccessMode      {kLinkPort, 10, 2};
constexpr tChannelField kLinkOption          {kLinkPort, 16, 1};
constexpr tChannelField kHasMemoryLimit      {kMemoryPort, 31, 1};                       // kMemoryLimit is in force

constexpr tLocalField kMainWindowEnable      {kMainWindow, 7, 1};
constexpr tLocalField kExtraWindowSize       {kExtraWindow, 0, 5};
constexpr tLocalField kExtraWindowEnable     {kExtraWindow, 7, 1};
constexpr tLocalField kExtraWindowBase       {kExtraWindow, 8, 24};
constexpr tLocalField kWindowOption0         {kWindowOptions, 0, 1};
constexpr tLocalField kWindowOption30        {kWindowOptions, 30, 1};
// clang-format on

struct tVELTChannelChip : tChipDefaults<tChannelRegisterID> {
    static constexpr std::string_view kUnit = "tVELTChannel";
    static constexpr auto& kRegisters = kChannelRegisters;
    static constexpr bool kHasDirtyFlags = false;
};
struct tVELTLocalChip : tChipDefaults<tLocalRegisterID> {
    static constexpr std::string_view kUnit = "tVELTLocal";
    static constexpr auto& kRegisters = kLocalRegisters;
    static constexpr bool kHasDirtyFlags = false;
};

using tVELTChannel = tRegisterMap<tVELTChannelChip>;
using tVELTLocal = tRegisterMap<tVELTLocalChip>;

}  // namespace nSylRLP100::nVELT

namespace nSylRLP100 {
using nVELT::tVELTChannel;
using nVELT::tVELTLocal;
}  // namespace nSylRLP100
