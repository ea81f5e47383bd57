#include "kvrtp/resourcePools.h"

#include <algorithm>
#include <utility>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tPlatformClock.h"
#include "kvrtp/deviceDescription.h"
#include "kvrtp/supervisors.h"

namespace nKvRt100 {

namespace {

std::unique_ptr<iResourceIdentifier> cloneIdentifier(const iResourceIdentifier& identifier,
                                                     nKvDiag100::tStatus2& status) {
    return nKvBroker100::takeAs<iResourceIdentifier>(identifier.clone(&status.code), &status.code);
}

// The device's pool may have refused already; the error names the device all the same.
void refuseHeld(const tGeneralIdentifier& identifier, nKvDiag100::tStatus2& status) {
    raise(status, kStatusHeldByOther);
    nKvDiag100::tStatus2 dropped;
    if (status.getDescription() == nullptr)
        status.setDescription(nKvRt110::tStatus2DescriptionDeviceGUID(identifier.getDeviceGUID(), dropped));
}

}  // namespace

tKeptChain::tKeptChain(const iResourceIdentifier* first, nKvDiag100::tStatus2& status) {
    for (; first != nullptr && status.code >= 0; first = first->getNextIdentifier()) {
        auto copy = cloneIdentifier(*first, status);
        iResourceIdentifier* const next = copy.get();
        if (!tryAllocate(&status.code, [&] { identifiers_.push_back(std::move(copy)); }))
            return;
        if (identifiers_.size() > 1)
            identifiers_.end()[-2]->setNextIdentifier(next);
    }
}

bool tKeptChain::isEqual(const iResourceIdentifier* other) const {
    for (const auto& own : identifiers_) {
        if (other == nullptr || own->equalTo(*other) == 0)
            return false;
        other = other->getNextIdentifier();
    }
    return other == nullptr;
}

void iLeafResourcePool::addResource(const iResourceIdentifier&, iResourcePool*,
                                    nKvDiag100::tStatus2& status) {
    raise(status, kStatusNotSupported);
}

void iLeafResourcePool::removeResource(const iResourceIdentifier&, nKvDiag100::tStatus2& status) {
    raise(status, kStatusNotSupported);
}

iResourcePool* iLeafResourcePool::reserveResource(iResourceIdentifier* identifier, iRuntimeFacade* runtime,
                                                  nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    const u32 isGranted = reserve(identifier, status);
    if (isGranted != 0 && status.code >= 0)
        return this;
    if (isGranted != 0)
        releaseResource(identifier, runtime, status);
    raise(status, kStatusHeldByOther);
    return nullptr;
}

void iLeafResourcePool::releaseResource(iResourceIdentifier* identifier, iRuntimeFacade*,
                                        nKvDiag100::tStatus2& status) {
    nKvDiag100::tStatus2 own;
    release(identifier, own);
    status.mergeStatus(own);
}

u32 iLeafResourcePool::isEmpty(nKvDiag100::tStatus2&) {
    return 1;
}

u32 tExclusiveReservationStrategy::reserve(iResourceIdentifier*, nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return 0;
    if (holder != 0) {
        raise(status, kStatusHeldByOther);
        return 0;
    }
    holder = 1;
    return 1;
}

void tExclusiveReservationStrategy::release(iResourceIdentifier*, nKvDiag100::tStatus2&) {
    holder = 0;
}

struct tResourcePool::tHold {
    iRuntimeFacade* runtime;
    tKeptChain chain;
};

struct tResourcePool::tEntry {
    std::unique_ptr<iResourceIdentifier> identifier;
    const tGeneralIdentifier* general;  // the identifier, or null when it is of another class
    iResourcePool* pool;
    std::vector<tHold> holds;
};

struct tResourcePool::tDeviceHold {
    std::unique_ptr<iResourceIdentifier> identifier;
    iRuntimeFacade* runtime;
};

// A removal that is under way. It stands on the stack of the thread that removes the device, so that this
// needs no memory.
struct tResourcePool::tRemoval {
    const iResourceIdentifier& identifier;
    iRuntimeFacade* ending = nullptr;  // whose abortRun it is calling
    tRemoval* next = nullptr;
};

tResourcePool::tResourcePool() : lock_(syncOpen({.kind = kSyncLock}, nullptr)) {}

tResourcePool::~tResourcePool() = default;

// Never destroyed: drivers withdraw their devices as late as the end of the process.
tResourcePool* tResourcePool::instance(nKvDiag100::tStatus2&) {
    static tPermanent<tResourcePool> root;
    return &*root;
}

tResourcePool::tEntry* tResourcePool::findEntry(const tGeneralIdentifier& identifier) {
    for (const auto& entry : entries_)
        if (entry->general != nullptr && *entry->general == identifier)
            return entry.get();
    for (const auto& entry : entries_)
        if (entry->general == nullptr && entry->identifier->equalTo(identifier) != 0)
            return entry.get();
    return nullptr;
}

bool tResourcePool::isDeviceHeld(const iResourceIdentifier& identifier) const {
    return std::any_of(devices_.begin(), devices_.end(), [&](const tDeviceHold& device) {
        return device.identifier->equalTo(identifier) != 0;
    });
}

bool tResourcePool::isBeingRemoved(const iResourceIdentifier& identifier) const {
    for (const tRemoval* removal = removals_; removal != nullptr; removal = removal->next)
        if (removal->identifier.equalTo(identifier) != 0)
            return true;
    return false;
}

bool tResourcePool::isBeingEnded(const iRuntimeFacade& runtime) const {
    for (const tRemoval* removal = removals_; removal != nullptr; removal = removal->next)
        if (removal->ending == &runtime)
            return true;
    return false;
}

void tResourcePool::addResource(const iResourceIdentifier& identifier, iResourcePool* pool,
                                nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return;
    std::unique_ptr<tEntry> entry;
    auto copy = cloneIdentifier(identifier, status);
    const auto* general = nKvBroker100::castTo<const tGeneralIdentifier>(copy.get());
    if (!tryAllocate(&status.code, [&] { entry.reset(new tEntry{std::move(copy), general, pool, {}}); }))
        return;

    const tSyncGuard lock(lock_.get(), kWaitForever, nullptr);
    const auto same = std::find_if(entries_.begin(), entries_.end(), [&](const auto& filed) {
        return typeid(*filed->identifier) == typeid(identifier) &&
               filed->identifier->equalTo(identifier) != 0;
    });
    if (pool == nullptr) {
        if (same != entries_.end())
            entries_.erase(same);
    } else if (same != entries_.end()) {
        *same = std::move(entry);
    } else {
        tryAllocate(&status.code, [&] { entries_.push_back(std::move(entry)); });
    }
}

iResourcePool* tResourcePool::reserveResource(const iResourceIdentifier& identifier, iRuntimeFacade* runtime,
                                              nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    const tSyncGuard lock(lock_.get(), kWaitForever, nullptr);
    if (const auto* resource = nKvBroker100::castTo<const tGeneralIdentifier>(&identifier))
        return reserveOne(*resource, runtime, status);
    reserveDevice(identifier, runtime, status);
    return nullptr;
}

iResourcePool* tResourcePool::reserveOne(const tGeneralIdentifier& identifier, iRuntimeFacade* runtime,
                                         nKvDiag100::tStatus2& status) {
    tEntry* const entry = findEntry(identifier);
    if (entry == nullptr || isBeingRemoved(identifier)) {
        raise(status, kStatusResourceGone);
        return nullptr;
    }
    if (isDeviceHeld(identifier)) {
        refuseHeld(identifier, status);
        return nullptr;
    }
    tHold hold{runtime, tKeptChain(identifier.getNextIdentifier(), status)};
    if (status.code < 0)
        return nullptr;
    iResourcePool* const pool = entry->pool->reserveResource(identifier.getNextIdentifier(), runtime, status);
    if (pool == nullptr) {
        refuseHeld(identifier, status);
        return nullptr;
    }
    if (!tryAllocate(&status.code, [&] { entry->holds.push_back(std::move(hold)); })) {
        pool->releaseResource(identifier.getNextIdentifier(), runtime, status);
        return nullptr;
    }
    return pool;
}

void tResourcePool::reserveDevice(const iResourceIdentifier& identifier, iRuntimeFacade* runtime,
                                  nKvDiag100::tStatus2& status) {
    if (isBeingRemoved(identifier))
        return raise(status, kStatusResourceGone);
    if (isDeviceHeld(identifier))
        return raise(status, kStatusHeldByOther);
    for (const auto& entry : entries_) {
        if (identifier.equalTo(*entry->identifier) == 0)
            continue;
        if (entry->pool->isReserved(status) != 0)
            raise(status, kStatusHeldByOther);
        if (status.code < 0)
            return;
    }
    tDeviceHold device{cloneIdentifier(identifier, status), runtime};
    tryAllocate(&status.code, [&] { devices_.push_back(std::move(device)); });
}

void tResourcePool::releaseResource(const iResourceIdentifier& identifier, iRuntimeFacade* runtime,
                                    nKvDiag100::tStatus2& status) {
    const tSyncGuard lock(lock_.get(), kWaitForever, nullptr);
    const auto* resource = nKvBroker100::castTo<const tGeneralIdentifier>(&identifier);
    if (resource == nullptr) {
        std::erase_if(devices_, [&](const tDeviceHold& device) {
            return device.runtime == runtime && device.identifier->equalTo(identifier) != 0;
        });
        return;
    }
    tEntry* const entry = findEntry(*resource);
    if (entry == nullptr)
        return;

    // The supervisor's identifier may have changed while it held the resource: its newest hold is meant then.
    std::vector<tHold>& holds = entry->holds;
    auto held = std::find_if(holds.rbegin(), holds.rend(), [&](const tHold& hold) {
        return hold.runtime == runtime && hold.chain.isEqual(identifier.getNextIdentifier());
    });
    if (held == holds.rend() && runtime != nullptr)
        held = std::find_if(holds.rbegin(), holds.rend(),
                            [&](const tHold& hold) { return hold.runtime == runtime; });
    if (held == holds.rend())
        return;
    const tHold hold = std::move(*held);
    holds.erase(std::next(held).base());

    nKvDiag100::tStatus2 own;
    entry->pool->releaseResource(hold.chain.getFirst(), runtime, own);
    status.mergeStatus(own);
}

void tResourcePool::removeResource(const iResourceIdentifier& identifier, nKvDiag100::tStatus2& status) {
    nKvDiag100::tStatus2 own;
    tRemoval removal{identifier};
    {
        const tSyncGuard lock(lock_.get(), kWaitForever, nullptr);
        const std::lock_guard ending(endingMutex_);
        removal.next = std::exchange(removals_, &removal);
    }
    while (beginEndingHolder(removal)) {
        removal.ending->abortRun(own);
        finishEndingHolder(removal);
    }
    const tSyncGuard lock(lock_.get(), kWaitForever, nullptr);
    std::erase_if(entries_, [&](const auto& entry) { return identifier.equalTo(*entry->identifier) != 0; });
    std::erase_if(devices_,
                  [&](const tDeviceHold& device) { return identifier.equalTo(*device.identifier) != 0; });
    status.mergeStatus(own);
    const std::lock_guard ending(endingMutex_);
    tRemoval** link = &removals_;
    while (*link != &removal)
        link = &(*link)->next;
    *link = removal.next;
}

// Finds the next runtime that holds a resource of the device to be removed. It is noted under the lock, while
// its hold proves that it still exists. From then on waitForRemovals keeps other threads from deleting it
// before its abortRun has returned.
bool tResourcePool::beginEndingHolder(tRemoval& removal) {
    const tSyncGuard lock(lock_.get(), kWaitForever, nullptr);
    for (const auto& entry : entries_) {
        if (removal.identifier.equalTo(*entry->identifier) == 0)
            continue;
        for (const tHold& hold : entry->holds) {
            if (hold.runtime == nullptr)
                continue;
            const std::lock_guard ending(endingMutex_);
            removal.ending = hold.runtime;
            return true;
        }
    }
    return false;
}

// Drops what the runtime has not given back during its abortRun, because it never will.
void tResourcePool::finishEndingHolder(tRemoval& removal) {
    const tSyncGuard lock(lock_.get(), kWaitForever, nullptr);
    for (const auto& entry : entries_)
        if (removal.identifier.equalTo(*entry->identifier) != 0)
            std::erase_if(entry->holds, [&](const tHold& hold) { return hold.runtime == removal.ending; });
    const std::lock_guard ending(endingMutex_);
    removal.ending = nullptr;
    ended_.notifyAll();
}

void tResourcePool::waitForRemovals(const iRuntimeFacade& runtime) {
    std::unique_lock ending(endingMutex_);
    while (isBeingEnded(runtime))
        ended_.wait(ending, tPlatformClock::kNever);
}

}  // namespace nKvRt100
