/*
 * Holds routes in a runtime of its own, apart from the task that a test is about. The constructor
 * files one block of routes as primitive 1, and commit() reserves, links and then sends the commit
 * to that same ID.
 */
#pragma once

#include <gtest/gtest.h>

#include "kvroute2p/tRouteSupervisor.h"
#include "kvrtp/runtime.h"

namespace nTest {

using nKvDiag100::tStatus2;
using nKvRoute210::tRoute;

// Another task, which is nothing but routes.
class tRoutesAlone {
  public:
    tRoutesAlone(const nKvBroker100::tGUID& device, const std::vector<tRoute>& routes) {
        tStatus2 status;
        runtime_ = nKvRt110::tRuntimeFactory::createRuntime("", status);
        nKvRoute210::tRouteSettings block;
        block.device = device;
        block.routes = routes;
        block.setRuntimePrimitiveID(1, status);
        const auto list = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
        list->addPrimitive(block, "nKvRoute210::tRouteSupervisor", {}, status);
        runtime_->applyChangeList(*list, status);
        EXPECT_EQ(status.code, 0);
    }
    // Hands the code back, where the constructor expects 0, so a test can also ask for routes that
    // are refused.
    i32 commit() {
        tStatus2 status;
        runtime_->reserve(status);
        runtime_->link(status);
        runtime_->control({1, nKvRt100::kControlCommit}, nullptr, nullptr, status);
        return status.code;
    }

  private:
    std::unique_ptr<nKvRt110::iRuntime> runtime_;
};

}  // namespace nTest
