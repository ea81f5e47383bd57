#pragma once

#include "kvroute2p/taskRoutes.h"
#include "kvtaskp/experts.h"
#include "kvtaskp/typedAttributes.h"

namespace nKvVctR100 {

// How the counter experts of a task ask a board for line filters. One manager serves all counters on a
// device, so that it sees two that want different filters on one line. Each compile requests a filter for
// every counter input and then commits; one that fails before leaves the commit out.
class iFilterLineManager : public virtual nKvBroker100::tObject {
  public:
    using tAdder = nKvExpert200::iItemAdder<nKvRt100::tControlOperation>;

    // Task and terminal utilities outlive the manager.
    virtual void initialize(const nKvBroker100::tGUID& device, u32 blockCount,
                            nKvExpert200::iTaskFacade* task,
                            nKvRoute220::iTerminalUtilities* terminalUtilities,
                            nKvDiag100::tStatus2& status) = 0;
    virtual void requestFilter(nKvExpert200::tAttribute<nKvExpert200::tName>& terminal,
                               nKvExpert200::tAttribute<u32>& filterEnable,
                               nKvExpert200::tAttributeBase& reserved1,
                               nKvExpert200::tAttribute<f64>& minimumPulseWidth,
                               nKvExpert200::tAttributeBase& unsupported,
                               nKvExpert200::tAttributeBase& reserved2, nKvDiag100::tStatus2& status) = 0;
    virtual void commit(nKvDiag100::tStatus2& status) = 0;
    virtual void uncommit(nKvDiag100::tStatus2& status) = 0;

    virtual void getCommitControlOperations(tAdder& adder, nKvDiag100::tStatus2& status) = 0;
    virtual void getStartControlOperations(tAdder& adder, nKvDiag100::tStatus2& status) = 0;
    virtual void getStopControlOperations(tAdder& adder, nKvDiag100::tStatus2& status) = 0;
    virtual void getUncommitControlOperations(tAdder& adder, nKvDiag100::tStatus2& status) = 0;
};

// Creates the manager by the class name that the board's counter-device record holds.
inline std::unique_ptr<iFilterLineManager> createFilterLineManager(std::string_view className,
                                                                   nKvDiag100::tStatus2& status) {
    return nKvBroker100::createByName<iFilterLineManager>(className, &status.code);
}

}  // namespace nKvVctR100
