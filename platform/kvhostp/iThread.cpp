#include "kvhostp/iThread.h"

#include <cxxabi.h>

#include <cstdlib>
#include <exception>
#include <thread>
#include <typeinfo>

#include "kvhostp/kernel.h"
#include "kvhostp/threading/tClock.h"

using nKvHostSim::tClock, nKvHostSim::tClockThread;

namespace {

std::string getClassName(const iThread& thread) {
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(typeid(thread).name(), nullptr, nullptr, nullptr), &std::free);
    return name != nullptr ? name.get() : "thread";
}

class tThreadController final : public iThreadController {
  public:
    explicit tThreadController(iThread& thread) {
        tClockThread* counted = tClock::get().enroll(getClassName(thread));
        try {
            thread_ = std::thread([this, &thread, counted] {
                tClock::get().adopt(*counted);
                thread.run();
                const std::lock_guard lock(lock_);
                hasEnded_ = true;
                ended_.notifyAll();
                tClock::get().leave();  // before a waiter goes on, so that time no longer counts this thread
            });
        } catch (...) {
            tClock::get().withdraw(counted);
            throw;
        }
    }

    ~tThreadController() override {
        waitForEnd(nullptr);
        thread_.join();
    }

    // Acts on an error in the code too: whoever calls it is about to delete what the thread uses.
    void waitForEnd(i32*) override {
        std::unique_lock lock(lock_);
        while (!hasEnded_)
            ended_.wait(lock, tPlatformClock::kNever);
    }

  private:
    std::mutex lock_;
    tWaitPoint ended_;
    bool hasEnded_ = false;
    std::thread thread_;
};

}  // namespace

std::unique_ptr<iThreadController> tThreadControllerFactory::create(iThread& thread, i32* code) {
    if (hasFailed(code))
        return nullptr;
    try {
        return std::make_unique<tThreadController>(thread);
    } catch (const std::exception&) {
        setCode(code, kStatusNoMemory);
        return nullptr;
    }
}

void tThreadUtility::sleep(u32 milliseconds) {
    if (isInterruptLevel())
        return;
    if (milliseconds == 0)
        tPlatformClock::takeStep();  // else virtual time stands still for a loop of such sleeps
    tClock::get().wait(nKvHostSim::getDeadline(milliseconds, 1'000'000), nullptr);
}

void tThreadUtility::yield() {
    if (tClock::isVirtualNow())
        tPlatformClock::takeStep();
    else
        std::this_thread::yield();
}
