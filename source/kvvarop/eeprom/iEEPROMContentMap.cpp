#include "kvvarop/eeprom/iEEPROMContentMap.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace nSylP100 {

using nKvDiag100::tStatus2;
using nSylRLP100::tScaledRange;

tEEPROMHeader::tEEPROMHeader(std::span<const u8, kSize> stored) {
    constexpr u32 kLayoutFormatAddress = 2, kFirstPlaceAddress = 16;
    layoutFormat = stored[kLayoutFormatAddress];
    u32 address = kFirstPlaceAddress;
    for (tEEPROMPlace* const place :
         {&passwords, &externalArea, &selfArea, &userInformation, &layoutBlock, &headerWords}) {
        for (u32* const word : {&place->address, &place->size}) {
            *word = u32{stored[address]} << 8 | stored[address + 1];
            address += sizeof(u16);
        }
    }
}

void tEEPROMHeader::dropFalsePlaces(i64 areaBytes, std::initializer_list<tEEPROMPlace> taken) {
    constexpr tEEPROMPlace kNowhere{0xFFFF, 0};
    // What is written into an area: its items, or a copy of the other area, which is never longer than the
    // shorter one.
    const u32 used = std::max(static_cast<u32>(areaBytes), std::min(externalArea.size, selfArea.size));
    const struct {
        tEEPROMPlace& place;
        tEEPROMPlace written;
    } claims[] = {{externalArea, {externalArea.address, std::min(used, externalArea.size)}},
                  {selfArea, {selfArea.address, std::min(used, selfArea.size)}},
                  {passwords, {passwords.address, 2 * kStringItemSize}},  // whatever size the header gives
                  {userInformation, userInformation}};
    for (const auto& claim : claims) {
        const auto isHit = [&](const tEEPROMPlace& other) { return claim.written.overlaps(other); };
        const auto isRival = [&](const auto& other) { return &other != &claim && isHit(other.written); };
        if (std::ranges::any_of(taken, isHit) || std::ranges::any_of(claims, isRival))
            claim.place = kNowhere;
    }
    for (tEEPROMPlace* const area : {&externalArea, &selfArea})
        if (area->size < areaBytes)
            area->size = 0;
}

tEEPROMPlace tEEPROMHeader::getStringItem(u32 item, tStatus2& status) const {
    switch (item) {
        case kUserInformationItem: return userInformation;
        case kPasswordItem: return {passwords.address, kStringItemSize};
        case kSecondPasswordItem: return {passwords.address + kStringItemSize, kStringItemSize};
        default: raise(status, kStatusNoSuchItem); return {};
    }
}

tEEPROMPlace iEEPROMContentMap::refuse(tStatus2& status) {
    raise(status, kStatusNoSuchItem);
    return {};
}

tEEPROMPlace iEEPROMContentMap::place(i64 address, u32 size, const tStatus2& status) {
    if (status.code < 0)
        return {};
    return {std::in_range<u32>(address) ? static_cast<u32>(address) : std::numeric_limits<u32>::max(), size};
}

u32 iEEPROMContentMap::findRange(const tScaledRange& range, std::span<const tScaledRange> ranges,
                                 tStatus2& status) {
    const auto found = std::ranges::find_if(
        ranges, [&](const tScaledRange& known) { return nSylRLP100::equalRange(range, known, status); });
    if (found == ranges.end())
        refuse(status);
    return static_cast<u32>(found - ranges.begin());
}

u32 iEEPROMContentMap::findKind(u32 kind, std::span<const tCalibrationKind> kinds, tStatus2& status) {
    const auto found = std::ranges::find(kinds, kind);
    if (found == kinds.end())
        refuse(status);
    return static_cast<u32>(found - kinds.begin());
}

}  // namespace nSylP100
