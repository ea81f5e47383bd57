/*
 * Raises a line of the simulated board again and again and checks that a change detection task
 * delivers one matching sample per rise. The first line triggers, while the second carries a
 * random level that the sample must show.
 */
#include "stress/users.h"
#include "support/handMade/digitalTasks.h"

namespace nStress {
namespace {

class tChangeWatcher final : public tUser {
  public:
    tChangeWatcher(tScene& scene, tRandom random) : tUser("change detection", scene, random) {}

  private:
    void draw() override {}

    void run() override {
        nTest::tChangeTask task(scene_.device.getGUID(), kChangingPFI);
        // Low before the start, so that the first raise is a change.
        setLine(0, false);
        if (!succeeds("begin", [&](tStatus2& s) { raise(s, task.start()); }))
            return;
        for (u32 changes = random_.spreadCount(1, 10); changes > 0; --changes) {
            const bool level = random_.oneIn(2);
            sleepFor(scene_.round.duration * random_.spread(0.001, 0.2));
            // The second line must settle before the first one rises, because the rise takes the
            // sample.
            setLine(1, level);
            setLine(0, true);
            const nTest::tDigitalTask::tReading reading = task.read(60'000);
            if (!expect("the read", reading.code))
                return;
            const u32 sample = reading.bytes.at(0) | reading.bytes.at(1) << 8;
            // Bit kChangingPFI is set in each sample and the next bit follows level, hence 3 or 1
            // before the shift.
            check(sample == (level ? 3u : 1u) << kChangingPFI, "the sample is ", sample);
            countCompared(1);
            setLine(0, false);
        }
        // The falling edges and the second line must not have produced samples, so a read that
        // does not wait has to time out.
        if (expect("a read too many", task.read(0).code, kStatusTimeout) &&
            expect("the question for losses", static_cast<i32>(task.hasMissedChange()))) {
            if (random_.oneIn(2))
                expect("the stop", task.stop());
            else
                expect("the cancel", task.cancel());
        }
    }

    void setLine(u32 line, bool level) { scene_.board.setLine(tLines::kPFI, kChangingPFI + line, level); }
};

}  // namespace

std::unique_ptr<tUser> makeChangeWatcher(tScene& scene, tRandom random) {
    return std::make_unique<tChangeWatcher>(scene, random);
}

}  // namespace nStress
