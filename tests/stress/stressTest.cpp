// Random tasks side by side on random boards, with random mishaps. What must come of each is known.
//     stress_test                                       some seconds, from a random seed on
//     STRESS_SEED=17 stress_test                        that seed alone
//     STRESS_SEED=17 STRESS_COUNT=1000 stress_test      so many from there on
// With STRESS_SECONDS it goes on for that long: with new seeds, or with the given ones again and again.
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <thread>

#include "stress/tStressedBoard.h"
#include "support/loadedModule.h"

namespace nStress {
namespace {

// Ends the process when nothing happens any more, and shows the journal whoever aborts it. It keeps to the
// real clock, on a thread that the platform does not know.
class tWatchdog {
  public:
    explicit tWatchdog(tJournal& journal) {
        journal_ = &journal;
        std::signal(SIGABRT, [](int) { std::fputs(journal_->getText().c_str(), stderr); });
        thread_ = std::jthread(watch);
    }
    ~tWatchdog() { std::signal(SIGABRT, SIG_DFL); }

  private:
    static void watch(std::stop_token stop) {
        constexpr u32 kMostSeconds = 30;
        std::mutex mutex;
        std::unique_lock lock(mutex);
        u64 seen = 0;
        for (u32 seconds = 0; seconds < kMostSeconds; ++seconds) {
            std::condition_variable_any().wait_for(lock, stop, std::chrono::seconds(1), [] { return false; });
            if (stop.stop_requested())
                return;
            if (const u64 notes = journal_->countNotes(); std::exchange(seen, notes) != notes)
                seconds = 0;
        }
        std::fputs("it hangs\n", stderr);
        std::abort();
    }

    static inline tJournal* journal_ = nullptr;
    std::jthread thread_;
};

std::optional<u64> getNumber(const char* variable) {
    const char* const text = std::getenv(variable);
    return text != nullptr ? std::optional(std::strtoull(text, nullptr, 10)) : std::nullopt;
}

// Now and then two boards are at work at the same time. They have the same host.
void runSeed(u64 seed, tJournal& journal) {
    tRandom random(seed);
    const u32 accessTime = random.oneIn(50) ? kRealClock : random.choose({100u, 300u, 1000u, 1000u, 3000u});
    const u64 holdUp = random.oneIn(3) ? static_cast<u64>(random.spread(5, 30) * kMillisecond) : 0;
    std::optional<nKvHostSim::tVirtualTime> time;
    if (accessTime != kRealClock)
        time.emplace(accessTime);
    journal.beginSeed(seed);
    journal.count("seeds", time ? "on virtual time" : "on the real clock");
    journal.count("seeds", "with threads that are held up", holdUp != 0);
    tStressedBoard board(accessTime, holdUp, random.fork(), journal);
    if (!random.oneIn(10))
        return board.run();
    journal.count("seeds", "with two boards");
    tStressedBoard second(accessTime, holdUp, random.fork(), journal);
    board.shareHost();
    second.shareHost();
    const tJob neighbour([&] { second.run(); });
    board.run();
}

TEST(Stress, EveryRunEndsAsItShould) {
    using tSteadyClock = std::chrono::steady_clock;
    constexpr u32 kMostFailures = 10;
    const std::optional<u64> givenSeed = getNumber("STRESS_SEED");
    const u64 first = givenSeed.value_or(std::random_device()());
    const u64 count = getNumber("STRESS_COUNT").value_or(1);
    const auto end =
        tSteadyClock::now() + std::chrono::seconds(getNumber("STRESS_SECONDS").value_or(givenSeed ? 0 : 4));
    std::cout << "seeds from " << first << std::endl;

    std::vector<std::shared_ptr<nAcquisition::tImageFolder>> images;  // or each seed would write them anew
    for (const nSylRLP100::tBoardDescriptor* board : nAcquisition::getSimulatedBoards())
        images.push_back(nAcquisition::tImageFolder::provide(*board));
    tJournal journal;
    const tWatchdog watchdog(journal);
    u64 done = 0, failures = 0;
    for (; (done < count || tSteadyClock::now() < end) && failures < kMostFailures; ++done) {
        const u64 seed = first + (givenSeed ? done % count : done);
        runSeed(seed, journal);
        if (!journal.hasFailed())
            continue;
        ++failures;
        ADD_FAILURE() << journal.getText() << "Run it again with STRESS_SEED=" << seed
                      << ", and with STRESS_SECONDS=60 too if it does not fail each time.";
    }
    tJob::endIdleThreads();
    journal.count("seeds", "run", done);
    journal.count("seeds", "failed", failures);
    std::cout << journal.getTally();
}

}  // namespace
}  // namespace nStress
