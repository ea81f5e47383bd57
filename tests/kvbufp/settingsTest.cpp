#include <gtest/gtest.h>

#include "kvbufp/dma.h"
#include "kvbufp/streamSettings.h"

namespace {

using nKvBroker100::tBufferObjectReader;
using nKvDiag100::tStatus2;

// Reads the next values and answers them as one row.
std::vector<u64> readU32s(tBufferObjectReader& reader, u32 count) {
    std::vector<u64> values;
    while (count-- != 0)
        values.push_back(reader.readU32(nullptr));
    return values;
}

template <class Block>
void expectSameForm(const nKvBroker100::tBufferObjectWriter& written) {
    Block copy;
    i32 code = 0;
    tBufferObjectReader reader(written.getBytes());
    copy.readExternal(reader, &code);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(reader.getBytesLeft(), 0u);
    const auto clone = copy.clone(&code);
    nKvBroker100::tBufferObjectWriter again;
    dynamic_cast<const Block&>(*clone).writeExternal(again, &code);
    EXPECT_TRUE(std::ranges::equal(again.getBytes(), written.getBytes()));

    tBufferObjectReader cut(written.getBytes().first(written.getBytes().size() - 1));
    Block rest;
    rest.readExternal(cut, &code);
    EXPECT_EQ(code, kStatusInconsistent);
}

TEST(StreamSettings, TravelInTheOrderOfTheirFields) {
    tStatus2 status;
    nKvBufR100::tBufferInputStreamUserModeSettings block;
    block.setRuntimePrimitiveID(1, status);
    block.setKernelPrimitiveID(2, status);
    block.setMainBufferSizeInSampleAggregates(3, status);
    block.setSampleAggregateSizeInBytes(4, status);
    block.setAccessorDeployment(5, status);
    block.setBufferUpdaterDispatcherName("six", status);
    block.setBehavior(nKvBuf100::tBehavior::sleep, status);
    block.setSleepTime(8, status);
    block.setIsEventMessagingEnabled(9, status);
    block.setMirrorBufferSizeInSampleAggregates(10, status);
    block.setIsContinuous(11, status);
    block.setIsOverwritingInMainBufferAllowed(12, status);
    block.setPreReferenceTriggerSampleAggregates(13, status);
    block.setTotalSampleAggregatesToAcquire(14, status);
    block.setSampleAggregatesPerSecond(15, status);
    status.code = -1;
    block.setSleepTime(99, status);  // an error on entry changes nothing

    nKvBroker100::tBufferObjectWriter writer;
    block.writeExternal(writer, nullptr);
    tBufferObjectReader reader(writer.getBytes());
    EXPECT_EQ(readU32s(reader, 4), (std::vector<u64>{10, 11, 12, 13}));
    EXPECT_EQ(reader.readU64(nullptr), 14u);
    EXPECT_EQ(reader.readF64(nullptr), 15);
    EXPECT_EQ(readU32s(reader, 4), (std::vector<u64>{2, 3, 4, 5}));
    EXPECT_EQ(reader.readString(nullptr), "six");
    EXPECT_EQ(readU32s(reader, 4), (std::vector<u64>{3, 8, 9, 1}));
    expectSameForm<decltype(block)>(writer);
}

TEST(StreamSettings, ADMATapCarriesItsConfiguration) {
    tStatus2 status;
    nKvBufD100::tDMAConfigParamBlock configuration;
    configuration.set(2, 1, status);
    configuration.setEnumerated(2, 7, status);
    configuration.set(0, 8, status);
    configuration.set(2, 4, status);
    nKvBufD100::tDMATapPrimitiveSettings block;
    block.setRuntimePrimitiveID(1, status);
    block.setDeviceGUID(nKvBroker100::tGUID(std::array<u32, 4>{1, 2, 3, 4}), status);
    block.setDMAConfiguration(configuration, status);
    nKvBroker100::tBufferObjectWriter writer;
    block.writeExternal(writer, nullptr);
    expectSameForm<decltype(block)>(writer);
    tBufferObjectReader reader(writer.getBytes());
    nKvBroker100::tGUID().readExternal(reader, nullptr);
    EXPECT_EQ(readU32s(reader, 11), (std::vector<u64>{3, 0, 2, 4, 1, 2, 7, 0, 0, 8, 1}));
}

}  // namespace
