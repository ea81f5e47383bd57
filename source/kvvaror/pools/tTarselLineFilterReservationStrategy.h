#pragma once

#include <array>

#include "kvvaror/pools/reservationStrategies.h"
#include "kvvaror/settings/tTarselLineFilterIdentifier.h"

namespace nSylR100 {

// Several tasks may filter the same line, as long as they agree on the filter. A line keeps its filter after
// the last of them has gone.
class tTarselLineFilterReservationStrategy : public iReservationStrategy2 {
  public:
    u32 reserve(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;
    void release(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;
    u32 isReserved(nKvDiag100::tStatus2& status) override;

  private:
    struct tLine {
        u32 users = 0;
        u32 filter = 0;
    };
    std::array<tLine, tTarselLineFilterIdentifier::kLines> lines_;
};

}  // namespace nSylR100
