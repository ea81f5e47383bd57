#pragma once

#include <vector>

#include "kvvarop/ai/tAIChannelEntry.h"
#include "kvvarop/tPrimitiveState.h"

namespace nSylP100 {

// The front end before the converters: what each channel of the scan is connected to, and its range.
class tBaseAIScanningFrontEndPrimitive {
  public:
    virtual ~tBaseAIScanningFrontEndPrimitive() = default;

    void commit(nKvDiag100::tStatus2& status);
    void prepareRun(nKvDiag100::tStatus2& status);
    virtual void uncommit(nKvDiag100::tStatus2& status) = 0;

    void clearChannels(nKvDiag100::tStatus2& status);
    void addChannel(const tAIChannelEntry& entry, nKvDiag100::tStatus2& status);
    const std::vector<tAIChannelEntry>& getChannels() const { return channels_; }
    // The entry to be changed; the hardware takes the change at the next commit. Null: no such entry.
    tAIChannelEntry* changeChannel(u32 index);

    // The supervisor says here whether the channel list differs from the last one. A list that the hardware
    // has not taken yet is programmed in any case.
    bool isChanged = true;

  protected:
    virtual void programChannels(nKvDiag100::tStatus2& status) = 0;
    // When the list goes into the hardware.
    virtual bool isProgrammedAtCommit() const { return true; }
    virtual bool hasHardwareForgotten() const { return false; }
    virtual bool isProgrammedForEachRun(nKvDiag100::tStatus2&) { return false; }

    tPrimitiveState state_;

  private:
    void program(nKvDiag100::tStatus2& status);

    std::vector<tAIChannelEntry> channels_;
    bool isProgrammed_ = false;
};

}  // namespace nSylP100
