#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"

// Look-ups in the records of a board. Ranges are compared by value.
namespace nSylRLP100 {

// The codes that set this range in the front end. A range that the front end lacks gives kStatusInconsistent,
// and null gives kStatusRangeMissing; both leave the codes alone.
void findRangeCodes(const tAIFrontEndCaps& frontEnd, const tScaledRange* range, u16& gainCode, u16& auxCode,
                    nKvDiag100::tStatus2& status);

// The front end's own record of the range. When there is none, the status is as above, and the answer is
// &kNoRange.
const tScaledRange* findSupportedRange(const tAIFrontEndCaps& frontEnd, const tScaledRange* range,
                                       nKvDiag100::tStatus2& status);

// An analog input by name, whatever its letter case. Null without an error when there is none.
const tPhysicalChannelEntry* findPhysicalChannelRecord(const tPhysicalChannelDescriptor& channels,
                                                       std::u16string_view name,
                                                       const nKvDiag100::tStatus2& status);

// Null for a terminal that is not on the connector.
const tPinRecord* findPinRecord(std::span<const tPinRecord> pins, i32 terminal);

// The coefficients accepted for an input range, for an output mode. Null without an error when there are
// none; a board without calibration ranges gives kStatusObjectMissing.
const tCalRanges::tRangeEntry* findCalRangeEntry(const tCalRanges* ranges, const tScaledRange* range,
                                                 nKvDiag100::tStatus2& status);
const tCalRanges::tModeEntry* findCalRangeEntryById(const tCalRanges* ranges, i32 id,
                                                    nKvDiag100::tStatus2& status);

}  // namespace nSylRLP100
