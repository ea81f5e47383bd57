#include "acquisition/tBench.h"

#include <cstdlib>
#include <iostream>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp_task/task.h"

namespace nAcquisition {

struct tBench::tParts {
    tParts(const nSylRLP100::tBoardDescriptor& descriptor, tStatus2& status) : device(descriptor, status) {}

    const nKvHostSim::tVirtualTime time;
    const tLoadedModule module;
    tSimulatedDevice device;
};

tBench::tBench(std::string_view boardName, tStatus2& status)
    : parts_(std::make_unique<tParts>(findSimulatedBoard(boardName), status)) {}

tBench::~tBench() = default;

nSimulation::tBoard& tBench::getBoard() {
    return parts_->device.getBoard();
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
