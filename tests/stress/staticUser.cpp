/*
 * Sets or writes random levels on a few lines without any clock, waits a while, and checks that
 * they are still there. Each turn compares them twice: at the board's pins and through the task's
 * own read. An input's levels are set at the board and an output's are written by the task, so
 * each direction is checked against a side it did not use itself.
 */
#include "stress/users.h"

namespace nStress {
namespace {

// Lines on demand. What he has written stays, whatever the others do with the lines beside his.
class tStaticUser final : public tTaskUser {
  public:
    tStaticUser(tScene& scene, tRandom random, bool isOutput, tLineGroup lines)
        : tTaskUser(isOutput ? "static output lines" : "static input lines", scene, random),
          isOutput_(isOutput),
          portLines_(lines) {}

  private:
    // The newer boards' PFI lines are ports too.
    void drawTask() override {
        constexpr u32 kFirstIsolatedOutput = 6, kFirstOfPort2 = 8;
        // An isolated board always takes the PFI lines, an older one that is not isolated always
        // the port, and the others PFI once in three times.
        kind_ = scene_.isIsolated() || (!scene_.isOlder() && random_.oneIn(3)) ? tLines::kPFI : tLines::kPort;
        if (kind_ == tLines::kPort) {
            pins_ = portLines_;
            channels_ = {pins_.getName(0)};
        } else if (scene_.isIsolated()) {
            pins_ = isOutput_ ? tLineGroup{kFirstIsolatedOutput, 2} : tLineGroup{kLineClockPFI, 1};
            channels_ = {isOutput_ ? tLineGroup{0, 2}.getName(1) : pins_.getName(0)};
        } else {
            pins_ = isOutput_ ? tLineGroup{kStaticOutputPFI, 3} : tLineGroup{kStaticInputPFI, 1};
            channels_ = {tLineGroup{pins_.first - kFirstOfPort2, pins_.count}.getName(2)};
        }
        duration_ = scene_.round.duration;
        // With neither clock nor buffer, an abort is the only mishap that is drawn.
        mishap_ = random_.oneIn(4) ? kAbort : kNoMishap;
    }
    std::string describe() const override { return channels_[0]; }
    void configure(tTask& task, tStatus2& status) override {
        task.setAttribute(kChannelType, isOutput_ ? kDigitalOutput : kDigitalInput, status);
    }

    void use() override {
        // A turn counts only if all its checks held, and the first that fails ends the loop. The
        // stop below is made either way.
        for (u32 turns = random_.spreadCount(1, 8); turns > 0 && useOnce(); --turns)
            countCompared(1);
        succeeds("stop", [&](tStatus2& s) { task_->stop(s); });
    }

    bool useOnce() {
        const u32 levels = random_.below(1u << pins_.count);
        f64 value = levels;
        if (isOutput_ && !succeeds("write", [&](tStatus2& s) { task_->write(&value, 1, 0, s); }))
            return false;
        for (u32 line = 0; line < pins_.count && !isOutput_; ++line)
            scene_.board.setLine(kind_, pins_.first + line, (levels >> line & 1) != 0);
        meetRival();
        sleepFor(duration_ * random_.spread(0.001, 0.3));
        for (u32 line = 0; line < pins_.count; ++line) {
            const bool level = scene_.board.getLine(kind_, pins_.first + line);
            // Only an output may differ after an upset, since an input's levels come from outside
            // the task.
            check(level == ((levels >> line & 1) != 0) || (isOutput_ && scene_.isUpset), "line ", line,
                  " is not that of ", levels);
        }
        // No set of levels is -1, so a read that stores nothing cannot pass for a right one.
        value = -1;
        return succeeds("read", [&](tStatus2& s) { task_->read(&value, 1, 0, s); }) &&
               check(value == levels || (isOutput_ && scene_.isUpset), "it reads ", value, ", not ", levels);
    }

    const bool isOutput_;
    const tLineGroup portLines_;
    tLines kind_ = tLines::kPort;
    tLineGroup pins_{};
};

}  // namespace

std::unique_ptr<tUser> makeStaticUser(tScene& scene, tRandom random, bool isOutput, tLineGroup lines) {
    return std::make_unique<tStaticUser>(scene, random, isOutput, lines);
}

}  // namespace nStress
