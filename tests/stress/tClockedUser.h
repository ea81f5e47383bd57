#pragma once

#include "stress/tMixture.h"
#include "stress/tUser.h"

namespace nStress {

// What readers and writers of analog and digital samples have in common.
class tClockedUser : public tTaskUser {
  public:
    using tTaskUser::tTaskUser;

    void run() final {
        tTaskUser::run();
        lineClock_.reset();
    }

  protected:
    // A pin, and whether its rising edge or high level is meant.
    struct tPin {
        u32 pfi;
        bool isHigh;
    };

    // Enough to go through the FIFO now and then, in about the round's time.
    void drawLength(u32 least, u32 most, f64 fastest);
    void setRate(f64 rate);
    u32 setDividedRate(f64 least);  // one that the timebase gives; answers its divisor
    void drawMechanism(bool mayBeUnbuffered);
    // In place of the run that was drawn: a loop with one sample for each clock. Answers the clock's divisor.
    u32 drawSinglePoints();
    void avoidOverrunOnOlderBoard();  // which tells only of that of its analog inputs
    void drawLineClock();
    std::optional<tPin> drawPin(u32 pfi, u32 chances);
    void addInterruptLoad(f64 accessesForEach, f64 mostAtOnce);

    std::string describeTiming() const;
    void configureTiming(tTask& task, tStatus2& status) const;
    void configureTriggers(tTask& task, tStatus2& status) const;
    // Changes the pins at random, and looks each time whether the board keeps to them. `count` answers how
    // many samples it has made.
    void wirePins(tSurroundings& surroundings, std::function<u64()> count);
    void wire(tSurroundings& surroundings, const tPin& pin, f64 interval, bool isSteady,
              std::function<void(bool isActive)> change);

    bool isFinite() const { return mode_ == kFinite; }
    bool isSinglePoint() const { return mode_ == kHardwareTimedSinglePoint; }
    bool isBuffered() const { return mechanism_ != kProgrammedIO && !isDMAUnbuffered_ && !isSinglePoint(); }
    bool isEven() const { return !clockPin_ && !pausePin_; }
    // Its clock may end before the run does.
    bool hasBorrowedClock() const { return borrowedClock_ != nullptr; }
    // The time at which he stops a run that has not ended: early, or when it is long overdue.
    void planStop();
    bool isStopDue();
    bool endsByItself() const { return !stopsEarly_; }
    u32 drawTimeout(bool mayBeEndless = true);
    u32 getTimeoutOfPoint(bool isByInterrupt) const;
    i32 awaitEnd();
    // The board has ended the run or lost samples: who waits hears of it, whatever else the task does or not.
    void checkEndIsHeard();
    tMixture* findMixture(u64 position);
    bool awaitClock();  // of single points; now and then he is late for it

    static constexpr u32 kLongestBurst = 60;  // edges of the lines' clock at one time

    // What was drawn
    bool isOnDemand_ = false;
    i32 mode_ = kFinite, mechanism_ = kDMA, waitMode_ = kWaitSleep;
    bool isDMAUnbuffered_ = false;
    u32 length_ = 0;  // samples of each channel; continuous: about
    f64 rate_ = 0;
    u32 bufferSize_ = 0;
    std::optional<tPin> clockPin_, startPin_, pausePin_;
    const char* borrowedClock_ = nullptr;
    std::shared_ptr<tSurroundings> lineClock_;

    std::vector<tMixture> mixtures_;  // of this run's samples

  private:
    f64 getOverdueTime() const;  // nanoseconds, long after the end of any run

    bool stopsEarly_ = false;
    u64 stopTime_ = 0;
};

}  // namespace nStress
