/*
 * Stages up to three PLL settings by id, moves them into the settings of the primitive at the
 * flush and commits them once a reference source is among them.
 */
#pragma once

#include <array>
#include <optional>

#include "kvvarop/tBasePLLPrimitive.h"
#include "kvvaror/routables/tStagingRoutable.h"
#include "kvvaror/topographies/routingIDs.h"

namespace nSylR100 {

// Selects the reference clock of the newer boards' phase-locked loop.
class tRoutablePLL final : public tStagingRoutable {
  public:
    explicit tRoutablePLL(nSylP100::tBasePLLPrimitive& pll) : pll_(pll) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2&) override {
        // The ids serve as indexes into staged_, so larger ones are ignored.
        if (id < staged_.size())
            staged_[id] = value;
    }
    // The other settings wait until the reference source is routed.
    void flush(nKvDiag100::tStatus2& status) override {
        if (status.code < 0)
            return;
        // Has to be read before the calls of take, which empty the slots. If only kPLLSetting0 is
        // staged, its value moves to pll_.settings without a commit and goes along with the next
        // one.
        const bool isSourceRouted = staged_[kPLLReferenceSource].has_value();
        take(kPLLSetting0, pll_.settings.pllSetting0);
        take(kPLLSetting1, pll_.settings.pllSetting1);
        take(kPLLReferenceSource, pll_.settings.referenceSource);
        if (isSourceRouted)
            pll_.commit(status);
    }

  private:
    void take(tPLLRoutingID attribute, u32& setting) {
        setting = staged_[attribute].value_or(setting);
        staged_[attribute].reset();
    }

    nSylP100::tBasePLLPrimitive& pll_;
    std::array<std::optional<u32>, 3> staged_;
};

}  // namespace nSylR100
