#pragma once

#include <array>

#include "kvhostp/tPlatformClock.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

enum class tLines { kPort, kPFI, kTrigger };

// What a block can put on a line, by the number that the routing registers use.
enum tSignal : u32 {
    kAIRecordStart = 0,
    kAOStart = 1,
    kAOUpdate = 2,
    kAIReferenceTrigger = 3,
    kAIConversion = 4,
    kCounterOutput0 = 5,
    kCounterOutput1 = 6,
    kAIScanStart = 7,
    kFrequencyOutput = 8,
    kComparison = 9,
    k10MHzClock = 10,
    kChassisLink = 11,
    kInputClock = 12,
    kOutputClock = 13,
    kMasterTimebase = 14,  // older boards, on trigger line 7 alone
    kSharedPFI = 15,
    kStaticLevel = 16,  // each line its own
    kRoutableSignals = 17,
    kSoftwareStrobe = 17,  // no line carries it
    kNoSignal = 31         // the line is an input
};

// Codes of the source fields that are not lines.
enum tSource : u32 {
    kOwnSource = 0,
    kPFI0Source = 1,
    kPFI1Source = 2,
    kSoftwarePulse = 18,
    k100kHz = 19,
    kTrigger7Source = 27,
    k20MHz = 28,
    kComparisonEvent = 30,
    kConstantLow = 31,
    // Correlated digital I/O alone:
    kAIScanStartSource = 32,
    kAOUpdateSource = 33,
    kFrequencyOutputSource = 34
};

enum class tEvent { kRise, kFall, kPulse };

// What a block's source field selects.
struct tSelection {
    u32 source = kOwnSource;
    bool isInverted = false;
    bool isEdge = false;

    bool operator==(const tSelection&) const = default;
    bool isMetBy(u32 code, tEvent event) const {
        return code == source && event != (isInverted ? tEvent::kRise : tEvent::kFall);
    }
};

// Whoever hands what happens at the sources and lines to the blocks.
class iSourceUser {
  public:
    virtual ~iSourceUser() = default;
    virtual void onSource(u32 code, tEvent event) = 0;
    virtual void onLine(u32 line, tEvent event) = 0;  // port lines have no source code
};

// The pins of a board, the wires between them and the signals that they carry. Blocks only note what they
// emit; `settle` then lets lines and blocks follow, so that no block is called from inside itself.
class tSignals {
  public:
    tSignals(iSourceUser& user, const u64& now);

    // Pins, numbered by `getLine`.
    static u32 getLine(tLines lines, u32 line);
    void setLevel(u32 line, bool level);
    bool getPin(u32 line) const { return (pins_ >> line & 1) != 0; }
    u32 getPins(tLines lines) const;
    u64 takePulses(u32 line);
    void connect(u32 from, u32 to);

    // Steady clocks, too fast to come as pulses: by their period in nanoseconds, 0 for none.
    void setClock(u32 line, u64 period) { clockPeriods_[line] = period; }
    u64 getClock(u32 line) const;
    u64 getClockOfSource(u32 source) const;
    // The timebase of the sample clocks. With a tick of 0 it stands still.
    void setTick(u64 nanoseconds) { tick_ = nanoseconds; }
    u64 getTickTime(u32 source) const;  // 0: the source ticks by events

    // Routing.
    void carry(u32 line, u32 signal);
    void setStaticLevels(tLines lines, u32 levels);
    void setSharedPFI(u32 line);
    void setFilter(u32 line, u32 code);
    // The older boards have no code for the comparison event: while the comparator is on, it takes PFI0's.
    void setComparisonSource(u32 code) { comparisonSource_ = code; }
    u32 getComparisonSource() const { return comparisonSource_; }

    // Blocks.
    void pulse(tSignal signal) { pulses_ |= u32{1} << signal; }
    void setSignal(tSignal signal, bool level);
    void watch(tSignal signal, bool on);  // its pulses come as events, whether a line carries it or not
    bool isFollowed(tSignal signal) const { return (followed_ >> signal & 1) != 0; }
    u32 getMovingSources() const { return movingSources_; }  // mask by code: lines that blocks pulse
    bool isHigh(u32 source) const;
    bool isTrue(const tSelection& selection) const;  // of a condition without an edge

    void settle() {
        if (((pulses_ & followed_) != 0) || hasNewLevels_)
            settleLines();
        pulses_ = 0;
    }

    // Filters let a level pass when it has lasted.
    u64 getNext() const { return filterDue_; }
    void run(u64 now);

  private:
    static constexpr u32 kLines = 32;

    void settleLines();
    void followPulses();
    void followLevels();
    void updateFollowed();
    void emit(u32 line, tEvent event);
    void pass(u32 lines);  // the blocks learn the levels of these lines
    u32 computePins() const;
    u32 followWires(u32 lines) const;

    iSourceUser& user_;
    const u64& now_;
    std::array<u8, kLines> signalOf_;
    std::array<u32, kRoutableSignals> linesOf_{};  // masks
    std::array<u32, kLines> wires_{};              // from a line to a mask of lines
    std::array<u64, kLines> pulseCounts_{};
    std::array<u64, kLines> clockPeriods_{};  // that the test puts on the pins
    u64 tick_ = kTick;
    u32 outputs_ = 0;                      // lines that carry a signal
    u32 wired_ = 0;                        // lines at whose end a wire leads
    u32 watched_ = 1 << kSoftwareStrobe;   // signals
    u32 followed_ = 1 << kSoftwareStrobe;  // signals that are watched or on a line
    u32 movingSources_ = 0;                // by code
    u32 pulses_ = 0;                       // signals that have pulsed
    u32 levels_ = 0;                       // of the signals
    u32 statics_ = 0;                      // levels of static outputs, by line
    u32 external_ = 0;                     // levels that the test puts on the pins
    u32 pins_ = 0;                         // levels at the pins
    u32 seen_ = 0;                         // levels that have reached the blocks
    u32 sharedPFI_ = 0;                    // the line that kSharedPFI repeats
    u32 comparisonSource_ = kComparisonEvent;
    bool isComparisonHigh_ = false;
    bool hasNewLevels_ = false;

    std::array<u8, kLines> filters_{};
    std::array<u64, kLines> dueOf_;  // when a new level passes its filter
    u64 filterDue_ = tPlatformClock::kNever;
};

}  // namespace nSimulation
