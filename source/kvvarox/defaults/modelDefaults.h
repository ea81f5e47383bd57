#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/defaults/tAttributeDefault.h"

// What the attributes of an expert start from and what they allow, for each board model.
namespace nSylX100 {

// The setters of one kind of task; all three are empty on a model that lacks the kind.
struct tExpertDefaultsGroup {
    tDefaultsSetter device, timing, channel;
};

struct tModelDefaultsEntry {
    u32 productID;
    const tExpertDefaultsGroup& ai;
    const tExpertDefaultsGroup& ao;
    const tExpertDefaultsGroup& cdio;
};

// Null for a product that has no row.
const tModelDefaultsEntry* findDefaultsRow(const nSylRLP100::tBoardDescriptor& board);
const tExpertDefaultsGroup* findAIDefaultsGroup(const nSylRLP100::tBoardDescriptor& board);
const tExpertDefaultsGroup* findAODefaultsGroup(const nSylRLP100::tBoardDescriptor& board);
const tExpertDefaultsGroup* findCDIODefaultsGroup(const nSylRLP100::tBoardDescriptor& board);

// What an analog input adds to its model's channel defaults. Null for unknown couplings.
const tDefaultsSetter* findAccessoryAIChannelDefaults(const nSylRLP100::tPhysicalChannelEntry& channel);

void applyAOChannelDefaults(const nSylRLP100::tBoardDescriptor& board, nKvExpert200::iChannelExpert& channel,
                            tStatus2& status);
void applyAODeviceDefaults(const nSylRLP100::tBoardDescriptor& board, iAttributeProvider& device,
                           tStatus2& status);
void applyAOTimingDefaults(const nSylRLP100::tBoardDescriptor& board, iAttributeProvider& timing,
                           tStatus2& status);

enum class tCounterOutputTerminal { kPFI14, kPFI8, kPFI5 };
void setCounterOutputChannelDefaults(tCounterOutputTerminal terminal, iAttributeProvider& provider,
                                     tStatus2& status);
void setCounterOutputTimingDefaults(bool hasReferenceClock, iAttributeProvider& provider, tStatus2& status);

// Lets a setter reach the attributes of an expert through the two queries of its interface.
template <class Expert, iAttribute* (Expert::*queryNamed)(i32, const tName&, tStatus2&),
          iAttribute* (Expert::*query)(i32, tStatus2&)>
class tExpertAttributeProvider final : public iAttributeProvider {
  public:
    explicit tExpertAttributeProvider(Expert& expert) : expert_(expert) {}

    iAttribute* getAttributePtr(i32 id, const tName& channelName, tStatus2& status) override {
        return (expert_.*queryNamed)(id, channelName, status);
    }
    iAttribute* getAttributePtr(i32 id, tStatus2& status) override { return (expert_.*query)(id, status); }

  private:
    Expert& expert_;
};

using tDeviceExpertAttributeProvider =
    tExpertAttributeProvider<nKvExpert200::iDeviceExpertAccessor,
                             &nKvExpert200::iDeviceExpertAccessor::queryDeviceAttributePtr,
                             &nKvExpert200::iDeviceExpertAccessor::queryDeviceAttributePtr>;
using tTimingExpertAttributeProvider =
    tExpertAttributeProvider<nKvExpert200::iTimingExpert,
                             &nKvExpert200::iTimingExpert::queryChannelTimingAttribute,
                             &nKvExpert200::iTimingExpert::queryAttribute>;
using tChannelExpertAttributeProvider =
    tExpertAttributeProvider<nKvExpert200::iChannelExpert,
                             &nKvExpert200::iChannelExpert::queryChannelAttributePtr,
                             &nKvExpert200::iChannelExpert::queryChannelAttributePtr>;

}  // namespace nSylX100
