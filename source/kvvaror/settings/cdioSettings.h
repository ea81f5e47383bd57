/*
 * Each block is a plain struct of public members with defaults and a static listFields that names
 * them for the base class. What input and output have in common sits in a template, and the struct
 * for one direction derives from it and passes itself as Block. Where the two directions list the
 * same fields, the template holds the list too; otherwise each derived struct writes its own. A
 * list's order need not be the order of declaration, so a new member has to be placed in both with
 * care.
 */
#pragma once

#include "kvvarop/cdio/tCDIOSampleMode.h"
#include "kvvarop/cdio/tCDIOTransferCondition.h"
#include "kvvaror/settings/tSettingsBlock.h"

// What the supervisors of correlated digital input (CDI) and output (CDO) are told.
namespace nSylR100 {

using nSylP100::tCDIOSampleMode;
using nSylP100::tCDIOTransferCondition;

// Block has to be the derived struct itself: setPrimitiveIdentifier in the base casts *this to
// Block& and assigns its primitiveId. For tCDIFIFOSettings that is the member inherited from here.
template <class Block>
struct tCDIOFIFOSettings : tSettingsBlock<Block> {
    tCDIOTransferCondition transferCondition = tCDIOTransferCondition::kInputNotEmpty;
    u32 fifoModeWord = 1;  // a bit of the newer boards' FIFOs; 0 where samples are written on demand
    nKvRt100::tGeneralIdentifier primitiveId;

    // auto& also binds to a const block, so one list serves reading and writing of the fields.
    static auto listFields(auto& r) { return fields(r.transferCondition, r.fifoModeWord, r.primitiveId); }
};
struct tCDIFIFOSettings : tCDIOFIFOSettings<tCDIFIFOSettings> {};
struct tCDOFIFOSettings : tCDIOFIFOSettings<tCDOFIFOSettings> {};

// Has no listFields, because the output block puts two counts in front of auxiliaryId and so
// cannot share a list with input.
template <class Block>
struct tCDIODMATapSettings : tSettingsBlock<Block> {
    nKvRt100::tGeneralIdentifier primitiveId;
    u32 dmaChannelSupervisorId = kNoPrimitiveID;
    u32 transferCoordinatorSupervisorId = kNoPrimitiveID;
    // Starts as kContinuous, while the interrupt and immediate blocks start as kNotSet.
    tCDIOSampleMode sampleMode = tCDIOSampleMode::kContinuous;
    nKvRt100::tGeneralIdentifier auxiliaryId;
};
struct tCDIDMATapSettings : tCDIODMATapSettings<tCDIDMATapSettings> {
    static auto listFields(auto& r) {
        return fields(r.primitiveId, r.dmaChannelSupervisorId, r.transferCoordinatorSupervisorId,
                      r.sampleMode, r.auxiliaryId);
    }
};
struct tCDODMATapSettings : tCDIODMATapSettings<tCDODMATapSettings> {
    i32 sampleCount = 0;
    i32 fifoRequestCount = 0;

    // The two counts are declared after the inherited members but listed between sampleMode and
    // auxiliaryId.
    static auto listFields(auto& r) {
        return fields(r.primitiveId, r.dmaChannelSupervisorId, r.transferCoordinatorSupervisorId,
                      r.sampleMode, r.sampleCount, r.fifoRequestCount, r.auxiliaryId);
    }
};

// As with the DMA taps, the list is left to the derived structs: output adds initialFill before
// primitiveId.
template <class Block>
struct tCDIOInterruptTapSettings : tSettingsBlock<Block> {
    u32 bufferSupervisorId = kNoPrimitiveID;
    u32 fifoSupervisorId = kNoPrimitiveID;
    u32 samplesPerInterrupt = 0;  // at most
    tCDIOSampleMode sampleMode = tCDIOSampleMode::kNotSet;
    u32 samplesPerTransfer = 0;
    u32 totalSamples = 0;
    nKvRt100::tGeneralIdentifier primitiveId;
};
struct tCDIInterruptTapSettings : tCDIOInterruptTapSettings<tCDIInterruptTapSettings> {
    static auto listFields(auto& r) {
        return fields(r.bufferSupervisorId, r.fifoSupervisorId, r.samplesPerInterrupt, r.sampleMode,
                      r.samplesPerTransfer, r.totalSamples, r.primitiveId);
    }
};
struct tCDOInterruptTapSettings : tCDIOInterruptTapSettings<tCDOInterruptTapSettings> {
    u32 initialFill = 0;  // samples written at arm

    static auto listFields(auto& r) {
        return fields(r.bufferSupervisorId, r.fifoSupervisorId, r.samplesPerInterrupt, r.sampleMode,
                      r.samplesPerTransfer, r.totalSamples, r.initialFill, r.primitiveId);
    }
};

// Input and output share no template here, since they differ from the fifth listed field on, and
// only input has a samplePeriod.
struct tCDIImmediateTapSettings : tSettingsBlock<tCDIImmediateTapSettings> {
    u32 fifoSupervisorId = kNoPrimitiveID;  // read by nobody, like the next, but part of stored tasks
    u32 fifoSize = 0;
    tCDIOSampleMode sampleMode = tCDIOSampleMode::kNotSet;
    u32 totalSamples = 0;
    u32 keepNewest = 0;
    u32 warnOnLeftovers = 0;
    tHostTimeAbsolute samplePeriod;  // of software-timed reads, in seconds
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) {
        return fields(r.fifoSupervisorId, r.fifoSize, r.sampleMode, r.totalSamples, r.keepNewest,
                      r.warnOnLeftovers, r.samplePeriod, r.primitiveId);
    }
};

struct tCDOImmediateTapSettings : tSettingsBlock<tCDOImmediateTapSettings> {
    u32 fifoSupervisorId = kNoPrimitiveID;  // read by nobody, like the next, but part of stored tasks
    u32 fifoSize = 0;
    tCDIOSampleMode sampleMode = tCDIOSampleMode::kNotSet;
    u32 totalSamples = 0;
    // Keeps the fifth place in the list, where the input block has keepNewest. Without it
    // writeAndWait and primitiveId would move up by one.
    u32 spare = 0;
    u32 writeAndWait = 0;  // one sample at a time
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) {
        return fields(r.fifoSupervisorId, r.fifoSize, r.sampleMode, r.totalSamples, r.spare, r.writeAndWait,
                      r.primitiveId);
    }
};

}  // namespace nSylR100
