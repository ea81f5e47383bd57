// A board is reset or removed while a task reserves what it needs. At each place where the task's thread may
// stand then, all that it has taken must come back.
#include <array>

#include "kvrtp/drivers.h"
#include "kvrtp/tListedSettings.h"
#include "kvvaror/access/driverControls.h"
#include "support/tUseTest.h"
#include "support/tWorker.h"

namespace nTest {

// Has no fields of its own; the gate needs no more than the primitive ID that is set on it.
struct tGateSettings : nKvRt100::tListedSettings<tGateSettings> {
    static auto listFields(auto&) { return nKvBroker100::fields(); }
};

// Holds the thread that reserves it until the test opens the gate.
class tGateSupervisor final : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    // Both events are latched, so it does not matter whether a signal comes before or after the
    // wait for it.
    struct tGate {
        tSyncPointer isReached{syncOpen({.kind = kSyncLatchedEvent}, nullptr)};
        tSyncPointer isOpen{syncOpen({.kind = kSyncLatchedEvent}, nullptr)};
    };
    // The runtime makes the supervisor from its class name, so a test has no way to hand the gate
    // over. It must be set before the runtime gets its blocks and must stay alive until the
    // reservation has returned.
    static inline tGate* gate = nullptr;

    void initialize(const nKvRt100::iPrimitiveSettings&, nKvRt100::iRuntimeFacade*, tStatus2&) override {}
    void deploy(const nKvRt100::iPrimitiveSettings&, tStatus2&) override {}
    void link(nKvRt100::iPrimitiveSupervisorMap&, tStatus2&) override {}
    // The one method that holds the thread. It tells the test that the blocks before it have had
    // their turn, then waits until the test lets it go on.
    void reserveResource(tStatus2&) override {
        gate->isReached->signal(nullptr);
        gate->isOpen->wait(kWaitForever, nullptr);
    }
    void linkResource(tStatus2&) override {}
    void unlinkResource(tStatus2&) override {}
    void releaseResource(tStatus2&) override {}
    void unlink(tStatus2&) override {}
    void control(u32, nKvRt100::iControlParameterBlock*, nKvRt100::iControlParameterBlock*,
                 tStatus2&) override {}
    void requestCancel(tStatus2&) override {}
    void commitCancel(tStatus2&) override {}
};

namespace {

class RemovalDuringReserve : public tUseTest {
  protected:
    // An owned copy of the settings with the name of the supervisor class, which is what a change
    // list needs to build the same block in another runtime.
    struct tBlock {
        std::unique_ptr<nKvRt100::iPrimitiveSettings> settings;
        std::string className;
    };

    // The task's blocks in their order, for a runtime that has a gate among them.
    std::vector<tBlock> takeBlocks() {
        std::vector<tBlock> blocks;
        // The class names come from the supervisors, and those are looked up in the task's
        // runtime, so the task has to be reserved first. The unreserve at the end frees the board
        // for the runtime that the test builds itself.
        task->reserve(status);
        for (const nKvRt100::iPrimitiveSettings* const filed : task->getFiledSettings()) {
            const auto* const supervisor =
                task->getRuntime().getPrimitiveSupervisor(filed->getRuntimePrimitiveID(status), status);
            blocks.push_back(
                {nKvBroker100::takeAs<nKvRt100::iPrimitiveSettings>(filed->clone(&status.code), &status.code),
                 supervisor->getClass(&status.code).getName()});
        }
        task->unreserve(status);
        return blocks;
    }
    std::unique_ptr<nKvRt110::iRuntime> makeRuntime(const std::vector<tBlock>& blocks,
                                                    std::size_t gatePlace) {
        // Must differ from the IDs of the task's blocks, which are in the same change list.
        constexpr u32 kGateID = 1'000'000;
        const auto changes = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
        for (std::size_t place = 0; place < blocks.size(); ++place) {
            changes->addPrimitive(*blocks[place].settings, blocks[place].className, {}, status);
            tGateSettings gate;
            gate.setRuntimePrimitiveID(kGateID, status);
            // The gate goes directly behind the chosen block. With gatePlace 2, blocks 0, 1 and 2
            // come before it and the rest after it.
            if (place == gatePlace)
                changes->addPrimitive(gate, "nTest::tGateSupervisor", {}, status);
        }
        auto runtime = nKvRt110::tRuntimeFactory::createRuntime("", status);
        runtime->applyChangeList(*changes, status);
        return runtime;
    }

    // Registers the gate's classes for the whole test, because the change list names the
    // supervisor by a string.
    const std::array<nKvBroker100::tClassImplementation, 2> gateClasses{
        {KV_CLASS(nTest::tGateSettings), KV_CLASS(nTest::tGateSupervisor)}};
};

INSTANTIATE_TEST_SUITE_P(, RemovalDuringReserve, testing::ValuesIn(kUses), testing::PrintToStringParamName());

TEST_P(RemovalDuringReserve, EndsTheTaskWhateverItHoldsByThen) {
    const auto reset = [this](tStatus2& own) {
        nKvRt120::tDriverBroker::controlDriver(device.getGUID(), "", nSylR100::kDriverRebuild, nullptr,
                                               nullptr, own);
    };
    // The removal must report that nothing was left behind. The device is put back at once, as the
    // next turn and the task's commit need it.
    const auto takeOutAndIn = [this](tStatus2& own) {
        EXPECT_EQ(device.remove(), 0u) << "left behind";
        device.insert(own);
    };
    describeAnew();
    const std::vector<tBlock> blocks = takeBlocks();
    ASSERT_EQ(status.code, 0) << describe();
    // Two turns for a block: even ones reset the board, odd ones remove it. Turn 5, for example,
    // removes it with the gate behind block 5 / 2 = 2.
    for (std::size_t turn = 0; turn < 2 * blocks.size(); ++turn) {
        SCOPED_TRACE((turn % 2 == 0 ? "reset behind " : "removed behind ") + blocks[turn / 2].className);
        tGateSupervisor::tGate gate;
        tGateSupervisor::gate = &gate;
        const auto runtime = makeRuntime(blocks, turn / 2);
        ASSERT_EQ(status.code, 0);

        // The two threads run at the same time, so each reports to its own status. The code of the
        // run is left unchecked; the removal has to succeed.
        tStatus2 ofRun, ofRemoval;
        tWorker run([&] {
            runtime->reserve(ofRun);
            runtime->link(ofRun);
        });
        // The removal starts only when the run is known to stand in the gate, otherwise it could
        // come before anything was taken.
        gate.isReached->wait(kWaitForever, nullptr);
        tWorker removal([&] {
            if (turn % 2 == 0)
                reset(ofRemoval);
            else
                takeOutAndIn(ofRemoval);
        });
        tThreadUtility::sleep(1000);  // until it has come to its end or waits for the task
        gate.isOpen->signal(nullptr);
        // The removal may be waiting for the run to let go, so the gate is opened before either
        // thread is awaited.
        run.waitForEnd();
        removal.waitForEnd();
        EXPECT_EQ(ofRemoval.code, 0);
        EXPECT_EQ(runtime->getState(status), 1);

        runtime->unreserve(status);
        // The original task now takes the same resources on the same board. Anything that the
        // interrupted runtime had kept would make this commit fail. It is unreserved again to
        // leave the board free for the next turn.
        task->commit(status);
        EXPECT_EQ(takeCode(), 0) << describe();
        task->unreserve(status);
    }
}

}  // namespace
}  // namespace nTest
