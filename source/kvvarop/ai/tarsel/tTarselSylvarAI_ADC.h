/*
 * Reports converter overruns and sample starts from a status register and acknowledges sample
 * starts, over a borrowed register map that must outlive the object.
 */
#pragma once

#include "kvvarop/ai/tBaseAIADC.h"
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"

namespace nSylP100 {

class tTarselSylvarAI_ADC final : public tBaseAIADC {
  public:
    tTarselSylvarAI_ADC(nSylRLP100::nTarsel::tTarsel& map, nSylRLP100::tTarselInterruptDispatcher& dispatcher,
                        nKvDiag100::tStatus2& status)
        : tBaseAIADC(sourceOf(dispatcher, nSylRLP100::kConverterOverrunSource), status), map_(map) {}

    tEvents getEvents(nKvDiag100::tStatus2& status) override {
        if (status.code < 0)
            return {};
        // A single read gives both flags for the same moment; with two reads, an event in between
        // could make them disagree.
        const u32 word = map_.readRegister(nSylRLP100::nTarsel::kGroupAStatus, &status);
        return {nSylRLP100::nTarsel::kConverterOverrun.extract(word) != 0,
                nSylRLP100::nTarsel::kSampleStart.extract(word) != 0};
    }
    void acknowledgeSampleStart(nKvDiag100::tStatus2& status) override {
        map_.writeField(nSylRLP100::nTarsel::kAcknowledgeSampleStart, 1, &status);
    }

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
};

}  // namespace nSylP100
