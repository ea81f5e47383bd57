#pragma once

#include "kvrtp/drivers.h"

namespace nSylR100 {

// A newer board's driver builds everything itself. What is left is to hand its calibration to the experts.
class tTarselSylvarDriverInitializer final : public nKvRt100::iDriverInitializer {
  public:
    void initialize(nKvRt120::tDriverProxy& proxy, nKvDiag100::tStatus2& status) override;
};

}  // namespace nSylR100
