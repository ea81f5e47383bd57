#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <string_view>

#include "kvhostp/hostTypes.h"

namespace nKvBroker100 {
class iObjectReader;
class iObjectWriter;
}  // namespace nKvBroker100

namespace nKvDiag100 {

class iReportableTranslator;
class iStatus2Description;

// Negative codes are errors, positive ones warnings. An error is never replaced, a warning only by an error.
// A clean status costs a few stores; nothing here locks, and all but toString and the streams may be used at
// interrupt level.
class tStatus2 {
  public:
    i32 code = 0;

    tStatus2() noexcept {}
    tStatus2(const tStatus2& other) noexcept : code(other.code) {
        if (other.hasOrigin()) [[unlikely]]
            copyOrigin(other);
    }
    tStatus2& operator=(const tStatus2& other) noexcept {
        if (this != &other) {
            clear();
            code = other.code;
            if (other.hasOrigin()) [[unlikely]]
                copyOrigin(other);
        }
        return *this;
    }
    ~tStatus2() {
        if (description_ != nullptr) [[unlikely]]
            releaseDescription();
    }

    bool canSetStatusCode(i32 newCode) const noexcept {
        return code >= 0 && (newCode < 0 || (newCode > 0 && code == 0));
    }
    // Component and file are for diagnosis and may be temporaries. Both answer 1 when the code was taken.
    u32 setStatusCode(i32 newCode, std::string_view component, std::string_view file, i32 line) noexcept;
    u32 setStatusCodeWithDescription(i32 newCode, const iStatus2Description& description,
                                     std::string_view component, std::string_view file, i32 line) noexcept;
    void mergeStatus(const tStatus2& other) noexcept {
        if (canSetStatusCode(other.code)) [[unlikely]]
            *this = other;
    }
    void clear() noexcept {
        if (description_ != nullptr) [[unlikely]]
            releaseDescription();
        code = 0;
        originCode_ = 0;
    }

    const char* getComponent() const noexcept { return hasOrigin() ? component_.data() : ""; }
    const char* getFile() const noexcept { return hasOrigin() ? file_.data() : ""; }
    i32 getLine() const noexcept { return hasOrigin() ? line_ : 0; }
    // This status's own copy; null when there is none.
    iStatus2Description* getDescription() noexcept { return hasOrigin() ? description_ : nullptr; }
    const iStatus2Description* getDescription() const noexcept {
        return hasOrigin() ? description_ : nullptr;
    }
    void setDescription(const iStatus2Description& description) noexcept;

    std::u16string toString(const iReportableTranslator& translator) const;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* streamCode) const;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* streamCode);

  private:
    // Origin and description belong to the code that they were stored with. `code` is public and may be
    // changed without them.
    bool hasOrigin() const noexcept { return originCode_ != 0 && originCode_ == code; }
    void setOrigin(std::string_view component, std::string_view file, i32 line) noexcept;
    void copyOrigin(const tStatus2& other) noexcept;
    void releaseDescription() noexcept;

    i32 originCode_ = 0;
    iStatus2Description* description_ = nullptr;  // in place_ or on the heap
    // Unwritten until a code is stored.
    alignas(8) std::array<std::byte, 64> place_;
    i32 line_;
    std::array<char, 10> component_;
    std::array<char, 101> file_;
};

// Answers which of two codes a status would keep: the first error, or without an error the first warning.
inline i32 mergeStatusCode(i32 first, i32 second) noexcept {
    return first >= 0 && (second < 0 || first == 0) ? second : first;
}

}  // namespace nKvDiag100
