#pragma once

#include <map>

#include "kvdigrp/immediateDigital.h"
#include "kvdigxp/tChannelGroup.h"
#include "kvdigxp/tDigControlProviderExpert.h"
#include "kvtaskp/tSettingsManager.h"

namespace nKvDigX100 {

// Files the block of each port's static supervisor, which holds the task's lines and gives them their
// direction. The supervisors get a commit and nothing else, because some accept no other code.
class tImmedDigSettingsBuilder : public nKvExpert200::iControlProviderExpert {
  public:
    virtual void initialize(iTaskFacade* taskFacade, iDigControlProviderExpert& controlProvider,
                            tDigDeviceCapabilities& capabilities, tLineTree& lineTree,
                            tChannelGroup& channelGroup, tStatus2& status);
    virtual void compile(tStatus2& status);
    virtual void removeSubdevice(tSubdeviceNode& subdevice, tStatus2& status);

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder&, tStatus2&) override {}
    void addStopControlOperations(tAdder&, tStatus2&) override {}
    void addUncommitControlOperations(tAdder&, tStatus2&) override {}

  protected:
    // Comes last and may change any field. Answers the class name of the port's supervisor.
    virtual std::string _populateIDAndAdditionalSettings(nKvDigR110::tImmedDigSettings& settings,
                                                         const tSubdeviceNode& subdevice,
                                                         const nKvBroker100::tGUID& device,
                                                         std::string_view resourceName, tStatus2& status);

    iTaskFacade* taskFacade = nullptr;
    iDigControlProviderExpert* controlProvider = nullptr;
    tDigDeviceCapabilities* capabilities = nullptr;
    tLineTree* lineTree = nullptr;
    tChannelGroup* channelGroup = nullptr;

  private:
    void compilePort(tSubdeviceNode& subdevice, tStatus2& status);

    std::map<u32, nKvExpert200::tSettingsManager<nKvDigR110::tImmedDigSettings>> ports_;  // by number
};

}  // namespace nKvDigX100
