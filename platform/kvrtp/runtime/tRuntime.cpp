/*
 * Keeps a list of primitives and moves their supervisors up and down through three levels: linked,
 * reserved and resource-linked. Bringing up goes through the list in order of addition, and taking
 * down goes backwards. A failed reserve or link takes back only what that call had raised. Change
 * lists go through apply, which drops links where needed, works the changes, deletes removed
 * supervisors and then restores the levels. Cancelling and controlling do without the lock of the
 * levels, so abort can first wake whoever holds it and then take the lock for the tear-down.
 */
#include "kvrtp/runtime/tRuntime.h"

#include <algorithm>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostInfo.h"
#include "kvrtp/hosts.h"
#include "kvrtp/resourcePools.h"
#include "kvrtp/tRunningDevice.h"

namespace nKvRt110 {

namespace {

using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;
using nKvRt100::iPrimitiveSettings;
using nKvRt100::iPrimitiveSupervisor;

// Settings reach another host as a stream.
std::unique_ptr<iPrimitiveSettings> sendSettings(const iPrimitiveSettings& settings, i32* code) {
    nKvBroker100::tBufferObjectWriter writer;
    writeObject(writer, &settings, code);
    nKvBroker100::tBufferObjectReader reader(writer.getBytes());
    return nKvBroker100::readObject<iPrimitiveSettings>(reader, code);
}

}  // namespace

// Null with an error when the host is neither the current one nor one that a running device stands
// on.
std::unique_ptr<iRuntime> tRuntimeFactory::createRuntime(std::string_view hostName, tStatus2& status) {
    std::unique_ptr<iRuntime> runtime;
    tryAllocate(&status.code, [&] {
        std::string host(resolveHost(hostName));
        if (host == nKvHostSim::tHostScope::getCurrentHost() || nKvRt120::tRunningDevice::standsOnHost(host))
            runtime = std::make_unique<tRuntime>(std::move(host));
        else
            raise(status, kStatusObjectMissing);
    });
    return runtime;
}

// Unreserves before the destructor does, because the destructor has no way to report and drops its
// errors.
void tRuntimeFactory::destroyRuntime(std::unique_ptr<iRuntime> runtime, tStatus2& status) {
    if (runtime != nullptr)
        runtime->unreserve(status);
}

tRuntime::tRuntime(std::string hostName) : hostName_(std::move(hostName)) {}

tRuntime::~tRuntime() {
    tStatus2 dropped;
    unreserve(dropped);
    // Holds the primitives until the wait at the end is over, which needs them alive but must run
    // without the lock of the levels.
    tPrimitives removed;
    {
        const tOperationGuard levels(levelLock_);
        for (const auto& primitive : primitives_)
            remove(*primitive, dropped);
        deleteRemoved(dropped);
        const std::lock_guard list(listMutex_);
        removed.swap(primitives_);
    }
    waitForRemovals(removed, dropped);
}

// Skips removed primitives because, until apply erases them, a replacement with the same id can
// stand in the list beside the old one.
tRuntime::tPrimitivePointer tRuntime::find(u32 primitiveID) {
    const std::lock_guard list(listMutex_);
    for (const auto& primitive : primitives_)
        if (primitive->id == primitiveID && !primitive->isRemoved)
            return primitive;
    return nullptr;
}

// Walks the list without the lock of the levels. After null, or after a primitive that has been removed
// meanwhile, it answers the first one again, so that none is left out.
tRuntime::tPrimitivePointer tRuntime::getNext(const tPrimitivePointer& previous) {
    const std::lock_guard list(listMutex_);
    // Null is never in the list, so it leads to the first primitive just as an erased one does.
    // With A, B and C in the list, if B is erased after it was returned, the walk goes on with A
    // and visits it a second time, so what callers do to a primitive must bear repeating.
    auto next = std::ranges::find(primitives_, previous);
    next = next != primitives_.end() ? next + 1 : primitives_.begin();
    return next != primitives_.end() ? *next : nullptr;
}

// The caller holds the lock of the levels, which keeps the list still. The copy can run out of
// memory, so apply calls this inside tryAllocate.
tRuntime::tPrimitives tRuntime::getPrimitivesAt(tLevel level) const {
    tPrimitives primitives;
    std::ranges::copy_if(primitives_, std::back_inserter(primitives),
                         [&](const auto& primitive) { return primitive->isAt(level); });
    return primitives;
}

// An unknown id gives null without raising an error, so the caller has to test the pointer.
iPrimitiveSupervisor* tRuntime::getPrimitiveSupervisor(u32 primitiveID, tStatus2& status) {
    const auto primitive = status.code >= 0 ? find(primitiveID) : nullptr;
    return primitive != nullptr ? primitive->getSupervisor() : nullptr;
}

// Brings all primitives up that are not at the level yet, until one fails.
void tRuntime::raiseTo(tLevel level, tPrimitives& raised, tStatus2& status) {
    // Room is made before the first primitive is raised, so that noting a raised one cannot fail
    // and leave it out of the caller's rollback.
    if (!tryAllocate(&status.code, [&] { raised.reserve(primitives_.size()); }))
        return;
    for (const auto& primitive : primitives_) {
        if (primitive->isAt(level))
            continue;
        primitive->raiseTo(level, *this, status);
        if (status.code < 0)
            return;
        // The primitive that failed is not noted here, so a rollback covers only those raised
        // before it.
        raised.push_back(primitive);
    }
}

// Goes on after an error, so that one failing primitive does not keep the others up.
void tRuntime::lowerTo(tLevel level, const tPrimitives& primitives, tStatus2& status) {
    for (auto primitive = primitives.rbegin(); primitive != primitives.rend(); ++primitive)
        if ((*primitive)->isAt(level))
            (*primitive)->lowerTo(level, status);
}

// All primitives are linked before the first one reserves. If the third of three fails to reserve,
// the second and then the first release their reservation, and after that those linked by this
// call are unlinked. Primitives that were linked before the call stay linked.
void tRuntime::reserve(tStatus2& status) {
    if (status.code < 0)
        return;
    const tOperationGuard levels(levelLock_);
    tPrimitives linked, reserved;
    raiseTo(kLinked, linked, status);
    if (status.code >= 0)
        raiseTo(kReserved, reserved, status);
    if (status.code >= 0) {
        // Cleared only on full success, so a failed reserve after an abort leaves the runtime
        // aborted.
        isAborted_ = false;
        return;
    }
    lowerTo(kReserved, reserved, status);
    lowerTo(kLinked, linked, status);
}

void tRuntime::link(tStatus2& status) {
    if (status.code < 0)
        return;
    const tOperationGuard levels(levelLock_);
    // An abort takes the levels down behind the caller's back, so a missing level then counts as
    // cancelled and not as a wrong order of calls.
    for (const auto& primitive : primitives_)
        if (!primitive->isAt(kLinked) || !primitive->isAt(kReserved))
            return raise(status, isAborted_ ? kStatusCancelled : kStatusInconsistent);
    tPrimitives linked;
    raiseTo(kResourceLinked, linked, status);
    if (status.code < 0)
        lowerTo(kResourceLinked, linked, status);
}

// Does not look at the incoming status, so it also runs after an error. Every primitive is settled
// before the first one loses its resource link.
void tRuntime::unlink(tStatus2& status) {
    const tOperationGuard levels(levelLock_);
    for (auto primitive = primitives_.rbegin(); primitive != primitives_.rend(); ++primitive)
        (*primitive)->settle(status);
    lowerTo(kResourceLinked, primitives_, status);
}

void tRuntime::unreserve(tStatus2& status) {
    const tOperationGuard levels(levelLock_);
    // Takes the lock of the levels a second time on the same thread, so that lock has to let its
    // holder in again.
    unlink(status);
    lowerTo(kReserved, primitives_, status);
    lowerTo(kLinked, primitives_, status);
}

// Marks all primitives before it wakes the first one. Otherwise a thread woken from one primitive
// could go on to another that is not marked yet and start waiting there.
void tRuntime::requestCancel(tStatus2& status) {
    for (auto primitive = getNext(nullptr); primitive != nullptr; primitive = getNext(primitive))
        primitive->markCancelled(true);
    for (auto primitive = getNext(nullptr); primitive != nullptr; primitive = getNext(primitive))
        primitive->requestCancel(status);
}

// The marks go last, after every primitive has committed, so that none takes up new work while
// others are still being cancelled.
void tRuntime::commitCancel(tStatus2& status) {
    const tOperationGuard levels(levelLock_);
    for (const auto& primitive : primitives_)
        primitive->waitForOthers();
    for (auto primitive = primitives_.rbegin(); primitive != primitives_.rend(); ++primitive)
        (*primitive)->commitCancel(status);
    for (const auto& primitive : primitives_)
        primitive->markCancelled(false);
}

// Called by the thread that removes a device, while other threads may reserve, control or wait here. Not
// every run posts an end of its own.
void tRuntime::abort(tStatus2& status) {
    // Set before the cancel, so that a thread it wakes cannot come back with a new control.
    isAborted_ = true;
    // Comes before the lock, because the thread that holds the lock may itself be waiting in a
    // supervisor and has to be woken first.
    requestCancel(status);
    const tOperationGuard levels(levelLock_);
    isAborted_ = true;  // a reserve that was under way may have cleared it
    commitCancel(status);
    unreserve(status);
    events_.endWaits();
}

// After an abort only the tear-down itself still reaches the supervisors.
bool tRuntime::isControlRefused(tStatus2& status) {
    // A reserve after an abort holds this lock too, so controls made on its thread get through
    // although isAborted_ is cleared only at its end.
    if (!isAborted_ || levelLock_.isHeldHere())
        return false;
    raise(status, kStatusCancelled);
    return true;
}

void tRuntime::control(const nKvRt100::tControlOperation& operation, iControlParameterBlock* in,
                       iControlParameterBlock* out, tStatus2& status) {
    if (status.code < 0 || isControlRefused(status))
        return;
    // The shared pointer keeps the primitive alive through the control even if another thread
    // takes it off the list meanwhile.
    const auto primitive = find(operation.primitiveID);
    if (primitive == nullptr)
        return raise(status, kStatusObjectMissing);
    primitive->runControl(operation.controlCode, in, out, status);
}

// Answers 1 when the list is empty or some primitive is not reserved, 4 when all are
// resource-linked as well, and 2 otherwise. With two reserved primitives of which one is
// resource-linked, the answer is 2. It takes no lock of the levels, so the answer can be outdated
// on return.
i32 tRuntime::getState(tStatus2&) {
    const auto areAllAt = [&](tLevel level) {
        auto primitive = getNext(nullptr);
        while (primitive != nullptr && primitive->isAt(level))
            primitive = getNext(primitive);
        return primitive == nullptr;
    };
    // An empty list would pass areAllAt for any level, so it is tested separately.
    if (getNext(nullptr) == nullptr || !areAllAt(kReserved))
        return 1;
    return areAllAt(kResourceLinked) ? 4 : 2;
}

void tRuntime::synchronize(tStatus2&) {
    for (auto primitive = getNext(nullptr); primitive != nullptr; primitive = getNext(primitive))
        primitive->waitForOperation();
}

// The id is not entered in the list here; two calls in a row differ because the counter moves on.
// With the counter at 4 and id 5 in the list, the answer is 6. After an overflow the counter
// passes 0, which is skipped. Ids of removed primitives count as taken until they are erased.
u32 tRuntime::newPrimitiveID(tStatus2& status) {
    if (status.code < 0)
        return 0;
    const std::lock_guard list(listMutex_);
    const auto isTaken = [&](u32 id) {
        return id == 0 || id == nKvRt100::kNoPrimitiveID ||
               std::any_of(primitives_.begin(), primitives_.end(),
                           [&](const auto& primitive) { return primitive->id == id; });
    };
    while (isTaken(++lastPrimitiveID_)) {
    }
    return lastPrimitiveID_;
}

// For an unknown id the result is null and status stays as it was.
iPrimitiveSupervisor* tRuntime::beginStreamUse(u32 primitiveID, tStatus2& status) {
    const auto primitive = status.code >= 0 ? find(primitiveID) : nullptr;
    return primitive != nullptr ? primitive->beginStreamUse(status) : nullptr;
}

void tRuntime::endStreamUse(u32 primitiveID, tStatus2&) {
    const std::lock_guard list(listMutex_);
    // Does not use find, since the stream use may belong to a primitive that has been removed
    // meanwhile, perhaps with a successor under the same id. The primitive that knows a use of the
    // calling thread is the right one.
    for (const auto& primitive : primitives_)
        if (primitive->id == primitiveID && primitive->endStreamUse())
            return;
}

void tRuntime::applyChangeList(const nKvRt100::iRuntimeSpecificationChangeList& list, tStatus2& status) {
    if (status.code < 0)
        return;
    const auto* changes = dynamic_cast<const tChangeList*>(&list);
    if (changes == nullptr)
        return raise(status, kStatusWrongClass);
    apply(changes->getChanges(), status);
}

void tRuntime::removePrimitive(u32 primitiveID, tStatus2& status) {
    const tChange change{tChange::kRemove, primitiveID, nullptr, {}};
    tStatus2 own;
    // Runs with a status of its own, so that an earlier error of the caller does not stop the
    // removal. An id that is not found is passed over without an error.
    apply({&change, 1}, own);
    status.mergeStatus(own);
}

// Before a supervisor is removed, all of them drop their links to each other, and those that stay are linked
// anew: nobody keeps a link to a removed one. New settings come while the primitives are reserved but not
// linked, when every supervisor accepts them.
void tRuntime::apply(std::span<const tChange> changes, tStatus2& status) {
    tPrimitives removed;
    {
        const tOperationGuard levels(levelLock_);
        // Has to be found out before work, which changes the very primitives that rewires looks
        // at.
        const bool isRewired = std::any_of(changes.begin(), changes.end(),
                                           [&](const tChange& change) { return rewires(change); });
        tPrimitives linked, resourceLinked, added;
        if (!tryAllocate(&status.code, [&] {
                linked = getPrimitivesAt(kLinked);
                resourceLinked = getPrimitivesAt(kResourceLinked);
                const std::lock_guard list(listMutex_);
                // Each change adds one primitive at most, so with 3 primitives and 2 changes room
                // for 5 is enough in every list. After this point the push_back calls in add and
                // the copy into removed need no memory, and the tear-down cannot fail halfway for
                // lack of it.
                for (tPrimitives* const growing : {&primitives_, &added, &removed})
                    growing->reserve(primitives_.size() + changes.size());
            }))
            return;
        if (isRewired)
            unlink(status);
        work(changes, added, status);
        // The list was taken before work, so it also holds the primitives just removed, and they
        // drop their links as well before deleteRemoved.
        if (isRewired)
            lowerTo(kLinked, linked, status);
        deleteRemoved(status);
        {
            const auto isRemoved = [](const auto& primitive) { return primitive->isRemoved.load(); };
            const std::lock_guard list(listMutex_);
            std::ranges::copy_if(primitives_, std::back_inserter(removed), isRemoved);
            std::erase_if(primitives_, isRemoved);
        }
        if (isRewired) {
            raiseAgain(kLinked, linked, status);
            // New primitives are neither linked nor reserved yet, so resource links have to wait
            // for the next reserve and link. After a failed change added is empty, and the
            // remaining primitives get their resource links back.
            if (added.empty())
                raiseAgain(kResourceLinked, resourceLinked, status);
        }
    }
    waitForRemovals(removed, status);
}

// Called without the lock of the levels, because a thread that removes a device may be waiting for that lock.
void tRuntime::waitForRemovals(const tPrimitives& removed, tStatus2& status) {
    for (const auto& primitive : removed)
        nKvRt100::tResourcePool::instance(status)->waitForRemovals(*primitive);
}

// An id that is new or not linked needs no rewiring, as nothing is linked to it through this
// runtime's levels. For a linked one, removal and replacement count, and an update only when it
// changes links.
bool tRuntime::rewires(const tChange& change) {
    const auto existing = find(change.primitiveID);
    return existing != nullptr && existing->isAt(kLinked) &&
           (change.kind != tChange::kUpdate || change.linksChanged != 0);
}

// If an addition or update fails, the primitives added so far are removed and the remaining
// changes are skipped. Removals and updates already done stay: with add 7, update 3 and a failing
// add 8, 7 goes again but 3 keeps its new settings.
void tRuntime::work(std::span<const tChange> changes, tPrimitives& added, tStatus2& status) {
    for (const tChange& change : changes) {
        if (change.kind == tChange::kRemove) {
            if (const auto existing = find(change.primitiveID))
                remove(*existing, status);
            continue;
        }
        addOrUpdate(change, added, status);
        if (status.code >= 0)
            continue;
        for (const auto& primitive : added)
            remove(*primitive, status);
        added.clear();
        return;
    }
}

void tRuntime::addOrUpdate(const tChange& change, tPrimitives& added, tStatus2& status) {
    if (status.code < 0)
        return;
    std::unique_ptr<iPrimitiveSettings> sent;
    if (nKvHostSim::tHostScope::getCurrentHost() != hostName_) {
        sent = sendSettings(*change.settings, &status.code);
        if (sent == nullptr)
            return;
    }
    const iPrimitiveSettings& settings = sent != nullptr ? *sent : *change.settings;

    const auto existing = find(change.primitiveID);
    // An addition under an existing id and class only brings new settings, so the supervisor and
    // its state survive. With another class the old primitive is removed and a new one takes over
    // the id.
    if (existing != nullptr && (change.kind == tChange::kUpdate || existing->className == change.className))
        return existing->deploy(settings, status);
    if (change.kind == tChange::kUpdate)
        return raise(status, kStatusObjectMissing);
    if (existing != nullptr)
        remove(*existing, status);
    add(change, settings, added, status);
}

void tRuntime::add(const tChange& change, const iPrimitiveSettings& settings, tPrimitives& added,
                   tStatus2& status) {
    // Stays in force to the end of the method, so that creating and initializing the supervisor
    // both happen on the runtime's host.
    const nKvHostSim::tHostScope there(hostName_);
    auto supervisor = nKvBroker100::createByName<iPrimitiveSupervisor>(change.className, &status.code);
    tPrimitivePointer primitive;
    if (!tryAllocate(&status.code, [&] {
            primitive = std::make_shared<tPrimitive>(*this, change.primitiveID, change.className,
                                                     std::move(supervisor));
        }))
        return;
    // Initialized before it enters the list, so no other thread can find a primitive that is not
    // ready.
    primitive->initialize(settings, status);
    if (status.code < 0)
        return primitive->deleteSupervisor(status);
    added.push_back(primitive);
    const std::lock_guard list(listMutex_);
    primitives_.push_back(std::move(primitive));
}

// Frees the id. The supervisor is deleted later, when the others have dropped their links to it.
void tRuntime::remove(tPrimitive& primitive, tStatus2& status) {
    primitive.settle(status);
    if (primitive.isAt(kReserved))
        primitive.lowerTo(kReserved, status);
    primitive.isRemoved = true;
}

void tRuntime::deleteRemoved(tStatus2& status) {
    for (auto primitive = primitives_.rbegin(); primitive != primitives_.rend(); ++primitive)
        if ((*primitive)->isRemoved)
            (*primitive)->deleteSupervisor(status);
}

// Brings each primitive up by itself; if one fails, the others still follow.
void tRuntime::raiseAgain(tLevel level, const tPrimitives& primitives, tStatus2& status) {
    for (const auto& primitive : primitives) {
        if (primitive->isRemoved || (level == kResourceLinked && !primitive->isAt(kLinked)))
            continue;
        // A fresh status for each, since an error already in status, perhaps from a failed change,
        // must not stop the others.
        tStatus2 own;
        primitive->raiseTo(level, *this, own);
        status.mergeStatus(own);
    }
}

}  // namespace nKvRt110
