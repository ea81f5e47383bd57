#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvvarorlp/statusHelpers.h"

// The high-speed analog output of the older boards. Most registers stand behind an address port and a data
// port; their offset is the address. Whoever uses the ports holds group 2.
namespace nSylRLP100::nQRT {

using nKvChip100::operator+;

// clang-format off
enum class tHSAORegisterID : u16 {
    kHSAOUnused0,                  // 0
    kHSAOFIFOData,                 // 1
    kHSAOChannelSetup,             // 2
    kHSAOCode,                     // 3 to 10: one for each channel
    kHSAOTimedChannels = 11,       // 11
    kHSAOImmediateChannels,        // 12
    kHSAOFIFOClear,                // 13
    kHSAOAddressPort,              // 14
    kHSAOMode2Channels,            // 15
    kHSAOChannelList,              // 16
    kHSAOChannelListClear,         // 17
};
using enum tHSAORegisterID;
constexpr u32 kHSAORegisterCount = 18;

enum tHSAOGroupID : u8 {
    kHSAOSetupGroup = 1,
    kHSAOPortGroup,                // 2
};

constexpr auto kHSAORegisters = [] {
    using enum tAccess;
    using enum tReset;
    constexpr tRegisterRow<tHSAORegisterID> kRows[] = {
        // register              offset     bits access     keep      group            reset    value count step
        {kHSAOUnused0},
        {kHSAOFIFOData,          0x14,      32,  kDirect},
        {kHSAOChannelSetup,      0x16,      16,  kWrite,    kKeepAll, kHSAOSetupGroup, kSet},
        {kHSAOCode,              0x00,      16,  kWindowed, kKeepAll, kHSAOPortGroup,  kSet,    0,    8,    1},
        {kHSAOTimedChannels,     0x10,      16,  kWindowed, kKeepAll, kHSAOPortGroup,  kSet},
        {kHSAOImmediateChannels, 0x11,      16,  kWindowed, kKeepAll, kHSAOPortGroup,  kSet},
        {kHSAOFIFOClear,         0x13,      16,  kWindowed, kKeepAll, kHSAOPortGroup,  kStore},
        {kHSAOAddressPort,       0x18,      16,  kDirect,   kKeepAll, kHSAOPortGroup},
        {kHSAOMode2Channels,     0x14,      16,  kWindowed, kKeepAll, kHSAOPortGroup,  kSet},
        {kHSAOChannelList,       0x15,      16,  kWindowed, kKeepAll, kHSAOPortGroup,  kSet},
        {kHSAOChannelListClear,  0x16,      16,  kWindowed, 0xFFFE,   kHSAOPortGroup,  kStore,  1},
    };
    return expandRows<kHSAORegisterCount>(kRows);
}();

using tHSAOField = tRegisterField<tHSAORegisterID>;

constexpr tHSAOField kHSAOIsBipolar         {kHSAOChannelSetup, 0, 1};
constexpr tHSAOField kHSAOOption            {kHSAOChannelSetup, 1, 1};
constexpr tHSAOField kHSAOExternalReference {kHSAOChannelSetup, 2, 1};
constexpr tHSAOField kHSAOAllZero           {kHSAOChannelSetup, 3, 1};  // every output at 0 V
constexpr tHSAOField kHSAOSetupChannel      {kHSAOChannelSetup, 8, 4};
constexpr tHSAOField kHSAOTimed             {kHSAOTimedChannels, 0, 1};     // + channel: see atChannel
constexpr tHSAOField kHSAOImmediate         {kHSAOImmediateChannels, 0, 1};
constexpr tHSAOField kHSAOMode2             {kHSAOMode2Channels, 0, 1};
constexpr tHSAOField kHSAOListChannel       {kHSAOChannelList, 0, 3};
constexpr tHSAOField kClearHSAOChannelList  {kHSAOChannelListClear, 0, 1};
// clang-format on

// The bit of one channel in a register that has one for each.
constexpr tHSAOField atChannel(tHSAOField first, u32 channel) {
    return {first.id, static_cast<u8>(first.low + channel), first.width};
}

struct tMemMappedHSAOChip : tChipDefaults<tHSAORegisterID> {
    static constexpr std::string_view kUnit = "tMemMappedHSAO";
    static constexpr auto& kRegisters = kHSAORegisters;
    static constexpr u32 kGroupCount = 2;
    static constexpr u32 kAddressPort = 0x18;
    static constexpr u32 kDataPort = 0x1E;
};

using tMemMappedHSAO = tRegisterMap<tMemMappedHSAOChip>;

}  // namespace nSylRLP100::nQRT

namespace nSylRLP100 {
using nQRT::tMemMappedHSAO;
}
