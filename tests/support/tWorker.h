#pragma once

#include <functional>
#include <utility>

#include "kvhostp/iThread.h"

// Runs a function on a thread of the platform library; its end waits for it.
class tWorker : private iThread {
  public:
    explicit tWorker(std::function<void()> work)
        : work_(std::move(work)), controller_(tThreadControllerFactory::create(*this, nullptr)) {}

    void waitForEnd() { controller_->waitForEnd(nullptr); }

  private:
    u32 run() override {
        work_();
        return 0;
    }

    const std::function<void()> work_;
    const std::unique_ptr<iThreadController> controller_;
};
