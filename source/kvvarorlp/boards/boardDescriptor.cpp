#include "kvvarorlp/boards/boardDescriptor.h"

#include <algorithm>

#include "kvhostp/iDeviceTree.h"
#include "kvvarorlp/boards/calibration.h"
#include "kvvarorlp/boards/channels.h"
#include "kvvarorlp/boards/inputs.h"
#include "kvvarorlp/boards/outputs.h"
#include "kvvarorlp/boards/productIDs.h"
#include "kvvarorlp/boards/timebases.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {
namespace {

using namespace nBoards;
using enum tVariantTag;

// What the PCI and the PXI board of a model share.
struct tModel {
    tVariantTag variant;
    std::string_view pinoutTopic;
    const tAIRecord& input;
    const tAOCapabilityRecord* output;
    const tDIORecord& dio;
    const tCDIORecord* cdio;
    const tEEPROMRecord& eeprom;
    const tCalRecord& calibration;
    const tPhysicalChannelDescriptor& channels;
    const tFPGAImage* fpga = nullptr;
};

// clang-format off
//                     variant help topic                          AI          AO            digital   correlated    EEPROM         calibration        channels        first FPGA
constexpr tModel kR740{kLeg,   "Device_Pinouts::R740_Pinout.html", kR740Input, &kLegOutput,  kLegDIO,  nullptr,      kLegEEPROM,    kLegCalibration,   kR740Channels};
constexpr tModel kR741{kLeg,   "Device_Pinouts::R741_Pinout.html", kR741Input, &kLegOutput,  kLegDIO,  nullptr,      kLegEEPROM,    kLegCalibration,   kR741Channels};
constexpr tModel kR745{kLpl,   "Device_Pinouts::R745_Pinout.html", kR745Input, &kR745Output, kLplDIO,  &kQRTCDIO,    kR745EEPROM,   kR745Calibration,  kLplChannels};
constexpr tModel kR750{kLpl,   "Device_Pinouts::R750_Pinout.html", kR750Input, &kR750Output, kLplDIO,  &kQRTCDIO,    kR750EEPROM,   kR750Calibration,  kLplChannels};
constexpr tModel kR752{kPell,  "Device_Pinouts::R752_Pinout.html", kR752Input, nullptr,      kLplDIO,  &kQRTCDIO,    kPellEEPROM,   kPell4Calibration, kPell4Channels, &kR762Image};
constexpr tModel kR753{kPell,  "Device_Pinouts::R753_Pinout.html", kR753Input, nullptr,      kLplDIO,  &kQRTCDIO,    kPellEEPROM,   kPell8Calibration, kPell8Channels, &kR763Image};
constexpr tModel kR762{kPell,  "Device_Pinouts::R762_Pinout.html", kR762Input, nullptr,      kLplDIO,  &kQRTCDIO,    kPellEEPROM,   kPell4Calibration, kPell4Channels, &kR762Image};
constexpr tModel kR763{kPell,  "Device_Pinouts::R763_Pinout.html", kR763Input, nullptr,      kLplDIO,  &kQRTCDIO,    kPellEEPROM,   kPell8Calibration, kPell8Channels, &kR763Image};
constexpr tModel kR773{kNP,    "Device_Pinouts::R773_Pinout.html", kR773Input, nullptr,      kLegDIO,  nullptr,      kR773EEPROM,   kR773Calibration,  kR773Channels};
constexpr tModel kR784{kNP2,   "Device_Pinouts::R784_Pinout.html", kR784Input, &kR784Output, kR784DIO, nullptr,      kTarselEEPROM, kR784Calibration,  kR784Channels};
constexpr tModel kR754{kNP2,   "Device_Pinouts::R754_Pinout.html", kR754Input, &kR754Output, kR754DIO, &kTarselCDIO, kTarselEEPROM, kR754Calibration,  kR754Channels};
// clang-format on

constexpr tBoardDescriptor makeBoard(std::string_view name, u32 productID, const tModel& model) {
    return {.name = name,
            .productID = productID,
            .generationTag = tGenerationTag::kTarsel,
            .variantTag = model.variant,
            .pinoutTopic = model.pinoutTopic,
            .aiRecord = &model.input,
            .aoRecord = model.output,
            .dioRecord = &model.dio,
            .eepromRecord = &model.eeprom,
            .calRecord = &model.calibration,
            .registrarName = {},
            .routingRecord = &model.channels,
            .cdioRecord = model.cdio,
            .fpgaRecord = model.fpga,
            .functionValueRecord = &kFunctionValues,
            .timingRecord = &kTarselTimebases,
            .busRecord = nullptr,
            .hasPLL = true};
}

constexpr tBoardDescriptor makeQRT(std::string_view name, u32 productID, const tModel& model,
                                   const tBusRecord& bus, bool hasPLL = false) {
    tBoardDescriptor board = makeBoard(name, productID, model);
    board.generationTag = tGenerationTag::kQRT;
    board.qrtRecord = model.variant == kLeg || model.variant == kNP ? &kQRTWithoutBlocks : &kQRTWithBlocks;
    board.registrarName =
        bus.kind == tBusKind::kPCI ? "nSylR100::tPCIRoutableRegistrar" : "nSylR100::tPXIRoutableRegistrar";
    if (model.variant == kLeg || model.variant == kLpl)
        board.functionValueRecord = &kFunctionValuesWithOutput;
    board.timingRecord = &kQRTTimebases;
    board.busRecord = &bus;
    board.hasPLL = hasPLL;
    return board;
}

constexpr tBoardDescriptor makeTarsel(std::string_view name, u32 productID, const tModel& model,
                                      const tBusRecord& bus, std::string_view registrarName,
                                      const tLineFilterRecord& filters) {
    tBoardDescriptor board = makeBoard(name, productID, model);
    board.registrarName = registrarName;
    board.busRecord = &bus;
    board.lineFilterRecord = &filters;
    return board;
}

constexpr tBoardDescriptor kBoards[]{
    makeQRT("PCI-R740", nProductID::kPCI_R740, kR740, kQRTPCI),
    makeQRT("PCI-R741", nProductID::kPCI_R741, kR741, kQRTPCI),
    makeQRT("PCI-R745", nProductID::kPCI_R745, kR745, kQRTPCI),
    makeQRT("PCI-R750", nProductID::kPCI_R750, kR750, kQRTPCI),
    makeQRT("PCI-R752", nProductID::kPCI_R752, kR752, kQRTPCI),
    makeQRT("PCI-R753", nProductID::kPCI_R753, kR753, kQRTPCI),
    makeQRT("PCI-R762", nProductID::kPCI_R762, kR762, kQRTPCI),
    makeQRT("PCI-R763", nProductID::kPCI_R763, kR763, kQRTPCI),
    makeQRT("PCI-R773", nProductID::kPCI_R773, kR773, kQRTPCI),
    makeTarsel("PCI-R784", nProductID::kPCI_R784, kR784, kTarselPCI,
               "nSylR100::tTarselSylvarPCI37PinRoutableRegistrar", kR784Filters),
    makeQRT("PXI-R745", nProductID::kPXI_R745, kR745, kQRTPXI, true),
    makeQRT("PXI-R750", nProductID::kPXI_R750, kR750, kQRTPXI, true),
    makeQRT("PXI-R752", nProductID::kPXI_R752, kR752, kQRTPXI),
    makeQRT("PXI-R753", nProductID::kPXI_R753, kR753, kQRTPXI),
    makeQRT("PXI-R762", nProductID::kPXI_R762, kR762, kQRTPXI),
    makeQRT("PXI-R763", nProductID::kPXI_R763, kR763, kQRTPXI),
    makeQRT("PXI-R773", nProductID::kPXI_R773, kR773, kQRTPXI),
    makeTarsel("PXIe-R754", nProductID::kPXIe_R754, kR754, kTarselPXIe,
               "nSylR100::tPXIeTarselSylvarRoutableRegistrar", kR754Filters),
};

}  // namespace

std::span<const tBoardDescriptor> getBoardDescriptors() {
    return kBoards;
}

const tBoardDescriptor* findBoardDescriptor(u32 productID, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    const auto found = std::ranges::find(kBoards, productID, &tBoardDescriptor::productID);
    if (found != std::end(kBoards))
        return found;
    raise(status, kStatusProductNotSupported, {"tBoardDescriptor"});
    return nullptr;
}

const tBoardDescriptor* findBoardDescriptorForDevice(u32 deviceTreeID, tStatus2& status) {
    iDeviceTree* tree = status.code < 0 ? nullptr : iDeviceTree::getDeviceTree();
    i32 lookup = 0;
    iDevice* node = tree != nullptr ? tree->findNode(deviceTreeID, &lookup) : nullptr;
    constexpr u32 kProductID = 2;
    return node != nullptr ? findBoardDescriptor(node->getAttribute(kProductID, &status.code), status)
                           : nullptr;
}

}  // namespace nSylRLP100
