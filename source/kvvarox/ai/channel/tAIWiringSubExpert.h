#pragma once

#include "kvvarox/ai/channel/tAITerminalSubExpert.h"

namespace nSylX100 {

// Texts for connection diagrams, which name the pins that a channel is wired to. Those without a pin are
// empty.
class tAIWiringSubExpert {
  public:
    // `channel` has the channel's other attributes. Both are borrowed.
    tAIWiringSubExpert(const tAIChannelContext& context, iAttributeProvider& channel, tStatus2& status);

    static bool owns(i32 id) {
        return getAIWiringSubExpertAttributeHash().index(id) != iAttributeHash::kNotFound;
    }

    void compute(const tInputSelections& inputs, tStatus2& status);  // all texts anew
    iAttribute* queryAttribute(i32 id, tStatus2& status);  // null for one that this board does not show

  private:
    void computeGeneral(const tInputSelections& inputs, tStatus2& status);
    void computeW517(const tInputSelections& inputs, tStatus2& status);
    const nSylRLP100::tPinRecord* findPin(i32 terminal) const;
    i32 readChannel(i32 id, tStatus2& status);

    const tAIChannelContext& context_;
    iAttributeProvider& channel_;
    tVaroAttributeMap attributes_;
    tAttribute<tName> attribute8649_{kAIWiringAttribute8649};
    tAttribute<tName> positive_{kAIPositiveInputTerminal};
    tAttribute<tName> negative_{kAINegativeInputTerminal};
    tAttribute<tName> connector_{kAIConnectorLabel};
    tAttribute<tName> accessory_{kAIAccessoryName};
    tAttribute<tName> positiveVoltage_{kAIPositiveVoltageExcitationTerminal};
    tAttribute<tName> positiveExternal_{kAIPositiveExternalExcitationTerminal};
    tAttribute<tName> negativeVoltage_{kAINegativeVoltageExcitationTerminal};
    tAttribute<tName> negativeExternal_{kAINegativeExternalExcitationTerminal};
    tAttribute<tName> common_{kAICommonTerminal};
    tAttribute<tName> positiveCurrent_{kAIPositiveCurrentExcitationTerminal};
    tAttribute<tName> negativeCurrent_{kAINegativeCurrentExcitationTerminal};
};

}  // namespace nSylX100
