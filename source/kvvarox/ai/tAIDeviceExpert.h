#pragma once

#include "kvvarox/ai/tAIStreamSubExpert.h"
#include "kvvarox/expertInterfaces.h"
#include "kvvarox/tVaroAttributeMap.h"

namespace nSylX100 {

// The analog input of one board in one task, for both generations. Its work is shared out: the digitizer has
// the channels, the timing expert clocks and triggers, the stream sub-expert the way of the samples. The
// experts of accessories find each other through it.
class tAIDeviceExpert final : public nKvExpert200::iDeviceExpert,
                              public nKvScale200::iTerminalProviderExpert,
                              public nKvExpert200::iControlProviderExpert,
                              public iCapsProvider {
  public:
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override;
    void setParentExpert(iDeviceExpert* parent, tStatus2& status) override;
    void addChildExpert(iDeviceExpert* child, tStatus2& status) override;
    iChannelExpert* createChannel(const tName& name,
                                  const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
                                  tStatus2& status) override;
    void disableChannel(const tName& name, tStatus2& status) override;

    tObject* queryExpertInterface(const nKvBroker100::tClass& interfaceClass, tStatus2& status) override;
    iAttribute* queryDeviceAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryDeviceAttributePtr(i32 id, tStatus2& status) override;
    void exportDeviceAttributes(iObjectWriter& writer, tStatus2& status) override;
    const tBoardDescriptor* getBoardDescriptor() const override { return device_.board; }

    void analyzeChannels(tStatus2& status) override;
    void analyzeTiming(tStatus2& status) override;
    void compile(tStatus2& status) override;

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder& adder, tStatus2& status) override;
    void addStopControlOperations(tAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                      tStatus2& status) override;

  private:
    bool isReady(tStatus2& status) const;
    void identifyDevice(const IkelmObjectEZPtr& device, tStatus2& status);
    void createSubExperts(iTaskFacade* task, const IkelmObjectEZPtr& device, tStatus2& status);
    void finishCompile(const tAITiming& timing, u32 channelCount, tStatus2& status);

    bool isInitialized_ = false;
    tAIBoard device_;
    iDeviceExpert* parent_ = nullptr;
    std::vector<iDeviceExpert*> children_;
    tAIDeviceAttributes attributes_;
    tVaroAttributeMap attributeMap_;

    // Each of these may use those above it, which are destroyed after it.
    std::unique_ptr<iTerminalUtilities> terminalUtilities_;
    std::unique_ptr<iAICalibrationDataRetriever> retriever_;
    std::unique_ptr<tAIDigitizerSubExpert> digitizer_;
    std::unique_ptr<tAITimingExpert> timing_;
    tAIStreamSubExpert stream_;
    tSettingsManager<nSylR100::tAISubsystemSettings> subsystem_;
    nKvCond100::tAccessoryControlOperationSequence accessories_;
};

}  // namespace nSylX100
