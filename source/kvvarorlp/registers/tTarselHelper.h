#pragma once

#include "kvchipp/runAtomically.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {

// Sequences for the ASIC's analog-input timing: whatever takes more than one store, or must not meet the
// primary stage.
class tTarselHelper {
  public:
    // Frames a change of the configuration. The loads of SI, SI2 and DIV have one of their own.
    class tConfiguration {
      public:
        tConfiguration(nTarsel::tTarsel& map, tStatus2& status) : map_(map), isOpen_(status.code >= 0) {
            map_.writeDirect(nTarsel::kJointStrobe, nTarsel::kBeginAIConfiguration, &status);
        }
        ~tConfiguration() {
            if (isOpen_)
                map_.writeDirect(nTarsel::kJointStrobe, nTarsel::kEndAIConfiguration, nullptr);
        }
        tConfiguration(const tConfiguration&) = delete;
        tConfiguration& operator=(const tConfiguration&) = delete;

      private:
        nTarsel::tTarsel& map_;
        const bool isOpen_;
    };

    explicit tTarselHelper(nTarsel::tTarsel& map) : map_(map) {}

    nTarsel::tTarsel& getMap() const { return map_; }

    template <class Change>
    void configure(tStatus2& status, Change&& change) {
        const tConfiguration configuration(map_, status);
        change();
    }

    void resetAI(tStatus2& status);
    void setOutputControl(u32 mode, u32 select, tStatus2& status);

    // The counter starts from load register A and goes on from B.
    void loadSI(u32 loadA, u32 loadB, u32 reloadMode, tStatus2& status);
    void loadSI2(u32 loadA, u32 loadB, u32 reloadMode, tStatus2& status);
    void loadDIV(u16 value, tStatus2& status);
    void loadSC(tStatus2& status);

    void arm(bool countsConversions, tStatus2& status);
    void strobeConvert(tStatus2& status);
    void startScan(tStatus2& status);
    void startRecord(tStatus2& status);
    void hammerStop(tStatus2& status);  // ISR-safe

  private:
    struct tCounter {
        nTarsel::tRegisterID loadA, loadB;
        nTarsel::tField initialLoad, load, reloadMode;
    };
    void load(const tCounter& counter, u32 loadA, u32 loadB, u32 reloadMode, tStatus2& status);
    void command(nTarsel::tField field, tStatus2& status);

    nTarsel::tTarsel& map_;
};

}  // namespace nSylRLP100
