/*
 * Compares two channel entries by expanding both field lists side by side and letting overload
 * resolution pick the comparison for each pair.
 */
#include "kvvarop/ai/tAIChannelEntry.h"

#include <tuple>

#include "kvdiagp/status.h"

namespace nSylP100 {

namespace {

using nSylRLP100::tKindedValue;
using nSylRLP100::tScaledRange;

bool areEqual(const tScaledRange& a, const tScaledRange& b) {
    nKvDiag100::tStatus2 dropped;
    return nSylRLP100::equalRange(a, b, dropped);
}
bool areEqual(const tKindedValue& a, const tKindedValue& b) {
    nKvDiag100::tStatus2 dropped;
    return nSylRLP100::equalKindedValue(a, b, dropped);
}
template <class Value>
bool areEqual(const Value& a, const Value& b) {
    return a == b;
}

}  // namespace

// The fold stops at the first pair that differs. A field left out of `listFields` takes no part in
// equality.
bool tAIChannelEntry::operator==(const tAIChannelEntry& other) const {
    return listFields(*this)([&](const auto&... mine) {
        return listFields(other)([&](const auto&... theirs) { return (areEqual(mine, theirs) && ...); });
    });
}

}  // namespace nSylP100
