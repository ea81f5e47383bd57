// No compile remembers the last.
#include <random>

#include "tTimedTask.h"

namespace nTest {
namespace {

// One attribute with the values worth trying; choice 0 resets it.
struct tKnob {
    // The type of the values is taken from the attribute alone, so the lists below can be plain
    // braces. Both functions hold copies of the arguments, which are gone once the constructor
    // ends.
    template <class T>
    tKnob(tAttributeId<T> id, std::type_identity_t<std::vector<T>> values)
        : choices(values.size() + 1),
          turn([=](tTask& task, std::size_t choice) {
              tStatus2 status;
              choice == 0 ? task.resetAttribute(id, {}, status)
                          : task.setAttribute(id, values[choice - 1], status);
              // False when the task refuses the attribute or the value, for example because the
              // model does not have it.
              return status.code >= 0;
          }),
          read([=](tTask& task, nKvBroker100::iObjectWriter& writer) {
              tStatus2 status;  // not every model has every attribute
              tAttributeSerializationStrategy::write(writer, task.getAttribute(id, {}, status), nullptr);
          }) {}

    // One more than there are values, since 0 is the reset: a knob with three values has the
    // choices 0 to 3.
    std::size_t choices;
    std::function<bool(tTask&, std::size_t)> turn;
    std::function<void(tTask&, nKvBroker100::iObjectWriter&)> read;
};

std::vector<tKnob> listKnobs() {
    const tNames analogSources{u"level", u"Dev1/ai1", u"PFI0"};
    const std::vector<f64> levels{1, 2.5, -10};
    // The sample timing type has to stay first: the test starts with choice 1 for knob 0,
    // kSampleClock, and with a reset for the others.
    return {
        {kSampleTimingType, {kSampleClock, kOnDemand}},
        {kSampleMode, {kFinite, kContinuous, kHardwareTimedSinglePoint}},
        {kAITransferMechanism, {kDMA, kInterrupts, kProgrammedIO}},
        {kAITransferCondition, {kFIFOHalfFull, kAfterAcquisition}},
        {kInputBufferSize, {0, 100'000}},
        {kInputTransferGranule, {50}},
        {kOverwriteMode, {kOverwrite}},
        {kReadWaitMode, {kWaitBlocking, kWaitYield, kWaitSleep}},
        {kTimedLoopAction, {5}},
        {kSampleClockRate, {0.5, 60'000, 100'000}},
        {kSampleClockDivisor, {400}},
        {kSampleClockSource, {u"PFI2", u"OnboardClock", u"100kHzTimebase"}},
        {kSampleClockActiveEdge, {kFalling}},
        {kSampleClockDestinations, {{u"PFI7"}, {u"PFI3", u"_cndxPxiTrig1"}}},
        {kSampleClockTimebaseSource, {u"OnboardClock", u"100kHzTimebase", u"PFI4"}},
        {kSampleClockTimebaseRate, {100e3, 1e6}},
        {kSampleClockTimebaseDivisor, {200}},
        {kMasterTimebaseSource, {u"", u"XSYN7", u"PXI_Trig7"}},
        {kMasterTimebaseRate, {10e6}},
        {kReferenceClockSource, {u"OnboardClock", u"20MHzRefClock", u"PFI0"}},
        {kReferenceClockRate, {10e6, 20e6}},
        {kStartTriggerType, {kDigitalEdge, kAnalogEdge, kAnalogWindow}},
        {kStartTriggerDestinations, {{u"PFI0"}, {u"PFI6"}}},
        {kStartTriggerDigitalSource, {u"PFI3", u""}},
        {kStartTriggerAnalogSource, analogSources},
        {kStartTriggerSlope, {kFalling}},
        {kStartTriggerLevel, levels},
        {kStartTriggerHysteresis, {0.01, 0.5}},
        {kStartTriggerCoupling, {kCouplingAC}},
        {kStartTriggerWindowSource, analogSources},
        {kStartTriggerWindowTop, {5.01, 1}},
        {kStartTriggerWindowBottom, {-2.51}},
        {kStartTriggerDelay, {25e-6, 7.5}},
        {kStartTriggerDelayUnits, {kInSeconds, kInSampleClockPeriods}},
        {kReferenceTriggerType, {kDigitalEdge, kAnalogEdge}},
        {kReferenceTriggerDigitalSource, {u"PFI0"}},
        {kReferenceTriggerAnalogSource, analogSources},
        {kReferenceTriggerLevel, levels},
        {kPauseTriggerType, {kDigitalLevel, kAnalogLevel}},
        {kPauseTriggerDigitalSource, {u"PFI5"}},
        {kPauseTriggerLevel, levels},
    };
}

// The filed blocks in any order, then the coerced values.
std::vector<std::vector<u8>> takeSnapshot(tTimedTask& task, const std::vector<tKnob>& knobs) {
    std::vector<std::vector<u8>> records;
    const auto record = [&](const auto& write) {
        nKvBroker100::tBufferObjectWriter writer;
        write(writer);
        records.emplace_back(writer.getBytes().begin(), writer.getBytes().end());
    };
    for (const nKvRt100::iPrimitiveSettings* block : task.task.getFiledSettings()) {
        tStatus2 status;
        // The runtime ID differs between two tasks that are otherwise equal, so it is zeroed. This
        // is done on a copy because the block still belongs to the task.
        const auto copy = nKvBroker100::takeAs<nKvRt100::iPrimitiveSettings>(block->clone(nullptr), nullptr);
        copy->setRuntimePrimitiveID(0, status);
        record([&](auto& writer) { copy->writeExternal(writer, nullptr); });
    }
    // The blocks are sorted because their order carries no meaning. The attribute values are added
    // afterwards and keep the order of the knobs, so each is compared with its counterpart.
    std::ranges::sort(records);
    for (const tKnob& knob : knobs)
        record([&](auto& writer) { knob.read(task.task, writer); });
    return records;
}

TEST(Recompile, GivesWhatAFreshTaskGivesOnEveryModel) {
    const std::vector<tKnob> knobs = listKnobs();
    // A fixed seed, and plain remainders in place of a distribution, give the same sequence on
    // each run, so that the step in a failure message can be found again.
    std::mt19937 random(17);
    u32 accepted = 0, refused = 0;
    for (const nSylRLP100::tBoardDescriptor& board : nSylRLP100::getBoardDescriptors()) {
        const tPaperDevice device(board);
        tTimedTask used;
        // choices holds what the used task has accepted for each knob, lastAccepted the same as of
        // the last verify without an error. A choice the model refuses is not recorded.
        std::map<std::size_t, std::size_t> choices, lastAccepted;
        const auto turn = [&](std::size_t knob, std::size_t choice) {
            if (knobs[knob].turn(used.task, choice))
                choices[knob] = choice;
        };
        for (std::size_t knob = 0; knob < knobs.size(); ++knob)
            turn(knob, knob == 0);
        lastAccepted = choices;

        for (u32 step = 0; step < 80; ++step) {
            SCOPED_TRACE(std::string(board.name) + ", step " + std::to_string(step));
            // One to three knobs are turned per step. The same knob may come up twice, and then
            // its last accepted choice counts.
            for (u32 changes = 1 + random() % 3; changes > 0; --changes) {
                const std::size_t knob = random() % knobs.size();
                turn(knob, random() % knobs[knob].choices);
            }
            // Gets the same choices in the order of the knobs, not in the order in which the used
            // task received them, so the result must not depend on that order either.
            tTimedTask fresh;
            for (const auto& [knob, choice] : choices)
                knobs[knob].turn(fresh.task, choice);
            const std::string result = fresh.verify();
            const std::string again = used.verify();  // a task that was not changed tells no warning again
            // Errors start with a minus sign and have to agree word for word. A warning may be
            // missing from the used task when the step changed nothing.
            ASSERT_TRUE(again == result || (again == "0" && !result.starts_with('-')))
                << again << ", " << result;
            if (result.starts_with('-')) {
                ++refused;
                // Goes back to the last good choices, otherwise one contradiction would make the
                // following steps fail too. There is no verify in between, so the next compile
                // directly follows a failed one. turn() writes to choices, not to the map being
                // walked.
                for (const auto& [knob, choice] : lastAccepted)
                    turn(knob, choice);
            } else {
                ++accepted;
                // The same result is not enough: the settings for the driver and the attributes
                // read back must be equal too.
                ASSERT_EQ(takeSnapshot(used, knobs), takeSnapshot(fresh, knobs));
                lastAccepted = choices;
            }
        }
    }
    // Guards the test itself: if nearly all steps were refused or nearly all accepted, the
    // comparison above would prove little.
    EXPECT_GT(accepted, 500u);
    EXPECT_GT(refused, 100u);
}

}  // namespace
}  // namespace nTest
