#pragma once

#include "kvvarox/ao/tAOTransferPlan.h"
#include "kvvarox/tStreamPaths.h"
#include "kvvarox/timing/tWaitForNextSampleClockExpert.h"

namespace nSylX100 {

// The half of the analog-output device expert that leads the samples from the writer to the board: out of a
// buffer by interrupts or by DMA, or straight into the DACs.
class tAOStreamSubExpert {
  public:
    void initialize(const tAOBoard& device, u32 dacPrimitiveID, u32 timingPrimitiveID, tStatus2& status);
    // Answers the id of the primitive that the channels write to.
    u32 compile(const tAOTransferPlan& plan, tAORefactorTimingExpert& timing, tStatus2& status);

    void addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                      tStatus2& status) {
        paths_.addTerminals(collector, provided, status);
    }

    // The control operations of the writer in use and of its buffer.
    void addCommitControlOperations(tControlAdder& adder, tStatus2& status);
    void addStartControlOperations(tControlAdder& adder, tStatus2& status);
    void addStopControlOperations(tControlAdder& adder, tStatus2& status);
    void addUncommitControlOperations(tControlAdder& adder, tStatus2& status);

    const tSettingsManagerBase& getClockWait() const { return clockWait_; }
    // Null unless single values go out with a sample clock.
    tWaitForNextSampleClockExpert* getClockWaitExpert() {
        return clockWait_.isCommitted() ? &clockWaitExpert_ : nullptr;
    }

  private:
    u32 compileInterruptPath(const tAOTransferPlan& plan, tStatus2& status);
    u32 compileDMAPath(const tAOTransferPlan& plan, tStatus2& status);
    u32 compileImmediatePath(const tAOTransferPlan& plan, tAORefactorTimingExpert& timing, tStatus2& status);
    nKvRt100::tControlOperation getUpdateCounter(const tAOTransferPlan& plan) const;

    u32 timingID_ = nKvRt100::kNoPrimitiveID;

    tSettingsManager<nSylR100::tAOInterruptWriterSettings> interruptWriter_;

    tSettingsManager<nSylR100::tAO_DMAWriterSettings> dmaWriter_;

    tSettingsManager<nSylR100::tAOImmedWriterSettings> immediateWriter_;
    tSettingsManager<nSylR100::tAOWaitForNextSampleClockSettings> clockWait_;
    tWaitForNextSampleClockExpert clockWaitExpert_;

    tStreamPaths<tOutputLibrary> paths_{dmaWriter_, interruptWriter_, {&immediateWriter_, &clockWait_}};
};

}  // namespace nSylX100
