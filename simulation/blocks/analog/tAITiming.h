#pragma once

#include "simulation/blocks/tInterruptGroup.h"
#include "simulation/blocks/tIntervalCounter.h"
#include "simulation/blocks/tSignals.h"

namespace nSimulation {

// The converters of a board with their scan list, as the timing drives them.
class iConverter {
  public:
    virtual ~iConverter() = default;
    virtual void sample(u64 now) = 0;        // takes all entries of the list at this instant
    virtual void store() = 0;                // what was taken enters the FIFO
    virtual u32 getSampleCount() const = 0;  // of one conversion
};

// Events of the analog input in status word A.
enum tAIEvent : u32 {
    kAIScanEnd = 1 << 4,
    kAIScanStartEvent = 1 << 5,
    kAIRecordEnd = 1 << 6,
    kAIOverflowEvent = 1 << 10,  // older boards
    kAIOverrunEvent = 1 << 11,
    kAIRequest = 1 << 17  // older boards; no status bit shows it
};

// When the analog inputs convert: record, scans, reference trigger, pause.
class tAITiming {
  public:
    tAITiming(u32 conversionTicks, tInterruptGroup& events, tSignals& signals, iConverter& converter);

    // Registers, by the newer boards' offsets.
    bool write(u32 key, u32 value, u64 now);
    void reset();
    void startByHand(u64 now);  // a store to the start register
    void scanByHand(u64 now);
    void clockByHand(u64 now);  // a test's own tick of the sample clock
    void convertAtOnce(u64 now);
    bool isConverting() const { return conversionEnd_ != tPlatformClock::kNever; }

    bool isWatching(u32 source) const;  // an event or level of this source could decide something
    void onSource(u32 code, tEvent event, u64 now);
    void run(u64 now);  // one thing that is due
    u64 getNext() const { return std::min(conversionEnd_, clock_.getDue()); }

    // The next time at which something shows that nobody looks for: never later than it happens.
    u64 getNextReport() const;
    u64 getTimeOfSamples(u64 count) const;  // when so many more have entered the FIFO

  private:
    enum class tRecord { kIdle, kArmed, kRunning };
    enum class tPhase { kBeforeReference, kAwaitingReference, kLast };

    void command(u32 value, u64 now);
    void stop();
    void startIfTrue(u64 now);
    void startRecord(u64 now);
    void startClock(u64 now);
    void onClock(u64 now);
    void scan(u64 now);
    void countScan(u64 now);
    void passReference(u64 now);
    void endRecord(u64 now);
    void convert(u64 now);
    void endConversion(u64 now);
    void updatePause(u64 now);
    u64 getConversionCount() const { return hasSeveralConversions_ ? u64{divisor_} + 1 : 1; }
    u64 getScanEnd() const {
        return conversionEnd_ + (std::max<u64>(conversionsLeft_, 1) - 1) * conversionTime_;
    }
    u32 getClockSource() const;
    u64 getInterval() const { return isOwnClock() ? u64{siLoadB_} + 1 : 1; }  // in ticks
    bool isOwnClock() const { return scanStart_.source == kOwnSource; }

    const u64 conversionTime_;
    tInterruptGroup& events_;
    tSignals& signals_;
    iConverter& converter_;

    // As stored.
    tSelection scanStart_, recordStart_, reference_, pause_, siClock_{kOwnSource};
    u32 siLoadA_ = 0, siLoadB_ = 0;
    u32 scLoadA_ = 0, scLoadB_ = 0;
    u32 divisorLoad_ = 0;
    bool isOnce_ = false;
    bool isContinuous_ = false;
    bool hasSeveralConversions_ = false;
    bool hasReference_ = false;
    bool startsWithLoadA_ = false;  // at every record, not only after a load
    bool isHighDuringScan_ = false;

    // Counters.
    tIntervalCounter clock_{signals_};
    bool isSILoaded_ = false;
    bool isSCLoaded_ = false;
    u32 divisor_ = 0;
    u64 scansLeft_ = 1;  // in this phase
    tRecord record_ = tRecord::kIdle;
    tPhase phase_ = tPhase::kLast;
    u64 conversionEnd_ = tPlatformClock::kNever;
    u64 conversionsLeft_ = 0;  // in this scan; 0: a conversion by hand
};

}  // namespace nSimulation
