/*
 * Builds, at compile time, the records that describe the analog output of five board types. Two
 * constexpr functions fill in what the boards of one chip family share, and their arguments carry
 * what differs, such as resolution, FIFO size, channel count or divisor. The finished records
 * point to the shared tables for class names, options and the FPGA window. Those tables have
 * static storage, which a constexpr pointer needs, and they must be declared before the functions
 * that take their addresses.
 */
#pragma once

#include "kvvarorlp/boards/inputs.h"

// Analog output of the models that have it.
namespace nSylRLP100::nBoards {

// Both families refer to these arrays, so a second entry here would show up in each of the five
// records.
inline constexpr f64 kReferenceVolts[] = {10.0};
inline constexpr f64 kOffsetVolts[] = {0.0};

inline constexpr tAOClassNames kAOClassNames{.dac = "nSylR100::tAO_DACSupervisor",
                                             .immediateWriter = "nSylR100::tAOImmedWriterSupervisor",
                                             .timing = "nSylR100::tAOTimingSupervisor"};

inline constexpr tFPGAImage kOutputImage{"kvpelm/kvpelm05.cfg"};
// Sizes are in bytes: a block of 32 with units of 4 holds 8 units, and the half level of 0x1000 =
// 4096 equals 128 such blocks.
inline constexpr tFPGAWindow kOutputWindow{.programMode = 2,
                                           .offset = 0x240,
                                           .blockSizeInBytes = 32,
                                           .unitSizeInBytes = 4,
                                           .image = &kOutputImage,
                                           .memoryDetectImageName = kMemoryDetectImage,
                                           .halfLevelInBytes = 0x1000};

// The high-speed block times the channels; to the chip both count as timed.
inline constexpr tQRTAOOptions kQRTOptions{.sampleOptions = {},
                                           .timedUpdate0 = 1,
                                           .timedUpdate1 = 1,
                                           .updateOption = 0,
                                           .personality13 = 0,
                                           .personality6 = 0,
                                           .personality5 = 0,
                                           .fifoOption8 = 0,
                                           .fifoOption9 = 0,
                                           .personality12 = 0,
                                           .fifoOption11 = 0,
                                           .personality14 = 0};
inline constexpr tTarselAOOptions kTarselOptions{
    .updateOption = 0, .modeOptions = {}, .dacWriteOption = 0, .hasReferenceDivider = true};

// The counter limits share one bound, 1 << 24 = 16777216, which also ends the range of the start
// delay. A null window is for the board that has none. The members for the other family are not
// named here and keep their defaults.
constexpr tAOCapabilityRecord makeQRTOutput(u32 resolution, u32 fifoSize, const tFPGAWindow* window) {
    return {.resolution = resolution,
            .fifoSize = fifoSize,
            .transferGranularity = 2,
            .channelCount = 2,
            .outputWindow = window,
            .internalReferences = kReferenceVolts,
            .internalOffsets = kOffsetVolts,
            .clipsCodes = true,
            .countLimit = 1 << 24,
            .countsPerBuffer = 1 << 24,
            .startDelay = {2, 1 << 24},
            .updateDivisor = 5,
            .maximumDivisor = 1 << 24,
            .classNames = &kAOClassNames,
            .qrtOptions = &kQRTOptions,
            .isUpdateModeInBlock = true};
}
// Takes no window, since these boards have none to describe, and replaces the 24-bit bounds of the
// other family with kNoLimit. Resolution and FIFO size (0x1FFF = 8191) are fixed here because both
// callers share them.
constexpr tAOCapabilityRecord makeTarselOutput(u32 channelCount, u32 updateDivisor,
                                               bool isSinglePointCapable) {
    return {.resolution = 16,
            .fifoSize = 0x1FFF,
            .transferGranularity = 1,
            .channelCount = channelCount,
            .internalReferences = kReferenceVolts,
            .internalOffsets = kOffsetVolts,
            .clipsCodes = false,
            .countLimit = kNoLimit,
            .countsPerBuffer = kNoLimit,
            .startDelay = {2, kNoLimit},
            .updateDivisor = updateDivisor,
            .maximumDivisor = kNoLimit,
            .isSinglePointCapable = isSinglePointCapable,
            .classNames = &kAOClassNames,
            .tarselOptions = &kTarselOptions};
}
// Of the three records from makeQRTOutput, this one has the small FIFO of 0x800 = 2048 and no
// window. The next two have 0x2000000 and kOutputWindow, and differ from each other in resolution
// alone.
inline constexpr tAOCapabilityRecord kLegOutput = makeQRTOutput(16, 0x800, nullptr);
inline constexpr tAOCapabilityRecord kR745Output = makeQRTOutput(12, 0x2000000, &kOutputWindow);
inline constexpr tAOCapabilityRecord kR750Output = makeQRTOutput(16, 0x2000000, &kOutputWindow);
// Four channels with an update divisor of 80, against two channels and 5 for the record below.
inline constexpr tAOCapabilityRecord kR784Output = makeTarselOutput(4, 80, true);
inline constexpr tAOCapabilityRecord kR754Output = makeTarselOutput(2, 5, false);

}  // namespace nSylRLP100::nBoards
