/*
 * Converts numbers to text and text to numbers, in bases up to 36. Reading works on a string view
 * that shrinks from the front: blanks go first, then a prefix, then digits until one does not
 * belong to the base. Wide text takes a detour through a narrow copy and the C library, both for
 * reading and for formatting.
 */
#include "kvvarorlp/values/numberText.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <limits>

namespace nSylRLP100 {

namespace {

constexpr std::string_view kDigits = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";

// What is no digit gives the largest u32, which is below no base and so ends takeDigits.
u32 getDigit(char c) {
    const std::size_t digit = kDigits.find(c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c);
    return digit < kDigits.size() ? static_cast<u32>(digit) : std::numeric_limits<u32>::max();
}

// Leaves the view at the first character it did not take, which lets stringToUnsigned look for
// '#'. Larger values wrap modulo 2^32.
u32 takeDigits(std::string_view& text, u32 base) {
    u32 value = 0;
    for (; !text.empty() && getDigit(text.front()) < base; text.remove_prefix(1))
        value = value * base + getDigit(text.front());
    return value;
}

}  // namespace

std::string unsignedToString(u32 value, u32 base) {
    std::string text;
    // Runs at least once, so that 0 gives "0" and not an empty text.
    do {
        text.insert(text.begin(), kDigits[value % base]);
        value /= base;
    } while (value != 0);
    return text;
}

u32 stringToUnsigned(std::string_view text) {
    text = skipBlanks(text);
    if (text.starts_with("0x")) {
        text.remove_prefix(2);
        return takeDigits(text, 16);
    }
    const u32 value = takeDigits(text, 10);
    if (!text.starts_with('#'))
        return value;
    text.remove_prefix(1);
    // The number read so far was the base: "16#C" gives 16, then 12. With nothing before '#', the
    // base is 0 and no digit is taken.
    return takeDigits(text, value);
}

i32 stringToSigned(std::string_view text) {
    text = skipBlanks(text);
    if (!text.starts_with('-'))
        return static_cast<i32>(stringToUnsigned(text));
    text.remove_prefix(1);
    // Subtracting unsigned wraps, so "-2147483648" reaches the lowest i32 without signed overflow.
    return static_cast<i32>(0 - stringToUnsigned(text));
}

u32 wideToUnsigned(std::u16string_view text, std::size_t* end, i32 base) {
    constexpr i64 kLargest = std::numeric_limits<u32>::max();
    std::string narrow;
    // One char for each unit keeps offsets equal, so that the end found in the copy holds for the
    // text.
    std::ranges::transform(text, std::back_inserter(narrow),
                           [](char16_t unit) { return unit < 0x80 ? static_cast<char>(unit) : '?'; });
    char* rest = nullptr;
    const i64 value = std::strtoll(narrow.c_str(), &rest, base);
    if (end != nullptr)
        *end = static_cast<std::size_t>(rest - narrow.c_str());
    // Negative numbers wrap, "-1" to 0xFFFFFFFF; too large ones of either sign give 0xFFFFFFFF.
    return static_cast<u32>(value < -kLargest || value > kLargest ? kLargest : value);
}

std::size_t wideFormat(std::span<char16_t> target, const char* format, ...) {
    if (target.empty())
        return 0;
    std::string narrow(target.size(), '\0');
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(narrow.data(), narrow.size(), format, arguments);
    va_end(arguments);
    const std::size_t length = narrow.find('\0');
    // Copies the terminating zero too. A target of 4 units gets "123" from 12345, and the answer
    // is 3.
    std::transform(narrow.begin(), narrow.begin() + length + 1, target.begin(),
                   [](char c) { return static_cast<u8>(c); });
    return length;
}

}  // namespace nSylRLP100
