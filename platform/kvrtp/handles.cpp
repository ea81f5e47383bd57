#include "kvrtp/handles.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tPermanent.h"
#include "kvhostp/tPlatformClock.h"
#include "kvhostp/tWaitPoint.h"

namespace nKvRt100 {

namespace {

struct tRegistered {
    nKvBroker100::tObject* object;
    std::vector<std::thread::id> users;
};

struct tHandles {
    std::mutex mutex;
    tWaitPoint useEnded;
    std::map<u32, tRegistered> objects;
    u32 last = 0;
};

// Never destroyed: supervisors may end with the process.
tHandles& getHandles() {
    static tPermanent<tHandles> handles;
    return *handles;
}

}  // namespace

u32 registerHandle(nKvBroker100::tObject* object, nKvDiag100::tStatus2& status) {
    tHandles& handles = getHandles();
    const std::lock_guard lock(handles.mutex);
    // All numbers used: a further one would lead a stale handle to another object.
    if (handles.last == ~u32{0}) {
        raise(status, kStatusNoMemory);
        return 0;
    }
    if (!tryAllocate(&status.code, [&] { handles.objects[handles.last + 1] = {object, {}}; }))
        return 0;
    return ++handles.last;
}

void unregisterHandle(u32 handle) {
    tHandles& handles = getHandles();
    std::unique_lock lock(handles.mutex);
    const auto found = handles.objects.find(handle);
    if (found == handles.objects.end())
        return;
    found->second.object = nullptr;
    const auto& users = found->second.users;
    const auto isOther = [self = std::this_thread::get_id()](std::thread::id user) { return user != self; };
    while (std::any_of(users.begin(), users.end(), isOther))
        handles.useEnded.wait(lock, tPlatformClock::kNever);
    handles.objects.erase(found);
}

tHandleUse::tHandleUse(u32 handle) : handle_(handle), object_(nullptr) {
    tHandles& handles = getHandles();
    const std::lock_guard lock(handles.mutex);
    const auto found = handles.objects.find(handle);
    if (found == handles.objects.end() || found->second.object == nullptr)
        return;
    found->second.users.push_back(std::this_thread::get_id());
    object_ = found->second.object;
}

tHandleUse::~tHandleUse() {
    if (object_ == nullptr)
        return;
    tHandles& handles = getHandles();
    const std::lock_guard lock(handles.mutex);
    const auto found = handles.objects.find(handle_);
    if (found == handles.objects.end())
        return;
    auto& users = found->second.users;
    users.erase(std::find(users.begin(), users.end(), std::this_thread::get_id()));
    handles.useEnded.notifyAll();
}

nKvBroker100::tObject* tHandleUse::getObject() const {
    return object_;
}

}  // namespace nKvRt100
