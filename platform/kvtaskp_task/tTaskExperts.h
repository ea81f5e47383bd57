#pragma once

#include <algorithm>
#include <map>

#include "kvtaskp_task/tTaskChannel.h"

namespace nKvExpert200 {

// The channels of a task and their device experts, each in order of creation, so parents come before their
// children. Channels share an expert where class name, component and parent are the same. An expert without
// channels is asked nothing.
class tTaskExperts {
  public:
    ~tTaskExperts() { clear(); }

    tTaskChannel* createChannel(const tName& name, std::vector<tPhysicalChannelConfiguration> levels,
                                iTaskFacade& task, const IkelmObjectEZPtr& store,
                                nKvDiag100::tStatus2& status);
    void removeChannel(const tName& name, nKvDiag100::tStatus2& status);
    void clear();

    tTaskChannel* findChannel(const tName& name) const;
    const std::vector<std::unique_ptr<tTaskChannel>>& getChannels() const { return channels_; }
    iAttribute* findDeviceAttribute(i32 id, nKvDiag100::tStatus2& status) const;
    void exportAttributes(nKvBroker100::iObjectWriter& writer, nKvDiag100::tStatus2& status) const;

    void compile(nKvDiag100::tStatus2& status);

    // The objects that the experts offer for this interface, each once.
    template <class Interface>
    std::vector<Interface*> findOffers(nKvDiag100::tStatus2& status) const {
        std::vector<Interface*> offers;
        forEachInUse(status, [&](const tExpert& entry) {
            Interface* const offer = queryInterface<Interface>(*entry.expert, status);
            if (offer != nullptr && std::ranges::find(offers, offer) == offers.end())
                tryAllocate(&status.code, [&] { offers.push_back(offer); });
        });
        return offers;
    }

  private:
    struct tExpert {
        std::unique_ptr<iDeviceExpert> expert;
        std::string className;
        nKvBroker100::tGUID component;
        tExpert* parent;
        u32 channelCount = 0;  // its children's too
    };

    template <class Visit>
    void forEachInUse(const nKvDiag100::tStatus2& status, Visit visit) const {
        for (const auto& entry : experts_)
            if (entry->channelCount != 0 && status.code >= 0)
                visit(*entry);
    }

    tExpert* provideExpert(const tPhysicalChannelConfiguration& level, tExpert* parent, iTaskFacade& task,
                           const IkelmObjectEZPtr& store, nKvDiag100::tStatus2& status);
    void countChannel(const tTaskChannel& channel, i32 change);
    void destroyUnused();

    std::vector<std::unique_ptr<tTaskChannel>> channels_;
    std::map<tName, tTaskChannel*> channelsByName_;
    std::vector<std::unique_ptr<tExpert>> experts_;
};

}  // namespace nKvExpert200
