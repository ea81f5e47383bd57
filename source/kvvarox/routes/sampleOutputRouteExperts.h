#pragma once

#include "kvvarox/routes/routeExperts.h"

namespace nSylX100 {

// Exports the sample clock of analog input. The source that compileExport gets is what the sample pulse shall
// show: the start of a scan, or that one is in progress.
class tSampleOutputRouteExpert : public tOutputRouteExpert {
  public:
    void initialize(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                    i32 destinationsID, const iRouteSpecifierStrategyParamBlock* parameters,
                    tStatus2& status) override;
    void releaseRoute(tStatus2& status) override;
    void getCommitControlOperation(tControlAdder& adder, tStatus2& status) override;
    void getUncommitControlOperation(tControlAdder& adder, tStatus2& status) override;

  protected:
    tRouteExpert samplePulseRoute_;
    tRouteExpert sampleClockRoute_;  // to its pin, on the older boards
};

class tTarselSampleOutputRouteExpert final : public tSampleOutputRouteExpert {
  public:
    void compileExport(const tName& source, u32 modifiers, const tName* ownTerminal,
                       tStatus2& status) override;
};

// The chassis trigger line is fed from PFI7. If it is among the destinations, the signal goes to no other.
class tQRTSampleOutputRouteExpert final : public tSampleOutputRouteExpert {
  public:
    void compileExport(const tName& source, u32 modifiers, const tName* ownTerminal,
                       tStatus2& status) override;
};

}  // namespace nSylX100
