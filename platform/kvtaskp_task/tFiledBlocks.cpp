/*
 * Records which settings blocks are filed, changed or withdrawn, and brings the runtime up to date
 * with one change list. The filing calls only alter entries and their flags; deploy turns the
 * flags into removals, additions and updates, and then resets them. An entry that the runtime
 * knows outlives its withdrawal until that next deploy.
 */
#include "kvtaskp_task/tFiledBlocks.h"

#include "kvdiagp/statusHelpers.h"
#include "kvtaskp/taskFacade.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2;
using nKvRt100::iPrimitiveSettings;

// An id can stand in the list twice, as a withdrawn entry and its successor, so withdrawn ones are
// passed over. The pointer holds only until entries_ grows or shrinks.
tFiledBlocks::tEntry* tFiledBlocks::find(u32 id) {
    for (tEntry& entry : entries_)
        if (entry.id == id && !entry.isWithdrawn)
            return &entry;
    return nullptr;
}

void tFiledBlocks::add(const iPrimitiveSettings& block, std::string_view supervisorClassName,
                       const nKvRt100::tEnvironmentID& environment, tStatus2& status) {
    const u32 id = block.getRuntimePrimitiveID(status);
    if (id == nKvRt100::kNoPrimitiveID)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;
    // Filing an id again replaces the earlier block. The new entry starts without a block, and
    // update then clones one into it; list and listChanges pass over an entry whose clone failed.
    withdraw(id);
    tryAllocate(&status.code,
                [&] { entries_.push_back({id, std::string(supervisorClassName), environment}); });
    update(block, nKvExpert200::kLinksKept, status);
}

void tFiledBlocks::update(const iPrimitiveSettings& block, bool linksChanged, tStatus2& status) {
    if (status.code < 0)
        return;
    tEntry* const entry = find(block.getRuntimePrimitiveID(status));
    if (entry == nullptr)
        return raise(status, kStatusObjectMissing);
    auto clone = nKvBroker100::takeAs<iPrimitiveSettings>(block.clone(&status.code), &status.code);
    if (status.code < 0)
        return;
    entry->block = std::move(clone);
    entry->isChanged = true;
    // The mark adds up until the next deploy: an update with changed links followed by one without
    // still reports changed links.
    entry->linksChanged = entry->linksChanged || linksChanged;
}

void tFiledBlocks::withdraw(u32 id) {
    if (tEntry* const entry = find(id)) {
        entry->isWithdrawn = true;
        entry->block.reset();
    }
    // An entry that never reached the runtime has nothing to remove there and goes at once.
    // Pointers from an earlier list to the withdrawn block are dead after this.
    std::erase_if(entries_, [](const tEntry& entry) { return entry.isWithdrawn && !entry.isInRuntime; });
}

std::vector<const iPrimitiveSettings*> tFiledBlocks::list() const {
    std::vector<const iPrimitiveSettings*> blocks;
    for (const tEntry& entry : entries_)
        if (entry.block != nullptr)
            blocks.push_back(entry.block.get());
    return blocks;
}

// Removals come first because of replaced ids. If 7 is deployed and then added again, the list
// gets the removal of the old 7 and the addition of the new one, but no update, since the
// successor is not yet in the runtime.
void tFiledBlocks::listChanges(nKvRt100::iRuntimeSpecificationChangeList& changes, tStatus2& status) const {
    for (const tEntry& entry : entries_)
        if (entry.isWithdrawn)
            changes.removePrimitive(entry.id, entry.environment, status);
    for (const tEntry& entry : entries_)
        if (entry.block != nullptr && !entry.isInRuntime)
            changes.addPrimitive(*entry.block, entry.className, entry.environment, status);
    for (const tEntry& entry : entries_)
        if (entry.block != nullptr && entry.isInRuntime && entry.isChanged)
            changes.updatePrimitive(*entry.block, entry.environment, entry.linksChanged, status);
}

void tFiledBlocks::deploy(nKvRt110::iRuntime& runtime, tStatus2& status) {
    const auto changes = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
    if (status.code < 0)
        return;
    listChanges(*changes, status);
    runtime.applyChangeList(*changes, status);
    for (tEntry& entry : entries_) {
        // After an error each entry is removed under a status of its own, so a failing removal
        // does not keep the others from being tried.
        nKvDiag100::undoOnError(status, [&](tStatus2& own) { runtime.removePrimitive(entry.id, own); });
        entry.isInRuntime = status.code >= 0 && entry.block != nullptr;
        // Clearing the marks loses nothing after an error: isInRuntime is then false, so the next
        // call adds the block with its latest settings.
        entry.isChanged = entry.linksChanged = false;
    }
    std::erase_if(entries_, [](const tEntry& entry) { return entry.isWithdrawn; });
}

}  // namespace nKvExpert200
