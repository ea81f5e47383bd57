/*
 * Ties one DMA channel to a tEndpoint for the life of the object: running from construction,
 * stopped and then released on destruction, so a stream must go before its rig.
 */
#pragma once

#include "simulation/tRig.h"
#include "support/tEndpoint.h"

namespace nSimulation {

class tStream {
  public:
    tStream(tRig& rig, i32 number) : rig_(rig), channel_(rig.bus->acquireDMAChannel(0, number, nullptr)) {
        channel_->setEndpoint(&endpoint, nullptr);
        channel_->control(kDMAStart, nullptr);
    }
    ~tStream() {
        channel_->control(kDMAStop, nullptr);
        rig_.bus->releaseDMAChannel(channel_, nullptr);
    }
    void poll() { channel_->poll(nullptr); }
    u64 getCount() const { return channel_->getTransferCount(nullptr); }  // bytes

    tEndpoint endpoint;

  private:
    tRig& rig_;
    iDMAChannel* channel_;
};

}  // namespace nSimulation
