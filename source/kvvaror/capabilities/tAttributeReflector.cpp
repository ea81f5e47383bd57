/*
 * Answers queries about what a device can do from one constant table. Each row ties an attribute
 * to the board records it needs and to a function that computes the answer from them. After
 * initialize has stored the board, getDeviceAttribute finds the row, compares its needs with what
 * the board has, and then runs the function, hands the query to the counter library or reports the
 * attribute as not supported. The row functions dereference records without testing them, so the
 * needs column is what keeps them from following a null pointer.
 */
#include "kvvaror/capabilities/tAttributeReflector.h"

#include <algorithm>

#include "kvdiagp/statusHelpers.h"
#include "kvtaskp/attributeNames.h"
#include "kvvaror/capabilities/tCapabilityQuery.h"
#include "kvvarorlp/boards/tAIFrontEndIntervalConstraintAlgorithm.h"
#include "kvvarorlp/values/textConversion.h"

namespace nSylR100 {

using namespace nKvAttributes;
using namespace nSylRLP100;
using nKvDiag100::tStatus2;

namespace {

// What a board must have for an attribute to be supported.
// clang-format off
enum tNeed : u32 {
    // Each need is one bit, so a row can combine several. A row must name every record its
    // function dereferences, unless the function tests for it. The deeper bits imply the outer
    // ones, as findMetNeeds checks the whole chain: kAIFrontEnd alone also guarantees the
    // converter and the input record.
    kNothing       = 0,
    kBus           = 1 << 0,
    kRouting       = 1 << 1,
    kTimebases     = 1 << 2,
    kDivisors      = 1 << 3,   // of the timebases
    kValues        = 1 << 4,
    kAI            = 1 << 5,
    kAIConverter   = 1 << 6,
    kAIFrontEnd    = 1 << 7,
    kAITiming      = 1 << 8,
    kAIFIFO        = 1 << 9,
    kAO            = 1 << 10,
    kDIO           = 1 << 11,
    kDIOValues     = 1 << 12,
    kCDIO          = 1 << 13,
    kChipCounters  = 1 << 14,  // older boards; for the counters of the newer ones their library answers
};
// clang-format on

bool hasRouting(const tBoardDescriptor& board) {
    // Serves both the kRouting need and the answer to kDeviceHasRouting, so the two cannot
    // disagree.
    return board.routingRecord != nullptr && !board.registrarName.empty();
}

// Collects the bits of all that the board has. An input record with a converter but no front end,
// timing or FIFO contributes kAI | kAIConverter, 32 + 64 = 96, so a row that needs kAIFrontEnd,
// 128, stays unmet.
u32 findMetNeeds(const tBoardDescriptor& board) {
    const tAIRecord* const ai = board.aiRecord;
    const tFunctionValueRecord* const values = board.functionValueRecord;
    const auto when = [](bool isMet, tNeed need) { return isMet ? need : kNothing; };
    return when(board.busRecord, kBus) | when(hasRouting(board), kRouting) |
           when(board.timingRecord, kTimebases) |
           when(board.timingRecord && !board.timingRecord->divisors.empty(), kDivisors) |
           when(values, kValues) | when(ai, kAI) | when(ai && ai->converter, kAIConverter) |
           when(ai && ai->converter && ai->converter->frontEnd, kAIFrontEnd) |
           when(ai && ai->timing, kAITiming) | when(ai && ai->fifo, kAIFIFO) | when(board.aoRecord, kAO) |
           when(board.dioRecord, kDIO) |
           when(board.dioRecord && values && values->digitalValues, kDIOValues) |
           when(board.dioRecord && board.cdioRecord, kCDIO) |
           when(board.generationTag == tGenerationTag::kQRT, kChipCounters);
}

using Q = const tCapabilityQuery&;

// One line of the table. The constructor takes a lambda just for its type and wraps it in a plain
// function, which creates the lambda anew for each query; it must therefore capture nothing. The
// attribute's T is known only in the constructor, so rows of different types fit into one array,
// and an answer that does not convert to T fails to compile.
struct tCapabilityRow {
    // `Answer` returns a value of the attribute's type, or an optional one.
    template <class T, class Answer>
    constexpr tCapabilityRow(nKvExpert200::tAttributeId<T> id, u32 needs, Answer)
        : id(id), needs(needs), answer([](Q query, nKvValue100::iValue& value) {
              handOver<T>(Answer()(query), value, query.status);
          }) {}

    template <class T>
    static void handOver(std::optional<T> answer, nKvValue100::iValue& value, tStatus2& status) {
        // An empty optional ends in the same status as an unmet need, so a caller cannot tell the
        // two apart.
        if (answer)
            value.assign(nKvValue100::tValue<T>(std::move(*answer)), status);
        else
            raise(status, kStatusAttributeNotSupported);
    }

    nKvTaskA100::tAttributeID id;
    u32 needs;
    void (*answer)(Q query, nKvValue100::iValue& value);
};

// The answer is an argument and so is computed before the condition is looked at. It must be
// obtainable even where the attribute is not supported, which the row's needs have to ensure.
template <class T>
std::optional<T> onlyIf(bool isSupported, T answer) {
    return isSupported ? std::optional(std::move(answer)) : std::nullopt;
}

// For values where 0 in the record stands for none: the attribute is then not supported, instead
// of answering 0.
std::optional<f64> unlessZero(f64 answer) {
    return onlyIf(answer != 0, answer);
}

// Copies the record's values, as the attribute's type is a vector. An empty list remains a valid
// answer here, unlike in unlessEmpty.
std::vector<f64> toList(std::span<const f64> list) {
    return {list.begin(), list.end()};
}

std::optional<std::vector<f64>> unlessEmpty(std::span<const f64> list) {
    return onlyIf(!list.empty(), toList(list));
}

// Outputs count as clocked if their divisor yields a rate. The timing types, the sample modes and
// kDeviceAOHasSampleClock share this test and so stay consistent.
bool isOutputClocked(Q q) {
    return q.getRate(q.ao().updateDivisor).has_value();
}

constexpr tCapabilityQuery::tUsage kLineIn{kDigitalInput, kDigitalInputUsage};
constexpr tCapabilityQuery::tUsage kLineOut{kDigitalOutput, kDigitalOutputUsage};
// Where kChipCounters is unmet, getDeviceAttribute passes the query to the counter library even if
// routing is missing as well.
constexpr u32 kRoutedCounters = kChipCounters | kRouting;

// clang-format off
constexpr tCapabilityRow kCapabilities[] = {
    {kDeviceDMAChannelCount,      kBus,       [](Q q) { return q.board.busRecord->reportedDMAChannelCount; }},
    {kDeviceHasAnalogTrigger,     kNothing,   [](Q q) { return q.board.aiRecord && q.ai().analogTrigger; }},
    {kDeviceHasRouting,           kNothing,   [](Q q) { return hasRouting(q.board); }},
    {kDeviceHasMasterTimebase,    kTimebases, [](Q q) { return q.timebases().exportsMasterTimebase; }},
    {kDeviceMasterTimebaseRate,   kTimebases, [](Q q) { return q.getMasterTimebaseRate(); }},
    {kDeviceHasSecondClock,       kTimebases, [](Q q) { return q.timebases().hasReferenceClock; }},
    {kDeviceSecondClockFrequency, kTimebases, [](Q q) { return onlyIf(q.timebases().hasReferenceClock,
                                                                      q.timebases().referenceClockRate); }},
    {kDeviceAttribute10743,       kTimebases, [](Q) { return 0; }},

    {kDeviceAIAttribute9016, kAI | kValues, [](Q q) { return unlessEmpty(q.values().aiValues); }},
    {kDeviceAIMemorySize,    kAIFIFO, [](Q q) { return q.ai().fifo->sizeInBytes; }},
    {kDeviceAIAttribute9018, kAI,     [](Q) { return 1; }},
    {kDeviceAIAttribute9019, kAI,     [](Q) { return tTextListId::tValue(); }},
    {kDeviceAIFastestRate,   kAI,     [](Q q) {
        // The row needs only the input record, so a missing converter is handled here with a
        // divisor of 0. A missing rate is answered as 0, whereas
        // kDeviceAIFastestSingleChannelRate, with the same divisor, then reports that it is not
        // supported.
        return q.getRate(q.ai().converter ? q.ai().converter->minimumDivisorOneChannel : 0).value_or(0); }},
    {kDeviceAIRangeMaxima,   kAI,     [](Q q) { return q.listRangeEnds(&tScaledRange::maximum); }},
    {kDeviceAIRangeMinima,   kAI,     [](Q q) { return q.listRangeEnds(&tScaledRange::minimum); }},
    {kDeviceAIResolution,    kAI,     [](Q q) { return q.getInputResolution(); }},
    {kDeviceAITerminalConfigurations, kAI, [](Q q) {
        return q.listTerminalConfigurations(&tPhysicalChannelDescriptor::aiChannels); }},
    {kDeviceAIAttribute9038, kAI | kValues, [](Q q) { return unlessZero(q.values().aiValue); }},
    {kDeviceAITransferMechanisms, kAI, [](Q q) {
        return q.listOffered({{kDMA,          q.ai().hasDMA},
                              {kInterrupts,   q.ai().hasInterrupts},
                              {kProgrammedIO, q.ai().hasProgrammedIO}}); }},
    {kDeviceAIMaximumScanEntries, kAI, [](Q q) {
        // The front end is not among the row's needs, so it may be null here and then counts as 0
        // entries.
        return q.findFrontEnd() ? q.findFrontEnd()->maximumScanEntries : 0; }},
    {kDeviceAITriggers, kAI, [](Q q) {
        return q.listOffered({{kUsagePauseTrigger,     q.ai().hasPauseTrigger},
                              {kUsageReferenceTrigger, q.ai().hasReferenceTrigger},
                              {kUsageStartTrigger,     q.ai().hasStartTrigger}}); }},
    {kDeviceAIFastestSingleChannelRate, kAIConverter, [](Q q) {
        return q.getRate(q.ai().converter->minimumDivisorOneChannel); }},
    {kDeviceAIFastestMultiChannelRate, kAIConverter, [](Q q) {
        return q.getRate(q.ai().converter->minimumDivisor); }},
    {kDeviceAISlowestRate,        kAITiming,   [](Q q) { return q.getSlowestInputRate(); }},
    {kDeviceAIHasSeveralChannels, kAI,         [](Q q) { return q.ai().channelCount > 1; }},
    {kDeviceAIVoltageRanges,      kAI,         [](Q q) { return q.listInputRanges(kMeasureVoltage, kVolts); }},
    {kDeviceAICurrentRanges,      kAI,         [](Q q) { return q.listInputRanges(kMeasureCurrent, kAmperes); }},
    {kDeviceAICouplings,          kAI,         [](Q q) { return q.listCouplings(); }},
    {kDeviceAIFilterCutoffs,      kAIFrontEnd, [](Q q) { return unlessEmpty(q.findFrontEnd()->filterCutoffs); }},
    {kDeviceAIExcitationVoltages, kAIFrontEnd, [](Q q) { return q.listExcitations(kVolts); }},
    {kDeviceAIExcitationCurrents, kAIFrontEnd, [](Q q) { return q.listExcitations(kAmperes); }},
    {kDeviceAIResistanceRanges,   kAI,         [](Q q) { return q.listInputRanges(kMeasureResistance, kResistanceUnit); }},
    {kDeviceAIBridgeRanges,       kAI,         [](Q q) { return q.listInputRanges(kMeasureBridge, kBridgeUnit); }},
    {kDeviceAISampleModes,        kAITiming,   [](Q q) { return q.listSampleModes(q.ai().isSinglePointCapable); }},

    {kDeviceAOMemorySize,        kAO, [](Q q) { return q.ao().fifoSize; }},
    {kDeviceAOSampleTimingTypes, kAO, [](Q q) {
        // The entry without a condition applies to each board with outputs, so the list is not
        // empty even where no sample clock exists.
        return q.listOffered({{kOnDemand}, {kSampleClock, isOutputClocked(q)}}); }},
    {kDeviceAOFastestRate,       kAO, [](Q q) { return q.getRate(q.ao().updateDivisor).value_or(0); }},
    {kDeviceAOResolution,        kAO, [](Q q) { return q.ao().resolution; }},
    {kDeviceAOOffsets,           kAO, [](Q q) { return toList(q.ao().internalOffsets); }},
    {kDeviceAORangeMagnitudes,   kAO, [](Q q) { return toList(q.ao().internalReferences); }},
    {kDeviceAOAttribute9039,     kAO | kValues, [](Q q) { return unlessZero(q.values().aoValue); }},
    {kDeviceAOTransferMechanisms, kAO, [](Q q) {
        // The bus record is tested here because the row needs only kAO; without it DMA is just not
        // offered. The count is dmaChannelCount, not the reportedDMAChannelCount that
        // kDeviceDMAChannelCount answers.
        const bool hasDMA = q.board.busRecord && q.board.busRecord->dmaChannelCount != 0;
        return q.listOffered({{kProgrammedIO},
                              {kInterrupts, q.ao().isBuffered},
                              {kDMA,        q.ao().isBuffered && hasDMA}}); }},
    {kDeviceAOUpperLimit,        kAO, [](Q q) { return q.getOutputLimits().high; }},
    {kDeviceAOLowerLimit,        kAO, [](Q q) { return q.getOutputLimits().low; }},
    {kDeviceAOTriggers,          kAO | kRouting, [](Q q) {
        // The conditions lie in the row's needs: without routing the whole attribute is not
        // supported, rather than an empty list.
        return q.listOffered({{kUsageStartTrigger}, {kUsagePauseTrigger}}); }},
    {kDeviceAOHasSampleClock,    kAO, [](Q q) { return isOutputClocked(q); }},
    {kDeviceAOFastestOrOverrideRate, kAO, [](Q q) {
        // An override of 0 means that there is none. With an updateDivisor of 20, an override of
        // 10 gives the rate of 10 and an override of 0 that of 20. A missing rate makes this
        // attribute unsupported, while kDeviceAOFastestRate answers 0.
        return q.getRate(q.ao().updateDivisorOverride != 0 ? q.ao().updateDivisorOverride : q.ao().updateDivisor); }},
    {kDeviceAOSlowestRate,       kAO, [](Q q) { return q.getSlowestRate(q.ao().maximumDivisor); }},
    {kDeviceAOVoltageRanges,     kAO, [](Q q) { return q.listOutputVoltageRanges(); }},
    {kDeviceAOCurrentRanges,     kAO, [](Q q) { return q.listOutputCurrentRanges(); }},
    {kDeviceAOTerminalConfigurations, kAO, [](Q q) {
        return q.listTerminalConfigurations(&tPhysicalChannelDescriptor::aoChannels); }},
    {kDeviceAOSampleModes,       kAO, [](Q q) {
        // Without a sample clock the attribute is not supported, though kDeviceAOSampleTimingTypes
        // still answers for the same board.
        return onlyIf(isOutputClocked(q), q.listSampleModes(q.ao().isSinglePointCapable)); }},

    {kDeviceDigitalAttribute9033,  kDIOValues, [](Q q) { return q.values().digitalValues->a; }},
    {kDeviceDigitalAttribute9034,  kDIOValues, [](Q q) { return q.values().digitalValues->b; }},
    {kDeviceDigitalAttribute9040,  kDIOValues, [](Q q) { return q.values().digitalValues->d; }},
    {kDeviceDigitalAttribute9041,  kDIOValues, [](Q q) { return q.values().digitalValues->e; }},
    {kDeviceDigitalAttribute9050,  kDIOValues, [](Q q) { return q.values().digitalValues->c; }},
    {kDeviceDIFastestRate,         kCDIO, [](Q q) {
        // The rate is read before the test for clocked lines takes effect, so the row needs kCDIO
        // to be sure of the record.
        return onlyIf(q.hasClockedLines(kLineIn), q.board.cdioRecord->maximumInputRate); }},
    {kDeviceDOFastestRate,         kCDIO, [](Q q) {
        return onlyIf(q.hasClockedLines(kLineOut), q.board.cdioRecord->maximumOutputRate); }},
    {kDeviceDILinesInPort,         kDIO, [](Q q) { return q.countLinesInPort(kLineIn); }},
    {kDeviceDIIsCorrelated,        kDIO, [](Q q) { return q.isClocked(kLineIn); }},
    {kDeviceDIAttribute10662,      kDIO, [](Q q) { return q.isClocked(kLineIn) && q.isNewer(); }},
    {kDeviceDOLinesInPort,         kDIO, [](Q q) { return q.countLinesInPort(kLineOut); }},
    {kDeviceDOIsCorrelated,        kDIO, [](Q q) { return q.isClocked(kLineOut); }},
    {kDeviceDISampleModes,         kDIO, [](Q q) { return q.listLineSampleModes(kLineIn); }},
    {kDeviceDOSampleModes,         kDIO, [](Q q) { return q.listLineSampleModes(kLineOut); }},
    {kDeviceDigitalAttribute12362, kDIO, [](Q) { return 0; }},
    {kDeviceDigitalAttribute12363, kDIO, [](Q) { return 0; }},

    {kDeviceCounterAttribute9042,  kValues,         [](Q q) { return unlessZero(q.values().counterValue); }},
    {kDeviceCounterTimebases,      kRoutedCounters | kDivisors, [](Q q) { return q.listTimebases(); }},
    {kDeviceCounterWidth,          kRoutedCounters, [](Q) { return kOlderCounterBits; }},
    {kDeviceCounterAttribute9506,  kChipCounters,   [](Q) { return kCounterValue13590; }},
    {kDeviceCITriggers,            kRoutedCounters, [](Q q) { return q.listOffered({{kUsagePauseTrigger}}); }},
    {kDeviceCOTriggers,            kRoutedCounters, [](Q q) {
        return q.listOffered({{kUsageStartTrigger}, {kUsagePauseTrigger}}); }},
    {kDeviceCounterAttribute10654, kRoutedCounters, [](Q) { return 1; }},
    {kDeviceCIWidth,               kRoutedCounters, [](Q) { return kOlderCounterBits; }},
    {kDeviceCIFastestTimebase,     kRoutedCounters | kDivisors, [](Q q) { return q.getFastestTimebase(); }},
    {kDeviceCOWidth,               kRoutedCounters, [](Q) { return kOlderCounterBits; }},
    {kDeviceCOFastestTimebase,     kRoutedCounters | kDivisors, [](Q q) { return q.getFastestTimebase(); }},
    {kDeviceCounterAttribute12123, kRoutedCounters, [](Q) { return 1; }},
    {kDeviceCounterAttribute12138, kChipCounters,   [](Q) { return 0; }},
    {kDeviceCISampleModes,         kRoutedCounters, [](Q q) { return q.listSampleModes(true); }},
    {kDeviceCOSampleModes,         kRoutedCounters, [](Q q) { return q.listOffered({{kHardwareTimedSinglePoint}}); }},
};
// clang-format on

}  // namespace

void tAttributeReflector::initialize(std::string_view hostName, const nKvBroker100::tGUID& device,
                                     const tBoardDescriptor* board, tStatus2& status) {
    if (status.code < 0)
        return;
    // Only the pointer is kept, so the board must outlive this object. Null is accepted and makes
    // getDeviceAttribute refuse each attribute.
    board_ = board;
    device_ = device;
    if (board != nullptr && board->generationTag == tGenerationTag::kTarsel)
        counters_.initialize(board->productID, status);
    configuration_ =
        nKvDevCfg100::tDevCfgConfiguration::initialize(narrowStringToWide(hostName, 0, status), 0, status);
}

void tAttributeReflector::getDeviceAttribute(const nKvTaskA100::tAttributeID& id,
                                             const nKvTaskS100::tCaseInsensitiveWString& channel,
                                             nKvValue100::iValue& value, tStatus2& status) {
    // The first row with the ID wins, so a second row for the same attribute would never be
    // reached.
    const auto* const row = std::ranges::find(kCapabilities, id, &tCapabilityRow::id);
    if (board_ == nullptr || row == std::end(kCapabilities))
        return raise(status, kStatusAttributeNotSupported);
    // Leaves the bits that the row needs and the board lacks. A row with kRoutedCounters needs
    // 16,384 + 2. A board with routing but without chip counters leaves 16,384 and goes to
    // counters_; one with chip counters but no routing leaves 2 and is refused.
    const u32 unmet = row->needs & ~findMetNeeds(*board_);
    // Must come before the general test, which would otherwise refuse the counter attributes of
    // the newer boards.
    if ((unmet & kChipCounters) != 0)
        return counters_.getDeviceAttribute(id, channel, value, status);
    if (unmet != 0)
        return raise(status, kStatusAttributeNotSupported);
    // Many answers build vectors, whose allocation may throw, so they run inside tryAllocate with
    // the status code at hand. The query also carries the status itself, through which a row can
    // report an error of its own. The board is known not to be null by now.
    tryAllocate(&status.code,
                [&] { row->answer({*board_, channel, configuration_.get(), device_, status}, value); });
}

}  // namespace nSylR100
