/*
 * Converts between narrow text and UTF-16, either into a target of the caller or into a new
 * string. widenBytes maps byte to unit by itself; the other two go through convert, which calls
 * the platform with the code page of the language. The string versions run the same functions
 * twice by way of makeText: first without a target to learn the length, then into a string of that
 * size. An error in the status turns later calls into no-ops, which is what lets makeText go on
 * without a check of its own.
 */
#include "kvvarorlp/values/textConversion.h"

#include <algorithm>
#include <limits>

#include "kvhostp/hostMemory.h"
#include "kvhostp/win32.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {

namespace {

// The platform counts in i32, so the casts in callPlatform rely on this limit having been checked.
constexpr std::size_t kLongest = std::numeric_limits<i32>::max();

// One ID for each way to fail, and one set for each direction. noRoom is for a target that exists
// but has no units, tooSmall for one that the platform finds too short, noEnd for one that lacks
// just the unit for the terminating zero.
struct tConversionReports {
    tReportID tooLong, noRoom, tooSmall, failed, noEnd;
};
constexpr tConversionReports kToWide{
    .tooLong = tReportID{1707},
    .noRoom = tReportID{1723},
    .tooSmall = tReportID{1735},
    .failed = tReportID{1739},
    .noEnd = tReportID{1746},
};
constexpr tConversionReports kToNarrow{
    .tooLong = tReportID{1762},
    .noRoom = tReportID{1778},
    .tooSmall = tReportID{1791},
    .failed = tReportID{1795},
    .noEnd = tReportID{1802},
};

u32 getCodePage(u32 language) {
    constexpr u32 kCodePages[] = {0, 1252, 1252, 1252, 932, 949, 936};
    // A language beyond the table gives 65535 instead of a read past its end.
    return language < std::size(kCodePages) ? kCodePages[language] : 65535;
}

// A target of size 0 makes the platform answer the length needed and write nothing. makeText
// relies on that.
i32 callPlatform(u32 codePage, std::string_view text, std::span<char16_t> target) {
    return MultiByteToWideChar(codePage, 0, text.data(), static_cast<i32>(text.size()), target.data(),
                               static_cast<i32>(target.size()));
}

i32 callPlatform(u32 codePage, std::u16string_view text, std::span<char> target) {
    return WideCharToMultiByte(codePage, 0, text.data(), static_cast<i32>(text.size()), target.data(),
                               static_cast<i32>(target.size()));
}

template <class Text>
Text cut(Text text, tTextEnd end) {
    // Without a zero, find gives npos and substr keeps the whole text.
    return end == tTextEnd::kTerminated ? text.substr(0, text.find(typename Text::value_type{})) : text;
}

// Runs after the text is in place. Three units in a target of 3 stay as they are, but leave no
// unit for the zero and give an error.
template <class Unit>
void terminate(std::span<Unit> target, std::size_t length, tTextEnd end, tReportID id, tStatus2& status) {
    if (end == tTextEnd::kCounted || target.data() == nullptr)
        return;
    if (length < target.size())
        target[length] = Unit{};
    else
        raise(status, kStatusTargetTooSmall, {"nString", id});
}

template <class From, class To>
std::size_t convert(std::basic_string_view<From> text, std::span<To> target, u32 language, tTextEnd end,
                    tStatus2& status) {
    if (status.code < 0)
        return 0;
    const tConversionReports& reports = sizeof(To) == 1 ? kToNarrow : kToWide;
    if (text.size() > kLongest || target.size() > kLongest) {
        raise(status, kStatusTextTooLong, {"nString", reports.tooLong});
        return 0;
    }
    text = cut(text, end);
    std::size_t length = 0;
    // The platform treats a length of 0 as an error, so empty text skips the call and goes
    // straight to its terminating zero.
    if (!text.empty()) {
        // Size 0 would ask the platform for the length. That is meant only when the target has no
        // data; an existing but empty target must fail instead.
        const bool hasRoom = target.data() == nullptr || !target.empty();
        length = hasRoom ? callPlatform(getCodePage(language), text, target) : 0;
        constexpr u32 kErrorInsufficientBuffer = 122;
        // GetLastError means something only right after a call that failed, hence the test for 0
        // before it.
        if (!hasRoom || (length == 0 && GetLastError() == kErrorInsufficientBuffer)) {
            raise(status, kStatusTargetTooSmall, {"nString", hasRoom ? reports.tooSmall : reports.noRoom});
            return target.size();
        }
        // Text that is not empty never converts to nothing, so 0 units here mean that the platform
        // failed.
        if (length == 0) {
            raise(status, sizeof(To) == 1 ? kStatusTextNotNarrow : kStatusTextNotWide,
                  {"nString", reports.failed});
            return 0;
        }
    }
    terminate(target, length, end, reports.noEnd, status);
    return length;
}

// Asks for the length, then converts.
template <class Unit, class Convert>
std::basic_string<Unit> makeText(Convert&& convert, tReportID id, tStatus2& status) {
    std::basic_string<Unit> text;
    // An empty span has null data, which is the request for the length.
    const std::size_t length = convert(std::span<Unit>());
    if (!tryAllocate(nullptr, [&] { text.resize(length); }))
        raise(status, kStatusNoMemory, {"nString", id});
    else
        convert(std::span(text));
    return text;
}

}  // namespace

std::size_t widenBytes(std::string_view text, std::span<char16_t> target, tTextEnd end, tStatus2& status) {
    if (status.code < 0)
        return 0;
    text = cut(text, end);
    if (target.data() == nullptr)
        return text.size();
    const std::size_t length = std::min(text.size(), target.size());
    // Going through u8 keeps bytes from 0x80 up from being sign-extended: 0xE9 becomes 0x00E9, not
    // 0xFFE9.
    std::transform(text.begin(), text.begin() + length, target.begin(),
                   [](char c) { return static_cast<u8>(c); });
    // What fitted is already copied. The zero is tried only for a text that fitted whole, so that
    // one call does not raise both errors.
    if (length < text.size())
        raise(status, kStatusTargetTooSmall, {"nString", tReportID{end == tTextEnd::kCounted ? 2348 : 2369}});
    else
        terminate(target, length, end, tReportID{2369}, status);
    return length;
}

std::size_t narrowToWide(std::string_view text, std::span<char16_t> target, u32 language, tTextEnd end,
                         tStatus2& status) {
    return convert(text, target, language, end, status);
}

std::size_t wideToNarrow(std::u16string_view text, std::span<char> target, u32 language, tTextEnd end,
                         tStatus2& status) {
    return convert(text, target, language, end, status);
}

std::u16string bytesToWideString(std::string_view text, tStatus2& status) {
    return makeText<char16_t>(
        [&](std::span<char16_t> target) { return widenBytes(text, target, tTextEnd::kCounted, status); },
        tReportID{1020}, status);
}

std::u16string narrowStringToWide(std::string_view text, u32 language, tStatus2& status) {
    return makeText<char16_t>(
        [&](std::span<char16_t> target) {
            return narrowToWide(text, target, language, tTextEnd::kCounted, status);
        },
        tReportID{1061}, status);
}

std::string wideStringToNarrow(std::u16string_view text, u32 language, tStatus2& status) {
    return makeText<char>(
        [&](std::span<char> target) {
            return wideToNarrow(text, target, language, tTextEnd::kCounted, status);
        },
        tReportID{1061}, status);
}

}  // namespace nSylRLP100
