// What a program still does while it ends: it destroys its static objects, and its other threads go on
// meanwhile.
#include <gtest/gtest.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <thread>

#include "acquisition/tBench.h"
#include "kvhostp/iThread.h"
#include "kvtaskp_task/task.h"

namespace nAcquisition {
namespace {

using nKvDiag100::tStatus2, nKvExpert200::tTask;

// A program's static object that outlives every other, because it is made first.
struct tLastObject {
    // Called from the destructor's body, so bench, a member, is still whole while it runs.
    std::function<void()> atEnd;
    std::unique_ptr<tBench> bench;

    ~tLastObject() {
        if (atEnd != nullptr)
            atEnd();
    }
};
// The priorities up to 100 are reserved, so 101 is the earliest that a program may take.
[[gnu::init_priority(101)]] tLastObject last;

// The task ends with this function, but the level it wrote stays on the board, where tell finds
// it.
void put(f64 volts, tStatus2& status) {
    tTask task(u"", status);
    task.createChannel(u"level", u"Dev1/ao0", status);
    task.setAttribute(nKvAttributes::kAOMinimum, -10, status);
    task.setAttribute(nKvAttributes::kAOMaximum, 10, status);
    task.write(&volts, 1, 1000, status);
}

void tell(const tStatus2& status) {
    std::fprintf(stderr, "%.1f V, status %d\n", last.bench->getBoard().getOutput(0), status.code);
}

class ProgramEndDeathTest : public testing::Test {
  protected:
    void SetUp() override { GTEST_FLAG_SET(death_test_style, "threadsafe"); }

    tStatus2 status;
};

TEST_F(ProgramEndDeathTest, AStaticObjectPutsItsOutputToZero) {
    const auto end = [&](std::string_view model, tTime time) {
        last.bench = std::make_unique<tBench>(model, time, status);
        put(3, status);
        tell(status);
        // Runs during std::exit, when last is destroyed, and makes a new task on the bench that
        // still stands.
        last.atEnd = [] {
            tStatus2 own;
            put(0, own);
            tell(own);
        };
        // Ends through exit rather than a return, so the static objects are destroyed inside the
        // child of the death test. Its two lines on stderr are then matched; the pattern allows
        // -0.0, since a small negative level is printed that way.
        std::exit(0);
    };
    for (const char* model : {"PXIe-R754", "PXI-R745"})
        for (const tTime time : {kMachineTime, kVirtualTime})
            EXPECT_EXIT(end(model, time), testing::ExitedWithCode(0),
                        "3\\.0 V, status 0\n-?0\\.0 V, status 0\n")
                << model << ", clock " << time;
}

TEST_F(ProgramEndDeathTest, AnotherThreadGoesOnWithItsTasks) {
    const auto end = [&] {
        // Static, so that both the detached thread and atEnd reach it without a capture.
        static std::atomic<u32> tasks = 0;
        last.bench = std::make_unique<tBench>("PXIe-R754", kVirtualTime, status);
        std::thread([] {
            for (tStatus2 own;; ++tasks) {
                put(1, own);
                if (own.code < 0)
                    std::_Exit(toExitStatus(own));
            }
        }).detach();
        last.atEnd = [] {
            // Takes the count once and waits for ten more tasks, all of them finished after the
            // exit began.
            for (const u32 before = tasks; tasks < before + 10;)
                tThreadUtility::sleep(1);
            std::_Exit(0);  // while the thread still works
        };
        // The status 1 never gets out if all goes well: atEnd ends the process with 0 first.
        std::exit(1);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace nAcquisition
