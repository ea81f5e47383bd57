/*
 * Checks the table of board descriptors against a second table of literal facts and against rules
 * that tie a board's records together, then checks the lookups by product ID. The loops take
 * boards from getBoardDescriptors, and findFacts joins a board to its row by name, so both tables
 * must hold the same names. The digital channel list is compared with the lines worked out from
 * the port list. Lookups must return the address of the table entry itself, and the counter device
 * table is checked against the boards whose generation is kTarsel.
 */
#include "kvvarorlp/boards/boardDescriptor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "kvdiagp/status.h"
#include "kvhostp/deviceRecord.h"
#include "kvvarorlp/boards/counterDevices.h"
#include "kvvarorlp/boards/productIDs.h"

using namespace nSylRLP100;
using nKvDiag100::tStatus2;

namespace {

constexpr auto kQRT = tGenerationTag::kQRT;
constexpr auto kTarsel = tGenerationTag::kTarsel;
constexpr auto kLeg = tVariantTag::kLeg;
constexpr auto kLpl = tVariantTag::kLpl;
constexpr auto kPell = tVariantTag::kPell;
constexpr auto kNP = tVariantTag::kNP;
constexpr auto kNP2 = tVariantTag::kNP2;

// What each model is sold as.
struct tFacts {
    std::string_view name;
    tGenerationTag generation;
    tVariantTag variant;
    u32 inputs, inputBits, conversionTicks, scanLag, inputFIFOBytes;
    bool hasTrigger;
    // All three are zero on a model with no analog output, and its aoRecord must then be null.
    u32 outputs, outputBits, outputFIFO;
    bool hasFixedLines;  // each is an input or an output for ever
    bool hasCDIO;
    std::string_view fpga;
    bool hasPLL;
    // These are the numeric values of the chip and contentMap enumerators, so renumbering either
    // enum fails the table.
    u32 eeprom, contentMap;
    std::string_view calibrator;
};

// clang-format off
constexpr std::string_view k762 = "kvR762/pxiR762.cfg", k763 = "kvR763/pxiR763.cfg";
// Each descriptor needs a row here. The same model on another bus has its own row, and the two can
// differ: PCI-R745 expects no PLL while PXI-R745 expects one.
constexpr tFacts kFacts[] = {
    {"PCI-R740",  kQRT,    kLeg,  4, 12,  4, 3, 0x4000,    true,  2, 16, 0x800,     false, false, "",   false, 8, 4,  "nSylR100::tR7xxNoPellumBoardCalibrator"},
    {"PCI-R741",  kQRT,    kLeg,  2, 12,  4, 3, 0x4000,    true,  2, 16, 0x800,     false, false, "",   false, 8, 4,  "nSylR100::tR7xxNoPellumBoardCalibrator"},
    {"PCI-R745",  kQRT,    kLpl,  4, 12,  2, 2, 0x4000000, true,  2, 12, 0x2000000, false, true,  "",   false, 8, 2,  "nSylR100::tR745BoardCalibrator"},
    {"PCI-R750",  kQRT,    kLpl,  4, 16, 25, 0, 0x4000000, true,  2, 16, 0x2000000, false, true,  "",   false, 8, 3,  "nSylR100::tR750BoardCalibrator"},
    {"PCI-R752",  kQRT,    kPell, 4, 16, 40, 0, 0x2000000, true,  0, 0,  0,         false, true,  k762, false, 9, 9,  "nSylR100::tR753_R763BoardCalibrator"},
    {"PCI-R753",  kQRT,    kPell, 8, 16, 40, 0, 0x4000000, true,  0, 0,  0,         false, true,  k763, false, 9, 9,  "nSylR100::tR753_R763BoardCalibrator"},
    {"PCI-R762",  kQRT,    kPell, 4, 14,  8, 0, 0x2000000, true,  0, 0,  0,         false, true,  k762, false, 9, 9,  "nSylR100::tR753_R763BoardCalibrator"},
    {"PCI-R763",  kQRT,    kPell, 8, 14,  8, 0, 0x4000000, true,  0, 0,  0,         false, true,  k763, false, 9, 9,  "nSylR100::tR753_R763BoardCalibrator"},
    {"PCI-R773",  kQRT,    kNP,   8, 16, 80, 0, 0xFF0,     false, 0, 0,  0,         false, false, "",   false, 9, 1,  "nSylR100::tR773Calibrator"},
    {"PCI-R784",  kTarsel, kNP2,  4, 16, 80, 0, 0x3FFC,    false, 4, 16, 0x1FFF,    true,  false, "",   true,  0, 10, "nSylR100::tIsolatedTarselSylvarBoardCalibrator"},
    {"PXI-R745",  kQRT,    kLpl,  4, 12,  2, 2, 0x4000000, true,  2, 12, 0x2000000, false, true,  "",   true,  8, 2,  "nSylR100::tR745BoardCalibrator"},
    {"PXI-R750",  kQRT,    kLpl,  4, 16, 25, 0, 0x4000000, true,  2, 16, 0x2000000, false, true,  "",   true,  8, 3,  "nSylR100::tR750BoardCalibrator"},
    {"PXI-R752",  kQRT,    kPell, 4, 16, 40, 0, 0x2000000, true,  0, 0,  0,         false, true,  k762, false, 9, 9,  "nSylR100::tR753_R763BoardCalibrator"},
    {"PXI-R753",  kQRT,    kPell, 8, 16, 40, 0, 0x4000000, true,  0, 0,  0,         false, true,  k763, false, 9, 9,  "nSylR100::tR753_R763BoardCalibrator"},
    {"PXI-R762",  kQRT,    kPell, 4, 14,  8, 0, 0x2000000, true,  0, 0,  0,         false, true,  k762, false, 9, 9,  "nSylR100::tR753_R763BoardCalibrator"},
    {"PXI-R763",  kQRT,    kPell, 8, 14,  8, 0, 0x4000000, true,  0, 0,  0,         false, true,  k763, false, 9, 9,  "nSylR100::tR753_R763BoardCalibrator"},
    {"PXI-R773",  kQRT,    kNP,   8, 16, 80, 0, 0xFF0,     false, 0, 0,  0,         false, false, "",   false, 9, 1,  "nSylR100::tR773Calibrator"},
    {"PXIe-R754", kTarsel, kNP2,  4, 16,  5, 0, 0x7FFC,    true,  2, 16, 0x1FFF,    false, true,  "",   true,  0, 10, "nSylR100::tTarselSylvarBoardCalibrator"},
};
// clang-format on

const tFacts* findFacts(const tBoardDescriptor& board) {
    const auto* const row = std::ranges::find(kFacts, board.name, &tFacts::name);
    if (row != std::end(kFacts))
        return row;
    // Records a failure without leaving the test, so the caller can skip this board and go on with
    // the next.
    ADD_FAILURE() << "kFacts needs a row of " << board.name;
    return nullptr;
}

}  // namespace

TEST(boardDescriptor, everyModelHasWhatItIsSoldWith) {
    // Equal sizes catch a row left behind for a model that the loop below would never visit.
    EXPECT_EQ(getBoardDescriptors().size(), std::size(kFacts));
    for (const tBoardDescriptor& board : getBoardDescriptors()) {
        SCOPED_TRACE(board.name);
        const tFacts* const row = findFacts(board);
        if (row == nullptr)
            continue;
        const tFacts& facts = *row;
        EXPECT_EQ(board.generationTag, facts.generation);
        EXPECT_EQ(board.variantTag, facts.variant);

        const tAIRecord& input = *board.aiRecord;
        EXPECT_EQ(input.channelCount, facts.inputs);
        EXPECT_EQ(input.converter->parameters->resolution, facts.inputBits);
        EXPECT_EQ(input.converter->parameters->minimumDivisor, facts.conversionTicks);
        EXPECT_EQ(input.converter->minimumDivisor, facts.conversionTicks);
        EXPECT_EQ(input.converter->parameters->scanCountOffset, facts.scanLag);
        EXPECT_EQ(input.fifo->sizeInBytes, facts.inputFIFOBytes);
        EXPECT_EQ(input.analogTrigger != nullptr, facts.hasTrigger);

        // A mismatch here ends the whole test, so later boards go unchecked. The condition below
        // is still needed for boards that rightly have no outputs.
        ASSERT_EQ(board.aoRecord != nullptr, facts.outputs != 0);
        if (board.aoRecord != nullptr) {
            EXPECT_EQ(board.aoRecord->channelCount, facts.outputs);
            EXPECT_EQ(board.aoRecord->resolution, facts.outputBits);
            EXPECT_EQ(board.aoRecord->fifoSize, facts.outputFIFO);
        }
        EXPECT_EQ(board.dioRecord->hasFixedDirections(), facts.hasFixedLines);
        EXPECT_EQ(board.cdioRecord != nullptr, facts.hasCDIO);
        EXPECT_EQ(board.fpgaRecord != nullptr ? board.fpgaRecord->fileName : "", facts.fpga);
        EXPECT_EQ(board.hasPLL, facts.hasPLL);
        EXPECT_EQ(static_cast<u32>(board.eepromRecord->chip), facts.eeprom);
        EXPECT_EQ(static_cast<u32>(board.eepromRecord->contentMap), facts.contentMap);
        EXPECT_EQ(board.calRecord->boardCalibratorName, facts.calibrator);
    }
}

// Records are shared between models, so each must fit every board that points to it.
TEST(boardDescriptor, theRecordsOfABoardAgreeWithEachOther) {
    for (const tBoardDescriptor& board : getBoardDescriptors()) {
        SCOPED_TRACE(board.name);
        // kQRT boards count as older and all others must follow the kTarsel rules, so a third
        // generation would need its own case here.
        const bool isOlder = board.generationTag == kQRT;
        EXPECT_EQ(board.qrtRecord != nullptr, isOlder);
        EXPECT_EQ(board.lineFilterRecord != nullptr, !isOlder);
        EXPECT_EQ(board.timingRecord->hasReferenceClock, !isOlder);
        EXPECT_EQ(board.aiRecord->timing->chipOptions != nullptr, isOlder);
        EXPECT_EQ(board.busRecord->dmaChannelCount, isOlder ? 3u : 8u);
        // The text before the first hyphen must name the bus: PXIe-R754 gives PXIe, which is
        // expected for any kind other than kPCI and kPXI.
        EXPECT_EQ(board.name.substr(0, board.name.find('-')), board.busRecord->kind == tBusKind::kPCI ? "PCI"
                                                              : board.busRecord->kind == tBusKind::kPXI
                                                                  ? "PXI"
                                                                  : "PXIe");
        // The model number without its bus prefix, such as R740, must first occur at offset 16 of
        // the topic, so exactly 16 characters come before it.
        EXPECT_EQ(board.pinoutTopic.find(board.name.substr(board.name.find('-') + 1)), 16u);

        // kLpl boards need a window on both input and output; kPell boards need only the input
        // one, having no analog output.
        const bool hasInputWindow = board.variantTag == kLpl || board.variantTag == kPell;
        EXPECT_EQ(board.aiRecord->fifo->inputWindow != nullptr, hasInputWindow);
        if (board.aoRecord != nullptr) {
            EXPECT_EQ(board.aoRecord->outputWindow != nullptr, board.variantTag == kLpl);
            EXPECT_EQ(board.aoRecord->qrtOptions != nullptr, isOlder);
            EXPECT_EQ(board.aoRecord->tarselOptions != nullptr, !isOlder);
        }

        const u32 outputs = board.aoRecord != nullptr ? board.aoRecord->channelCount : 0;
        EXPECT_EQ(board.routingRecord->aiChannels.size(), board.aiRecord->channelCount);
        EXPECT_EQ(board.routingRecord->aoChannels.size(), outputs);

        const tAIRangeTable& ranges = *board.aiRecord->converter->frontEnd->ranges;
        // A supported range with no code entry could not be turned into codes, and one with two
        // would be ambiguous, so the count must be exactly one.
        for (const tScaledRange* range : ranges.supportedRanges)
            EXPECT_EQ(std::ranges::count(ranges.codeEntries, range, &tRangeCode::range), 1);

        const tCalRecord& calibration = *board.calRecord;
        // Older boards describe calibration by caldac maps and newer ones by ranges, so a
        // calRecord shared across generations would fail here. The output map also needs outputs:
        // PCI-R752 must have an input map only.
        EXPECT_EQ(calibration.aiCaldacs != nullptr, isOlder);
        EXPECT_EQ(calibration.aoCaldacs != nullptr, isOlder && outputs != 0);
        EXPECT_EQ(calibration.ranges != nullptr, !isOlder);
        EXPECT_EQ(calibration.temperatureRange != nullptr,
                  calibration.temperatureSensor == tTemperatureSensorKind::kLM50);
        for (const auto& [map, channels] : {std::pair(calibration.aiCaldacs, board.aiRecord->channelCount),
                                            {calibration.aoCaldacs, outputs}}) {
            if (map == nullptr)
                continue;
            EXPECT_FALSE((*map)[0].empty());
            // An item is either unused or has at least one entry per channel: with 4 inputs, 0, 4
            // or 5 entries pass and 2 fail.
            for (const auto& outputsOfItem : *map)
                EXPECT_TRUE(outputsOfItem.empty() || outputsOfItem.size() >= channels);
        }
    }
}

TEST(boardDescriptor, digitalChannelsFollowThePorts) {
    for (const tBoardDescriptor& board : getBoardDescriptors()) {
        SCOPED_TRACE(board.name);
        std::set<std::pair<i32, i32>> lines;
        // The list is ordered: a port entry comes first and its lines follow, so port and
        // lineInPort carry the current place from one entry to the next.
        const tPhysicalChannelEntry* port = nullptr;
        u32 lineInPort = 0;
        for (const tPhysicalChannelEntry& channel : board.routingRecord->digitalChannels) {
            if (channel.isPort) {
                port = &channel;
                lineInPort = 0;
                continue;
            }
            ASSERT_NE(port, nullptr);
            ASSERT_LT(lineInPort, port->lineNames.size());
            EXPECT_EQ(channel.name, port->lineNames[lineInPort++]);
            EXPECT_FALSE(channel.expertName.empty());
            // emplace reports false for a pair already held, so a line listed twice fails even
            // though the set would hide it.
            EXPECT_TRUE(lines.emplace(channel.keyA, channel.keyB).second);
        }
        std::set<std::pair<i32, i32>> expected;
        for (u32 number = 0; number < board.dioRecord->ports.size(); ++number) {
            for (u32 line = 0; line < board.dioRecord->ports[number].lineCount; ++line)
                expected.emplace(number, line);
        }
        // Set equality catches both missing and surplus lines: a port 0 with lineCount 2 requires
        // exactly (0, 0) and (0, 1) for that port.
        EXPECT_EQ(lines, expected);
    }
}

TEST(boardDescriptor, boardsAreFoundByTheirProductID) {
    std::set<u32> ids;
    for (const tBoardDescriptor& board : getBoardDescriptors()) {
        tStatus2 status;
        EXPECT_EQ(findBoardDescriptor(board.productID, status), &board);
        EXPECT_EQ(status.code, 0);
        // insert runs only if the ID lies in 1 to 0xFFFE, and its second is false for an ID that
        // an earlier board already used.
        EXPECT_TRUE(board.productID != 0 && board.productID < 0xFFFF && ids.insert(board.productID).second);
    }
    // kPXI_R784 is a defined product ID without a board descriptor, so having a constant is not
    // enough to be supported.
    for (u32 unknown : {0u, 0xFFFFFFFFu, nProductID::kPXI_R784}) {
        tStatus2 status;
        status.code = 5;
        EXPECT_EQ(findBoardDescriptor(unknown, status), nullptr);
        EXPECT_EQ(status.code, kStatusProductNotSupported);
    }
    // Both IDs are known to their tables, so null here comes from the error passed in, whose code
    // must survive.
    tStatus2 failed;
    failed.code = -1;
    EXPECT_EQ(findBoardDescriptor(nProductID::kPCI_R740, failed), nullptr);
    EXPECT_EQ(findCounterDeviceDescriptor(nProductID::kPCI_R784, failed), nullptr);
    EXPECT_EQ(failed.code, -1);
}

TEST(boardDescriptor, aDeviceIsAskedForItsProductID) {
    tStatus2 status;
    // The simulated host keeps its devices until they are removed, hence the removal at the end.
    // Device 4 exists but has an ID that no board uses.
    nKvHostSim::addDevice({.id = 3, .productID = nProductID::kPXI_R750}, &status.code);
    nKvHostSim::addDevice({.id = 4, .productID = 0x1234}, &status.code);
    const tBoardDescriptor* board = findBoardDescriptorForDevice(3, status);
    ASSERT_NE(board, nullptr);
    EXPECT_EQ(board->name, "PXI-R750");
    // An absent device gives null and no error, while a present device with an unknown ID gives an
    // error. This case must run first, since the next one leaves its error in the shared status.
    EXPECT_EQ(findBoardDescriptorForDevice(5, status), nullptr);
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ(findBoardDescriptorForDevice(4, status), nullptr);
    EXPECT_EQ(status.code, kStatusProductNotSupported);
    nKvHostSim::removeDevice(3);
    nKvHostSim::removeDevice(4);
}

TEST(counterDevices, everyProductBelongsToOneRecord) {
    // Expected number of product IDs per row, in table order: the eighth record lists 34, and the
    // rows add up to 61 distinct IDs.
    constexpr u32 kCounts[kCounterDeviceCount] = {1, 1, 1, 1, 1, 1, 1, 34, 8, 4, 4, 2, 2};
    std::set<u32> ids;
    for (u32 row = 0; row < kCounterDeviceCount; ++row) {
        const tCounterDeviceDescriptor& device = getCounterDeviceDescriptors()[row];
        EXPECT_EQ(device.productIDs.size(), kCounts[row]) << device.name << ": a new board counts here too";
        for (u32 id : device.productIDs) {
            tStatus2 status;
            EXPECT_TRUE(ids.insert(id).second) << device.name;
            EXPECT_EQ(findCounterDeviceDescriptor(id, status), &device);
        }
    }
    for (const tBoardDescriptor& board : getBoardDescriptors()) {
        tStatus2 status;
        const tCounterDeviceDescriptor* device = findCounterDeviceDescriptor(board.productID, status);
        if (board.generationTag == kTarsel) {
            ASSERT_NE(device, nullptr) << "boards/counterDevices.cpp lacks " << board.name;
            if (const tFacts* const facts = findFacts(board)) {
                // Fixed digital lines select the isolated record: PCI-R784 has them, PXIe-R754
                // does not.
                EXPECT_EQ(device->name, facts->hasFixedLines ? "TarselSylvarIsolated37Pin" : "TarselSylvar");
            }
            EXPECT_EQ(device->filterLineManagerName, "nSylX100::tTarselLineFilterExpert");
        } else {
            // A kQRT board has no counter device record, and asking for one is an error rather
            // than a quiet null.
            EXPECT_EQ(device, nullptr);
            EXPECT_EQ(status.code, kStatusProductNotSupported);
        }
    }
    tStatus2 status;
    EXPECT_EQ(findCounterDeviceDescriptor(0xFFFFFFFF, status), nullptr);  // what a dead device reads
    EXPECT_EQ(status.code, kStatusProductNotSupported);
}
