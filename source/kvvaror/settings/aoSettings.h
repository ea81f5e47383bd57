/*
 * Holds the settings of the analog-output supervisors: channels, the three kinds of writer, timing
 * and the wait for the sample clock. Blocks refer to other supervisors by number, and a link that
 * is not filled in keeps kNoPrimitiveID. In each type listFields hands its members to fields() in
 * a fixed order; since it takes r by auto&, one list serves both const and writable blocks.
 */
#pragma once

#include "kvvarop/aoRefactor/aoRecords.h"
#include "kvvaror/settings/tSettingsBlock.h"

// Analog output. The record of a block goes to the primitive or writer unchanged; the rest is for the
// supervisor alone.
namespace nSylR100 {

// An element of the channel list, not a block of its own. Keeping the record and the DAC's
// identifier together means that the two cannot get out of step when channels are reordered.
struct tAO_DACChannelRecord {
    nSylP100::tAODACChannelRecord record;
    nKvRt100::tGeneralIdentifier identifier;  // of the channel's DAC

    static auto listFields(auto& r) { return fields(r.record, r.identifier); }
};

struct tAO_DACSettings : tSettingsBlock<tAO_DACSettings> {
    std::vector<tAO_DACChannelRecord> channels;  // in the task's order
    u32 auxWord = 0;                             // carried, nobody reads it

    static auto listFields(auto& r) { return fields(r.channels, r.auxWord); }
};

struct tAO_DMAWriterRecord {
    i32 isContinuous = 0;
    u32 useOnlyOnboardMemory = 0;
};

// Inherits its record, so the block itself can be passed where a tAO_DMAWriterRecord is expected.
struct tAO_DMAWriterSettings : tSettingsBlock<tAO_DMAWriterSettings>, tAO_DMAWriterRecord {
    u32 dmaChannelSupervisorID = kNoPrimitiveID;
    u32 transferCoordinatorSupervisorID = kNoPrimitiveID;
    u32 timingSupervisorID = kNoPrimitiveID;
    std::string factoryClassName;
    nKvRt100::tGeneralIdentifier identifier;

    // The inherited fields are listed one by one, ahead of the block's own. A field added to the
    // record has to be added here too, or fields() does not get it.
    static auto listFields(auto& r) {
        return fields(r.isContinuous, r.useOnlyOnboardMemory, r.dmaChannelSupervisorID,
                      r.transferCoordinatorSupervisorID, r.timingSupervisorID, r.factoryClassName,
                      r.identifier);
    }
};

struct tAOImmedWriterRecord {
    u32 stride = 0;  // bytes between values in the caller's buffer
    u32 softwareUpdate = 0;
};

// Needs the DAC supervisor besides the timing one, where the DMA writer names a DMA channel and a
// transfer coordinator.
struct tAOImmedWriterSettings : tSettingsBlock<tAOImmedWriterSettings>, tAOImmedWriterRecord {
    u32 dacSupervisorID = kNoPrimitiveID;
    u32 timingSupervisorID = kNoPrimitiveID;
    std::string factoryClassName;
    u32 noDoneEvents = 0;

    static auto listFields(auto& r) {
        return fields(r.stride, r.softwareUpdate, r.dacSupervisorID, r.timingSupervisorID, r.factoryClassName,
                      r.noDoneEvents);
    }
};

// Sizes are in bytes, not samples. The total is 64 bits wide, so a finite generation may exceed 4
// GiB, while the sizes of single refills stay within 32 bits.
struct tAOInterruptWriterRecord {
    u64 totalBytes = 0;  // of a finite generation
    u32 refillBytes = 0;
    u32 altRefillBytes = 0;
    u32 maxBytesPerInterrupt = 0;
    i32 isContinuous = 0;
    u32 useOnlyOnboardMemory = 0;
    u32 prefillBytes = 0;
    u32 adaptiveRefill = 0;
};

struct tAOInterruptWriterSettings : tSettingsBlock<tAOInterruptWriterSettings>, tAOInterruptWriterRecord {
    u32 timingSupervisorID = kNoPrimitiveID;
    u32 outputBufferSupervisorID = kNoPrimitiveID;
    std::string factoryClassName;

    static auto listFields(auto& r) {
        return fields(r.totalBytes, r.refillBytes, r.altRefillBytes, r.maxBytesPerInterrupt, r.isContinuous,
                      r.useOnlyOnboardMemory, r.prefillBytes, r.adaptiveRefill, r.timingSupervisorID,
                      r.outputBufferSupervisorID, r.factoryClassName);
    }
};

// Holds its record as a member, which listFields passes on as one item; the fields of
// tAOTimingRecord are therefore not repeated here.
struct tAORefactorTimingSettings : tSettingsBlock<tAORefactorTimingSettings> {
    nSylP100::tAOTimingRecord timingRecord;
    nKvRt100::tGeneralIdentifier identifier;  // of the AO timing engine
    u32 auxWord = 0;                          // carried, nobody reads it
    u32 noRuntimeControl = 0;                 // the rate stays while the task runs
    u32 refuseCommit = 0;

    static auto listFields(auto& r) {
        return fields(r.timingRecord, r.identifier, r.auxWord, r.noRuntimeControl, r.refuseCommit);
    }
};

// Carries no identifier of its own, only the number of the timing supervisor.
struct tAOWaitForNextSampleClockSettings : tSettingsBlock<tAOWaitForNextSampleClockSettings> {
    nSylP100::tAOWFNSCRecord wfnscRecord;
    u32 timingSupervisorID = kNoPrimitiveID;
    u32 skipWait = 0;

    static auto listFields(auto& r) { return fields(r.wfnscRecord, r.timingSupervisorID, r.skipWait); }
};

}  // namespace nSylR100
