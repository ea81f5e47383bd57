/*
 * Builds a table of named task set-ups for the model under test and answers those that the model
 * can run. A closure from the table replaces the rig's `task` and sets its attributes but does not
 * start it, which is left to the caller. The closures hold a pointer to the rig, so they must be
 * called while the rig lives.
 */
#pragma once

#include <functional>
#include <string_view>

#include "everyBoard/tModelRig.h"

namespace nTest {

// One model, and a task for each of its functions.
class tFunctionRig : public tModelRig {
  protected:
    // kNone does not mean a task without samples: clocked input lines and single points out carry
    // it too.
    enum tData { kNone, kRead, kWritten };
    struct tFunction {
        std::string_view name;
        tData data;
        // Replaces `task`, so a second call leaves nothing of the first task's settings.
        std::function<void()> describeTask;
    };

    std::vector<tFunction> listFunctions();
};

// A board with clocked lines, but without outputs or single points and not newer, gets 12 of the
// 19 rows: five inputs, two static and five clocked lines.
inline std::vector<tFunctionRig::tFunction> tFunctionRig::listFunctions() {
    // The inner lambda copies both numbers, since it runs after this call has returned. It sets
    // the mode after useInputs, whose setClock has just set kFinite and would overwrite an earlier
    // choice.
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
            // useOutput has asked for a buffer of kCount samples, and single points go without
            // one, so that setting is taken back.
            if (mode == kHardwareTimedSinglePoint)
                reset(kOutputBufferSize);
        };
    };
    // The type picks the lines and also which of the two transfer attributes gets the mechanism.
    const auto clockLines = [this](i32 type, i32 mechanism) {
        return [=, this] {
            useClockedLines(type, u"PFI1");
            set(type == kDigitalOutput ? kDOTransferMechanism : kDITransferMechanism, mechanism);
        };
    };
    const bool hasOutputs = model.outputs != 0;
    // clang-format off
    const struct {
        // Decided while the table is built. The closure of a row that is not offered is made as
        // well, but nobody gets to call it.
        bool isOffered;
        tFunction function;
    } functions[]{
        {true,                    {"input on demand",              kRead,    [this] { useInputs(model.inputs, 20'000); set(kSampleTimingType, kOnDemand); }}},
        {true,                    {"input by DMA",                 kRead,    readInputs(kFinite, kDMA)}},
        {true,                    {"input by interrupts",          kRead,    readInputs(kFinite, kInterrupts)}},
        {true,                    {"unbuffered input",             kRead,    readInputs(kFinite, kProgrammedIO)}},
        {true,                    {"continuous unbuffered input",  kRead,    readInputs(kContinuous, kProgrammedIO)}},
        {model.readsSinglePoints, {"single points in",             kRead,    readInputs(kHardwareTimedSinglePoint, kProgrammedIO)}},
        {model.readsSinglePoints, {"single points in by DMA",      kRead,    readInputs(kHardwareTimedSinglePoint, kDMA)}},
        {hasOutputs,              {"output by DMA",                kWritten, driveOutput(kFinite, kDMA)}},
        {hasOutputs,              {"output by interrupts",         kWritten, driveOutput(kFinite, kInterrupts)}},
        {model.putsSinglePoints,  {"single points out",            kNone,    driveOutput(kHardwareTimedSinglePoint, kProgrammedIO)}},
        {hasOutputs,              {"output on demand",             kNone,    [this] { task = makeTask(); task->createChannel({}, u"Dev1/ao0", status); }}},
        {true,                    {"static output lines",          kNone,    [this] { useLines(model.isIsolated ? u"port1" : u"port0", kDigitalOutput); }}},
        {true,                    {"static input lines",           kNone,    [this] { useLines(u"port0", kDigitalInput); }}},
        {model.hasClockedLines,   {"input lines by DMA",           kNone,    clockLines(kDigitalInput, kDMA)}},
        {model.hasClockedLines,   {"input lines by interrupts",    kNone,    clockLines(kDigitalInput, kInterrupts)}},
        {model.hasClockedLines,   {"unbuffered input lines",       kNone,    clockLines(kDigitalInput, kProgrammedIO)}},
        {model.hasClockedLines,   {"output lines by DMA",          kWritten, clockLines(kDigitalOutput, kDMA)}},
        {model.hasClockedLines,   {"output lines by interrupts",   kWritten, clockLines(kDigitalOutput, kInterrupts)}},
        {model.isNewer,           {"frequency output",             kNone,    [this] { task = makeTask(); task->createChannel({}, u"Dev1/freqout", status); }}},
    };
    // clang-format on
    std::vector<tFunction> offered;
    // Copies the rows in table order, so the answer does not depend on the local table. The names
    // stay valid because they view string literals.
    for (const auto& [isOffered, function] : functions)
        if (isOffered)
            offered.push_back(function);
    return offered;
}

}  // namespace nTest
