#pragma once

#include <gtest/gtest.h>

#include <set>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/iSync.h"
#include "kvhostp/iThread.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp_task/task.h"
#include "support/items.h"
#include "support/tStatusHolder.h"
#include "support/times.h"

namespace nTest {

using namespace nKvAttributes;
using nAcquisition::findSimulatedBoard;
using nKvDiag100::tStatus2;
using nKvExpert200::tName;
using nKvExpert200::tTask;

// A simulated board with registers as "Dev1", on virtual time, and a task without channels. A fixture derives
// from it; its program includes support/loadedModule.h. At the end the status must be clean and nothing of
// the board may be held.
class tTaskRig : public tStatusHolder {
  public:
    static constexpr u32 kPatience = 5000;  // milliseconds

    explicit tTaskRig(std::string_view model = "R754", u64 accessTime = 1000);
    ~tTaskRig();

    std::unique_ptr<tTask> makeTask();
    void restartDevice();  // its driver reads the EEPROM again

    // Of `task`, and without a channel name of all its channels.
    template <class Id, class Value>
    void set(Id id, const Value& value, const tName& channel = {}) {
        task->setAttribute(id, value, channel, status);
    }
    template <class Id>
    void reset(Id id, const tName& channel = {}) {
        task->resetAttribute(id, channel, status);
    }
    template <class Id>
    auto get(Id id, const tName& channel = {}) {
        return task->getAttribute(id, channel, status);
    }
    // What the last compile of `task` has filed; null when there is no such block.
    template <class Block>
    const Block* findBlock() const {
        for (const nKvRt100::iPrimitiveSettings* block : task->getFiledSettings())
            if (const auto* found = dynamic_cast<const Block*>(block))
                return found;
        return nullptr;
    }
    // Verifies the task. Class and bytes of each block without its own id, to compare two tasks.
    std::multiset<std::string> listBlocks(tTask& filing);

    void pulse(u32 pfi, u32 count = 1);  // a millisecond high, a millisecond low

    tItems getReportItems() const;
    std::string describe() const;  // the status, as the task tells it

    nKvHostSim::tVirtualTime time;  // each register access takes its step
    nAcquisition::tSimulatedDevice device;
    nSimulation::tBoard& board = device.getBoard();
    std::unique_ptr<tTask> task = makeTask();
};

}  // namespace nTest
