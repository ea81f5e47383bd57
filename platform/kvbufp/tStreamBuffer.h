#pragma once

#include <memory>
#include <mutex>

#include "kvbufp/buffers.h"
#include "kvbufp/tNotice.h"
#include "kvhostp/hostInfo.h"
#include "kvhostp/iDMAChannel.h"
#include "kvhostp/tWaitPoint.h"

namespace nKvBufR100 {

// What a run is to be. Lengths are in aggregates.
struct tInputRun {
    u32 aggregateSize = 1;  // bytes
    u32 bufferSize = 0;
    u64 total = 0;  // 0: until somebody ends it
    bool isOverwritingAllowed = false;
    bool isRecordAtEnd = false;  // the last `total` ones before the end count, nothing earlier
    f64 aggregatesPerSecond = 0;
    nKvBuf100::tBehavior behavior = nKvBuf100::tBehavior::wait;
    u32 sleepTime = 1;             // milliseconds
    tNotice* endNotice = nullptr;  // posted when the run has ended
};

// When the first aggregate of a read was taken, and the time from one to the next.
struct tSampleTimes {
    tHostTimeAbsolute first, period;
};

// The ring between the board and the application. The board's side puts bytes in runs, the application takes
// aggregates in runs; one short lock guards positions and copying, and nothing else is called under it but
// signals.
//
// A run ends once. What comes first counts: its completion or a reported end.
class tStreamBuffer final : public iBufferWriteable {
  public:
    // ---- The stream's supervisor. All but `stop` and `cancel` are called outside a run.
    void expect(const tInputRun& run);  // so that a reader may come before the run
    void prepare(const tInputRun& run, nKvDiag100::tStatus2& status);  // a new, empty ring
    void begin(const tInputRun& run, nKvDiag100::tStatus2& status);
    void stop();  // a completion under way comes first
    void free();
    void cancel();  // refuses reads until the next prepare, begin, stop or free
    nKvDiag100::tStatus2 getFinalStatus();

    // ---- The application
    u32 read(u32 aggregates, u32 timeout, u8* target, const u8* mask, tSampleTimes* times,
             nKvDiag100::tStatus2& status);
    u32 getReadableAggregates();

    // ---- The board, through a tap
    u32 getTransferableBytes(nKvDiag100::tStatus2& status) override;
    void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) override;
    u32 transfer(nKvSerial100::iReadable<u8>* source, u32 bytes, nKvDiag100::tStatus2& status) override;

    // ---- The board, through a DMA channel
    void setChannel(iDMAChannel* channel);  // to be polled after a read, when there was too little room
    u32 getRoomFor(u32 bytes);              // `bytes` or what there is
    u32 put(const u8* data, u32 bytes);     // takes no more than there is room for
    bool isRecordOpen();                    // a finite run that more samples belong to
    void complete();                        // the end is clean from now on, and takes effect with
    void finishCompletion();

  private:
    enum tPhase { kIdle, kRunning, kCompleted, kEnded };

    void allocate(const tInputRun& run, nKvDiag100::tStatus2& status);
    void end(const nKvDiag100::tStatus2& finalStatus);
    u64 getRoom() const;
    u64 getReadable() const;
    void store(const u8* data, u64 bytes);
    u32 take(u8* target, u32 aggregates, const u8* mask);
    void pollChannel(std::unique_lock<std::mutex>& lock);
    bool awaitData(std::unique_lock<std::mutex>& lock, u32 aggregates, u64 deadline);
    tSampleTimes getTimes(u64 position) const;

    std::mutex mutex_;
    tWaitPoint changed_;
    u32 wakeAt_ = 0;  // readable aggregates for which somebody waits there

    tInputRun run_;
    u64 total_ = 0;  // bytes
    std::unique_ptr<u8[]> ring_;
    u64 size_ = 0;     // bytes, as the positions, which count from the begin of the run
    u64 written_ = 0;  // without what came behind the total
    u64 read_ = 0;     // always between two aggregates
    bool isOvertaken_ = false;

    tPhase phase_ = kIdle;
    nKvDiag100::tStatus2 finalStatus_;
    tHostTimeAbsolute startTime_;

    bool isCancelled_ = false;
    u32 cancels_ = 0;  // ends the reads that began before
    iDMAChannel* channel_ = nullptr;
    bool isChannelRefused_ = false;
};

}  // namespace nKvBufR100
