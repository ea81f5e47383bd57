/*
 * Sets up a simulated device and a task for a fixture, and checks at the end that the status is
 * clean and the device free. It also reduces a task's filed blocks to comparable strings and
 * drives pulses on PFI lines.
 */
#include "support/tTaskRig.h"

#include "acquisition/tBench.h"
#include "kvdiagp/description.h"
#include "support/expertRig.h"

namespace nTest {

tTaskRig::tTaskRig(std::string_view model, u64 accessTime)
    : time(accessTime), device(findSimulatedBoard(model), status) {}

tTaskRig::~tTaskRig() {
    EXPECT_EQ(status.code, 0) << describe();
    // The task must go first, because what it holds would make the removal below report something
    // left.
    task.reset();
    EXPECT_EQ(device.remove(), 0u) << "left behind";
}

std::unique_ptr<tTask> tTaskRig::makeTask() {
    return std::make_unique<tTask>(u"", status);
}

void tTaskRig::restartDevice() {
    EXPECT_EQ(device.remove(), 0u) << "left behind";
    device.insert(status);
}

std::multiset<std::string> tTaskRig::listBlocks(tTask& filing) {
    filing.verify(status);
    std::multiset<std::string> blocks;
    for (const nKvRt100::iPrimitiveSettings* block : filing.getFiledSettings()) {
        tStatus2 own;
        const auto copy =
            nKvBroker100::takeAs<nKvRt100::iPrimitiveSettings>(block->clone(&own.code), &own.code);
        // IDs depend on the order of allocation, so the copy gets 0; equal settings from two tasks
        // then give equal bytes.
        copy->setRuntimePrimitiveID(0, own);
        nKvBroker100::tBufferObjectWriter writer;
        copy->writeExternal(writer, &own.code);
        EXPECT_EQ(own.code, 0);
        blocks.insert(typeid(*block).name() +
                      std::string(writer.getBytes().begin(), writer.getBytes().end()));
    }
    return blocks;
}

void tTaskRig::pulse(u32 pfi, u32 count) {
    // Two passes make one pulse: the even one sets the line high, the odd one low.
    for (u32 edge = 0; edge < 2 * count; ++edge) {
        board.setLine(nSimulation::tLines::kPFI, pfi, edge % 2 == 0);
        tThreadUtility::sleep(1);
    }
}

tItems tTaskRig::getReportItems() const {
    return nExpertRig::getItemNumbers(status);
}

std::string tTaskRig::describe() const {
    return nAcquisition::describe(status);
}

}  // namespace nTest
