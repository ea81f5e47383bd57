#pragma once

#include <vector>

#include "kvdiagp/reportItems.h"

using enum nKvDiag100::tItemNumber;

// The numbers of the items in an error's report, in their order.
using tItems = std::vector<u32>;

// `group` so many times, then `rest`.
inline tItems repeat(u32 count, const tItems& group, const tItems& rest) {
    tItems all;
    for (; count > 0; --count)
        all.insert(all.end(), group.begin(), group.end());
    all.insert(all.end(), rest.begin(), rest.end());
    return all;
}

// What many reports begin with. `conflicts` lists attributes that do not go together, each with its value.
inline tItems conflicts(u32 count, const tItems& rest = {}) {
    return repeat(count, {kItemAttribute, kItemConflictingValue}, rest);
}
inline tItems attributes(u32 count, const tItems& rest = {}) {
    return repeat(count, {kItemAttribute, kItemValue}, rest);
}
inline tItems properties(u32 count, const tItems& rest = {}) {
    return repeat(count, {kItemProperty, kItemValue}, rest);
}
// These two list a refused value and what would have been allowed.
inline tItems outsideRange(const tItems& rest = {}) {
    return repeat(1, {kItemAttribute, kItemRequestedValue, kItemMaximum, kItemMinimum}, rest);
}
inline tItems notInList(const tItems& rest = {}) {
    return repeat(1, {kItemAttribute, kItemRequestedValue, kItemAllowedValues}, rest);
}
