#pragma once

#include "kvhostp/hostTypes.h"

namespace nSylP100 {

enum class tCDIOSampleMode : i32 {
    kContinuous = 0,
    kFinite = 1,
    kResident = 2,  // output: what the FIFO holds at the start repeats until the stop
    kNotSet = 3,
};

}  // namespace nSylP100
