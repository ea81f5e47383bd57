// A device that is only marked as simulated has quiet memory in place of its registers. Tasks still go
// through all the motions.
#include <functional>

#include "everyBoard/tModelRig.h"
#include "kelm/kelm.h"
#include "kvhostp/deviceRecord.h"

namespace nTest {
namespace {

class MarkedSimulated : public tModelRig {
  protected:
    // In place of the board, under its name.
    MarkedSimulated() {
        const u32 productID = device.getDescriptor().productID;
        EXPECT_EQ(device.remove(), 0u);
        nKelm100::removeDevice(kGUID, status);
        nKelm100::addDevice(
            {.hostName = {}, .guid = kGUID, .name = u"Dev1", .productID = productID, .simulated = 1}, status);
        nKvHostSim::addDevice({.id = device.getID(), .productID = productID, .kindTag = kTagSimulated},
                              &status.code);
        nKvHostSim::startDevice(device.getID(), &status.code);
        const std::string driver = model.isNewer ? "nSylR100::tTarselSylvarDriver" : "nSylR100::tDriver";
        nKvRt120::tDriverBroker::startDevice(
            {kGUID, device.getID(), "", driver, driver + "Initializer", driver + "Client"}, status);
    }
    ~MarkedSimulated() {
        task.reset();
        nKvRt120::tDriverBroker::stopDevice(kGUID, status);
        EXPECT_EQ(nKvHostSim::removeDevice(device.getID()), 0u) << "left behind";
    }

    const nKvBroker100::tGUID kGUID = device.getGUID();
};

INSTANTIATE_TEST_SUITE_P(, MarkedSimulated, testing::ValuesIn(kModels), nameOfRow);

TEST_P(MarkedSimulated, StartsAndStopsEveryFunction) {
    const auto readInputs = [this](i32 mode, i32 mechanism) {
        return [=, this] {
            useInputs(model.inputs, 20'000);
            set(kSampleMode, mode);
            set(kAITransferMechanism, mechanism);
        };
    };
    const auto driveOutput = [this](i32 mode, i32 mechanism) {
        return [=, this] {
            useOutput(20'000);
            set(kSampleMode, mode);
            set(kAOTransferMechanism, mechanism);
            if (mode == kHardwareTimedSinglePoint)
                reset(kOutputBufferSize);
        };
    };
    const auto clockLines = [this](i32 type, i32 mechanism) {
        return [=, this] {
            useClockedLines(type, u"PFI1");
            set(type == kDigitalOutput ? kDOTransferMechanism : kDITransferMechanism, mechanism);
        };
    };
    const auto offers = [this](auto modes, i32 mode) { return std::ranges::count(ask(modes), mode) != 0; };
    const bool hasOutputs = model.outputs != 0, hasClockedLines = model.hasClockedLines;
    const bool readsSinglePoints = offers(kDeviceAISampleModes, kHardwareTimedSinglePoint);
    const bool putsSinglePoints = hasOutputs && offers(kDeviceAOSampleModes, kHardwareTimedSinglePoint);
    enum tData { kNone, kRead, kWritten };
    const struct {
        const char* name;
        tData data;
        bool isOffered;
        std::function<void()> describeTask;
        // clang-format off
    } functions[]{
        {"input on demand",             kRead,    true,              [&] { useInputs(model.inputs, 20'000); set(kSampleTimingType, kOnDemand); }},
        {"input by DMA",                kRead,    true,              readInputs(kFinite, kDMA)},
        {"input by interrupts",         kRead,    true,              readInputs(kFinite, kInterrupts)},
        {"unbuffered input",            kRead,    true,              readInputs(kFinite, kProgrammedIO)},
        {"continuous unbuffered input", kRead,    true,              readInputs(kContinuous, kProgrammedIO)},
        {"single points in",            kRead,    readsSinglePoints, readInputs(kHardwareTimedSinglePoint, kProgrammedIO)},
        {"single points in by DMA",     kRead,    readsSinglePoints, readInputs(kHardwareTimedSinglePoint, kDMA)},
        {"output by DMA",               kWritten, hasOutputs,        driveOutput(kFinite, kDMA)},
        {"output by interrupts",        kWritten, hasOutputs,        driveOutput(kFinite, kInterrupts)},
        {"single points out",           kNone,    putsSinglePoints,  driveOutput(kHardwareTimedSinglePoint, kProgrammedIO)},
        {"output on demand",            kNone,    hasOutputs,        [&] { task = makeTask(); task->createChannel({}, u"Dev1/ao0", status); }},
        {"static output lines",         kNone,    true,              [&] { useLines(isIsolated() ? u"port1" : u"port0", kDigitalOutput); }},
        {"static input lines",          kNone,    true,              [&] { useLines(u"port0", kDigitalInput); }},
        {"input lines by DMA",          kNone,    hasClockedLines,   clockLines(kDigitalInput, kDMA)},
        {"input lines by interrupts",   kNone,    hasClockedLines,   clockLines(kDigitalInput, kInterrupts)},
        {"unbuffered input lines",      kNone,    hasClockedLines,   clockLines(kDigitalInput, kProgrammedIO)},
        {"output lines by DMA",         kWritten, hasClockedLines,   clockLines(kDigitalOutput, kDMA)},
        {"output lines by interrupts",  kWritten, hasClockedLines,   clockLines(kDigitalOutput, kInterrupts)},
        {"frequency output",            kNone,    model.isNewer,     [&] { task = makeTask(); task->createChannel({}, u"Dev1/freqout", status); }},
    };
    // clang-format on
    for (const auto& function : functions) {
        if (!function.isOffered)
            continue;
        SCOPED_TRACE(function.name);
        function.describeTask();
        if (function.data == kWritten)
            startWith(tValues(kCount));
        else
            task->start(status);
        EXPECT_EQ(takeCode(), 0);
        if (function.data == kRead) {
            tValues volts(model.inputs);
            EXPECT_EQ(task->read(volts.data(), 1, 10, status), 0u);
            EXPECT_EQ(takeCode(), kStatusTimeout);
        }
        if (std::string_view(function.name).starts_with("single points")) {
            u32 late = 1;
            task->waitForNextSampleClock(0.01, late, status);  // returns at once: no clock will ever come
            EXPECT_EQ(takeCode(), 0);
            EXPECT_EQ(late, 0u);
        }
        task->stop(status);
        EXPECT_GE(takeCode(), 0);  // a finite run has been cut off
    }
}

}  // namespace
}  // namespace nTest
