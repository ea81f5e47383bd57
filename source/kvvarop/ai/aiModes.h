#pragma once

#include "kvhostp/hostTypes.h"

// What an analog-input task may ask of its primitives. Experts choose these values, and settings blocks carry
// them.
namespace nSylP100 {

enum class tAITimingMode : i32 {
    kNoTiming = 0,
    kOnDemand = 1,        // each start converts once
    kTriggeredScans = 2,  // each start takes a scan
    kSampleClocked = 3,   // a clock takes the scans, a counter ends the record
};

enum class tAIAcquisitionKind : i32 { kContinuous = 1, kFinite = 2 };

// At which event the engine or a tap wakes the task's timed loop.
enum class tTimedLoopKind : u32 { kNone = 0, kAtSampleStart = 1, kAtSampleEnd = 2 };

// How the samples leave the FIFO.
enum class tAIFIFOMode : u32 { kByReading = 0, kByInterrupt = 1, kByDMA = 2 };

// At which level the FIFO asks for its samples to be taken.
enum class tAIFIFOCondition : i32 {
    kUnknown = -1,  // after an error
    kNotEmpty = 0,
    kHalfFull = 1,
    kFull = 2,
    kHeld = 3,    // only at the end of the record, which the board's memory keeps till then
    kCustom = 4,  // at a level of the task's own
};

// From which level on a reader by interrupts takes samples.
enum class tAIFIFOThreshold : i32 { kNone = 0, kHalf = 1, kWhole = 2 };

// What a reader without a buffer does while the scans that it wants have not come. The single-point DMA tap
// knows no kNone.
enum class tWaiterMode : u32 {
    kNone = 0,      // looks once
    kPoll = 1,      // looks all the time
    kBlocking = 2,  // sleeps until an interrupt
    kYield = 3,     // lets other threads run between two looks
};

}  // namespace nSylP100
