#pragma once

#include "kvhostp/iBus.h"
#include "kvvarop/cdio/tCDIOInterrupt.h"
#include "kvvarop/cdio/tCDIOTransferCondition.h"
#include "kvvarop/tSingleActionOnceSignallableThread.h"
#include "kvvarorlp/boards/boardDescriptor.h"

// The two FIFOs of correlated digital I/O, without their registers: tCDIOFIFO.h adds those.
namespace nSylP100 {

// What the FIFOs of input and output have in common.
class tCDIOFIFOObservable {
  public:
    static constexpr u32 kNoChannel = 0xFFFFFFFF;

    struct tSettings {
        tCDIOTransferCondition transferCondition = tCDIOTransferCondition::kNone;
        u32 modeOption = 1;
    };
    struct tFlags {
        bool isEmpty = false, isFull = false, isTransferRequested = false, isOverrun = false;
        bool hasBufferError = false;  // overflow or underflow
    };

    virtual ~tCDIOFIFOObservable() = default;

    virtual void commit(nKvDiag100::tStatus2& status);
    virtual void arm(nKvDiag100::tStatus2& status);
    virtual void disarm(nKvDiag100::tStatus2& status);
    virtual void uncommit(nKvDiag100::tStatus2& status);

    // Chooses the DMA channel that serves the FIFO; kNoChannel ends that.
    virtual void routeDmaRequest(u32 channel, nKvDiag100::tStatus2& status) = 0;
    void applyTransferCondition(nKvDiag100::tStatus2& status);

    // ISR-safe. `clear` also clears the error latches.
    virtual tFlags readFlags(nKvDiag100::tStatus2& status) = 0;
    virtual void start(nKvDiag100::tStatus2& status) = 0;
    virtual void stop(nKvDiag100::tStatus2& status) = 0;
    virtual void clear(nKvDiag100::tStatus2& status) = 0;
    // Has the FIFO request a transfer for each sample, until the next applyTransferCondition.
    virtual void requestSingleSamples(nKvDiag100::tStatus2& status) = 0;
    // When the FIFO requests a transfer, it holds at least so many samples, or has room for so many.
    u32 getRequestSize() const { return requestsHalf() ? (getDepth() + 1) / 2 : 1; }

    u32 getDepth() const { return record_.fifoSize; }
    u32 getBytesPerSample() const { return record_.sampleSizeInBytes; }
    virtual iBus* getBus() const = 0;

    tSettings settings;  // in force from the next commit
    tCDIOInterrupt request, bufferError, overrun;

  protected:
    struct tDirection {
        tCDIOInterruptKind request, bufferError, overrun;
        tCDIOTransferCondition singleSampleCondition;
    };

    tCDIOFIFOObservable(const nSylRLP100::tCDIORecord& record, iCDIODispatcher& dispatcher,
                        const tDirection& direction, nKvDiag100::tStatus2& status);

    virtual bool requestsHalf() const = 0;
    virtual void writeRequestsHalf(bool on, nKvDiag100::tStatus2& status) = 0;
    virtual void applyFIFOResidentMode(nKvDiag100::tStatus2&) {}
    virtual void applyModeOption(u32 option, nKvDiag100::tStatus2& status) = 0;

  private:
    const nSylRLP100::tCDIORecord& record_;
    const tCDIOTransferCondition singleSampleCondition_;
};

class tBaseCDIFIFO : public tCDIOFIFOObservable {
  public:
    // ISR-safe. Reads whole samples, which the caller knows to be there.
    virtual u32 read(u8* target, u32 bytes, nKvDiag100::tStatus2& status) = 0;

  protected:
    tBaseCDIFIFO(const nSylRLP100::tCDIORecord& record, iCDIODispatcher& dispatcher,
                 nKvDiag100::tStatus2& status);
};

// A worker thread finds the end of a finite output. It lives from commit to uncommit, and once after each arm
// it can be asked to watch the FIFO until that is empty.
class tBaseCDOFIFO : public tCDIOFIFOObservable {
  public:
    class iCDOFIFOEmptyPolledObserver {
      public:
        virtual ~iCDOFIFOEmptyPolledObserver() = default;
        virtual void onEmpty(nKvDiag100::tStatus2& status) = 0;  // called on the worker thread
    };

    void commit(nKvDiag100::tStatus2& status) override;
    void arm(nKvDiag100::tStatus2& status) override;
    void disarm(nKvDiag100::tStatus2& status) override;
    void uncommit(nKvDiag100::tStatus2& status) override;

    // ISR-safe. Writes whole samples, for which the caller knows there is room.
    virtual u32 write(const u8* source, u32 bytes, nKvDiag100::tStatus2& status) = 0;
    virtual void strobe(nKvDiag100::tStatus2& status) = 0;  // the next sample goes out without a clock
    virtual void acknowledgeUnderflow(nKvDiag100::tStatus2& status) = 0;

    void addEmptyPolledObserver(iCDOFIFOEmptyPolledObserver& observer, nKvDiag100::tStatus2& status);
    void removeEmptyPolledObserver(iCDOFIFOEmptyPolledObserver& observer);  // waits for a call under way
    void signalEmptyPoll(nKvDiag100::tStatus2& status) { worker_.trigger(status); }
    void cancelEmptyPoll(nKvDiag100::tStatus2& status) { worker_.requestStop(status); }

    bool isResident = false;  // from the next commit the FIFO's content repeats
    tCDIOInterrupt empty;     // its observer enables it, when the FIFO has been filled

  protected:
    tBaseCDOFIFO(const nSylRLP100::tCDIORecord& record, iCDIODispatcher& dispatcher,
                 nKvDiag100::tStatus2& status);

  private:
    class tEmptyPoll final : public tSingleActionOnceSignallableThread {
      public:
        tEmptyPoll(tBaseCDOFIFO& fifo, nKvDiag100::tStatus2& status)
            : tSingleActionOnceSignallableThread(status), fifo_(fifo) {}

      private:
        u32 action(nKvDiag100::tStatus2& status) override;

        tBaseCDOFIFO& fifo_;
    };

    tObserverList<iCDOFIFOEmptyPolledObserver> emptyPolledObservers_;
    tSyncPointer observersLock_;
    tEmptyPoll worker_;
    bool hasWorker_ = false;
};

}  // namespace nSylP100
