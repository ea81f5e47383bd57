/*
 * Delivers notices at their due time on one thread shared by those that are open. Posted notices
 * form a list linked through the notices themselves, and a time of kNever means that a notice is
 * not in it. The thread lives as long as some notice holds it. A notice must be closed before it
 * is destroyed, because the list does not own it.
 */
#include "kvbufp/tNotice.h"

#include <algorithm>
#include <mutex>
#include <thread>
#include <utility>

#include "kvhostp/hostMemory.h"
#include "kvhostp/iThread.h"
#include "kvhostp/tPermanent.h"
#include "kvhostp/tWaitPoint.h"

namespace nKvBufR100 {

class tNoticeThread final : private iThread {
  public:
    static std::shared_ptr<tNoticeThread> get(i32* code);
    ~tNoticeThread() override;

    void post(tNotice& notice, u64 time);
    void waitUntilTold(tNotice& notice);

  private:
    u32 run() override;

    std::mutex mutex_;
    tWaitPoint posted_, told_;
    tNotice* first_ = nullptr;          // of those that were posted
    const tNotice* current_ = nullptr;  // the one that is being delivered
    bool isEnding_ = false;
    std::thread::id id_;
    std::unique_ptr<iThreadController> controller_;
};

std::shared_ptr<tNoticeThread> tNoticeThread::get(i32* code) {
    static std::mutex mutex;
    static tPermanent<std::weak_ptr<tNoticeThread>> current;
    // Held through creation, so that two notices opening at once share one thread.
    const std::lock_guard lock(mutex);
    std::shared_ptr<tNoticeThread> thread = current->lock();
    if (thread != nullptr || !tryAllocate(code, [&] { thread = std::make_shared<tNoticeThread>(); }))
        return thread;
    thread->controller_ = tThreadControllerFactory::create(*thread, code);
    if (thread->controller_ == nullptr)
        return nullptr;
    *current = thread;
    return thread;
}

tNoticeThread::~tNoticeThread() {
    {
        const std::lock_guard lock(mutex_);
        isEnding_ = true;
        // run() needs `mutex_` to see the flag, so the controller is released after this scope.
        posted_.notifyAll();
    }
    controller_.reset();
}

void tNoticeThread::post(tNotice& notice, u64 time) {
    const std::lock_guard lock(mutex_);
    // The earlier time wins: a notice due at 500 moves to 300 when posted for 300, and a post for
    // 700 changes nothing.
    if (time >= notice.time_)
        return;
    // Linked only if it was not waiting already; a second linking would break the list.
    if (std::exchange(notice.time_, time) == tPlatformClock::kNever) {
        tNotice** end = &first_;
        while (*end != nullptr)
            end = &(*end)->next_;
        notice.next_ = nullptr;
        *end = &notice;
    }
    posted_.notifyOne();
}

void tNoticeThread::waitUntilTold(tNotice& notice) {
    std::unique_lock lock(mutex_);
    // The notice thread would wait for itself here, for instance when tell() closes its own
    // notice.
    if (id_ == std::this_thread::get_id())
        return;
    if (notice.time_ != tPlatformClock::kNever) {
        // Makes a pending notice due now, so the caller does not sit out its delay.
        notice.time_ = 0;
        posted_.notifyOne();
    }
    // The time is already kNever while tell() runs, so the second test covers the delivery itself.
    while (notice.time_ != tPlatformClock::kNever || current_ == &notice)
        told_.wait(lock, tPlatformClock::kNever);
}

u32 tNoticeThread::run() {
    std::unique_lock lock(mutex_);
    id_ = std::this_thread::get_id();
    while (!isEnding_) {
        const u64 now = tPlatformClock::now();
        u64 next = tPlatformClock::kNever;
        tNotice** due = &first_;
        // Finds the first due notice in the order of posting. With now at 100 and times 250 and
        // 180, none is due and the thread sleeps until 180 or the next post.
        for (; *due != nullptr && (*due)->time_ > now; due = &(*due)->next_)
            next = std::min(next, (*due)->time_);
        tNotice* const notice = *due;
        if (notice == nullptr) {
            posted_.wait(lock, next);
            continue;
        }
        *due = notice->next_;
        // Reset before tell(), which may therefore post the same notice again.
        notice->time_ = tPlatformClock::kNever;
        current_ = notice;
        // Unlocked because tell() may call post or waitUntilTold, and both take `mutex_`.
        lock.unlock();
        notice->tell();
        lock.lock();
        current_ = nullptr;
        told_.notifyAll();
    }
    return 0;
}

void tNotice::open(nKvDiag100::tStatus2& status) {
    if (status.code >= 0 && thread_ == nullptr)
        thread_ = tNoticeThread::get(&status.code);
}

void tNotice::close() {
    // Must come before the thread is let go, as afterwards waitUntilTold does nothing.
    waitUntilTold();
    thread_.reset();
}

void tNotice::postAt(u64 time) {
    if (thread_ != nullptr)
        thread_->post(*this, time);
}

void tNotice::waitUntilTold() {
    if (thread_ != nullptr)
        thread_->waitUntilTold(*this);
}

}  // namespace nKvBufR100
