#pragma once

#include <array>
#include <string>
#include <vector>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"

// A board's terminals and the connections between them. Whatever holds one setting at a time (a selector, a
// polarity bit, an output enable) is a node; a connection asks for a value in up to two of them. Routes may
// share a node while they ask for the same value.
namespace nKvRoute210 {

inline constexpr u32 kGeneratorVersion = 0x01004012;
inline constexpr u32 kTerminalSetCount = 32;
inline constexpr u8 kAlwaysThere = 255;  // in the place of a terminal set
inline constexpr u16 kNoNode = 0xFFFF;
inline constexpr u32 kCannotInvert = 0xFFFFFFFF;
inline constexpr u32 kNoAttribute = 0xFFFFFFFF;

// Internal terminals stand only inside a path, all others only at its ends: no signal passes through a pin.
struct tTerminal {
    std::string name;  // empty: fills the list, and is never found
    u8 terminalSet = kAlwaysThere;
    bool isInternal = false;
};

struct tConnection {
    u16 source, destination;     // terminal indices
    u16 selectNode, optionNode;  // node indices over all groups
    u32 selectValue, optionValue;
    u32 invertedOptionValue;
    u32 reserved;
};

struct tTopographyInformation {
    std::vector<tTerminal> terminals;
    std::vector<tConnection> connections;
    std::array<std::string, kTerminalSetCount> terminalSetNames;
};

struct tComponentConfigurationNode {
    u32 attributeID = kNoAttribute;  // of the group's routable; without one the node is only reserved
    u32 idleValue = 0;               // written when the last route on the node goes
    std::array<u32, 4> reserved{};
};

class iTopography : public virtual nKvBroker100::iCloneableExternalizable {
  public:
    virtual const tTopographyInformation* getTopography() const = 0;  // null while no reference is held
};

}  // namespace nKvRoute210

namespace nKvRoute230 {

// Calls may come from several threads.
class iReferenceCountingTopography : public virtual nKvRoute210::iTopography {
  public:
    virtual void addReference(nKvDiag100::tStatus2& status) = 0;
    virtual void releaseReference(nKvDiag100::tStatus2& status) = 0;
};

// The tables lie in the module as zlib streams, each with a few words that tell what it holds.
struct tPackedTable {
    std::vector<u8> stream;
    std::vector<u32> words;
};

// kStatusInconsistent when the data do not fit the sizes.
tPackedTable packTopography(const nKvRoute210::tTopographyInformation& information, u32 vertexCount,
                            u32 expandedSize, nKvDiag100::tStatus2& status);
tPackedTable packComponents(const std::vector<nKvRoute210::tComponentConfigurationNode>& nodes,
                            u32 expandedSize, nKvDiag100::tStatus2& status);

struct tDecompression;

// A result lives until its cleanup, which accepts nulls. Damaged data give kStatusInconsistent, null and a
// null handle.
class tDecompressor {
  public:
    static const nKvRoute210::tTopographyInformation* decompressTopography(
        u32 generatorVersion, u32 expandedSize, const u8* stream, u32 compressedSize, const u32* words,
        u32 wordCount, const char* const* terminalSetNames, tDecompression*& handle,
        nKvDiag100::tStatus2& status);
    static void cleanupTopographyDecompression(const nKvRoute210::tTopographyInformation* information,
                                               tDecompression* handle, nKvDiag100::tStatus2& status);

    static const nKvRoute210::tComponentConfigurationNode* decompressComponents(
        u32 generatorVersion, u32 expandedSize, const u8* stream, u32 compressedSize, const u32* words,
        u32 wordCount, tDecompression*& handle, nKvDiag100::tStatus2& status);
    static void cleanupComponentDecompression(const nKvRoute210::tComponentConfigurationNode* nodes,
                                              tDecompression* handle, nKvDiag100::tStatus2& status);
};

}  // namespace nKvRoute230
