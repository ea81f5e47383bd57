#pragma once

#include "kvbufp/dmaExperts.h"
#include "kvbufp/streamSettings.h"
#include "kvvarox/ai/tAITransferPlan.h"
#include "kvvarox/timing/tWaitForNextSampleClockExpert.h"

namespace nSylX100 {

// The half of the analog-input device expert that leads the samples from the board's FIFO to the reader: by
// interrupts or by DMA into a buffer, or straight out of a tap. Only the blocks of one path are filed.
class tAIStreamSubExpert {
  public:
    void initialize(iTaskFacade* task, const tAIBoard& device, tStatus2& status);
    // Answers the id of the primitive that the channels read from.
    u32 compile(const tAITransferPlan& plan, tStatus2& status);

    void addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                      tStatus2& status);

    // The parts that get controls of their own; one that is not in use adds none.
    const tSettingsManagerBase& getInterruptStream() const { return stream_; }
    const tSettingsManagerBase& getClockWait() const { return clockWait_; }
    nKvBufX100::iInputDMADataTransferExpert* getDMAExpert() const { return dma_.get(); }
    // Null unless the task is hardware-timed single point.
    tWaitForNextSampleClockExpert* getClockWaitExpert() {
        return clockWait_.isCommitted() ? &clockWaitExpert_ : nullptr;
    }

  private:
    using tImmediateTap = tSettingsManager<nSylR100::tAIImmediateTapSettings>;

    void keepOnly(std::initializer_list<const tSettingsManagerBase*> used, tStatus2& status);
    u32 compileInterruptPath(const tAITransferPlan& plan, tStatus2& status);
    u32 compileDMAPath(const tAITransferPlan& plan, tStatus2& status);
    void configureDMAExpert(const tAITransferPlan& plan, tStatus2& status);
    u32 compileImmediatePath(const tAITransferPlan& plan, tStatus2& status);
    void compileClockWait(const tAITiming& timing, tStatus2& status);
    void compileFIFO(const tAITransferPlan& plan, tStatus2& status);

    iTaskFacade* task_ = nullptr;
    tSettingsManager<nSylR100::tAIDeviceFIFOSettings> fifo_;

    tSettingsManager<nSylR100::tAIInterruptTapSettings> interruptTap_;
    tSettingsManager<nKvBufR100::tBufferInputStreamUserModeSettings> stream_;
    tSettingsManager<nKvBufR100::tBufferInputStreamKernelModeSettings> buffer_;

    tSettingsManager<nSylR100::tAIDMATapSettings> dmaTap_;
    std::unique_ptr<nKvBufX100::iInputDMADataTransferExpert> dma_;

    tImmediateTap immediateTap_, immediateDMATap_;
    tSettingsManager<nSylR100::tAIWFNSCSettings> clockWait_;
    tWaitForNextSampleClockExpert clockWaitExpert_;

    std::unique_ptr<nKvScale200::iStreamFlavor> immediateFlavor_, bufferedFlavor_;
    nKvScale200::tTerminal terminal_;  // the DMA expert has its own
};

}  // namespace nSylX100
