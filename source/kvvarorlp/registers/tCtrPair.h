#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvvarorlp/statusHelpers.h"
#include "kvvct/counterInterfaces.h"

// The registers of the newer boards' counter pair, in a window of their own inside the ASIC's.
namespace nKvVct100 {

using nKvChip100::operator+;

// clang-format off
enum class tCtrRegisterID : u16 {
    kCtr0Auxiliary,                // 0
    kCtr0Command,                  // 1
    kCtr0OptionsA,                 // 2
    kCtr0OptionsB,                 // 3
    kCtr0InterruptEnable,          // 4
    kCtr0Input,                    // 5
    kCtr0LoadA,                    // 6
    kCtr0LoadB,                    // 7
    kCtr0Mode,                     // 8
    kCtr0SecondInput,              // 9
    kCtr0Selects,                  // 10
    kCtrReset,                     // 11
    kCtr1Auxiliary,                // 12
    kCtr1Command,                  // 13
    kCtr1OptionsA,                 // 14
    kCtr1OptionsB,                 // 15
    kCtr1InterruptEnable,          // 16
    kCtr1Input,                    // 17
    kCtr1LoadA,                    // 18
    kCtr1LoadB,                    // 19
    kCtr1Mode,                     // 20
    kCtr1SecondInput,              // 21
    kCtr1Selects,                  // 22
    kCtr0Acknowledge,              // 23
    kCtr0SourceEnable,             // 24
    kCtr1Acknowledge,              // 25
    kCtr1SourceEnable,             // 26
    kCtr0Status,                   // 27
    kCtr0Count,                    // 28
    kCtr0CountLow,                 // 29
    kCtr0CountHigh,                // 30
    kCtr0StoredCount,              // 31
    kCtr0StoredLow,                // 32
    kCtr0StoredHigh,               // 33
    kCtr0Pending,                  // 34
    kCtrStates1,                   // 35
    kCtrStates2,                   // 36
    kCtrStates3,                   // 37
    kCtr1Status,                   // 38
    kCtr1Count,                    // 39
    kCtr1CountLow,                 // 40
    kCtr1CountHigh,                // 41
    kCtr1StoredCount,              // 42
    kCtr1StoredLow,                // 43
    kCtr1StoredHigh,               // 44
    kCtr1Pending,                  // 45
};
using enum tCtrRegisterID;
constexpr u32 kCtrRegisterCount = 46;

enum tCtrGroupID : u8 {
    kCtr0Group = 1,                // configuration that the users of a counter share
    kCtr1Group,                    // 2
    kCtrResetGroup,                // 3
};

// A new map writes nothing to the hardware; the first flush of each register does.
constexpr auto kCtrRegisters = [] {
    using enum nSylRLP100::tAccess;
    using enum nSylRLP100::tReset;
    using nSylRLP100::kKeepAll;
    constexpr nSylRLP100::tRegisterRow<tCtrRegisterID> kRows[] = {
        // register              offset bits access   keep      group           reset
        {kCtr0Auxiliary,         0x88,  16,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr0Command,           0x0C,  16,  kWrite,  0x5BE2,   0,              kSet},
        {kCtr0OptionsA,          0xB0,  16,  kWrite,  kKeepAll, kCtr0Group,     kSet},
        {kCtr0OptionsB,          0xB0,  16,  kWrite,  kKeepAll, kCtr0Group,     kSet},
        {kCtr0InterruptEnable,   0xB8,  16,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr0Input,             0x48,  16,  kWrite,  kKeepAll, kCtr0Group,     kSet},
        {kCtr0LoadA,             0x38,  32,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr0LoadB,             0x3C,  32,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr0Mode,              0x34,  16,  kWrite,  kKeepAll, kCtr0Group,     kSet},
        {kCtr0SecondInput,       0xB4,  16,  kWrite,  kKeepAll, kCtr0Group,     kSet},
        {kCtr0Selects,           0xC0,  16,  kWrite,  kKeepAll, kCtr0Group,     kSet},
        {kCtrReset,              0x90,  16,  kWrite,  0xFFF3,   kCtrResetGroup, kSet},
        {kCtr1Auxiliary,         0x8A,  16,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr1Command,           0x0E,  16,  kWrite,  0x5BEA,   0,              kSet},
        {kCtr1OptionsA,          0xB2,  16,  kWrite,  kKeepAll, kCtr1Group,     kSet},
        {kCtr1OptionsB,          0xB2,  16,  kWrite,  kKeepAll, kCtr1Group,     kSet},
        {kCtr1InterruptEnable,   0xBA,  16,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr1Input,             0x4A,  16,  kWrite,  kKeepAll, kCtr1Group,     kSet},
        {kCtr1LoadA,             0x40,  32,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr1LoadB,             0x44,  32,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr1Mode,              0x36,  16,  kWrite,  kKeepAll, kCtr1Group,     kSet},
        {kCtr1SecondInput,       0xB6,  16,  kWrite,  kKeepAll, kCtr1Group,     kSet},
        {kCtr1Selects,           0xC2,  16,  kWrite,  kKeepAll, kCtr1Group,     kSet},
        {kCtr0Acknowledge,       0x04,  16,  kDirect},
        {kCtr0SourceEnable,      0x92,  16,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr1Acknowledge,       0x06,  16,  kDirect},
        {kCtr1SourceEnable,      0x96,  16,  kWrite,  kKeepAll, 0,              kSet},
        {kCtr0Status,            0xB8,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr0Count,             0x10,  32,  kRead,   kKeepAll, 0,              kClear},
        {kCtr0CountLow,          0x10,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr0CountHigh,         0x12,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr0StoredCount,       0x18,  32,  kRead,   kKeepAll, 0,              kClear},
        {kCtr0StoredLow,         0x18,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr0StoredHigh,        0x1A,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr0Pending,           0x04,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtrStates1,            0x36,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtrStates2,            0x3A,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtrStates3,            0x08,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr1Status,            0xBA,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr1Count,             0x14,  32,  kRead,   kKeepAll, 0,              kClear},
        {kCtr1CountLow,          0x14,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr1CountHigh,         0x16,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr1StoredCount,       0x1C,  32,  kRead,   kKeepAll, 0,              kClear},
        {kCtr1StoredLow,         0x1C,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr1StoredHigh,        0x1E,  16,  kRead,   kKeepAll, 0,              kClear},
        {kCtr1Pending,           0x06,  16,  kRead,   kKeepAll, 0,              kClear},
    };
    return nSylRLP100::expandRows<kCtrRegisterCount>(kRows);
}();

constexpr auto kCtrNumberedFields = std::to_array<nSylRLP100::tNumberedField<tCtrRegisterID>>({
    // register              first  count  low  width
    {kCtr0Auxiliary,         1,     1,     0,   8},
    {kCtr0Command,           1,     3,     0,   1},
    {kCtr0Command,           5,     1,     4,   1},
    {kCtr0Command,           6,     1,     5,   2},
    {kCtr0Command,           7,     9,     7,   1},
    {kCtr0OptionsA,          1,     1,     0,   3},
    {kCtr0OptionsA,          3,     1,     4,   1},
    {kCtr0OptionsA,          4,     1,     5,   2},
    {kCtr0OptionsA,          5,     1,     7,   1},
    {kCtr0OptionsA,          6,     1,     8,   3},
    {kCtr0OptionsA,          8,     3,     12,  1},
    {kCtr0OptionsB,          1,     1,     0,   3},
    {kCtr0OptionsB,          3,     1,     4,   1},
    {kCtr0OptionsB,          4,     1,     5,   2},
    {kCtr0OptionsB,          5,     1,     7,   1},
    {kCtr0OptionsB,          6,     1,     8,   5},
    {kCtr0OptionsB,          7,     3,     13,  1},
    {kCtr0InterruptEnable,   1,     3,     0,   1},
    {kCtr0Input,             1,     2,     0,   1},
    {kCtr0Input,             3,     2,     2,   5},
    {kCtr0Input,             5,     4,     12,  1},
    {kCtr0LoadA,             1,     1,     0,   32},
    {kCtr0LoadB,             1,     1,     0,   32},
    {kCtr0Mode,              1,     1,     0,   2},
    {kCtr0Mode,              2,     1,     2,   1},
    {kCtr0Mode,              3,     2,     3,   2},
    {kCtr0Mode,              5,     1,     7,   1},
    {kCtr0Mode,              6,     2,     8,   2},
    {kCtr0Mode,              8,     4,     12,  1},
    {kCtr0SecondInput,       1,     1,     0,   1},
    {kCtr0SecondInput,       3,     1,     7,   5},
    {kCtr0SecondInput,       5,     3,     13,  1},
    {kCtr0Selects,           1,     3,     0,   5},
    {kCtrReset,              2,     2,     2,   1},
    {kCtr1Auxiliary,         1,     1,     0,   8},
    {kCtr1Command,           1,     3,     0,   1},
    {kCtr1Command,           5,     1,     4,   1},
    {kCtr1Command,           6,     1,     5,   2},
    {kCtr1Command,           7,     9,     7,   1},
    {kCtr1OptionsA,          1,     1,     0,   3},
    {kCtr1OptionsA,          3,     1,     4,   1},
    {kCtr1OptionsA,          4,     1,     5,   2},
    {kCtr1OptionsA,          5,     1,     7,   1},
    {kCtr1OptionsA,          6,     1,     8,   3},
    {kCtr1OptionsA,          8,     3,     12,  1},
    {kCtr1OptionsB,          1,     1,     0,   3},
    {kCtr1OptionsB,          3,     1,     4,   1},
    {kCtr1OptionsB,          4,     1,     5,   2},
    {kCtr1OptionsB,          5,     1,     7,   1},
    {kCtr1OptionsB,          6,     1,     8,   5},
    {kCtr1OptionsB,          7,     3,     13,  1},
    {kCtr1InterruptEnable,   1,     3,     0,   1},
    {kCtr1Input,             1,     2,     0,   1},
    {kCtr1Input,             3,     2,     2,   5},
    {kCtr1Input,             5,     4,     12,  1},
    {kCtr1LoadA,             1,     1,     0,   32},
    {kCtr1LoadB,             1,     1,     0,   32},
    {kCtr1Mode,              1,     1,     0,   2},
    {kCtr1Mode,              2,     1,     2,   1},
    {kCtr1Mode,              3,     2,     3,   2},
    {kCtr1Mode,              5,     1,     7,   1},
    {kCtr1Mode,              6,     2,     8,   2},
    {kCtr1Mode,              8,     4,     12,  1},
    {kCtr1SecondInput,       1,     1,     0,   1},
    {kCtr1SecondInput,       3,     1,     7,   5},
    {kCtr1SecondInput,       5,     3,     13,  1},
    {kCtr1Selects,           1,     3,     0,   5},
    {kCtr0Acknowledge,       2,     2,     5,   1},
    {kCtr0Acknowledge,       5,     2,     14,  1},
    {kCtr0SourceEnable,      2,     1,     6,   1},
    {kCtr0SourceEnable,      4,     1,     8,   1},
    {kCtr1Acknowledge,       2,     2,     1,   1},
    {kCtr1Acknowledge,       5,     2,     14,  1},
    {kCtr1SourceEnable,      2,     2,     9,   1},
    {kCtr0Status,            2,     3,     13,  1},
    {kCtr0Count,             1,     1,     0,   32},
    {kCtr0CountLow,          1,     1,     0,   16},
    {kCtr0CountHigh,         1,     1,     0,   16},
    {kCtr0StoredCount,       1,     1,     0,   32},
    {kCtr0StoredLow,         1,     1,     0,   16},
    {kCtr0StoredHigh,        1,     1,     0,   16},
    {kCtr0Pending,           2,     2,     2,   1},
    {kCtr0Pending,           5,     1,     15,  1},
    {kCtrStates1,            1,     4,     0,   1},
    {kCtrStates1,            6,     1,     12,  1},
    {kCtrStates2,            1,     2,     0,   1},
    {kCtrStates2,            4,     4,     12,  1},
    {kCtrStates3,            1,     16,    0,   1},
    {kCtr1Status,            2,     3,     13,  1},
    {kCtr1Count,             1,     1,     0,   32},
    {kCtr1CountLow,          1,     1,     0,   16},
    {kCtr1CountHigh,         1,     1,     0,   16},
    {kCtr1StoredCount,       1,     1,     0,   32},
    {kCtr1StoredLow,         1,     1,     0,   16},
    {kCtr1StoredHigh,        1,     1,     0,   16},
    {kCtr1Pending,           2,     2,     2,   1},
    {kCtr1Pending,           5,     1,     15,  1},
});
// clang-format on

struct tCtrPairChip : nSylRLP100::tChipDefaults<tCtrRegisterID> {
    static constexpr std::string_view kComponent = "kvvctp";
    static constexpr std::string_view kUnit = "tCtrPair";
    static constexpr auto& kRegisters = kCtrRegisters;
    static constexpr auto& kNumberedFields = kCtrNumberedFields;
    static constexpr u32 kGroupCount = 3;
    static constexpr u32 kWindowSize = 196;
    static constexpr bool kFlushesDirect = false;
};

class tCtrPair final : public nSylRLP100::tRegisterMap<tCtrPairChip>, public iCtrPairFieldWriter {
  public:
    static constexpr u64 kWindowOffset = 0x100;

    using tRegisterMap::tRegisterMap;

    void writeFieldLocked(u32 compositeID, u32 value, nKvDiag100::tStatus2& status) override {
        tRegisterMap::writeFieldLocked(compositeID, value, &status);
    }
};

}  // namespace nKvVct100
