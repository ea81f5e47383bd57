#include "kvvarop/ai/tBaseAIScanningFrontEndPrimitive.h"

#include <algorithm>

#include "kvhostp/hostMemory.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

void tBaseAIScanningFrontEndPrimitive::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    if (isProgrammedAtCommit() && (isChanged || !isProgrammed_ || hasHardwareForgotten()))
        program(status);
    state_.set(tPrimitiveState::kCommitted);
    nSylRLP100::undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

// A task may stay committed from run to run, so this programs what each run needs anew.
void tBaseAIScanningFrontEndPrimitive::prepareRun(tStatus2& status) {
    if (status.code >= 0 && (isProgrammedForEachRun(status) || hasHardwareForgotten()))
        program(status);
}

void tBaseAIScanningFrontEndPrimitive::program(tStatus2& status) {
    // The converter of a channel without a sample would convert all the same, and shift the others.
    if (!std::ranges::all_of(channels_, &tAIChannelEntry::producesSample))
        raise(status, kStatusNoSuchItem);
    if (status.code >= 0)
        programChannels(status);
    isProgrammed_ = status.code >= 0;
}

void tBaseAIScanningFrontEndPrimitive::clearChannels(tStatus2& status) {
    if (status.code < 0)
        return;
    channels_.clear();
    isProgrammed_ = false;
    state_.set(tPrimitiveState::kChanged);
}

void tBaseAIScanningFrontEndPrimitive::addChannel(const tAIChannelEntry& entry, tStatus2& status) {
    if (status.code < 0)
        return;
    tryAllocate(&status.code, [&] { channels_.push_back(entry); });
    isProgrammed_ = false;
    state_.set(tPrimitiveState::kChanged);
}

tAIChannelEntry* tBaseAIScanningFrontEndPrimitive::changeChannel(u32 index) {
    if (index >= channels_.size())
        return nullptr;
    isProgrammed_ = false;
    return &channels_[index];
}

}  // namespace nSylP100
