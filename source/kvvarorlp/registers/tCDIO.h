#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvvarorlp/statusHelpers.h"

// The correlated digital input and output of the older boards.
namespace nSylRLP100::nQRT {

using nKvChip100::operator+;

// clang-format off
enum class tCDIORegisterID : u16 {
    kCDIOStaticLines,              // 0
    kCDIOControl,                  // 1: tControlRegister
    kCDOData,                      // 2
    kCDIOInterruptEnable,          // 3
    kCDIODMARouting,               // 4
    kCDIOStatus,                   // 5
    kCDIData,                      // 6
};
using enum tCDIORegisterID;
constexpr u32 kCDIORegisterCount = 7;

enum tCDIOGroupID : u8 {
    kCDIODMARoutingGroup = 1,
    kCDIOControlGroup,             // 2
};

constexpr auto kCDIORegisters = [] {
    using enum tAccess;
    using enum tReset;
    constexpr tRegisterRow<tCDIORegisterID> kRows[] = {
        // register             offset  bits access  keep       group                 reset    value
        {kCDIOStaticLines,      0x26,   16,  kWrite, kKeepAll,  0,                    kStore,  0xFFFF},
        {kCDIOControl,          0x1A,   16,  kWrite, 0xFFFC,    kCDIOControlGroup,    kStore},
        {kCDOData,              0x1C,   8,   kWrite, kKeepNone, 0,                    kStore},
        {kCDIOInterruptEnable,  0x13,   8,   kWrite, kKeepAll,  0,                    kStore},
        {kCDIODMARouting,       0x15,   8,   kWrite, kKeepAll,  kCDIODMARoutingGroup, kStore},
        {kCDIOStatus,           0x1A,   16,  kRead,  kKeepAll,  0,                    kClear},
        {kCDIData,              0x1C,   16,  kRead,  kKeepAll,  0,                    kClear},
    };
    return expandRows<kCDIORegisterCount>(kRows);
}();

// The fields that route data names by number.
constexpr auto kCDIONumberedFields = std::to_array<tNumberedField<tCDIORegisterID>>({
    // register     first  count  low  width
    {kCDIOControl,  3,     1,     2,   2},
    {kCDIOControl,  4,     1,     4,   1},
    {kCDIOControl,  5,     1,     5,   2},
    {kCDIOControl,  6,     1,     7,   1},
});

using tCDIOField = tRegisterField<tCDIORegisterID>;

constexpr tCDIOField kStaticLineMask          {kCDIOStaticLines, 0, 8};    // the others follow correlated output

constexpr tCDIOField kClearCDI                {kCDIOControl, 0, 1};
constexpr tCDIOField kClearCDO                {kCDIOControl, 1, 1};
constexpr tCDIOField kCDIClockSource          {kCDIOControl, 2, 2};
constexpr tCDIOField kCDIClockPolarity        {kCDIOControl, 4, 1};
constexpr tCDIOField kCDOClockSource          {kCDIOControl, 5, 2};
constexpr tCDIOField kCDOClockPolarity        {kCDIOControl, 7, 1};        // a change and back puts one sample out
constexpr tCDIOField kRunCDI                  {kCDIOControl, 8, 1};
constexpr tCDIOField kRunCDO                  {kCDIOControl, 9, 1};
constexpr tCDIOField kCDIRequestCondition     {kCDIOControl, 10, 1};
constexpr tCDIOField kCDORequestCondition     {kCDIOControl, 11, 1};

constexpr tCDIOField kEnableCDORequest        {kCDIOInterruptEnable, 4, 1};
constexpr tCDIOField kEnableCDIRequest        {kCDIOInterruptEnable, 5, 1};
constexpr tCDIOField kEnableCDOUnderflow      {kCDIOInterruptEnable, 6, 1};
constexpr tCDIOField kEnableCDIOverflow       {kCDIOInterruptEnable, 7, 1};

constexpr tCDIOField kCDODMAChannel           {kCDIODMARouting, 0, 4};     // one bit for each DMA channel
constexpr tCDIOField kCDIDMAChannel           {kCDIODMARouting, 4, 4};

constexpr tCDIOField kHasCDIOverflowed        {kCDIOStatus, 0, 1};
constexpr tCDIOField kHasCDOUnderflowed       {kCDIOStatus, 1, 1};
constexpr tCDIOField kIsCDIEmpty              {kCDIOStatus, 2, 1};
constexpr tCDIOField kIsCDOFull               {kCDIOStatus, 3, 1};
constexpr tCDIOField kIsCDIRequesting         {kCDIOStatus, 4, 1};
constexpr tCDIOField kIsCDORequesting         {kCDIOStatus, 5, 1};
constexpr tCDIOField kIsCDIFull               {kCDIOStatus, 6, 1};
constexpr tCDIOField kIsCDOEmpty              {kCDIOStatus, 7, 1};
constexpr tCDIOField kCDISample               {kCDIData, 0, 8};
// clang-format on

struct tCDIOChip : tChipDefaults<tCDIORegisterID> {
    static constexpr std::string_view kUnit = "tCDIO";
    static constexpr auto& kRegisters = kCDIORegisters;
    static constexpr auto& kNumberedFields = kCDIONumberedFields;
    static constexpr u32 kGroupCount = 2;
};

using tCDIO = tRegisterMap<tCDIOChip>;

}  // namespace nSylRLP100::nQRT

namespace nSylRLP100 {
using nQRT::tCDIO;
}
