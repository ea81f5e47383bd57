#pragma once

#include "kvtaskp_task/task.h"
#include "stress/tScene.h"

namespace nStress {

using nKvExpert200::tTask;

// Somebody who uses one function of a board, in each round on a thread of his own. He knows what must come of
// each of his calls.
class tUser {
  public:
    tUser(const char* kind, tScene& scene, tRandom random) : kind(kind), scene_(scene), random_(random) {}
    virtual ~tUser() = default;

    virtual void draw() = 0;  // what he will do in this round
    virtual void rest() {}    // instead: he takes no part in it
    virtual void run() = 0;
    virtual void leaveRunning() {}  // the board is about to go for good
    virtual void findBoardGone() {}

    const char* const kind;

  protected:
    template <class... Parts>
    void note(const Parts&... parts) {
        scene_.journal.note(sign(join(parts...)));
    }
    template <class... Parts>
    bool check(bool holds, const Parts&... parts) {
        if (!holds)
            scene_.journal.fail(sign(join(parts...)));
        return holds;
    }
    // Notes the step, and answers its code.
    i32 take(const std::string& name, const std::function<void(tStatus2&)>& step);
    // Whether the code is the expected one. Any other must be explained by a cancel.
    bool expect(const char* name, i32 code, i32 expected = 0);
    bool succeeds(const char* name, const std::function<void(tStatus2&)>& step) {
        return expect(name, take(name, step));
    }
    virtual bool isCancel(i32 code) const;
    bool mayBeCancelled() const { return isAborted_ || scene_.isUpset; }
    void countCompared(u64 samples) { scene_.journal.count("samples compared", kind, samples); }

    tScene& scene_;
    tRandom random_;
    std::atomic<bool> isAborted_ = false;  // in this round; from before the call

  private:
    std::string sign(const std::string& line) const;
};

// He has a task, which he changes from run to run.
class tTaskUser : public tUser {
  public:
    using tUser::tUser;

    void draw() final;
    void rest() override;
    void run() override;
    void leaveRunning() final;
    void findBoardGone() final;

  protected:
    enum tMishap { kNoMishap, kAbort, kStop, kBufferFault, kClockFault };  // by another thread

    virtual void drawTask() = 0;
    virtual std::string describe() const = 0;
    virtual void configure(tTask& task, tStatus2& status) = 0;  // what was drawn, but for the channels
    virtual void use() = 0;                                     // the reserved task, up to its stop
    virtual void force(tMishap) {}
    virtual bool mayBeRefused() const;  // for what others hold
    virtual i32 getWarning() const { return 0; }

    template <class Id, class Value>
    static void setOrReset(tTask& task, Id id, bool isSet, const Value& value, tStatus2& status) {
        if (isSet)
            task.setAttribute(id, value, status);
        else
            task.resetAttribute(id, {}, status);
    }
    static std::u16string widen(const std::string& text) { return {text.begin(), text.end()}; }

    bool start();
    void meetRival();
    void expectMishap();  // from now on; an abort is expected from the beginning
    void awaitMishap() { other_.reset(); }
    bool mayHaveEnded() const { return mayBeCancelled() || (mishap_ == kStop && hasMishapBegun_); }
    void checkEnd(i32 error);

    std::unique_ptr<tTask> task_;
    bool isRerun_ = false;
    // What was drawn
    std::vector<std::string> channels_;
    bool isByDMA_ = false;
    f64 duration_ = 0;  // nanoseconds
    tMishap mishap_ = kNoMishap;
    std::atomic<bool> hasMishapBegun_ = false, hasFaultCome_ = false;
    i32 otherStopCode_ = 0;

  private:
    bool reserve();
    void changeChannels(tStatus2& status);
    void giveBack();

    std::vector<std::string> created_;
    std::optional<tJob> other_;
};

}  // namespace nStress
