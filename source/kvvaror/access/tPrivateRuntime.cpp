/*
 * Manages a runtime together with the change list that feeds it. add only collects primitives in
 * the list, and reserve applies it, then reserves and links. Whether runtime_ is null is the state
 * that the methods go by: takePrimitiveID creates the runtime, release destroys it, and get turns
 * its absence into an error. The ids in committed_ are what release has to uncommit first.
 */
#include "kvvaror/access/tPrivateRuntime.h"

#include "kvdiagp/steps.h"

namespace nSylR100 {

using nKvRt100::tRuntimeSpecificationChangeListFactory;
using nKvRt110::tRuntimeFactory;

tPrivateRuntime::~tPrivateRuntime() {
    // A destructor has nobody to report to, so the release gets a status of its own. After an
    // explicit release it does nothing.
    nKvDiag100::runDropped([this](tStatus2& own) { release(own); });
}

u32 tPrivateRuntime::takePrimitiveID(nKvRt100::iPrimitiveSettings& settings, tStatus2& status) {
    if (runtime_ == nullptr) {
        changes_ = tRuntimeSpecificationChangeListFactory::createChangeList(status);
        runtime_ = tRuntimeFactory::createRuntime(hostName_, status);
    }
    // After an error, also an earlier one, the settings keep the id they had.
    if (status.code < 0)
        return nKvRt100::kNoPrimitiveID;
    const u32 primitiveID = runtime_->newPrimitiveID(status);
    settings.setRuntimePrimitiveID(primitiveID, status);
    return primitiveID;
}

void tPrivateRuntime::add(const nKvRt100::iPrimitiveSettings& settings, std::string_view supervisorName,
                          tStatus2& status, tSide side) {
    if (get(status) != nullptr)
        changes_->addPrimitive(settings, supervisorName, {side, hostName_, status}, status);
}

void tPrivateRuntime::reserve(tStatus2& status) {
    if (get(status) != nullptr) {
        applyChanges(status);
        runtime_->reserve(status);
        runtime_->link(status);
    }
    // Stands outside the block because get also answers null on an earlier error, and the runtime
    // must go then too.
    undoOnError(status, [this](tStatus2& own) { release(own); });
}

void tPrivateRuntime::commit(u32 primitiveID, tStatus2& status) {
    // Makes room before the hardware is committed. If push_back could fail afterwards, a committed
    // primitive would be missing from the list and release would not uncommit it.
    tryAllocate(&status.code, [&] { committed_.reserve(committed_.size() + 1); });
    control(primitiveID, nKvRt100::kControlCommit, nullptr, nullptr, status);
    if (status.code >= 0)
        committed_.push_back(primitiveID);
}

bool tPrivateRuntime::hasItsPrimitives() const {
    constexpr i32 kAllLinked = 4;
    tStatus2 dropped;
    return runtime_ != nullptr && runtime_->getState(dropped) == kAllLinked;
}

// The end of the runtime unlinks, unreserves and removes each primitive, as far as it has come. A primitive
// whose device has gone has nothing to uncommit.
void tPrivateRuntime::release(tStatus2& status) {
    if (runtime_ == nullptr)
        return;
    nKvDiag100::undoInReverse(committed_.size(), status, [this](std::size_t index, tStatus2& own) {
        // Asked again for each primitive, since the device may go in between. control does nothing
        // when its status holds an error, so it gets its own one here.
        if (hasItsPrimitives())
            control(committed_[index], nKvRt100::kControlUncommit, nullptr, nullptr, own);
    });
    committed_.clear();
    runMerged(status, [this](tStatus2& own) { tRuntimeFactory::destroyRuntime(std::move(runtime_), own); });
    tRuntimeSpecificationChangeListFactory::destroyChangeList(std::move(changes_), status);
}

void tPrivateRuntime::update(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status, tSide side) {
    if (get(status) == nullptr)
        return;
    // Unlike add, whose entries wait for reserve, an update is applied at once.
    changes_->updatePrimitive(settings, {side, hostName_, status}, 0, status);
    applyChanges(status);
}

void tPrivateRuntime::control(u32 primitiveID, u32 code, nKvRt100::iControlParameterBlock* in,
                              nKvRt100::iControlParameterBlock* out, tStatus2& status) {
    if (get(status) != nullptr)
        runtime_->control({primitiveID, code}, in, out, status);
}

nKvRt110::iRuntime* tPrivateRuntime::get(tStatus2& status) {
    if (runtime_ == nullptr)
        raise(status, kStatusObjectMissing);
    // Null also stands for an error that was there before, so callers need to test only the
    // pointer.
    return status.code >= 0 ? runtime_.get() : nullptr;
}

void tPrivateRuntime::applyChanges(tStatus2& status) {
    runtime_->applyChangeList(*changes_, status);
    // The list is emptied even if applying it has failed; otherwise the next update would send the
    // same changes again.
    runMerged(status, [this](tStatus2& own) { changes_->clear(own); });
}

}  // namespace nSylR100
