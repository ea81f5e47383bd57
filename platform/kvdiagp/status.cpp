/*
 * Keeps the most important status code together with its origin and an owned copy of its
 * description. A new code first passes canSetStatusCode; then the code is stored, after it the
 * origin, and last the description, since each step relies on the one before. The description
 * lives in place_ when it fits and otherwise on the heap, and releaseDescription tells the two
 * apart by address.
 */
#include "kvdiagp/status.h"

#include <algorithm>
#include <cstring>
#include <functional>

#include "kvdiagp/description.h"
#include "kvhostp/kernel.h"

namespace nKvDiag100 {

using nKvBroker100::castTo;
using nKvBroker100::iCloneable;

namespace {

// The texts may be this status's own, hence memmove.
void copyComponent(std::string_view text, std::array<char, 10>& place) {
    // One place is kept for the closing zero, so at most 9 characters stay: "abcdefghijkl" becomes
    // "abcdefghi".
    std::size_t length = std::min(text.size(), place.size() - 1);
    std::memmove(place.data(), text.data(), length);
    place[length] = 0;
}

// Of a long file name both ends stay.
void copyFile(std::string_view text, std::array<char, 101>& place) {
    // 49 + 2 + 49 fills the 100 characters before the zero. Of a 120-character name the first 49
    // stay, then "..", then those from index 71 on. Names of up to 100 characters are copied
    // whole.
    constexpr std::size_t kEnd = 49;
    if (text.size() < place.size()) {
        std::memmove(place.data(), text.data(), text.size());
        place[text.size()] = 0;
        return;
    }
    std::memmove(place.data(), text.data(), kEnd);
    std::memcpy(&place[kEnd], "..", 2);
    std::memmove(&place[kEnd + 2], text.data() + text.size() - kEnd, kEnd);
    place[100] = 0;
}

// std::less orders unrelated pointers too, which the plain operator does not promise. A range is
// tested because the interface may lie at an offset within the placed object.
bool isInside(const void* pointer, const std::array<std::byte, 64>& place) {
    std::less<const void*> isBefore;
    return !isBefore(pointer, place.data()) && isBefore(pointer, place.data() + place.size());
}

}  // namespace

void tStatus2::setOrigin(std::string_view component, std::string_view file, i32 line) noexcept {
    // Ties the origin to the current code, so callers must store the code first.
    originCode_ = code;
    copyComponent(component, component_);
    copyFile(file, file_);
    line_ = line;
}

void tStatus2::copyOrigin(const tStatus2& other) noexcept {
    setOrigin(other.component_.data(), other.file_.data(), other.line_);
    if (other.description_ != nullptr)
        setDescription(*other.description_);
}

void tStatus2::releaseDescription() noexcept {
    // An object in place_ was never allocated, so only its destructor is run; a cloned one is
    // deleted.
    if (isInside(description_, place_))
        description_->~iStatus2Description();
    else
        delete description_;
    description_ = nullptr;
}

u32 tStatus2::setStatusCode(i32 newCode, std::string_view component, std::string_view file,
                            i32 line) noexcept {
    if (!canSetStatusCode(newCode))
        return 0;
    // The description belongs to the warning being replaced, or to a code that was changed
    // directly, and must not pass to the new code.
    if (description_ != nullptr)
        releaseDescription();
    code = newCode;
    setOrigin(component, file, line);
    return 1;
}

u32 tStatus2::setStatusCodeWithDescription(i32 newCode, const iStatus2Description& description,
                                           std::string_view component, std::string_view file,
                                           i32 line) noexcept {
    if (!canSetStatusCode(newCode))
        return 0;
    // The old description is not released here, because the argument may be that very object;
    // setDescription checks for this.
    code = newCode;
    setOrigin(component, file, line);
    setDescription(description);
    return 1;
}

void tStatus2::setDescription(const iStatus2Description& description) noexcept {
    if (code == 0 || &description == description_)
        return;
    // The code was changed directly, so the stored origin is not its own. A blank origin makes the
    // description visible to getDescription.
    if (!hasOrigin())
        setOrigin("", "", 0);
    // Must come before copyInto, which may build the new object in the same place_.
    if (description_ != nullptr)
        releaseDescription();
    description_ = description.copyInto(place_.data(), place_.size());
    // Cloning is not tried at interrupt level; the status then keeps its code and origin without a
    // description.
    if (description_ != nullptr || isInterruptLevel())
        return;
    std::unique_ptr<iCloneable> copy = description.clone(nullptr);
    // Ownership is taken over only if the cast succeeds; otherwise the unique_ptr frees the clone.
    description_ = castTo<iStatus2Description>(copy.get());
    if (description_ != nullptr)
        static_cast<void>(copy.release());
}

std::u16string tStatus2::toString(const iReportableTranslator& translator) const {
    if (code == 0)
        return {};
    std::string text = (code < 0 ? "Error " : "Warning ") + std::to_string(code);
    if (hasOrigin())
        text.append(" (")
            .append(getComponent())
            .append(", ")
            .append(getFile())
            .append(", ")
            .append(std::to_string(line_) + ")");
    std::u16string wide(text.begin(), text.end());
    if (const iStatus2Description* description = getDescription()) {
        // A separate status takes failures of the description, so this one stays as it is and at
        // worst details are lost.
        tStatus2 status;
        std::u16string details = description->toString(translator, status);
        if (!details.empty())
            wide += u'\n' + details;
    }
    return wide;
}

void tStatus2::writeExternal(nKvBroker100::iObjectWriter& writer, i32* streamCode) const {
    const iStatus2Description* description = getDescription();
    // A description whose class has an empty name is written as null; code and origin are still
    // kept.
    if (description != nullptr && description->getTObjectClass().getName().empty())
        description = nullptr;
    writer.writeI32(code, streamCode);
    writer.writeString(getComponent(), streamCode);
    writer.writeString(getFile(), streamCode);
    writer.writeI32(getLine(), streamCode);
    writeObject(writer, description, streamCode);
}

void tStatus2::readExternal(nKvBroker100::iObjectReader& reader, i32* streamCode) {
    clear();
    if (hasFailed(streamCode))
        return;
    i32 ownCode = 0;
    i32 newCode = reader.readI32(&ownCode);
    std::string component = reader.readString(&ownCode);
    std::string file = reader.readString(&ownCode);
    i32 line = reader.readI32(&ownCode);
    auto description = nKvBroker100::readObject<iStatus2Description>(reader, &ownCode);
    // A stored code of 0 is not taken, and the unique_ptr then frees the description. Otherwise
    // the status becomes the owner of the heap object.
    if (!hasFailed(&ownCode) && setStatusCode(newCode, component, file, line) != 0)
        description_ = description.release();
    setCode(streamCode, ownCode);
}

}  // namespace nKvDiag100
