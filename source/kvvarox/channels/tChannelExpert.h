#pragma once

#include "kvvarox/expertBasics.h"

namespace nSylX100 {

using nKvExpert200::iChannelExpert;
using nKvExpert200::tPhysicalChannelConfiguration;

// A channel's name and its place in the chain of experts that describe it, each on its own level. Task,
// parent and child are borrowed; the latter two may be null.
class tChannelExpert : public iChannelExpert {
  public:
    tChannelExpert() = default;
    tChannelExpert(const tName& name, iTaskFacade* task, iChannelExpert* parent, tStatus2& status);
    virtual void initialize(const tName& name, iTaskFacade* task, iChannelExpert* parent, tStatus2& status);

    void setChildChannelExpert(iChannelExpert* child, tStatus2& status) override;
    // Both find an interface on this expert first, then on the nearest relative that offers it.
    tObject* queryChannelExpertInterfaceChainToParent(const nKvBroker100::tClass& interfaceClass,
                                                      tStatus2& status) override;
    tObject* queryChannelExpertInterfaceChainToChild(const nKvBroker100::tClass& interfaceClass,
                                                     tStatus2& status) override;

    // The parent's answers, for a descendant to fall back on.
    iAttribute* queryChannelAttributePtr(i32 id, const tName& name, tStatus2& status) override;
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override;
    void exportChannelAttributes(iObjectWriter& writer, tStatus2& status) override;

    const tName& getName() const { return name_; }
    iTaskFacade* getTask() const { return task_; }

    // Makes an error name this channel, unless it names a channel or a device already.
    void addChannelToStatus(tStatus2& status) const;
    // Does the same, also if the error names a device.
    void insistOnChannelInStatus(tStatus2& status) const;

  protected:
    virtual tObject* queryOwnInterface(const nKvBroker100::tClass& interfaceClass, tStatus2& status) = 0;

    iChannelExpert* getParent() const { return parent_; }
    iChannelExpert* getChild() const { return child_; }

  private:
    tName name_;
    iTaskFacade* task_ = nullptr;
    iChannelExpert* child_ = nullptr;
    iChannelExpert* parent_ = nullptr;
};

// "ai0"; empty for a configuration without a name.
const tName& getPhysicalName(const tPhysicalChannelConfiguration& configuration);

}  // namespace nSylX100
