#pragma once

#include "kvdiagp/status.h"
#include "kvrtp/interruptHandlers.h"
#include "kvvarop/aoRefactor/aoRecords.h"

// The analog output of a board of either generation, as supervisors and writers see it: a DAC for each
// channel, one FIFO of samples, and the timing engine that moves them from there to the DACs.
namespace nSylP100 {

// What the handlers below answer in the primary stage.
using nKvRtkit100::kHandled, nKvRtkit100::kSecondaryWanted;

class iAO_DAC {
  public:
    virtual ~iAO_DAC() = default;
    virtual void setSettings(const tAODACChannelRecord& record, nKvDiag100::tStatus2& status) = 0;
    virtual void commit(nKvDiag100::tStatus2& status) = 0;
    virtual void uncommit(nKvDiag100::tStatus2& status) = 0;  // the output keeps its voltage
    virtual u32 writeValue(const u16* code, nKvDiag100::tStatus2& status) = 0;  // values written
    // True holds all outputs of the board at 0 V, until each DAC that has asked for it takes it back.
    virtual void setGlobalControl(bool on, nKvDiag100::tStatus2& status) = 0;
};

class iAO_FIFO {
  public:
    static constexpr u32 kNoChannel = 0xFFFFFFFF;
    enum tErrorKind : u32 { kFIFOError, kFurtherError };

    class iAO_FIFOHandler {
      public:
        virtual ~iAO_FIFOHandler() = default;
        virtual u32 onDataRequest() = 0;
        virtual void onDataRequestDeferred() {}
    };
    class iAOErrorHandler {
      public:
        virtual ~iAOErrorHandler() = default;
        virtual u32 onError(tErrorKind kind) = 0;
        virtual void onErrorDeferred() = 0;
    };

    virtual ~iAO_FIFO() = default;

    // ISR-safe.
    virtual u32 write(const u16* samples, u32 bytes, nKvDiag100::tStatus2& status) = 0;  // bytes taken
    virtual bool isEmpty(nKvDiag100::tStatus2& status) = 0;
    virtual bool isFull(nKvDiag100::tStatus2& status) = 0;
    virtual bool isAboveRequestLevel(nKvDiag100::tStatus2& status) = 0;
    virtual bool isDataRequested(nKvDiag100::tStatus2& status) = 0;
    // The same where DMA serves the FIFO.
    virtual bool isAskingForDMA(nKvDiag100::tStatus2& status) { return isDataRequested(status); }
    // For the end of a finite run without a spare sample. The first is true when the FIFO has begun its
    // samples anew, so that the fetch behind the last update has found some; the second when samples are left
    // that should have gone out.
    virtual bool hasRepeatedRun() const { return false; }
    virtual bool hasSamplesLeft(nKvDiag100::tStatus2& status) = 0;
    virtual bool hasUnderflowed(nKvDiag100::tStatus2& status) = 0;  // one of the errors
    virtual bool hasError(nKvDiag100::tStatus2& status) = 0;
    virtual void acknowledgeErrors(nKvDiag100::tStatus2& status) = 0;
    virtual void enableFIFOHandler(nKvDiag100::tStatus2& status) = 0;
    virtual void disableFIFOHandler(nKvDiag100::tStatus2& status) = 0;

    virtual void clear(nKvDiag100::tStatus2& status) = 0;
    virtual void clearAndPrime(nKvDiag100::tStatus2& status) = 0;
    virtual void setRequestEnable(bool on, nKvDiag100::tStatus2& status) = 0;   // of DMA
    virtual void setDMAChannel(u32 channel, nKvDiag100::tStatus2& status) = 0;  // from the next commit on
    virtual void clearDMAChannel(nKvDiag100::tStatus2& status) = 0;

    // When a detach returns, the handler is not running and may go.
    virtual void attachFIFOHandler(iAO_FIFOHandler& handler, nKvDiag100::tStatus2& status) = 0;
    virtual void detachFIFOHandler(nKvDiag100::tStatus2& status) = 0;
    virtual void attachErrorHandler(iAOErrorHandler& handler, nKvDiag100::tStatus2& status) = 0;
    virtual void detachErrorHandler(nKvDiag100::tStatus2& status) = 0;
};

// Hears of the end of the last buffer.
class iAO_BC_TCHandler {
  public:
    virtual ~iAO_BC_TCHandler() = default;
    virtual u32 onTerminalCount() = 0;
    virtual void onTerminalCountDeferred() = 0;
};

class iAOUpdateHandler {
  public:
    virtual ~iAOUpdateHandler() = default;
    virtual u32 onUpdate() = 0;
    virtual void onUpdateDeferred() {}
};

// Three counters make a generation: UI divides the timebase into updates, UC counts the updates of a buffer,
// BC the buffers. The gate is the pause trigger.
class iAOTiming {
  public:
    virtual ~iAOTiming() = default;

    virtual void setSettings(const tAOTimingRecord& record, nKvDiag100::tStatus2& status) = 0;
    virtual void commit(nKvDiag100::tStatus2& status) = 0;
    virtual void arm(nKvDiag100::tStatus2& status) = 0;  // empties the FIFO
    virtual void start(nKvDiag100::tStatus2& status) = 0;
    virtual void stop(nKvDiag100::tStatus2& status) = 0;  // ISR-safe
    virtual void disarm(nKvDiag100::tStatus2& status) = 0;
    virtual void uncommit(nKvDiag100::tStatus2& status) = 0;

    virtual void setSoftwareGate(bool isPaused, nKvDiag100::tStatus2& status) = 0;
    virtual void softwareUpdate(nKvDiag100::tStatus2& status) = 0;
    virtual void changeUpdateInterval(u32 ticks, nKvDiag100::tStatus2& status) = 0;
    virtual u64 getTotalUpdates(nKvDiag100::tStatus2& status) = 0;  // since the arm; ISR-safe

    virtual bool isUpdatePending(nKvDiag100::tStatus2& status) = 0;
    virtual void acknowledgeUpdate(nKvDiag100::tStatus2& status) = 0;
    virtual void enableUpdateInterrupt(nKvDiag100::tStatus2& status) = 0;  // until the stop
    virtual u32 getUpdateCounterReload(nKvDiag100::tStatus2& status) = 0;
    virtual u32 readUpdateCounter(nKvDiag100::tStatus2& status) = 0;

    // When a clear or detach returns, the handler is not running and may go.
    virtual void setBufferCountHandler(iAO_BC_TCHandler& handler, nKvDiag100::tStatus2& status) = 0;
    virtual void clearBufferCountHandler(nKvDiag100::tStatus2& status) = 0;
    virtual bool isBufferCountTCActive(nKvDiag100::tStatus2& status) = 0;     // the hardware asserts it now
    virtual bool hasBufferCountTerminated(nKvDiag100::tStatus2& status) = 0;  // it was seen in this run
    virtual void attachUpdateHandler(iAOUpdateHandler& handler, nKvDiag100::tStatus2& status) = 0;
    virtual void detachUpdateHandler(nKvDiag100::tStatus2& status) = 0;

    virtual iAO_FIFO& getFIFO() = 0;

    // Routes, which the next commit programs. Source 0 is the block's own; an option is the polarity.
    virtual void setGateSelect(u32 source, nKvDiag100::tStatus2& status) = 0;
    virtual void setGateOption(u32 option, nKvDiag100::tStatus2& status) = 0;
    virtual void setStartTriggerSelect(u32 source, nKvDiag100::tStatus2& status) = 0;
    virtual void setStartTriggerOption(u32 option, nKvDiag100::tStatus2& status) = 0;
    virtual void setUpdateIntervalSelect(u32 source, nKvDiag100::tStatus2& status) = 0;
    virtual void setUpdateIntervalOption(u32 option, nKvDiag100::tStatus2& status) = 0;
    virtual void setUpdateSelect(u32 source, nKvDiag100::tStatus2& status) = 0;
    virtual void setUpdateOption(u32 option, nKvDiag100::tStatus2& status) = 0;
};

class iAOSubsystem {
  public:
    virtual ~iAOSubsystem() = default;
    virtual iAOTiming* getTiming(nKvDiag100::tStatus2& status) = 0;
    virtual iAO_DAC* getDAC(u32 channel, nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nSylP100
