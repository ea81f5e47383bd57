#pragma once

#include <span>
#include <string>
#include <string_view>

#include "kvdiagp/status.h"

// Narrow text to UTF-16 and back. Languages: 0 the system's own, 1 to 3 Western European, 4 Japanese, 5
// Korean, 6 simplified Chinese. kStatusTextTooLong: longer than 2^31; kStatusTargetTooSmall: the target is
// too small and holds what fitted; kStatusTextNotWide and kStatusTextNotNarrow: no conversion for this
// language; kStatusNoMemory: no memory.
namespace nSylRLP100 {

std::u16string bytesToWideString(std::string_view text, nKvDiag100::tStatus2& status);  // byte by byte
std::u16string narrowStringToWide(std::string_view text, u32 language, nKvDiag100::tStatus2& status);
std::string wideStringToNarrow(std::u16string_view text, u32 language, nKvDiag100::tStatus2& status);

// A counted text may hold zeros. A terminated one ends at the first, and so does what it becomes.
enum class tTextEnd { kCounted, kTerminated };

// Answer the units written, without a terminating zero; for a target without data the units needed.
std::size_t widenBytes(std::string_view text, std::span<char16_t> target, tTextEnd end,
                       nKvDiag100::tStatus2& status);
std::size_t narrowToWide(std::string_view text, std::span<char16_t> target, u32 language, tTextEnd end,
                         nKvDiag100::tStatus2& status);
std::size_t wideToNarrow(std::u16string_view text, std::span<char> target, u32 language, tTextEnd end,
                         nKvDiag100::tStatus2& status);

}  // namespace nSylRLP100
