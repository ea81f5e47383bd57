/*
 * Checks the answers to questions about device attributes, by value, by type and by status code.
 * One table holds the usual answer for each question and the answers of the models that differ. It
 * is run against every simulated board through the driver client, and beside a running task from
 * several threads. Answers and refusals end in the same variant, so one comparison serves for
 * both. The later tests put their questions straight to a reflector over a copied R754, changing
 * the copied records between questions; the last one reuses the table to find which rows still
 * answer without records.
 */
#include <thread>

#include "kvrtp/drivers.h"
#include "kvvaror/capabilities/tAttributeReflector.h"
#include "support/handMade/tAcquisition.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {
namespace {

using namespace nSylRLP100;
using nKvDevCaps100::iDeviceAttributes;
using nKvValue100::tValue;
using tIntegers = std::vector<i32>;
using tReals = std::vector<f64>;
using tNames = std::vector<tName>;

// The type counts as much as the value: 1u is not 1, nor 1.0.
enum class tCode : i32 {};
using tAnswer = std::variant<tCode, u32, i32, f64, tIntegers, tReals, tNames>;
// A refusal is an answer like the others, so a row can expect it. Variants compare the alternative
// before the value, so a code cannot equal a number that happens to match.
const tAnswer kRefused = tCode{kStatusAttributeNotSupported};

// The fold tries the types one after the other and copies the value out where get finds its type.
// With none found, the answer stays at the variant's first alternative, tCode{0}, which differs
// from kRefused and from every value in the table, so an unlisted type shows up as a mismatch.
template <class... Types>
tAnswer unpack(const nKvValue100::tAnyValue& value) {
    tAnswer answer;
    ((value.get<Types>() != nullptr ? void(answer = *value.get<Types>()) : void()), ...);
    return answer;
}

// Each call has a status and a value of its own, so threads can ask at the same time without
// sharing either, and an earlier failure cannot spill into the next question.
tAnswer ask(iDeviceAttributes& attributes, i32 id, const tName& channel = {}) {
    tStatus2 status;
    nKvValue100::tAnyValue value;
    attributes.getDeviceAttribute(id, channel, value, status);
    // Exactly one of the two must hold: a filled value or a failure code. A refusal that leaves
    // something in the value fails here, even if its code is the expected one.
    EXPECT_EQ(value.isEmpty(), status.code != 0) << id;
    return status.code != 0 ? tCode{status.code} : unpack<u32, i32, f64, tIntegers, tReals, tNames>(value);
}

// The application's way.
struct tQueryRig : tTaskRig {
    using tTaskRig::tTaskRig;
    tAnswer ask(i32 id, const tName& channel = {}) { return nTest::ask(*attributes, id, channel); }

    // Members are initialized in the order of declaration: the base supplies device and status,
    // then the client is made, and only then can it be queried for the interface below. Swapping
    // the two members would query a client that does not exist yet.
    const std::unique_ptr<nKvRt120::iDriverClient> client = nKvBroker100::takeAs<nKvRt120::iDriverClient>(
        nKvRt120::tDriverBroker::createDriverClient(device.getGUID(), status), &status.code);
    iDeviceAttributes* const attributes = nKvBroker100::castTo<iDeviceAttributes>(
        client->queryInterface(nKvBroker100::staticGetClass<iDeviceAttributes>(), status));
};

struct tExpectation {
    i32 id;
    std::u16string_view channel;
    tAnswer usual;
    // The order matters where a model stands in two entries. For kDeviceDOIsCorrelated on port0,
    // R784 is refused by its own entry before kStatic, which names it too, could give 0u.
    std::vector<std::pair<std::string_view, tAnswer>> byModels = {};  // the first that names the model

    // Returns a reference into this row, so the row has to outlive the use of the answer.
    const tAnswer& of(std::string_view board) const {
        for (const auto& [models, answer] : byModels)
            if (models.find(board.substr(board.find('-') + 1)) != std::string_view::npos)
                return answer;
        return usual;
    }
};

// Floating-point answers are compared exactly, which is why the slowest rates are written as
// quotients: 1e5 / 0x1000000 is about 0.00596 and 20e6 / 0xFFFFFFFF about 0.00466, and a rounded
// literal would not match. Literals also fix the type, so 16 expects an i32 and 8u a u32. Channel
// names such as AI0, Ao1 and PORT0 are in mixed case on purpose of the lookup: case must not
// count.
std::vector<tExpectation> listExpectations() {
    // The groups overlap: kNoOutput is kPell with R773 added, and R784 belongs to both kNewer and
    // kStatic while R754 is in kNewer alone. A model that no entry of a row names gets the usual
    // answer.
    constexpr std::string_view kNewer = "R784 R754", kWide = "R740 R741 R745 R750",
                               kPell = "R752 R753 R762 R763", kNoOutput = "R752 R753 R762 R763 R773",
                               kStatic = "R740 R741 R773 R784";
    // Lists are compared element by element, so the order of the modes here is part of what is
    // expected.
    const tIntegers clocked{kFinite, kContinuous},
        withSinglePoint{kFinite, kContinuous, kHardwareTimedSinglePoint};
    // Three rows share these rates, since on the simulated boards the fastest rate is the same for
    // one channel and for several. LacksRecords pulls the three apart. Models not listed, such as
    // R773 and R784, fall back to 250e3.
    const decltype(tExpectation::byModels) inputRates{{"R740 R741", 5e6},   {"R745", 10e6},
                                                      {"R750", 800e3},      {"R752 R753", 500e3},
                                                      {"R762 R763", 2.5e6}, {"R754", 4e6}};
    // Stands first in the output rows whose usual answer is a value, so that models without
    // outputs are refused there. Rows that are refused by default do not need it.
    const std::pair noOutput{kNoOutput, kRefused};
    // clang-format off
    return {
        {kDeviceDMAChannelCount, u"", 3u, {{"R784", 4u}, {"R754", 6u}}},
        {kDeviceHasAnalogTrigger, u"", 1u, {{"R773 R784", 0u}}},
        {kDeviceHasRouting, u"", 1u},
        {kDeviceHasMasterTimebase, u"", 1u, {{kNewer, 0u}}},
        {kDeviceMasterTimebaseRate, u"", 20e6, {{kNewer, kRefused}}},
        {kDeviceHasSecondClock, u"", 0u, {{kNewer, 1u}}},
        {kDeviceSecondClockFrequency, u"", kRefused, {{kNewer, 10e6}}},
        {kDeviceAttribute10743, u"", 0u},

        {kDeviceAIAttribute9016, u"", kRefused},
        {kDeviceAIMemorySize, u"", 67'108'864.0,
            {{"R740 R741", 16'384.0}, {"R752 R762", 33'554'432.0}, {"R773", 4'080.0},
             {"R784", 16'380.0}, {"R754", 32'764.0}}},
        {kDeviceAIAttribute9018, u"", 1u},
        {kDeviceAIAttribute9019, u"", tNames{}},
        {kDeviceAIFastestRate, u"", 250e3, inputRates},
        {kDeviceAIRangeMaxima, u"ai1", tReals{10, 5, 2, 1},
            {{kWide, tReals{50, 20, 10, 5, 2, 1, 0.5, 0.2}},
             {kPell, tReals{10, 5, 2.5, 1.25}}, {"R773", tReals{5}}}},
        {kDeviceAIRangeMinima, u"ai1", tReals{-10, -5, -2, -1},
            {{kWide, tReals{-50, -20, -10, -5, -2, -1, -0.5, -0.2}},
             {kPell, tReals{-10, -5, -2.5, -1.25}}, {"R773", tReals{-5}}}},
        {kDeviceAIRangeMaxima, u"", kRefused},
        {kDeviceAIResolution, u"", 16, {{"R740 R741 R745", 12}, {"R762 R763", 14}}},
        {kDeviceAITerminalConfigurations, u"AI0", tIntegers{kDifferentialTerminal},
            {{kWide, tIntegers{kPseudodifferentialTerminal}}}},
        {kDeviceAITerminalConfigurations, u"ai4", kRefused,
            {{"R753 R763 R773", tIntegers{kDifferentialTerminal}}}},
        {kDeviceAIAttribute9038, u"", kRefused},
        {kDeviceAITransferMechanisms, u"", tIntegers{kDMA, kInterrupts, kProgrammedIO}},
        {kDeviceAIMaximumScanEntries, u"", 0u},
        {kDeviceAITriggers, u"", tIntegers{kUsagePauseTrigger, kUsageReferenceTrigger, kUsageStartTrigger},
            {{kNewer, tIntegers{kUsageReferenceTrigger, kUsageStartTrigger}}}},
        {kDeviceAIFastestSingleChannelRate, u"", 250e3, inputRates},
        {kDeviceAIFastestMultiChannelRate, u"", 250e3, inputRates},
        {kDeviceAISlowestRate, u"", 1e5 / 0x1000000,
            {{"R740 R741", 1'000.0}, {"R745", 20'000.0}, {kNewer, 20e6 / 0xFFFFFFFF}}},
        {kDeviceAIHasSeveralChannels, u"", 1u},
        {kDeviceAIVoltageRanges, u"", tReals{-1, 1, -2, 2, -5, 5, -10, 10},
            {{kWide, tReals{-0.2, 0.2, -0.5, 0.5, -1, 1, -2, 2, -5, 5, -10, 10, -20, 20, -42, 42}},
             {kPell, tReals{-1.25, 1.25, -2.5, 2.5, -5, 5, -10, 10}}, {"R773", tReals{-5, 5}}}},
        {kDeviceAICurrentRanges, u"", tReals{}},
        {kDeviceAICouplings, u"", tIntegers{kCouplingDC}, {{kWide, tIntegers{kCouplingAC, kCouplingDC}}}},
        {kDeviceAIFilterCutoffs, u"", kRefused, {{"R745", tReals{50e3, 500e3}}, {"R750", tReals{100e3}}}},
        {kDeviceAIExcitationVoltages, u"", kRefused},
        {kDeviceAIExcitationCurrents, u"", kRefused},
        {kDeviceAIResistanceRanges, u"", tReals{}},
        {kDeviceAIBridgeRanges, u"", tReals{}},
        {kDeviceAISampleModes, u"", clocked, {{"R773 R784", withSinglePoint}}},

        {kDeviceAOMemorySize, u"", 2'048.0, {noOutput, {"R745 R750", 33'554'432.0}, {kNewer, 8'191.0}}},
        {kDeviceAOSampleTimingTypes, u"", tIntegers{kOnDemand, kSampleClock}, {noOutput}},
        {kDeviceAOFastestRate, u"", 4e6, {noOutput, {"R784", 250e3}}},
        {kDeviceAOResolution, u"", 16, {noOutput, {"R745", 12}}},
        {kDeviceAOOffsets, u"", tReals{0}, {noOutput}},
        {kDeviceAORangeMagnitudes, u"", tReals{10}, {noOutput}},
        {kDeviceAOAttribute9039, u"", kRefused, {{kWide, 900.0}}},
        {kDeviceAOTransferMechanisms, u"", tIntegers{kProgrammedIO, kInterrupts, kDMA}, {noOutput}},
        {kDeviceAOUpperLimit, u"", 10.0, {noOutput}},
        {kDeviceAOLowerLimit, u"", -10.0, {noOutput}},
        {kDeviceAOTriggers, u"", tIntegers{kUsageStartTrigger, kUsagePauseTrigger}, {noOutput}},
        {kDeviceAOHasSampleClock, u"", 1u, {noOutput}},
        {kDeviceAOFastestOrOverrideRate, u"", 4e6, {noOutput, {"R784", 250e3}}},
        {kDeviceAOSlowestRate, u"", 1e5 / 0x1000000, {noOutput, {kNewer, 20e6 / 0xFFFFFFFF}}},
        {kDeviceAOVoltageRanges, u"", tReals{-10, 10}, {noOutput}},
        {kDeviceAOCurrentRanges, u"", kRefused},
        {kDeviceAOTerminalConfigurations, u"Ao1", tIntegers{kGroundReferencedTerminal}, {noOutput}},
        {kDeviceAOTerminalConfigurations, u"ao2", kRefused, {{"R784", tIntegers{kGroundReferencedTerminal}}}},
        {kDeviceAOSampleModes, u"", withSinglePoint, {noOutput, {"R754", clocked}}},

        {kDeviceDigitalAttribute9033, u"", kRefused},
        {kDeviceDigitalAttribute9034, u"", kRefused},
        {kDeviceDigitalAttribute9040, u"", kRefused},
        {kDeviceDigitalAttribute9041, u"", kRefused},
        {kDeviceDigitalAttribute9050, u"", kRefused},
        {kDeviceDIFastestRate, u"", 10e6, {{kStatic, kRefused}}},
        {kDeviceDOFastestRate, u"", 10e6, {{kStatic, kRefused}}},
        {kDeviceDILinesInPort, u"port0", 8u, {{"R784", 6u}}},
        {kDeviceDILinesInPort, u"port1", kRefused, {{"R754", 8u}}},
        {kDeviceDILinesInPort, u"port0/line0", kRefused},
        {kDeviceDIIsCorrelated, u"PORT0", 1u, {{kStatic, 0u}}},
        {kDeviceDIIsCorrelated, u"port0/line3", 1u, {{kStatic, 0u}}},
        {kDeviceDIIsCorrelated, u"port0/line2:5", 1u, {{kStatic, 0u}}},
        {kDeviceDIIsCorrelated, u"port1", kRefused, {{"R754", 0u}}},
        {kDeviceDIIsCorrelated, u"port9", kRefused},
        {kDeviceDIAttribute10662, u"port0", 0u, {{"R754", 1u}}},
        {kDeviceDOLinesInPort, u"port0", 8u, {{"R784", kRefused}}},
        {kDeviceDOLinesInPort, u"Port1", kRefused, {{"R784", 4u}, {"R754", 8u}}},
        {kDeviceDOIsCorrelated, u"port0", 1u, {{"R784", kRefused}, {kStatic, 0u}}},
        {kDeviceDOIsCorrelated, u"port1/line0", kRefused, {{kNewer, 0u}}},
        {kDeviceDISampleModes, u"port0", clocked, {{kStatic, kRefused}}},
        {kDeviceDOSampleModes, u"port0", clocked, {{kStatic, kRefused}}},
        {kDeviceDigitalAttribute12362, u"", 0u},
        {kDeviceDigitalAttribute12363, u"", 0u},

        {kDeviceCounterAttribute9042, u"", 900.0},
        {kDeviceCounterTimebases, u"", tReals{20e6, 100e3}, {{kNewer, tReals{80e6, 20e6, 100e3}}}},
        {kDeviceCounterWidth, u"", 24u, {{kNewer, 32u}}},
        {kDeviceCounterAttribute9506, u"", kCounterValue13590},
        {kDeviceCITriggers, u"", tIntegers{kUsagePauseTrigger}},
        {kDeviceCOTriggers, u"", tIntegers{kUsageStartTrigger, kUsagePauseTrigger}},
        {kDeviceCounterAttribute10654, u"", 1u},
        {kDeviceCIWidth, u"", 24u, {{kNewer, 32u}}},
        {kDeviceCIFastestTimebase, u"", 20e6, {{kNewer, 80e6}}},
        {kDeviceCOWidth, u"", 24u, {{kNewer, 32u}}},
        {kDeviceCOFastestTimebase, u"", 20e6, {{kNewer, 80e6}}},
        {kDeviceCounterAttribute12123, u"", 1u},
        {kDeviceCounterAttribute12138, u"", 0u},
        {kDeviceCISampleModes, u"", withSinglePoint},
        {kDeviceCOSampleModes, u"", tIntegers{kHardwareTimedSinglePoint}},

        {0x2340, u"", kRefused},
    };
    // clang-format on
}

void expectAllAnswers(tQueryRig& rig) {
    const std::string_view model = rig.device.getDescriptor().name;
    // The temporary table lives until the loop ends, so the references to its rows stay valid
    // throughout.
    for (const tExpectation& row : listExpectations())
        EXPECT_EQ(rig.ask(row.id, row.channel), row.of(model))
            << "name " << model << " in the row of attribute " << row.id << ", if it is new";
}

TEST(AttributeReflector, AnswersForEveryModelWithoutTouchingIt) {
    // Without this, an empty list of boards would let the loop below pass without checking
    // anything.
    ASSERT_FALSE(nAcquisition::getSimulatedBoards().empty());
    for (const tBoardDescriptor* model : nAcquisition::getSimulatedBoards()) {
        tQueryRig rig(model->name);
        // Logging starts after the rig is built, so the log holds no access from its setup. It
        // must still be empty after the whole table has been asked.
        rig.board.setLogging(true);
        expectAllAnswers(rig);
        EXPECT_TRUE(rig.board.takeLog().empty());
    }
}

TEST(AttributeReflector, AnswersSeveralThreadsBesideATask) {
    tQueryRig rig;
    nAcquisition::tAcquisition task(rig.device.getDescriptor(), rig.device.getGUID(), {.scans = 0},
                                    rig.status);
    task.start(rig.status);
    {
        // The jthreads join when this scope closes, so all questions are finished before the task
        // is read. All three use the same interface pointer, which is the sharing under test.
        std::array<std::jthread, 3> threads;
        for (std::jthread& thread : threads)
            thread = std::jthread([&] { expectAllAnswers(rig); });
    }
    std::array<i16, 50> samples{};
    EXPECT_EQ(task.read(samples.data(), 50, rig.kPatience, rig.status), 50u);
    // Samples are expected to count up from 0, so the fiftieth is 49 if the questions cost the
    // task none of its first samples.
    EXPECT_EQ(samples.back(), 49);
}

TEST(AttributeReflector, LeavesAValueAloneThatItCannotFill) {
    tQueryRig rig;
    // The 7 is a marker that must survive every call below. The first two attributes exist but
    // hold an i32 and a list of reals, so a u32 cannot take them; the third is refused for what it
    // is.
    tValue<u32> number(7);
    for (const auto& [id, code] : {std::pair<i32, i32>{kDeviceAIResolution, kStatusWrongClass},
                                   {kDeviceCounterTimebases, kStatusWrongClass},
                                   {kDeviceMasterTimebaseRate, kStatusAttributeNotSupported}}) {
        rig.attributes->getDeviceAttribute(id, {}, number, rig.status);
        EXPECT_EQ(rig.takeCode(), code);
    }
    // Both attributes would fit a u32, so only the failure already in the status can keep them
    // from replacing the 7. The code must also come through unchanged.
    rig.status.code = -1;
    rig.attributes->getDeviceAttribute(kDeviceDMAChannelCount, {}, number, rig.status);
    rig.attributes->getDeviceAttribute(kDeviceCounterWidth, {}, number, rig.status);
    EXPECT_EQ(rig.takeCode(), -1);
    EXPECT_EQ(number.value, 7u);

    tValue<tReals> ranges({7});
    // Each pass grants one allocation more than the last, until a call completes without meeting a
    // refusal. Up to then every pass must report kStatusNoMemory and leave the single 7 in the
    // list, not a half-filled one. The pass that breaks out has delivered the 8 limits of four
    // ranges.
    for (u64 granted = 0;; ++granted) {
        const tRefusedAllocation refusal(granted);
        rig.attributes->getDeviceAttribute(kDeviceAIVoltageRanges, {}, ranges, rig.status);
        if (!refusal.hasHappened())
            break;
        ASSERT_EQ(rig.takeCode(), kStatusNoMemory);
        ASSERT_EQ(ranges.value.size(), 1u);
    }
    EXPECT_EQ(ranges.value.size(), 8u);
}

TEST(AttributeReflector, MadeByNameSupportsNothing) {
    // Created through the broker and never initialized, it has no board to describe. Even
    // kDeviceHasRouting, which every row of the table answers with 1u, must then be refused.
    const auto reflector =
        nKvBroker100::createByName<iDeviceAttributes>("nSylR100::tAttributeReflector", nullptr);
    EXPECT_EQ(ask(*reflector, kDeviceHasRouting), kRefused);
    EXPECT_EQ(ask(*reflector, kDeviceCounterWidth), kRefused);
}

TEST(AttributeReflector, WithoutAConfigurationKnowsAllButThePorts) {
    nSylR100::tAttributeReflector reflector;
    tStatus2 status;
    // initialize fails to find the configuration but still keeps the descriptor, so attributes
    // that come from the descriptor go on working. Questions about a whole port fail with
    // kStatusObjectMissing, whereas a single line of the same port is answered.
    reflector.initialize("nowhere", {}, &findSimulatedBoard("R754"), status);
    EXPECT_EQ(status.code, kStatusNotInStore);
    for (const i32 id : tIntegers{kDeviceDILinesInPort, kDeviceDIIsCorrelated, kDeviceDOSampleModes})
        EXPECT_EQ(ask(reflector, id, u"port0"), tAnswer(tCode{kStatusObjectMissing}));
    EXPECT_EQ(ask(reflector, kDeviceDIIsCorrelated, u"port0/line0"), tAnswer(1u));
    EXPECT_EQ(ask(reflector, kDeviceCounterWidth), tAnswer(32u));
}

// An R754 whose records a test may change.
struct MadeUpBoard : testing::Test {
    // Runs after all members have been copied, and turns the pointers from the shared records to
    // the copies. Without it, changes made by a test would not reach the reflector.
    MadeUpBoard() {
        board.aiRecord = &input;
        input.converter = &converter;
        converter.frontEnd = &frontEnd;
        frontEnd.ranges = &ranges;
        board.aoRecord = &output;
        board.routingRecord = &channels;
    }
    tAnswer ask(i32 id, const tName& channel = {}) {
        // A new reflector for each question means that it is initialized with the records as they
        // are now, so a test can change them between two calls. The status of initialize goes
        // unchecked; nTest::ask starts with its own.
        nSylR100::tAttributeReflector reflector;
        tStatus2 status;
        reflector.initialize("", {}, &board, status);
        return nTest::ask(reflector, id, channel);
    }
    void expect(i32 id, const tAnswer& answer, const tName& channel = {}) {
        EXPECT_EQ(ask(id, channel), answer) << std::hex << id;
    }

    // The order of these members matters: each copy is made through a pointer in the one before
    // it, while those pointers still lead to the original records. The constructor then links
    // copies to each other by address, so the fixture must not be copied or moved.
    tBoardDescriptor board = findSimulatedBoard("R754");
    tAIRecord input = *board.aiRecord;
    tAIConverterRecord converter = *input.converter;
    tAIFrontEndCaps frontEnd = *converter.frontEnd;
    tAIRangeTable ranges = *frontEnd.ranges;
    tAOCapabilityRecord output = *board.aoRecord;
    tPhysicalChannelDescriptor channels = *board.routingRecord;
};

TEST_F(MadeUpBoard, HasRangesOfEveryUnit) {
    // The second number of a limit is a power of ten, so 25 with -3 is 0.025. The third is the
    // unit, which decides the list a range appears in: ohms goes to the resistance ranges, bridge
    // to the bridge ranges, and those without one to the voltages.
    const tScaledRange unipolar{{0}, {10}}, ohms{{0, 0, 5}, {400, 0, 5}}, bridge{{-25, -3, -2}, {25, -3, -2}};
    const tScaledRange* const supported[] = {&k10V, &k5V, &unipolar, &k1V, &ohms, &bridge};
    // Takes the 1 V range from input 0 only. The device-wide voltage list keeps -1 and 1, while
    // the maxima for ai0 skip it and otherwise follow the order of the table, whatever the unit,
    // with 10 appearing twice.
    const tIntervalConstraint notOnInput0[] = {{0, &k1V, 0, 0}};
    ranges = {supported, {}, notOnInput0};
    // The pairs are expected by falling minimum, 0, -1, -5, -10, and not in the order of the
    // table.
    expect(kDeviceAIVoltageRanges, tReals{0, 10, -1, 1, -5, 5, -10, 10});
    expect(kDeviceAIRangeMaxima, tReals{10, 5, 10, 400, 0.025}, u"ai0");
    expect(kDeviceAIResistanceRanges, tReals{0, 400});
    expect(kDeviceAIBridgeRanges, tReals{-0.025, 0.025});

    // Limits are given high first but answered low first. Once this mode is present, its 1 to 350
    // takes the place of the 0 to 400 from the range table.
    const tAIResistanceMode resistance{.limits = {350, 1}, .configurations = {}, .configurationsOf10301 = {}};
    // The expected currents match a span of 5 V either way, divided by the resistance and cut to
    // the limits. With 5 that is -1 to 1, cut to 0.5 at the top; with 250 it is -0.02 to 0.02,
    // which the limits leave alone.
    tAICurrentMode current{.resistance = 5, .limits = {0.5, -2}};
    frontEnd.resistance = &resistance;
    frontEnd.current = &current;
    expect(kDeviceAIResistanceRanges, tReals{1, 350});
    expect(kDeviceAICurrentRanges, tReals{-1, 0.5});
    current.resistance = 250;
    expect(kDeviceAICurrentRanges, tReals{-0.02, 0.02});
    // For this generation the current mode no longer counts, and the answer is an empty list, not
    // a refusal.
    board.generationTag = tGenerationTag::kQRT;
    expect(kDeviceAICurrentRanges, tReals{});

    // An empty table has two outcomes: the voltage ranges report a status, while the maxima of a
    // channel are just an empty list.
    ranges = {};
    expect(kDeviceAIVoltageRanges, tCode{kStatusUnavailable});
    expect(kDeviceAIRangeMaxima, tReals{}, u"ai0");
}

TEST_F(MadeUpBoard, HasExcitation) {
    using enum tExcitationRecord::tKind;
    // The external 3 must not turn up among the voltages, and the milliampere, 1 with the exponent
    // -3, belongs to the currents as 0.001. The records are out of order to show that the answer
    // is sorted.
    const tExcitationRecord ten{kInternal, {10}}, two{kInternal, {2}}, outside{kExternal, {3}},
        none{kNone, {}}, milliampere{kInternal, {1, -3, kAmperes}};
    const tExcitationRecord* const records[] = {&ten, &milliampere, &outside, &none, &two};
    tAIExcitation excitation{
        .maximumCurrent = {}, .maximumVoltage = ten, .records = records, .exclusions = {}};
    frontEnd.excitation = &excitation;
    expect(kDeviceAIExcitationVoltages, tReals{0, 2, 10});
    expect(kDeviceAIExcitationCurrents, kRefused);
    // The milliampere was among the records all along, yet currents were refused while
    // maximumCurrent was empty. Setting it is what makes the list available.
    excitation.maximumCurrent = milliampere;
    expect(kDeviceAIExcitationCurrents, tReals{0, 0.001});
}

TEST_F(MadeUpBoard, HasOtherOutputs) {
    // Each reference gives one range from 0 and, while the output is bipolar, one around 0. Hence
    // 5 and 10 become 0 to 5, 0 to 10, -5 to 5 and -10 to 10.
    const f64 references[] = {5, 10};
    const u32 usages[] = {14, 15};
    const tPhysicalChannelEntry outputs[] = {{.name = u"ao0", .usageTypes = usages}};
    const tVoltageSpan amperes{.high = 0.02, .low = 0.004};
    channels.aoChannels = outputs;
    output.currentRange = &amperes;
    output.internalReferences = references;
    output.isUnipolarCapable = true;
    // High comes first here too. The 9 does not lower the upper limit while the bipolar 10 is
    // larger, but the 1 becomes the lower limit once bipolar output is switched off.
    output.unipolarRange = {9, 1};
    // The expected 1e6 is 20e6 divided by this 20.
    output.updateDivisorOverride = 20;
    expect(kDeviceAOVoltageRanges, tReals{0, 5, 0, 10, -5, 5, -10, 10});
    expect(kDeviceAOCurrentRanges, tReals{0.004, 0.02});
    expect(kDeviceAOFastestOrOverrideRate, 1e6);
    expect(kDeviceAOUpperLimit, 10.0);
    output.isBipolarCapable = false;
    expect(kDeviceAOLowerLimit, 1.0);
    // With neither polarity left, the upper limit falls to 0.0 and is not refused. Losing the
    // buffer leaves only the transfer and timing that work sample by sample.
    output.isUnipolarCapable = output.isBuffered = false;
    output.updateDivisor = 0;
    expect(kDeviceAOUpperLimit, 0.0);
    expect(kDeviceAOTransferMechanisms, tIntegers{kProgrammedIO});
    expect(kDeviceAOSampleTimingTypes, tIntegers{kOnDemand});
    expect(kDeviceAOSampleModes, kRefused);
}

TEST_F(MadeUpBoard, HasFixedValues) {
    const f64 list[] = {1, 2};
    // The fields do not follow the order of the attribute numbers: the third value, 5, answers
    // 9050, and the last two answer 9040 and 9041. The first three come out as u32, the last two
    // as f64.
    const tFunctionValueRecord::tDigitalValues digital{3, 4, 5, 6, 7};
    // A counterValue of 0 stands for no value, so its attribute is refused and does not answer
    // 0.0.
    const tFunctionValueRecord values{
        .aiValues = list, .aiValue = 8, .counterValue = 0, .digitalValues = &digital};
    board.functionValueRecord = &values;
    const std::pair<i32, tAnswer> answers[] = {
        {kDeviceAIAttribute9016, tReals{1, 2}}, {kDeviceDigitalAttribute9033, 3u},
        {kDeviceDigitalAttribute9034, 4u},      {kDeviceDigitalAttribute9050, 5u},
        {kDeviceDigitalAttribute9040, 6.0},     {kDeviceDigitalAttribute9041, 7.0},
        {kDeviceAIAttribute9038, 8.0},          {kDeviceCounterAttribute9042, kRefused}};
    for (const auto& [id, answer] : answers)
        expect(id, answer);
}

TEST_F(MadeUpBoard, LacksRecords) {
    // A divisor of 0 must not be divided by. The general rate then becomes 0.0 and the rate for
    // one channel is refused, while the rate for several channels, which does not use this
    // divisor, stays at 4e6.
    converter.minimumDivisorOneChannel = 0;
    expect(kDeviceAIFastestRate, 0.0);
    expect(kDeviceAIFastestSingleChannelRate, kRefused);
    expect(kDeviceAIFastestMultiChannelRate, 4e6);

    board.generationTag = tGenerationTag::kQRT;
    board.registrarName = {};
    expect(kDeviceCounterWidth, kRefused);
    expect(kDeviceCounterAttribute9506, kCounterValue13590);

    // No row may reach for a record that it has not asked for.
    const auto listAnswered = [&] {
        tIntegers ids;
        for (const tExpectation& row : listExpectations())
            if (!std::holds_alternative<tCode>(ask(row.id, row.channel)))
                ids.push_back(row.id);
        return ids;
    };
    // The input and output records themselves stay for now, and only what hangs below or beside
    // them goes. Rows that need just those two can thus still answer.
    input.converter = nullptr;
    input.timing = nullptr;
    input.fifo = nullptr;
    board.timingRecord = nullptr;
    board.busRecord = nullptr;
    board.routingRecord = nullptr;
    board.functionValueRecord = nullptr;
    board.cdioRecord = nullptr;
    EXPECT_EQ(listAnswered(), (tIntegers{kDeviceHasAnalogTrigger,
                                         kDeviceHasRouting,
                                         kDeviceAIAttribute9018,
                                         kDeviceAIAttribute9019,
                                         kDeviceAIFastestRate,
                                         kDeviceAIResolution,
                                         kDeviceAITransferMechanisms,
                                         kDeviceAIMaximumScanEntries,
                                         kDeviceAITriggers,
                                         kDeviceAIHasSeveralChannels,
                                         kDeviceAICouplings,
                                         kDeviceAOMemorySize,
                                         kDeviceAOSampleTimingTypes,
                                         kDeviceAOFastestRate,
                                         kDeviceAOResolution,
                                         kDeviceAOOffsets,
                                         kDeviceAORangeMagnitudes,
                                         kDeviceAOTransferMechanisms,
                                         kDeviceAOUpperLimit,
                                         kDeviceAOLowerLimit,
                                         kDeviceAOHasSampleClock,
                                         kDeviceDigitalAttribute12362,
                                         kDeviceDigitalAttribute12363,
                                         kDeviceCounterAttribute9506,
                                         kDeviceCounterAttribute12138}));
    // The records removed above remain null, so what answers now needs none of them.
    board.aiRecord = nullptr;
    board.aoRecord = nullptr;
    board.dioRecord = nullptr;
    EXPECT_EQ(listAnswered(), (tIntegers{kDeviceHasAnalogTrigger, kDeviceHasRouting,
                                         kDeviceCounterAttribute9506, kDeviceCounterAttribute12138}));
}

}  // namespace
}  // namespace nTest
