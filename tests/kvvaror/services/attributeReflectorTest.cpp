/*
 * Asks the attribute reflector for device attributes by number and compares the answers, type
 * included, with a table of expectations. The query rig reaches the reflector through a driver
 * client, while the made-up board initialises one directly from records that a test has altered.
 * Both end in the free ask(), which turns a reply into either a value or a status code. The table
 * from listExpectations() serves the run over the simulated boards, the run with several threads
 * and the run with records taken away, so a changed row touches them all.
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
// Because tCode is a type of its own, a refusal can't be mistaken for an i32 answer with the same
// number: variants that hold different alternatives are unequal.
const tAnswer kRefused = tCode{-200197};

// Tries the listed types one after the other; get() yields null for a type that the value does not
// hold, so the matching one sets the answer.
template <class... Types>
tAnswer unpack(const nKvValue100::tAnyValue& value) {
    // Starts as tCode{0}, the first alternative. No row expects that, so a reply of an unlisted
    // type fails the comparison instead of slipping through.
    tAnswer answer;
    ((value.get<Types>() != nullptr ? void(answer = *value.get<Types>()) : void()), ...);
    return answer;
}

tAnswer ask(iDeviceAttributes& attributes, i32 id, const tName& channel = {}) {
    tStatus2 status;
    nKvValue100::tAnyValue value;
    attributes.getDeviceAttribute(id, channel, value, status);
    // Holds for each question in these tests that goes through here: a failed query leaves the
    // value empty, and a successful one fills it.
    EXPECT_EQ(value.isEmpty(), status.code != 0) << id;
    return status.code != 0 ? tCode{status.code} : unpack<u32, i32, f64, tIntegers, tReals, tNames>(value);
}

// The application's way.
struct tQueryRig : tTaskRig {
    using tTaskRig::tTaskRig;
    // The qualified name is needed because this member hides the free function.
    tAnswer ask(i32 id, const tName& channel = {}) { return nTest::ask(*attributes, id, channel); }

    // Must stay declared before attributes: members are initialised in the order of their
    // declaration, and the next one queries this client.
    const std::unique_ptr<nKvRt120::iDriverClient> client = nKvBroker100::takeAs<nKvRt120::iDriverClient>(
        nKvRt120::tDriverBroker::createDriverClient(device.getGUID(), status), &status.code);
    iDeviceAttributes* const attributes = nKvBroker100::castTo<iDeviceAttributes>(
        client->queryInterface(nKvBroker100::staticGetClass<iDeviceAttributes>(), status));
};

// One question with its answer for models in general and the exceptions for named models. The same
// id may occur in several rows with different channels.
struct tExpectation {
    i32 id;
    std::u16string_view channel;
    tAnswer usual;
    std::vector<std::pair<std::string_view, tAnswer>> byModels = {};  // the first that names the model

    // Searches for the part of the board's name after the dash; without a dash, npos + 1 is 0 and
    // the whole name is used. The order of the exceptions matters: for 0x29A8 on port0 the R784
    // must meet its refusal before kStatic, which names it too and would answer 0u.
    const tAnswer& of(std::string_view board) const {
        for (const auto& [models, answer] : byModels)
            if (models.find(board.substr(board.find('-') + 1)) != std::string_view::npos)
                return answer;
        return usual;
    }
};

// Channel names are spelled in mixed case on purpose, as in AI0, Ao1 and PORT0, to show that case
// doesn't matter. Some numbers are written as quotients, such as 1e5 / 0x1000000, about 0.00596,
// because doubles are compared exactly and a rounded literal would fail.
std::vector<tExpectation> listExpectations() {
    // Groups of models, searched as plain text by tExpectation::of(). A model may be in several of
    // them: the R784 is in kNewer and in kStatic.
    constexpr std::string_view kNewer = "R784 R754", kWide = "R740 R741 R745 R750",
                               kPell = "R752 R753 R762 R763", kNoOutput = "R752 R753 R762 R763 R773",
                               kStatic = "R740 R741 R773 R784";
    const tIntegers clocked{10178, 10123}, withSinglePoint{10178, 10123, 12522};
    // Shared by three rows, 0x233D, 0x298C and 0x298D. A model that is not named here gets the
    // 250e3 of the row.
    const decltype(tExpectation::byModels) inputRates{{"R740 R741", 5e6},   {"R745", 10e6},
                                                      {"R750", 800e3},      {"R752 R753", 500e3},
                                                      {"R762 R763", 2.5e6}, {"R754", 4e6}};
    // Stands first in the output rows so that these models are refused before a later exception is
    // looked at.
    const std::pair noOutput{kNoOutput, kRefused};
    // clang-format off
    return {
        {0x233C, u"", 3u, {{"R784", 4u}, {"R754", 6u}}},
        {0x2984, u"", 1u, {{"R773 R784", 0u}}},
        {0x2985, u"", 1u},
        {0x29F3, u"", 1u, {{kNewer, 0u}}},
        {0x29F4, u"", 20e6, {{kNewer, kRefused}}},
        {0x29F5, u"", 0u, {{kNewer, 1u}}},
        {0x29F6, u"", kRefused, {{kNewer, 10e6}}},
        {0x29F7, u"", 0u},

        {0x2338, u"", kRefused},
        {0x2339, u"", 67'108'864.0, {{"R740 R741", 16'384.0}, {"R752 R762", 33'554'432.0}, {"R773", 4'080.0},
                                     {"R784", 16'380.0}, {"R754", 32'764.0}}},
        {0x233A, u"", 1u},
        {0x233B, u"", tNames{}},
        {0x233D, u"", 250e3, inputRates},
        {0x233E, u"ai1", tReals{10, 5, 2, 1}, {{kWide, tReals{50, 20, 10, 5, 2, 1, 0.5, 0.2}},
                                               {kPell, tReals{10, 5, 2.5, 1.25}}, {"R773", tReals{5}}}},
        {0x233F, u"ai1", tReals{-10, -5, -2, -1}, {{kWide, tReals{-50, -20, -10, -5, -2, -1, -0.5, -0.2}},
                                                   {kPell, tReals{-10, -5, -2.5, -1.25}}, {"R773", tReals{-5}}}},
        {0x233E, u"", kRefused},
        {0x2341, u"", 16, {{"R740 R741 R745", 12}, {"R762 R763", 14}}},
        {0x2342, u"AI0", tIntegers{10106}, {{kWide, tIntegers{12529}}}},
        {0x2342, u"ai4", kRefused, {{"R753 R763 R773", tIntegers{10106}}}},
        {0x234E, u"", kRefused},
        {0x2353, u"", tIntegers{10054, 10204, 10264}},
        {0x2357, u"", 0u},
        {0x2986, u"", tIntegers{12489, 12490, 12491}, {{kNewer, tIntegers{12490, 12491}}}},
        {0x298C, u"", 250e3, inputRates},
        {0x298D, u"", 250e3, inputRates},
        {0x298E, u"", 1e5 / 0x1000000, {{"R740 R741", 1'000.0}, {"R745", 20'000.0}, {kNewer, 20e6 / 0xFFFFFFFF}}},
        {0x298F, u"", 1u},
        {0x2990, u"", tReals{-1, 1, -2, 2, -5, 5, -10, 10},
            {{kWide, tReals{-0.2, 0.2, -0.5, 0.5, -1, 1, -2, 2, -5, 5, -10, 10, -20, 20, -42, 42}},
             {kPell, tReals{-1.25, 1.25, -2.5, 2.5, -5, 5, -10, 10}}, {"R773", tReals{-5, 5}}}},
        {0x2991, u"", tReals{}},
        {0x2994, u"", tIntegers{10050}, {{kWide, tIntegers{10045, 10050}}}},
        {0x2995, u"", kRefused, {{"R745", tReals{50e3, 500e3}}, {"R750", tReals{100e3}}}},
        {0x29C9, u"", kRefused},
        {0x29CB, u"", kRefused},
        {0x2A15, u"", tReals{}},
        {0x2A16, u"", tReals{}},
        {0x2FDC, u"", clocked, {{"R773 R784", withSinglePoint}}},

        {0x2343, u"", 2'048.0, {noOutput, {"R745 R750", 33'554'432.0}, {kNewer, 8'191.0}}},
        {0x2344, u"", tIntegers{10390, 10388}, {noOutput}},
        {0x2345, u"", 4e6, {noOutput, {"R784", 250e3}}},
        {0x2346, u"", 16, {noOutput, {"R745", 12}}},
        {0x2347, u"", tReals{0}, {noOutput}},
        {0x2348, u"", tReals{10}, {noOutput}},
        {0x234F, u"", kRefused, {{kWide, 900.0}}},
        {0x2354, u"", tIntegers{10264, 10204, 10054}, {noOutput}},
        {0x2355, u"", 10.0, {noOutput}},
        {0x2356, u"", -10.0, {noOutput}},
        {0x2987, u"", tIntegers{12491, 12489}, {noOutput}},
        {0x2996, u"", 1u, {noOutput}},
        {0x2997, u"", 4e6, {noOutput, {"R784", 250e3}}},
        {0x2998, u"", 1e5 / 0x1000000, {noOutput, {kNewer, 20e6 / 0xFFFFFFFF}}},
        {0x299B, u"", tReals{-10, 10}, {noOutput}},
        {0x299C, u"", kRefused},
        {0x29A3, u"Ao1", tIntegers{10083}, {noOutput}},
        {0x29A3, u"ao2", kRefused, {{"R784", tIntegers{10083}}}},
        {0x2FDD, u"", withSinglePoint, {noOutput, {"R754", clocked}}},

        {0x2349, u"", kRefused},
        {0x234A, u"", kRefused},
        {0x2350, u"", kRefused},
        {0x2351, u"", kRefused},
        {0x235A, u"", kRefused},
        {0x2999, u"", 10e6, {{kStatic, kRefused}}},
        {0x299A, u"", 10e6, {{kStatic, kRefused}}},
        {0x29A4, u"port0", 8u, {{"R784", 6u}}},
        {0x29A4, u"port1", kRefused, {{"R754", 8u}}},
        {0x29A4, u"port0/line0", kRefused},
        {0x29A5, u"PORT0", 1u, {{kStatic, 0u}}},
        {0x29A5, u"port0/line3", 1u, {{kStatic, 0u}}},
        {0x29A5, u"port0/line2:5", 1u, {{kStatic, 0u}}},
        {0x29A5, u"port1", kRefused, {{"R754", 0u}}},
        {0x29A5, u"port9", kRefused},
        {0x29A6, u"port0", 0u, {{"R754", 1u}}},
        {0x29A7, u"port0", 8u, {{"R784", kRefused}}},
        {0x29A7, u"Port1", kRefused, {{"R784", 4u}, {"R754", 8u}}},
        {0x29A8, u"port0", 1u, {{"R784", kRefused}, {kStatic, 0u}}},
        {0x29A8, u"port1/line0", kRefused, {{kNewer, 0u}}},
        {0x2FE0, u"port0", clocked, {{kStatic, kRefused}}},
        {0x2FE1, u"port0", clocked, {{kStatic, kRefused}}},
        {0x304A, u"", 0u},
        {0x304B, u"", 0u},

        {0x2352, u"", 900.0},
        {0x234B, u"", tReals{20e6, 100e3}, {{kNewer, tReals{80e6, 20e6, 100e3}}}},
        {0x234C, u"", 24u, {{kNewer, 32u}}},
        {0x2522, u"", 13590},
        {0x298A, u"", tIntegers{12489}},
        {0x298B, u"", tIntegers{12491, 12489}},
        {0x299E, u"", 1u},
        {0x299F, u"", 24u, {{kNewer, 32u}}},
        {0x29A0, u"", 20e6, {{kNewer, 80e6}}},
        {0x29A1, u"", 24u, {{kNewer, 32u}}},
        {0x29A2, u"", 20e6, {{kNewer, 80e6}}},
        {0x2F5B, u"", 1u},
        {0x2F6A, u"", 0u},
        {0x2FDE, u"", withSinglePoint},
        {0x2FDF, u"", tIntegers{12522}},

        {0x2340, u"", kRefused},
    };
    // clang-format on
}

// Takes the model from the rig, so the same call works for whichever board the rig was built with.
void expectAllAnswers(tQueryRig& rig) {
    const std::string_view model = rig.device.getDescriptor().name;
    for (const tExpectation& row : listExpectations())
        EXPECT_EQ(rig.ask(row.id, row.channel), row.of(model)) << model << " " << std::hex << row.id;
}

TEST(AttributeReflector, AnswersForEveryModelWithoutTouchingIt) {
    // A new simulated board must be counted here, which is the reminder to look through the table
    // for its answers.
    ASSERT_EQ(nAcquisition::getSimulatedBoards().size(), 18u);
    for (const tBoardDescriptor* model : nAcquisition::getSimulatedBoards()) {
        tQueryRig rig(model->name);
        // Switched on after the rig is built, so that the log holds just what the questions cause.
        // It must stay empty: the answers come from records and not from the hardware.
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
        // The inner block ends the questions before the samples are read, because a std::jthread
        // joins in its destructor. The rig is declared outside and outlives the threads that refer
        // to it.
        std::array<std::jthread, 3> threads;
        for (std::jthread& thread : threads)
            thread = std::jthread([&] { expectAllAnswers(rig); });
    }
    std::array<i16, 50> samples{};
    EXPECT_EQ(task.read(samples.data(), 50, rig.kPatience, rig.status), 50u);
    // The fiftieth sample is 49, so the count that starts at 0 has lost nothing while the
    // questions were running.
    EXPECT_EQ(samples.back(), 49);
}

TEST(AttributeReflector, LeavesAValueAloneThatItCannotFill) {
    tQueryRig rig;
    // The caller chooses the type this time. The 7 is a mark that must survive each failing query
    // below.
    tValue<u32> number(7);
    // 0x2341 answers with an i32 and 0x234B with a list, and neither fits a u32, hence -89000.
    // 0x29F4 is refused by this board before the type matters.
    for (const auto& [id, code] : {std::pair{0x2341, -89000}, {0x234B, -89000}, {0x29F4, -200197}}) {
        rig.attributes->getDeviceAttribute(id, {}, number, rig.status);
        EXPECT_EQ(rig.takeCode(), code);
    }
    // Both ids would answer with a u32 and fit, yet an error that is already there stops them: the
    // code stays -1 and the number stays 7.
    rig.status.code = -1;
    rig.attributes->getDeviceAttribute(0x233C, {}, number, rig.status);
    rig.attributes->getDeviceAttribute(0x234C, {}, number, rig.status);
    EXPECT_EQ(rig.takeCode(), -1);
    EXPECT_EQ(number.value, 7u);

    tValue<tReals> ranges({7});
    // Each round lets one more allocation succeed before one is refused, so that the failure
    // visits each allocation of the query in turn. The loop ends with the first round in which no
    // refusal was met.
    for (u64 granted = 0;; ++granted) {
        const tRefusedAllocation refusal(granted);
        rig.attributes->getDeviceAttribute(0x2990, {}, ranges, rig.status);
        if (!refusal.hasHappened())
            break;
        ASSERT_EQ(rig.takeCode(), -50352);
        // The list still holds its single 7: a query that runs out of memory must not leave a
        // half-filled list behind.
        ASSERT_EQ(ranges.value.size(), 1u);
    }
    // The undisturbed round replaces the 7 by four pairs of limits.
    EXPECT_EQ(ranges.value.size(), 8u);
}

TEST(AttributeReflector, MadeByNameSupportsNothing) {
    // No initialize() follows, so there is no board to speak of, and even 0x2985, which the table
    // expects from all models, is refused.
    const auto reflector =
        nKvBroker100::createByName<iDeviceAttributes>("nSylR100::tAttributeReflector", nullptr);
    EXPECT_EQ(ask(*reflector, 0x2985), kRefused);
    EXPECT_EQ(ask(*reflector, 0x234C), kRefused);
}

TEST(AttributeReflector, WithoutAConfigurationKnowsAllButThePorts) {
    nSylR100::tAttributeReflector reflector;
    tStatus2 status;
    // The call reports an error for the configuration but still takes the board's record, which is
    // enough for the questions further down.
    reflector.initialize("nowhere", {}, &findSimulatedBoard("R754"), status);
    EXPECT_EQ(status.code, -50401);
    for (const i32 id : {0x29A4, 0x29A5, 0x2FE1})
        EXPECT_EQ(ask(reflector, id, u"port0"), tAnswer(tCode{-50004}));
    // The same id that fails for the whole port is answered for a single line, so just the port
    // questions depend on the configuration.
    EXPECT_EQ(ask(reflector, 0x29A5, u"port0/line0"), tAnswer(1u));
    EXPECT_EQ(ask(reflector, 0x234C), tAnswer(32u));
}

// An R754 whose records a test may change.
struct MadeUpBoard : testing::Test {
    // The members are copies, but their pointers still lead to the original records. This links
    // them to each other; without it a test would change a copy that the reflector does not look
    // at.
    MadeUpBoard() {
        board.aiRecord = &input;
        input.converter = &converter;
        converter.frontEnd = &frontEnd;
        frontEnd.ranges = &ranges;
        board.aoRecord = &output;
        board.routingRecord = &channels;
    }
    // Makes a new reflector for each question, so that a change to the records between two
    // questions takes effect. The status of initialize() is not checked.
    tAnswer ask(i32 id, const tName& channel = {}) {
        nSylR100::tAttributeReflector reflector;
        tStatus2 status;
        reflector.initialize("", {}, &board, status);
        return nTest::ask(reflector, id, channel);
    }
    void expect(i32 id, const tAnswer& answer, const tName& channel = {}) {
        EXPECT_EQ(ask(id, channel), answer) << std::hex << id;
    }

    // The order of these members matters: each record is copied through a pointer in one that was
    // copied before it, and the constructor redirects the pointers afterwards.
    tBoardDescriptor board = findSimulatedBoard("R754");
    tAIRecord input = *board.aiRecord;
    tAIConverterRecord converter = *input.converter;
    tAIFrontEndCaps frontEnd = *converter.frontEnd;
    tAIRangeTable ranges = *frontEnd.ranges;
    tAOCapabilityRecord output = *board.aoRecord;
    tPhysicalChannelDescriptor channels = *board.routingRecord;
};

TEST_F(MadeUpBoard, HasRangesOfEveryUnit) {
    // A number is a mantissa, a power of ten and a unit: {25, -3, -2} is 0.025 in the unit of the
    // bridge, {400, 0, 5} is 400 in that of the resistance.
    const tScaledRange unipolar{{0}, {10}}, ohms{{0, 0, 5}, {400, 0, 5}}, bridge{{-25, -3, -2}, {25, -3, -2}};
    const tScaledRange* const supported[] = {&k10V, &k5V, &unipolar, &k1V, &ohms, &bridge};
    // Takes the 1 V range away from input 0, which is why 0x233E on ai0 has no 1 in its list while
    // 0x2990 still has it.
    const tIntervalConstraint notOnInput0[] = {{0, &k1V, 0, 0}};
    ranges = {supported, {}, notOnInput0};
    // The ranges of the whole device are sorted by falling minimum, so 0 to 10 comes first, and
    // leave out ohms and bridge. The list for one channel below keeps the order of the table and
    // mixes the units.
    expect(0x2990, tReals{0, 10, -1, 1, -5, 5, -10, 10});
    expect(0x233E, tReals{10, 5, 10, 400, 0.025}, u"ai0");
    expect(0x2A15, tReals{0, 400});
    expect(0x2A16, tReals{-0.025, 0.025});

    // Limits are stored with the high end first and answered with the low end first. Once this
    // record exists, its 1 to 350 replaces the 0 to 400 from the range table.
    const tAIResistanceMode resistance{
        .limits = {350, 1}, .configurations = {}, .currentExcitationConfigurations = {}};
    // The answers fit 5 V over the resistance, cut to the limits: 5 / 5 is 1, cut to 0.5 at the
    // top, while -1 stays because it lies above -2. With 250 it is 0.02, well inside the limits.
    tAICurrentMode current{.resistance = 5, .limits = {0.5, -2}};
    frontEnd.resistance = &resistance;
    frontEnd.current = &current;
    expect(0x2A15, tReals{1, 350});
    expect(0x2991, tReals{-1, 0.5});
    current.resistance = 250;
    expect(0x2991, tReals{-0.02, 0.02});
    board.generationTag = tGenerationTag::kQRT;
    expect(0x2991, tReals{});

    // An empty range table is an error for the device as a whole, but an empty list for a single
    // channel.
    ranges = {};
    expect(0x2990, tCode{-50002});
    expect(0x233E, tReals{}, u"ai0");
}

TEST_F(MadeUpBoard, HasExcitation) {
    using enum tExcitationRecord::tKind;
    // A mixture from which the voltage list below must pick: internal sources in volts stay, the
    // external 3 V and the milliampere drop out. The 2 stands last here to show that the answer is
    // sorted.
    const tExcitationRecord ten{kInternal, {10}}, two{kInternal, {2}}, outside{kExternal, {3}},
        none{kNone, {}}, milliampere{kInternal, {1, -3, kAmperes}};
    const tExcitationRecord* const records[] = {&ten, &milliampere, &outside, &none, &two};
    tAIExcitation excitation{
        .maximumCurrent = {}, .maximumVoltage = ten, .records = records, .exclusions = {}};
    frontEnd.excitation = &excitation;
    expect(0x29C9, tReals{0, 2, 10});
    expect(0x29CB, kRefused);
    // The current list was refused although a record in amperes was there; it takes a maximum
    // current to get an answer, 1 times ten to the -3, that is 0.001.
    excitation.maximumCurrent = milliampere;
    expect(0x29CB, tReals{0, 0.001});
}

TEST_F(MadeUpBoard, HasOtherOutputs) {
    // Each internal reference yields one range per polarity: 0 to 5 and 0 to 10, then -5 to 5 and
    // -10 to 10.
    const f64 references[] = {5, 10};
    const u32 usages[] = {14, 15};
    const tPhysicalChannelEntry outputs[] = {{.name = u"ao0", .usageTypes = usages}};
    const tVoltageSpan amperes{.high = 0.02, .low = 0.004};
    channels.aoChannels = outputs;
    output.currentRange = &amperes;
    output.internalReferences = references;
    output.isUnipolarCapable = true;
    output.unipolarRange = {9, 1};
    // A divisor of 20 makes the 1e6 expected for 0x2997, which fits a timebase of 20 MHz.
    output.updateDivisorOverride = 20;
    expect(0x299B, tReals{0, 5, 0, 10, -5, 5, -10, 10});
    expect(0x299C, tReals{0.004, 0.02});
    expect(0x2997, 1e6);
    expect(0x2355, 10.0);
    // With the bipolar ranges gone, the minimum comes from the low end of unipolarRange, which is
    // stored as high, low.
    output.isBipolarCapable = false;
    expect(0x2356, 1.0);
    // Without either polarity the maximum becomes 0.0 and is not refused. Without a buffer the two
    // lists shrink to one entry, and 0x2FDD is refused altogether.
    output.isUnipolarCapable = output.isBuffered = false;
    output.updateDivisor = 0;
    expect(0x2355, 0.0);
    expect(0x2354, tIntegers{10264});
    expect(0x2344, tIntegers{10390});
    expect(0x2FDD, kRefused);
}

TEST_F(MadeUpBoard, HasFixedValues) {
    const f64 list[] = {1, 2};
    // The values differ from one another, so that an answer shows which field it came from. The
    // first three come back as u32, the last two as f64.
    const tFunctionValueRecord::tDigitalValues digital{3, 4, 5, 6, 7};
    // The counter value is 0, which counts as absent: 0x2352 is refused here.
    const tFunctionValueRecord values{
        .aiValues = list, .aiValue = 8, .counterValue = 0, .digitalValues = &digital};
    board.functionValueRecord = &values;
    const std::pair<i32, tAnswer> answers[] = {{0x2338, tReals{1, 2}}, {0x2349, 3u},      {0x234A, 4u},
                                               {0x235A, 5u},           {0x2350, 6.0},     {0x2351, 7.0},
                                               {0x234E, 8.0},          {0x2352, kRefused}};
    for (const auto& [id, answer] : answers)
        expect(id, answer);
}

TEST_F(MadeUpBoard, LacksRecords) {
    // A divisor of 0 must not be divided by: 0x233D answers 0.0 and 0x298C refuses, while 0x298D
    // uses another value and still gives 4e6.
    converter.minimumDivisorOneChannel = 0;
    expect(0x233D, 0.0);
    expect(0x298C, kRefused);
    expect(0x298D, 4e6);

    board.generationTag = tGenerationTag::kQRT;
    board.registrarName = {};
    expect(0x234C, kRefused);
    expect(0x2522, 13590);

    // No row may reach for a record that it has not asked for.
    const auto listAnswered = [&] {
        // Collects the ids in the order of the table, and an id would stand twice if two of its
        // channels were answered. The changes made further up stay in force.
        tIntegers ids;
        for (const tExpectation& row : listExpectations())
            if (!std::holds_alternative<tCode>(ask(row.id, row.channel)))
                ids.push_back(row.id);
        return ids;
    };
    input.converter = nullptr, input.timing = nullptr, input.fifo = nullptr;
    board.timingRecord = nullptr, board.busRecord = nullptr, board.routingRecord = nullptr;
    board.functionValueRecord = nullptr, board.cdioRecord = nullptr;
    EXPECT_EQ(listAnswered(),
              (tIntegers{0x2984, 0x2985, 0x233A, 0x233B, 0x233D, 0x2341, 0x2353, 0x2357, 0x2986,
                         0x298F, 0x2994, 0x2343, 0x2344, 0x2345, 0x2346, 0x2347, 0x2348, 0x2354,
                         0x2355, 0x2356, 0x2996, 0x304A, 0x304B, 0x2522, 0x2F6A}));
    // With the last three records gone, what remains are the answers that need none of the records
    // taken away.
    board.aiRecord = nullptr, board.aoRecord = nullptr, board.dioRecord = nullptr;
    EXPECT_EQ(listAnswered(), (tIntegers{0x2984, 0x2985, 0x2522, 0x2F6A}));
}

}  // namespace
}  // namespace nTest
