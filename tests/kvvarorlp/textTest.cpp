/*
 * Covers the reading and printing of numbers and the conversion between narrow and wide text.
 * Fixed cases come first, then conversions into targets of growing size, then random input checked
 * for properties instead of known results. Conversions share one contract: they return what they
 * produced, put failures into the status, and give empty text when the status already holds an
 * error or the language is unknown.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <vector>

#include "kvhostp/hostMemory.h"
#include "kvvarorlp/values/numberText.h"
#include "kvvarorlp/values/textConversion.h"

using namespace nSylRLP100;
using nKvDiag100::tStatus2;

TEST(numberText, readsNumbers) {
    struct tCase {
        std::string_view text;
        i32 value;
    };
    // Reading stops at the first character that doesn't fit and keeps what it has, 0 if nothing. A
    // base may stand before '#', so 8#17 is 1 * 8 + 7 = 15. A capital X is no prefix, so 0X10 ends
    // after its 0, and 4294967297 wraps around 32 bits to 1.
    for (const tCase& c : {tCase{"  -0x10", -16},
                           {"8#17", 15},
                           {"16#ff", 255},
                           {"2#101", 5},
                           {"12volts", 12},
                           {" \t7 8", 7},
                           {"0X10", 0},
                           {"-", 0},
                           {"", 0},
                           {"4294967297", 1}})
        EXPECT_EQ(stringToSigned(c.text), c.value) << c.text;
    EXPECT_EQ(unsignedToString(0), "0");
    EXPECT_EQ(unsignedToString(4294967295, 16), "FFFFFFFF");
    EXPECT_EQ(unsignedToString(5, 2), "101");
}

TEST(numberText, readsWideNumbersAsTheTargetDoes) {
    struct tCase {
        std::u16string_view text;
        i32 base;
        u32 value;
        std::size_t end;
    };
    // Here end is the index of the first unread character, with leading spaces counted. Too large
    // a number sticks at 0xFFFFFFFF with its digits still consumed, even behind a minus sign,
    // whereas -1 wraps to that value. Base 0 takes the base from the prefix, and a digit outside
    // ASCII is not read at all.
    for (const tCase& c : {tCase{u" 12\u20ACx", 10, 12, 3},
                           {u"0x1Fg", 0, 31, 4},
                           {u"-1", 10, 0xFFFFFFFF, 2},
                           {u"4294967296", 10, 0xFFFFFFFF, 10},
                           {u"-4294967296", 10, 0xFFFFFFFF, 11},
                           {u"\u0661", 10, 0, 0}}) {
        // A value no case expects, so that an end left unset is noticed.
        std::size_t end = 99;
        EXPECT_EQ(wideToUnsigned(c.text, &end, c.base), c.value);
        EXPECT_EQ(end, c.end);
    }
    EXPECT_EQ(wideToUnsigned(u"7", nullptr, 10), 7u);
}

TEST(numberText, cutsWhatDoesNotFit) {
    std::array<char16_t, 6> text;
    text.fill(u'x');
    // The x filling shows that the terminator is written by the call. Six elements hold five
    // characters and the zero, so "port12" is cut to "port1", and the count returned is that of
    // the characters kept.
    EXPECT_EQ(wideFormat(text, "%s%u", "PFI", 7), 4u);
    EXPECT_EQ(std::u16string(text.data()), u"PFI7");
    EXPECT_EQ(wideFormat(text, "%s%u", "port", 12), 5u);
    EXPECT_EQ(std::u16string(text.data()), u"port1");
}

TEST(textConversion, followsTheLanguage) {
    struct tCase {
        u32 language;
        std::string_view narrow;
        std::u16string_view wide;
    };
    // The language selects the encoding: 3 reads 0x80 as the euro sign, while 4, 5 and 6 join two
    // bytes into one character, whose second byte may be plain ASCII such as '{'. An embedded zero
    // is kept, and empty text converts even for the unknown language 9.
    for (const tCase& c : {tCase{0, "\xE9", u"\u00E9"},
                           {3, "\x80", u"\u20AC"},
                           {4, "\x93\xFA\x96{", u"\u65E5\u672C"},
                           {5, "\xC7\xD1", u"\uD55C"},
                           {6, "\xD6\xD0", u"\u4E2D"},
                           {1, {"a\0b", 3}, {u"a\0b", 3}},
                           {9, "", u""}}) {
        tStatus2 status;
        EXPECT_EQ(narrowStringToWide(c.narrow, c.language, status), c.wide) << c.language;
        EXPECT_EQ(wideStringToNarrow(c.wide, c.language, status), c.narrow) << c.language;
        EXPECT_EQ(status.code, 0);
    }
    tStatus2 toWide, toNarrow;
    EXPECT_EQ(narrowStringToWide("a", 9, toWide), u"");
    EXPECT_EQ(wideStringToNarrow(u"a", 9, toNarrow), "");
    EXPECT_EQ(toWide.code, kStatusTextNotWide);
    EXPECT_EQ(toNarrow.code, kStatusTextNotNarrow);
    EXPECT_STREQ(toWide.getComponent(), "sylrp");
    // The letter could be converted, but the error already in the status stops the call.
    EXPECT_EQ(bytesToWideString("a", toWide), u"");

    tStatus2 status;
    // Without a language each byte becomes the unit of the same value, so 0x80 is U+0080 here and
    // not the euro sign.
    EXPECT_EQ(bytesToWideString("\x80\xE9", status), u"\u0080\u00E9");
    const nKvHostSim::tAllocationLimit noMemory(0);
    EXPECT_EQ(bytesToWideString("a", status), u"");
    EXPECT_EQ(status.code, kStatusNoMemory);
}

// Every conversion into targets of all sizes: what fits stands there, and nothing is written behind it.
TEST(textConversion, saysWhenTheTargetIsTooSmall) {
    for (const tTextEnd end : {tTextEnd::kCounted, tTextEnd::kTerminated})
        for (std::size_t size = 0; size <= 5; ++size) {
            // The three letters need a fourth element just when a terminator is asked for. At size
            // 3 all letters are then copied, yet the target still counts as too small.
            const std::size_t needed = end == tTextEnd::kTerminated ? 4 : 3;
            const auto expect = [&](auto convert, auto text) {
                // One element more than the span shows: it must still be 'x' afterwards.
                std::vector<typename decltype(text)::value_type> target(size + 1, 'x');
                tStatus2 status;
                EXPECT_EQ(convert(std::span(target.data(), size), status), std::min<std::size_t>(size, 3));
                EXPECT_EQ(status.code, size < needed ? kStatusTargetTooSmall : 0) << size;
                EXPECT_TRUE(std::equal(target.begin(), target.begin() + std::min<std::size_t>(size, 3),
                                       text.begin()));
                EXPECT_EQ(target[size], 'x');
                // The tests before target[3] also keep the index inside the vector.
                EXPECT_TRUE(end == tTextEnd::kCounted || size < needed || target[3] == 0);
            };
            expect([&](auto target, auto& status) { return widenBytes("abc", target, end, status); },
                   std::u16string(u"abc"));
            expect([&](auto target, auto& status) { return narrowToWide("abc", target, 0, end, status); },
                   std::u16string(u"abc"));
            expect([&](auto target, auto& status) { return wideToNarrow(u"abc", target, 0, end, status); },
                   std::string("abc"));
        }
    tStatus2 status;
    // A span with no storage at all asks for the length, unlike the empty but real target above,
    // which is too small. Counting ends at the embedded zero, hence 1 and no error.
    EXPECT_EQ(widenBytes({"a\0b", 3}, {}, tTextEnd::kTerminated, status), 1u);
    EXPECT_EQ(narrowToWide({"a\0b", 3}, {}, 0, tTextEnd::kTerminated, status), 1u);
    EXPECT_EQ(status.code, 0);
}

// Any bytes become some text, as long as announced, and the same whatever the way there.
TEST(textConversion, takesAnyBytes) {
    // The fixed seed gives the same sequence on each run, so a failing round can be repeated.
    std::mt19937 random(20260);
    for (int round = 0; round < 3000; ++round) {
        std::string bytes(random() % 40, '\0');
        for (char& byte : bytes)
            byte = static_cast<char>(random() % 3 == 0 ? random() % 128 : random());
        const u32 language = random() % 7;
        tStatus2 status;
        // Arbitrary bytes may lose something on the first way there and back. What comes out of
        // that is valid text, so it must survive a second trip unchanged.
        const std::u16string wide = narrowStringToWide(bytes, language, status);
        const std::string narrow = wideStringToNarrow(wide, language, status);
        EXPECT_EQ(wideStringToNarrow(narrowStringToWide(narrow, language, status), language, status), narrow);
        ASSERT_EQ(status.code, 0) << round;

        std::u16string units(random() % 20, u'\0');
        for (char16_t& unit : units)
            unit = static_cast<char16_t>(random() % 4 == 0 ? 0xD800 + random() % 0x800 : random());
        const std::string known = wideStringToNarrow(units, language, status);
        std::vector<char> target(random() % 20 + 1);
        const std::size_t length = wideToNarrow(units, target, language, tTextEnd::kCounted, status);
        // The conversion into a string serves as the reference. When the target is shorter, just
        // the error is checked and the cut content is not compared.
        ASSERT_EQ(status.code, known.size() <= target.size() ? 0 : kStatusTargetTooSmall) << round;
        ASSERT_TRUE(status.code < 0 || std::string(target.data(), length) == known) << round;
    }
}
