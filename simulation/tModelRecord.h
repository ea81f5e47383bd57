#pragma once

#include "kvhostp/hostTypes.h"

namespace nSimulation {

enum class tModel { kR740, kR741, kR745, kR750, kR752, kR753, kR762, kR763, kR773, kR784, kR754 };

constexpr u64 kTick = 50;  // nanoseconds: 20 MHz

struct tModelRecord {
    tModel model;
    u32 inputs, inputBits, conversionTicks, inputFIFOWords;
    u32 outputs;
    u32 portLines;
    bool isIsolated;  // fixed lines: PFI0 to PFI5 in, PFI6 to PFI9 out
};

const tModelRecord* findModel(tModel model);  // null: no such board yet

}  // namespace nSimulation
