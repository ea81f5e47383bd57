#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>

#include "stressDigitalLines.h"
#include "stressOutputs.h"
#include "tStressedBoard.h"

// Random acquisitions with random faults, for some seconds, beginning with a random seed.
//     STRESS_SECONDS=3600 acquisition_test --gtest_filter=Stress.*      for as long as one likes
//     STRESS_SEED=17 acquisition_test --gtest_filter=Stress.*           that seed alone
// Both: that seed again and again, for what shows only when the threads meet.
namespace nAcquisition {
namespace {

std::optional<u64> getNumber(const char* variable) {
    const char* const text = std::getenv(variable);
    return text != nullptr ? std::optional(std::strtoull(text, nullptr, 10)) : std::nullopt;
}

// Now and then two boards are at work at the same time.
void runSeed(u64 seed, tJournal& journal) {
    tRandom random(seed);
    const u32 accessTime = random.choose({100u, 1000u, 1000u, 3000u});
    const nKvHostSim::tVirtualTime time(accessTime);
    const tLoadedModule module;
    std::optional<tWorker> neighbour;
    if (random.oneIn(4))
        neighbour.emplace([&, own = random.fork()] { tStressedBoard(accessTime, own, journal).run(); });
    tStressedBoard(accessTime, random.fork(), journal).run();
    if (random.oneIn(3))
        stressDigitalLines(random.fork(), journal);
    if (random.oneIn(3))
        stressOutputs(random.fork(), journal);
    if (random.oneIn(3))
        stressDigitalTasks(random.fork(), journal);
}

TEST(Stress, EveryAcquisitionEndsAsItShould) {
    using tRealClock = std::chrono::steady_clock;
    constexpr u32 kSecondsWithoutHeadway = 120;
    const std::optional<u64> givenSeed = getNumber("STRESS_SEED");
    const std::chrono::seconds duration(getNumber("STRESS_SECONDS").value_or(givenSeed ? 0 : 3));
    u64 seed = givenSeed.value_or(std::random_device()());
    std::cout << "seeds from " << seed << std::flush;

    tJournal journal;
    tWatchdog watchdog(kSecondsWithoutHeadway, journal);
    const auto end = tRealClock::now() + duration;
    do {
        journal.clear();
        journal.note("seed ", seed);
        watchdog.restart();
        runSeed(seed, journal);
        if (HasFailure()) {
            FAIL() << journal.getText() << "Run it again with STRESS_SEED=" << seed
                   << ", and with STRESS_SECONDS=60 too if it does not fail each time.";
        }
        if (!givenSeed)
            ++seed;
    } while (tRealClock::now() < end);
    std::cout << " to " << seed - !givenSeed << std::endl;
}

}  // namespace
}  // namespace nAcquisition
