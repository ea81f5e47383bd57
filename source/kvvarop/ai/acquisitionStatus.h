#pragma once

#include "kvhostp/hostTypes.h"

// What an acquisition and its readers report.
namespace nSylP100 {

enum : i32 {
    kStatusFIFOOverflow = -200010,
    kStatusConverterOverrun = -200019,  // a conversion was asked for while another was under way
    kStatusSamplesRefused = -200222,    // by the destination of an interrupt tap
    kStatusRunHasEnded = -200278,       // nothing is left to read
    kStatusTooMuchAtOnce = -200322,     // one interrupt brings samples without end
    kStatusTimeout = -200474,
    kStatusOverwritten = -200714,  // a reader is slower than the sample clock
    kStatusLate = -209800,         // a reader has missed a scan
    kWarningLate = 209800,
    kStatusClockMissed = -209802,  // a sample clock came before somebody waited for it
    kWarningClockMissed = 209802,
    kWarningStoppedEarly = 200010,  // a finite record was cut off
};

}  // namespace nSylP100
