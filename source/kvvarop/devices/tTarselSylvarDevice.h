#pragma once

#include "kvvarop/ai/tarsel/tTarselSylvarAISubsystem.h"
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorSubsystem.h"
#include "kvvarop/calibration/tarsel/tTarselSylvarCalSubsystem.h"
#include "kvvarop/calibration/tarsel/tarselSources.h"
#include "kvvarop/cdio/tarsel/tTarselCDIOSubsystem.h"
#include "kvvarop/dio/tarsel/tTarselSylvarDIOSubsystem.h"
#include "kvvarop/tarsel/tTarselAnalogTriggerPrimitive.h"
#include "kvvarop/tarsel/tTarselFREQOUTPrimitive.h"
#include "kvvarop/tarsel/tTarselLineFilterPrimitive.h"
#include "kvvarop/tarsel/tTarselPLLPrimitive.h"

namespace nSylP100 {

// A newer board with all of its primitives, each of which uses only members above it. After an error in the
// constructor it holds only what was made before, and can only be deleted.
class tTarselSylvarDevice {
  public:
    tTarselSylvarDevice(iDevice& node, const nKvBroker100::tGUID& deviceGUID, const tDeviceInfo& info,
                        nKvDiag100::tStatus2& status);

    const nSylRLP100::tBoardDescriptor* descriptor = nullptr;
    std::unique_ptr<tTarselSylvarBus> bus;
    std::unique_ptr<tTarselSylvarCalSubsystem> calibration;
    std::unique_ptr<tTarselSylvarAISubsystem> ai;
    std::unique_ptr<tTarselAORefactorSubsystem> ao;            // null on a board without outputs
    std::unique_ptr<tTarselFREQOUTPrimitive> frequencyOutput;  // null on a board without counters
    std::unique_ptr<tTarselCDIOSubsystem> cdio;  // null on a board without correlated digital I/O
    std::unique_ptr<tTarselSylvarDIOSubsystem> dio;
    std::vector<std::unique_ptr<tTarselLineFilterPrimitive>> lineFilters;
    std::unique_ptr<tTarselGeneralPWM> lowerThreshold, upperThreshold;
    std::unique_ptr<tTarselSylvarAnalogTriggerPrimitive> analogTrigger;  // null on a board without one
    std::unique_ptr<tTarselPLLPrimitive> pll;                            // null on a board without one

  private:
    void createLineFilters(nKvDiag100::tStatus2& status);
    void createAnalogTrigger(nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
