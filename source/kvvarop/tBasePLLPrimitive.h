/*
 * An interface to a PLL: callers fill in the public settings, and a derived class acts on them in
 * commit.
 */
#pragma once

#include "kvdiagp/status.h"

namespace nSylP100 {

class tBasePLLPrimitive {
  public:
    struct tSettings {
        u32 pllSetting0 = 0;
        u32 pllSetting1 = 0;
        u32 referenceSource = 0;  // 0: not locked to anything
    };

    virtual ~tBasePLLPrimitive() = default;

    virtual void commit(nKvDiag100::tStatus2& status) = 0;

    tSettings settings;
};

}  // namespace nSylP100
