#pragma once

#include <memory>
#include <string>

#include "kvdiagp/status.h"
#include "simulation/tBoard.h"

namespace nAcquisition {

// Virtual time passes only while the program waits in a call of this library, and then at once. So the
// program sees the same on every machine, however busy, and a long wait is soon over. docs/usage.md tells
// what to mind.
enum tTime { kMachineTime, kVirtualTime };

// What a small program finds around it: the module loaded, and one simulated board as "Dev1". There is one
// bench at a time: while it lives, another gets kStatusHeldByOther and a board that no task can reach.
class tBench {
  public:
    tBench(std::string_view boardName,
           nKvDiag100::tStatus2& status);  // "PXIe-R754"; throws on an unknown one
    tBench(std::string_view boardName, tTime time, nKvDiag100::tStatus2& status);
    ~tBench();

    nSimulation::tBoard& getBoard();  // from outside: its pins, and the errors of its parts

  private:
    struct tParts;
    std::unique_ptr<tParts> parts_;                      // null: it was refused
    std::unique_ptr<nSimulation::tBoard> refusedBoard_;  // and then has this board
};

// What has happened, where it arose and what it is about, in UTF-8; empty when nothing has.
std::string describe(const nKvDiag100::tStatus2& status);
// What main answers, after it has told of an error.
int toExitStatus(const nKvDiag100::tStatus2& status);

}  // namespace nAcquisition
