#pragma once

#include "kvrtp/runtime.h"
#include "kvtaskp/attributes.h"

namespace nKvExpert200 {

// Whether the supervisor of a changed settings block must be linked anew.
inline constexpr u32 kLinksKept = 0, kLinksChanged = 1;

class iChannelExpert;

// What a task offers to its experts, which it outlives. The last three operations may come from any thread.
// The task is also an iChannelTaskFacade and an nKvRoute220::iPrimitiveSettingsManager.
class iTaskFacade : public virtual nKvBroker100::tObject {
  public:
    // Blocks name each other by these ids before they are filed. Giving one back withdraws its block.
    virtual u32 allocatePrimitiveID(nKvDiag100::tStatus2& status) = 0;
    virtual void releasePrimitiveID(u32 id, nKvDiag100::tStatus2& status) = 0;

    // The task keeps a clone under the id that travels in the block. The runtime gets it at the next reserve.
    virtual void addPrimitiveSettings(const nKvRt100::iPrimitiveSettings& block,
                                      std::string_view supervisorClassName,
                                      const nKvRt100::tEnvironmentID& environment,
                                      nKvDiag100::tStatus2& status) = 0;
    virtual void removePrimitiveSettings(u32 id, const nKvRt100::tEnvironmentID& environment,
                                         nKvDiag100::tStatus2& status) = 0;
    // kStatusObjectMissing for an id that was never added. `linksChanged`: the supervisor must be linked
    // anew.
    virtual void updatePrimitiveSettings(const nKvRt100::iPrimitiveSettings& block,
                                         const nKvRt100::tEnvironmentID& environment, u32 linksChanged,
                                         nKvDiag100::tStatus2& status) = 0;

    // Runs the supervisor's control at once, on the caller's thread.
    virtual void controlPrimitive(const nKvRt100::tControlOperation& operation,
                                  nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                                  nKvDiag100::tStatus2& status) = 0;
    virtual u32 isControlAllowed(nKvDiag100::tStatus2& status) = 0;         // committed or running
    virtual u32 acceptsAttributeChanges(nKvDiag100::tStatus2& status) = 0;  // not running
};

class iChannelTaskFacade : public virtual nKvBroker100::tObject {
  public:
    // The user's end of the channel's chain of experts; null for an unknown name.
    virtual iChannelExpert* getChannelExpert(const tName& channelName, nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvExpert200
