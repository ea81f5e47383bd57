#pragma once

#include <array>
#include <atomic>
#include <mutex>

#include "kvbufp/dma.h"
#include "kvbufp/tNotice.h"
#include "kvhostp/tWaitPoint.h"

namespace nKvBufR100 {
class tStreamBuffer;
}

namespace nKvBufD100 {

// What a transfer is to move, in bytes.
struct tTransfer {
    u64 total = 0;  // 0: until somebody ends it
    u32 aggregate = 1;
    bool isRestDropped = false;
};

// Moves what the board's DMA brings into a stream buffer, or what it asks for out of one. The board asks in
// whole transfer units; samples at the end of an input's record that do not fill one are fetched through the
// readable when the end is reported.
class tDMATransferCoordinator final : public iDMATransferCoordinator,
                                      private iDMAEndpoint,
                                      private nKvBufR100::tNotice {
  public:
    using tNotice::close;
    using tNotice::open;

    void connect(nKvBufR100::tStreamBuffer& buffer, iDMAChannel& channel);
    void disconnect();

    void bind(nKvDiag100::tStatus2& status);
    void start(const tTransfer& transfer, nKvDiag100::tStatus2& status);
    void stop();  // waits for the end of the run if somebody else is just reporting it
    void unbind();

    void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) override;
    void setDeviceFIFOReadable(nKvSerial100::iReadable<u8>* readable, nKvDiag100::tStatus2& status) override;
    void registerDataMovementCompleteObserver(iCoordinatorDataMovementCompleteObserver* observer,
                                              nKvDiag100::tStatus2& status) override;
    void setLossWatcher(nKvBufR100::iLossWatcher* watcher, nKvDiag100::tStatus2& status) override;
    void setSpareAggregate(bool isWanted, nKvDiag100::tStatus2& status) override;
    void announceEnd() override;
    bool isComplete() const override { return isComplete_; }
    u64 countMissing() override;
    u64 countSupplied() override;

  private:
    // Called under the board's lock.
    u32 put(const u8* data, u32 bytes) override;
    u32 getRoomFor(u32 bytes) override;
    u32 get(u8* data, u32 bytes) override;

    void endMoving();
    u32 findRoom(u32 bytes);
    void move(const u8* data, u32 bytes);
    u32 cutToTransfer(u32 bytes) const;
    u32 giveFromBuffer(u8* data, u32 bytes);
    u32 giveSpare(u8* data, u32 bytes);
    void fetchRest(nKvSerial100::iReadable<u8>& readable, nKvDiag100::tStatus2& status);
    void tell() override;
    bool isConnected(nKvDiag100::tStatus2& status) const;

    nKvBufR100::tStreamBuffer* buffer_ = nullptr;
    iDMAChannel* channel_ = nullptr;

    std::mutex mutex_;  // guards what follows
    tWaitPoint fetched_;
    nKvSerial100::iReadable<u8>* readable_ = nullptr;
    iCoordinatorDataMovementCompleteObserver* observer_ = nullptr;
    tTransfer transfer_;
    u32 unit_ = 1;  // bytes that the board moves together
    u64 moved_ = 0;
    bool isOutput_ = false;
    bool isMoving_ = false;
    bool isFetching_ = false;
    std::atomic<bool> isComplete_ = false;

    bool isSpareWanted_ = false;
    std::array<u8, 32> last_{};  // the last aggregate of the total; one that is larger cannot be repeated
};

}  // namespace nKvBufD100
