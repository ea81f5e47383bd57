/*
 * Answers questions about a correlated port from two tables that initialize finds: the board's
 * record gives sizes, rates and names, and the defaults group writes the initial attribute values
 * into an expert.
 */
#pragma once

#include "kvvarox/defaults/modelDefaults.h"
#include "kvvarox/dio/staticExperts.h"

namespace nSylX100 {

// What a board's correlated port can do. To be asked after a successful initialize.
class tCDIODeviceCapabilities : public tVaroDigDeviceCapabilities {
  public:
    void initialize(IkelmObjectEZPtr device, tStatus2& status) override;

    u32 getFIFOSize() const { return record_->fifoSize; }  // samples
    // Rounds up: a FIFO of 5 samples gives (5 + 1) / 2 = 3, and one of 1 sample still gives 1.
    u32 getHalfFIFOSize() const { return (record_->fifoSize + 1) / 2; }
    // The samples that the output FIFO asks for under this condition.
    u32 getRequestSize(i32 condition) const {
        // With a FIFO of 16 samples this gives 16 or 8, and 0 for any other condition.
        return condition == kRequestWholeFIFO  ? getFIFOSize()
               : condition == kRequestHalfFIFO ? getHalfFIFOSize()
                                               : 0;
    }
    u32 getSampleSizeInBytes() const { return record_->sampleSizeInBytes; }
    bool canRegenerateFromFIFO() const { return record_->canRegenerateFromFIFO; }
    f64 getMaxSampleClockRate(bool isOutput) const {  // 0: no limit
        return isOutput ? record_->maximumOutputRate : record_->maximumInputRate;
    }
    const nSylRLP100::tCDIOClassNames& getSupervisorNames() const { return *record_->classNames; }
    bool isHardwareTimedPort(u32 port, tStatus2& status) const;

    void applyDeviceDefaults(iAttributeProvider& expert, tStatus2& status) const {
        defaults_->device(expert, status);
    }
    void applyTimingDefaults(iAttributeProvider& expert, tStatus2& status) const {
        defaults_->timing(expert, status);
    }
    void applyChannelDefaults(iAttributeProvider& expert, tStatus2& status) const {
        defaults_->channel(expert, status);
    }

  private:
    // Borrowed, and both null until initialize has found them.
    const nSylRLP100::tCDIORecord* record_ = nullptr;
    const tExpertDefaultsGroup* defaults_ = nullptr;
};

}  // namespace nSylX100
