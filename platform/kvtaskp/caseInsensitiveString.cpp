#include "kvtaskp/caseInsensitiveString.h"

#include <algorithm>

#include "kvtaskp/caseFolding.h"

namespace nKvTaskS100 {

namespace {

using tFolded = std::array<char16_t, 3>;

// Answers 0 for a unit outside the table.
template <std::size_t size, std::size_t width>
u32 lookUp(char16_t unit, char16_t first, const char16_t (&table)[size][width], tFolded& folded) {
    if (unit < first || unit - first >= static_cast<i32>(size))
        return 0;
    const auto& units = table[unit - first];
    const auto* const end = std::ranges::find(units, u'\0');
    std::copy(std::begin(units), end, folded.begin());
    return static_cast<u32>(end - units);
}

// A text, folded unit by unit as it is read.
class tFoldedText {
  public:
    explicit tFoldedText(std::u16string_view text) : text_(text) {}

    static constexpr i32 kEnd = -1;
    i32 next() {
        if (read_ == folded_) {
            if (text_.empty())
                return kEnd;
            folded_ = foldCase(text_.front(), units_);
            read_ = 0;
            text_.remove_prefix(1);
        }
        return units_[read_++];
    }

  private:
    std::u16string_view text_;
    tFolded units_;
    u32 folded_ = 0, read_ = 0;
};

// The first place where two texts differ.
struct tDifference {
    i32 a, b;

    tDifference(std::u16string_view textA, std::u16string_view textB) {
        const auto [restA, restB] = std::ranges::mismatch(textA, textB);
        tFoldedText foldedA({restA, textA.end()}), foldedB({restB, textB.end()});
        do {
            a = foldedA.next();
            b = foldedB.next();
        } while (a == b && a != tFoldedText::kEnd);
    }
};

}  // namespace

u32 foldCase(char16_t unit, tFolded& folded) {
    u32 count = lookUp(unit, 0x0041, kLatin, folded);
    if (count == 0 && unit >= 0x1E00)
        count = lookUp(unit, 0x1E00, kLatinAdditional, folded) +
                lookUp(unit, 0x2160, kRomanNumerals, folded) + lookUp(unit, 0x24B6, kCircledLetters, folded) +
                lookUp(unit, 0xFB00, kLigatures, folded) + lookUp(unit, 0xFF21, kFullWidthLetters, folded);
    if (count == 0)
        folded[count++] = unit;
    return count;
}

i32 compareIgnoreCase(std::u16string_view a, std::u16string_view b) {
    const tDifference difference(a, b);
    return difference.a == difference.b ? 0 : difference.a < difference.b ? -1 : 1;
}

bool startsWithIgnoreCase(std::u16string_view text, std::u16string_view beginning) {
    return tDifference(text, beginning).b == tFoldedText::kEnd;
}

i32 findIgnoreCase(std::u16string_view text, std::size_t from, std::u16string_view pattern) {
    if (pattern.empty())
        return from <= text.size() ? static_cast<i32>(from) : -1;
    u32 patternUnits = 0;
    for (tFoldedText folded(pattern); patternUnits < 3 && folded.next() != tFoldedText::kEnd;)
        ++patternUnits;
    tFolded folded;
    for (std::size_t index = from; index < text.size(); ++index) {
        if (foldCase(text[index], folded) <= patternUnits &&
            startsWithIgnoreCase(text.substr(index), pattern))
            return static_cast<i32>(index);
    }
    return -1;
}

}  // namespace nKvTaskS100
