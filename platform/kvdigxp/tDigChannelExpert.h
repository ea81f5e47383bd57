#pragma once

#include "kvdigxp/lineExpressions.h"
#include "kvdigxp/tDigDeviceCapabilities.h"
#include "kvtaskp/attributeNames.h"
#include "kvtaskp/experts.h"
#include "kvtaskp/typedAttributes.h"

namespace nKvDigX100 {

using nKvExpert200::iAttribute;
using nKvExpert200::iTaskFacade;

class tDigChannelExpert;

// Lets the lines of a running output go, or has them drive again.
class tTristateHelper final : public nKvExpert200::iAttributeCommittalStrategy {
  public:
    explicit tTristateHelper(tDigChannelExpert& channel) : channel_(channel) {}

    u32 commit(iAttribute& attribute, tStatus2& status) override;
    void setApplied(u32 value) { applied_ = value; }

  private:
    tDigChannelExpert& channel_;
    u32 applied_ = 0;
};

// Some lines of one port, read or written as one number. Whether they are inputs or outputs the user says
// with kChannelType, once; until then they count as inputs.
class tDigChannelExpert : public nKvExpert200::iChannelExpert,
                          public nKvExpert200::iChannelExpertMultiAttributeAccessor,
                          public nKvExpert200::iAttributeTransaction,
                          public nKvExpert200::iAttributeProvider,
                          public nKvScale200::iInputProviderExpert,
                          public nKvScale200::iOutputProviderExpert {
  public:
    // Adds the lines to the tree; kStatusOutputUsedTwice for one that the task uses already.
    virtual void initialize(iTaskFacade* taskFacade, tDigDeviceCapabilities& capabilities,
                            tLineTree& lineTree, const tName& name,
                            const nKvExpert200::tPhysicalChannelConfiguration& physicalChannel,
                            tStatus2& status);
    virtual void compile(tStatus2& status);
    virtual void setCoercedAndMarkVerified(tStatus2& status);
    virtual void removeNodesFromLineTree(tStatus2& status);

    // Takes the direction from the channel type, if that has been set and the direction is still pending.
    void resolveDirection(tStatus2& status);
    nKvAttributes::tDigChannelType getChannelType() const { return direction_; }
    bool isOutput() const { return direction_ == nKvAttributes::kDigChannelOutput; }
    const tName& getName() const { return name_; }
    const std::vector<tDigLine>& getLines() const { return lines_; }
    u32 getLineMask(u32 port) const;
    // The tristate value of an input: 1 turns its lines into inputs, 0 leaves their direction alone. That of
    // an output: 1 lets the lines go.
    u32 getTristate(tStatus2& status);

    void setChildChannelExpert(iChannelExpert* child, tStatus2& status) override;
    iAttribute* queryChannelAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override;  // attributes of its direction
    tObject* queryChannelExpertInterfaceChainToParent(const nKvBroker100::tClass& wanted,
                                                      tStatus2& status) override;
    tObject* queryChannelExpertInterfaceChainToChild(const nKvBroker100::tClass& wanted,
                                                     tStatus2& status) override;
    void exportChannelAttributes(nKvBroker100::iObjectWriter& writer, tStatus2& status) override;

    iAttribute* getAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* getAttributePtr(i32 id, tStatus2& status) override;

    nKvScale200::iInputExpression* getScaledInputExpression(u32& changed, tStatus2& status) override;
    nKvScale200::iOutputExpression* getScaledOutputExpression(u32& count, tStatus2& status) override;

  protected:
    // Sets default and range of an output's tristate value. Lines that always drive allow less.
    virtual void _setTristateDefaultAndRange(nKvExpert200::tAttribute<u32>& tristate, tStatus2& status);
    bool isDirectionPending() const { return isDirectionPending_; }

  private:
    friend class tTristateHelper;

    std::array<nKvExpert200::tAttributeBase*, 3> getAttributes() {
        return {&channelType_, &inputTristate_, &outputTristate_};
    }
    void reportUnknownDirection(tStatus2& status) const;

    iTaskFacade* taskFacade_ = nullptr;
    tLineTree* lineTree_ = nullptr;
    iChannelExpert* child_ = nullptr;
    tName name_;
    std::vector<tDigLine> lines_;  // the channel's lines, all of which are in the line tree
    nKvAttributes::tDigChannelType direction_ = nKvAttributes::kDigChannelInput;
    bool isDirectionPending_ = true;

    nKvExpert200::tAttributeEnum<nKvAttributes::tChannelType> channelType_{nKvAttributes::kChannelType};
    nKvExpert200::tAttribute<u32> inputTristate_{nKvAttributes::kDITristate};
    nKvExpert200::tAttribute<u32> outputTristate_{nKvAttributes::kDOTristate};
    tTristateHelper tristateHelper_{*this};

    tLinePlaces places_;
    bool havePlacesChanged_ = false;
    tLineInputExpression input_{places_};
    tLineOutputExpression output_{places_};
};

}  // namespace nKvDigX100
