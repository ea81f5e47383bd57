#pragma once

#include "kvhostp/hostTypes.h"

// What a task may ask of the frequency output and the line filters that only the newer boards have.
namespace nSylP100 {

enum tFrequencyTimebase : u32 { kFastFrequencyTimebase = 0, kSlowFrequencyTimebase = 1 };

// How long a pulse must last to pass a line's filter.
enum tLineFilter : u32 { kNoFilter = 0, kSmallFilter = 1, kMediumFilter = 2, kLargeFilter = 3 };

// The kinds of lines that have filters; each counts its lines from 0.
enum tFilteredLines : u32 { kFilteredPFI = 0, kFilteredTriggers = 1 };

}  // namespace nSylP100
