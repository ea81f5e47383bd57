#pragma once

#include "kvvarox/ai/tAITransferPlan.h"
#include "kvvarox/tStreamPaths.h"
#include "kvvarox/timing/tWaitForNextSampleClockExpert.h"

namespace nSylX100 {

// The half of the analog-input device expert that leads the samples from the board's FIFO to the reader: by
// interrupts or by DMA into a buffer, or straight out of a tap.
class tAIStreamSubExpert {
  public:
    void initialize(iTaskFacade* task, const tAIBoard& device, tStatus2& status);
    // Answers the id of the primitive that the channels read from.
    u32 compile(const tAITransferPlan& plan, tStatus2& status);

    void addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                      tStatus2& status) {
        paths_.addTerminals(collector, provided, status);
    }

    // The parts that get controls of their own; one that is not in use adds none.
    const tSettingsManagerBase& getInterruptStream() const { return paths_.stream; }
    const tSettingsManagerBase& getClockWait() const { return clockWait_; }
    nKvBufX100::iInputDMADataTransferExpert* getDMAExpert() const { return paths_.dma.get(); }
    // Null unless the task is hardware-timed single point.
    tWaitForNextSampleClockExpert* getClockWaitExpert() {
        return clockWait_.isCommitted() ? &clockWaitExpert_ : nullptr;
    }

  private:
    using tImmediateTap = tSettingsManager<nSylR100::tAIImmediateTapSettings>;

    u32 compileInterruptPath(const tAITransferPlan& plan, tStatus2& status);
    u32 compileDMAPath(const tAITransferPlan& plan, tStatus2& status);
    void configureDMAExpert(const tAITransferPlan& plan, tStatus2& status);
    u32 compileImmediatePath(const tAITransferPlan& plan, tStatus2& status);
    void compileClockWait(const tAITiming& timing, tStatus2& status);
    void compileFIFO(const tAITransferPlan& plan, tStatus2& status);

    iTaskFacade* task_ = nullptr;
    tSettingsManager<nSylR100::tAIDeviceFIFOSettings> fifo_;

    tSettingsManager<nSylR100::tAIInterruptTapSettings> interruptTap_;

    tSettingsManager<nSylR100::tAIDMATapSettings> dmaTap_;

    tImmediateTap immediateTap_, immediateDMATap_;
    tSettingsManager<nSylR100::tAIWFNSCSettings> clockWait_;
    tWaitForNextSampleClockExpert clockWaitExpert_;

    tStreamPaths<tInputLibrary> paths_{
        dmaTap_, interruptTap_, {&immediateTap_, &immediateDMATap_, &clockWait_}};
};

}  // namespace nSylX100
