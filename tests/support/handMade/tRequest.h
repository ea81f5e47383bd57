#pragma once

#include <optional>

#include "kvvarorlp/values/scaledNumber.h"

namespace nAcquisition {

// By DMA or by interrupts the samples of a clock come into a buffer. On demand each read starts the scans
// that it takes.
enum class tTransfer { kDMA, kInterrupt, kOnDemand };

// A digital line of the board and what is active on it: the rising edge and the low level, or the others.
struct tTrigger {
    u32 pfi = 0;
    bool isInverted = false;
};

// What somebody wants of a board's analog inputs.
struct tRequest {
    u32 channels = 1;  // ai0 and those that follow it
    nSylRLP100::tScaledRange range = nSylRLP100::k10V;
    f64 rate = 1000;      // scans per second
    u32 scans = 1000;     // 0: until it is stopped
    u32 bufferScans = 0;  // that can wait for a reader; 0: a whole short record, or what comes in a second
    tTransfer transfer = tTransfer::kDMA;
    std::optional<tTrigger> sampleClock = {};  // one scan for each edge, `rate` is about how many come
    std::optional<tTrigger> startTrigger = {};
    std::optional<tTrigger> referenceTrigger = {};  // the record is the scans around this edge...
    u32 preTriggerScans = 0;                        // ...so many of them before it
    bool staysOnBoard = false;                      // ...and DMA fetches it from the FPGA when it is whole
    std::optional<tTrigger> pauseTrigger = {};      // no scans while this level lasts
};

}  // namespace nAcquisition
