#pragma once

#include <algorithm>
#include <atomic>
#include <vector>

#include "kvhostp/hostMemory.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

// The observers of one interrupt source. `notify` comes at interrupt level; an observer that answers nonzero
// gets `deferredNotify` later, in the secondary stage. Only threads change the list, while its source is off
// or held up.
template <class Observer>
class tObserverList {
  public:
    // An observer that wants no interrupt is told of the events that come anyway.
    void add(Observer& observer, nKvDiag100::tStatus2& status, bool wantsInterrupt = true) {
        if (status.code < 0)
            return;
        for (tEntry& entry : entries_) {
            if (entry.observer == nullptr) {
                entry = {&observer, wantsInterrupt};
                return;
            }
        }
        tryAllocate(&status.code, [&] { entries_.push_back({&observer, wantsInterrupt}); });
    }

    void remove(Observer& observer) {
        for (tEntry& entry : entries_) {
            if (entry.observer == &observer) {
                entry = {};
                return;
            }
        }
    }

    bool isEmpty() const {
        return std::ranges::all_of(entries_, [](const tEntry& entry) { return entry.observer == nullptr; });
    }
    bool wantsInterrupt() const {
        return std::ranges::any_of(entries_, [](const tEntry& entry) { return entry.wantsInterrupt; });
    }

    template <class Visit>
    void forEach(Visit&& visit) {
        for (tEntry& entry : entries_) {
            if (entry.observer != nullptr)
                visit(*entry.observer);
        }
    }

    // True when an observer wants the secondary stage. Both this and deferredNotify end when the producer has
    // stopped.
    template <class Producer>
    bool notify(Producer& producer, nKvDiag100::tStatus2& status) {
        bool isWorkWanted = false;
        for (tEntry& entry : entries_) {
            if (entry.observer == nullptr)
                continue;
            if (entry.observer->notify(producer, status) != 0) {
                std::atomic_ref(entry.isWorkWanted).store(1);
                isWorkWanted = true;
            }
            if (!producer.isRunning())
                return false;
        }
        return isWorkWanted;
    }

    template <class Producer>
    void deferredNotify(Producer& producer, nKvDiag100::tStatus2& status) {
        for (tEntry& entry : entries_) {
            if (std::atomic_ref(entry.isWorkWanted).exchange(0) == 0)
                continue;
            entry.observer->deferredNotify(producer, status);
            if (!producer.isRunning())
                return;
        }
    }

    // Drops the work that a run has left undone, so that the next run does not get it. This must happen as
    // soon as the source is off: a secondary stage that is already due may come at any time, also while the
    // next run is being armed.
    void forgetWork() {
        for (tEntry& entry : entries_)
            std::atomic_ref(entry.isWorkWanted).store(0);
    }

  private:
    struct tEntry {
        Observer* observer = nullptr;  // null: free, the next one takes its place
        bool wantsInterrupt = false;
        u32 isWorkWanted = 0;  // set in the primary stage, taken by the secondary stage
    };

    std::vector<tEntry> entries_;
};

}  // namespace nSylP100
