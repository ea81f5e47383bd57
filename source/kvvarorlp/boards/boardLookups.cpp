/*
 * Searches a board's tables and hands back pointers into them, or codes copied out of them. The
 * look-ups that take a modifiable status first run a guard, which reports a null argument and also
 * stops the search when the status already holds an error. The searches are linear and take the
 * first match, except the one for pins, which needs a sorted table. Nothing is allocated, so a
 * result is good only as long as the board's records are.
 */
#include "kvvarorlp/boards/boardLookups.h"

#include <algorithm>

#include "kvtaskp/caseInsensitiveString.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {
namespace {

// False for a null range, but also for a good range when the status came in with an error, so
// callers need a single test.
bool checkRange(const tScaledRange* range, tReportID id, tStatus2& status) {
    if (range == nullptr)
        raise(status, kStatusRangeMissing, {"tAIFrontEndCaps", id});
    return status.code >= 0;
}

bool checkCalRanges(const tCalRanges* ranges, tReportID id, tStatus2& status) {
    if (ranges == nullptr)
        raise(status, kStatusObjectMissing, {"tCalRanges", id});
    return status.code >= 0;
}

// Turns the end iterator into null, since end must not be dereferenced. The pointer refers to the
// record behind the span, so it outlives the span itself.
template <class Entry>
const Entry* pointTo(std::span<const Entry> entries, typename std::span<const Entry>::iterator found) {
    return found != entries.end() ? &*found : nullptr;
}

}  // namespace

void findRangeCodes(const tAIFrontEndCaps& frontEnd, const tScaledRange* range, u16& gainCode, u16& auxCode,
                    tStatus2& status) {
    if (!checkRange(range, tReportID{31}, status))
        return;
    for (const tRangeCode& entry : frontEnd.ranges->codeEntries) {
        // The codes are written only after a match, which is what keeps them unchanged on failure.
        if (equalRange(*entry.range, *range, status)) {
            gainCode = entry.gainCode;
            auxCode = entry.auxCode;
            return;
        }
    }
    raise(status, kStatusInconsistent, {"tAIFrontEndCaps", tReportID{52}});
}

const tScaledRange* findSupportedRange(const tAIFrontEndCaps& frontEnd, const tScaledRange* range,
                                       tStatus2& status) {
    if (!checkRange(range, tReportID{74}, status))
        return &kNoRange;
    for (const tScaledRange* supported : frontEnd.ranges->supportedRanges) {
        if (equalRange(*supported, *range, status))
            return supported;
    }
    raise(status, kStatusInconsistent, {"tAIFrontEndCaps", tReportID{87}});
    return &kNoRange;
}

const tPhysicalChannelEntry* findPhysicalChannelRecord(const tPhysicalChannelDescriptor& channels,
                                                       std::u16string_view name, const tStatus2& status) {
    // The status is const here, so an earlier error and an unknown name both come back as null;
    // only the status tells them apart.
    if (status.code < 0)
        return nullptr;
    return pointTo(channels.aiChannels, std::ranges::find_if(channels.aiChannels, [&](const auto& channel) {
                       return nKvTaskS100::compareIgnoreCase(channel.name, name) == 0;
                   }));
}

const tPinRecord* findPinRecord(std::span<const tPinRecord> pins, i32 terminal) {
    // A binary search, so pins must be in ascending order of terminal. It stops at the first
    // terminal not below the wanted one: among 1, 3 and 5, a search for 4 lands on 5, and the
    // equality test below turns that into null.
    const auto found = std::ranges::lower_bound(pins, terminal, {}, &tPinRecord::terminal);
    return found != pins.end() && found->terminal == terminal ? &*found : nullptr;
}

const tCalRanges::tRangeEntry* findCalRangeEntry(const tCalRanges* ranges, const tScaledRange* range,
                                                 tStatus2& status) {
    if (!checkCalRanges(ranges, tReportID{30}, status))
        return nullptr;
    return pointTo(ranges->inputs, std::ranges::find_if(ranges->inputs, [&](const auto& entry) {
                       return rangesEqual(entry.range, range, status);
                   }));
}

const tCalRanges::tModeEntry* findCalRangeEntryById(const tCalRanges* ranges, i32 id, tStatus2& status) {
    if (!checkCalRanges(ranges, tReportID{55}, status))
        return nullptr;
    // A linear search by id, so the modes may stand in any order.
    return pointTo(ranges->outputs, std::ranges::find(ranges->outputs, id, &tCalRanges::tModeEntry::id));
}

}  // namespace nSylRLP100
