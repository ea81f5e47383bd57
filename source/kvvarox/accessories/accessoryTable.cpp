/*
 * Holds the fixed table of accessory models and answers searches in it. A row is chosen by product
 * number and, where the board has a routing record, by connector as well; some boards are matched
 * by their own model text when the number finds nothing. The row then leads to its ground pins and
 * to a list of initializer class names, from which the channel's name picks one entry. The
 * pointers handed out lead into constants, so callers may keep them and must not free them.
 */
#include "kvvarox/accessories/accessoryTable.h"

#include <algorithm>

#include "kvvarorlp/values/numberText.h"
#include "kvvarorlp/values/textConversion.h"

namespace nSylX100 {

namespace {

// Repeats a short pattern until N entries are filled: with eight pins and N = 16, input 9 gets the
// pin at index 1. The pattern must not be empty, because its size is the divisor.
template <std::size_t N>
constexpr std::array<u32, N> repeatPins(std::span<const u32> pins) {
    std::array<u32, N> all{};
    for (std::size_t i = 0; i < N; ++i)
        all[i] = pins[i % pins.size()];
    return all;
}

// The inputs behind the first 16 share one ground.
template <std::size_t N>
constexpr std::array<u32, N> extendPins(std::span<const u32> first, u32 shared) {
    // N must be at least 16, or the fill would start beyond the end. The fill comes second because
    // it overwrites what the repetition put there: in kGrounds5, inputs 0 to 15 keep the pins of
    // kGrounds4 and inputs 16 to 64 all get 22.
    std::array<u32, N> all = repeatPins<N>(first);
    std::fill(all.begin() + 16, all.end(), shared);
    return all;
}

// clang-format off
constexpr u32 kGrounds1[]{3, 24, 24, 3, 3, 24, 24, 24, 24, 3, 3, 24, 24, 3, 3, 3};
constexpr u32 kGrounds2[]{22, 2, 25, 5, 2, 22, 5, 25};
constexpr auto kGrounds3  = repeatPins<16>({{3, 3, 3, 3, 24, 24, 24, 24}});
constexpr auto kGrounds4  = repeatPins<32>({{67, 67, 32, 64, 29, 27, 59, 24, 67, 32, 64, 29, 27, 59, 24, 56}});
constexpr auto kGrounds5  = extendPins<65>(kGrounds4, 22);
constexpr auto kGrounds6  = repeatPins<32>({{24, 27, 29, 32, 67, 64, 59, 56}});
constexpr auto kGrounds7  = extendPins<65>(kGrounds6, 1);
// A pattern of one pin gives inputs 0 to 15 the same ground, pin 2; inputs 16 to 63 get pin 76.
constexpr auto kGrounds8  = extendPins<64>(std::array{2u}, 76);
constexpr auto kGrounds9  = repeatPins<32>({{67, 32, 64, 29, 27, 59, 24, 56}});
constexpr auto kGrounds10 = repeatPins<16>({{29, 24, 56, 67, 59, 64, 32, 27}});
constexpr u32 kGrounds11[]{59, 67, 32, 29, 27, 24, 56, 56, 64, 59, 64, 67, 32, 29, 27, 24};
constexpr auto kGrounds12 = repeatPins<32>({{67, 32, 64, 29, 27, 59, 24, 56, 32, 67, 32, 64, 59, 27, 59, 24}});

// The entry with the empty name must stay first, since the search falls back on the front of the
// list. The rows for both connectors of a model share one list, so it names ai0 and ai16 together.
constexpr tAccessoryInitializer kTQ601[]{
    {u"",     "nSylX100::tTQ_601AIChanARI"},
    {u"ai0",  "nSylX100::tTQ_601CJCChanARI", "nSylX100::tTQ_601CJCSensorARI"},
    {u"ai16", "nSylX100::tTQ_601CJCChanARI", "nSylX100::tTQ_601CJCSensorARI"},
};
// The named inputs lie 16 apart, and the first agrees with the offset 7 in this model's rows.
constexpr tAccessoryInitializer kTQ602[]{
    {u"",     "nSylX100::tTQ_602AIChanARI"},
    {u"ai7",  "nSylX100::tTQ_602CJCChanARI", "nSylX100::tTQ_602CJCSensorARI"},
    {u"ai23", "nSylX100::tTQ_602CJCChanARI", "nSylX100::tTQ_602CJCSensorARI"},
};
constexpr tAccessoryInitializer kTQ701[]{
    {u"",     "nSylX100::tTQ_701AIChanARI"},
    {u"ai0",  "nSylX100::tTQ_701CJCChanARI", "nSylX100::tTQ_701CJCSensorARI"},
};
constexpr tAccessoryInitializer kTQ803[]{
    {u"",     "nSylX100::tTQ_803AIChanARI"},
    {u"ai0",  "nSylX100::tTQ_803CJCChanARI", "nSylX100::tTQ_803CJCSensorARI"},
    {u"ai16", "nSylX100::tTQ_803CJCChanARI", "nSylX100::tTQ_803CJCSensorARI"},
};

// The order of rows with the same number matters, because the first that fits is taken. Without a
// routing record the connector is not compared, so 0xA813 then gives the row for connector 3. An
// empty ground list leaves the ground texts of a connection diagram untranslated.
constexpr tAccessoryDescriptor kAccessories[]{
//   product name    connector  map    pins grounds     sensor     initializers
    {0xA813, u"TQ-813",      3, true,   37, kGrounds1,   false, 0, {}},
    {0xA813, u"TQ-813",      2, true,   37, kGrounds2,   false, 0, {}},
    {0xA922, u"TQ-922",      3, true,   37, kGrounds1,   false, 0, {}},
    {0xA922, u"TQ-922",      2, true,   37, kGrounds2,   false, 0, {}},
    {0xA921, u"TQ-921",      3, true,   37, kGrounds1,   false, 0, {}},
    {0xA921, u"TQ-921",      2, true,   37, kGrounds2,   false, 0, {}},
    {0xA920, u"TQ-920",      3, true,   37, kGrounds1,   false, 0, {}},
    {0xA920, u"TQ-920",      2, true,   37, kGrounds2,   false, 0, {}},
    {0xA919, u"TQ-919",      2, true,   37, kGrounds2,   false, 0, {}},
    {0xA919, u"TQ-919",      3, true,   37, kGrounds3,   false, 0, {}},
    {0xA601, u"TQ-601",      0, true,   68, kGrounds4,   true,  0, kTQ601},
    {0xA601, u"TQ-601",      1, true,   68, kGrounds5,   true,  0, kTQ601},
    {0xA602, u"TQ-602",      0, true,   68, kGrounds6,   true,  7, kTQ602},
    {0xA602, u"TQ-602",      1, true,   68, kGrounds7,   true,  7, kTQ602},
    {0xA701, u"TQ-701",      1, true,  100, kGrounds8,   true,  0, kTQ701},
    {0,      u"TQ-701A",     1, true,  100, kGrounds8,   false, 0, {}},
    {0xA607, u"TQ-607",      0, true,   68, kGrounds4,   false, 0, {}},
    {0xA607, u"TQ-607",      1, true,   68, kGrounds5,   false, 0, {}},
    {0xA608, u"TQ-608",      0, true,   68, kGrounds9,   false, 0, {}},
    {0xA608, u"TQ-608",      1, true,   68, kGrounds5,   false, 0, {}},
    {0xA805, u"TQ-805",      0, false,  68, {},          false, 0, {}},
    {0xA815, u"TQ-815 RTD",  0, false,  68, {},          false, 0, {}},
    {0xA816, u"TQ-816",      0, false,  68, {},          false, 0, {}},
    {0xA817, u"TQ-817",      0, false,  68, {},          false, 0, {}},
    {0xA818, u"TQ-818",      0, false,  68, {},          false, 0, {}},
    {0xA814, u"TQ-814",      0, false,  68, {},          false, 0, {}},
    {0xA812, u"TQ-812",      0, true,   68, kGrounds10,  false, 0, {}},
    {0xA811, u"TQ-811",      0, true,   68, kGrounds11,  false, 0, {}},
    {0xA609, u"TQ-609",      0, true,   68, kGrounds12,  false, 0, {}},
    {0xA609, u"TQ-609",      1, true,   68, kGrounds5,   false, 0, {}},
    {0xA610, u"TQ-610",      0, false,  68, {},          true,  0, kTQ601},
    {0xA804, u"TQ-804",      0, false,  68, {},          false, 0, {}},
    {0xA606, u"TQ-606",      0, false,  68, {},          false, 0, {}},
    {0xA803, u"TQ-803",      0, false,  68, {},          true,  0, kTQ803},
    {0xA445, u"PadBox-Q445", 0, true,   64, {},          false, 0, {}},
    {0xA446, u"PadBox-Q446", 0, true,   96, {},          false, 0, {}},
    {0xB601, u"TQ-601A",     0, true,   68, kGrounds4,   true,  0, kTQ601},
};
// clang-format on

}  // namespace

std::span<const tAccessoryDescriptor> getAccessoryTable() {
    return kAccessories;
}

// A status that has already failed gives null, just as a miss does, so a caller that must tell
// them apart has to look at the status.
const tAccessoryDescriptor* findAccessory(u32 productID, const nSylRLP100::tBoardDescriptor* board,
                                          const tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    // Null here means that there is no connector to compare, and rows of every connector are
    // accepted.
    const nSylRLP100::tPhysicalChannelDescriptor* channels =
        board != nullptr ? board->routingRecord : nullptr;
    // Both passes share this connector test, so a match by name is bound to the board's connector
    // too. The returned address is that of the table's row, not of a copy.
    const auto findFirst = [&](auto matches) -> const tAccessoryDescriptor* {
        for (const tAccessoryDescriptor& row : kAccessories)
            if (matches(row) && (channels == nullptr || row.connectorIndex == channels->connectorIndex))
                return &row;
        return nullptr;
    };
    const tAccessoryDescriptor* found =
        findFirst([&](const auto& row) { return row.productID == productID; });
    // A hit by number wins over the name. The second pass runs only for a board whose record asks
    // for it.
    if (found != nullptr || channels == nullptr || !channels->matchesAccessoriesByName)
        return found;
    // The caller's status is const, so the conversion reports to a local one that is not read
    // afterwards.
    tStatus2 dropped;
    const std::u16string own = nSylRLP100::bytesToWideString(channels->modelText, dropped);
    return findFirst([&](const auto& row) { return nKvTaskS100::compareIgnoreCase(row.name, own) == 0; });
}

const tAccessoryInitializer* findAccessoryInitializer(u32 productID, const tName& channelName,
                                                      const nSylRLP100::tBoardDescriptor* board,
                                                      const tStatus2& status) {
    // The connector rules of the row search apply here as well: the same accessory may give
    // another list, or none, on another board.
    const tAccessoryDescriptor* row = findAccessory(productID, board, status);
    if (row == nullptr || row->initializers.empty() || channelName.empty())
        return nullptr;
    // Case is ignored, so "AI0" on a TQ-601 finds the entry of ai0. The empty name of the first
    // entry cannot match here, because an empty channel name has already returned null.
    for (const tAccessoryInitializer& entry : row->initializers)
        if (nKvTaskS100::compareIgnoreCase(entry.channelName, channelName.str()) == 0)
            return &entry;
    // A channel without an entry of its own, such as ai5 on a TQ-601, gets the general entry.
    return &row->initializers.front();
}

// The result is compared as text with the connector names in the pin records, so its spelling and
// its single space have to agree with them.
std::u16string makeConnectorName(u32 number, tStatus2& status) {
    return nSylRLP100::bytesToWideString("Connector " + nSylRLP100::unsignedToString(number), status);
}

}  // namespace nSylX100
