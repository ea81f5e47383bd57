/*
 * Runs a frequency output task and checks the number of pulses on its pin against the time that
 * passed. takePulses empties the board's counter, so each call yields the pulses since the one
 * before, and the order of these calls and the clock readings decides which interval is judged.
 */
#include <algorithm>

#include "kvhostp/tPlatformClock.h"
#include "stress/users.h"

namespace nStress {
namespace {

// The pin has one pulse in each period from the start to the stop, and none after it.
class tFrequencyUser final : public tTaskUser {
  public:
    tFrequencyUser(tScene& scene, tRandom random) : tTaskUser("frequency output", scene, random) {
        channels_ = {"freqout"};
    }

  private:
    void drawTask() override {
        constexpr f64 kMostPulses = 5000;
        // Periods of 100 to 1,600 ns or of 10,000 to 160,000 ns, the short ones never in a
        // real-time scene.
        period_ = (!scene_.isRealTime() && random_.oneIn(4) ? 100 : 10'000) * (1 + random_.below(16));
        duration_ = std::min(scene_.round.duration * random_.spread(0.5, 2), kMostPulses * period_);
        mishap_ = random_.oneIn(4) ? kAbort : kNoMishap;
        scene_.round.clocks.push_back({"FrequencyOutput", f64{kSecond} / period_});
    }
    std::string describe() const override { return join("a period of ", period_, " ns"); }
    void configure(tTask& task, tStatus2& status) override {
        task.setAttribute(kCOFrequency, f64{kSecond} / period_, status);
    }

    void use() override {
        if (!start())
            return;
        meetRival();
        scene_.awaitStores();
        // Clock readings on both sides of takePulses bracket the unknown moment of counting. The
        // inner interval, rounded down, gives the least number of pulses; the outer one, rounded
        // up and widened by the clock error in millionths, gives the most. A cancel lifts only the
        // lower limit.
        const u64 beforeFirst = tPlatformClock::now();
        takePulses();
        const u64 afterFirst = tPlatformClock::now();
        sleepFor(duration_);
        const u64 least = (tPlatformClock::now() - afterFirst) / period_;
        const u64 pulses = takePulses();
        const u64 gained = (tPlatformClock::now() - beforeFirst) * scene_.limits.clockError / 1'000'000;
        const u64 most = (tPlatformClock::now() - beforeFirst + gained + period_ - 1) / period_;
        check(pulses <= most && (pulses >= least || mayBeCancelled()), pulses, " pulses, not ", least, " to ",
              most);
        countCompared(pulses);
        if (!succeeds("stop", [&](tStatus2& s) { task_->stop(s); }))
            return;
        scene_.awaitStores();
        // Discards the pulses that came before the stop took effect, so that the three periods
        // below must stay silent.
        takePulses();
        sleepFor(3.0 * period_);
        check(takePulses() == 0, "pulses after the stop");
    }

    u64 takePulses() { return scene_.board.takePulses(tLines::kPFI, scene_.isIsolated() ? 8 : 14); }

    u32 period_ = 0;  // nanoseconds
};

}  // namespace

std::unique_ptr<tUser> makeFrequencyUser(tScene& scene, tRandom random) {
    return std::make_unique<tFrequencyUser>(scene, random);
}

}  // namespace nStress
