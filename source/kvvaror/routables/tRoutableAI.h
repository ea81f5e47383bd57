/*
 * Declares the routable that stages AI timing settings between setRoutingAttribute and flush. It
 * holds a reference to the engine, which therefore has to outlive it.
 */
#pragma once

#include <array>

#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"
#include "kvvaror/routables/tStagingRoutable.h"

namespace nSylR100 {

// The sources of the AI timing engine, on boards of both generations.
class tRoutableAI final : public tStagingRoutable {
  public:
    explicit tRoutableAI(nSylP100::tBaseAITimingControllerPrimitive& engine) : engine_(engine) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    void flush(nKvDiag100::tStatus2& status) override;

  private:
    struct tSource {
        u32 code = 0;
        // Stays kNotSet until a polarity is routed, so a source routed alone reaches the engine
        // without a choice of polarity.
        u32 polarity = nSylP100::tBaseAITimingControllerPrimitive::kNotSet;
        bool isChanged = false;
    };

    nSylP100::tBaseAITimingControllerPrimitive& engine_;
    std::array<tSource, 8> sources_;
};

}  // namespace nSylR100
