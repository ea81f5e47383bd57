#pragma once

#include "kvvarop/tarsel/tarselModes.h"
#include "kvvaror/settings/tSettingsBlock.h"

// Function blocks that only the newer boards have.
namespace nSylR100 {

struct tTarselFREQOUTPrimitiveSettings
    : tSettingsBlock<tTarselFREQOUTPrimitiveSettings, tBasePart::kFirst, tEntryCheck::kNone> {
    nKvRt100::tGeneralIdentifier primitiveId;
    nSylP100::tFrequencyTimebase clockSelectFlag = nSylP100::kFastFrequencyTimebase;
    u16 divider = 1;

    static auto listFields(auto& r) { return fields(r.primitiveId, r.clockSelectFlag, r.divider); }
};

// Whether the samples taken at the changes can be read, or the changes only wake the task's timed loop.
enum class tChangeDetectionMode : u32 { kStream = 0, kTimedLoop = 1 };

struct tChangeDetectionSettings
    : tSettingsBlock<tChangeDetectionSettings, tBasePart::kLast, tEntryCheck::kNone> {
    u32 digitalInputSupervisorID = kNoPrimitiveID;
    u32 dmaTapSupervisorID = kNoPrimitiveID;
    u32 schedulerActionID = kNoPrimitiveID;
    nKvRt100::tGeneralIdentifier primitiveId;
    u32 risingLines = 0;
    u32 fallingLines = 0;
    tChangeDetectionMode changeDetectionMode = tChangeDetectionMode::kStream;
    u32 sampleWidth = 0;  // bytes
    u32 spare = 0;        // the primitive keeps this and the next without using them
    u64 spareValue = 0;

    static auto listFields(auto& r) {
        return fields(r.digitalInputSupervisorID, r.dmaTapSupervisorID, r.schedulerActionID, r.primitiveId,
                      r.risingLines, r.fallingLines, r.changeDetectionMode, r.sampleWidth, r.spare,
                      r.spareValue);
    }
};

struct lineFilterEntry {
    u32 line = 0;
    nSylP100::tLineFilter filter = nSylP100::kNoFilter;
    nSylP100::tFilteredLines lineGroup = nSylP100::kFilteredPFI;

    static auto listFields(auto& r) { return fields(r.lineGroup, r.line, r.filter); }
};

struct tTarselLineFilterSettings : tSettingsBlock<tTarselLineFilterSettings, tBasePart::kFirst> {
    nKvRt100::tGeneralIdentifier primitiveId;
    std::vector<lineFilterEntry> lineFilters;  // deserialised entries are appended to these

    static auto listFields(auto& r) { return fields(r.primitiveId, appended(r.lineFilters)); }
};

}  // namespace nSylR100
