#include <gtest/gtest.h>

#include "kvdigrp/immediateDigital.h"
#include "kvroute2p/tRouteSupervisor.h"
#include "kvvaror/settings/aiSettings.h"
#include "kvvaror/settings/aoSettings.h"
#include "kvvaror/settings/calibrationSettings.h"
#include "kvvaror/settings/cdioSettings.h"
#include "kvvaror/settings/tTarselLineFilterIdentifier.h"
#include "kvvaror/settings/tarselSettings.h"
#include "support/loadedModule.h"

using namespace nKvBroker100;
using namespace nSylP100;
using namespace nSylR100;

namespace {

// "8:1 7:-1 1:name": operation and value of everything in a stream; "ID" is an empty general identifier.
std::string describe(std::span<const u8> bytes) {
    tBufferObjectReader reader(bytes);
    std::string text;
    i32 code = 0;
    while (const u32 operation = reader.getNextOperation()) {
        text += text.empty() ? "" : " ";
        text += std::to_string(operation) + ":";
        switch (operation) {
            case 1: text += reader.readString(&code); break;
            case 5: text += std::to_string(reader.readI16(&code)); break;
            case 6: text += std::to_string(reader.readU16(&code)); break;
            case 7: text += std::to_string(reader.readI32(&code)); break;
            case 8: text += std::to_string(reader.readU32(&code)); break;
            case 10: text += std::to_string(reader.readU64(&code)); break;
            default: return text + "?";
        }
        if (code != 0)
            return text + "!";
    }
    const std::string identifier = "8:0 8:0 8:0 8:0 1: 8:0";
    for (auto at = text.find(identifier); at != std::string::npos; at = text.find(identifier))
        text.replace(at, identifier.size(), "ID");
    return text;
}

// "A*3 B" stands for "A A A B"; "-" is the value of an absent primitive or supervisor id.
std::string expand(const std::string& pattern) {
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
        else if constexpr (std::is_same_v<Value, tGUID>)
            value = tGUID(std::array<u32, 4>{++last_, 2, 3, 4});
        else if constexpr (std::is_same_v<Value, nKvRt100::tGeneralIdentifier>)
            value = {tGUID(std::array<u32, 4>{++last_, 2, 3, 4}), "pool", ++last_};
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

std::vector<u8> write(const iExternalizable& object) {
    tBufferObjectWriter writer;
    i32 code = 0;
    object.writeExternal(writer, &code);
    EXPECT_EQ(code, 0);
    return {writer.getBytes().begin(), writer.getBytes().end()};
}

template <class Value>
std::uintptr_t getPlace(const Value& value) {
    if constexpr (requires { value.member; })
        return getPlace(value.member);
    else
        return reinterpret_cast<std::uintptr_t>(&value);
}

// The fields in the order in which they travel, each with its number in the struct.
template <class Block>
std::vector<i64> listOrder() {
    const Block block;
    std::vector<std::uintptr_t> places;
    Block::listFields(block)([&](const auto&... field) { (places.push_back(getPlace(field)), ...); });
    std::vector<i64> order;
    for (const std::uintptr_t place : places)
        order.push_back(std::ranges::count_if(places, [=](std::uintptr_t other) { return other < place; }));
    return order;
}

// Without `order` the fields travel as they are declared. Many have the same width and default, so only their
// places tell that two have changed theirs.
template <class Block>
void check(const char* name, const char* freshStream, const std::vector<i64>& order = {}) {
    SCOPED_TRACE(name);
    if (order.empty())
        EXPECT_TRUE(std::ranges::is_sorted(listOrder<Block>()));
    else
        EXPECT_EQ(listOrder<Block>(), order);
    i32 code = 0;
    auto fresh = createByName<nKvRt100::iPrimitiveSettings>(name, &code);
    ASSERT_NE(fresh, nullptr) << code;
    EXPECT_EQ(describe(write(*fresh)), expand(freshStream));

    Block filled;
    nKvDiag100::tStatus2 status;
    filled.setRuntimePrimitiveID(77, status);
    tFiller().fill(filled);
    const std::vector<u8> bytes = write(filled);

    tBufferObjectReader reader(bytes);
    fresh->readExternal(reader, &code);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(reader.getBytesLeft(), 0u);
    EXPECT_EQ(describe(write(*fresh)), describe(bytes));

    code = 7;
    const auto copy = filled.clone(&code);
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(code, 7) << "a warning survives";
    EXPECT_EQ(write(*castTo<iExternalizable>(copy.get())), bytes);

    for (std::size_t length = 0; length < bytes.size(); ++length) {
        Block cut;
        tBufferObjectReader part(std::span<const u8>(bytes).first(length));
        code = 0;
        cut.readExternal(part, &code);
        EXPECT_LT(code, 0) << "cut at " << length;
    }
    for (std::size_t at = 0; at < bytes.size(); ++at) {
        std::vector<u8> damaged = bytes;
        damaged[at] = 0xFF;  // among them counts and text lengths that no data can hold
        Block block;
        tBufferObjectReader all(damaged);
        block.readExternal(all, nullptr);
    }
}

#define CHECK_BLOCK(Block, ...) check<Block>("nSylR100::" #Block, __VA_ARGS__)

}  // namespace

TEST(settings, eachBlockTravelsAsItIsLaidOut) {
    CHECK_BLOCK(tAISubsystemSettings, "ID 8:1 -");
    CHECK_BLOCK(tAIADCSettings, "ID 8:0 - -");
    CHECK_BLOCK(tAIDeviceFIFOSettings, "7:0*2 8:1 8:0*3 - ID -");
    CHECK_BLOCK(tAIDMATapSettings, "ID -*3 8:0*2 ID 8:0*2 -");
    CHECK_BLOCK(tAIInterruptTapSettings, "-*2 ID -");
    CHECK_BLOCK(tAIImmediateTapSettings,
                "10:0 8:1 8:0 8:100 8:0*2 8:1 - 8:4 8:0*5 - 8:0 8:0*4 8:1 8:0*3 ID -");
    CHECK_BLOCK(tAIWFNSCSettings, "7:0 7:1 8:100 8:1 8:0 ID -");
    CHECK_BLOCK(tAIScanningFrontEndSettings, "8:0*2 ID 8:0 - -");
    CHECK_BLOCK(
        tAITimingControllerSettings,
        "10:0 8:0 7:0 8:0*2 7:0 7:0 7:-1 7:0 8:0*3 8:1 7:0 7:-1*3 7:0 7:-1*3 7:0 7:-1 7:0 7:-1 8:0*2 7:0 "
        "8:1 8:0 7:0 7:-1*3 7:1 7:0 7:-1*3 8:0*6 - 8:0*2 ID 8:0 - 10:0 -");
    CHECK_BLOCK(tAnalogTriggerSettings, "7:0*2 6:0*2 7:0 8:0 - ID -", {0, 1, 2, 3, 5, 4, 6, 7});

    CHECK_BLOCK(tAO_DACSettings, "8:0*2 -");
    CHECK_BLOCK(tAO_DMAWriterSettings, "7:0 8:0 -*3 1: ID -");
    CHECK_BLOCK(tAOImmedWriterSettings, "8:0*2 -*2 1: 8:0 -");
    CHECK_BLOCK(tAOInterruptWriterSettings, "10:0 8:0*3 7:0 8:0*3 -*2 1: -");
    CHECK_BLOCK(tAORefactorTimingSettings,
                "8:0*4 7:0 7:1*2 7:0 7:1 7:0 8:2 7:0*3 8:1 7:0 8:0 8:0 8:1 8:0*3 10:0 8:0 ID 8:0*3 -");
    CHECK_BLOCK(tAOWaitForNextSampleClockSettings, "8:100 8:0 7:1 - 8:0 -");

    CHECK_BLOCK(tCDIFIFOSettings, "7:0 8:1 ID -");
    CHECK_BLOCK(tCDOFIFOSettings, "7:0 8:1 ID -");
    CHECK_BLOCK(tCDIDMATapSettings, "ID -*2 7:0 ID -");
    CHECK_BLOCK(tCDODMATapSettings, "ID -*2 7:0*3 ID -", {0, 1, 2, 3, 5, 6, 4});
    CHECK_BLOCK(tCDIInterruptTapSettings, "-*2 8:0 7:3 8:0*2 ID -");
    CHECK_BLOCK(tCDOInterruptTapSettings, "-*2 8:0 7:3 8:0*3 ID -", {0, 1, 2, 3, 4, 5, 7, 6});
    CHECK_BLOCK(tCDIImmediateTapSettings, "- 8:0 7:3 8:0*3 8:0*4 ID -");
    CHECK_BLOCK(tCDOImmediateTapSettings, "- 8:0 7:3 8:0*3 ID -");

    CHECK_BLOCK(tCalPWMSettings, "ID -");
    CHECK_BLOCK(tTemperatureSensorSettings, "ID -");
    CHECK_BLOCK(tRefVoltageControllerSettings, "ID -");
    CHECK_BLOCK(tEEPROMSettings, "ID - -");

    CHECK_BLOCK(tTarselFREQOUTPrimitiveSettings, "- ID 8:0 6:1");
    CHECK_BLOCK(tChangeDetectionSettings, "-*3 ID 8:0*5 10:0 -");
    CHECK_BLOCK(tTarselLineFilterSettings, "- ID 8:0");

    check<nKvDigR110::tImmedDigSettings>("nKvDigR110::tImmedDigSettings", "ID 8:0*7 -");
    check<nKvRoute210::tRouteSettings>("nKvRoute210::tRouteSettings", "8:0*6 -");
}

TEST(settings, valuesThatTravelInAnOrderOfTheirOwn) {
    tAnalogTriggerSettings trigger;
    trigger.channel = 7;
    trigger.coupling = nSylP100::tComparatorCoupling{-3};
    EXPECT_EQ(describe(write(trigger)), expand("7:0*2 6:0*2 7:-3 8:7 - ID -"));

    tAIImmediateTapSettings tap;
    tap.timeValue.words = {1, 2, 3, 4};
    EXPECT_NE(describe(write(tap)).find("8:4 8:3 8:2 8:1 8:1"), std::string::npos);

    tTarselLineFilterSettings filters;
    filters.lineFilters = {{3, kMediumFilter}, {1, kSmallFilter, kFilteredTriggers}};
    const std::vector<u8> bytes = write(filters);
    EXPECT_EQ(describe(bytes), expand("- ID 8:2 8:0 8:3 8:2 8:1*3"));
    tTarselLineFilterSettings target;
    target.lineFilters = {{5, kSmallFilter}};
    tBufferObjectReader reader(bytes);
    target.readExternal(reader, nullptr);
    EXPECT_EQ(target.lineFilters.size(), 3u) << "the entries read join the one that stood there";
}

TEST(settings, anErrorOnEntryStopsAllButTheBlocksWithoutACheck) {
    struct tCountingWriter : iObjectWriter {
        u32 calls = 0;
        void writeString(std::string_view, i32*) override { ++calls; }
        void writeWideString(std::u16string_view, i32*) override { ++calls; }
        void writeI16(i16, i32*) override { ++calls; }
        void writeU16(u16, i32*) override { ++calls; }
        void writeI32(i32, i32*) override { ++calls; }
        void writeU32(u32, i32*) override { ++calls; }
        void writeU64(u64, i32*) override { ++calls; }
        void writeF64(f64, i32*) override { ++calls; }
    } writer;
    i32 code = kStatusInconsistent;
    tAITimingControllerSettings().writeExternal(writer, &code);
    EXPECT_EQ(writer.calls, 0u);
    tTarselFREQOUTPrimitiveSettings().writeExternal(writer, &code);
    EXPECT_GT(writer.calls, 0u);
    EXPECT_EQ(code, kStatusInconsistent);
}

TEST(settings, aLineFilterIdentifierComparesDeviceAndLines) {
    nKvDiag100::tStatus2 status;
    const nKvRt100::tGUIDIdentifier one(tGUID(std::array<u32, 4>{1})), other(tGUID(std::array<u32, 4>{2}));
    tTarselLineFilterIdentifier a, b;
    a.setDeviceId(one, status);
    b.setDeviceId(one, status);
    a.setFilter(3, kFilteredPFI, kMediumFilter, status);
    EXPECT_FALSE(a.equalTo(b));
    b.setFilter(3, kFilteredPFI, kMediumFilter, status);
    b.setFilter(0, 2, 1, status);  // no such group
    EXPECT_TRUE(a.equalTo(b));
    b.setDeviceId(other, status);
    EXPECT_FALSE(a.equalTo(b));
    EXPECT_EQ(a.getHashCode(), b.getHashCode());

    const std::vector<u8> before = write(a);
    EXPECT_EQ(status.code, 0);
    a.setFilter(16, kFilteredPFI, kSmallFilter, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    status.clear();
    a.setFilter(8, kFilteredTriggers, kSmallFilter, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    EXPECT_EQ(write(a), before) << "a line out of range changes nothing";

    i32 code = 0;
    const auto copy = a.clone(&code);
    ASSERT_NE(copy, nullptr);
    EXPECT_TRUE(a.equalTo(*castTo<nKvRt100::iResourceIdentifier>(copy.get())));
}
