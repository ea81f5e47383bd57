#pragma once

#include "kvvarox/cdio/tCDIOLineTree.h"
#include "kvvarox/tAttributeList.h"

namespace nSylX100 {

// A channel on a board with a correlated port. It adds how the samples are transferred.
class tCDIOChannelExpert : public tDigChannelExpert {
  public:
    void initialize(iTaskFacade* task, tDigDeviceCapabilities& capabilities, tLineTree& lineTree,
                    const tName& name, const nKvExpert200::tPhysicalChannelConfiguration& physicalChannel,
                    tStatus2& status) override;
    void compile(tStatus2& status) override;
    // Compares this channel's attributes with what the channels before it have chosen, and adds its own
    // choices. Answers false when it contradicts them; `differences` then names the attributes.
    bool agreeOn(tCDIOTransfer& transfer, tReport& differences) const;
    void setCoercedAndMarkVerified(tStatus2& status) override;

    using tDigChannelExpert::getAttributePtr;
    using tDigChannelExpert::queryChannelAttributePtr;
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override;
    iAttribute* getAttributePtr(i32 id, tStatus2& status) override;
    tObject* queryChannelExpertInterfaceChainToChild(const nKvBroker100::tClass& wanted,
                                                     tStatus2& status) override;
    void exportChannelAttributes(iObjectWriter& writer, tStatus2& status) override;

  private:
    struct tDirection {
        tDirection(i32 mechanismID, i32 conditionID) : mechanism(mechanismID), condition(conditionID) {}
        tAttribute<i32> mechanism, condition;
    };

    const tCDIODeviceNode* node_ = nullptr;
    tDirection input_{kDITransferMechanism, kDITransferCondition};
    tDirection output_{kDOTransferMechanism, kDOTransferCondition};
    tAttribute<u32> onboardOnly_{kDOOnlyOnboardMemory};
    tAttributeList attributes_{
        {&input_.mechanism, &input_.condition, &output_.mechanism, &output_.condition, &onboardOnly_}};
};

// The channels share one stream. If they do not agree on its transfer, the compile gives
// kStatusChannelsDisagree.
class tCDIOChannelGroup : public nKvDigX100::tChannelGroup {
  public:
    void compile(tStatus2& status) override;
};

}  // namespace nSylX100
