#pragma once

#include <array>

#include "kvvarop/aoRefactor/aoInterfaces.h"
#include "kvvaror/routables/tStagingRoutable.h"

namespace nSylR100 {

// The sources of the AO timing engine, on boards of both generations.
class tAORoutable final : public tStagingRoutable {
  public:
    explicit tAORoutable(nSylP100::iAOTiming& timing) : timing_(timing) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    void flush(nKvDiag100::tStatus2& status) override;

  private:
    nSylP100::iAOTiming& timing_;
    std::array<u32, 8> values_{};
};

}  // namespace nSylR100
