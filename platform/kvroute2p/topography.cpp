/*
 * Packs a board's terminals, connections and component nodes into zlib streams and expands them
 * again. Packing lays the records end to end as raw bytes, pads them with zeros to the stated size
 * and compresses them, while the counts go into a separate list of words. Expanding checks
 * version, format and size, then takes the records off in the same order, so both directions must
 * change together. The expanded data belong to a handle, and the returned pointers lead into it
 * until its cleanup.
 */
#include "kvroute2p/topography.h"

#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>

#include "kvdiagp/statusHelpers.h"

namespace nKvRoute230 {

using namespace nKvRoute210;
using nKvDiag100::tStatus2;

// Owns the result of one expansion. A topography fills the first member and components fill the
// second; the other stays empty.
struct tDecompression {
    tTopographyInformation information;
    std::vector<tComponentConfigurationNode> nodes;
};

namespace {

// An expanded topography is its terminals, its connections and the zero-terminated names; expanded components
// are the nodes. Zeros fill both up to their stated size.
struct tTerminalRecord {
    u32 nameOffset;
    u8 terminalSet, isInternal;
    u16 reserved;
};
static_assert(std::endian::native == std::endian::little, "records are streamed as they lie in memory");
// The records are copied byte for byte, so a changed size or hidden padding would change the
// stream format.
static_assert(sizeof(tTerminalRecord) == 8 && sizeof(tConnection) == 24 &&
              sizeof(tComponentConfigurationNode) == 24);

// Goes into the first word of each table. expandTable refuses any other value, so a new record
// layout needs a new number here.
constexpr u32 kStreamFormat = 1;
// The packing functions fill the words by position, so this order must match their lists. The last
// entry is the number of words needed.
enum tTopographyWord : u32 {
    kFormatWord,
    kTerminalsWord,
    kConnectionsWord,
    kNameBytesWord,
    kTopographyWords
};
enum tComponentWord : u32 { kNodesWord = 1, kComponentWords };

template <class Records>
void appendRecords(std::vector<u8>& bytes, const Records& records) {
    const auto* const first = reinterpret_cast<const u8*>(records.data());
    bytes.insert(bytes.end(), first, first + std::span(records).size_bytes());
}

// False when the bytes end before the records.
template <class Records>
bool takeRecords(std::span<const u8>& bytes, u32 count, Records& records) {
    constexpr std::size_t kSize = sizeof(typename Records::value_type);
    // Dividing avoids an overflow in count times size, and testing before the resize keeps a
    // damaged count from allocating memory. With 50 bytes left and records of 24, 50 / 24 is 2, so
    // a count of 3 is refused.
    if (count > bytes.size() / kSize)
        return false;
    records.resize(count);
    std::copy_n(bytes.data(), count * kSize, reinterpret_cast<u8*>(records.data()));
    // Moves the caller's view on, so that the next call starts at the following table.
    bytes = bytes.subspan(count * kSize);
    return true;
}

// `write` fills the bytes and the words, and says whether it could.
template <class Write>
tPackedTable packTable(u32 expandedSize, tStatus2& status, Write write) {
    tPackedTable table;
    tryAllocate(&status.code, [&] {
        std::vector<u8> bytes;
        if (!write(bytes, table.words) || bytes.size() > expandedSize)
            return raise(status, kStatusInconsistent);
        bytes.resize(expandedSize);
        // zlib takes the room from this variable and puts the length used back into it, hence the
        // second resize below.
        uLongf size = compressBound(expandedSize);
        table.stream.resize(size);
        if (compress2(table.stream.data(), &size, bytes.data(), expandedSize, Z_BEST_COMPRESSION) != Z_OK)
            return raise(status, kStatusNoMemory);
        table.stream.resize(size);
    });
    return status.code >= 0 ? table : tPackedTable();
}

// `read` takes the expanded bytes apart, and says whether they were sound.
template <class Read>
tDecompression* expandTable(u32 generatorVersion, u32 expandedSize, std::span<const u8> stream,
                            std::span<const u32> words, u32 wordsNeeded, tStatus2& status, Read read) {
    std::unique_ptr<tDecompression> expansion;
    tryAllocate(&status.code, [&] {
        // The number of words is tested before the first one is read, and read relies on this test
        // for the others.
        if (generatorVersion != kGeneratorVersion || words.size() < wordsNeeded ||
            words[kFormatWord] != kStreamFormat)
            return raise(status, kStatusInconsistent);
        expansion = std::make_unique<tDecompression>();
        std::vector<u8> bytes(expandedSize);
        uLongf size = expandedSize;
        const int result = uncompress(bytes.data(), &size, stream.data(), stream.size());
        // zlib also reports success for a stream that expands to fewer bytes than stated, so the
        // length is compared too. The records are read last, from a buffer known to be full.
        if (result != Z_OK || size != expandedSize || !read(bytes, *expansion))
            raise(status, result == Z_MEM_ERROR ? kStatusNoMemory : kStatusInconsistent);
    });
    return status.code >= 0 ? expansion.release() : nullptr;
}

bool readTopography(std::span<const u8> bytes, const u32* words, tTopographyInformation& information) {
    std::vector<tTerminalRecord> records;
    std::string names;
    if (!takeRecords(bytes, words[kTerminalsWord], records) ||
        !takeRecords(bytes, words[kConnectionsWord], information.connections) ||
        !takeRecords(bytes, words[kNameBytesWord], names))
        return false;
    for (const tTerminalRecord& record : records) {
        const bool isSetKnown = record.terminalSet < kTerminalSetCount || record.terminalSet == kAlwaysThere;
        // Covers two cases at once: an offset beyond the names and a name without a terminator
        // both find nothing. The string built from the pointer below therefore ends inside the
        // block.
        if (!isSetKnown || names.find('\0', record.nameOffset) == std::string::npos)
            return false;
        information.terminals.push_back(
            {&names[record.nameOffset], record.terminalSet, record.isInternal != 0});
    }
    // Each connection must join two terminals of the list, so later code can use these indices
    // without a range test.
    return std::ranges::all_of(information.connections, [&](const tConnection& connection) {
        return connection.source < records.size() && connection.destination < records.size();
    });
}

}  // namespace

tPackedTable packTopography(const tTopographyInformation& information, u32 vertexCount, u32 expandedSize,
                            tStatus2& status) {
    return packTable(expandedSize, status, [&](std::vector<u8>& bytes, std::vector<u32>& words) {
        // The leading zero makes offset 0 an empty name, which the filling terminals share.
        // Terminals "A" and "BC" get offsets 1 and 3, and the block is 6 bytes long.
        std::string names(1, '\0');  // of the terminals that fill the list
        std::vector<tTerminalRecord> records;
        for (const tTerminal& terminal : information.terminals) {
            records.push_back({static_cast<u32>(names.size()), terminal.terminalSet, terminal.isInternal, 0});
            names += terminal.name + '\0';
        }
        records.resize(vertexCount, {0, kAlwaysThere, 0, 0});
        appendRecords(bytes, records);
        appendRecords(bytes, information.connections);
        appendRecords(bytes, names);
        words = {kStreamFormat, vertexCount, static_cast<u32>(information.connections.size()),
                 static_cast<u32>(names.size())};
        // The resize has already cut a list that is too long, so the original length is compared
        // and packTable then reports the error.
        return information.terminals.size() <= vertexCount;
    });
}

tPackedTable packComponents(const std::vector<tComponentConfigurationNode>& nodes, u32 expandedSize,
                            tStatus2& status) {
    return packTable(expandedSize, status, [&](std::vector<u8>& bytes, std::vector<u32>& words) {
        appendRecords(bytes, nodes);
        // The count keeps the padding from being read as nodes: two nodes take 48 bytes, and in an
        // expanded size of 72 the last 24 are not a third.
        words = {kStreamFormat, static_cast<u32>(nodes.size())};
        return true;
    });
}

const tTopographyInformation* tDecompressor::decompressTopography(u32 generatorVersion, u32 expandedSize,
                                                                  const u8* stream, u32 compressedSize,
                                                                  const u32* words, u32 wordCount,
                                                                  const char* const* terminalSetNames,
                                                                  tDecompression*& handle, tStatus2& status) {
    handle = expandTable(generatorVersion, expandedSize, {stream, compressedSize}, {words, wordCount},
                         kTopographyWords, status, [&](std::span<const u8> bytes, tDecompression& expansion) {
                             // Reads exactly kTerminalSetCount names and copies them, so the
                             // caller's array may go afterwards.
                             std::copy_n(terminalSetNames, kTerminalSetCount,
                                         expansion.information.terminalSetNames.begin());
                             return readTopography(bytes, words, expansion.information);
                         });
    return handle != nullptr ? &handle->information : nullptr;
}

const tComponentConfigurationNode* tDecompressor::decompressComponents(u32 generatorVersion, u32 expandedSize,
                                                                       const u8* stream, u32 compressedSize,
                                                                       const u32* words, u32 wordCount,
                                                                       tDecompression*& handle,
                                                                       tStatus2& status) {
    handle = expandTable(generatorVersion, expandedSize, {stream, compressedSize}, {words, wordCount},
                         kComponentWords, status, [&](std::span<const u8> bytes, tDecompression& expansion) {
                             return takeRecords(bytes, words[kNodesWord], expansion.nodes);
                         });
    // An empty table may give a null pointer without an error; the handle is not null then.
    return handle != nullptr ? handle->nodes.data() : nullptr;
}

void tDecompressor::cleanupTopographyDecompression(const tTopographyInformation*, tDecompression* handle,
                                                   tStatus2&) {
    // Frees the information as well, since it lies inside the handle.
    delete handle;
}

void tDecompressor::cleanupComponentDecompression(const tComponentConfigurationNode*, tDecompression* handle,
                                                  tStatus2&) {
    delete handle;
}

}  // namespace nKvRoute230
