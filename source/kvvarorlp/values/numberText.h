#pragma once

#include <algorithm>
#include <span>
#include <string>
#include <string_view>

#include "kvhostp/hostTypes.h"

// Numbers as text. What is no number reads as 0, and what follows one is ignored.
namespace nSylRLP100 {

constexpr bool isBlank(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

constexpr std::string_view skipBlanks(std::string_view text) {
    text.remove_prefix(std::ranges::find_if_not(text, isBlank) - text.begin());
    return text;
}

inline void reverseBytes(std::span<u8> bytes) {
    std::ranges::reverse(bytes);
}

std::string unsignedToString(u32 value, u32 base = 10);  // base 2 to 36, letters in capitals

// "12", "0xC", or "16#C" with the base in front; what exceeds 32 bits is cut off.
u32 stringToUnsigned(std::string_view text);
i32 stringToSigned(std::string_view text);

// As strtoul of the target reads it, base 0 and the clamping of large numbers included. `end` may be null.
u32 wideToUnsigned(std::u16string_view text, std::size_t* end, i32 base);

// Formats as printf does and answers the length; what exceeds the target is cut off before its last zero.
[[gnu::format(printf, 2, 3)]] std::size_t wideFormat(std::span<char16_t> target, const char* format, ...);

}  // namespace nSylRLP100
