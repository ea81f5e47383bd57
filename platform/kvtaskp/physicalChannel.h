#pragma once

#include <string>
#include <vector>

#include "kvhostp/tPermanent.h"
#include "kvtaskp/attributes.h"

namespace nKvExpert200 {

// One level of a physical channel. Entry 0 of a list is the board's own channel, an endpoint; the following
// ones are what accessories put on top of it, each with the entry before it as its parent.
struct tPhysicalChannelConfiguration {
    nKvBroker100::tGUID componentGUID;  // board or accessory
    std::vector<tName> names;           // "ai0"; the first one counts
    std::string expertClassName;
    tName deviceIdentifier;  // "Dev1" on an endpoint, else empty

    bool isEndpoint() const { return !deviceIdentifier.empty(); }
    const nKvBroker100::tGUID& getComponentGUIDRef() const { return componentGUID; }
};

// The list is borrowed; the task keeps it as long as the channel lives.
class tPhysicalChannelConfigurationItr {
  public:
    tPhysicalChannelConfigurationItr(const std::vector<tPhysicalChannelConfiguration>& list,
                                     std::size_t position)
        : list_(&list), position_(position) {}

    bool isValid() const { return position_ < list_->size(); }
    const tPhysicalChannelConfiguration& getPhysicalChannelConfigurationRef() const {
        static const tPermanent<tPhysicalChannelConfiguration> kEmpty;
        return isValid() ? (*list_)[position_] : *kEmpty;
    }
    const tPhysicalChannelConfiguration& operator*() const { return getPhysicalChannelConfigurationRef(); }
    // One position nearer to the board; not valid beyond it.
    tPhysicalChannelConfigurationItr getParentPhysicalChannelConfigurationItr() const {
        return {*list_, isValid() && position_ != 0 ? position_ - 1 : list_->size()};
    }

  private:
    const std::vector<tPhysicalChannelConfiguration>* list_;
    std::size_t position_;
};

}  // namespace nKvExpert200
