#pragma once

#include "stress/tClockedUser.h"

namespace nStress {

// Puts a run out. Each sample has a code that follows from its number, and whatever ends the run, the pins
// have shown the first of them, each once and in its place.
class tWriter : public tClockedUser {
  public:
    using tClockedUser::tClockedUser;

  protected:
    enum tSource { kRepeatedBuffer, kBoardMemory, kFeeding };

    void use() override;

    virtual void connect(tSurroundings&) {}
    virtual void takeFromPins() = 0;         // appends to `codes_` what they have shown since the last call
    virtual bool hadGap() { return false; }  // that does not show in the codes
    virtual i32 getCode(u32 channel, u64 sample) const = 0;
    virtual f64 toValue(i32 code) const = 0;
    virtual u32 getDepth() const = 0;    // of the FIFO, in samples of each channel
    virtual u32 getReserve() const = 0;  // what it still holds when it asks for an interrupt
    virtual i32 getOverrunCode() const = 0;
    // A DAC shows its last sample again at each clock without a new one. Lines do not, but get their first
    // levels through the FIFO at each commit.
    virtual bool isAnalog() const = 0;

    void drawSource(u32 granularity, bool mayStayOnBoard);
    std::string describeSource() const;
    void configureBuffer(tTask& task, tStatus2& status) const;
    i32 write(u32 samples, u32 timeout);
    i32 writeWithOther(u32 samples);
    u32 getUpdateSize() const { return isAnalog() ? static_cast<u32>(channels_.size() * sizeof(i16)) : 1; }
    bool hasBuffer() const { return !isOnDemand_ && isBuffered(); }
    u64 getShown() const { return codes_.size() / channels_.size(); }

    tSource source_ = kFeeding;
    u64 salt_ = 0;     // each run has other codes
    u64 written_ = 0;  // samples of each channel
    std::vector<i32> codes_;

  private:
    // One call: samples of each channel from a number on.
    struct tCall {
        u64 first;
        u32 samples, timeout;
        u32 count = 0;
        i32 code = 0;
    };

    void make(tCall& call);
    bool fill();
    bool startFilled();
    i32 feed();
    i32 feedFIFO();
    bool isAllOnBoard() const;
    bool isStalled() const;
    bool mayFail(i32 code) const;
    u64 compare(bool mayRepeat);
    void checkGaps(i32 writeCode, i32 error, i32 stopCode);
    void checkRun(i32 writeCode, i32 ownStopCode);

    u32 firstWrite_ = 0;
    std::optional<u64> warnedAt_;    // what he had written when he first heard that he was late
    bool isLazy_ = false;            // he may be late with his samples
    bool mayHaveCommitted_ = false;  // his last start or write, after a cancel
    bool wasFaultBeforeStop_ = false;
    bool hasEndedAlone_ = false;  // the last run
};

}  // namespace nStress
