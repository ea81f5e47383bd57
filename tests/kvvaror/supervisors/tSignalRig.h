/*
 * Runs the driver against a simulated board on virtual time, and drives a runtime task of one
 * settings block. A test constructs the rig first, which starts the driver, then moves lines with
 * `pulse` and reads register writes back through `getStored`. The task goes through `apply`,
 * `reserve` and `control` in that order, with one status that carries an error from step to step
 * until a method clears it.
 */
#pragma once

#include <map>

#include "kvroute2p/routing.h"
#include "support/tDriverRig.h"
#include "support/times.h"

namespace nSylR100 {

using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;
using nSimulation::tLines;
using nSimulation::tModel;

// A newer board with its driver, on virtual time.
struct tSignalRig {
    explicit tSignalRig(tModel model = tModel::kR754)
        : productID(model == tModel::kR754 ? nSylRLP100::nProductID::kPXIe_R754
                                           : nSylRLP100::nProductID::kPCI_R784),
          board(nSimulation::tBoard::create(model, productID)) {
        EXPECT_EQ(driver.start(), 0);
        board->setLogging(true);
    }
    ~tSignalRig() { EXPECT_TRUE(board->takeUnknownAccesses().empty()); }

    // Until the driver goes.
    void route(const std::vector<nKvRoute210::tRoute>& routes) {
        using nKvRoute210::tPoolOfRoutingPools;
        tStatus2 status;
        tPoolOfRoutingPools::commitRoutes(
            tPoolOfRoutingPools::reserveRoutes(tDriverRig::kGUID, routes, {}, status), status);
        EXPECT_EQ(status.code, 0);
    }
    void pulse(tLines lines, u32 line, u64 duration) {
        board->setLine(lines, line, true);
        time.advance(duration);
        board->setLine(lines, line, false);
        time.advance(duration);
    }
    // The last store since the driver came up.
    i64 getStored(u32 offset) {
        // Entries are taken from the log once, so `stored` has to keep them between calls; a later
        // write to an offset replaces the earlier.
        for (const auto& access : board->takeLog())
            if (access.isWrite && access.space == 0)
                stored[access.offset] = access.value;
        // Widening first keeps a stored 0xFFFFFFFF at 4294967295, apart from the -1 for an offset
        // never written.
        return stored.contains(offset) ? i64{stored[offset]} : -1;
    }

    nKvHostSim::tVirtualTime time{100};
    const u32 productID;
    const std::unique_ptr<nSimulation::tBoard> board;
    // Declared after the board and the time, and so destroyed before them: the driver never
    // outlives what it runs on.
    tDriverRig driver{describe(board.get(), productID)};
    std::map<u32, u32> stored;
};

// A task of one settings block.
template <class Settings>
struct tBlockTask {
    tBlockTask(std::string_view resource, std::string_view supervisor) : supervisor(supervisor) {
        settings.primitiveId = {tDriverRig::kGUID, resource, 0};
        settings.setRuntimePrimitiveID(1, status);
    }

    i32 apply() {
        status.clear();
        const auto list = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
        list->addPrimitive(settings, supervisor, {}, status);
        runtime->applyChangeList(*list, status);
        return status.code;
    }
    i32 reserve() {
        apply();
        runtime->reserve(status);
        runtime->link(status);
        return status.code;
    }
    i32 control(std::initializer_list<u32> codes) {
        status.clear();
        for (const u32 code : codes)
            runtime->control({1, code}, nullptr, nullptr, status);
        return status.code;
    }
    // `control` clears the status, so a failed reservation has to return here before its code is
    // lost.
    i32 run(std::initializer_list<u32> codes) { return reserve() < 0 ? status.code : control(codes); }
    void release() {
        status.clear();
        runtime->unreserve(status);
    }

    const std::string_view supervisor;
    Settings settings;
    tStatus2 status;
    // Needs `status` constructed before it.
    const std::unique_ptr<nKvRt110::iRuntime> runtime = nKvRt110::tRuntimeFactory::createRuntime("", status);
};

}  // namespace nSylR100
