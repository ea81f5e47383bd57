#pragma once

#include <memory>

#include "acquisition/tSimulatedDevice.h"
#include "kvtaskp/attributeNames.h"
#include "stress/tJournal.h"
#include "stress/tSurroundings.h"
#include "support/tRandom.h"
#include "support/times.h"

namespace nStress {

using namespace nKvAttributes;
using nKvDiag100::tStatus2;
using nSimulation::tLines;

inline constexpr u32 kRealClock = 0;  // in place of the time that an access takes

// Who has which PFI line. An isolated board has no clocked lines, and reads its static one there.
enum tPFI : u32 {
    kInputStartPFI = 0,
    kLineClockPFI = 1,
    kInputClockPFI = 2,
    kInputReferencePFI = 3,
    kInputPausePFI = 4,
    kOutputPFI = 5,
    kStaticOutputPFI = 8,  // three lines
    kStaticInputPFI = 11,
    kChangingPFI = 12,  // two lines
};

// Some neighbouring lines of a port.
struct tLineGroup {
    u32 first, count;

    u32 getMask() const { return ((1u << count) - 1) << first; }
    std::string getName(u32 port) const { return join("port", port, "/line", first, ':', first + count - 1); }
};

// One run of each user, side by side. The users enter what they have drawn, before any of them begins.
struct tRound {
    struct tClock {
        const char* name;
        f64 rate;
    };

    f64 duration = 0;     // nanoseconds, about
    f64 latency = 0;      // of the interrupts
    f64 stall = 0;        // for which DMA stands still, once
    f64 accessRate = 0;   // of all interrupt handlers, in a second
    f64 longestTurn = 0;  // accesses, when each handler has most to do
    u32 dmaChannels = 0;  // that somebody holds or wants
    bool needsInputsForTemperature = false, holdsInputs = false, hasInputFault = false;
    std::vector<tClock> clocks;  // that clocked lines may borrow
    f64 lineClockRate = 0;       // at their own pin, which ticks while somebody holds it
    std::weak_ptr<tSurroundings> lineClock;
};

// What the users of one board have in common.
struct tScene {
    bool isRealTime() const { return accessTime == kRealClock; }
    bool isOlder() const { return descriptor.qrtRecord != nullptr; }
    bool isIsolated() const { return descriptor.dioRecord->hasFixedDirections(); }

    // Nanoseconds for which a handler may have to wait, while the bus is not overloaded.
    f64 getDelay() const {
        constexpr f64 kLongestSequence = 200;  // accesses that keep the interrupts out
        return (round.latency + limits.interruptDelay + getBusTime(round.longestTurn + kLongestSequence)) /
               (1 - std::min(getLoad(), kMostLoad));
    }
    // Whether interrupts surely serve a FIFO before so many samples have passed.
    bool keepsUp(f64 rate, f64 samples) const {
        return isPunctual() && rate * getDelay() < samples * kSecond;
    }
    bool isPunctual() const { return !isRealTime() && getLoad() < kMostLoad; }
    f64 getLoad() const {
        constexpr f64 kForeignTurn = 10, kLeastForeignInterval = 20 * kMicrosecond;
        const f64 foreignRate = limits.foreignInterval != 0 ? kForeignTurn / kLeastForeignInterval : 0;
        return (round.accessRate / kSecond + foreignRate) * getMeanAccessTime();
    }
    // Of the times that a board draws, most are short: the mean is an eighth of the limit, and a long row of
    // accesses keeps near it.
    f64 getMeanAccessTime() const { return accessTime + limits.accessTime / 8.0; }
    f64 getBusTime(f64 accesses) const {
        return accesses * getMeanAccessTime() + 2 * std::sqrt(accesses) * limits.accessTime;
    }

    static constexpr f64 kMostLoad = 0.5;

    // Nanoseconds for which samples may wait for DMA, at so many bytes in a second. It is out for a while now
    // and then, and catches up in bursts of half the limit on the average; a second if it can't.
    f64 getDMADelay(f64 bytesPerSecond) const {
        if (limits.burstBytes == 0)
            return static_cast<f64>(std::max(limits.burstPause, limits.outage));
        const f64 meanPause = limits.burstPause / 8.0 + limits.outage / 800.0;
        const f64 load = bytesPerSecond * meanPause / kSecond / (limits.burstBytes / 2.0);
        return load < kMostLoad ? (3.0 * limits.outage + 20.0 * limits.burstPause) / (1 - load) : kSecond;
    }

    // Until what a call has stored last has reached the board.
    void awaitStores() const {
        if (limits.storeDelay != 0)
            sleepFor(static_cast<f64>(limits.storeDelay));
    }

    const u32 accessTime;  // nanoseconds for each register
    const nKvHostSim::tImperfections limits;
    tJournal& journal;
    const nSylRLP100::tBoardDescriptor& descriptor;
    nAcquisition::tSimulatedDevice& device;
    nSimulation::tBoard& board;
    bool sharesHost = false;  // with another board, whose interrupts may leave it no time
    tRound round = {};
    // In this round the board is removed or reset, and that has begun.
    std::atomic<bool> isUpset = false;
    std::atomic<bool> hasStallBegun = false;
};

}  // namespace nStress
