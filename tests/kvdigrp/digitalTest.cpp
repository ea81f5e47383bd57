/*
 * Runs the digital streams and the shared line pools on ports that are plain words in memory. The
 * stream supervisors are initialized, linked to the map and then linked to their resource before
 * the first read or write. The resource test lets two pools compete for the same lines.
 */
#include <gtest/gtest.h>

#include "kvdiagp/description.h"
#include "kvdigrp/digitalStreams.h"
#include "kvpwrupp/powerupStates.h"

namespace {

using namespace nKvDigR100;
using nKvDiag100::tStatus2;

struct tPortOfMemory final : nKvDigR110::tImmedDigSup, nKvDigP100::iImmedDigPrim {
    explicit tPortOfMemory(u32 levels) : levels(levels) { linePrimitive = this; }
    u32 read(u32 mask, u32& value, tStatus2&) override {
        value = levels & mask;
        return 1;
    }
    u32 write(u32 mask, u32 value, tStatus2&) override {
        levels = (levels & ~mask) | (value & mask);
        return 1;
    }
    void configureLines(u32, u32, tStatus2&) override {}
    u32 levels;
};

TEST(DigitalStreams, ASampleHasItsPortsInOrderAndRestoresThem) {
    tStatus2 status;
    tPortOfMemory first(0x11223344), second(0xAABBCCDD);
    nKvRt100::tPrimitiveSupervisorMap map;
    // The ids 1 and 2 have to match the second figure of the entries given to setPorts.
    map.add(1, &first);
    map.add(2, &second);
    tImmedDigStreamSettings ports;
    ports.setPorts({{0xFFFFFFFF, 1, 4}, {0x0000FF0F, 2, 2}}, status);
    tImmedDigReaderSup reader;
    tImmedDigWriterSup writer;
    for (tImmedDigPortsSup* supervisor : std::initializer_list<tImmedDigPortsSup*>{&reader, &writer}) {
        supervisor->initialize(ports, nullptr, status);
        supervisor->link(map, status);
        supervisor->linkResource(status);
    }
    std::array<u8, 7> sample{};
    // Room for 5 bytes is filled without touching sample[5]. With room for 7, 6 are used: four for
    // the first port, lowest byte first, and two for 0xAABBCCDD & 0xFF0F = 0xCC0D.
    EXPECT_EQ(reader.getReadablePrim(status)->read(0xFFFFFFFF, 5, sample.data(), status), 5u);
    EXPECT_EQ(sample[5], 0);
    EXPECT_EQ(reader.getReadablePrim(status)->read(0xFFFFFFFF, 7, sample.data(), status), 6u);
    EXPECT_EQ(sample, (std::array<u8, 7>{0x44, 0x33, 0x22, 0x11, 0x0D, 0xCC, 0}));
    first.levels = second.levels = 0x70;
    EXPECT_EQ(writer.write(1, 0, sample.data(), 0, status), 1u);
    EXPECT_EQ(first.levels, 0x11223344u);
    // Bits outside the port's mask survive: 0x70 & ~0xFF0F leaves 0x70, and with 0xCC0D written
    // this gives 0xCC7D.
    EXPECT_EQ(second.levels, 0xCC7Du);
    EXPECT_EQ(status.code, 0);

    ports.setRawDataWidth(5, status);
    writer.deploy(ports, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
}

TEST(DigitalResources, SharedPoolsRefuseEachOthersLinesAndCountWhatTheyGrant) {
    tStatus2 status, refusal;
    tSyncAtomicU32 uses;
    const nKvBroker100::tGUID device{std::array<u32, 4>{1, 2, 3, 4}};
    nKvDigR110::tCNDXImmedDigResource lines(nullptr, device, status);
    nKvPwrupR000::tSharedImmedDigResource one(&lines, nullptr, status, &uses),
        other(&lines, nullptr, status, &uses);
    nKvRt100::tMaskedIdentifier low(0x0F);
    // 0x0F and 0x18 share bit 3, which is enough to refuse the whole request.
    tCNDXMaskedIdentifier middle(0x18, 1);
    EXPECT_EQ(one.reserve(&low, status), 1u);
    EXPECT_EQ(other.reserve(&middle, refusal), 0u);
    EXPECT_EQ(refusal.code, kStatusHeldByOther);
    const auto* const description =
        dynamic_cast<const nKvDiag100::tStatus2Description*>(refusal.getDescription());
    EXPECT_TRUE(description != nullptr && description->hasReportItem(1));
    one.release(&low, status);
    EXPECT_EQ(other.isReserved(status), 0u);
    EXPECT_EQ(other.reserve(&middle, status), 1u);
    EXPECT_EQ(one.isReserved(status), 1u);
    // Granted, refused, released, granted: 1 + 0 - 1 + 1 leaves 1.
    EXPECT_EQ(uses.get(), 1u);
}

}  // namespace
