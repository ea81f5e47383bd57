#pragma once

#include <functional>

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/boards/channelCodes.h"
#include "kvvarox/tVaroAttributeMap.h"

namespace nSylX100 {

using nSylRLP100::tAIFrontEndCaps;
using nSylRLP100::tBoardDescriptor;
using nSylRLP100::tPhysicalChannelEntry;
using nSylRLP100::tScaledRange;

// Brings a channel's new setting to the running front end.
class iCommittedAttributeChangeHandler {
  public:
    virtual ~iCommittedAttributeChangeHandler() = default;
    virtual void handleRangeChange(const tName& channelName, const tScaledRange& range, tStatus2& status) = 0;
    virtual void handleInputSourceChange(const tName& channelName, i32 positive, i32 negative,
                                         tStatus2& status) = 0;
};

// What the parts of an analog-input channel know of their surroundings. Everything is borrowed.
struct tAIChannelContext {
    iTaskFacade* task = nullptr;
    const tBoardDescriptor* board = nullptr;
    iCommittedAttributeChangeHandler* changeHandler = nullptr;  // may be null
    const tName* channelName = nullptr;
    bool isSimulated = false;
    std::function<void(tStatus2&)> afterRuntimeChange;  // called when the samples have got another meaning

    const tAIFrontEndCaps& getFrontEnd() const { return *board->aiRecord->converter->frontEnd; }
};

// What is connected to a channel, which decides its limits, its units and its excitation.
enum class tMeasurementMode : u32 { kResistance, kBridge, kCurrent, kColdJunction, kOther };

// A channel in the terms of the board's tables.
struct tAIChannelKeys {
    tMeasurementMode mode = tMeasurementMode::kOther;
    const tPhysicalChannelEntry* input = nullptr;
    u32 measurement = nSylRLP100::kNoUsageTypeIndex;
    u32 terminalConfiguration = nSylRLP100::kNoTerminalConfigurationIndex;
    u32 bridge = nSylRLP100::kNoBridgeIndex;
    bool isQuarterBridge = false;
};

// Some measurements are proportional to an excitation. Then a channel's values are those of the board times a
// factor.
struct tRatiometricScaling {
    bool isOn = false;
    f64 requested = 0;  // the factor that the user's limits were meant for
    f64 actual = 0;     // the factor that the board gives
};

}  // namespace nSylX100
