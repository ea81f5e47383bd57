/*
 * Keeps one counter reserved for as long as a test needs it and records the interrupts it raises.
 * The identifier built in the constructor reserves the counter and later releases it. `start`
 * programs, commits and arms it, and the two handlers note what arrives from then on.
 */
#pragma once

#include <functional>

#include "kvrtkit/reservers.h"
#include "kvvctrp/counters.h"
#include "tSignalRig.h"

namespace nSylR100 {

struct tCountingHandler : nKvRtkit100::iInterruptHandler, nKvRtkit100::iSecondaryInterruptHandler {
    u32 handlePrimary() override {
        // The index wraps after four entries: the fifth interrupt finds `primaries` at 4, and 4 %
        // 4 overwrites `times[0]`.
        times[primaries++ % times.size()] = tPlatformClock::now();
        if (action)
            action();
        return answer;
    }
    void handleSecondary() override { ++secondaries; }

    u32 answer = nKvRtkit100::kSecondaryWanted;
    std::function<void()> action;
    std::atomic<u32> primaries = 0, secondaries = 0;
    std::array<u64, 4> times{};
};

// A counter, reserved by its name, with handlers for both of its interrupts.
struct tHeldCounter {
    explicit tHeldCounter(u32 number)
        : identifier(tDriverRig::kGUID, nKvVctR100::kCounterResourceName, number) {
        counter = nKvRtkit100::reserveTyped<nKvVctR100::tVCTCounter>(identifier, nullptr, status);
    }
    ~tHeldCounter() {
        nKvRt100::tResourcePool::instance(status)->releaseResource(identifier, nullptr, status);
    }

    void start(const nKvVctR100::tVCTCounterSettings& settings) {
        counter->setSettings(settings, status);
        // One object serves as both primary and secondary handler.
        counter->setHandlers(&terminalCount, &terminalCount);
        counter->setDataHandlers(&storedCount, &storedCount);
        counter->commit(status);
        counter->arm(status);
        EXPECT_EQ(status.code, 0);
    }

    const nKvRt100::tGeneralIdentifier identifier;
    tStatus2 status;
    tCountingHandler terminalCount, storedCount;
    nKvVctR100::tVCTCounter* counter;
};

}  // namespace nSylR100
