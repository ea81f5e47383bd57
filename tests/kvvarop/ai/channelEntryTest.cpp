/*
 * Checks that channel entries compare by the value of their limits and not by how these are
 * written, and that channels without a select code yield 0.
 */
#include "kvvarop/ai/tAIChannelEntry.h"

#include <gtest/gtest.h>

#include "kvvarop/lookupSelectCode.h"

namespace nSylP100 {
namespace {

TEST(ChannelEntry, EqualsAnotherByValue) {
    tAIChannelEntry entry, other;
    // -5 * 10^0 and -5000 * 10^-3 are the same limit.
    entry.range = {{-5, 0}, {5, 0}};
    other.range = {{-5000, -3}, {5000, -3}};
    EXPECT_EQ(entry, other);

    void (*const changes[])(tAIChannelEntry&) = {
        [](tAIChannelEntry& changed) { changed.isGroupEnd = 1; },
        [](tAIChannelEntry& changed) { changed.range.maximum.mantissa = 5001; },
        [](tAIChannelEntry& changed) { changed.excitation.value.mantissa = 1; },
        [](tAIChannelEntry& changed) { changed.extra.push_back(0); },
    };
    for (const auto change : changes) {
        // Each change gets a fresh copy, so that one difference alone must break the equality.
        tAIChannelEntry changed = other;
        change(changed);
        EXPECT_NE(entry, changed);
    }
}

TEST(SelectCode, IsNoneForAChannelThatDoesNotExist) {
    EXPECT_EQ(1u, lookupSelectCode(0));
    EXPECT_EQ(3u, lookupSelectCode(4));
    for (const u32 channel : {15u, 16u, 0xFFFFFFFFu})
        EXPECT_EQ(0u, lookupSelectCode(channel));
}

}  // namespace
}  // namespace nSylP100
