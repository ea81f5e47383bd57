#pragma once

#include "kvtaskp/attributeNames.h"
#include "kvtaskp/experts.h"
#include "kvtaskp/typedAttributes.h"

namespace nKvExpert200 {

// The user's end of a channel's chain of experts. It holds the names of the custom scales and passes all else
// on to its parent. There are no such scales, so it offers no scaler.
class tTaskChannel final : public iChannelExpert {
  public:
    tTaskChannel(const tName& name, std::vector<tPhysicalChannelConfiguration> levels, iTaskFacade& task);

    // Has the expert of the last level create the chain below, and take it apart again.
    void open(iDeviceExpert& expert, nKvDiag100::tStatus2& status);
    void close(nKvDiag100::tStatus2& status);

    const tName& getName() const { return name_; }
    const std::vector<tPhysicalChannelConfiguration>& getLevels() const { return levels_; }
    iDeviceExpert* getDeviceExpert() const { return expert_; }
    // Looks in the chain first, then for an attribute that the device expert has for this channel.
    iAttribute* findAttribute(i32 id, nKvDiag100::tStatus2& status);

    void setChildChannelExpert(iChannelExpert* child, nKvDiag100::tStatus2& status) override;
    iAttribute* queryChannelAttributePtr(i32 id, const tName& name, nKvDiag100::tStatus2& status) override;
    iAttribute* queryChannelAttributePtr(i32 id, nKvDiag100::tStatus2& status) override;
    nKvBroker100::tObject* queryChannelExpertInterfaceChainToParent(
        const nKvBroker100::tClass& interfaceClass, nKvDiag100::tStatus2& status) override;
    nKvBroker100::tObject* queryChannelExpertInterfaceChainToChild(const nKvBroker100::tClass& interfaceClass,
                                                                   nKvDiag100::tStatus2& status) override;
    void exportChannelAttributes(nKvBroker100::iObjectWriter& writer, nKvDiag100::tStatus2& status) override;

  private:
    const tName name_;
    const std::vector<tPhysicalChannelConfiguration> levels_;  // the experts borrow them
    iDeviceExpert* expert_ = nullptr;
    iChannelExpert* parent_ = nullptr;
    std::array<tAttribute<tName>, 2> scaleNames_{tAttribute<tName>(nKvAttributes::kAICustomScaleName),
                                                 tAttribute<tName>(nKvAttributes::kAOCustomScaleName)};
};

}  // namespace nKvExpert200
