#pragma once

#include <optional>

#include "simulation/blocks/tInterruptGroup.h"
#include "simulation/blocks/tIntervalCounter.h"
#include "simulation/blocks/tSettlingBit.h"
#include "simulation/blocks/tSignals.h"

namespace nSimulation {

// The converters behind the output timing, with the FIFO that feeds them.
class iOutputs {
  public:
    virtual ~iOutputs() = default;
    virtual bool fetch(u32 samples) = 0;          // to the waiting registers; false: there were too few
    virtual void update(u64 now) = 0;             // what waits appears
    virtual u32 getFIFOStatus() const = 0;        // its bits of status word B, the request excepted
    virtual u32 getSampleCount() const = 0;       // in the FIFO
    virtual u32 getSamplesToRequest() const = 0;  // to be taken until the FIFO asks for more
    virtual bool isRequesting() const = 0;
};

// Events of the analog output in status word B.
enum tAOEvent : u32 {
    kAORequest = 1 << 1,
    kAOUpdateEvent = 1 << 5,
    kAOBuffersDone = 1 << 7,
    kAOUnderflowEvent = 1 << 9
};

// When the analog outputs change: update interval (UI), updates of a buffer (UC), buffers (BC).
class tAOTiming {
  public:
    tAOTiming(const tModelRecord& model, tInterruptGroup& events, tSignals& signals, iOutputs& outputs);

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value, u64 now);
    void reset();
    void holdFetch(bool on) { fetchBusy_.hold(on); }

    void onSource(u32 code, tEvent event, u64 now);
    bool isWatching(u32 source) const;
    void clockByHand(u64 now);
    u32 getFIFOStatus() const { return outputs_.getFIFOStatus(); }
    void updateRequest() { events_.setLevel(kAORequest, outputs_.isRequesting()); }  // the FIFO has changed
    void run(u64 now);                                                               // the update that is due
    u64 getNext() const { return clock_.getDue(); }
    u64 getNextReport() const;
    u64 getTimeOfFetch(u32 samples) const;  // when so many more have left the FIFO

  private:
    enum tArm : u32 { kBC = 1 << 6, kUC = 1 << 8, kUI = 1 << 10, kAll = kBC | kUC | kUI };

    void command(u32 value, u64 now);
    void strobe(u32 value, u64 now);
    void start(u64 now);
    void stop();
    void updateInRun(u64 now);
    void countUpdate();
    u64 getTimeOfUpdate(u64 updatesBefore) const;
    void fetch();
    void updatePause(u64 now);
    bool isOwnClock() const { return updateSource_.source == kOwnSource; }
    u32 getClockSource() const;
    u64 getInterval(bool isLoadB) const { return isOwnClock() ? u64{isLoadB ? uiLoadB_ : uiLoadA_} + 1 : 1; }

    const bool isOlder_;
    tInterruptGroup& events_;
    tSignals& signals_;
    iOutputs& outputs_;

    // As stored.
    tSelection uiClock_, updateSource_, start_, gate_;
    u32 uiLoadA_ = 0, uiLoadB_ = 0, ucLoad_ = 0, bcLoad_ = 0;
    u32 channels_ = 1;
    bool isContinuous_ = false, isGateOn_ = false, isSoftwareGateClosed_ = false;
    bool isFetchStrobed_ = false, takesSamples_ = false;

    // Counters.
    tIntervalCounter clock_{signals_};
    u32 uc_ = 0, bc_ = 0;
    u32 tally_ = 0;  // older boards: counts the updates down from 0
    std::optional<u32> capturedUC_, capturedBC_;
    bool isLoadB_ = false, isSwitchPending_ = false;
    u32 armed_ = 0;
    bool isRunning_ = false;
    tSettlingBit fetchBusy_;
};

}  // namespace nSimulation
