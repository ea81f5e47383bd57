#pragma once

#include <vector>

#include "kvbrokerp/externalFields.h"
#include "kvvarop/tClockWaitMode.h"

// The analog-output records that settings blocks carry and the primitives copy.
namespace nSylP100 {

// What a DAC takes as its reference or offset.
enum tDACSource : i32 {
    kDACSource10V,
    kDACSource5V,
    kDACSourceExternal,
    kDACSourceAPFI0,
    kDACSourceAPFI1,
    kDACSource2V,
    kDACSource1V,
    kDACSourceGround,
    kDACSourceAO0,
    kDACSourceAO1,
    kDACSourceAO2,
    kDACSourceAO3,
};

// When a DAC takes its next value.
enum tDACUpdateMode : i32 { kDACUpdateAtOnce, kDACUpdateFromFIFO, kDACUpdateByClock };

enum tDACPolarity : i32 { kDACUnipolar = 0, kDACBipolar = 1 };

enum tAOStopMode : i32 { kAOEndsWithLastBuffer = 0, kAORunsOn = 1 };

// When the FIFO asks for samples.
enum tAORequestCondition : i32 {
    kAORequestWhenEmpty = 0,
    kAORequestBelowHalf = 1,
    kAORequestUnlessFull = 2,
    kAORequestBelowHalfUntilFull = 3,
};

struct tAODACChannelRecord {
    u32 channel = 0;
    tDACUpdateMode updateMode = kDACUpdateAtOnce;
    tDACPolarity polarity = kDACBipolar;
    i32 reserved = 0;
    tDACSource referenceSource = kDACSource10V;
    tDACSource offsetSource = kDACSourceGround;

    static auto listFields(auto& r) {
        return nKvBroker100::fields(r.channel, r.updateMode, r.polarity, r.reserved, r.referenceSource,
                                    r.offsetSource);
    }
};

struct tAOTimingRecord {
    u32 updateInterval = 0;  // timebase ticks
    u32 firstBufferUpdates = 0;
    u32 laterBufferUpdates = 0;  // 0: every buffer is as long as the first
    u32 buffers = 0;
    tAOStopMode stopMode = kAOEndsWithLastBuffer;
    i32 startEdge = 1;
    i32 startSynchronous = 1;
    i32 startOption = 0;
    i32 triggerOnce = 1;
    i32 startDelayOption = 0;
    u32 startDelay = 2;  // timebase ticks
    i32 stopOption1 = 0;
    i32 stopOption2 = 0;
    i32 stopOption3 = 0;
    u32 takesSamplesFromFIFO = 1;  // 0: software writes the codes to the DACs
    tAORequestCondition requestCondition = kAORequestWhenEmpty;
    u32 regeneratesFromFIFO = 0;
    std::vector<u32> channels;  // in the order of output
    u32 waitsForPendingWrites = 1;
    u32 padsOddScans = 0;
    u32 hasOwnMemoryWindow = 0;  // the sizes below count, not the board's
    u32 memoryWindow = 0;        // bytes
    u64 totalBytes = 0;
    u32 halfWindow = 0;  // bytes

    static auto listFields(auto& r) {
        return nKvBroker100::fields(
            r.updateInterval, r.firstBufferUpdates, r.laterBufferUpdates, r.buffers, r.stopMode, r.startEdge,
            r.startSynchronous, r.startOption, r.triggerOnce, r.startDelayOption, r.startDelay, r.stopOption1,
            r.stopOption2, r.stopOption3, r.takesSamplesFromFIFO, r.requestCondition, r.regeneratesFromFIFO,
            r.channels, r.waitsForPendingWrites, r.padsOddScans, r.hasOwnMemoryWindow, r.memoryWindow,
            r.totalBytes, r.halfWindow);
    }
};

// How a single-point output task waits for its next sample clock. The time-out does not travel here.
struct tAOWFNSCRecord {
    u32 exemptWaits = 100;
    u32 lateIsWarning = 0;
    tClockWaitMode pollingMode = tClockWaitMode::kPoll;

    static auto listFields(auto& r) {
        return nKvBroker100::fields(r.exemptWaits, r.lateIsWarning, r.pollingMode);
    }
};

}  // namespace nSylP100
