#pragma once

#include <array>
#include <compare>
#include <string>
#include <string_view>
#include <utility>

#include "kvhostp/hostTypes.h"

// Names of channels, terminals, devices and attributes keep their letter case and are compared without it.
// Latin letters of every kind fold as Unicode has it, so "STRASSE" equals "Stra\u00DFe"; all others, Greek
// and Cyrillic too, stay as they are.
namespace nKvTaskS100 {

u32 foldCase(char16_t unit, std::array<char16_t, 3>& folded);  // 1, 2 or 3: the units written

// -1, 0 or 1: the order of the folded texts.
i32 compareIgnoreCase(std::u16string_view a, std::u16string_view b);
bool startsWithIgnoreCase(std::u16string_view text, std::u16string_view beginning);
// The first index from `from` on where the text starts with the pattern; -1: none. The letter there must
// begin the pattern as a whole: "s" is not found in "\u00DF".
i32 findIgnoreCase(std::u16string_view text, std::size_t from, std::u16string_view pattern);

class tCaseInsensitiveWString {
  public:
    tCaseInsensitiveWString() = default;
    tCaseInsensitiveWString(const char16_t* text) : text_(text != nullptr ? text : u"") {}
    tCaseInsensitiveWString(std::u16string_view text) : text_(text) {}
    tCaseInsensitiveWString(const std::u16string& text) : text_(text) {}
    tCaseInsensitiveWString(std::u16string&& text) : text_(std::move(text)) {}

    const std::u16string& str() const { return text_; }
    const char16_t* c_str() const { return text_.c_str(); }
    std::size_t size() const { return text_.size(); }
    bool empty() const { return text_.empty(); }

    friend bool operator==(const tCaseInsensitiveWString& a, const tCaseInsensitiveWString& b) {
        return compareIgnoreCase(a.text_, b.text_) == 0;
    }
    friend std::weak_ordering operator<=>(const tCaseInsensitiveWString& a,
                                          const tCaseInsensitiveWString& b) {
        return compareIgnoreCase(a.text_, b.text_) <=> 0;
    }

  private:
    std::u16string text_;
};

}  // namespace nKvTaskS100
