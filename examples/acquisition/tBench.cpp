#include "acquisition/tBench.h"

#include <atomic>
#include <cstdlib>
#include <iostream>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp/tReport.h"
#include "kvtaskp_task/task.h"

namespace nAcquisition {

namespace {

// The clock of a bench and its module serve the whole program.
std::atomic<bool> isThereOne = false;

struct tOnlyOne {
    ~tOnlyOne() { isThereOne = false; }
};

}  // namespace

struct tBench::tParts {
    tParts(const nSylRLP100::tBoardDescriptor& descriptor, tStatus2& status) : device(descriptor, status) {}

    const tOnlyOne place;
    const nKvHostSim::tVirtualTime time;
    const tLoadedModule module;
    tSimulatedDevice device;
};

tBench::tBench(std::string_view boardName, tStatus2& status) {
    const nSylRLP100::tBoardDescriptor& descriptor = findSimulatedBoard(boardName);
    if (!isThereOne.exchange(true)) {
        parts_ = std::make_unique<tParts>(descriptor, status);
        return;
    }
    raise(status, kStatusHeldByOther, nKvExpert200::tReport().add(nKvDiag100::kItemDevice, u"Dev1"));
    refusedBoard_ = createSimulatedBoard(descriptor);
}

tBench::~tBench() = default;

nSimulation::tBoard& tBench::getBoard() {
    return parts_ != nullptr ? parts_->device.getBoard() : *refusedBoard_;
}

std::string describe(const tStatus2& status) {
    tStatus2 own;
    const std::u16string text = nKvExpert200::tTask(u"", own).describe(status);
    return {text.begin(), text.end()};  // all names on the bench are ASCII
}

int toExitStatus(const tStatus2& status) {
    if (status.code >= 0)
        return EXIT_SUCCESS;
    std::cerr << describe(status) << '\n';
    return EXIT_FAILURE;
}

}  // namespace nAcquisition
