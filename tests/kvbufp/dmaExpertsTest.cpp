/*
 * Checks which blocks the DMA experts file with a task, which control operations they list and
 * which buffer size they choose. An expert gets its task from initialize() and its values from
 * setters; finishConfiguration() then files the blocks, and before that no controls are listed.
 * The recording task notes adds, updates and removals in a journal, which the first test compares
 * as text.
 */
#include <gtest/gtest.h>

#include "kvbufp/dmaExperts.h"
#include "support/tRecordingTask.h"

namespace {

using namespace nKvBufX100;

struct DMAExperts : testing::Test {
    using tList = void (iDMADataTransferExpert::*)(iDMADataTransferExpert::tAdder&, tStatus2&);

    // Calls the method given as a member pointer and joins its operations as id and code, so that
    // the order can be compared too.
    std::string list(iDMADataTransferExpert& expert, tList add) {
        nKvExpert200::tItemList<nKvRt100::tControlOperation> operations;
        (expert.*add)(operations, status);
        std::string text;
        for (const auto& [id, code] : operations.items)
            text += std::to_string(id) + ":" + std::to_string(code) + " ";
        return text;
    }

    // status comes first because the initializers of input and output use it; task is also
    // declared before the experts and so outlives them.
    tStatus2 status;
    nTest::tRecordingTask task;
    std::unique_ptr<iInputDMADataTransferExpert> input = tDMAExpertFactory::createInputExpert(0, status);
    std::unique_ptr<iOutputDMADataTransferExpert> output = tDMAExpertFactory::createOutputExpert(0, status);
};

TEST_F(DMAExperts, FileTheirBlocksUnderTheSameIdsAndListControlsOnlyThen) {
    tStatus2 early;
    input->finishConfiguration(early);
    EXPECT_EQ(early.code, kStatusObjectMissing);

    input->initialize(&task, status);
    input->reset(status);
    EXPECT_EQ(task.journal, "");
    EXPECT_EQ(list(*input, &iDMADataTransferExpert::addCommitControlOperations), "");

    input->finishConfiguration(status);
    const std::string added = std::exchange(task.journal, "");
    EXPECT_EQ(added,
              "add nKvBufR100::tBufferInputStreamUserModeSupervisor 1, add "
              "nKvBufR100::tBufferInputStreamKernelModeSupervisor 2, "
              "add nKvBufD100::tDMATapPrimitiveSupervisor 3, add "
              "nKvBufD100::tDMATransferCoordinatorPrimitiveSupervisor 4, ");
    // Commit and stop go from the tap (3) over the coordinator (4) to the stream (1), start and
    // uncommit the other way round. Block 2 is filed but gets no control.
    EXPECT_EQ(list(*input, &iDMADataTransferExpert::addCommitControlOperations), "3:1 4:1 1:1 ");
    EXPECT_EQ(list(*input, &iDMADataTransferExpert::addStartControlOperations), "1:2 4:2 3:2 ");
    EXPECT_EQ(list(*input, &iDMADataTransferExpert::addStopControlOperations), "3:3 4:3 1:3 ");
    EXPECT_EQ(list(*input, &iDMADataTransferExpert::addUncommitControlOperations), "1:4 4:4 3:4 ");

    // A second finish updates the blocks in place. After a reset has removed them, the next finish
    // adds them again under ids 1 to 4.
    input->finishConfiguration(status);
    input->reset(status);
    input->finishConfiguration(status);
    EXPECT_EQ(task.journal,
              "update 1, update 2, update 3, update 4, remove 1, remove 2, remove 3, remove 4, " + added);
    EXPECT_EQ(status.code, 0);
}

TEST_F(DMAExperts, ChooseABufferSizeUnlessOneWasSetForThisCompile) {
    const auto finish = [&](iDMADataTransferExpert& expert) {
        expert.finishConfiguration(status);
        return expert.getMainBufferSizeInSampleAggregates(status);
    };
    input->initialize(&task, status);
    input->setTotalSampleAggregatesToAcquire(10, status);
    EXPECT_EQ(finish(*input), 34u);
    input->setMainBufferSizeInSampleAggregates(5, status);
    EXPECT_EQ(finish(*input), 5u);
    // The 5 held for one finish and was not set again, so a size is chosen anew; 2^32 does not fit
    // in 32 bits and is capped at the largest value.
    input->setTotalSampleAggregatesToAcquire(u64{1} << 32, status);
    EXPECT_EQ(finish(*input), 0xFFFFFFFF);
    input->setTotalSampleAggregatesToAcquire(100, status);
    input->setIsContinuous(1, status);
    EXPECT_EQ(finish(*input), 10'000u);
    input->setSampleAggregatesPerSecond(2500, status);
    input->setTransferGranule(400, status);
    input->setTransferGranuleEnabled(1, status);
    // 2800 is 7 * 400, the first multiple of the granule that is not below the rate of 2500.
    EXPECT_EQ(finish(*input), 2800u);

    output->initialize(&task, status);
    output->setTotalSampleAggregatesToGenerate(100, status);
    EXPECT_EQ(finish(*output), 10'000u);
    EXPECT_EQ(status.code, 0);
}

}  // namespace
