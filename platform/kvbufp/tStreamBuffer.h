#pragma once

#include <array>
#include <memory>
#include <mutex>

#include "kvbufp/buffers.h"
#include "kvbufp/tNotice.h"
#include "kvhostp/hostInfo.h"
#include "kvhostp/iDMAChannel.h"
#include "kvhostp/tCallTimeout.h"
#include "kvhostp/tWaitPoint.h"

namespace nKvBufR100 {

// The description of a run. Lengths are in aggregates.
struct tStreamRun {
    u32 aggregateSize = 1;  // bytes
    u32 bufferSize = 0;
    u64 total = 0;  // 0: until somebody ends it
    bool isOverwritingAllowed = false;
    bool isRecordAtEnd = false;   // only the last `total` aggregates before the end count
    bool isOutput = false;        // an output has no total: the board's side ends it
    bool isRegenerating = false;  // after its newest aggregate the output goes on with the oldest
    f64 aggregatesPerSecond = 0;
    nKvBuf100::tBehavior behavior = nKvBuf100::tBehavior::wait;
    u32 sleepTime = 1;             // milliseconds; 0: as yield
    tNotice* endNotice = nullptr;  // posted when the run has ended
};

// When the first aggregate of a read was taken, and the time from one to the next.
struct tSampleTimes {
    tHostTimeAbsolute first, period;
};

// The ring between the board and the application. The board's side moves bytes, the application aggregates,
// in either direction. One lock guards positions and copying. Interrupt handlers take it too, so nobody waits
// or allocates while he holds it.
//
// A run ends once: when its total has moved, or when somebody reports its end, whichever comes first.
class tStreamBuffer final : public iBufferWriteable, public iBufferReadable<u8>, private tNotice {
  public:
    ~tStreamBuffer() override { close(); }

    // ---- The stream's supervisor. All but `stop` and `cancel` are called outside a run.
    void expect(const tStreamRun& run);  // the run to come, for readers that are there before it begins
    void prepare(const tStreamRun& run, nKvDiag100::tStatus2& status);  // a new, empty ring
    void begin(const tStreamRun& run, nKvDiag100::tStatus2& status);
    void stop();              // if the total has moved, the run still ends as complete
    bool holdsWholeRounds();  // whether an output's samples, repeated, fill the ring exactly
    void rewind();            // lets a stopped output put out its samples again; a write replaces them
    void keep();              // does the same for any output, and the next prepare keeps the samples
    void free();
    void cancel();  // refuses reads and writes until the next prepare, begin, stop or free
    nKvDiag100::tStatus2 getFinalStatus();

    // ---- The application
    u32 read(u32 aggregates, u32 timeout, u8* target, const u8* mask, tSampleTimes* times,
             nKvDiag100::tStatus2& status);
    u32 getAggregateSize();  // bytes
    u32 getReadableAggregates();
    u32 write(u32 aggregates, u32 timeout, const u8* source, nKvDiag100::tStatus2& status);
    u32 continueWrite(u32 aggregates, u32 timeout, const u8* source, nKvDiag100::tStatus2& status);
    u32 getWriteableAggregates();

    // ---- The board, through a tap
    u32 getTransferableBytes(nKvDiag100::tStatus2& status) override;
    void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) override;
    u32 transfer(nKvSerial100::iReadable<u8>* source, u32 bytes, nKvDiag100::tStatus2& status) override;
    u32 transfer(nKvSerial100::iWriteable<u8>* target, u32 bytes, nKvDiag100::tStatus2& status) override;

    // ---- The board, through a DMA channel
    bool isOutput();
    u32 get(u8* data, u32 bytes);           // gives no more than is waiting
    void setChannel(iDMAChannel* channel);  // the buffer polls it when new samples or new room let it go on
    u32 getRoomFor(u32 bytes);              // `bytes`, or less if there is less room
    u32 put(const u8* data, u32 bytes);     // takes no more than there is room for
    void announceEnd();                     // tells the task of the end while samples still wait for room
    bool isRecordOpen();                    // whether the run still expects samples
    void complete();                        // the total has moved, so a reported end no longer counts
    void finishCompletion();                // ends such a run
    void setLossWatcher(iLossWatcher* watcher, nKvDiag100::tStatus2& status);

  private:
    enum tPhase { kIdle, kRunning, kCompleted, kEnded };

    static constexpr u32 kBlockSize = 512;  // bytes that a transfer moves at once

    void allocate(const tStreamRun& run, nKvDiag100::tStatus2& status);
    void goToOldest();
    void end(const nKvDiag100::tStatus2& finalStatus);
    void postEnd();
    u64 getRoom() const;
    u64 getReadableUpTo(u64 end) const;
    u64 getReadable() const { return getReadableUpTo(watcher_ != nullptr ? confirmed_ : written_); }
    u64 getArrived() const { return getReadableUpTo(written_); }  // readable, if nothing was lost
    u32 getWakeLevel(u32 aggregates) const;
    void confirm(std::unique_lock<std::mutex>& lock, bool mayLookAgain = true);
    void askForLook();
    void tell() override;
    void store(const u8* data, u64 bytes);
    u32 take(u8* target, u32 aggregates, const u8* mask);
    void pollChannel(std::unique_lock<std::mutex>& lock);
    bool awaitBoard(std::unique_lock<std::mutex>& lock, u32 aggregates, tCallTimeout& limit);
    tSampleTimes getTimes(u64 position) const;

    u64 getOldest() const { return written_ - std::min(written_, size_); }
    u64 getWriteable() const;
    u32 fill(std::unique_lock<std::mutex>& lock, u32 aggregates, tCallTimeout limit, const u8* source,
             nKvDiag100::tStatus2& status);
    u64 getWaiting() const;
    u32 give(u8* data, u32 bytes);
    void keepRefused(const u8* data, u32 bytes, u32 rewinds);

    std::mutex mutex_;
    tWaitPoint changed_;
    u32 wakeAt_ = 0;  // `changed_` is notified when so many aggregates are readable or writeable

    tStreamRun run_;
    u64 total_ = 0;  // bytes
    std::unique_ptr<u8[]> ring_;
    u64 size_ = 0;     // bytes; so are the positions, which count from the start of the run
    u64 written_ = 0;  // does not count what came after the total
    u64 read_ = 0;     // an input's always lies between two aggregates
    bool isOvertaken_ = false;

    // For an input with a loss watcher.
    iLossWatcher* watcher_ = nullptr;
    u64 confirmed_ = 0;         // no gap lies before this position
    bool isLookAsked_ = false;  // of the library's thread
    u64 lastLook_ = 0;          // the time of its last one
    u32 lookers_ = 0;
    tWaitPoint looked_;
    u32 runs_ = 0;

    // For an output.
    std::array<u8, kBlockSize> refused_;  // at its end: bytes from the ring that a target did not take
    u32 refusedBytes_ = 0;
    bool isInUse_ = false;    // a run has begun, or samples have left, since the last rewind
    bool isRewound_ = false;  // the next write replaces the samples that the ring holds
    bool isKept_ = false;
    u32 rewinds_ = 0;
    u32 rewindsAtWrite_ = 0;  // the value of `rewinds_` when the last write began

    tPhase phase_ = kIdle;
    nKvDiag100::tStatus2 finalStatus_;
    bool isEndPosted_ = false;
    tHostTimeAbsolute startTime_;

    bool isCancelled_ = false;
    u32 cancels_ = 0;  // a read or write ends when this has changed since it began
    iDMAChannel* channel_ = nullptr;
    bool isChannelRefused_ = false;
};

}  // namespace nKvBufR100
