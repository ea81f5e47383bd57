/*
 * Works out which input ranges a channel configuration may use. It starts from all supported
 * ranges of the table and lets each matching constraint erase some of them. The setters supply
 * what constraints are matched against and must run before compute, which starts afresh on each
 * call. A setter that gets a failed status leaves the former value in place.
 */
#include "kvvarorlp/boards/tAIFrontEndIntervalConstraintAlgorithm.h"

#include <algorithm>

#include "kvhostp/hostMemory.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {
namespace {

// Kinds 0 to 4 remove their range where they match, 5 to 9 remove all others on the same conditions.
constexpr u32 kFirstKeeping = 5;
constexpr u32 kUsage = 10;
constexpr u32 kBridge = 11;

// Kinds 10 and 11 lie above the keeping kinds and therefore remove their range, as 0 to 4 do.
constexpr bool keepsRange(u32 kind) {
    return kind >= kFirstKeeping && kind < kUsage;
}

}  // namespace

void tAIFrontEndIntervalConstraintAlgorithm::setBridgeIndex(u32 index, const tStatus2& status) {
    if (status.code >= 0)
        bridgeIndex_ = index;
}

void tAIFrontEndIntervalConstraintAlgorithm::setTerminalIndex(u32 index, const tStatus2& status) {
    if (status.code >= 0)
        terminalIndex_ = index;
}

void tAIFrontEndIntervalConstraintAlgorithm::setUsageIndex(u32 index, const tStatus2& status) {
    if (status.code >= 0)
        usageIndex_ = index;
}

void tAIFrontEndIntervalConstraintAlgorithm::setKeys(const tPhysicalChannelEntry& channel,
                                                     const tStatus2& status) {
    if (status.code < 0)
        return;
    keyA_ = channel.keyA;
    keyB_ = channel.keyB;
}

bool tAIFrontEndIntervalConstraintAlgorithm::matches(const tIntervalConstraint& constraint) const {
    const u32 key = static_cast<u32>(constraint.key);
    const bool isTerminal = static_cast<u32>(constraint.secondKey) == terminalIndex_;
    // Folds a keeping kind onto the removing kind with the same condition: kind 7 becomes 7 - 5 =
    // 2 and compares the terminal index.
    switch (keepsRange(constraint.kind) ? constraint.kind - kFirstKeeping : constraint.kind) {
        case 0: return constraint.key == keyA_;
        case 1: return constraint.key == keyB_;
        case 2: return key == terminalIndex_;
        case 3: return constraint.key == keyA_ && isTerminal;
        case 4: return constraint.key == keyB_ && isTerminal;
        case kUsage: return key == usageIndex_;
        // Stands for kBridge alone, because compute rejects greater kinds before it calls this.
        default: return key == bridgeIndex_;
    }
}

void tAIFrontEndIntervalConstraintAlgorithm::compute(tStatus2& status) {
    if (status.code < 0)
        return;
    allowedRanges_.clear();
    const auto& supported = rangeTable_.supportedRanges;
    if (!tryAllocate(nullptr, [&] { allowedRanges_.assign(supported.begin(), supported.end()); }))
        return raise(status, kStatusNoMemory);

    for (const tIntervalConstraint& constraint : rangeTable_.constraints) {
        // On this error the list stays as far narrowed as the earlier constraints left it.
        if (constraint.kind > kBridge)
            return raise(status, kStatusInconsistent,
                         {"tAIFrontEndIntervalConstraintAlgorithm", tReportID{213}});
        if (matches(constraint))
            std::erase_if(allowedRanges_, [&](const tScaledRange* range) {
                // Ranges are compared by address, so a constraint must point to the same object as
                // the supported list. For kind 2 the named range goes; for kind 7 the others go,
                // and if the named one was already erased, the list ends up empty.
                return (range == constraint.range) != keepsRange(constraint.kind);
            });
    }
}

}  // namespace nSylRLP100
