/*
 * Checks two documents against the driver's board descriptors. A descriptor is turned into the
 * text of a table row, boards that differ in their bus alone are joined into one model, and the
 * README must contain the resulting row to the letter. The board guide needs the model's name in
 * the head of its first table.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <map>
#include <sstream>

#include "kvvarorlp/boards/boardDescriptor.h"

namespace {

using namespace nSylRLP100;

// The stream drops trailing zeros and keeps six digits: 1,250,000 gives "1.25 MHz" and 750,000
// gives "750 kHz".
std::string describeRate(f64 hertz) {
    std::ostringstream text;
    if (hertz >= 1e6)
        text << hertz / 1e6 << " MHz";
    else
        text << hertz / 1e3 << " kHz";
    return text.str();
}

// The cells of a board's row behind its name and its buses.
std::string describeFunctions(const tBoardDescriptor& board) {
    std::ostringstream row;
    // The fastest rate is this one divided by the smallest divisor: 20 MHz and a divisor of 40
    // would print as 500 kHz.
    const f64 timebase = board.timingRecord->rate;
    const tAIConverterRecord& converter = *board.aiRecord->converter;
    row << board.aiRecord->channelCount << " x " << converter.parameters->resolution << " bits, "
        << describeRate(timebase / converter.minimumDivisor) << " | ";

    // Prints the last range, then the first, so the text runs upwards where the table begins with
    // its widest range. A single range prints one number.
    const auto ranges = converter.frontEnd->ranges->supportedRanges;
    if (ranges.size() > 1)
        row << ranges.back()->maximum.toDouble() << " to ";
    row << ranges.front()->maximum.toDouble() << " | ";
    row << (board.aiRecord->analogTrigger != nullptr ? "yes" : "-") << " | ";

    if (const tAOCapabilityRecord* const outputs = board.aoRecord)
        row << outputs->channelCount << " x " << outputs->resolution << " bits, "
            << describeRate(timebase / outputs->updateDivisor) << " | ";
    else
        row << "- | ";

    // `clocked` counts the lines of hardware-timed ports, which are part of `lines` too.
    u32 lines = 0, clocked = 0;
    for (const tDigitalPort& port : board.dioRecord->ports) {
        lines += port.lineCount;
        clocked += port.isHardwareTimed ? port.lineCount : 0;
    }
    // With fixed directions port 0 holds the inputs and port 1 the outputs, so there must be two
    // ports.
    if (board.dioRecord->hasFixedDirections())
        row << board.dioRecord->ports[0].lineCount << " in, " << board.dioRecord->ports[1].lineCount
            << " out";
    else
        row << lines;
    row << " | " << (clocked != 0 ? std::to_string(clocked) : "-") << " | ";

    const auto counters = board.routingRecord->counterChannels;
    row << (std::ranges::count(counters, u"freqout", &tPhysicalChannelEntry::name) != 0 ? "yes" : "-");
    return row.str();
}

TEST(Readme, HasARowForEachModelAsItsDescriptorTellsIt) {
    struct tModel {
        std::string buses, functions;
    };
    std::map<std::string, tModel> models;
    for (const tBoardDescriptor& board : getBoardDescriptors()) {
        // "PXIe-R754" splits into the bus "PXIe" and the model "R754".
        const std::size_t dash = board.name.find('-');
        tModel& model = models[std::string(board.name.substr(dash + 1))];
        // The first board of a model supplies the row. Later ones add their bus, so the README
        // must name buses in the order of the descriptors, as in "PCI, PXI".
        if (model.buses.empty())
            model.functions = describeFunctions(board);
        else
            model.buses += ", ";
        model.buses += board.name.substr(0, dash);
        // Boards that share a row must not differ in any cell of it.
        EXPECT_EQ(describeFunctions(board), model.functions) << board.name;
    }

    std::ostringstream readme, boards;
    readme << std::ifstream(README).rdbuf();
    boards << std::ifstream(BOARDS).rdbuf();
    const std::string guide = std::move(boards).str();
    // Cuts out the text from the first table line to the rule below it, so that a model named
    // elsewhere in the guide does not count as a column.
    const std::string head = guide.substr(guide.find("\n| "), guide.find("\n|---") - guide.find("\n| "));
    for (const auto& [name, model] : models) {
        const std::string row = "| " + name + " | " + model.buses + " | " + model.functions + " |\n";
        EXPECT_NE(readme.str().find(row), std::string::npos) << "the README needs this row:\n" << row;
        EXPECT_NE(head.find(name), std::string::npos) << "docs/boards.md needs a column of " << name;
    }
}

}  // namespace
