#include "kvvarorlp/boards/counterDevices.h"

#include <algorithm>
#include <array>

#include "kvvarorlp/boards/productIDs.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {
namespace {

// Boards of one kind were numbered in a row.
template <std::size_t N>
constexpr std::array<u32, N> makeIDs(u32 first) {
    std::array<u32, N> ids{};
    for (std::size_t i = 0; i < N; ++i)
        ids[i] = first + static_cast<u32>(i);
    return ids;
}
constexpr auto kPCI_T831 = makeIDs<1>(0x5831);
constexpr auto kPCI_T832 = makeIDs<1>(0x5832);
constexpr auto kPXI_T832 = makeIDs<1>(0x6832);
constexpr auto kPXI_T838 = makeIDs<1>(0x6838);
constexpr auto kPCI_T854 = makeIDs<1>(0x5854);
constexpr auto kPXI_T854 = makeIDs<1>(0x6854);
constexpr auto kPCI_Q440 = makeIDs<1>(0x5440);
constexpr auto kTarselBoards = makeIDs<34>(0x5200);
constexpr auto k37PinBoards = makeIDs<8>(0x5240);
constexpr auto k24VBoards = makeIDs<4>(0x5250);
constexpr auto k24VSourcingBoards = makeIDs<4>(0x5254);
constexpr u32 kSylvarBoards[] = {nProductID::kPCIe_R754, nProductID::kPXIe_R754};
constexpr u32 kIsolatedSylvarBoards[] = {nProductID::kPCI_R784, nProductID::kPXI_R784};

constexpr std::string_view kSylvarFilters = "nSylX100::tTarselLineFilterExpert";

constexpr std::array<tCounterDeviceDescriptor, kCounterDeviceCount> kDevices{{
    {"PCI-T831", kPCI_T831, "Device_Pinouts::T831_Pinout.html", ""},
    {"PCI-T832", kPCI_T832, "Device_Pinouts::T832_Pinout.html", ""},
    {"PXI-T832", kPXI_T832, "Device_Pinouts::T832_Pinout.html", ""},
    {"PXI-T838", kPXI_T838, "Device_Pinouts::T838_Pinout.html", ""},
    {"PCI-T854", kPCI_T854, "Device_Pinouts::T854_Pinout.html", ""},
    {"PXI-T854", kPXI_T854, "Device_Pinouts::T854_Pinout.html", ""},
    {"PCI-Q440", kPCI_Q440, "Device_Pinouts::Q440_Pinout.html", ""},
    {"Tarsel", kTarselBoards, "", ""},
    {"Tarsel37Pin", k37PinBoards, "", ""},
    {"Tarsel37Pin24V", k24VBoards, "", ""},
    {"Tarsel37Pin24VSourcingDO", k24VSourcingBoards, "", ""},
    {"TarselSylvar", kSylvarBoards, "", kSylvarFilters},
    {"TarselSylvarIsolated37Pin", kIsolatedSylvarBoards, "", kSylvarFilters},
}};

}  // namespace

std::span<const tCounterDeviceDescriptor, kCounterDeviceCount> getCounterDeviceDescriptors() {
    return kDevices;
}

const tCounterDeviceDescriptor* findCounterDeviceDescriptor(u32 productID, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    for (const tCounterDeviceDescriptor& device : kDevices) {
        if (std::ranges::find(device.productIDs, productID) != device.productIDs.end())
            return &device;
    }
    raise(status, kStatusProductNotSupported, {"tCounterDeviceDescriptor"});
    return nullptr;
}

}  // namespace nSylRLP100
