#pragma once

#include "kvvarop/ai/tBaseAIADC.h"
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"

namespace nSylP100 {

class tTarselSylvarAI_ADC final : public tBaseAIADC {
  public:
    tTarselSylvarAI_ADC(nSylRLP100::nTarsel::tTarsel& map, nSylRLP100::tTarselInterruptDispatcher& dispatcher,
                        nKvDiag100::tStatus2& status)
        : tBaseAIADC(sourceOf(dispatcher, nSylRLP100::kConverterOverrunSource), status), map_(map) {}

    bool isOverrunPending(nKvDiag100::tStatus2& status) override {
        return isSet(nSylRLP100::nTarsel::kConverterOverrun, status);
    }
    bool isSampleStartPending(nKvDiag100::tStatus2& status) override {
        return isSet(nSylRLP100::nTarsel::kSampleStart, status);
    }
    void acknowledgeSampleStart(nKvDiag100::tStatus2& status) override {
        map_.writeField(nSylRLP100::nTarsel::kAcknowledgeSampleStart, 1, &status);
    }

  private:
    bool isSet(nSylRLP100::nTarsel::tField field, nKvDiag100::tStatus2& status) {
        return status.code >= 0 && map_.readField(field, &status) != 0;
    }

    nSylRLP100::nTarsel::tTarsel& map_;
};

}  // namespace nSylP100
