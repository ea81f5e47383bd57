#pragma once

#include <optional>
#include <vector>

#include "kvdevcfgp/configuration.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

// The size of a counter on the older boards, and on the newer ones.
inline constexpr u32 kOlderCounterBits = 24, kNewerCounterBits = 32;

// One question to the attribute reflector, and the answers that take more than a line. Each answer relies on
// the descriptor's records that its row in the reflector's table asks for. An empty optional means that the
// board has no such value, and after an error no answer counts. Lists throw when memory runs out.
struct tCapabilityQuery {
    using tIntegers = std::vector<i32>;
    using tReals = std::vector<f64>;
    using tChannels = std::span<const nSylRLP100::tPhysicalChannelEntry>;
    using tCatalogue = nSylRLP100::tPhysicalChannelDescriptor;

    struct tUsage {
        i32 channelType, usage;
    };
    struct tChoice {
        i32 value;
        bool isOffered = true;
    };

    const nSylRLP100::tBoardDescriptor& board;
    const nKvTaskS100::tCaseInsensitiveWString& channel;
    nKvDevCfg100::tDevCfgConfiguration* configuration;  // may be null
    const nKvBroker100::tGUID& device;
    nKvDiag100::tStatus2& status;

    bool isNewer() const { return board.generationTag == nSylRLP100::tGenerationTag::kTarsel; }
    const nSylRLP100::tAIRecord& ai() const { return *board.aiRecord; }
    const nSylRLP100::tAOCapabilityRecord& ao() const { return *board.aoRecord; }
    const nSylRLP100::tTimebaseRecord& timebases() const { return *board.timingRecord; }
    const nSylRLP100::tFunctionValueRecord& values() const { return *board.functionValueRecord; }
    const nSylRLP100::tAIFrontEndCaps* findFrontEnd() const;

    static tIntegers listOffered(std::initializer_list<tChoice> choices);
    static tIntegers listSampleModes(bool hasSinglePoint);

    // Rates in hertz.
    std::optional<f64> getRate(u32 divisor) const;  // nothing without timebases, or for 0
    std::optional<f64> getSlowestRate(u32 largestDivisor) const;
    std::optional<f64> getMasterTimebaseRate() const;
    tReals listTimebases() const;
    f64 getFastestTimebase() const;

    std::optional<f64> getSlowestInputRate() const;
    u32 getInputResolution() const;
    tIntegers listCouplings() const;
    // One end of each range of the channel, widest range first, not clipped to the board's limits.
    tReals listRangeEnds(nSylRLP100::tScaledNumber nSylRLP100::tScaledRange::* end) const;
    // Pairs of minimum and maximum: those from zero upwards first, then by growing width.
    std::optional<tReals> listInputRanges(i32 usage, i16 unit) const;
    std::optional<tReals> listExcitations(i16 unit) const;
    tIntegers listTerminalConfigurations(tChannels tCatalogue::* channels) const;

    nSylRLP100::tVoltageSpan getOutputLimits() const;
    std::optional<tReals> listOutputVoltageRanges() const;
    std::optional<tReals> listOutputCurrentRanges() const;

    bool hasClockedLines(tUsage usage) const;
    bool isClocked(tUsage usage) const;  // the channel: a line, a port or a range of lines
    std::optional<tIntegers> listLineSampleModes(tUsage usage) const;
    std::optional<u32> countLinesInPort(tUsage usage) const;

  private:
    using tEntry = nSylRLP100::tPhysicalChannelEntry;
    using tRanges = std::vector<const nSylRLP100::tScaledRange*>;

    tChannels getChannels(tChannels tCatalogue::* channels) const;
    const tEntry* findChannel(tChannels tCatalogue::* channels, std::u16string_view name) const;
    const tEntry* requireChannel(tChannels tCatalogue::* channels) const;
    u32 getUsageIndex(tUsage usage) const;
    bool hasUsage(const tEntry& entry, tUsage usage) const;
    bool hasUsage(tChannels tCatalogue::* channels, tUsage usage) const;
    const nSylRLP100::tAIRangeTable* findRangeTable() const;
    tRanges listAllowedRanges(const tEntry& input) const;
    const nSylRLP100::tScaledRange* findInUnit(const nSylRLP100::tScaledRange& range, i16 unit) const;
    bool isOnClockedPort(const tEntry& line) const;
    nKvDevCfg100::tDeviceConfiguration* requireDevices() const;
};

}  // namespace nSylR100
