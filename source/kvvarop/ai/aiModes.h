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

// What gives the signal for a step of an acquisition, such as a conversion or the start of a record. Every
// step can take it from the lines too, by the numbers in the board's topography; of the others it knows some.
enum tAISource : i32 {
    kAIOwnSource = 0,  // the step's own counter, or the start command
    kAIFromPFI0 = 1,
    kAIFromPFI1 = 2,
    kAISoftwareStart = 18,
    kAISoftwareStop = 19,
    kAISlowTimebase = 19,
    kAIFromAnalogTrigger = 30,  // of the newer boards
    kAIConstantLow = 31,
    kAIByCommand = 32,
};
enum tAIPolarity : i32 { kAIUsualPolarity = -1, kAINotInverted = 0, kAIInverted = 1 };

// A coupling of the input, where a board has a choice.
enum tAICoupling : i32 { kAICoupledDC = 0, kAICoupledAC = 1 };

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
