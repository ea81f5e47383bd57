/*
 * Runs tests over a table of board models and gives them a rig with one device, its client and
 * helpers for tasks and pins. modelsThat picks rows, and GetParam hands one of them to the base
 * and to `model`. A test makes a task with a `use...` operation, changes attributes if it needs
 * to, then starts it and reads samples or checks the updates on the board. The helpers share
 * `task` and `status`, so an error of one step is still in `status` at the next.
 */
#pragma once

#include <algorithm>
#include <iterator>
#include <memory>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

#include "kvrtp/drivers.h"
#include "kvtaskp/values.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"
#include "support/waveforms.h"

namespace nTest {

using nSimulation::tLines;
using tValues = std::vector<f64>;
using tNames = std::vector<tName>;

// What a model has, as its data sheet would tell it: nothing here comes from the driver's own tables.
struct tModelRow {
    // The part before the dash is the bus, and triggerLine relies on it.
    std::string_view name;
    u32 inputs, outputs;
    u32 lag;       // clocks that the converter needs beyond the scans
    f64 accuracy;  // of an input that has calibrated itself, in codes
    bool hasComparator, hasClockedLines;
    bool readsSinglePoints, putsSinglePoints;
    bool isIsolated;  // port0 is PFI0 to 5, inputs only, and port1 is PFI6 to 9, outputs only
    // Decides how many pins there are: 16 PFI lines unless the board is isolated, and eight
    // trigger lines instead of seven.
    bool isNewer;
};
// GoogleTest finds this by its name and argument, and then shows the model's name in a failure
// instead of the bytes of the row.
inline void PrintTo(const tModelRow& row, std::ostream* out) {
    *out << row.name;
}

// clang-format off
inline constexpr tModelRow kModels[]{
    //                                              clocked single points
    // name       in out lag accuracy comparator lines   in     out    isolated newer
    {"PCI-R740",  4, 2,  3,  0.25,    true,      false,  false, true,  false,   false},
    {"PCI-R741",  2, 2,  3,  0.25,    true,      false,  false, true,  false,   false},
    {"PCI-R745",  4, 2,  2,  0.25,    true,      true,   false, true,  false,   false},
    {"PXI-R745",  4, 2,  2,  0.25,    true,      true,   false, true,  false,   false},
    {"PCI-R750",  4, 2,  0,  0.25,    true,      true,   false, true,  false,   false},
    {"PXI-R750",  4, 2,  0,  0.25,    true,      true,   false, true,  false,   false},
    {"PCI-R752",  4, 0,  0,  0.25,    true,      true,   false, false, false,   false},
    {"PXI-R752",  4, 0,  0,  0.25,    true,      true,   false, false, false,   false},
    {"PCI-R753",  8, 0,  0,  0.25,    true,      true,   false, false, false,   false},
    {"PXI-R753",  8, 0,  0,  0.25,    true,      true,   false, false, false,   false},
    {"PCI-R762",  4, 0,  0,  0.25,    true,      true,   false, false, false,   false},
    {"PXI-R762",  4, 0,  0,  0.25,    true,      true,   false, false, false,   false},
    {"PCI-R763",  8, 0,  0,  0.25,    true,      true,   false, false, false,   false},
    {"PXI-R763",  8, 0,  0,  0.25,    true,      true,   false, false, false,   false},
    {"PCI-R773",  8, 0,  0,  1.5,     false,     false,  true,  false, false,   false},
    {"PXI-R773",  8, 0,  0,  1.5,     false,     false,  true,  false, false,   false},
    {"PCI-R784",  4, 4,  0,  0.25,    false,     false,  true,  true,  true,    true},
    {"PXIe-R754", 4, 2,  0,  0.25,    true,      true,   false, false, false,   true},
};
// clang-format on

template <class Filter>
auto modelsThat(Filter filter) {
    // ValuesIn copies the rows, so the local vector may go when this returns.
    std::vector<tModelRow> rows;
    std::ranges::copy_if(kModels, std::back_inserter(rows), filter);
    return testing::ValuesIn(rows);
}
// GoogleTest takes letters, digits and underscores in the name of a test, so "PCI-R740" becomes
// "PCI_R740".
inline std::string nameOfRow(const testing::TestParamInfo<tModelRow>& info) {
    std::string name(info.param.name);
    std::ranges::replace(name, '-', '_');
    return name;
}

// Makes one UTF-16 unit of each char, which is right for ASCII text such as channel names.
inline std::u16string widen(const std::string& text) {
    return {text.begin(), text.end()};
}

// The name is that of the terminal alone, without the device in front.
struct tPin {
    tLines lines;
    u32 number;
    std::string name;
};

// One model with its client. The `use...` operations make `task` anew.
class tModelRig : public testing::TestWithParam<tModelRow>, public tTaskRig {
  protected:
    static constexpr u32 kCount = 20;  // samples of a finite task

    // Asks GetParam for the name because `model` is a member and not yet bound while the base is
    // made.
    tModelRig() : tTaskRig(GetParam().name) {}

    // ---- The client

    template <class Interface>
    Interface& query() {
        // The client must have the interface: the answer is dereferenced at once, and a cast to
        // the wrong type throws std::bad_cast.
        return dynamic_cast<Interface&>(
            *client->queryInterface(nKvBroker100::staticGetClass<Interface>(), status));
    }
    // T follows from the attribute's id, so a caller gets the right type without naming it.
    template <class T>
    T ask(nKvExpert200::tAttributeId<T> id) {
        nKvValue100::tValue<T> answer;
        query<nKvDevCaps100::iDeviceAttributes>().getDeviceAttribute(id, {}, answer, status);
        return answer.value;
    }

    // ---- Tasks

    std::string deviceName = "Dev1";  // whose channels they use
    // Two inputs give the channels "ai0" and "ai1" on "Dev1/ai0" and "Dev1/ai1". The task is
    // finite; a caller that wants another mode sets it afterwards.
    void useInputs(u32 count, f64 rate, u32 scans = kCount) {
        task = makeTask();
        for (u32 input = 0; input < count; ++input) {
            const std::string name = "ai" + std::to_string(input);
            task->createChannel(widen(name), widen(deviceName + "/" + name), status);
        }
        setClock(rate, scans);
    }
    // Sets the range to -10 to 10 V and a buffer that holds the whole finite waveform.
    void useOutput(f64 rate) {
        task = makeTask();
        task->createChannel(u"ao0", widen(deviceName + "/ao0"), status);
        set(kAOMinimum, -10);
        set(kAOMaximum, 10);
        setClock(rate, kCount);
        set(kOutputBufferSize, kCount);
    }
    void useLines(std::u16string_view lines, i32 type) {
        task = makeTask();
        // The temporary string that append answers lives until the end of this statement, so the
        // call may refer to it.
        task->createChannel(u"lines", widen(deviceName + "/").append(lines), status);
        set(kChannelType, type, u"lines");
    }
    void useClockedLines(i32 type, const tName& clock) {
        useLines(type == kDigitalOutput ? u"port0/line0:3" : u"port0/line4:7", type);
        setClock(1000, kCount);
        set(kSampleClockSource, clock);
        if (type == kDigitalOutput)
            set(kOutputBufferSize, kCount);
    }
    // Sets kFinite whatever the mode was before, so it must come ahead of a caller's own
    // kSampleMode.
    void setClock(f64 rate, u32 samples) {
        set(kSampleTimingType, kSampleClock);
        set(kSampleClockRate, rate);
        set(kSampleMode, kFinite);
        set(kSamplesPerChannel, samples);
    }

    // Keeps as many values as came: if 20 scans of 2 channels are asked for and 15 scans arrive,
    // the 40 values shrink to 30.
    tValues read(tTask& from, u32 scans = kCount, u32 channels = 1) {
        tValues values(scans * channels);
        values.resize(from.read(values.data(), scans, kPatience, status) * channels);
        return values;
    }
    // Takes away the updates recorded so far between the write and the start, so that finishOutput
    // later finds those of the waveform alone.
    void startWith(const tValues& values) {
        task->write(values.data(), static_cast<u32>(values.size()), kPatience, status);
        board.takeUpdates();
        task->start(status);
    }
    // Made anew from the device's descriptor at each call, so startOutput and finishOutput work
    // from the same waveform without storing it.
    tWaveform getWaveform() const { return {device.getDescriptor(), {0}}; }
    void startOutput() { startWith(getWaveform().getVolts(0, kCount)); }
    // Waits for the whole waveform, and answers when each update came.
    std::vector<u64> finishOutput(tTask& output) {
        EXPECT_EQ(output.waitUntilDone(kPatience, status), 1u);
        output.stop(status);
        EXPECT_EQ(status.code, 0) << describe();
        std::vector<u64> times = getWaveform().check(board.takeUpdates());
        EXPECT_EQ(times.size(), kCount);
        // Callers may index all kCount times even if some updates are missing. The gaps read as 0,
        // and the line above has already recorded the failure.
        times.resize(kCount);
        return times;
    }
    bool isDoneWithin(u32 milliseconds) { return task->waitUntilDone(milliseconds, status) != 0; }

    // ---- Pins

    static tPin pfi(u32 number) { return {tLines::kPFI, number, "PFI" + std::to_string(number)}; }
    // The prefix "PXI" matches PXIe models too.
    tPin triggerLine(u32 number) const {
        const bool isPXI = model.name.starts_with("PXI");
        return {tLines::kTrigger, number, (isPXI ? "PXI_Trig" : "XSYN") + std::to_string(number)};
    }
    // endPFI is not included. An older board with PFI 0 to 9 gives 10 + 7 = 17 pins.
    std::vector<tPin> listPins(u32 firstPFI, u32 endPFI) const {
        std::vector<tPin> pins;
        for (u32 number = firstPFI; number < endPFI; ++number)
            pins.push_back(pfi(number));
        for (u32 number = 0; number < (model.isNewer ? 8u : 7u); ++number)
            pins.push_back(triggerLine(number));
        return pins;
    }
    // Isolation is asked first, since a board can be both isolated and newer: it then has inputs
    // on PFI0 to 5 and not on 16 lines.
    std::vector<tPin> listInputPins() const {
        return listPins(0, model.isIsolated ? 6 : model.isNewer ? 16 : 10);
    }
    // An older board has one PFI line for each signal.
    std::vector<tPin> listOutputPins(u32 olderPFI) const {
        // With olderPFI 5, an older board gives PFI5 and its seven trigger lines.
        return model.isIsolated ? listPins(6, 10)
               : model.isNewer  ? listPins(0, 16)
                                : listPins(olderPFI, olderPFI + 1);
    }
    // Lets 10 microseconds pass after the change, so that two calls in a row make two separate
    // edges.
    void setPin(const tPin& pin, bool level) {
        board.setLine(pin.lines, pin.number, level);
        time.advance(10 * kMicrosecond);
    }
    u64 takePulses(const tPin& pin) { return board.takePulses(pin.lines, pin.number); }

    const tModelRow& model = GetParam();
    // Made after the base, whose `device` and `status` it needs, and destroyed before them.
    const std::unique_ptr<nKvRt120::iDriverClient> client = nKvBroker100::takeAs<nKvRt120::iDriverClient>(
        nKvRt120::tDriverBroker::createDriverClient(device.getGUID(), status), &status.code);
};

// GoogleTest instantiates parameters for a fixture by its name, so a type of its own lets each
// group of tests have its own choice of models.
struct EveryModel : tModelRig {};
struct WithOutputs : tModelRig {};
struct WithClockedLines : tModelRig {};
struct WithReferenceClock : tModelRig {};

}  // namespace nTest
