#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kvdiagp/status.h"

namespace nKvRtkit100 {

// An INI file in memory. Names match in any letter case; of a key that is given twice the later value counts,
// and a section may be given in pieces. A long value may stand in parts, as "Text Line1", "Text Line2" and so
// on, which become "Text". What is no header, key or comment is ignored.
class tIniFile {
  public:
    enum tOption : u32 {
        kKeepsEmptyValues = 1,
        kRemovesDoubleQuotes = 2,
        kRemovesSingleQuotes = 4,
        kSeparatesByColonToo = 8,  // and keeps the keys before the first header, in a section "(null)"
    };
    explicit tIniFile(u32 options = kRemovesDoubleQuotes) : options_(options) {}

    // Without an error false means that there is no such file.
    bool open(const char* path, nKvDiag100::tStatus2& status);
    bool sectionExists(std::string_view section) const;
    bool itemExists(std::string_view section, std::string_view key) const;
    // An unsigned decimal number. kStatusNoSuchItem: there is none; kStatusValueExceeds32Bits: something
    // else.
    bool getValue(std::string_view section, std::string_view key, u32& value,
                  nKvDiag100::tStatus2& status) const;
    // Empty when there is none. Lives as long as the file stays as it is.
    std::string_view getText(std::string_view section, std::string_view key) const;

  private:
    struct tItem {
        std::string name, value;
    };
    struct tSection {
        std::string name;
        std::vector<tItem> items;
    };

    void parse(std::string_view text);
    void parseItem(std::string_view line, tSection*& section);
    std::string_view removeQuotes(std::string_view value) const;
    const tItem* findItem(std::string_view section, std::string_view key) const;

    const u32 options_;
    std::vector<tSection> sections_;
};

}  // namespace nKvRtkit100
