/*
 * Checks case folding on UTF-16 units, and the comparison, prefix test and search that ignore
 * case. One unit may fold to several, so texts of different lengths can be equal. Positions still
 * count the units of the text as it was given.
 */
#include "kvtaskp/caseInsensitiveString.h"

#include <gtest/gtest.h>

#include <string>

using namespace nKvTaskS100;

namespace {

// Three units are the room that the longest fold here needs: U+FB03 becomes ffi. foldCase answers
// how many it wrote.
std::u16string fold(char16_t unit) {
    std::array<char16_t, 3> folded;
    return {folded.data(), foldCase(unit, folded)};
}

// The sum is that of CaseFolding.txt of the Unicode standard, over the units that fold here.
TEST(FoldCase, FollowsTheStandard) {
    u32 sum = 0x811C9DC5, units = 0;
    const auto add = [&sum](u32 byte) { sum = (sum ^ byte) * 0x01000193; };
    const auto addRange = [&](u32 first, u32 last) {
        // The added zero closes each fold, so that units whose folds run together differently
        // cannot give the same bytes.
        for (u32 unit = first; unit <= last; ++unit, ++units)
            for (const char16_t folded : fold(static_cast<char16_t>(unit)) + u'\0') {
                add(folded & 0xFF);
                add(folded >> 8);
            }
    };
    addRange(0x0041, 0x0232);
    addRange(0x1E00, 0x1E9B);
    addRange(0x2160, 0x216F);
    addRange(0x24B6, 0x24CF);
    addRange(0xFB00, 0xFB06);
    addRange(0xFF21, 0xFF3A);
    EXPECT_EQ(units, 729u);
    EXPECT_EQ(sum, 0x0E621F3Bu);

    EXPECT_EQ(fold(u'\u0130'), u"i\u0307");
    EXPECT_EQ(fold(u'\uFB03'), u"ffi");
    // These lie beside or between the ranges above, or in scripts that do not fold here, and must
    // come back unchanged.
    for (const char16_t own :
         u"\0@\u0233\u0391\u0410\u1DFF\u1E9C\u1E9E\u215F\u2170\u24D0\uFB07\uFF20\uFF3B\uFFFF")
        EXPECT_EQ(fold(own), std::u16string(1, own));
}

TEST(CompareIgnoreCase, OrdersFoldedTexts) {
    struct tCase {
        std::u16string_view a, b;
        i32 order;
    };
    // The sharp s folds to ss, so against STRAS half of it is left over and the longer text is
    // greater. Digits are compared as units, not as numbers: PFI2 comes after pfi10.
    for (const tCase& c : {tCase{u"Stra\u00DFe", u"STRASSE", 0},
                           {u"Stra\u00DFe", u"STRAS", 1},
                           {u"a", u"B", -1},
                           {u"ab", u"a", 1},
                           {u"", u"a", -1},
                           {u"", u"", 0},
                           {u"\uFB03x", u"fFIX", 0},
                           {u"\u0391", u"\u03B1", -1},
                           {u"Dev1/PFI2", u"dev1/pfi10", 1}}) {
        EXPECT_EQ(compareIgnoreCase(c.a, c.b), c.order);
        EXPECT_EQ(compareIgnoreCase(c.b, c.a), -c.order);
    }
}

TEST(FindIgnoreCase, FindsWholeLetters) {
    EXPECT_TRUE(startsWithIgnoreCase(u"PFI12", u"pfi1"));
    EXPECT_TRUE(startsWithIgnoreCase(u"\u00DF", u"s"));
    EXPECT_FALSE(startsWithIgnoreCase(u"pfi", u"pfi1"));
    EXPECT_TRUE(startsWithIgnoreCase(u"", u""));

    constexpr std::u16string_view kText = u"/Dev1/PFI0/dev1 \uFB03 \u00DF";
    struct tCase {
        std::size_t from;
        std::u16string_view pattern;
        i32 index;
    };
    // A match must end with a whole letter: s is not found in the sharp s, though it counts as a
    // prefix of it above. The text has 19 units, so an empty pattern is found at 19 but not at 20.
    for (const tCase& c : {tCase{0, u"DEV1", 1},
                           {2, u"DEV1", 11},
                           {12, u"DEV1", -1},
                           {0, u"FFI", 16},
                           {0, u"ffi SS", 16},
                           {0, u"s", -1},
                           {3, u"", 3},
                           {19, u"", 19},
                           {20, u"", -1},
                           {20, u"d", -1}})
        EXPECT_EQ(findIgnoreCase(kText, c.from, c.pattern), c.index) << c.from;
}

}  // namespace
