#pragma once

#include <algorithm>
#include <atomic>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/iBus.h"
#include "kvhostp/iThread.h"
#include "kvhostp/simulatedBus/simulatedWindow.h"
#include "kvhostp/simulatedBus/tDMAChannel.h"
#include "kvhostp/simulatedBus/tSimulatedBoard.h"
#include "kvhostp/threading/tRecursiveLock.h"

namespace nKvHostSim {

// The bus of a simulated device: windows over a simulated board, or over plain memory, and the two interrupt
// stages. Locks are taken in this order: interrupt lock, the board's, then one of the small ones.
class tSimulatedBus final : public iBus {
  public:
    explicit tSimulatedBus(const tDeviceRecord& record);
    ~tSimulatedBus() override;

    bool start();     // the two threads, if there is a board
    u32 countLeft();  // windows, attachments and DMA channels that nobody gave back

    u32 mapWindow(u32 selector0, u32 selector1, u64 offset, u64 size, i32* code) override;
    void unmapWindow(u32 window, i32* code) override;
    std::uintptr_t getWindowAddress(u32 window, i32* code) const override;
    u32 getBusAddress(u32 selector0, u32 selector1, i32* code) const override;
    void synchronize(i32* code) override;
    void runAtomically(iBusAtomicOperation& operation, i32* code) override;
    u32 attachInterrupt(u32 number, iBusInterruptResolver& primary, iBusInterruptResolver* secondary,
                        i32* code) override;
    void detachInterrupt(u32 handle, i32* code) override;
    iDMAChannel* acquireDMAChannel(i32 engine, i32 channel, i32* code) override;
    void releaseDMAChannel(iDMAChannel* channel, i32* code) override;

    void setRoundLimit(u32 rounds) { roundLimit_ = rounds; }
    u32 runInterruptRound();
    u32 runDeferredRound();

    // Called under the board's lock.
    u32 noteBoard(u64 nextEvent);  // answers the DMA channels that have completed, one bit for each
    void noteCompleted(u32 channel) { completed_ |= 1U << channel; }
    tDMAChannel* getDMAChannel(u32 number) {
        return number < channels_.size() ? &channels_[number] : nullptr;
    }

    void noteSettling(u64 time) { settleTime_ = std::min(settleTime_, time); }
    // Answers when it is to be called again.
    u64 settleChannels(u64 now) { return now < settleTime_ ? settleTime_ : settleDueChannels(now); }

    void reportCompleted(u32 channels);  // called after the board's lock is released
    bool hasBoard() const { return board_ != nullptr; }
    tSimulatedBoard* getBoard() const { return board_; }

    // Runs `f` under the board's lock. Then the bus looks at the interrupt line and at completed DMA
    // channels.
    template <class F>
    void change(F&& f) {
        if (board_ != nullptr) {
            const tBoardChange changing(*board_);
            f();
            return;
        }
        u32 completed = 0;
        {
            const std::lock_guard lock(channelLock_);
            f();
            completed = std::exchange(completed_, 0);
        }
        reportCompleted(completed);
    }

  private:
    struct tSpace {
        std::unique_ptr<tSimulatedWindow> window;  // with a board
        std::unique_ptr<u8[]> memory;              // without
        std::uintptr_t address = 0;
    };
    struct tAttachment {
        u32 handle;
        iBusInterruptResolver* primary;
        iBusInterruptResolver* secondary;
        u64 request = 0;  // 0, or its place in the order of requests
    };
    // A thread that serves the bus under a lock, which it gives up only to work or to wait.
    class tStage final : iThread {
      public:
        using tServe = void (tSimulatedBus::*)(std::unique_lock<std::mutex>& lock);
        tStage(tSimulatedBus& bus, std::mutex& lock, tServe serve) : bus_(bus), lock_(lock), serve_(serve) {}
        // Returns when the thread has found nothing to do, so that virtual time does not depend on its start.
        bool start();
        void waitForEnd() { controller_.reset(); }

      private:
        u32 run() override;

        tSimulatedBus& bus_;
        std::mutex& lock_;
        const tServe serve_;
        bool isServing_ = false;
        tWaitPoint serving_;
        std::unique_ptr<iThreadController> controller_;
    };

    u32 getSpaceSize(u32 selector0, u32 selector1) const;
    u64 lookAtLine();
    u64 getForeignInterrupt();
    u64 settleDueChannels(u64 now);
    void serveInterrupts(std::unique_lock<std::mutex>& lock);
    void serveDeferred(std::unique_lock<std::mutex>& lock);
    bool runSecondary(std::unique_lock<std::mutex>& lock);

    tSimulatedBoard* const board_;
    const u32 memorySize_;

    mutable std::mutex windowLock_;
    std::map<u32, tSpace> spaces_;
    std::map<u32, std::uintptr_t> windows_;
    u32 lastWindow_ = 0;

    std::deque<tDMAChannel> channels_;
    std::mutex channelLock_;  // takes the place of the board's lock when there is no board
    u32 completed_ = 0;
    u64 settleTime_ = tPlatformClock::kNever;  // of the first channel that has something under way

    // Guarded by the board's lock.
    tWaitPoint interruptWork_;
    u64 awaitedEvent_ = 0;
    std::optional<u64> upSince_;
    u64 foreignInterrupt_ = tPlatformClock::kNever;
    u32 rounds_ = 0;  // since the line was last down
    std::atomic<u32> roundLimit_ = 1000;

    // Attachments change under both of these locks, and are read under either.
    tRecursiveLock interruptLock_;
    std::mutex deferredLock_;
    std::vector<tAttachment> attachments_;
    std::atomic<bool> isAttached_ = false;
    u32 lastHandle_ = 0;

    // Guarded by `deferredLock_`, the lock of the secondary stage.
    tWaitPoint deferredWork_;
    tWaitPoint secondaryEnded_;
    u64 lastRequest_ = 0;
    u32 runningHandle_ = 0;
    std::thread::id runner_;

    std::atomic<bool> isEnding_ = false;
    tStage interruptStage_{*this, board_ != nullptr ? board_->lock_ : channelLock_,
                           &tSimulatedBus::serveInterrupts};
    tStage deferredStage_{*this, deferredLock_, &tSimulatedBus::serveDeferred};
};

}  // namespace nKvHostSim
