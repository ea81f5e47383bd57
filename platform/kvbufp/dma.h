#pragma once

#include "kvbufp/serial.h"
#include "kvhostp/iDMAChannel.h"
#include "kvrtp/supervisors.h"

namespace nKvBufD100 {

// Holds a DMA channel of its board from reserveResource to releaseResource. In between the channel is one
// object, and observers that others register on it stay.
class iDMAChannelSupervisor : public virtual nKvBroker100::tObject {
  public:
    virtual iDMAChannel* getDMAChannel(nKvDiag100::tStatus2& status) = 0;
    virtual u32 getDMAChannelNumber(nKvDiag100::tStatus2& status) = 0;  // 0xFFFFFFFF without a channel
};

// Told once per run, on the library's notice thread, when the total of a finite transfer has moved.
class iCoordinatorDataMovementCompleteObserver {
  public:
    virtual ~iCoordinatorDataMovementCompleteObserver() = default;
    virtual void onDataMovementComplete(nKvDiag100::tStatus2& status) = 0;
};

// Stands between a DMA channel and a stream buffer. Readable and observer last through any number of runs;
// null clears them.
class iDMATransferCoordinator {
  public:
    virtual ~iDMATransferCoordinator() = default;
    // From tasks, workers and the deferred stage. Reads the rest of an unfinished input through the readable.
    virtual void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) = 0;
    virtual void setDeviceFIFOReadable(nKvSerial100::iReadable<u8>* readable,
                                       nKvDiag100::tStatus2& status) = 0;
    virtual void registerDataMovementCompleteObserver(iCoordinatorDataMovementCompleteObserver* observer,
                                                      nKvDiag100::tStatus2& status) = 0;
};

class iDMATransferCoordinatorSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    virtual iDMATransferCoordinator* getTransferCoordinator(nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvBufD100
