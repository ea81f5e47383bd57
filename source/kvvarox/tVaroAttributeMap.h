#pragma once

#include "kvvarox/expertBasics.h"
#include "kvvarox/tAttributeHash.h"

namespace nSylX100 {

// The id sets of the analog-input experts.
const iAttributeHash& getAIChannelExpertAttributeHash();
const iAttributeHash& getAIDeviceExpertAttributeHash();
const iAttributeHash& getAIWiringSubExpertAttributeHash();

// The attributes of an expert and of its sub-experts, which each register their own. The hash says which ids
// there may be and in what order they are exported. Everything is borrowed.
class tVaroAttributeMap : public iAttributeProvider {
  public:
    void initialize(iTaskFacade* owner, const iAttributeHash& hash, tStatus2& status);
    void reset(tStatus2& status);  // as after initialize

    // Gives the attribute its owner. kStatusInconsistent for an id that the hash lacks or that is registered
    // already.
    void registerAttribute(tAttributeBase& attribute, tStatus2& status);
    void registerAttributes(std::initializer_list<tAttributeBase*> attributes, tStatus2& status);

    // The name is not looked at.
    iAttribute* getAttributePtr(i32 id, const tName& channelName, tStatus2& status) override;
    iAttribute* getAttributePtr(i32 id, tStatus2& status) override;

    void exportAttributes(iObjectWriter& writer, tStatus2& status);
    void forgetCoercions(tStatus2& status);  // the first step of a compile
    void markAllVerified(tStatus2& status);  // and the last

  private:
    tAttributeBase** findSlot(i32 id);

    const iAttributeHash* hash_ = nullptr;
    std::vector<tAttributeBase*> slots_;
    iTaskFacade* owner_ = nullptr;
};

}  // namespace nSylX100
