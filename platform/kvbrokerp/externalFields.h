#pragma once

#include <string>
#include <type_traits>
#include <vector>

#include "kvbrokerp/broker.h"
#include "kvhostp/hostInfo.h"
#include "kvhostp/hostMemory.h"

// A record that crosses from a host to a target lists its members once, in the order in which they travel:
//
//     struct tRecord {
//         u32 count = 0;
//         i32 polarity = -1;
//         static auto listFields(auto& r) { return fields(r.count, r.polarity); }
//     };
//
// Each member's type decides how it travels. Changing a list changes what stored and remote blocks mean.
namespace nKvBroker100 {

template <class Member>
struct tHeldMember {
    Member member;  // a reference, unless it is one of the wrappers below
};

// The list is a function that calls its argument with all members. A tuple of fifty references would do the
// same, and take the compiler many times as long.
template <class... Members>
auto fields(Members&&... members) {
    return [... held = tHeldMember<Members>{members}](auto use) {
        return use(static_cast<Members>(held.member)...);
    };
}

// A 32-bit member that takes 64 bits on the way, the upper half 0.
template <class Member>
struct tAsU64 {
    Member& member;
};
template <class Member>
tAsU64<Member> asU64(Member& member) {
    return {member};
}

// A list to which reading adds: the elements that it has already stay.
template <class Member>
struct tAppended {
    Member& member;
};
template <class Member>
tAppended<Member> appended(Member& member) {
    return {member};
}

template <class Record>
concept iFieldListed = requires(Record& record) { Record::listFields(record); };

template <class Value>
concept iSelfWriting =
    requires(const Value& value, iObjectWriter& writer, i32* code) { value.writeExternal(writer, code); };

template <class Record>
void writeFields(const Record& record, iObjectWriter& writer, i32* code);
template <class Record>
void readFields(Record& record, iObjectReader& reader, i32* code);

inline void writeValue(i16 value, iObjectWriter& writer, i32* code) {
    writer.writeI16(value, code);
}
inline void writeValue(u16 value, iObjectWriter& writer, i32* code) {
    writer.writeU16(value, code);
}
inline void writeValue(i32 value, iObjectWriter& writer, i32* code) {
    writer.writeI32(value, code);
}
inline void writeValue(u32 value, iObjectWriter& writer, i32* code) {
    writer.writeU32(value, code);
}
inline void writeValue(u64 value, iObjectWriter& writer, i32* code) {
    writer.writeU64(value, code);
}
inline void writeValue(f64 value, iObjectWriter& writer, i32* code) {
    writer.writeF64(value, code);
}
inline void writeValue(const std::string& value, iObjectWriter& writer, i32* code) {
    writer.writeString(value, code);
}
inline void writeValue(const std::u16string& value, iObjectWriter& writer, i32* code) {
    writer.writeWideString(value, code);
}
inline void writeValue(const tHostTimeAbsolute& value, iObjectWriter& writer, i32* code) {
    for (auto word = value.words.rbegin(); word != value.words.rend(); ++word)
        writer.writeU32(*word, code);
}
template <class Value>
    requires std::is_enum_v<Value>
void writeValue(Value value, iObjectWriter& writer, i32* code) {
    writeValue(static_cast<std::underlying_type_t<Value>>(value), writer, code);
}
template <iSelfWriting Value>
void writeValue(const Value& value, iObjectWriter& writer, i32* code) {
    value.writeExternal(writer, code);
}
template <iFieldListed Record>
    requires(!iSelfWriting<Record>)
void writeValue(const Record& record, iObjectWriter& writer, i32* code) {
    writeFields(record, writer, code);
}
template <class Element>
void writeValue(const std::vector<Element>& list, iObjectWriter& writer, i32* code) {
    writer.writeU32(static_cast<u32>(list.size()), code);
    for (const Element& element : list)
        writeValue(element, writer, code);
}

// A value that could not be read leaves its member as it was.
template <class Value>
void keepRead(Value& member, Value value, const i32* code) {
    if (!hasFailed(code))
        member = std::move(value);
}
inline void readValue(i16& value, iObjectReader& reader, i32* code) {
    keepRead(value, reader.readI16(code), code);
}
inline void readValue(u16& value, iObjectReader& reader, i32* code) {
    keepRead(value, reader.readU16(code), code);
}
inline void readValue(i32& value, iObjectReader& reader, i32* code) {
    keepRead(value, reader.readI32(code), code);
}
inline void readValue(u32& value, iObjectReader& reader, i32* code) {
    keepRead(value, reader.readU32(code), code);
}
inline void readValue(u64& value, iObjectReader& reader, i32* code) {
    keepRead(value, reader.readU64(code), code);
}
inline void readValue(f64& value, iObjectReader& reader, i32* code) {
    keepRead(value, reader.readF64(code), code);
}
inline void readValue(std::string& value, iObjectReader& reader, i32* code) {
    keepRead(value, reader.readString(code), code);
}
inline void readValue(std::u16string& value, iObjectReader& reader, i32* code) {
    keepRead(value, reader.readWideString(code), code);
}
inline void readValue(tHostTimeAbsolute& value, iObjectReader& reader, i32* code) {
    tHostTimeAbsolute time;
    for (auto word = time.words.rbegin(); word != time.words.rend(); ++word)
        *word = reader.readU32(code);
    keepRead(value, time, code);
}
template <class Value>
    requires std::is_enum_v<Value>
void readValue(Value& value, iObjectReader& reader, i32* code) {
    auto number = static_cast<std::underlying_type_t<Value>>(value);
    readValue(number, reader, code);
    value = static_cast<Value>(number);
}
template <iSelfWriting Value>
void readValue(Value& value, iObjectReader& reader, i32* code) {
    value.readExternal(reader, code);
}
template <iFieldListed Record>
    requires(!iSelfWriting<Record>)
void readValue(Record& record, iObjectReader& reader, i32* code) {
    readFields(record, reader, code);
}

// Adds the elements that the reader holds to the list. The announced count is not trusted with memory: the
// list grows by what really arrives.
template <class Element>
void appendRead(std::vector<Element>& list, iObjectReader& reader, i32* code) {
    for (u32 left = readCount(reader, code); left > 0; --left) {
        Element element{};
        readValue(element, reader, code);
        if (hasFailed(code) || !tryAllocate(code, [&] { list.push_back(std::move(element)); }))
            return;
    }
}
template <class Element>
void readValue(std::vector<Element>& list, iObjectReader& reader, i32* code) {
    list.clear();
    appendRead(list, reader, code);
}

template <class Member>
void writeValue(tAsU64<Member> field, iObjectWriter& writer, i32* code) {
    writer.writeU64(field.member, code);
}
template <class Member>
void readValue(tAsU64<Member> field, iObjectReader& reader, i32* code) {
    keepRead(field.member, static_cast<u32>(reader.readU64(code)), code);
}
template <class Member>
void writeValue(tAppended<Member> field, iObjectWriter& writer, i32* code) {
    writeValue(field.member, writer, code);
}
template <class Member>
void readValue(tAppended<Member> field, iObjectReader& reader, i32* code) {
    appendRead(field.member, reader, code);
}

template <class Record>
void writeFields(const Record& record, iObjectWriter& writer, i32* code) {
    Record::listFields(record)([&](const auto&... member) { (writeValue(member, writer, code), ...); });
}

// Stops at the first value that cannot be read; what follows keeps its value. `code` is not null.
template <class Record>
void readFields(Record& record, iObjectReader& reader, i32* code) {
    Record::listFields(record)([&](auto&&... member) {
        static_cast<void>((... && (readValue(member, reader, code), !hasFailed(code))));
    });
}

template <class Record>
bool haveEqualFields(const Record& first, const Record& second) {
    return Record::listFields(first)([&](const auto&... one) {
        return Record::listFields(second)([&](const auto&... other) { return (... && (one == other)); });
    });
}

// Makes a broker object of a class that lists its fields. Copies come from the class's own constructor, so it
// needs no registration.
template <class Object, class Base>
class tListedObject : public Base {
  public:
    std::unique_ptr<iCloneable> clone(i32* code) const override {
        return copyObject<Object, iCloneable>(static_cast<const Object&>(*this), code);
    }
    void writeExternal(iObjectWriter& writer, i32* code) const override {
        writeFields(static_cast<const Object&>(*this), writer, code);
    }
    void readExternal(iObjectReader& reader, i32* code) override {
        i32 own = 0;
        readFields(static_cast<Object&>(*this), reader, code != nullptr ? code : &own);
    }
};

}  // namespace nKvBroker100
