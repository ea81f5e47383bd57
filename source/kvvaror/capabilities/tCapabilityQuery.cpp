/*
 * Answers questions about a board's channels, rates, ranges and digital lines from the records of
 * its descriptor; questions on ports also go to the host's device configuration. The channel
 * helpers find the entries that the range and line queries then filter. Failures go into one
 * status shared by the methods, so an early error makes listAllowedRanges and requireDevices come
 * back empty later. Several methods dereference a record without a test, which makes its presence
 * a condition of the call.
 */
#include "kvvaror/capabilities/tCapabilityQuery.h"

#include <algorithm>

#include "kvdiagp/statusHelpers.h"
#include "kvtaskp/attributeNames.h"
#include "kvvarorlp/boards/tAIFrontEndIntervalConstraintAlgorithm.h"
#include "kvvarorlp/boards/terminalNames.h"

namespace nSylR100 {

using namespace nKvAttributes;
using namespace nSylRLP100;
using nKvDevCfg100::tName;
using nKvDiag100::tStatus2;
using tIntegers = tCapabilityQuery::tIntegers;
using tReals = tCapabilityQuery::tReals;

namespace {

template <class List, class T>
bool contains(const List& list, const T& wanted) {
    return std::ranges::find(list, wanted) != std::end(list);
}

// The current ranges that a board may report for its voltage ranges, when it measures a current through its
// own resistor.
constexpr tScaledRange kCurrentRanges[] = {{{-1, 0, kAmperes}, {1, 0, kAmperes}},
                                           {{-25, -3, kAmperes}, {25, -3, kAmperes}},
                                           {{-20, -3, kAmperes}, {20, -3, kAmperes}}};

// A null result means that there is nothing to clip to: the unit is another one, or the front end
// lacks that mode. The pointer leads into frontEnd.
const tVoltageSpan* findInputLimits(const tAIFrontEndCaps& frontEnd, i16 unit) {
    if (unit == kAmperes && frontEnd.current != nullptr)
        return &frontEnd.current->limits;
    if (unit == kResistanceUnit && frontEnd.resistance != nullptr)
        return &frontEnd.resistance->limits;
    return unit == kVolts ? &frontEnd.limits : nullptr;
}

}  // namespace

// ---- Lists and channels ----

tIntegers tCapabilityQuery::listOffered(std::initializer_list<tChoice> choices) {
    tIntegers offered;
    for (const tChoice& choice : choices)
        if (choice.isOffered)
            offered.push_back(choice.value);
    return offered;
}

tIntegers tCapabilityQuery::listSampleModes(bool hasSinglePoint) {
    return listOffered({{kFinite}, {kContinuous}, {kHardwareTimedSinglePoint, hasSinglePoint}});
}

// The member pointer picks one list of the catalogue. Without a routing record the span is empty,
// so loops over it run zero times.
auto tCapabilityQuery::getChannels(tChannels tCatalogue::* channels) const -> tChannels {
    return board.routingRecord != nullptr ? board.routingRecord->*channels : tChannels();
}

auto tCapabilityQuery::findChannel(tChannels tCatalogue::* channels, std::u16string_view name) const
    -> const tEntry* {
    for (const tEntry& entry : getChannels(channels))
        if (nKvTaskS100::compareIgnoreCase(entry.name, name) == 0)
            return &entry;
    return nullptr;
}

// A null result comes with an error in status, so callers can simply return an empty list.
auto tCapabilityQuery::requireChannel(tChannels tCatalogue::* channels) const -> const tEntry* {
    const tEntry* const entry = findChannel(channels, channel.str());
    if (entry == nullptr)
        raise(status, kStatusAttributeNotSupported);
    return entry;
}

u32 tCapabilityQuery::getUsageIndex(tUsage usage) const {
    return findUsageTypeIndex(usage.channelType, usage.usage, status);
}

bool tCapabilityQuery::hasUsage(const tEntry& entry, tUsage usage) const {
    return contains(entry.usageTypes, getUsageIndex(usage));
}

bool tCapabilityQuery::hasUsage(tChannels tCatalogue::* channels, tUsage usage) const {
    return std::ranges::any_of(getChannels(channels),
                               [&](const tEntry& entry) { return hasUsage(entry, usage); });
}

// Codes come out in the order of kOrder, not in that of the entry: one that holds the indices 0, 1
// and 2 gives the codes of 2, 0 and 1.
tIntegers tCapabilityQuery::listTerminalConfigurations(tChannels tCatalogue::* channels) const {
    constexpr u32 kOrder[] = {2, 3, 0, 1};  // indices of terminalConfigurationCode
    const tEntry* const entry = requireChannel(channels);
    tIntegers codes;
    for (const u32 index : kOrder)
        if (entry != nullptr && contains(entry->terminalConfigurations, index))
            codes.push_back(terminalConfigurationCode(index, status));
    return codes;
}

// ---- Rates ----

std::optional<f64> tCapabilityQuery::getRate(u32 divisor) const {
    if (board.timingRecord == nullptr || divisor == 0)
        return {};
    return timebases().rate / divisor;
}

// Only on older boards can the slowest rate come from a divided timebase.
std::optional<f64> tCapabilityQuery::getSlowestRate(u32 largestDivisor) const {
    if (board.timingRecord == nullptr || largestDivisor == 0)
        return {};
    // The largest divisor makes the slowest timebase. With a rate of 20e6, divisors 1 and 200 and
    // a largestDivisor of 1000, an older board gives 20e6 / 200 / 1000 = 100 Hz, a newer one 20e6
    // / 1000 = 20000 Hz.
    const bool isDivided = !isNewer() && !timebases().divisors.empty();
    return timebases().rate / (isDivided ? std::ranges::max(timebases().divisors) : 1) / largestDivisor;
}

std::optional<f64> tCapabilityQuery::getMasterTimebaseRate() const {
    const auto names = timebases().masterTimebaseNames;
    // Names and divisors run in parallel, so the position of the name also finds its divisor. A
    // name that is not found gives names.size(), which the bound below rejects.
    const auto index =
        static_cast<std::size_t>(std::ranges::find(names, nTerminal::kMasterTimebase) - names.begin());
    if (!timebases().exportsMasterTimebase || index >= std::min(names.size(), timebases().divisors.size()))
        return {};
    return getRate(timebases().divisors[index]);
}

tReals tCapabilityQuery::listTimebases() const {
    tReals rates;
    for (const u32 divisor : timebases().divisors)
        rates.push_back(timebases().rate / divisor);
    return rates;
}

f64 tCapabilityQuery::getFastestTimebase() const {
    return timebases().rate / std::ranges::min(timebases().divisors);
}

// ---- Analog input ----

const tAIFrontEndCaps* tCapabilityQuery::findFrontEnd() const {
    return ai().converter != nullptr ? ai().converter->frontEnd : nullptr;
}

// A converter may have a slowest rate of its own, above that of the clock.
std::optional<f64> tCapabilityQuery::getSlowestInputRate() const {
    const std::optional<f64> clock = getSlowestRate(ai().timing->sampleClockDivisor.maximum);
    const tAIConverterParameters* const converter =
        ai().converter != nullptr ? ai().converter->parameters : nullptr;
    if (!clock || ai().channelCount <= 1 || converter == nullptr)
        return clock;
    // The higher of the two bounds is reached first: 0.01 Hz from the clock and 300 Hz from the
    // converter give 300 Hz. A maximumDivisor of 0 counts as 0 Hz, which leaves the clock's rate.
    return std::max(*clock, getRate(converter->maximumDivisor).value_or(0));
}

u32 tCapabilityQuery::getInputResolution() const {
    const bool isKnown =
        board.timingRecord != nullptr && ai().converter != nullptr && ai().converter->parameters != nullptr;
    return isKnown ? ai().converter->parameters->resolution : 0;
}

tIntegers tCapabilityQuery::listCouplings() const {
    // One mask gathers the couplings of all inputs, so a coupling is listed as soon as a single
    // channel has it.
    u32 seen = 0;
    for (const tEntry& input : getChannels(&tCatalogue::aiChannels))
        seen |= input.couplings;
    return listOffered({{kCouplingAC, (seen & tEntry::kACCoupling) != 0},
                        {kCouplingDC, (seen & tEntry::kDCCoupling) != 0},
                        {kCouplingGround, (seen & tEntry::kGroundCoupling) != 0}});
}

// A table without ranges counts as none. A non-null result also proves that findFrontEnd is not
// null, on which findInUnit and listInputRanges rely.
const tAIRangeTable* tCapabilityQuery::findRangeTable() const {
    const tAIRangeTable* const table = findFrontEnd() != nullptr ? findFrontEnd()->ranges : nullptr;
    return table != nullptr && !table->supportedRanges.empty() ? table : nullptr;
}

// Needs a non-null findRangeTable, which both callers test first. The keys have to be set before
// compute. As status is shared, an error from an earlier input empties the list too.
auto tCapabilityQuery::listAllowedRanges(const tEntry& input) const -> tRanges {
    tAIFrontEndIntervalConstraintAlgorithm algorithm(*findRangeTable());
    algorithm.setKeys(input, status);
    algorithm.compute(status);
    if (contains(algorithm.getAllowedRanges(), nullptr))
        raise(status, kStatusInconsistent);
    return status.code >= 0 ? algorithm.getAllowedRanges() : tRanges();
}

tReals tCapabilityQuery::listRangeEnds(tScaledNumber tScaledRange::* end) const {
    const tEntry* const input = requireChannel(&tCatalogue::aiChannels);
    tReals ends;
    if (input != nullptr && findRangeTable() != nullptr)
        for (const tScaledRange* range : listAllowedRanges(*input))
            ends.push_back((range->*end).toDouble());
    return ends;
}

// Returns the range itself or an entry of kCurrentRanges, never a new object. Inputs that lead to
// the same current range thus share one address, and listInputRanges can drop duplicates by
// pointer.
const tScaledRange* tCapabilityQuery::findInUnit(const tScaledRange& range, i16 unit) const {
    if (range.maximum.unit == unit)
        return &range;
    const tAICurrentMode* const current = findFrontEnd()->current;
    if (!isNewer() || range.maximum.unit != kVolts || unit != kAmperes || current == nullptr ||
        current->resistance == 0)
        return nullptr;
    // Dividing by the resistance turns volts into amperes. With 1 ohm, -1 to 1 V becomes -1 to 1 A
    // and matches the first entry; -5 to 5 V becomes -5 to 5 A, matches none and gives null.
    const f64 conductance = asDouble(1 / current->resistance);
    for (const tScaledRange& amperes : kCurrentRanges)
        if (asDouble(range.minimum.toDouble() * conductance) == amperes.minimum.toDouble() &&
            asDouble(range.maximum.toDouble() * conductance) == amperes.maximum.toDouble())
            return &amperes;
    return nullptr;
}

std::optional<tReals> tCapabilityQuery::listInputRanges(i32 usage, i16 unit) const {
    if (!hasUsage(&tCatalogue::aiChannels, {kAnalogInput, usage}))
        return {};
    if (findRangeTable() == nullptr) {
        raise(status, kStatusUnavailable);
        return {};
    }
    tRanges ranges;
    for (const tEntry& input : getChannels(&tCatalogue::aiChannels))
        for (const tScaledRange* allowed : listAllowedRanges(input))
            if (const tScaledRange* range = findInUnit(*allowed, unit); range && !contains(ranges, range))
                ranges.push_back(range);

    constexpr f64 kNextToNothing = 1e-15;
    const tRangeProbe probe{0, kNextToNothing, unit};
    // Swapping a and b reverses the order given by the probe, a tiny span just above zero. Sorting
    // comes before the clipping below, so the order follows the nominal ranges.
    std::ranges::sort(ranges, [&](auto* a, auto* b) { return probe.orderByFit(b, a); });

    const tVoltageSpan* const limits = findInputLimits(*findFrontEnd(), unit);
    tReals ends;
    for (const tScaledRange* range : ranges) {
        // With limits of -9.5 and 9.5, a range of -10 to 10 is reported as -9.5 and 9.5, while -5
        // to 5 stays as it is.
        const f64 low = range->minimum.toDouble(), high = range->maximum.toDouble();
        ends.push_back(limits != nullptr ? std::max(low, limits->low) : low);
        ends.push_back(limits != nullptr ? std::min(high, limits->high) : high);
    }
    return ends;
}

// If the maximum of a unit has its default value, the board has no excitation in that unit.
std::optional<tReals> tCapabilityQuery::listExcitations(i16 unit) const {
    const tAIExcitation* const excitation = findFrontEnd()->excitation;
    if (excitation == nullptr)
        return {};
    const tExcitationRecord& maximum =
        unit == kVolts ? excitation->maximumVoltage : excitation->maximumCurrent;
    if (equalKindedValue({static_cast<i32>(maximum.kind), maximum.value}, {}, status))
        return {};
    tReals levels;
    // A record of kind kNone adds a 0 whatever the unit; an internal one counts only in the unit
    // asked for. None, 10 V, 2.5 V and 0.001 A give 0, 2.5, 10 for kVolts.
    for (const tExcitationRecord* record : excitation->records) {
        if (record->kind == tExcitationRecord::kInternal && record->value.unit == unit)
            levels.push_back(record->value.toDouble());
        else if (record->kind == tExcitationRecord::kNone)
            levels.push_back(0);
    }
    std::ranges::sort(levels);
    return levels;
}

// ---- Analog output ----

tVoltageSpan tCapabilityQuery::getOutputLimits() const {
    if (ao().isBipolarCapable)
        return ao().range;
    return ao().isUnipolarCapable ? ao().unipolarRange : tVoltageSpan();
}

std::optional<tReals> tCapabilityQuery::listOutputVoltageRanges() const {
    if (!hasUsage(&tCatalogue::aoChannels, {kAnalogOutput, kGenerateVoltage}) ||
        ao().internalReferences.empty())
        return {};
    // Unipolar pairs come first. References of 10 and 5 on a board with both modes give 0, 10, 0,
    // 5, -10, 10, -5, 5.
    tReals ends;
    if (ao().isUnipolarCapable)
        for (const f64 reference : ao().internalReferences)
            ends.insert(ends.end(), {0, reference});
    if (ao().isBipolarCapable)
        for (const f64 reference : ao().internalReferences)
            ends.insert(ends.end(), {-reference, reference});
    return ends;
}

std::optional<tReals> tCapabilityQuery::listOutputCurrentRanges() const {
    if (!hasUsage(&tCatalogue::aoChannels, {kAnalogOutput, kGenerateCurrent}) || ao().currentRange == nullptr)
        return {};
    return tReals{ao().currentRange->low, ao().currentRange->high};
}

// ---- Digital lines ----

bool tCapabilityQuery::isOnClockedPort(const tEntry& line) const {
    // keyA serves as the index of the line's port. The cast turns a negative one into a large
    // number, so a single comparison with the size is enough.
    const auto port = static_cast<u32>(line.keyA);
    return port < board.dioRecord->ports.size() && board.dioRecord->ports[port].isHardwareTimed;
}

// Gives null not just without a configuration but also when status already holds an error from an
// earlier step.
nKvDevCfg100::tDeviceConfiguration* tCapabilityQuery::requireDevices() const {
    if (configuration == nullptr)
        raise(status, kStatusObjectMissing);
    return status.code >= 0 ? &configuration->getDeviceConfiguration() : nullptr;
}

bool tCapabilityQuery::hasClockedLines(tUsage usage) const {
    return std::ranges::any_of(getChannels(&tCatalogue::digitalChannels), [&](const tEntry& line) {
        return hasUsage(line, usage) && isOnClockedPort(line);
    });
}

// Only lines have usages. For a name that covers several lines, the first line decides.
bool tCapabilityQuery::isClocked(tUsage usage) const {
    const tEntry* line = findChannel(&tCatalogue::digitalChannels, channel.str());
    if (line == nullptr || !line->isLine) {
        std::vector<tName> lines;
        // The expansion has a status of its own so that kStatusNoSuchChannel can be dropped; such
        // a name then ends in the same kStatusAttributeNotSupported as a line without the usage.
        tStatus2 expansion;
        if (auto* const devices = requireDevices())
            devices->expandPortPhysicalChannel(device, channel, lines, expansion);
        if (expansion.code != kStatusNoSuchChannel)
            status.mergeStatus(expansion);
        // A name that expands to fewer than two lines leaves line null and is refused below.
        line = lines.size() > 1 ? findChannel(&tCatalogue::digitalChannels, lines.front().str()) : nullptr;
    }
    if (line == nullptr || !hasUsage(*line, usage))
        raise(status, kStatusAttributeNotSupported);
    return status.code >= 0 && isOnClockedPort(*line);
}

std::optional<tIntegers> tCapabilityQuery::listLineSampleModes(tUsage usage) const {
    if (!isClocked(usage))
        return {};
    return listSampleModes(board.cdioRecord != nullptr && board.cdioRecord->isSinglePointCapable);
}

std::optional<u32> tCapabilityQuery::countLinesInPort(tUsage usage) const {
    auto* const devices = requireDevices();
    const u32 count = devices != nullptr ? devices->getNumLinesInPort(device, channel, status) : 0;
    if (count <= 1)
        return {};
    constexpr u32 kWithPorts = 1;
    const tName deviceName = devices->getDeviceIdentifier(device, status);
    std::vector<tName> names;
    devices->getFilteredDevicePhysicalChannelsFromUsageType(
        deviceName, {usageTypeCode(getUsageIndex(usage), status)}, kWithPorts, names, status);
    // The names in the list carry the device in front: for a device named A, the channel port0 is
    // sought as A/port0. A port that lacks the usage is not found and gives no value.
    if (!contains(names, tName(deviceName.str() + u'/' + channel.str())))
        return {};
    return count;
}

}  // namespace nSylR100
