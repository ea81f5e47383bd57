#include <gtest/gtest.h>

#include "kvdigrp/digitalResources.h"
#include "kvvaror/pools/tVaro_GUIDIdentifier.h"
#include "kvvaror/settings/tTarselLineFilterIdentifier.h"

using namespace nKvBroker100;
using nSylR100::tVaro_GUIDIdentifier;

namespace {

TEST(GUIDIdentifier, MeansTheDeviceHoweverItIsNamed) {
    const tGUID guid(std::array<u32, 4>{1, 2, 3, 4}), other(std::array<u32, 4>{1, 2, 3, 5});
    const tVaro_GUIDIdentifier identifier(guid);
    EXPECT_TRUE(identifier.equalTo(tVaro_GUIDIdentifier(guid)));
    EXPECT_TRUE(identifier.equalTo(nKvRt100::tGUIDIdentifier(guid)));
    EXPECT_TRUE(identifier.equalTo(nKvRt100::tGeneralIdentifier(guid, "ai", 3)));
    EXPECT_TRUE(nKvRt100::tGUIDIdentifier(guid).equalTo(identifier));
    EXPECT_FALSE(identifier.equalTo(tVaro_GUIDIdentifier(other)));
    EXPECT_FALSE(identifier.equalTo(nKvRt100::tGeneralIdentifier(other, "ai", 3)));
    EXPECT_FALSE(identifier.equalTo(nKvRt100::tNumberIdentifier(identifier.getHashCode())));
}

TEST(Identifiers, ComeOutOfAStreamAsTheyWentIn) {
    const auto expectRoundTrip = []<class Identifier>(const Identifier& written) {
        i32 code = 0;
        tBufferObjectWriter writer;
        written.writeExternal(writer, &code);
        tBufferObjectReader reader(writer.getBytes());
        Identifier read;
        EXPECT_FALSE(read.equalTo(written));
        read.readExternal(reader, &code);
        EXPECT_EQ(code, 0);
        EXPECT_TRUE(read.equalTo(written));
    };
    const tGUID guid(std::array<u32, 4>{1, 2, 3, 4});
    nKvDiag100::tStatus2 status;
    nSylR100::tTarselLineFilterIdentifier filters;
    filters.setDeviceId(nKvRt100::tGUIDIdentifier(guid), status);
    filters.setFilter(3, nSylP100::kFilteredPFI, nSylP100::kMediumFilter, status);
    expectRoundTrip(filters);
    expectRoundTrip(tVaro_GUIDIdentifier(guid));
    expectRoundTrip(nKvDigR100::tCNDXMaskedIdentifier(0x18, 1));
}

TEST(GUIDIdentifier, ReadsPastExtensionsAndStopsWhereTheStreamEnds) {
    const tGUID guid(std::array<u32, 4>{1, 2, 3, 4});
    tBufferObjectWriter writer;
    writer.writeU32(2, nullptr);
    writer.writeU32(7, nullptr);
    writer.writeU32(8, nullptr);
    guid.writeExternal(writer, nullptr);
    tBufferObjectReader reader(writer.getBytes());
    tVaro_GUIDIdentifier identifier;
    i32 code = 0;
    identifier.readExternal(reader, &code);
    EXPECT_EQ(code, 0);
    EXPECT_TRUE(identifier.equalTo(tVaro_GUIDIdentifier(guid)));

    tBufferObjectReader cut(writer.getBytes().first(12));
    identifier.readExternal(cut, &code);
    EXPECT_EQ(code, kStatusInconsistent);
    EXPECT_TRUE(identifier.equalTo(tVaro_GUIDIdentifier(guid)));
}

}  // namespace
