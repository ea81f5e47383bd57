#pragma once

#include "kvvarop/ai/tBaseAISubsystem.h"
#include "kvvarop/aoRefactor/aoInterfaces.h"
#include "kvvarop/eeprom/tEEPROM.h"
#include "kvvarop/tBaseAnalogTriggerPrimitive.h"
#include "kvvaror/driver/tBaseDriver.h"
#include "kvvaror/pools/tPool.h"
#include "kvvaror/routables/tAORoutable.h"
#include "kvvaror/routables/tRoutableAI.h"

// The resources that boards of both generations have, and the words in which a row is written.
namespace nSylR100 {

template <class Board>
u32 one(const Board&) {
    return 1;
}

template <class Primitive>
std::unique_ptr<nKvRt100::iResourcePool> makePool(Primitive* primitive, nKvDiag100::tStatus2& status) {
    return tryMake<tSingularResourcePool<Primitive*>>(&status.code, primitive);
}

template <auto kPrimitive, class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolAI(Board& board, u32, nKvDiag100::tStatus2& status) {
    return makePool((*board.device->ai.*kPrimitive).get(), status);
}

template <class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolAISubsystem(Board& board, u32, nKvDiag100::tStatus2& status) {
    return makePool<nSylP100::tBaseAISubsystem>(board.device->ai.get(), status);
}

template <class Board>
u32 countAnalogTriggers(const Board& board) {
    return board.device->analogTrigger != nullptr;
}

template <class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolAnalogTrigger(Board& board, u32, nKvDiag100::tStatus2& status) {
    return makePool<nSylP100::tBaseAnalogTriggerPrimitive>(board.device->analogTrigger.get(), status);
}

template <class Board>
u32 countOutputs(const Board& board) {
    return board.device->ao != nullptr ? board.device->descriptor->aoRecord->channelCount : 0;
}

template <class Board>
u32 oneWithOutputs(const Board& board) {
    return board.device->ao != nullptr;
}

template <class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolDAC(Board& board, u32 channel, nKvDiag100::tStatus2& status) {
    return makePool(board.device->ao->getDAC(channel, status), status);
}

template <class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolAOTiming(Board& board, u32, nKvDiag100::tStatus2& status) {
    return makePool(board.device->ao->getTiming(status), status);
}

template <class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolEEPROM(Board& board, u32, nKvDiag100::tStatus2& status) {
    nSylP100::tEEPROM* const eeprom = board.device->calibration->eeprom.get();
    if (board.device->descriptor->qrtRecord != nullptr)  // its holder prevents a rebuild of an older board
        return makePool(eeprom, status);
    return tryMake<tEEPROMResourcePool<nSylP100::tEEPROM*>>(&status.code, eeprom);
}

template <class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolReference(Board& board, u32, nKvDiag100::tStatus2& status) {
    return makePool(board.device->calibration->reference.get(), status);
}

template <class Board>
u32 countSensors(const Board& board) {
    return board.device->calibration->temperatureSensor != nullptr;
}

template <class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolSensor(Board& board, u32, nKvDiag100::tStatus2& status) {
    return makePool(board.device->calibration->temperatureSensor.get(), status);
}

// clang-format off
// The rows of analog input and output. Each generation lists them in an order of its own.
template <class Board>
struct tAnalogRows {
    using tRow = tResourceRow<Board>;
    using tAI = nSylP100::tBaseAISubsystem;

    static constexpr tRow kConverter      {"AIADC",              0, one, poolAI<&tAI::converter>};
    static constexpr tRow kFIFO           {"AIDeviceFIFO",       0, one, poolAI<&tAI::fifo>};
    static constexpr tRow kDMATap         {"AIDMATap",           0, one, poolAI<&tAI::dmaTap>};
    static constexpr tRow kImmediateTap   {"AIImmediateTap",     0, one, poolAI<&tAI::immediateTap>};
    static constexpr tRow kSinglePointTap {"AIImmediateDMATap",  0, one, poolAI<&tAI::singlePointTap>};
    static constexpr tRow kInterruptTap   {"AIInterruptTap",     0, one, poolAI<&tAI::interruptTap>};
    static constexpr tRow kFrontEnd       {"AIScanningFrontEnd", 0, one, poolAI<&tAI::frontEnd>};
    static constexpr tRow kSubsystem      {"AISubsystem",        0, one, poolAISubsystem};
    static constexpr tRow kEngine         {"AITimingController", 0, one, poolAI<&tAI::engine>};
    static constexpr tRow kSampleClockWait{"AIWFNSCPrimitive",   0, one, poolAI<&tAI::sampleClockWait>};
    static constexpr tRow kTrigger        {"AnalogTrigger",      0, countAnalogTriggers, poolAnalogTrigger};
    static constexpr tRow kDACs           {"AODAC",              0, countOutputs, poolDAC};
    static constexpr tRow kOutputTiming   {"AOTiming",           0, oneWithOutputs, poolAOTiming};
};

// The last rows in the table of every board.
template <class Board>
constexpr tResourceRow<Board> kCalibrationResources[] = {
    {"tEEPROM",           0, one, poolEEPROM},
    {"CalibrationPWM",    0, one, poolReference},
    {"TemperatureSensor", 0, countSensors, poolSensor},
};
// clang-format on

// Creates the routables that connect routes with the timing engines of input and output.
template <class Board>
void createEngineRoutables(Board& board, nKvDiag100::tStatus2& status) {
    const auto& device = *board.device;
    board.aiRoutable = tryMake<tRoutableAI>(&status.code, *device.ai->engine);
    if (nSylP100::iAOTiming* const timing = device.ao != nullptr ? device.ao->getTiming(status) : nullptr)
        board.aoRoutable = tryMake<tAORoutable>(&status.code, *timing);
    else
        board.aoRoutable = tryMake<tDummyRoutable>(&status.code);
}

}  // namespace nSylR100
