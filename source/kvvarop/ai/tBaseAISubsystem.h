#pragma once

#include <array>

#include "kvdiagp/steps.h"
#include "kvvarop/ai/tBaseAIScanningFrontEndPrimitive.h"
#include "kvvarop/ai/tBaseAIWFNSCPrimitive.h"
#include "kvvarop/ai/taps/tBaseAIDMATap.h"
#include "kvvarop/ai/taps/tBaseAIImmediateDMATap.h"
#include "kvvarop/ai/taps/tBaseAIImmediateTap.h"
#include "kvvarop/ai/taps/tBaseAIInterruptTap.h"

namespace nSylP100 {

// All analog-input primitives of a board, and the order in which they are driven: the tap that a task has
// reserved around the front end, the timing engine, the converter and the FIFO. The generations differ in how
// they build them.
class tBaseAISubsystem {
  public:
    virtual ~tBaseAISubsystem();

    // Each does all of its steps or, after an error, none.
    void commitAll(nKvDiag100::tStatus2& status);
    void armAll(nKvDiag100::tStatus2& status);
    void startAll(nKvDiag100::tStatus2& status) { engine->start(status); }
    void finishRecord(nKvDiag100::tStatus2& status);
    void disarmAll(nKvDiag100::tStatus2& status);
    void uncommitAll(nKvDiag100::tStatus2& status);

    // The taps use the members above them. The driver has a pool for each member but the data path.
    std::unique_ptr<iAIDataPath> dataPath;
    std::unique_ptr<tBaseAIScanningFrontEndPrimitive> frontEnd;
    std::unique_ptr<tBaseAIADC> converter;
    std::unique_ptr<tBaseAITimingControllerPrimitive> engine;
    std::unique_ptr<tBaseAIWFNSCPrimitive> sampleClockWait;
    std::unique_ptr<tBaseAIDeviceFIFO> fifo;
    std::unique_ptr<tBaseAIImmediateTap> immediateTap;
    std::unique_ptr<tBaseAIImmediateDMATap> singlePointTap;  // null on a device without such a channel
    std::unique_ptr<tBaseAIDMATap> dmaTap;
    std::unique_ptr<tBaseAIInterruptTap> interruptTap;

  protected:
    // Creates the taps and the wait for the sample clock, when the generation has made the other primitives.
    void createTaps(const nKvBroker100::tGUID& device, const nSylRLP100::tAIRecord& record,
                    const tDeviceWindows& windows, const tBaseAIImmediateDMATap::tPort& port,
                    std::string_view lastSamplesUnit, nKvDiag100::tStatus2& status);
    // Raises the code while a counter uses the DMA request of the input, which only some boards allow.
    virtual void reportCounterDMA(i32, nKvDiag100::tStatus2&) const {}

  private:
    static const std::array<nKvDiag100::tStep<tBaseAISubsystem>, 6> kCommit;
    static const std::array<nKvDiag100::tStep<tBaseAISubsystem>, 4> kArm;
    template <void (tBaseAITap::*kOperation)(nKvDiag100::tStatus2&)>
    static void callTap(tBaseAISubsystem& all, nKvDiag100::tStatus2& status);
    void endRun();  // if one is still going on
    tBaseAITap* findReservedTap() const;

    tBaseAITap* activeTap_ = nullptr;  // from commit to uncommit
};

}  // namespace nSylP100
