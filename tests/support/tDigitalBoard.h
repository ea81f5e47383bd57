/*
 * Gives tests of digital lines a simulated board with a started driver, and a scoped hold on
 * single primitives. tDigitalBoard works the lines from outside, a whole kind at once, while tHeld
 * reaches a primitive through the driver's device GUID and so belongs within the life of a
 * tDigitalBoard.
 */
#pragma once

#include "kvhostp/tPlatformClock.h"
#include "kvrtkit/reservers.h"
#include "support/handMade/digitalTasks.h"
#include "support/probes.h"
#include "support/tDriverRig.h"
#include "support/tWorker.h"

namespace nSylR100 {

using namespace nTest;
using tReading = tDigitalTask::tReading;
using tWriting = tDigitalTask::tWriting;
using tEvents = tDigitalTask::tEvents;

inline constexpr std::string_view kPortSupervisor = "nSylR100::tCDIOImmedDigSupervisor",
                                  kPFISupervisor = "nSylR100::tTarselPFIDigSupervisor";
inline constexpr tGUID kDevice = tDriverRig::kGUID;
inline const tEvents kDone{{nKvRt110::kActionDone, 0}};

// A simulated board under its real driver.
class tDigitalBoard {
  public:
    explicit tDigitalBoard(nSimulation::tModel model = nSimulation::tModel::kR754,
                           u32 productID = nSylRLP100::nProductID::kPXIe_R754)
        : board(nSimulation::tBoard::create(model, productID)), driver(describe(board.get(), productID)) {
        EXPECT_EQ(driver.start(), 0);
    }
    ~tDigitalBoard() { EXPECT_TRUE(board->takeUnknownAccesses().empty()); }

    u32 getLevels(tLines lines) { return getLineLevels(*board, lines, countLines(lines)); }
    void setLevels(tLines lines, u32 levels) { setLineLevels(*board, levels, lines, countLines(lines)); }
    u64 takeFallingEdges(tLines lines) { return takeAllPulses(*board, lines, countLines(lines)); }

    // The order matters: the driver is built from a description of the board, so it comes after it
    // and is destroyed before it. The virtual time outlives both.
    nKvHostSim::tVirtualTime time;
    std::unique_ptr<nSimulation::tBoard> board;
    tDriverRig driver;

  private:
    static u32 countLines(tLines lines) { return lines == tLines::kPFI ? 16 : 8; }
};

// Holds a primitive of the board for a scope.
template <class Primitive>
class tHeld {
  public:
    tHeld(std::string_view name, u32 number) : identifier_(kDevice, name, number) {
        tStatus2 status;
        reserver_.reserve(status);
        EXPECT_EQ(status.code, 0) << name;
    }
    ~tHeld() {
        tStatus2 status;
        reserver_.release(status);
    }
    Primitive* operator->() const { return reserver_.get(); }

  private:
    const nKvRt100::tGeneralIdentifier identifier_;
    nKvRt100::iRuntimeFacade* const runtime_ = nullptr;
    // Its initializer uses identifier_ and runtime_, so both must be declared above it.
    nKvRtkit100::tSingularReserver<Primitive> reserver_{identifier_, runtime_};
};

template <class Step>
i32 codeOf(Step step) {
    tStatus2 status;
    step(status);
    return status.code;
}

}  // namespace nSylR100
