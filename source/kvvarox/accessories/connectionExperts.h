#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/accessories/tChainedDeviceExpert.h"
#include "kvvarox/tAttributeList.h"

// The experts of a connection diagram, which tells where a channel's signals land on an accessory.
namespace nSylX100 {

// Answers the board channel's wiring with the accessory's name and its ground pins. It is read whenever it is
// asked for; under an accessory without a pin map the texts stay empty.
class tConnectionChannelExpert final : public tChannelExpert {
  public:
    tConnectionChannelExpert(iTaskFacade* task, iChannelExpert* parent, const tName& name, u32 productID,
                             const nSylRLP100::tBoardDescriptor& board, tStatus2& status);

    using tChannelExpert::queryChannelAttributePtr;
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override;

  private:
    tObject* queryOwnInterface(const nKvBroker100::tClass&, tStatus2&) override { return nullptr; }
    void buildWiring(tStatus2& status);
    tName readParent(i32 id, tStatus2& status);

    const u32 productID_;
    const nSylRLP100::tBoardDescriptor& board_;
    tAttribute<tName> positive_{kAIPositiveInputTerminal};
    tAttribute<tName> negative_{kAINegativeInputTerminal};
    tAttribute<tName> connector_{kAIConnectorLabel};
    tAttribute<tName> accessory_{kAIAccessoryName};
    tAttributeList attributes_{{}, {&positive_, &negative_, &connector_, &accessory_}};
};

// Its device is the accessory. A parent that is no iCapsProvider gives kStatusObjectMissing.
class tConnectionExpert final : public tChainedDeviceExpert {
  public:
    using tChainedDeviceExpert::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(i32 id, const tName&, tStatus2& status) override {
        return queryDeviceAttributePtr(id, status);
    }

  private:
    std::unique_ptr<tChannelExpert> makeChannel(const tName& name,
                                                const tPhysicalChannelConfiguration& physicalChannel,
                                                iChannelExpert* parent, tStatus2& status) override;
};

}  // namespace nSylX100
