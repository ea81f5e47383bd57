/*
 * Wraps a function object as the bus's interrupt resolver or atomic operation, so that a test can
 * pass a lambda; whatever the lambda captures by reference must outlive the wrapper's last call.
 */
#pragma once

#include <functional>
#include <utility>

#include "kvhostp/iBus.h"

// What a test lets the bus call, as functions.
class tResolver : public iBusInterruptResolver {
  public:
    explicit tResolver(std::function<u32()> work) : work_(std::move(work)) {}
    u32 resolve() override { return work_(); }

  private:
    const std::function<u32()> work_;
};

class tOperation : public iBusAtomicOperation {
  public:
    explicit tOperation(std::function<i32()> work) : work_(std::move(work)) {}
    i32 execute() override { return work_(); }

  private:
    const std::function<i32()> work_;
};
