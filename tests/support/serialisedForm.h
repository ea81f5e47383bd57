#pragma once

#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "kvbrokerp/externalFields.h"
#include "kvrtp/identifiers.h"

namespace nTest {

// "8:1 7:-1 1:name": operation and value of everything in a stream; "ID" is an empty general identifier.
inline std::string describe(std::span<const u8> bytes) {
    nKvBroker100::tBufferObjectReader reader(bytes);
    std::ostringstream stream;
    i32 code = 0;
    while (const u32 operation = reader.getNextOperation()) {
        stream << (stream.tellp() == 0 ? "" : " ") << operation << ":";
        switch (operation) {
            case 1: stream << reader.readString(&code); break;
            case 5: stream << reader.readI16(&code); break;
            case 6: stream << reader.readU16(&code); break;
            case 7: stream << reader.readI32(&code); break;
            case 8: stream << reader.readU32(&code); break;
            case 10: stream << reader.readU64(&code); break;
            case 12: stream << reader.readF64(&code); break;
            default: return stream.str() + "?";
        }
        if (code != 0)
            return stream.str() + "!";
    }
    std::string text = stream.str();
    const std::string identifier = "8:0 8:0 8:0 8:0 1: 8:0";
    for (auto at = text.find(identifier); at != std::string::npos; at = text.find(identifier))
        text.replace(at, identifier.size(), "ID");
    return text;
}

// "A*3 B" stands for "A A A B"; "-" is the value of an absent primitive or supervisor id.
inline std::string expand(const std::string& pattern) {
    std::string text;
    for (std::size_t at = 0, end; at < pattern.size(); at = end + 1) {
        end = std::min(pattern.find(' ', at), pattern.size());
        std::string word = pattern.substr(at, end - at);
        u32 times = 1;
        if (const auto star = word.find('*'); star != std::string::npos) {
            times = static_cast<u32>(std::stoul(word.substr(star + 1)));
            word.resize(star);
        }
        if (word == "-")
            word = "8:4294967295";
        while (times-- > 0)
            text += (text.empty() ? "" : " ") + word;
    }
    return text;
}

// Gives every member a value of its own.
class tFiller {
  public:
    template <class Value>
    void fill(Value& value) {
        if constexpr (std::is_arithmetic_v<Value> || std::is_enum_v<Value>)
            value = static_cast<Value>(++last_);
        else if constexpr (std::is_same_v<Value, std::string>)
            value = "text " + std::to_string(++last_);
        else if constexpr (std::is_same_v<Value, tHostTimeAbsolute>)
            value.words = {++last_, ++last_, ++last_, ++last_};
        else if constexpr (std::is_same_v<Value, nKvBroker100::tGUID>)
            value = nKvBroker100::tGUID(std::array<u32, 4>{++last_, 2, 3, 4});
        else if constexpr (std::is_same_v<Value, nKvRt100::tGeneralIdentifier>)
            value = {nKvBroker100::tGUID(std::array<u32, 4>{++last_, 2, 3, 4}), "pool", ++last_};
        else
            Value::listFields(value)([&](auto&&... member) { (fill(member), ...); });
    }
    template <class Element>
    void fill(std::vector<Element>& list) {
        list.resize(2);
        for (Element& element : list)
            fill(element);
    }
    template <class Member>
    void fill(nKvBroker100::tAsU64<Member>& field) {
        fill(field.member);
    }
    template <class Member>
    void fill(nKvBroker100::tAppended<Member>& field) {
        fill(field.member);
    }

  private:
    u32 last_ = 1000;
};

template <class Value>
std::vector<u8> write(const Value& value) {
    nKvBroker100::tBufferObjectWriter writer;
    i32 code = 0;
    nKvBroker100::writeValue(value, writer, &code);
    EXPECT_EQ(code, 0);
    return {writer.getBytes().begin(), writer.getBytes().end()};
}

template <class Value>
const void* getPlace(const Value& value) {
    if constexpr (requires { value.member; })
        return &value.member;
    else
        return &value;
}

// The members in the order in which they really travel, by the names that `Named` gives them.
template <class Record, class Named>
std::string nameInOrder(const std::string& names) {
    const Named record;
    std::istringstream rest(names);
    std::map<const void*, std::string> nameAt;
    record.listNamed()(
        [&](const auto&... member) { (std::getline(rest >> std::ws, nameAt[&member], ','), ...); });
    std::string order;
    Record::listFields(static_cast<const Record&>(record))([&](const auto&... field) {
        ((order += (order.empty() ? "" : ", ") + nameAt[getPlace(field)]), ...);
    });
    return order;
}

template <class Record, class Named>
void expectSerialised(const char* freshStream, const char* names) {
    // Many members have the same width and default, so only their places tell that two have changed theirs.
    EXPECT_EQ((nameInOrder<Record, Named>(names)), names);
    Record fresh;
    EXPECT_EQ(describe(write(fresh)), expand(freshStream));

    Record filled;
    tFiller().fill(filled);
    if constexpr (requires(nKvDiag100::tStatus2 status) { filled.setRuntimePrimitiveID(77, status); }) {
        nKvDiag100::tStatus2 status;
        filled.setRuntimePrimitiveID(77, status);
        i32 code = 7;
        const auto copy = filled.clone(&code);
        ASSERT_NE(copy, nullptr);
        EXPECT_EQ(code, 7) << "a warning survives";
        EXPECT_EQ(write(dynamic_cast<const Record&>(*copy)), write(filled));
    }
    const std::vector<u8> bytes = write(filled);

    i32 code = 0;
    nKvBroker100::tBufferObjectReader reader(bytes);
    nKvBroker100::readValue(fresh, reader, &code);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(reader.getBytesLeft(), 0u);
    EXPECT_EQ(describe(write(fresh)), describe(bytes));

    for (std::size_t length = 0; length < bytes.size(); ++length) {
        Record cut;
        nKvBroker100::tBufferObjectReader part(std::span<const u8>(bytes).first(length));
        code = 0;
        nKvBroker100::readValue(cut, part, &code);
        EXPECT_LT(code, 0) << "cut at " << length;
    }
    for (std::size_t at = 0; at < bytes.size(); ++at) {
        std::vector<u8> damaged = bytes;
        damaged[at] = 0xFF;  // among them counts and text lengths that no data can hold
        Record record;
        nKvBroker100::tBufferObjectReader all(damaged);
        code = 0;
        nKvBroker100::readValue(record, all, &code);
    }
}

}  // namespace nTest

// Holds a settings block, or a record that travels in one, to its serialised form: what a fresh one sends,
// and its members in the order in which they travel. Those of a base class have a row of their own.
//
//     EXPECT_SERIALISED(tAISubsystemSettings, "ID 8:1 -", primitiveId, acceptsStart);
//
// The form is kept in stored tasks and understood by other hosts. So a row changes only by new members at its
// end.
#define EXPECT_SERIALISED(Record, freshStream, ...)                         \
    {                                                                       \
        SCOPED_TRACE(#Record);                                              \
        struct tNamed : Record {                                            \
            auto listNamed() const {                                        \
                return nKvBroker100::fields(__VA_ARGS__);                   \
            }                                                               \
        };                                                                  \
        nTest::expectSerialised<Record, tNamed>(freshStream, #__VA_ARGS__); \
    }                                                                       \
    static_assert(true)
