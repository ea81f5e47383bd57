#pragma once

#include "stress/tClockedUser.h"

namespace nStress {

// Reads a run. The board's inputs count its samples, and each sample has a code that follows from its number:
// whatever is lost, doubled or swapped on the way shows.
class tReader : public tClockedUser {
  public:
    using tClockedUser::tClockedUser;

  protected:
    void use() override;

    virtual void connect(tSurroundings& surroundings) = 0;  // the next sample is number 0
    virtual u64 countSamples() = 0;                         // that have reached the FIFO
    virtual i32 getExpected(u32 channel, u64 sample) const = 0;
    virtual i32 fromValue(u32 channel, f64 value) const = 0;
    virtual i32 fromFrame(u32 channel, const u8* frame) const = 0;
    virtual u32 getFrameSize() const = 0;

    virtual bool mayLose(i32 code) const;
    virtual u32 getDepth() const = 0;  // of the FIFO, in samples of each channel
    virtual bool keepsUp() const = 0;  // by interrupts
    // The samples that may still be on the board, at a time-out and after a stop.
    virtual u64 getMostUnderWay() const = 0;
    virtual u64 getMostDroppedByStop() const { return 0; }
    virtual u64 findFirst() { return 0; }  // the number of the sample that was read first
    virtual void checkClock(u64 /*first*/) {}
    virtual i32 getNoise() const { return 0; }  // codes
    virtual i32 getOverrunCode() const = 0;
    // The board does, and then a stop is not early. What a full buffer has left in the FIFO, the read tells
    // of.
    virtual bool countsItsRecord() const { return false; }
    bool endsUnread() const { return countsItsRecord() || bufferSize_ == 0; }
    virtual bool staysOnBoard() const { return false; }

    void drawBuffer();
    void configureBuffer(tTask& task, tStatus2& status) const;
    void beginRun();
    i32 read(u32 samples, u32 timeout);
    i32 readWithOther(u32 samples, u32 timeout);
    void compare(u64 first, u64 stride = 1);
    u32 countEqual(u64 sample, u64 number) const;
    void noteFault() { samplesAtFault_ = countSamples(); }
    bool mayBeAwayTooLong() const;
    u64 getHeldUp() const;
    u64 getDelivered() const { return codes_.size() / channels_.size(); }

    bool isRecordAtEnd_ = false, overwrites_ = false;
    u64 salt_ = 0;             // each run has other codes
    std::vector<i32> codes_;   // all that were read in this run
    bool mayRestart_ = false;  // a read of the task would start it again

  private:
    // One call and what it has brought.
    struct tCall {
        u32 samples, timeout;
        bool isScaled;
        u32 count = 0;
        i32 code = 0;
        std::vector<u8> frames = {};
        std::vector<f64> values = {};
    };

    bool readRun();
    bool hasBoardEnded();
    tCall drawCall(u32 samples, u32 timeout);
    void make(tCall& call);
    u32 readStream(tCall& call, tStatus2& status);
    void keep(const tCall& call);
    void checkRecord(i32 stopCode);

    i32 endCode_ = 0;  // of the read that found the run ended
    u64 samplesAtFault_ = 0;
};

}  // namespace nStress
