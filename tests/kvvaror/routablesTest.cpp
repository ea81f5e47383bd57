/*
 * Hands pairs of id and value to the routables and checks where they arrive: in the register maps
 * of a test board, in the settings of the AI engine, or in a PLL that counts its commits. The
 * routables for the Tarsel map write at once, while those for the AI engine and the PLL hold their
 * settings until flush(). The last test drains an event stream to see what the done observer has
 * posted.
 */
#include <gtest/gtest.h>

#include "kvvarop/ai/tarsel/tTarselSylvarAISubsystem.h"
#include "kvvaror/routables/tRoutableAI.h"
#include "kvvaror/routables/tRoutablePLL.h"
#include "kvvaror/routables/tTarselRoutable.h"
#include "kvvaror/tDoneObserver.h"
#include "support/tTestBoard.h"

namespace nSylR100 {
namespace {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;
using nSylRLP100::tCompositeID;

// The number of the field goes into the top bits: 3 becomes 0x18000000, and 32, which no longer
// fits into the top five bits, becomes 0x04000000. The register stays in the low bits, as the
// first test asserts.
constexpr u32 kPFIOutput = tCompositeID::make(kPFIOutputSelect + 1, 3);
constexpr u32 kPortDirectionOfLine31 = tCompositeID::make(kPortDirection, 32);
constexpr u32 kTriggerLine = tCompositeID::make(kXSYNOutputA, 1);

TEST(tTarselRoutableTest, WritesAllOfItsSettingsOrNone) {
    tTestBoard test;
    tTarsel& map = test.getMap();
    tTarselRoutable routable(map);
    // Without this call, output pin settings made on this thread are dropped, as the next test
    // shows.
    routable.enableOutputRoutes(test.status);

    EXPECT_EQ(kPFIOutput, 0x18000057u);
    EXPECT_EQ(kPortDirectionOfLine31, 0x04000043u);
    routable.setRoutingAttribute(kPFIOutput, 9, test.status);
    routable.setRoutingAttributes({{kPortDirectionOfLine31, 1}, {kTriggerLine, 5}}, test.status);
    EXPECT_EQ(map.readFieldById(kPFIOutput, nullptr), 9u);
    EXPECT_EQ(map.readFieldById(kPortDirectionOfLine31, nullptr), 1u);
    EXPECT_EQ(test.status.code, 0);

    // An unknown register among the others: none is written.
    routable.setRoutingAttributes({{kTriggerLine, 2}, {173, 1}}, test.status);
    // Register 173 spoils the batch. The trigger line stands before it in the list and still keeps
    // the 5 of the batch before.
    EXPECT_EQ(test.status.code, kStatusRegisterIdOutOfRange);
    EXPECT_EQ(map.readFieldById(kTriggerLine, nullptr), 5u);
    test.status.clear();
}

TEST(tTarselRoutableTest, LeavesThePinsAloneAtItsStartButForATasksRoute) {
    tTestBoard test;
    tTarsel& map = test.getMap();
    tTarselRoutable routable(map);
    const auto read = [&](u32 id) { return map.readFieldById(id, nullptr); };

    // Dropping is not refusing: the pin settings vanish without an error, and the trigger line in
    // the same batch is still written.
    for (const u32 id : {kPFIOutput, kPortDirectionOfLine31, 0x8000002Cu, 0x0800005Bu, 0x56u}) {
        routable.setRoutingAttribute(id, 1, test.status);
        routable.setRoutingAttributes({{id, 1}, {kTriggerLine, 5}}, test.status);
        EXPECT_EQ(read(id), 0u) << std::hex << id;
    }
    EXPECT_EQ(read(kTriggerLine), 5u);
    // The same setting made on another thread gets through before enableOutputRoutes(), so the
    // thread of the caller decides. The join makes sure that the write is done before the read.
    std::thread([&] { routable.setRoutingAttribute(kPFIOutput, 9, test.status); }).join();
    EXPECT_EQ(read(kPFIOutput), 9u);

    routable.enableOutputRoutes(test.status);
    EXPECT_EQ(read(kPortDirectionOfLine31), 0u);  // dropped, not deferred
    EXPECT_EQ(test.status.code, 0);
}

TEST(tTarselRoutableTest, On37PinBoardsFourLinesStayOutputs) {
    tTestBoard test;
    tTarsel& map = test.getMap();
    tTarselRoutableWrapperFor37PinSylvar routable(test.getBoardMap(), map);
    routable.enableOutputRoutes(test.status);
    // The top five bits hold the line plus one: 0x38000000 >> 27 is 7 for PFI6, 0x30000000 >> 27
    // is 6 for PFI5.
    constexpr u32 kPFI6Direction = 0x3800002C, kPFI5Direction = 0x3000002C;

    routable.setRoutingAttributes({{kPFI6Direction, 1}, {kPFI5Direction, 1}}, test.status);
    // Clearing works for PFI5 but not for PFI6, which stays an output without an error. Id 172
    // ends up in the board's own map and not in the Tarsel map.
    routable.setRoutingAttributes({{kPFI6Direction, 0}, {kPFI5Direction, 0}, {172, 0x15}}, test.status);
    EXPECT_EQ(map.readFieldById(kPFI6Direction, nullptr), 1u);
    EXPECT_EQ(map.readFieldById(kPFI5Direction, nullptr), 0u);
    EXPECT_EQ(test.getBoardMap().getRegister(kFixedOutputControl, nullptr), 0x15u);
    EXPECT_EQ(test.status.code, 0);
}

// The terminals by what the board does with them: the bits of its select registers.
TEST(tRoutableAITest, SwitchesTheSourcesOfTheTimingEngineAtTheFlush) {
    constexpr u32 kPFI3 = 4, kInverted = 1;
    // The ids are what a router would send, the fields are where the two values must show up on
    // the board.
    struct tCase {
        std::string_view terminal;
        u32 sourceID, polarityID;
        tField source, polarity;
    };
    const tCase cases[] = {
        {"ai/ConvertClock", 0x40000006, 0x30000006, kConvertSource, kConvertPolarity},
        {"ai/SampleClock", 0x0800000A, 0x4000000A, {kAITriggerSelect, 0, 5}, {kAITriggerSelect, 15, 1}},
        {"ai/StartTrigger", 0x0800000B, 0x4000000B, {kAISampleSelect, 0, 5}, {kAISampleSelect, 15, 1}},
        {"ai/ReferenceTrigger", 0x2000000B, 0x3800000B, {kAISampleSelect, 7, 5}, {kAISampleSelect, 14, 1}},
        {"ai/PauseTrigger", 0x08000009, 0x10000009, kPauseTriggerSource, kPauseTriggerPolarity},
        {"ai/SampleClockTimebase", 0x38000006, 0x28000006, kSISource, kSIPolarity},
    };
    tTestBoard test;
    nSylP100::tTarselSylvarAISubsystem ai(*test.descriptor, *test.bus, test.status);
    ai.engine->setTimingMode(nSylP100::tAITimingMode::kSampleClocked, test.status);
    ai.engine->setAcquisitionKind(nSylP100::tAIAcquisitionKind::kFinite, test.status);
    ai.engine->setPostTriggerCount(5, test.status);  // only then there is a reference trigger
    ai.engine->setScanCount(5, test.status);
    tRoutableAI routable(*ai.engine);
    for (const tCase& each : cases) {
        SCOPED_TRACE(each.terminal);
        routable.setRoutingAttribute(each.sourceID, 2, test.status);
        // The 4 replaces the 2 that is still pending, and the unknown id neither stops the batch
        // nor leaves an error, unlike in the Tarsel routable.
        routable.setRoutingAttributes({{each.sourceID, kPFI3}, {each.polarityID, kInverted}, {0x12345678, 1}},
                                      test.status);
        // A commit without a flush must not bring the new source to the board, since the engine
        // has not been told of it yet.
        ai.engine->commit(test.status);
        EXPECT_NE(test.getMap().getField(each.source, nullptr), kPFI3);
        routable.flush(test.status);
        ai.engine->commit(test.status);
        EXPECT_EQ(test.getMap().getField(each.source, nullptr), kPFI3);
        EXPECT_EQ(test.getMap().getField(each.polarity, nullptr), kInverted);

        // A second flush has nothing to say.
        ai.engine->setSampleClock(0, 0, 0, 0, test.status);
        ai.engine->setSIClockOverride(1, test.status);
        // An unknown id must leave nothing pending. If the flush sent the earlier settings again,
        // the values set by hand just above would be lost.
        routable.setRoutingAttribute(0xFFFFFFFF, 1, test.status);
        routable.flush(test.status);
        EXPECT_EQ(ai.engine->getSettings().siClockOverride, 1u);
        ai.engine->setSIClockOverride(0, test.status);
        EXPECT_EQ(ai.engine->getSettings().recordStart.source, 0u);
    }
    ai.engine->uncommit(test.status);
    EXPECT_EQ(test.status.code, 0);
}

TEST(tRoutablePLLTest, AppliesWhenTheReferenceSourceIsRouted) {
    struct tPLL final : nSylP100::tBasePLLPrimitive {
        u32 commits = 0;
        void commit(tStatus2&) override { ++commits; }
    } pll;
    tStatus2 status;
    tRoutablePLL routable(pll);
    // Ids 1 and 2 fill the two PLL settings but cause no commit by themselves. They survive the
    // first flush and go out with id 0, the reference source; the third flush finds nothing new
    // and the count stays 1.
    routable.setRoutingAttributes({{1, 8}, {2, 3}, {3, 99}}, status);
    routable.flush(status);
    EXPECT_EQ(pll.commits, 0u);
    routable.setRoutingAttribute(0, 10, status);
    routable.flush(status);
    routable.flush(status);
    EXPECT_EQ(pll.commits, 1u);
    EXPECT_EQ(pll.settings.pllSetting0, 8u);
    EXPECT_EQ(pll.settings.pllSetting1, 3u);
    EXPECT_EQ(pll.settings.referenceSource, 10u);
}

TEST(tDoneObserverTest, PostsTheErrorBeforeTheEnd) {
    tStatus2 status, failure;
    nKvRt110::tSoftwareActionStream events;
    events.registerAction(nKvRt110::kActionDone, status);
    events.registerAction(nKvRt110::kActionStatus, status);
    tDoneObserver observer(events);
    failure.code = kStatusFIFOOverflow;
    // An error posts two events, the status and then the end, both with the code. The two calls
    // after it post one event each, which makes four.
    observer.done(failure, status);
    observer.done({}, status);
    observer.done();

    using tEvents = std::vector<std::pair<u32, i32>>;
    tEvents seen;
    nKvRt110::tSoftwareEvent event;
    // With a timeout of 0 the loop takes what is already queued and ends at the first empty
    // answer.
    while (events.waitForEvent(event, 0, status) != 0)
        seen.emplace_back(event.kind, event.status.code);
    EXPECT_EQ(seen, (tEvents{{nKvRt110::kActionStatus, kStatusFIFOOverflow},
                             {nKvRt110::kActionDone, kStatusFIFOOverflow},
                             {nKvRt110::kActionDone, 0},
                             {nKvRt110::kActionDone, 0}}));
}

}  // namespace
}  // namespace nSylR100
