/*
 * Checks that values, whole objects and GUIDs written by a tBufferObjectWriter come back from a
 * tBufferObjectReader over the same bytes. A value is stored as a tag byte and its data, and reads
 * must ask for the types in the order of the writes. Errors go into the caller's code but also
 * stay in the stream, so later calls fail even with a fresh code. tLetter and tParcel serve as a
 * known and an unknown class.
 */
#include <gtest/gtest.h>

#include "kvbrokerp/broker.h"
#include "kvhostp/hostInfo.h"

using namespace nKvBroker100;

namespace nPost {

// Counts the entries into tLetter::readExternal, which tells an object that was never read from
// one that was dropped halfway.
int opened = 0;

class tLetter : public virtual iExternalizable {
  public:
    void writeExternal(iObjectWriter& writer, i32* code) const override { writer.writeU16(pages, code); }
    void readExternal(iObjectReader& reader, i32* code) override {
        ++opened;
        pages = reader.readU16(code);
    }
    u16 pages = 0;
};

class tParcel : public virtual iExternalizable {
  public:
    void writeExternal(iObjectWriter&, i32*) const override {}
    void readExternal(iObjectReader&, i32*) override {}
};

}  // namespace nPost

namespace {

TEST(ObjectStream, EveryValueComesBack) {
    i32 code = 0;
    tBufferObjectWriter writer;
    writer.writeString("caf\xE9", &code);
    writer.writeWideString(u"\u03A9m", &code);
    writer.writeI16(-2, &code);
    writer.writeU16(0xFFFE, &code);
    writer.writeI32(-200077, &code);
    writer.writeU32(0x80000001, &code);
    writer.writeU64(0x8000000000000001, &code);
    writer.writeF64(-0.1, &code);
    // A text takes 1 tag byte, 4 length bytes and its characters: 5 + 4 for the narrow one, 5 + 2
    // * 2 for the wide one. Offset 18 is therefore the tag of the I16.
    EXPECT_EQ(writer.getBytes()[5 + 4 + 5 + 4], 5);  // behind both texts

    tBufferObjectReader reader(writer.getBytes());
    EXPECT_EQ(reader.getNextOperation(), 1u);
    EXPECT_EQ(reader.readString(&code), "caf\xE9");
    EXPECT_EQ(reader.readWideString(&code), u"\u03A9m");
    EXPECT_EQ(reader.readI16(&code), -2);
    EXPECT_EQ(reader.readU16(&code), 0xFFFE);
    EXPECT_EQ(reader.readI32(&code), -200077);
    EXPECT_EQ(reader.readU32(&code), 0x80000001);
    EXPECT_EQ(reader.readU64(&code), 0x8000000000000001);
    EXPECT_EQ(reader.readF64(&code), -0.1);
    EXPECT_EQ(reader.getNextOperation(), 0u);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(reader.readU32(&code), 0u);
    EXPECT_EQ(code, kStatusInconsistent);
}

TEST(ObjectStream, AFailedValueSpoilsAllThatFollow) {
    tBufferObjectWriter writer;
    writer.writeU32(7, nullptr);
    i32 code = -1;
    writer.writeU32(8, &code);  // not written
    tBufferObjectReader reader(writer.getBytes());
    EXPECT_EQ(reader.readU32(&code), 0u);  // not read
    code = 0;
    EXPECT_EQ(reader.readI32(nullptr), 0);
    // The code was reset to 0 and the type fits the stored 7, yet this fails, because the reader
    // itself remembers the failure.
    EXPECT_EQ(reader.readU32(&code), 0u);
    EXPECT_EQ(code, kStatusInconsistent);
}

TEST(ObjectStream, LengthsBeyondTheDataTakeNoMemory) {
    // The text claims 0xFFFFFFFF characters and brings one. With no allocation allowed,
    // kStatusInconsistent instead of kStatusNoMemory shows that the length is checked against the
    // data before memory is asked for.
    const std::array<u8, 7> text{2, 0xFF, 0xFF, 0xFF, 0xFF, 'a', 0};
    const std::array<u8, 6> count{8, 2, 0, 0, 0, 8};
    nKvHostSim::tAllocationLimit limit(0);
    i32 code = 0;
    EXPECT_EQ(tBufferObjectReader(text).readWideString(&code), u"");
    EXPECT_EQ(code, kStatusInconsistent);
    code = 0;
    tBufferObjectReader reader(count);
    EXPECT_EQ(readCount(reader, &code), 0u);
    EXPECT_EQ(code, kStatusNoMemory);
}

TEST(ObjectStream, FixedMemoryIsNeverLeft) {
    std::array<u8, 12> memory{};
    tBufferObjectWriter writer({memory.data(), 11});
    i32 code = 0;
    writer.writeU32(1, &code);
    writer.writeU32(2, &code);
    EXPECT_EQ(code, 0);
    // The two U32 take 5 bytes each, so 10 of the 11 are used, and even an empty text needs 5 for
    // its tag and length.
    writer.writeString("", &code);
    EXPECT_EQ(code, kStatusInconsistent);
    code = 0;
    writer.writeString("", &code);
    EXPECT_EQ(code, kStatusInconsistent);
    EXPECT_EQ(writer.getBytes().size(), 10u);
    EXPECT_EQ(memory[11], 0);
}

TEST(ObjectStream, WholeObjectsNeedTheWantedClass) {
    // tLetter gets a row and tParcel none, which is why writing a tParcel at the end gives
    // kStatusObjectMissing.
    tClassImplementation letterRow = KV_CLASS(nPost::tLetter);
    nPost::tLetter letter;
    letter.pages = 3;
    i32 code = 0;
    tBufferObjectWriter writer;
    writeObject(writer, &letter, &code);
    writeObject(writer, nullptr, &code);
    EXPECT_EQ(code, 0);
    tBufferObjectReader reader(writer.getBytes());
    std::unique_ptr<nPost::tLetter> read = readObject<nPost::tLetter>(reader, &code);
    ASSERT_NE(read, nullptr);
    EXPECT_EQ(read->pages, 3);
    EXPECT_EQ(readObject<nPost::tLetter>(reader, &code), nullptr);
    EXPECT_EQ(code, 0);

    // Another class is never asked to read, and what ends early is dropped, also for a caller without a code.
    nPost::opened = 0;
    tBufferObjectReader again(writer.getBytes());
    EXPECT_EQ(readObject<nPost::tParcel>(again, &code), nullptr);
    EXPECT_EQ(code, kStatusWrongClass);
    EXPECT_EQ(nPost::opened, 0);
    // 20 bytes end inside the letter: readExternal is entered, as the count of 1 shows, but the
    // half-read object is not returned.
    tBufferObjectReader cut(writer.getBytes().first(20));
    EXPECT_EQ(readObject<nPost::tLetter>(cut, nullptr), nullptr);
    EXPECT_EQ(nPost::opened, 1);

    code = 0;
    std::size_t before = writer.getBytes().size();
    writeObject(writer, std::make_unique<nPost::tParcel>().get(), &code);
    EXPECT_EQ(code, kStatusObjectMissing);
    EXPECT_EQ(writer.getBytes().size(), before);
}

TEST(ObjectStream, AGUIDTakesTwentyBytes) {
    const tGUID guid(tHostGUID{0x01234567, 0x89AB, 0xCDEF, {0x10, 0x32, 0x54, 0x76, 0x98, 0xBA, 0xDC, 0xFE}});
    EXPECT_EQ(guid.toString(), "01234567-89ab-cdef-1032-547698badcfe");
    EXPECT_TRUE(guid.isValid());
    EXPECT_FALSE(tGUID().isValid());
    // 1, 2, 4 and 0x80000000 share no bit, so 0x80000007 needs all four words in the hash.
    EXPECT_EQ(tGUID(std::array<u32, 4>{1, 2, 4, 0x80000000}).getHashCode(), 0x80000007);

    std::array<u8, 48> block{};
    tBufferObjectWriter writer(block);
    i32 code = 0;
    guid.writeExternal(writer, &code);
    EXPECT_EQ(writer.getBytes().size(), 20u);
    tBufferObjectReader reader(block);
    tGUID read;
    read.readExternal(reader, &code);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(read, guid);
    // The block is zero from byte 20 on, and 0 is not the tag of a value, so this read fails and
    // the GUID keeps its old content.
    read.readExternal(reader, &code);
    EXPECT_EQ(code, kStatusInconsistent);
    EXPECT_EQ(read, guid);
}

}  // namespace
