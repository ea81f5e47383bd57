// Run by the build: turns the route tables into the packed streams of the six topographies, as C++.
//
//     packTopographies OUTPUT.cpp

#include <algorithm>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>
#include <stdexcept>

#include "kvvaror/topographies/routeTables.h"

namespace {

using namespace nKvRoute210;
using namespace nSylR100::nTopographies;

// One topography, from the rows that hold for its family.
class tTopographyBuilder {
  public:
    explicit tTopographyBuilder(const tRecord& record) : record_(record) {
        // Each group gets one unbroken run of nodes before any link is read, since findNode hands
        // them out from these runs. Groups of 3 and 2 nodes get 0 to 2 and 3 to 4.
        for (const tNodeGroup& group : record.family.groups) {
            const auto first = static_cast<u16>(nodes.size());
            nodes.resize(nodes.size() + group.nodeCount);
            freeNodes_[group.block] = {first, static_cast<u16>(nodes.size())};
        }
        // The order of these passes settles the numbers of terminals and nodes and the order of
        // the connections, so changing it changes the packed streams.
        for (const tSelectorRow& selector : kSelectors)
            addSelector(selector);
        for (const tSignalRow& signal : kOutputSignals)
            addOutputSignal(signal);
        for (const tSignalRow& input : kInputSignals)
            addSharedSignal(input);
        for (const tLinkRow& link : kLinks)
            connect(link);
    }

    tTopographyInformation information;
    std::vector<tComponentConfigurationNode> nodes;

  private:
    // Families are a set of bits, and member is the bit of this one.
    bool holds(tFamilies families) const { return (families & record_.family.member) != 0; }

    void addSelector(const tSelectorRow& selector) {
        // Both the selector and the source must hold for the family; connect tests the latter. The
        // second node is a polarity here, so it gets 0 for the plain signal and the source's own
        // value for the inverted one. Rows without a name are codes that nothing is connected to.
        const auto add = [&](const tSourceRow& source) {
            if (!source.name.empty() && holds(selector.families))
                connect({source.name, selector.name, source.families, selector.nodes.select, source.code,
                         selector.nodes.polarity},
                        0, source.inverted);
        };
        if (selector.takesInputSignals) {
            for (const tSignalRow& input : kInputSignals)
                add({input.name, input.code, input.families, kInverts});
        }
        std::ranges::for_each(selector.sources, add);
    }

    void addOutputSignal(const tSignalRow& signal) {
        if (!holds(signal.families))
            return;
        for (const tOutputRow& line : kOutputs)
            connect({signal.name, line.name, line.families, line.select, signal.code, line.enable});
        // The signal's code is also the number of its PFI line: code 3 leaves on the fourth entry
        // of kPFI. A code beyond the table throws.
        connect({signal.name, kPFI.at(signal.code), kOlder, olderPFIEnable(signal.code), 1});
    }

    void addSharedSignal(const tSignalRow& input) {
        // A name that is not a PFI line gives the size of the table, and the test below then
        // leaves it out.
        const auto number = static_cast<u32>(std::ranges::find(kPFI, input.name) - kPFI.begin());
        if (number < kPFI.size() && holds(input.families))
            connect({input.name, kSharedSignal, kNewer, kSharedSignalSelect, number});
    }

    // The second node of a link is an enable, unless other values are given for it.
    void connect(const tLinkRow& link, u32 option = 1, u32 invertedOption = kCannotInvert) {
        // Rows of other families are dropped before their names are looked up, so they use up no
        // numbers. The braces evaluate from left to right, which keeps the numbering the same from
        // run to run.
        if (holds(link.families))
            information.connections.push_back({findTerminal(link.source), findTerminal(link.destination),
                                               findNode(link.select), findNode(link.enable), link.value,
                                               option, invertedOption, 0});
    }

    // Terminals and nodes get their numbers when they are first named.
    u16 findTerminal(tText name) {
        const auto [entry, isNew] = terminals_.try_emplace(name, information.terminals.size());
        if (isNew)
            information.terminals.push_back(
                {spell(name), findTerminalSet(name), std::ranges::count(kInternalTerminals, name) != 0});
        return entry->second;
    }

    // A node is known by its block and attribute, so links that name the same one share its
    // number, and the idle value of the first naming stays.
    u16 findNode(const tNode& node) {
        if (!node.exists)
            return kNoNode;
        auto& [next, end] = freeNodes_.at(node.block);
        const auto [entry, isNew] = nodeNumbers_.try_emplace({node.block, node.attribute}, next);
        // Thrown before anything is written, as the next node would belong to another group. In a
        // run from 0 to 2, the fourth new attribute finds next at 3, which is the end.
        if (isNew && next == end)
            throw std::length_error("a group has too few nodes");
        if (isNew)
            nodes[next++] = {node.attribute, node.idleValue};
        return entry->second;
    }

    // The tables use the XSYN names throughout. A PXI board shows the PXI name at the same
    // position instead, while the lookup goes on with the name from the table.
    std::string spell(tText name) const {
        if (const auto line = std::ranges::find(kXSYN, name); record_.isPXI && line != kXSYN.end())
            name = kPXITrig[line - kXSYN.begin()];
        return {name.begin(), name.end()};
    }

    u8 findTerminalSet(tText name) const {
        const auto sets = record_.family.terminalSets;
        // The first row that fits decides, so a longer beginning must come before a shorter one
        // that it starts with. The answer is the position of the set in the family's own list.
        for (const tTerminalSetRow& row : kTerminalSets) {
            if (holds(row.families) && name.starts_with(row.beginning))
                return static_cast<u8>(std::ranges::find(sets, row.set) - sets.begin());
        }
        return kAlwaysThere;
    }

    // A reference, so the record must outlive the builder.
    const tRecord& record_;
    std::map<tText, u16> terminals_;
    std::map<std::pair<tBlock, u32>, u16> nodeNumbers_;
    // The next free node of each block, and the end of its run.
    std::map<tBlock, std::pair<u16, u16>> freeNodes_;
};

// The compiler fills the array up with zeros.
template <class T>
void writeArray(std::ostream& out, const std::string& declaration, u32 size, const std::vector<T>& values) {
    constexpr u32 kValuesPerLine = 24;
    // An empty table means that its packing failed. Throwing here ends the run instead of writing
    // an array of zeros.
    if (values.empty() || values.size() > size)
        throw std::length_error(declaration + " does not fit its stated size");
    out << "constexpr " << declaration << '[' << size << "] = {";
    // Bytes are widened to u32, since a stream would print a u8 as a character.
    for (u32 count = 0; const u32 value : values)
        out << (count++ % kValuesPerLine == 0 ? "\n    " : "") << value << ',';
    out << "\n};\n";
}

// Answers the initialiser of its tPackedStream.
std::string writeTable(std::ostream& out, const std::string& name, const tTableSize& size,
                       const nKvRoute230::tPackedTable& table) {
    writeArray(out, "u8 " + name + "Bytes", size.compressed, table.stream);
    writeArray(out, "u32 " + name + "Words", size.words, table.words);
    return '{' + name + "Bytes, " + name + "Words}";
}

std::string makeSource() {
    std::ostringstream out;
    out << "// Made by packTopographies from routeTables.h.\n"
           "#include \"kvvaror/topographies/topographyRecords.h\"\n\n"
           "namespace nSylR100::nTopographies {\n\n";
    // The rows name the arrays, so they are held back until all arrays have been written to the
    // output. Their order is that of the kinds, which makes the kind the index into
    // kPackedStreams.
    std::string rows;
    for (u32 kind = 0; kind < kKindCount; ++kind) {
        const tRecord& record = kRecords[kind];
        const tTopographyBuilder built(record);
        nKvDiag100::tStatus2 status;  // a table that failed is empty
        const auto topography = nKvRoute230::packTopography(built.information, record.family.vertexCount,
                                                            record.topography.expanded, status);
        const auto components = nKvRoute230::packComponents(built.nodes, record.components.expanded, status);
        const std::string number = std::to_string(kind);
        // The call writes its arrays to out straight away, and just the initialiser joins the row.
        rows += "    {" + writeTable(out, "kTopography" + number, record.topography, topography);
        rows += ", " + writeTable(out, "kComponents" + number, record.components, components) + "},\n";
    }
    out << "\nconstinit const std::array<tPackedStreams, kKindCount> kPackedStreams{{\n"
        << rows << "}};\n\n}\n";
    return out.str();
}

}  // namespace

int main(int argumentCount, char** arguments) {
    try {
        if (argumentCount != 2)
            throw std::invalid_argument("give the name of the file to write");
        // The text is complete before the file is opened, so a table that fails leaves an earlier
        // output as it was.
        const std::string source = makeSource();
        // Without the flush, a full disk might show up only when the stream is destroyed, after
        // the test.
        if (!(std::ofstream(arguments[1]) << source << std::flush))
            throw std::runtime_error("the file could not be written");
        return 0;
    } catch (const std::exception& failure) {
        std::cerr << "packTopographies: " << failure.what() << '\n';
        // A result other than 0 tells the build that the step failed.
        return 1;
    }
}
