#include "kvbufp/tNotice.h"

#include <mutex>
#include <thread>

#include "kvhostp/hostMemory.h"
#include "kvhostp/iThread.h"
#include "kvhostp/tPlatformClock.h"
#include "kvhostp/tWaitPoint.h"

namespace nKvBufR100 {

class tNoticeThread final : private iThread {
  public:
    static std::shared_ptr<tNoticeThread> get(i32* code);
    ~tNoticeThread() override;

    void post(tNotice& notice);
    void waitUntilTold(const tNotice& notice);

  private:
    u32 run() override;

    std::mutex mutex_;
    tWaitPoint posted_, told_;
    tNotice* first_ = nullptr;
    tNotice* last_ = nullptr;
    bool isEnding_ = false;
    std::thread::id id_;
    std::unique_ptr<iThreadController> controller_;
};

std::shared_ptr<tNoticeThread> tNoticeThread::get(i32* code) {
    static std::mutex mutex;
    static std::weak_ptr<tNoticeThread> current;
    const std::lock_guard lock(mutex);
    std::shared_ptr<tNoticeThread> thread = current.lock();
    if (thread != nullptr || !tryAllocate(code, [&] { thread = std::make_shared<tNoticeThread>(); }))
        return thread;
    thread->controller_ = tThreadControllerFactory::create(*thread, code);
    if (thread->controller_ == nullptr)
        return nullptr;
    current = thread;
    return thread;
}

tNoticeThread::~tNoticeThread() {
    {
        const std::lock_guard lock(mutex_);
        isEnding_ = true;
        posted_.notifyAll();
    }
    controller_.reset();
}

void tNoticeThread::post(tNotice& notice) {
    const std::lock_guard lock(mutex_);
    if (notice.isPosted_)
        return;
    notice.isPosted_ = true;
    notice.next_ = nullptr;
    (last_ != nullptr ? last_->next_ : first_) = &notice;
    last_ = &notice;
    posted_.notifyOne();
}

void tNoticeThread::waitUntilTold(const tNotice& notice) {
    std::unique_lock lock(mutex_);
    while (notice.isPosted_ && id_ != std::this_thread::get_id())
        told_.wait(lock, tPlatformClock::kNever);
}

u32 tNoticeThread::run() {
    std::unique_lock lock(mutex_);
    id_ = std::this_thread::get_id();
    while (!isEnding_) {
        tNotice* const notice = first_;
        if (notice == nullptr) {
            posted_.wait(lock, tPlatformClock::kNever);
            continue;
        }
        first_ = notice->next_;
        if (first_ == nullptr)
            last_ = nullptr;
        lock.unlock();
        notice->tell();
        lock.lock();
        notice->isPosted_ = false;
        told_.notifyAll();
    }
    return 0;
}

void tNotice::open(nKvDiag100::tStatus2& status) {
    if (status.code >= 0 && thread_ == nullptr)
        thread_ = tNoticeThread::get(&status.code);
}

void tNotice::close() {
    waitUntilTold();
    thread_.reset();
}

void tNotice::post() {
    if (thread_ != nullptr)
        thread_->post(*this);
}

void tNotice::waitUntilTold() {
    if (thread_ != nullptr)
        thread_->waitUntilTold(*this);
}

}  // namespace nKvBufR100
