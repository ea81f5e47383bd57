#pragma once

#include "kvvarox/expertBasics.h"

namespace nKvRoute220 {
class iTerminalUtilities;
}

namespace nSylRLP100 {
struct tBoardDescriptor;
struct tScaledRange;
}  // namespace nSylRLP100

// What the module's experts know of each other. Those that differ between models are created by class name.
namespace nSylX100 {

class iRouteSpecifierStrategyParamBlock;
class iTriggerAttributeDescriptionSetter;

// A device expert offers it to the experts of its accessories.
class iCapsProvider : public virtual nKvBroker100::tObject {
  public:
    virtual const nSylRLP100::tBoardDescriptor* getBoardDescriptor() const = 0;
};

// The part of the analog trigger that depends on the chip.
class iChipAnalogTriggerSubExpert : public virtual nKvBroker100::tObject {
  public:
    // Keeps the terminal utilities and the device, both borrowed. Implementations call it first.
    virtual void initialize(iTaskFacade*, nKvRoute220::iTerminalUtilities* terminals, const tGUID& device,
                            iRouteSpecifierStrategyParamBlock*, tStatus2& status) {
        if (status.code < 0)
            return;
        terminals_ = terminals;
        device_ = &device;
    }
    // Checks that the chip can take this source, and records who has claimed it.
    virtual void claimAnalogSource(const tName& source, iTriggerAttributeDescriptionSetter& trigger,
                                   tStatus2& status) = 0;
    // Lets the chip object to a digital trigger that collides with the analog one.
    virtual void claimDigitalSource(const tName& source, iTriggerAttributeDescriptionSetter& trigger,
                                    tStatus2& status) = 0;
    virtual u32 getSourceSelector(tStatus2& status) = 0;  // of an external source
    virtual void commit(tStatus2& status) = 0;            // what the chip needs besides the settings block
    virtual void uncommit(tStatus2& status) = 0;
    virtual void resetClaims(tStatus2& status) = 0;
    virtual void getCommitControlOperations(tControlAdder& adder, tStatus2& status) = 0;
    virtual void getUncommitControlOperations(tControlAdder& adder, tStatus2& status) = 0;

  protected:
    nKvRoute220::iTerminalUtilities* terminals_ = nullptr;
    const tGUID* device_ = nullptr;
};

// Gain and offset (in volts) of a threshold DAC for one channel in one input range.
class iAnalogTriggerCalibrationDataRetriever : public virtual nKvBroker100::tObject {
  public:
    static constexpr u32 kLowerDAC = 0, kUpperDAC = 1;

    virtual void initialize(IkelmObjectEZPtr device, const nSylRLP100::tBoardDescriptor& board,
                            tStatus2& status) = 0;
    virtual f64 getGain(const nSylRLP100::tScaledRange& range, u32 channel, u32 dac, tStatus2& status) = 0;
    virtual f64 getOffset(const nSylRLP100::tScaledRange& range, u32 channel, u32 dac, tStatus2& status) = 0;
};

}  // namespace nSylX100
