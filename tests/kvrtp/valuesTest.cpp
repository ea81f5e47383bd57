/*
 * Checks the value classes that need no running runtime: identifiers, parameter blocks and the
 * description that names a device. Identifiers are compared, copied and sent through a writer and
 * a reader. Blocks are filled to their end and read back. An allocation limit of 0 shows what each
 * of them does when there is no memory.
 */
#include <gtest/gtest.h>

#include "kvdiagp/description.h"
#include "kvhostp/hostMemory.h"
#include "kvrtp/deviceDescription.h"
#include "kvrtp/identifiers.h"
#include "kvrtp/parameterBlocks.h"
#include "kvrtp/registerClasses.h"

using namespace nKvRt100;
using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

namespace {

const tGUID kNamedDevice(std::array<u32, 4>{1, 2, 3, 4}), kOther(std::array<u32, 4>{5, 6, 7, 8});

}  // namespace

TEST(identifiersTest, comparesDevicesWithTheirResources) {
    const tGUIDIdentifier device(kNamedDevice), other(kOther);
    const tGeneralIdentifier adc(kNamedDevice, "AIADC", 0), adc1(kNamedDevice, "AIADC", 1),
        fifo(kNamedDevice, "FIFO", 0);
    const tMaskedIdentifier mask(1);
    // Adds nothing but a class of its own, to show that equal masks of different classes are
    // unequal.
    struct tLineMask : tMaskedIdentifier {
        using tMaskedIdentifier::tMaskedIdentifier;
    };
    const tLineMask lineMask(1);
    // The temporaries below live as long as the array, because braces bind them directly to its
    // reference members. Equality has a direction: a device equals its own resource, but the
    // resource does not equal the device.
    const struct {
        const iResourceIdentifier &first, &second;
        bool isEqual;
    } cases[] = {
        {device, tGUIDIdentifier(kNamedDevice), true},
        {device, other, false},
        {device, adc, true},
        {other, adc, false},
        {adc, device, false},
        {adc, tGeneralIdentifier(kNamedDevice, "AIADC", 0), true},
        {adc, adc1, false},
        {adc, fifo, false},
        {adc, tGeneralIdentifier(kOther, "AIADC", 0), false},
        {device, tStringIdentifier("AIADC"), false},
        {tStringIdentifier("a"), tStringIdentifier("a"), true},
        {tStringIdentifier("a"), tStringIdentifier("A"), false},
        {tNumberIdentifier(1), tNumberIdentifier(1), true},
        {tNumberIdentifier(1), mask, false},
        {mask, tMaskedIdentifier(1), true},
        {mask, tMaskedIdentifier(2), false},
        {mask, lineMask, false},
    };
    for (const auto& pair : cases) {
        EXPECT_EQ(pair.first.equalTo(pair.second) != 0, pair.isEqual) << &pair - cases;
        // Only equal pairs need equal hashes; others may collide. So device and adc must share
        // one, although only adc has a name and a number.
        EXPECT_TRUE(!pair.isEqual || pair.first.getHashCode() == pair.second.getHashCode());
    }
}

TEST(identifiersTest, travelsWithoutItsNextIdentifier) {
    registerClasses();
    tStatus2 status;
    tNumberIdentifier next(1);
    tGeneralIdentifier adc(kNamedDevice, "AIADC", 3);
    adc.setNextIdentifier(&next);
    EXPECT_EQ(tGeneralIdentifier(adc).getNextIdentifier(), nullptr);
    tGeneralIdentifier assigned;
    assigned.setNextIdentifier(&adc);
    // The target keeps its own next identifier, &adc, and does not take over &next from the
    // source.
    assigned = adc;
    EXPECT_EQ(assigned.getNextIdentifier(), &adc);
    EXPECT_EQ(assigned, adc);

    nKvBroker100::tBufferObjectWriter writer;
    writeObject(writer, &adc, &status.code);
    nKvBroker100::tBufferObjectReader reader(writer.getBytes());
    const auto read = nKvBroker100::readObject<tGeneralIdentifier>(reader, &status.code);
    ASSERT_NE(read, nullptr);
    EXPECT_EQ(*read, adc);
    EXPECT_EQ(read->getNextIdentifier(), nullptr);

    const nKvHostSim::tAllocationLimit none(0);
    adc.setName("AIDeviceFIFO", status);
    EXPECT_EQ(status.code, kStatusNoMemory);
    // The status has already failed, so the number stays 3, just as the name stayed "AIADC".
    adc.setNumber(5, status);
    EXPECT_EQ(adc, *read);
}

TEST(parameterBlocksTest, packsValuesWithoutGaps) {
    tStatus2 status;
    tFixedSizeControlParameterBlock block(47, status);
    i32* const code = &status.code;
    // The numbers take 1 + 2 + 4 + 8 bytes, the wide string 4 for its count and 4 for two units,
    // the string 4 + 3, then come 8 and 2: 40 of 47. Byte 15 is therefore the low byte of the wide
    // string's count.
    block.writeU8(1, code);
    block.writeI16(-2, code);
    block.writeU32(3, code);
    block.writeF64(0.5, code);
    block.writeWideString(u"\u03a9m", code);
    block.writeString("abc", code);
    block.writeU64(~u64{0}, code);
    block.writeBytes("xy", 2, code);
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ(block.getBufferPtr()[1], 0xFE);
    EXPECT_EQ(block.getBufferPtr()[15], 2);
    block.writeU32(1, code);  // 7 bytes are left
    block.writeU32(1, code);
    EXPECT_EQ(status.code, kWarningBlockTooShort);

    // Reading starts at the front, independent of the writes. The code still holds the warning,
    // which must not stop the reads.
    tDelegatingControlParameterBlock view(block);
    char bytes[2] = {};
    EXPECT_EQ(view.readU8(code), 1);
    EXPECT_EQ(view.readI16(code), -2);
    EXPECT_EQ(view.readU32(code), 3u);
    EXPECT_EQ(view.readF64(code), 0.5);
    EXPECT_EQ(view.readWideString(code), u"\u03a9m");
    EXPECT_EQ(view.readString(code), "abc");
    EXPECT_EQ(view.readU64(code), ~u64{0});
    view.readBytes(bytes, 2, code);
    EXPECT_EQ(std::string(bytes, 2), "xy");
}

TEST(parameterBlocksTest, keepsToItsMemory) {
    tStatus2 status;
    tFixedSizeControlParameterBlock word(2, status);
    word.writeU32(~0u, &status.code);
    EXPECT_EQ(word.readU32(&status.code), 0u);
    EXPECT_EQ(status.code, kWarningBlockTooShort);
    // Both bytes are 0, so the write that didn't fit has not stored a part of its value either.
    EXPECT_EQ(word.readU16(&status.code), 0);  // nothing has moved

    // A count that the block can't hold takes no memory, and the position stays.
    tFixedSizeControlParameterBlock text(8, status);
    // Such a count would need over 8 GB of text, while 4 bytes follow it in the block.
    text.writeU32(0xFFFFFFFF, nullptr);
    i32 code = 0;
    EXPECT_EQ(text.readWideString(&code), u"");
    EXPECT_EQ(code, kWarningBlockTooShort);
    EXPECT_EQ(text.readU32(nullptr), 0xFFFFFFFF);

    const nKvHostSim::tAllocationLimit none(0);
    status.clear();
    tFixedSizeControlParameterBlock missing(4, status);
    EXPECT_EQ(status.code, kStatusNoMemory);
    EXPECT_EQ(missing.getSize(), 0u);
    EXPECT_EQ(missing.readU32(nullptr), 0u);
}

TEST(deviceDescriptionTest, namesTheDeviceWithoutMemory) {
    tStatus2 status;
    {
        const nKvHostSim::tAllocationLimit none(0);
        const nKvRt110::tStatus2DescriptionDeviceGUID description(kNamedDevice, status);
        EXPECT_EQ(status.code, 0);
        // The description and the limit end with this scope, so the checks below show that the
        // status doesn't depend on the original.
        status.setStatusCodeWithDescription(kStatusHeldByOther, description, "test", "", 0);
    }
    ASSERT_NE(status.getDescription(), nullptr);
    EXPECT_EQ(*status.getDescription()->getDeviceGUID(), kNamedDevice);
    const auto text = status.getDescription()->toString(nKvDiag100::tPlainReportableTranslator(), status);
    const std::string guid = kNamedDevice.toString();
    // A GUID's text is plain ASCII, so each char becomes one UTF-16 unit.
    EXPECT_EQ(text, std::u16string(guid.begin(), guid.end()));
}
