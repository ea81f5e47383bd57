#include "kvvarorlp/registers/tVCTCtrHelper.h"

#include "kvchipp/runAtomically.h"

namespace nKvVct100 {
namespace {

struct tCounterField {
    tCtrRegisterID register0, register1;
    u8 field0, field1;
};
constexpr auto kNoRegister = static_cast<tCtrRegisterID>(0xFFFF);

// clang-format off
constexpr tCounterField kCounterFields[tVCTCtrHelper::kFieldCount] = {
    // counter 0            counter 1             fields
    {kCtr0Auxiliary,       kCtr1Auxiliary,        0,  0},  // 0
    {kCtr0Command,         kCtr1Command,          1,  1},  // 1
    {kCtr0Command,         kCtr1Command,          2,  2},  // 2
    {kCtr0Command,         kCtr1Command,          3,  3},  // 3
    {kCtr0Command,         kCtr1Command,          5,  5},  // 4
    {kCtr0Command,         kCtr1Command,          6,  6},  // 5
    {kCtr0Command,         kCtr1Command,          7,  7},  // 6
    {kCtr0Command,         kCtr1Command,          8,  8},  // 7
    {kCtr0Command,         kCtr1Command,          9,  9},  // 8
    {kCtr0Command,         kCtr1Command,         10, 10},  // 9
    {kCtr0Command,         kCtr1Command,         11, 11},  // 10
    {kCtr0Command,         kCtr1Command,         12, 12},  // 11
    {kCtr0Command,         kCtr1Command,          1,  1},  // 12
    {kCtr0Command,         kCtr1Command,          2,  2},  // 13
    {kCtr0Command,         kCtr1Command,          5,  5},  // 14
    {kCtr0OptionsB,        kCtr1OptionsB,         1,  1},  // 15
    {kCtr0OptionsB,        kCtr1OptionsB,         3,  3},  // 16
    {kCtr0OptionsB,        kCtr1OptionsB,         4,  4},  // 17
    {kCtr0OptionsB,        kCtr1OptionsB,         5,  5},  // 18
    {kCtr0OptionsB,        kCtr1OptionsB,         6,  6},  // 19
    {kCtr0OptionsB,        kCtr1OptionsB,         7,  7},  // 20
    {kCtr0OptionsB,        kCtr1OptionsB,         8,  8},  // 21
    {kCtr0OptionsB,        kCtr1OptionsB,         9,  9},  // 22
    {kNoRegister,          kNoRegister,           0,  0},  // 23
    {kNoRegister,          kNoRegister,           0,  0},  // 24
    {kNoRegister,          kNoRegister,           0,  0},  // 25
    {kCtr0Input,           kCtr1Input,            1,  1},  // 26
    {kCtr0Input,           kCtr1Input,            2,  2},  // 27
    {kCtr0Input,           kCtr1Input,            3,  3},  // 28
    {kCtr0Input,           kCtr1Input,            4,  4},  // 29
    {kCtr0Input,           kCtr1Input,            5,  5},  // 30
    {kCtr0Input,           kCtr1Input,            6,  6},  // 31
    {kCtr0Input,           kCtr1Input,            7,  7},  // 32
    {kCtr0Input,           kCtr1Input,            8,  8},  // 33
    {kCtr0LoadA,           kCtr1LoadA,            0,  0},  // 34
    {kCtr0LoadB,           kCtr1LoadB,            0,  0},  // 35
    {kCtr0Mode,            kCtr1Mode,             1,  1},  // 36
    {kCtr0Mode,            kCtr1Mode,             2,  2},  // 37
    {kCtr0Mode,            kCtr1Mode,             3,  3},  // 38
    {kCtr0Mode,            kCtr1Mode,             4,  4},  // 39
    {kCtr0Mode,            kCtr1Mode,             5,  5},  // 40
    {kCtr0Mode,            kCtr1Mode,             6,  6},  // 41
    {kCtr0Mode,            kCtr1Mode,             7,  7},  // 42
    {kCtr0Mode,            kCtr1Mode,             8,  8},  // 43
    {kCtr0Mode,            kCtr1Mode,             9,  9},  // 44
    {kCtr0Mode,            kCtr1Mode,            10, 10},  // 45
    {kCtr0Mode,            kCtr1Mode,            11, 11},  // 46
    {kCtr0SecondInput,     kCtr1SecondInput,      1,  1},  // 47
    {kCtr0SecondInput,     kCtr1SecondInput,      3,  3},  // 48
    {kCtr0SecondInput,     kCtr1SecondInput,      5,  5},  // 49
    {kCtrReset,            kCtrReset,             2,  3},  // 50
    {kCtr0Acknowledge,     kCtr1Acknowledge,      2,  2},  // 51
    {kCtr0Acknowledge,     kCtr1Acknowledge,      3,  3},  // 52
    {kCtr0Acknowledge,     kCtr1Acknowledge,      5,  5},  // 53
    {kCtr0Acknowledge,     kCtr1Acknowledge,      6,  6},  // 54
    {kNoRegister,          kNoRegister,           0,  0},  // 55
    {kNoRegister,          kNoRegister,           0,  0},  // 56
    {kCtr0Status,          kCtr1Status,           2,  2},  // 57
    {kCtr0Status,          kCtr1Status,           3,  3},  // 58
    {kCtr0Status,          kCtr1Status,           4,  4},  // 59
    {kCtr0Count,           kCtr1Count,            1,  1},  // 60
    {kCtr0CountLow,        kCtr1CountLow,         1,  1},  // 61
    {kCtr0CountHigh,       kCtr1CountHigh,        1,  1},  // 62
    {kCtr0StoredCount,     kCtr1StoredCount,      1,  1},  // 63
    {kCtr0StoredLow,       kCtr1StoredLow,        1,  1},  // 64
    {kCtr0StoredHigh,      kCtr1StoredHigh,       1,  1},  // 65
    {kCtr0Pending,         kCtr1Pending,          2,  2},  // 66
    {kCtr0Pending,         kCtr1Pending,          3,  3},  // 67
    {kCtrStates1,          kCtrStates1,           1,  2},  // 68
    {kCtrStates1,          kCtrStates1,           3,  4},  // 69
    {kCtrStates2,          kCtrStates2,           1,  2},  // 70
    {kCtrStates2,          kCtrStates2,           4,  5},  // 71
    {kCtrStates2,          kCtrStates2,           6,  7},  // 72
    {kCtrStates3,          kCtrStates3,           1,  2},  // 73
    {kCtrStates3,          kCtrStates3,           3,  4},  // 74
    {kCtrStates3,          kCtrStates3,           5,  6},  // 75
    {kCtrStates3,          kCtrStates3,           7,  8},  // 76
    {kCtrStates3,          kCtrStates3,           9, 10},  // 77
    {kCtrStates3,          kCtrStates3,          11, 12},  // 78
    {kCtrStates3,          kCtrStates3,          13, 14},  // 79
    {kCtrStates3,          kCtrStates3,          15, 16},  // 80
};

// The fields that are different where the counters enable their interrupts themselves.
constexpr struct {
    u32 index;
    tCounterField field;
} kOwnInterruptFields[] = {
    {15, {kCtr0OptionsA,        kCtr1OptionsA,         1,  1}},
    {16, {kCtr0OptionsA,        kCtr1OptionsA,         3,  3}},
    {17, {kCtr0OptionsA,        kCtr1OptionsA,         4,  4}},
    {18, {kCtr0OptionsA,        kCtr1OptionsA,         5,  5}},
    {19, {kCtr0OptionsA,        kCtr1OptionsA,         6,  6}},
    {20, {kCtr0OptionsA,        kCtr1OptionsA,         8,  8}},
    {21, {kCtr0OptionsA,        kCtr1OptionsA,         9,  9}},
    {22, {kCtr0OptionsA,        kCtr1OptionsA,        10, 10}},
    {23, {kCtr0InterruptEnable, kCtr1InterruptEnable,  1,  1}},
    {24, {kCtr0InterruptEnable, kCtr1InterruptEnable,  2,  2}},
    {25, {kCtr0InterruptEnable, kCtr1InterruptEnable,  3,  3}},
    {55, {kCtr0SourceEnable,    kCtr1SourceEnable,     2,  2}},
    {56, {kCtr0SourceEnable,    kCtr1SourceEnable,     4,  3}},
};
// clang-format on

}  // namespace

u32 tVCTCtrHelper::find(u32 counter, u32 index) const {
    if (index >= kFieldCount)
        return 0xFFFFFFFF;
    const tCounterField* field = &kCounterFields[index];
    if (hasOwnInterrupts_) {
        for (const auto& row : kOwnInterruptFields) {
            if (row.index == index)
                field = &row.field;
        }
    }
    return counter % 2 == 0 ? nSylRLP100::tCompositeID::make(field->register0, field->field0)
                            : nSylRLP100::tCompositeID::make(field->register1, field->field1);
}

// An interrupt handler may give its counter a command while a task gives another, through the same shadow. So
// each write is an atomic sequence.
void tVCTCtrHelper::write(u32 counter, u32 index, u32 value, bool force, nKvDiag100::tStatus2& status) {
    const u32 id = find(counter, index);
    if (status.code >= 0)
        nKvChip100::runAtomically(map_.getBus(), status,
                                  [&] { map_.writeFieldById(id, value, &status, force); });
}

u32 tVCTCtrHelper::read(u32 counter, u32 index, nKvDiag100::tStatus2& status) {
    return map_.readFieldById(find(counter, index), &status);
}

void tVCTCtrHelper::lockConfiguration(u32 counter, nKvDiag100::tStatus2& status) {
    map_.getGroups()[counter % 2].lock(&status);
}

void tVCTCtrHelper::unlockConfiguration(u32 counter, nKvDiag100::tStatus2&) {
    map_.getGroups()[counter % 2].unlock();
}

}  // namespace nKvVct100
