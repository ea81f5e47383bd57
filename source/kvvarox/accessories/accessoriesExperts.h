#pragma once

#include "kvtaskp/scaling.h"
#include "kvvarox/accessories/tChainedDeviceExpert.h"
#include "kvvarox/tAttributeList.h"

// The experts of an accessory with a cold-junction sensor.
namespace nSylX100 {

// Says where the sensor is, and whether this channel reads it. The values pass through unchanged.
class tAccessoriesChannelExpert final : public tChannelExpert,
                                        public virtual nKvScale200::iInputProviderExpert {
  public:
    void initializeAccessoryChannel(iTaskFacade* task, iChannelExpert* parent, const tName& name,
                                    const tPhysicalChannelConfiguration& physicalChannel, u32 productID,
                                    const tName& cjcChannelName, tStatus2& status);
    void compileChannel(tStatus2& status);  // after the parent's

    using tChannelExpert::queryChannelAttributePtr;
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override;
    void exportChannelAttributes(iObjectWriter& writer, tStatus2& status) override;
    nKvScale200::iInputExpression* getScaledInputExpression(u32& changed, tStatus2& status) override;

  private:
    tObject* queryOwnInterface(const nKvBroker100::tClass& interfaceClass, tStatus2& status) override;

    tAttribute<tName> cjcChannel_{kAICJCChannelName};
    tAttribute<i32> kind_{kAIChannelKind};
    tAttribute<tName> sensorInitializer_{kAISensorInitializer};
    tAttribute<i32> cjcCapability_{kAICJCCapability};
    tAttributeList attributes_{{&cjcChannel_, &kind_, &sensorInitializer_, &cjcCapability_}};
    nKvScale200::iInputExpression* expression_ = nullptr;
    u32 isExpressionChanged_ = 0;
};

// The device expert of such an accessory. It is initialised with the accessory's entry on a board.
class tAccessoriesDeviceExpert final : public tChainedDeviceExpert {
  public:
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override;
    void compile(tStatus2& status) override;

  private:
    std::unique_ptr<tChannelExpert> makeChannel(const tName& name,
                                                const tPhysicalChannelConfiguration& physicalChannel,
                                                iChannelExpert* parent, tStatus2& status) override;

    u32 productID_ = 0;
    tName cjcChannelName_;
};

}  // namespace nSylX100
