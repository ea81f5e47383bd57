#pragma once

#include "kvdigrp/immediateDigital.h"
#include "kvdigxp/tChannelGroup.h"
#include "kvdigxp/tDigControlProviderExpert.h"
#include "kvtaskp/tSettingsManager.h"

namespace nKvDigX100 {

using tTerminalAdder = nKvExpert200::iItemAdder<nKvScale200::tTerminal>;

// Files the streams through which a task reads and writes its lines, after the static blocks.
class iDigStreamBuilder : public virtual nKvScale200::iTerminalProviderExpert {
  public:
    virtual void initialize(iTaskFacade* taskFacade, iDigControlProviderExpert& controlProvider,
                            tDigDeviceCapabilities& capabilities, tLineTree& lineTree,
                            tChannelGroup& channelGroup, tStatus2& status) = 0;
    virtual void compile(tStatus2& status) = 0;
    virtual void removeSubdevice(tSubdeviceNode& subdevice, tStatus2& status) = 0;
    virtual void removeSettings(tStatus2& status) = 0;
};

// The stream that tells the levels that the lines have at this moment. An output has one too, for reading
// back.
class tOnDemandInput {
  public:
    void initialize(iTaskFacade* task, tStatus2& status);
    // Answers the id of the stream.
    u32 compile(const tLineTree& lineTree, u32 bytesPerPort, tStatus2& status);
    void removeSettings(tStatus2& status);

    const nKvScale200::tTerminal& getTerminal() const { return terminal_; }
    const std::vector<nKvDigR100::tImmedDigPort>& getPorts() const { return reader_.settings.getPorts(); }

  private:
    nKvExpert200::tSettingsManager<nKvDigR100::tImmedDigStreamSettings> reader_;
    nKvExpert200::tSettingsManager<nKvDigR100::tDigStreamSettings> stream_;
    std::unique_ptr<nKvScale200::iStreamFlavor> flavor_;
    nKvScale200::tTerminal terminal_;
};

// Static lines, on demand. A frame has a word for each port, and these streams need no control codes.
class tDigStreamBuilder : public iDigStreamBuilder {
  public:
    void initialize(iTaskFacade* taskFacade, iDigControlProviderExpert& controlProvider,
                    tDigDeviceCapabilities& capabilities, tLineTree& lineTree, tChannelGroup& channelGroup,
                    tStatus2& status) override;
    void compile(tStatus2& status) override;
    void removeSubdevice(tSubdeviceNode&, tStatus2&) override {}  // each compile lists the ports anew
    void removeSettings(tStatus2& status) override;
    void addTerminals(tTerminalAdder& collector, u32& provided, tStatus2& status) override;

  private:
    tLineTree* lineTree_ = nullptr;
    tChannelGroup* channelGroup_ = nullptr;
    tOnDemandInput input_;
    nKvExpert200::tSettingsManager<nKvDigR100::tImmedDigStreamSettings> writer_;
    std::unique_ptr<nKvScale200::iStreamFlavor> outputFlavor_;
    nKvScale200::tTerminal outputTerminal_;
};

}  // namespace nKvDigX100
