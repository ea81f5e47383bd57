#pragma once

#include "kvvarop/tDeviceInfoPrimitive.h"
#include "kvvarop/tarsel/tarselModes.h"
#include "kvvarorlp/registers/tTarsel.h"

namespace nSylP100 {

// The frequency output: one of two timebases, divided by 1 to 16. Its register also holds bits of the board's
// clock.
class tTarselFREQOUTPrimitive final : public tDeviceInfoPrimitive {
  public:
    tTarselFREQOUTPrimitive(nSylRLP100::nTarsel::tTarsel& map, const tDeviceInfo& info,
                            nKvDiag100::tStatus2& status)
        : map_(map) {
        setDeviceInfo(info, status);
    }

    void setTimebaseSelect(u32 select, nKvDiag100::tStatus2& status);  // a tFrequencyTimebase
    void setDivisor(u16 divisor, nKvDiag100::tStatus2& status);        // four bits count; 0 is 16

    void commit(nKvDiag100::tStatus2& status);
    void start(nKvDiag100::tStatus2& status) { switchOutput(true, status); }
    void stop(nKvDiag100::tStatus2& status);
    void reset(nKvDiag100::tStatus2& status);  // the settings too

  private:
    void setFields(nKvDiag100::tStatus2& status);
    void switchOutput(bool on, nKvDiag100::tStatus2& status);

    nSylRLP100::nTarsel::tTarsel& map_;
    bool isSlow_ = false;
    u16 divisor_ = 1;
};

}  // namespace nSylP100
