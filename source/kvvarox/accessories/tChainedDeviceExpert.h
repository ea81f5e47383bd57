#pragma once

#include "kvvarox/channels/tChannelExpert.h"

namespace nSylX100 {

// The device expert of something that sits on a board's channels. It puts one channel of its own on top of
// each of its parent's, and leaves the device's attributes to the parent.
class tChainedDeviceExpert : public nKvExpert200::iDeviceExpert {
  public:
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override;
    void setParentExpert(iDeviceExpert* parent, tStatus2& status) final;
    void addChildExpert(iDeviceExpert*, tStatus2&) final {}  // the task drives the children itself

    // kStatusObjectMissing without a parent. After a failure the parent has no such channel either.
    iChannelExpert* createChannel(const tName& name,
                                  const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
                                  tStatus2& status) final;
    void disableChannel(const tName& name, tStatus2& status) final;

    tObject* queryExpertInterface(const nKvBroker100::tClass&, tStatus2&) final { return nullptr; }
    iAttribute* queryDeviceAttributePtr(i32 id, const tName& channelName, tStatus2& status) override;
    iAttribute* queryDeviceAttributePtr(i32 id, tStatus2& status) final;
    void exportDeviceAttributes(iObjectWriter& writer, tStatus2& status) final;

    void analyzeChannels(tStatus2&) final {}
    void analyzeTiming(tStatus2&) final {}
    void compile(tStatus2&) override {}

  protected:
    virtual std::unique_ptr<tChannelExpert> makeChannel(const tName& name,
                                                        const tPhysicalChannelConfiguration& physicalChannel,
                                                        iChannelExpert* parent, tStatus2& status) = 0;

    iTaskFacade* task_ = nullptr;
    IkelmObjectEZPtr device_;
    iDeviceExpert* parent_ = nullptr;
    std::vector<std::unique_ptr<tChannelExpert>> channels_;
};

}  // namespace nSylX100
