#pragma once

#include "kvvarox/expertBasics.h"

namespace nSylX100 {

// Lists the attributes of an expert, and stands behind them among its members:
//     tAttributeList attributes_{{&rate_, &divisor_}, {&maximumRate_}};
class tAttributeList : public iAttributeProvider {
  public:
    using tMembers = std::initializer_list<tAttributeBase*>;

    // `exported` stands in export order. The others are only found.
    explicit tAttributeList(tMembers exported = {}, tMembers others = {});
    tAttributeList(const tAttributeList&) = delete;
    tAttributeList& operator=(const tAttributeList&) = delete;

    void addFirst(tAttributeBase& exported, tStatus2& status);
    void setOwner(iTaskFacade* task);

    // The name is not looked at.
    iAttribute* getAttributePtr(i32 id, const tName& channelName, tStatus2& status) override;
    iAttribute* getAttributePtr(i32 id, tStatus2& status) override;

    void exportAttributes(iObjectWriter& writer, tStatus2& status) const;
    void forgetCoercions(tStatus2& status);  // the first step of a compile
    void markAllVerified(tStatus2& status);  // and the last

  private:
    std::vector<tAttributeBase*> attributes_;
    std::size_t exportedCount_;
};

}  // namespace nSylX100
