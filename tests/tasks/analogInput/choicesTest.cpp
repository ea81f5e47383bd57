// What an analog-input task chooses where the user has not, and what reaches the blocks and the runtime.
#include "kvbufp/streamSettings.h"
#include "kvcondp/protocol.h"
#include "kvvaror/configurationStore.h"
#include "support/tInputRig.h"

namespace nTest {
namespace {

using nKvBuf100::tBehavior;
using tStreamBlock = nKvBufR100::tBufferInputStreamUserModeSettings;

// Rows with a scan count expect a buffer as large as the acquisition unless a limit applies, and
// rows with 0 scans expect one that suits the rate and may be overwritten: 10 Hz gives 1000,
// 50,000 Hz gives 50,000, and an unknown rate 10,000.
TEST(Choices, TheBufferFollowsModeAndRate) {
    const struct {
        const char* model;
        i32 mechanism;
        f64 rate;  // 0: an outside clock of which nothing is known
        u64 scans;
        u32 size;
        i32 overwriteMode;
    } cases[] = {
        {"R754", kInterrupts, 1000, 10, 34, kDoNotOverwrite},
        {"R754", kDMA, 1000, 5000, 5000, kDoNotOverwrite},
        {"R754", kInterrupts, 10, 0, 1000, kOverwrite},
        {"R754", kDMA, 50'000, 0, 50'000, kOverwrite},
        {"R754", kInterrupts, 0, 0, 10'000, kOverwrite},
        {"R754", kDMA, 1000, 2'000'000, 2'000'000, kDoNotOverwrite},
        {"R753", kDMA, 1000, 2'000'000, 1'000'000, kDoNotOverwrite},  // the rest can wait on the board
    };
    for (const auto& row : cases) {
        // The distance from the start of the table is the row's index, which names the failing
        // row. This works because row is a reference and not a copy.
        SCOPED_TRACE(&row - cases);
        tInputRig rig(row.model);
        // The clock needs some rate, so a row with 0 starts with 1 and has it reset below, which
        // leaves the rate unknown instead of set to zero.
        rig.setClock(row.rate != 0 ? row.rate : 1, row.scans);
        if (row.rate == 0) {
            rig.reset(kSampleClockRate);
            rig.set(kSampleClockSource, u"PFI2");
        }
        rig.set(kAITransferMechanism, row.mechanism);
        ASSERT_EQ(rig.verify(), 0);
        EXPECT_EQ(rig.get(kInputBufferSize), row.size);
        // The attribute and the block are checked apart: the number shown to the user must also be
        // the one that reaches the stream.
        EXPECT_EQ(rig.findBlock<tStreamBlock>()->getMainBufferSizeInSampleAggregates(), row.size);
        EXPECT_EQ(rig.get(kOverwriteMode), row.overwriteMode);
    }
}

// The first two rows sit on either side of a limit: half a FIFO is a block of 8190 samples here,
// and a buffer must be larger than that, so 8190 gives way to "not empty" and 8191 does not. On
// the R754 a granule becomes an even block: 101 gives 100, and 1 gives 2.
TEST(Choices, InterruptsMoveHalfAFIFOUnlessThatTakesTooLong) {
    const struct {
        const char* model;
        f64 rate;
        u32 bufferSize, granule;
        i32 condition;
        u32 blockSize;
    } cases[] = {
        {"R754", 10'000, 8190, 0, kFIFONotEmpty, 2},          {"R754", 10'000, 8191, 0, kFIFOHalfFull, 8190},
        {"R754", 1000, 10'000, 100, kFIFONotEmpty, 2},        {"R754", 1001, 10'000, 101, kFIFOHalfFull, 100},
        {"R754", 10'000, 10'000, 1, kFIFOHalfFull, 2},        {"R753", 10'000, 10'000, 0, kFIFONotEmpty, 16},
        {"R753", 10'000, 17'000'000, 0, kFIFOHalfFull, 2048},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        tInputRig rig(row.model);
        rig.setClock(row.rate);
        rig.set(kAITransferMechanism, kInterrupts);
        rig.set(kInputBufferSize, row.bufferSize);
        rig.set(kInputTransferGranule, row.granule);
        ASSERT_EQ(rig.verify(), 0);
        EXPECT_EQ(rig.get(kAITransferCondition, u"ai0"), row.condition);
        EXPECT_EQ(rig.findBlock<tAIDeviceFIFOSettings>()->transferBlockSize, row.blockSize);
        // Whatever condition was chosen, the data must arrive whole and in order.
        EXPECT_EQ(rig.readRaw(100, 10'000), rig.getScans(0, 100));
    }
}

// Two samples share a word, so a threshold of 7 is raised to 8 samples, which are 4 words. The
// 1001 scans are 125 * 8 + 1, no multiple of the threshold, so the end of the acquisition is tried
// as well.
TEST(Choices, AThresholdBecomesWholeWords) {
    tInputRig rig;
    rig.setClock(10'000, 1001);
    rig.set(kAITransferCondition, kCustomThreshold);
    rig.set(kAITransferThreshold, 7);
    EXPECT_EQ(rig.readRaw(1001), rig.getScans(0, 1001));
    // Read after the acquisition, when the user's 7 has been coerced.
    EXPECT_EQ(rig.get(kAITransferThreshold, u"ai0"), 8u);
    EXPECT_EQ(rig.findBlock<tAIDeviceFIFOSettings>()->customLevel, 4u);
}

TEST(Choices, TheWaitModeReachesTheStreamOrTheTap) {
    tInputRig rig;
    ASSERT_EQ(rig.verify(), 0);
    EXPECT_EQ(rig.get(kReadWaitMode), kWaitPoll);
    rig.setClock(4);
    // Without a buffer there is no stream to wait in, so the wait mode has to show up in the
    // immediate tap.
    rig.set(kInputBufferSize, 0);
    rig.set(kReadWaitMode, kWaitYield);
    ASSERT_EQ(rig.verify(), 0);
    EXPECT_EQ(rig.findBlock<tAIImmediateTapSettings>()->waiterMode, nSylP100::tWaiterMode::kYield);
    // The sample period at 4 Hz is 0.25 s, and the second word holds it as a binary fraction of a
    // second: 0x40000000 / 2^32 = 0.25.
    EXPECT_EQ(rig.findBlock<tAIImmediateTapSettings>()->timeValue.words,
              (std::array<u32, 4>{0, 0x40000000, 0, 0}));

    // With the buffer back to its default, the wait mode is looked for in the stream block.
    rig.reset(kInputBufferSize);
    rig.set(kReadSleepTime, 0.0259);
    for (const i32 mechanism : {kDMA, kInterrupts}) {
        rig.set(kAITransferMechanism, mechanism);
        // The 0 stands for "not set". It has to be last, because the checks after the loop look at
        // the default mode that remains. The first pair spells out its types, so the others can be
        // plain braces.
        for (const auto& [mode, behavior] : {std::pair{i32{kWaitPoll}, tBehavior::wait},
                                             {kWaitYield, tBehavior::yield},
                                             {0, tBehavior::sleep}}) {
            if (mode != 0)
                rig.set(kReadWaitMode, mode);
            else
                rig.reset(kReadWaitMode);
            ASSERT_EQ(rig.verify(), 0);
            EXPECT_EQ(rig.findBlock<tStreamBlock>()->getBehavior(), behavior);
        }
        EXPECT_EQ(rig.get(kReadWaitMode), kWaitSleep);
        // The time is cut to whole milliseconds, not rounded: 0.0259 s gives 25, not 26.
        EXPECT_EQ(rig.findBlock<tStreamBlock>()->getSleepTime(), 25u);
    }
}

// With three channels and two bytes a sample, 1024 bytes are 512 samples or 170 whole scans. A
// stored 0 falls back on the model: 5460 scans are 16,380 samples. On the R753 1056 bytes would
// make 176 scans, yet 170 are expected, so part of its memory does not count; with 16 bytes
// nothing is left, and the result must be 0 rather than a wrapped number.
TEST(Choices, TheOnboardBufferIsWhatTheStoreOrTheModelHas) {
    for (const auto& [model, stored, scans] :
         {std::tuple{"R754", 1024u, 170u}, {"R754", 0u, 5460u}, {"R753", 1056u, 170u}, {"R753", 16u, 0u}}) {
        tInputRig rig(model, 0);
        nSylR100::openStore(u"", 0, rig.status)
            .openObject(rig.device.getGUID(), rig.status)
            .setU32Property(nKelm100::kAIMemoryBytes, stored, rig.status);
        // The channels come after the store has its value, so the task is described with the
        // stored size in place.
        rig.addChannels(3);
        ASSERT_EQ(rig.verify(), 0);
        EXPECT_EQ(rig.get(kInputOnboardBufferSize), scans) << model << ' ' << stored;
    }
}

TEST(Choices, CountsAndOptionsReachTheTimingEngine) {
    tInputRig rig("R740");
    // Verifies first and looks the block up again on each call, so the counts belong to the
    // settings just made.
    const auto getCounts = [&] {
        EXPECT_EQ(rig.verify(), 0);
        const auto& engine = *rig.findBlock<tAITimingControllerSettings>();
        return std::array<u32, 5>{engine.sourcesEnabled, engine.siLoadB, u32(engine.acquisitionKind),
                                  engine.preTriggerScans, engine.scanCount};
    };
    // Without a clock the task is a finite one of a single scan, and 3 is added to the count: 1 +
    // 3 = 4.
    EXPECT_EQ(getCounts(), (std::array<u32, 5>{0, 4, 2, 0, 4}));
    rig.setClock(10'000, 16'777'213);
    // The divisor 2000 is 20 MHz over 10,000 Hz. The scan count is chosen so that with the added 3
    // it comes to exactly 2^24.
    EXPECT_EQ(getCounts(), (std::array<u32, 5>{0, 2000, 2, 0, 16'777'216}));
    rig.setClock(10'000, 1000);
    rig.setReferenceTrigger(100);
    // The scans before the reference trigger are counted apart from the rest: 1000 - 100 + 3 =
    // 903.
    EXPECT_EQ(getCounts(), (std::array<u32, 5>{0, 2000, 2, 100, 903}));

    rig.set(kAIAuxiliaryTime, 0.0015);
    rig.set(kTimedLoopAction, 5);
    rig.set(kTimedLoopSignal, kSignalSampleStart);
    ASSERT_EQ(rig.verify(), 0);
    const auto& engine = *rig.findBlock<tAITimingControllerSettings>();
    EXPECT_EQ(engine.auxiliaryCount, 0x80000001);
    // The action and the signal it waits for are separate attributes, but the engine needs both in
    // one block.
    EXPECT_EQ(std::pair(engine.schedulerActionID, engine.timedLoopAttachKind),
              std::pair(5u, nSylP100::tTimedLoopKind::kAtSampleStart));
    EXPECT_EQ(rig.get(kMaximumSampleRate), 5e6);
}

// The tap has the action in both cases. With DMA the engine must not have it too and holds
// 0xFFFFFFFF, while with programmed I/O it gets the same 5.
TEST(Choices, ATimedLoopFollowsTheTapOfSinglePointDMA) {
    tInputRig rig("R784", 2);
    rig.setClock(1000);
    rig.set(kSampleMode, kHardwareTimedSinglePoint);
    rig.set(kTimedLoopAction, 5);
    for (const auto& [mechanism, atEngine] : {std::pair{kDMA, 0xFFFFFFFF}, {kProgrammedIO, 5u}}) {
        rig.set(kAITransferMechanism, mechanism);
        ASSERT_EQ(rig.verify(), 0);
        EXPECT_EQ(rig.findBlock<tAIImmediateTapSettings>()->schedulerActionID, 5u);
        EXPECT_EQ(rig.findBlock<tAITimingControllerSettings>()->schedulerActionID, atEngine);
    }
}

// The expert alone, with an accessory that wants control 77 sent to primitive 1000 + n at stage n.
TEST(Controls, AccessoriesHaveTheirPlacesAroundTheSubsystem) {
    using namespace nKvExpert200;
    using tSequence = nKvCond100::iAccessoryControlOperationSequence;
    tTaskRig rig;
    tStatus2& status = rig.status;
    const auto expert = nKvBroker100::createByName<iDeviceExpert>("nSylX100::tAIDeviceExpert", &status.code);
    expert->initialize(rig.task.get(),
                       nSylR100::openStore(u"", 0, status).openObject(rig.device.getGUID(), status), status);
    const std::vector<tPhysicalChannelConfiguration> input{{rig.device.getGUID(), {u"ai0"}, "", u"Dev1"}};
    rig.task->createChannel(u"level", u"Dev1/ai0", status);  // whose limits the channel asks for
    expert->createChannel(u"level", {input, 0}, status);
    expert->compile(status);
    ASSERT_EQ(status.code, 0);
    // Default timing is not hardware-timed single point, so there is no sample clock to wait for,
    // and the expert must not offer the interface.
    EXPECT_EQ(queryInterface<iWaitForNextSampleClockExpert>(*expert, status), nullptr);
    tItemList<std::string> strategies;
    queryInterface<iSupportedSyncStrategies>(*expert, status)->getSupportedSyncStrategies(strategies, status);
    // The order of the list matters, and only its first entry is fixed by this test.
    EXPECT_EQ(strategies.items.front(), "nKvSync100::tReferenceClockSyncStrategy");

    // Appended after the compile on purpose: as the end of the test shows, a compile drops what
    // was appended before.
    for (u32 stage = 0; stage < 8; ++stage)
        queryInterface<tSequence>(*expert, status)
            ->append(tSequence::tStage(stage), {1000 + stage, 77}, status);
    const u32 subsystem = rig.findBlock<tAISubsystemSettings>()->getRuntimePrimitiveID(status);
    // Writes a list of operations as a short text: the subsystem's control codes as numbers
    // between spaces, the accessory's as letters from a for stage 0 to h for stage 7, and a run of
    // other operations as one star. "a* 1 b" thus reads stage 0, routes, subsystem code 1, stage
    // 1.
    const auto list = [&](auto add) {
        tItemList<nKvRt100::tControlOperation> operations;
        (queryInterface<iControlProviderExpert>(*expert, status)->*add)(operations, status);
        std::string text;
        for (const auto& [id, code] : operations.items)
            text += id == subsystem       ? " " + std::to_string(code) + " "
                    : code == 77          ? std::string(1, char('a' + id - 1000))
                    : text.ends_with('*') ? ""
                                          : "*";
        return text;
    };
    EXPECT_EQ(list(&iControlProviderExpert::addCommitControlOperations), "a* 1 b");  // *: the routes
    EXPECT_EQ(list(&iControlProviderExpert::addStartControlOperations), " 4100 cd");
    // Stages 4 and 5 fall between the two controls that the subsystem gets at stop, not around
    // them.
    EXPECT_EQ(list(&iControlProviderExpert::addStopControlOperations), " 3 ef 4101 ");
    EXPECT_EQ(list(&iControlProviderExpert::addUncommitControlOperations), "g 4 *h");
    // A second compile leaves the subsystem's own two controls but no accessory letters, so an
    // accessory has to append its operations again after each compile.
    expert->compile(status);
    EXPECT_EQ(list(&iControlProviderExpert::addStopControlOperations), " 3  4101 ");
}

}  // namespace
}  // namespace nTest
