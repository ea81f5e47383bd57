#pragma once

#include "kvdiagp/statusHelpers.h"
#include "kvrtp/resourcePools.h"

namespace nSylR100 {

// Stands for all resources of a board that did not come up, and tells everybody who asks for one why.
class tDriverLoadFailureResourcePool final : public nKvRt100::iLeafResourcePool {
  public:
    explicit tDriverLoadFailureResourcePool(i32 code) : code_(code) {}

    u32 reserve(nKvRt100::iResourceIdentifier*, nKvDiag100::tStatus2& status) override {
        raise(status, code_);
        return 0;
    }
    void release(nKvRt100::iResourceIdentifier*, nKvDiag100::tStatus2&) override {}
    u32 isReserved(nKvDiag100::tStatus2& status) override {
        raise(status, code_);
        return 1;
    }

  private:
    const i32 code_;
};

}  // namespace nSylR100
