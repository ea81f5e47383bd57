#pragma once

#include "kvbufp/dma.h"
#include "kvtaskp/experts.h"
#include "kvtaskp/terminals.h"

// One expert sets up a whole DMA stream of a task: it owns the blocks of the user-mode and the kernel-mode
// stream, of the DMA channel and of the coordinator, and files them. Values stay from one compile to the
// next.
namespace nKvBufX100 {

using nKvDiag100::tStatus2;

// The expert adds control operations only between finishConfiguration, which files its blocks, and reset.
class iDMADataTransferExpert : public nKvExpert200::iControlProviderExpert,
                               public nKvScale200::iTerminalProviderExpert {
  public:
    // Takes the four primitive ids, which stay until the expert dies.
    virtual void initialize(nKvExpert200::iTaskFacade* task, tStatus2& status) = 0;
    virtual u32 getStreamPrimitiveID(tStatus2& status) = 0;  // the user-mode stream
    virtual u32 getTapParameterA(tStatus2& status) = 0;      // the id of the DMA channel
    virtual u32 getTapParameterB(tStatus2& status) = 0;      // the id of the coordinator

    virtual void setDeviceGUID(const nKvBroker100::tGUID& device, tStatus2& status) = 0;
    virtual void setDMAConfiguration(const nKvBufD100::tDMAConfigParamBlock& configuration,
                                     tStatus2& status) = 0;
    virtual void setSampleAggregateSizeInBytes(u32 bytes, tStatus2& status) = 0;
    virtual void setIsContinuous(u32 continuous, tStatus2& status) = 0;
    virtual void setSampleAggregatesPerSecond(f64 rate, tStatus2& status) = 0;
    virtual void setBehavior(nKvBuf100::tBehavior behavior, tStatus2& status) = 0;
    virtual void setSleepTime(u32 milliseconds, tStatus2& status) = 0;

    // The only value that must be set again for each compile. Without it the expert chooses: the total of a
    // finite input, else about a second's worth but at least the total, in whole granules.
    virtual void setMainBufferSizeInSampleAggregates(u32 size, tStatus2& status) = 0;
    virtual u32 getMainBufferSizeInSampleAggregates(tStatus2& status) = 0;  // after finishConfiguration
    virtual void setTransferGranule(u32 aggregates, tStatus2& status) = 0;
    virtual void setTransferGranuleEnabled(u32 enabled, tStatus2& status) = 0;

    virtual void finishConfiguration(tStatus2& status) = 0;  // files or updates the blocks
    virtual void acceptChanges(tStatus2&) {}                 // for the real library alone
    virtual void reset(tStatus2& status) = 0;                // withdraws the blocks
};

class iInputDMADataTransferExpert : public iDMADataTransferExpert {
  public:
    // 0: the data move after the acquisition, out of the board's memory, and the module's tap tells the end.
    virtual void setTransferFlag(u32 duringAcquisition, tStatus2& status) = 0;
    virtual void setTotalSampleAggregatesToAcquire(u64 total, tStatus2& status) = 0;
    virtual void setPreReferenceTriggerSampleAggregates(u64 count, tStatus2& status) = 0;
    virtual void setIsOverwritingInMainBufferAllowed(u32 allowed, tStatus2& status) = 0;
    virtual void setRequestCondition(i32, tStatus2&) {}                // for the real library alone
    virtual void setReadPositionCode(i32 code, tStatus2& status) = 0;  // is handed on to the terminal
    virtual void setTransferMode(u32 mode, tStatus2& status) = 0;      // the streams' AccessorDeployment
};

class iOutputDMADataTransferExpert : public iDMADataTransferExpert {
  public:
    virtual void setTotalSampleAggregatesToGenerate(u64 total, tStatus2& status) = 0;
    virtual void setIsRegenerationFromMainBufferAllowed(u32 allowed, tStatus2& status) = 0;
    virtual void setUseOnlyOnboardMemory(u32 only, tStatus2& status) = 0;
    virtual void setTransferThreshold(u32 threshold, tStatus2& status) = 0;
    virtual void setSampleAggregatesProduced(u32 primitiveID, u32 controlCode, tStatus2& status) = 0;
    virtual void setIsOverTransferAllowed(u32 allowed, tStatus2& status) = 0;
    virtual void setOnboardMemorySizeInBytes(u32 bytes, tStatus2& status) = 0;
    // These two are for the real library alone. Here a start always fills the board's memory first, in the
    // units of the DMA configuration.
    virtual void setIsOnboardMemoryPreloaded(u32, tStatus2&) {}
    virtual void setTransferGranularityInBytes(u32, tStatus2&) {}
};

// The allocation flags are for the real library alone.
class tDMAExpertFactory {
  public:
    static std::unique_ptr<iInputDMADataTransferExpert> createInputExpert(u32 allocationFlags,
                                                                          tStatus2& status);
    static std::unique_ptr<iOutputDMADataTransferExpert> createOutputExpert(u32 allocationFlags,
                                                                            tStatus2& status);
};

// In aggregates: no automatic buffer is smaller, and one for a stream of unknown rate has this size.
inline constexpr u32 kSmallestAutomaticBuffer = 34, kBufferWithoutRate = 10'000;

}  // namespace nKvBufX100
