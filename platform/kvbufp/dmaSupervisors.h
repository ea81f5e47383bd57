/*
 * Declares the supervisors of a borrowed DMA channel and of the coordinator that serves it. The
 * coordinator's supervisor mostly forwards the task's steps, which come in nested pairs: open and
 * close, connect and disconnect, bind and unbind, start and stop. Both hand out plain pointers
 * that stay theirs to manage.
 */
#pragma once

#include "kvbufp/tBufferSupervisor.h"
#include "kvbufp/tDMATransferCoordinator.h"

namespace nKvBufR100 {
// A declaration is enough, as only a pointer to the class is kept here.
class tStreamBufferOwner;
}

namespace nKvBufD100 {

class tDMATapPrimitiveSupervisor final : public nKvBufR100::tBufferSupervisor<tDMATapPrimitiveSettings>,
                                         public iDMAChannelSupervisor {
  public:
    void reserveResource(nKvDiag100::tStatus2& status) override;
    void releaseResource(nKvDiag100::tStatus2& status) override;
    iDMAChannel* getDMAChannel(nKvDiag100::tStatus2& status) override;
    u32 getDMAChannelNumber(nKvDiag100::tStatus2& status) override;

  private:
    void commit(nKvDiag100::tStatus2& status) override;
    void start(nKvDiag100::tStatus2& status) override;
    void stop() override;
    bool hasChannel(nKvDiag100::tStatus2& status) const;

    nKvBroker100::tGUID device_;  // the device that has lent the channel
    // Borrowed from the registrar between reserveResource and releaseResource, and null otherwise.
    iDMAChannel* channel_ = nullptr;
};

class tDMATransferCoordinatorPrimitiveSupervisor final
    : public nKvBufR100::tBufferSupervisor<tDMATransferCoordinatorPrimitiveSettingsEx>,
      public iDMATransferCoordinatorSupervisor {
  public:
    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) override;
    void reserveResource(nKvDiag100::tStatus2& status) override { coordinator_.open(status); }
    void linkResource(nKvDiag100::tStatus2& status) override;
    void unlinkResource(nKvDiag100::tStatus2&) override { coordinator_.disconnect(); }
    void releaseResource(nKvDiag100::tStatus2&) override { coordinator_.close(); }
    void unlink(nKvDiag100::tStatus2& status) override;
    // The pointer leads into this supervisor, so it must not outlive it. It is null on an earlier
    // error.
    iDMATransferCoordinator* getTransferCoordinator(nKvDiag100::tStatus2& status) override {
        return status.code >= 0 ? &coordinator_ : nullptr;
    }

  private:
    void commit(nKvDiag100::tStatus2& status) override { coordinator_.bind(status); }
    void start(nKvDiag100::tStatus2& status) override;
    void stop() override { coordinator_.stop(); }
    void uncommit() override { coordinator_.unbind(); }

    // Neither this nor tap_ is owned. Both are set in link and cleared in unlink, and linkResource
    // refuses to go on without them.
    nKvBufR100::tStreamBufferOwner* stream_ = nullptr;
    iDMAChannelSupervisor* tap_ = nullptr;
    tDMATransferCoordinator coordinator_;
};

}  // namespace nKvBufD100
