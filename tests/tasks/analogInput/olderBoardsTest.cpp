// The older boards from attributes to volts.
#include <filesystem>

#include "acquisition/tImageFolder.h"
#include "support/tInputRig.h"

namespace nTest {
namespace {

using nAcquisition::tImageFolder;

TEST(OlderInput, EveryModelReadsVoltsAndDeliversItsWholeRecord) {
    const std::pair<const char*, i16> models[]{{"R740", 512},  {"R741", 512},  {"R745", 512},
                                               {"R750", 8192}, {"R752", 8192}, {"R753", 8192},
                                               {"R762", 8192}, {"R763", 8192}, {"R773", 16384}};
    for (const auto& [model, code] : models) {
        SCOPED_TRACE(model);
        tInputRig rig(model, 2);
        for (const f64 sign : {1, -1}) {  // on demand, of its own moment
            rig.board.setInput(0, 2.5 * sign);
            rig.board.setInput(1, -1.25 * sign);
            EXPECT_EQ(rig.read(1), (std::vector{2.5 * sign, -1.25 * sign}));
        }
        EXPECT_EQ(rig.readRaw(1).at(0), -code);
        rig.task->stop(rig.status);

        rig.setClock(20'000, 1000);
        for (const i32 mechanism : {kDMA, kInterrupts}) {
            rig.set(kAITransferMechanism, mechanism);
            rig.device.restartInputs();
            EXPECT_EQ(rig.readRaw(1001), rig.getScans(0, 1000));
            EXPECT_EQ(rig.takeCode(), kStatusRunHasEnded);
            rig.task->stop(rig.status);
        }
    }
}

TEST(OlderInput, AnInterruptAtAFullFIFOEmptiesItWhateverTheRunBeforeWaitedFor) {
    for (const char* model : {"R740", "R773"}) {
        SCOPED_TRACE(model);
        tInputRig rig(model, 4);
        rig.setClock(1000, 2501);
        rig.set(kAITransferMechanism, kInterrupts);
        for (const i32 condition : {kFIFOHalfFull, kFIFOFull}) {
            rig.set(kAITransferCondition, condition);
            rig.device.restartInputs();
            EXPECT_EQ(rig.readRaw(2501), rig.getScans(0, 2501)) << condition;
            rig.task->stop(rig.status);
        }
    }
}

TEST(OlderInput, AClockedTaskWithoutABufferLosesNoScan) {
    for (const char* model : {"R740", "R745", "R753", "R773"}) {
        SCOPED_TRACE(model);
        tInputRig rig(model, 2);
        rig.setClock(20'000);
        rig.set(kInputBufferSize, 0);
        EXPECT_EQ(rig.readRaw(100), rig.getScans(0, 100));
    }
}

TEST(OlderInput, ARecordThatFitsStaysOnTheBoardUntilItsEnd) {
    tInputRig rig("R745", 4);
    rig.setClock(20'000, 1000);
    rig.setReferenceTrigger(100);
    rig.task->start(rig.status);
    EXPECT_EQ(rig.get(kAITransferCondition, u"ai0"), kAfterAcquisition);
    EXPECT_EQ(rig.get(kOverwriteMode), kDoNotOverwrite);
    tThreadUtility::sleep(100);
    rig.board.setLine(nSimulation::tLines::kPFI, 1, true);
    const u64 first = rig.device.getScanCount() - 100;
    EXPECT_EQ(rig.task->waitUntilDone(rig.kPatience, rig.status), 1u);
    EXPECT_EQ(rig.readRaw(1000), rig.getScans(first, 1000));
    rig.task->stop(rig.status);

    rig.set(kSamplesPerChannel, rig.get(kInputOnboardBufferSize) + 1);
    EXPECT_EQ(rig.verify(), 0);
    EXPECT_EQ(rig.get(kAITransferCondition, u"ai0"), kFIFONotEmpty);
    EXPECT_EQ(rig.get(kOverwriteMode), kOverwrite);

    // What one compile chose is not what the next starts from.
    rig.set(kSamplesPerChannel, 1000);
    EXPECT_EQ(rig.verify(), 0);
    rig.reset(kReferenceTriggerType);
    rig.device.restartInputs();
    EXPECT_EQ(rig.readRaw(1000), rig.getScans(0, 1000));
}

TEST(OlderInput, HearsWhyTheFirstStartOfItsBoardHasFailed) {
    for (const char* model : {"R745", "R752", "R763"}) {
        SCOPED_TRACE(model);
        tInputRig rig(model, 0);
        const nSylRLP100::tBoardDescriptor& board = rig.device.getDescriptor();
        rig.device.remove();
        nKelm100::removeDevice(rig.device.getGUID(), rig.status);
        nKelm100::addDevice(
            {.hostName = {}, .guid = rig.device.getGUID(), .name = u"Dev1", .productID = board.productID},
            rig.status);
        std::filesystem::remove(tImageFolder::getPath(tImageFolder::listImages(board).back()));
        rig.device.insert(rig.status);
        tImageFolder::provide(board);

        rig.renewTask(1);
        rig.task->start(rig.status);
        EXPECT_EQ(rig.takeCode(), kStatusFileNotOpened);
        rig.setClock(1000);
        rig.set(kStartTriggerType, kAnalogEdge);
        rig.set(kStartTriggerAnalogSource, u"ai0");
        rig.task->start(rig.status);
        EXPECT_EQ(rig.takeCode(), kStatusFileNotOpened);
    }
}

// The record has ended, and DMA is about to bring it.
TEST(OlderInput, AnOverrunBehindTheEndOfARecordReachesTheReader) {
    tInputRig rig("R753");
    rig.setClock(10'000, 200);
    rig.setReferenceTrigger(50);
    rig.set(kAITransferCondition, kAfterAcquisition, u"ai0");
    rig.task->start(rig.status);
    rig.time.advance(10 * kMillisecond);
    rig.board.setLine(nSimulation::tLines::kPFI, 1, true);
    rig.board.stallDMA(30 * kMillisecond);
    rig.time.advance(20 * kMillisecond);
    rig.board.force(nSimulation::tFault::kAIOverrun);
    EXPECT_TRUE(rig.readRaw(200, 100).empty());
    EXPECT_EQ(rig.takeCode(), kStatusConverterOverrun);
    rig.task->stop(rig.status);
}

}  // namespace
}  // namespace nTest
