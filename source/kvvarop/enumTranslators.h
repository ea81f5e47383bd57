/*
 * Checks the choices made in settings blocks and turns them into codes for register fields. Each
 * translator pairs a mask of accepted values with a short list of those whose code differs from
 * the value. The tables below differ by chip in what they accept, while one call operator serves
 * them all.
 */
#pragma once

#include <array>

#include "kvvarorlp/statusHelpers.h"

// The choices of the settings blocks, and what the register fields want for them. A value is taken over as it
// is, unless its row says otherwise.
namespace nSylP100 {

// Both ends count: bits(1, 10) is 0x7FF without bit 0, or 0x7FE. The case for 31 avoids a shift by
// 32, which is undefined.
constexpr u32 bits(u32 first, u32 last) {
    return (last >= 31 ? 0xFFFFFFFF : (1u << (last + 1)) - 1) & ~((1u << first) - 1);
}

struct tTranslator {
    struct tException {
        u8 value, code;
    };

    const char* unit;
    u32 accepted;  // bit n: value n is a choice
    // Rows not given are {0, 0}, which maps 0 to itself. The first match wins, so a real row for 0
    // comes ahead of them.
    std::array<tException, 10> exceptions{};
    // Can equal the code of a valid choice, so a caller must go by the status and not by the
    // result.
    u32 errorResult = 0;

    // A value that is no choice gives kStatusInconsistent.
    constexpr u32 operator()(u32 value, nKvDiag100::tStatus2& status,
                             std::source_location place = std::source_location::current()) const {
        // The range is tested first, because a shift by 32 or more is undefined.
        if (value >= 32 || (accepted >> value & 1) == 0) {
            raise(status, kStatusInconsistent, {unit, place});
            return errorResult;
        }
        for (const tException& exception : exceptions) {
            if (exception.value == value)
                return exception.code;
        }
        return value;
    }
};

struct tAITimingTranslators {
    tTranslator startImmediate, convertOption, convertSource, siClockOverride, scanStart, pauseTrigger,
        scanStop, siTimebase, siOption, recordStart, recordReference;
};

// clang-format off
namespace nTranslators {

inline constexpr char kAI[] = "aiEnumTranslators", kTrigger[] = "analogTriggerEnumTranslators",
                      kAO[] = "aoEnumTranslators", kFrontEnd[] = "couplingEnumTranslators",
                      kPLL[] = "pllEnumTranslators";

// There are no exceptions here, so each accepted value is its own code. Value 31 often stands
// apart: scanStart takes 19 and 31 but refuses 20.
inline constexpr tAITimingTranslators kQRTAITiming{
    .startImmediate   = {kAI, bits(0, 1)},
    .convertOption    = {kAI, bits(0, 1)},
    .convertSource    = {kAI, bits(0, 31)},
    .siClockOverride  = {kAI, bits(0, 1)},
    .scanStart        = {kAI, bits(0, 19) | bits(31, 31)},
    .pauseTrigger     = {kAI, bits(0, 17) | bits(31, 31)},
    .scanStop         = {kAI, bits(0, 19) | bits(31, 31)},
    .siTimebase       = {kAI, bits(0, 17) | bits(19, 19) | bits(31, 31)},
    .siOption         = {kAI, bits(0, 1)},
    .recordStart      = {kAI, bits(0, 18) | bits(31, 31)},
    .recordReference  = {kAI, bits(0, 17) | bits(31, 31)},
};
// For siTimebase, 0 becomes 28, while 28 itself is refused. A result of 0 from it therefore comes
// with an error.
inline constexpr tAITimingTranslators kTarselAITiming{
    .startImmediate   = {kAI, bits(0, 1)},
    .convertOption    = {kAI, bits(0, 1)},
    .convertSource    = {kAI, bits(0, 27) | bits(30, 31)},
    .siClockOverride  = {kAI, bits(0, 1)},
    .scanStart        = {kAI, bits(0, 31)},
    .pauseTrigger     = {kAI, bits(0, 17) | bits(20, 27) | bits(30, 31)},
    .scanStop         = {kAI, bits(0, 27) | bits(30, 31)},
    .siTimebase       = {kAI, bits(0, 17) | bits(19, 27) | bits(29, 31), {{{0, 28}}}},
    .siOption         = {kAI, bits(0, 1)},
    .recordStart      = {kAI, bits(0, 27) | bits(30, 31)},
    .recordReference  = {kAI, bits(0, 17) | bits(20, 27) | bits(30, 31)},
};

inline constexpr tTranslator kQRTTriggerSource    {kTrigger, bits(0, 1)};
// Values 0 and 2 share code 1, so the choice cannot be told from the code.
inline constexpr tTranslator kTarselTriggerSource {kTrigger, bits(0, 3), {{{0, 1}, {1, 0}, {2, 1}, {3, 2}}}, 1};
// Values 0 to 2 stay as they are, 3 becomes 4 and 4 becomes 6.
inline constexpr tTranslator kTriggerMode         {kTrigger, bits(0, 4), {{{3, 4}, {4, 6}}}};

inline constexpr tTranslator kTarselDACUpdateMode {kAO, bits(0, 2), {{{2, 1}}}};
inline constexpr tTranslator kDACPolarity         {kAO, bits(0, 1)};
inline constexpr tTranslator kHSDACOption         {kAO, bits(0, 1)};
// Value 1 is refused, although 1 is the code that value 2 gets.
inline constexpr tTranslator kHSDACReference      {kAO, bits(0, 0) | bits(2, 2), {{{2, 1}}}};
inline constexpr tTranslator kAOFIFOMode          {kAO, bits(0, 3)};
inline constexpr tTranslator kAOStopMode          {kAO, bits(0, 1)};

inline constexpr tTranslator kCoupling            {kFrontEnd, bits(0, 1)};

// Value 0 is refused. All ten exception rows are in use, so a further one needs a larger array.
inline constexpr tTranslator kPLLReference        {kPLL, bits(1, 10), {{{1, 11}, {2, 12}, {3, 13}, {4, 14}, {5, 15},
                                                                        {6, 16}, {7, 17}, {8, 27}, {9, 20}, {10, 29}}}, 11};

}  // namespace nTranslators
// clang-format on

}  // namespace nSylP100
