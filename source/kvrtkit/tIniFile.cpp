#include "kvrtkit/tIniFile.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <limits>
#include <memory>

#include "kvhostp/hostFile.h"
#include "kvhostp/hostMemory.h"
#include "kvhostp/win32.h"
#include "kvvarorlp/statusHelpers.h"
#include "kvvarorlp/values/numberText.h"

namespace nKvRtkit100 {

using namespace std::string_view_literals;
using nKvDiag100::tReportID;

namespace {

constexpr nKvDiag100::tOrigin kAtOpen{"tIniFile", tReportID{91}}, kAtValue{"tIniFile", tReportID{153}};

std::string_view trim(std::string_view text) {
    text = nSylRLP100::skipBlanks(text);
    while (!text.empty() && nSylRLP100::isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

bool isSameName(std::string_view a, std::string_view b) {
    const auto toUpper = [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; };
    return std::ranges::equal(trim(a), trim(b), {}, toUpper, toUpper);
}

bool readNumber(std::string_view text, u32& number) {
    const char* const end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    return error == std::errc() && rest == end;
}

auto* find(auto& all, std::string_view name) {
    const auto found =
        std::ranges::find_if(all, [name](const auto& one) { return isSameName(one.name, name); });
    return found != all.end() ? &*found : nullptr;
}

// Answers the entry of this name, and adds it when there is none.
auto& provide(auto& all, std::string_view name) {
    auto* const found = find(all, name);
    return found != nullptr ? *found : all.emplace_back(std::string(name));
}

constexpr std::string_view kPartMark = " Line";

// The 2 of "Text Line2"; -1 for a key that is no part.
i32 getPart(std::string_view key) {
    const std::size_t mark = key.find(kPartMark);
    u32 part = 0;
    const bool isPart = mark != key.npos && readNumber(key.substr(mark + kPartMark.size()), part) &&
                        part <= std::numeric_limits<i32>::max();
    return isPart ? static_cast<i32>(part) : -1;
}

// A part 1 takes in all parts behind it, whatever their names and numbers.
template <class Items>
Items joinParts(Items items) {
    Items joined;
    bool isJoining = false;
    for (auto& item : items) {
        const i32 part = getPart(item.name);
        if (isJoining && part != 1 && part != -1) {
            joined.back().value += item.value;
            continue;
        }
        isJoining = part == 1;
        if (isJoining)
            item.name.resize(item.name.find(kPartMark));
        joined.push_back(std::move(item));
    }
    return joined;
}

bool readFile(std::FILE* file, std::string& text) {
    std::array<char, 4096> block;
    while (const std::size_t size = std::fread(block.data(), 1, block.size(), file))
        text.append(block.data(), size);
    return std::ferror(file) == 0;
}

}  // namespace

bool tIniFile::open(const char* path, nKvDiag100::tStatus2& status) {
    sections_.clear();
    if (status.code < 0)
        return false;
    std::unique_ptr<std::FILE, decltype([](std::FILE* opened) { std::fclose(opened); })> file;
    const bool hasMemory = tryAllocate(nullptr, [&] {
        file.reset(hostOpenFile(path, "rb"));
        if (file == nullptr) {
            if (void* const search = FindFirstFileA(path, nullptr); search != INVALID_HANDLE_VALUE) {
                FindClose(search);
                raise(status, kStatusFileNotOpened, kAtOpen);
            }
            return;
        }
        std::string text;
        if (!readFile(file.get(), text))
            raise(status, kStatusFileNotRead, kAtOpen);
        else if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF") ||
                 text.starts_with("\0\0\xFE\xFF"sv))
            raise(status, kStatusInconsistent, kAtOpen);
        else
            parse(text);
    });
    if (!hasMemory)
        raise(status, kStatusNoMemory, kAtOpen);
    return file != nullptr && status.code >= 0;
}

void tIniFile::parse(std::string_view text) {
    if (text.starts_with("\xEF\xBB\xBF"))
        text.remove_prefix(3);
    tSection* section = nullptr;
    while (!text.empty()) {
        const std::size_t length = std::min(text.find_first_of("\r\n\0"sv), text.size());
        const std::string_view line = trim(text.substr(0, length));
        text.remove_prefix(std::min(length + 1, text.size()));
        if (!line.starts_with('[')) {
            parseItem(line, section);
            continue;
        }
        const std::size_t end = line.find(']');
        const std::string_view name = end != line.npos ? trim(line.substr(1, end - 1)) : "";
        if (!name.empty())
            section = &provide(sections_, name);
    }
    for (tSection& each : sections_)
        each.items = joinParts(std::move(each.items));
}

void tIniFile::parseItem(std::string_view line, tSection*& section) {
    const std::size_t separator = line.find_first_of(options_ & kSeparatesByColonToo ? "=:" : "=");
    if (line.starts_with(';') || line.starts_with('#') || separator == line.npos)
        return;
    const std::string_view key = trim(line.substr(0, separator));
    std::string_view value = line.substr(separator + 1);
    if (line[separator] == ':' && value.starts_with('='))
        value.remove_prefix(1);
    value = trim(value);
    if (key.empty() || (value.empty() && (options_ & kKeepsEmptyValues) == 0))
        return;
    if (section == nullptr && (options_ & kSeparatesByColonToo) != 0)
        section = &provide(sections_, "(null)");
    if (section != nullptr)
        provide(section->items, key).value = removeQuotes(value);
}

std::string_view tIniFile::removeQuotes(std::string_view value) const {
    for (const auto& [quote, option] : {std::pair{'"', kRemovesDoubleQuotes}, {'\'', kRemovesSingleQuotes}}) {
        if ((options_ & option) != 0 && value.size() >= 2 && value.starts_with(quote) &&
            value.ends_with(quote))
            return value.substr(1, value.size() - 2);
    }
    return value;
}

const tIniFile::tItem* tIniFile::findItem(std::string_view section, std::string_view key) const {
    const tSection* const found = find(sections_, section);
    return found != nullptr ? find(found->items, key) : nullptr;
}

bool tIniFile::sectionExists(std::string_view section) const {
    return find(sections_, section) != nullptr;
}

bool tIniFile::itemExists(std::string_view section, std::string_view key) const {
    return findItem(section, key) != nullptr;
}

std::string_view tIniFile::getText(std::string_view section, std::string_view key) const {
    const tItem* const item = findItem(section, key);
    return item != nullptr ? item->value : std::string_view();
}

bool tIniFile::getValue(std::string_view section, std::string_view key, u32& value,
                        nKvDiag100::tStatus2& status) const {
    if (status.code < 0)
        return false;
    std::string_view text = trim(getText(section, key));
    if (text.empty()) {
        raise(status, kStatusNoSuchItem, kAtValue);
        return false;
    }
    if (text.starts_with('+'))
        text.remove_prefix(1);
    u32 number = 0;
    if (!readNumber(text, number)) {
        raise(status, kStatusValueExceeds32Bits, kAtValue);
        return false;
    }
    value = number;
    return true;
}

}  // namespace nKvRtkit100
