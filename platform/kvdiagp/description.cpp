/*
 * Builds the readable details of an error from numbered, typed values, and copies, stores and
 * reloads them. tStatus2Description clones each value it is given, remembers the line it belongs
 * to, and later joins labels and value texts. The words come from the translator that is passed
 * down; the plain one gives raw numbers and GUIDs. Every toString here goes through makeText,
 * which does nothing on a status that already holds an error and reports a lack of memory in it.
 * The value of a stored item is never null, and the methods rely on that.
 */
#include "kvdiagp/description.h"

#include <algorithm>
#include <charconv>
#include <iterator>

#include "kvdiagp/reportItems.h"
#include "kvdiagp/statusHelpers.h"

namespace nKvDiag100 {

using nKvBroker100::castTo;
using nKvBroker100::iCloneable;
using nKvBroker100::iObjectReader;
using nKvBroker100::iObjectWriter;
using nKvBroker100::readCount;
using nKvBroker100::tGUID;

namespace {

// Narrow texts are widened byte by byte.
std::u16string widen(std::string_view text) {
    std::u16string wide(text.size(), 0);
    // The cast to u8 keeps a byte above 127 from being sign-extended where char is signed: 0xE9
    // becomes 0x00E9, not 0xFFE9.
    std::ranges::transform(text, wide.begin(), [](char unit) { return static_cast<u8>(unit); });
    return wide;
}

// Prints an integer in decimal. The longest u64 has 20 digits and the longest i32 text 11
// characters, so 32 are enough and only the end pointer of to_chars is used.
template <class T>
std::u16string print(T number) {
    std::array<char, 32> text;
    return widen({text.data(), std::to_chars(text.data(), text.data() + text.size(), number).ptr});
}

// Being no template, this overload wins for f64. Fifteen significant digits hide the rounding of
// binary fractions: 0.1 + 0.2 prints as 0.3, where the shortest exact form is 0.30000000000000004.
// Large values get an exponent, so 1e20 prints as 1e+20.
std::u16string print(f64 number) {
    std::array<char, 32> text;
    char* end =
        std::to_chars(text.data(), text.data() + text.size(), number, std::chars_format::general, 15).ptr;
    return widen({text.data(), end});
}

// Only texts go through the translator; numbers look the same with every translator. The branch is
// chosen at compile time, so print is never instantiated for a string.
template <class T>
std::u16string translate(const T& value, const iReportableTranslator& translator) {
    if constexpr (std::is_same_v<T, std::string>)
        return translator.translateText(widen(value));
    else if constexpr (std::is_same_v<T, std::u16string>)
        return translator.translateText(value);
    else
        return print(value);
}

// Runs a translation; without memory for it the text is empty.
template <class F>
std::u16string makeText(tStatus2& status, F&& make, const tOrigin& origin = std::source_location::current()) {
    std::u16string text;
    // A warning does not stop make, an error does. The text is assigned only when make returns, so
    // a text cut off half-way is dropped whole. The default origin is taken where makeText is
    // called, so the status names the calling method and not this helper.
    if (status.code >= 0 && !tryAllocate(nullptr, [&] { text = make(); }))
        raise(status, kStatusNoMemory, origin);
    return text;
}

// Ties an item number to its label. Numbers may share a label, as 43, 122 and 166 share
// "Property", so a label cannot be turned back into a number.
struct tLabel {
    u32 number;
    std::u16string_view text;
};

// clang-format off
constexpr tLabel kLabels[] = {
    {kItemChannel,                   u"Channel"},
    {kItemDevice,                    u"Device"},
    {kItemTerminal,                  u"Terminal"},
    {kItemSource,                    u"Source"},
    {kItemAllowedValues,             u"Allowed values"},
    {kItemConflictingValue,          u"Value"},
    {kItemPhysicalChannel,           u"Physical channel"},
    {kItemNewChannel,                u"New channel"},
    {kItemRequestedValue,            u"Requested value"},
    {kItemAllowedSources,            u"Allowed sources"},
    {kItemAttribute,                 u"Property"},
    {kItemTaskChannelCount,          u"Number of channels"},
    {kItemSamplesPerChannel,         u"Samples per channel"},
    {kItemChannelCount,              u"Number of channels"},
    {kItemScanEntriesNeeded,         u"Scan entries needed"},
    {kItemScanEntriesAvailable,      u"Scan entries available"},
    {kItemRequestedChannel,          u"Requested channel"},
    {kItemRate,                      u"Rate"},
    {kItemValue,                     u"Value"},
    {kItemBufferSize,                u"Buffer size"},
    {kItemMinimumPostTriggerSamples, u"Smallest number of post-trigger samples"},
    {kItemOtherValue,                u"Other value"},
    {kItemPhysicalChannelName,       u"Physical channel"},
    {kItemMaximum,                   u"Maximum"},
    {kItemMinimum,                   u"Minimum"},
    {kItemMissingAttribute,          u"Property"},
    {kItemMaximumRate,               u"Highest rate"},
    {kItemFIFOSize,                  u"FIFO size"},
    {kItemCustomScale,               u"Custom scale"},
    {kItemMaximumSamples,            u"Largest number of samples"},
    {kItemProperty,                  u"Property"},
    {kItemLowLimit,                  u"Minimum"},
    {kItemHighLimit,                 u"Maximum"},
    {kItemTimeout,                   u"Time-out"},
    {kItemMaximumPostTriggerSamples, u"Largest number of post-trigger samples"},
    {kItemCurrentValue,              u"Current value"},
    {kItemOnboardSamples,            u"Onboard memory in samples"},
};
// clang-format on

std::u16string getLabel(u32 number) {
    // The search is linear, so the order of the rows does not matter. A number without a row is
    // still shown: 7 gives "Item 7".
    const tLabel* label = std::ranges::find(kLabels, number, &tLabel::number);
    return label != std::end(kLabels) ? std::u16string(label->text) : u"Item " + print(number);
}

}  // namespace

std::u16string tPlainReportableTranslator::translateText(std::u16string_view text) const {
    return std::u16string(text);
}

std::u16string tPlainReportableTranslator::translateAttribute(i32 attributeID) const {
    return print(attributeID);
}

// The attribute ID is ignored, since no names are known here. A translator with names needs it to
// tell which property the value belongs to.
std::u16string tPlainReportableTranslator::translateAttributeValue(i32, i32 value) const {
    return print(value);
}

std::u16string tPlainReportableTranslator::translateDevice(const tGUID& device) const {
    return widen(device.toString());
}

std::u16string tPlainReportableTranslator::getSeparator() const {
    return u", ";
}

std::u16string tPlainReportableTranslator::getEmptyContainerText() const {
    return u"(none)";
}

// The translator is not asked, so the device appears as its GUID even when the translator knows a
// name for it. Without a device the text is empty.
std::u16string iStatus2Description::toString(const iReportableTranslator&, tStatus2& status) const {
    const tGUID* device = getDeviceGUID();
    return makeText(status, [&] { return device != nullptr ? widen(device->toString()) : std::u16string(); });
}

// Null tells setDescription that nothing was placed, and it falls back to clone. A description
// that must be kept at interrupt level has to override this, because clone is not tried there.
iStatus2Description* iStatus2Description::copyInto(void*, std::size_t) const noexcept {
    return nullptr;
}

const tGUID* iStatus2Description::getDeviceGUID() const noexcept {
    return nullptr;
}

// With an error already in the status, or without memory, the object is still constructed but
// holds no values.
template <class T>
tIntrinsicTypeReportable<T>::tIntrinsicTypeReportable(const T& value, tStatus2& status) {
    if (status.code >= 0 && !tryAllocate(nullptr, [&] { values_.push_back(value); }))
        raise(status, kStatusNoMemory, {"tIntrinsicTypeReportable", tReportID{71}});
}

// The vector is moved, which allocates nothing, so this constructor raises no error of its own.
template <class T>
tIntrinsicTypeReportable<T>::tIntrinsicTypeReportable(std::vector<T> values, tStatus2& status) {
    if (status.code >= 0)
        values_ = std::move(values);
}

template <class T>
std::u16string tIntrinsicTypeReportable<T>::toString(const iReportableTranslator& translator,
                                                     tStatus2& status) const {
    const auto join = [&] {
        std::u16string text;
        auto* forEmpty = castTo<const iReportableTranslatorForEmptyContainers>(&translator);
        if (values_.empty() && forEmpty != nullptr)
            text = forEmpty->getEmptyContainerText();
        // The separator goes before each value but the first. With the plain translator 1, 2 and 3
        // give "1, 2, 3", and an empty list gives "(none)".
        for (std::size_t i = 0; i < values_.size(); ++i)
            text += (i > 0 ? translator.getSeparator() : u"") + translate(values_[i], translator);
        return text;
    };
    return makeText(status, join, {"tIntrinsicTypeReportable", tReportID{129}});
}

// The member bodies are in this file, so other files can link only against the types listed here.
// A new type needs a line here, a branch in translate if print cannot take it, and a row in
// registerClasses.
template class tIntrinsicTypeReportable<i32>;
template class tIntrinsicTypeReportable<u32>;
template class tIntrinsicTypeReportable<u64>;
template class tIntrinsicTypeReportable<f64>;
template class tIntrinsicTypeReportable<std::string>;
template class tIntrinsicTypeReportable<std::u16string>;

tGUIDReportable::tGUIDReportable(const nKvBroker100::tGUID& guid) : guid_(guid) {}

tPropertyIDReportable::tPropertyIDReportable(i32 attributeID) : attributeID_(attributeID) {}

tEnumPropertyReportable::tEnumPropertyReportable(i32 attributeID, i32 value)
    : attributeID_(attributeID), value_(value) {}

std::u16string tGUIDReportable::toString(const iReportableTranslator& translator, tStatus2& status) const {
    return makeText(status, [&] { return translator.translateDevice(guid_); });
}

std::u16string tPropertyIDReportable::toString(const iReportableTranslator& translator,
                                               tStatus2& status) const {
    return makeText(status, [&] { return translator.translateAttribute(attributeID_); });
}

std::u16string tEnumPropertyReportable::toString(const iReportableTranslator& translator,
                                                 tStatus2& status) const {
    return makeText(status, [&] { return translator.translateAttributeValue(attributeID_, value_); });
}

// Every value is cloned, so the two lists share no objects. A constructor has no status to report
// to, so a failed clone is thrown as bad_alloc and the values copied so far are freed.
tStatus2Description::tStatus2Description(const tStatus2Description& other)
    : header_(other.header_), line_(other.line_) {
    items_.reserve(other.items_.size());
    for (const tReportItem& item : other.items_) {
        auto value = nKvBroker100::takeAs<iVariantReportable>(item.value->clone(nullptr), nullptr);
        if (value == nullptr)
            throw std::bad_alloc();
        items_.push_back({item.number, item.line, std::move(value)});
    }
}

// The copy is made first and may throw; only moves and plain stores follow. A failure therefore
// leaves this object as it was, and self-assignment works.
tStatus2Description& tStatus2Description::operator=(const tStatus2Description& other) {
    tStatus2Description copy(other);
    header_ = copy.header_;
    line_ = copy.line_;
    items_ = std::move(copy.items_);
    return *this;
}

// The value is cloned, so the caller keeps its own and may pass a temporary. A number may be added
// repeatedly; findReportItem tells the items apart by occurrence, counted from 0. On failure the
// list stays as it was.
void tStatus2Description::addReportItem(u32 number, const iVariantReportable& value, tStatus2& status) {
    if (status.code < 0)
        return;
    auto copy = nKvBroker100::takeAs<iVariantReportable>(value.clone(nullptr), nullptr);
    if (copy == nullptr || !tryAllocate(nullptr, [&] { items_.push_back({number, line_, std::move(copy)}); }))
        raise(status, kStatusNoMemory);
}

// Affects later items only. Two calls in a row still give one line break, because toString just
// compares the lines of neighbouring items.
void tStatus2Description::addNewLine(tStatus2& status) {
    if (status.code >= 0)
        ++line_;
}

bool tStatus2Description::hasReportItem(u32 number) const {
    return std::ranges::find(items_, number, &tReportItem::number) != items_.end();
}

std::u16string tStatus2Description::toString(const iReportableTranslator& translator,
                                             tStatus2& status) const {
    return makeText(status, [&] {
        std::u16string text;
        const tReportItem* previous = nullptr;
        for (const tReportItem& item : items_) {
            if (previous != nullptr)
                text += previous->line == item.line ? u"; " : u"\n";
            // A report value that runs out of memory raises the status itself and returns an empty
            // text. The loop goes on, so its label and the later ones are still appended.
            text += getLabel(item.number) + u": " + item.value->toString(translator, status);
            previous = &item;
        }
        return text;
    });
}

// An item 1 that holds something other than a GUID is passed over and the search goes on. The
// pointer leads into the item's value and is valid only as long as that value.
const tGUID* tStatus2Description::getDeviceGUID() const noexcept {
    for (const tReportItem& item : items_)
        if (auto* device = castTo<const tGUIDReportable>(item.value.get());
            device != nullptr && item.number == 1)
            return &device->getValue();
    return nullptr;
}

nKvBroker100::tClass tStatus2Description::getClass(i32*) const {
    return nKvBroker100::staticGetClass<tStatus2Description>();
}

std::unique_ptr<iCloneable> tStatus2Description::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

// readExternal expects exactly this order, so the two must change together. line_ is not written;
// the reader derives it from the items.
void tStatus2Description::writeExternal(iObjectWriter& writer, i32* code) const {
    writer.writeU32(header_, code);
    writer.writeU32(static_cast<u32>(items_.size()), code);
    for (const tReportItem& item : items_) {
        writer.writeU32(item.number, code);
        writer.writeU32(item.line, code);
        writeObject(writer, item.value.get(), code);
    }
}

void tStatus2Description::readExternal(iObjectReader& reader, i32* code) {
    if (hasFailed(code))
        return;
    // Everything is read into a separate object under a separate code. A failure half-way leaves
    // this description untouched, and the caller's code is set once, at the end.
    i32 ownCode = 0;
    tStatus2Description read(reader.readU32(&ownCode));
    for (u32 left = readCount(reader, &ownCode); left > 0 && !hasFailed(&ownCode); --left) {
        // Initialisers in braces are evaluated from left to right, which keeps the reads in the
        // written order: number, line, value. Function arguments would not guarantee that.
        tReportItem item{reader.readU32(&ownCode), reader.readU32(&ownCode),
                         nKvBroker100::readObject<iVariantReportable>(reader, &ownCode)};
        // A null is refused even when the read itself succeeded, because toString and the copy
        // constructor use the value without a check.
        if (item.value == nullptr) {
            setCode(&ownCode, kStatusInconsistent);
            break;
        }
        // Items added after reading continue on the line of the last item read.
        read.line_ = item.line;
        tryAllocate(&ownCode, [&] { read.items_.push_back(std::move(item)); });
    }
    if (!hasFailed(&ownCode)) {
        header_ = read.header_;
        line_ = read.line_;
        items_ = std::move(read.items_);
    }
    setCode(code, ownCode);
}

}  // namespace nKvDiag100
