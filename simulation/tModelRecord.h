#pragma once

#include "kvhostp/hostTypes.h"

namespace nSimulation {

enum class tModel { kR740, kR741, kR745, kR750, kR752, kR753, kR762, kR763, kR773, kR784, kR754 };

constexpr u64 kTick = 50;  // nanoseconds: 20 MHz

// Models that are built alike.
enum class tVariant {
    kLegacy,          // " leg": FIFOs beside the timing chip
    kLegacyWithFPGA,  // " lpl"
    kWithFPGA,        // "pell"
    kWithoutFPGA,     // "  np"
    kTarsel,
    kIsolatedTarsel  // fixed lines: PFI0 to PFI5 in, PFI6 to PFI9 out
};

struct tModelRecord {
    tModel model;
    tVariant variant;
    u32 inputs, inputBits, conversionTicks;
    u32 lag;  // scans that are converted before a sample reaches the FIFO
    u32 inputFIFOWords;
    u32 outputs, outputBits, outputFIFOSamples;
    u32 portLines, digitalFIFOSamples;
    u32 triggerBits;  // of a threshold; 0: no comparator

    bool isOlder() const { return variant < tVariant::kTarsel; }
    bool isLegacy() const { return variant <= tVariant::kLegacyWithFPGA; }
    bool hasFPGA() const { return variant == tVariant::kLegacyWithFPGA || variant == tVariant::kWithFPGA; }
};

const tModelRecord& getModel(tModel model);

}  // namespace nSimulation
