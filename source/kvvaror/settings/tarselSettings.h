#pragma once

#include "kvvaror/settings/tSettingsBlock.h"

// Function blocks that only the newer boards have.
namespace nSylR100 {

struct tTarselFREQOUTPrimitiveSettings
    : tSettingsBlock<tTarselFREQOUTPrimitiveSettings, tBasePart::kFirst, tEntryCheck::kNone> {
    nKvRt100::tGeneralIdentifier primitiveId;
    u32 clockSelectFlag = 0;  // 0 the fast timebase, 1 the slow one
    u16 divider = 1;

    static auto listFields(auto& r) { return fields(r.primitiveId, r.clockSelectFlag, r.divider); }
};

struct tChangeDetectionSettings
    : tSettingsBlock<tChangeDetectionSettings, tBasePart::kLast, tEntryCheck::kNone> {
    u32 digitalInputSupervisorID = kNoPrimitiveID;
    u32 dmaTapSupervisorID = kNoPrimitiveID;
    u32 schedulerActionID = kNoPrimitiveID;
    nKvRt100::tGeneralIdentifier primitiveId;
    u32 risingLines = 0;
    u32 fallingLines = 0;
    u32 changeDetectionMode = 0;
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
    u32 filter = 0;     // 0 none, 1 small, 2 medium, 3 large
    u32 lineGroup = 0;  // a tTarselLineFilterPrimitive::tLineGroup

    static auto listFields(auto& r) { return fields(r.lineGroup, r.line, r.filter); }
};

struct tTarselLineFilterSettings : tSettingsBlock<tTarselLineFilterSettings, tBasePart::kFirst> {
    nKvRt100::tGeneralIdentifier primitiveId;
    std::vector<lineFilterEntry> lineFilters;  // deserialised entries are appended to these

    static auto listFields(auto& r) { return fields(r.primitiveId, appended(r.lineFilters)); }
};

}  // namespace nSylR100
